// The model in a package, as a viewer finds it, in the coordinates of the drawing.
#pragma once

#include "host/api/Views.h"
#include "qvx/package/Content.h"
#include "qvx/package/Manifest.h"
#include "qvx/package/Section.h"
#include "qvx/package/SpecialResources.h"
#include "qvx/package/reader/PackageReader.h"
#include "qvx/q3dtk/q3dtk.h"
#include "qvxcore/Utf.h"

#include <map>

struct SeenModel {
    struct Shape {
        char kind = 0;    // 's'egment, 'a'rc, 'f'ace, 't'ext
        std::string path; // names in the tree, starting with the outermost group
        // A text has three points: its left, middle or right end, depending on the alignment, then one letter further
        // along the line, and one letter above.
        ZqArray<ZqGePoint3d> points;
        ZqArray<ZqGeVector3d> normals;
        ZqArray<ZqGePoint3d> textureCoordinates;
        std::string edges; // '1' for each visible edge, '0' for the others; empty: all are visible

        std::array<float, 3> color{};
        double opacity = 1;
        std::string image;   // name of the texture
        std::string pattern; // dash pattern
        double weight = 0;
        std::u16string text;
        int alignment = 0;
    };

    explicit SeenModel(const std::string& package, const char16_t* password = u"", size_t section = 0);

    std::vector<Shape> shapes; // in the order of the tree
    ZqGsView view;
    ZqGePoint3d min, max;
    std::map<std::string, std::string> images; // files by their names in the stream
    std::string library;                       // the XML document with the properties
};

namespace seen {

inline std::string bytesOf(QVXCore::QVXInputStream* stream)
{
    const std::unique_ptr<QVXCore::QVXInputStream> owned(stream);
    std::string bytes;
    char buffer[16384];
    while (const std::uint64_t count = stream->read(buffer, sizeof buffer))
        bytes.append(buffer, count);
    return bytes;
}

// In the stream, y points up.
template<class Point = ZqGePoint3d> Point toDrawing(const float* p) { return {p[0], -p[2], p[1]}; }

// The attributes of a segment. Its subsegments inherit them.
struct State {
    SeenModel::Shape look;
    std::array<float, 3> faceColor{};
    bool hasFaceColor = false;
    float textSize = 0, textWidth = 1, textSlant = 0;
    std::array<float, 3> textPosition{};
    std::string librarySegment; // name of the enclosing library segment, which other segments include
};

class Reader {
public:
    Reader(SeenModel& model, const std::map<int, std::string>& labels) : model_(model), labels_(labels) {}

    void take(BBaseOpcodeHandler& handler, int node)
    {
        State& now = states_.back();
        SeenModel::Shape& look = now.look;
        switch (handler.opcode()) {
        case '(': {
            const std::string name(static_cast<TK_Open_Segment&>(handler).name.view());
            states_.push_back(now);
            if (name.starts_with('?')) states_.back().librarySegment = name;
            break;
        }
        case ')':
            states_.pop_back();
            break;
        case 'q':
            if (const auto label = labels_.find(node); label != labels_.end() && now.librarySegment.empty())
                look.path += (look.path.empty() ? "" : "/") + label->second;
            break;
        case '<':
            for (SeenModel::Shape shape :
                library_[std::string(static_cast<TK_Referenced_Segment&>(handler).segment.view())]) {
                shape.path = look.path;
                model_.shapes.push_back(shape);
            }
            break;
        case '}': {
            const auto& camera = static_cast<TK_Camera&>(handler);
            const float* const s = camera.settings;
            model_.view = {
                toDrawing(s), toDrawing(s + 3), toDrawing<ZqGeVector3d>(s + 6), s[9], s[10], 0, camera.projection == 1};
            break;
        }
        case 'B':
            model_.min = toDrawing(static_cast<TK_Bounding&>(handler).values);
            model_.max = toDrawing(static_cast<TK_Bounding&>(handler).values + 3);
            break;
        case '~': {
            const auto& color = static_cast<TK_Color_RGB&>(handler);
            using namespace q3dtk::Geometry;
            if (color.mask & (line | text)) std::ranges::copy(color.rgb, look.color.begin());
            break;
        }
        case '"': {
            const auto& color = static_cast<TK_Color&>(handler);
            if (!(color.mask & q3dtk::Geometry::face)) break;
            if (color.channels & TK_Color::has_transmission) look.opacity = 1 - color.transmission.rgb[0];
            if (!(color.channels & TK_Color::has_diffuse)) break;
            look.image = color.diffuse.name.view();
            now.hasFaceColor = look.image.empty();
            std::ranges::copy(color.diffuse.rgb, now.faceColor.begin());
            break;
        }
        case '=':
            look.weight = static_cast<TK_Size&>(handler).value;
            break;
        case 'J': {
            const auto& style = static_cast<TK_Line_Style&>(handler);
            const std::string definition(style.definition.view());
            if (patterns_.try_emplace(std::string(style.name.view()), definition).first->second != definition)
                throw std::runtime_error("Two line patterns have the same name");
            break;
        }
        case '-':
            look.pattern = patterns_.at(std::string(static_cast<TK_Named&>(handler).name.view()));
            break;
        case 'l': {
            const float* const p = static_cast<TK_Line&>(handler).points;
            add('s', {toDrawing(p), toDrawing(p + 3)});
            break;
        }
        case 'c': {
            const auto& arc = static_cast<TK_Circle&>(handler);
            add('a', {toDrawing(arc.start), toDrawing(arc.middle), toDrawing(arc.end)});
            break;
        }
        case 'S':
            addFaces(static_cast<TK_Shell&>(handler));
            break;
        case '*':
            look.alignment = static_cast<TK_Enumerated&>(handler).index;
            break;
        case 'F':
            now.textSize = static_cast<TK_Text_Font&>(handler).size;
            now.textWidth = static_cast<TK_Text_Font&>(handler).width_scale;
            now.textSlant = std::tan(static_cast<TK_Text_Font&>(handler).slant * std::numbers::pi_v<float> / 180);
            break;
        case 'x': {
            const auto& text = static_cast<TK_Text&>(handler);
            std::ranges::copy(text.position, now.textPosition.begin());
            look.text.clear();
            for (size_t i = 0; i + 1 < text.string.size(); i += 2)
                look.text += char16_t(uint8_t(text.string[i]) | uint8_t(text.string[i + 1]) << 8);
            while (look.text.ends_with(u'\0'))
                look.text.pop_back();
            break;
        }
        case '%':
            addText(static_cast<TK_Matrix&>(handler).matrix);
            break;
        }
    }

private:
    SeenModel::Shape& add(char kind, const ZqArray<ZqGePoint3d>& points)
    {
        const State& now = states_.back();
        auto& shapes = now.librarySegment.empty() ? model_.shapes : library_[now.librarySegment];
        shapes.push_back(now.look);
        shapes.back().kind = kind;
        shapes.back().points = points;
        return shapes.back();
    }

    void addFaces(TK_Shell& shell)
    {
        const auto& list = shell.face_list;
        const auto& edges = shell.edges();
        for (size_t i = 0, face = 0; i < list.size(); i += size_t(list[i]) + 1, ++face) {
            SeenModel::Shape& shape = add('f', {});
            for (int j = 1; j <= list[i]; ++j) {
                const int point = list[i + size_t(j)] * 3;
                shape.points.push_back(toDrawing(&shell.points[point]));
                if (!shell.vertex_normals.empty())
                    shape.normals.push_back(toDrawing<ZqGeVector3d>(&shell.vertex_normals.floats[point]));
                if (const auto& shown = shell.edge_visibilities; !shown.empty()) {
                    const int next = list[i + size_t(j % list[i]) + 1] * 3;
                    const auto edge = size_t(edges.find(std::min(point, next) / 3, std::max(point, next) / 3));
                    shape.edges += !shown.has(edge) || shown.bytes[edge] ? '1' : '0';
                }
                if (const auto& places = shell.vertex_parameters; !places.empty())
                    shape.textureCoordinates.push_back({places.floats[point], places.floats[point + 1], 0});
            }
            shape.color = states_.back().faceColor;
            if (states_.back().hasFaceColor) continue;
            if (shell.face_colors.empty()) throw std::runtime_error("A face has no colour");
            std::copy_n(&shell.face_colors.floats[face * 3], 3, shape.color.begin());
        }
    }

    // With an alignment, the position is the top of the text, otherwise it is on the baseline.
    void addText(const float (&matrix)[16])
    {
        const State& now = states_.back();
        const auto at = [&](float right, float up) {
            const float p[] = {now.textPosition[0] + (right * now.textWidth + up * now.textSlant) * now.textSize,
                now.textPosition[1] + (up - (now.look.alignment ? 1 : 0)) * now.textSize, now.textPosition[2], 1};
            float q[3] = {};
            for (int i = 0; i < 12; ++i)
                q[i % 3] += p[i / 3] * matrix[i / 3 * 4 + i % 3];
            return toDrawing(q);
        };
        add('t', {at(0, 0), at(1, 0), at(0, 1)});
    }

    SeenModel& model_;
    const std::map<int, std::string>& labels_;
    std::vector<State> states_{1};
    std::map<std::string, std::vector<SeenModel::Shape>> library_;
    std::map<std::string, std::string> patterns_; // line patterns of the whole stream, by name
};

}

inline SeenModel::SeenModel(const std::string& path, const char16_t* password, size_t number)
{
    using namespace QVXToolkit;
    QVXPackageReader package(QVXCore::QVXFile(path.c_str()), password);
    QVXSection& section = *package.getManifest()->sections().at(number);
    section.readDescriptor(nullptr);

    std::map<int, std::string> labels;
    std::string stream;
    for (QVXResource* const resource : section.resourcesByRole()) {
        if (const auto shown = dynamic_cast<QVXSectionContentResource*>(resource)) {
            library = seen::bytesOf(package.extract(shown->content()->href(), false));
            shown->content()->load(nullptr, QVXContentReader::allParts);
            const std::unique_ptr<QVXCore::QVXInputStream> instances(shown->getInputStream());
            shown->content()->readInstances(*instances, shown->objectID());
            for (const QVXInstance* const instance : shown->content()->all<QVXInstance>().sorted())
                labels[instance->node] =
                    QVXCore::toUtf8(static_cast<QVXContentElement*>(instance->renderable)->label().view());
        } else if (resource->role() == u"3d streaming graphics") {
            stream = seen::bytesOf(resource->getInputStream());
        } else if (resource->role() == u"texture") {
            images[QVXCore::toUtf8(resource->title().view())] = seen::bytesOf(resource->getInputStream());
        }
    }

    seen::Reader reader(*this, labels);
    BStreamFileToolkit tk;
    bool given = false;
    const TK_Status status = q3dtk::read_stream(
        tk, [&] { return std::exchange(given, true) ? TK_Paused : tk.give_input(stream.data(), stream.size()); },
        [&](BBaseOpcodeHandler& handler) {
            reader.take(handler, tk.next_tag_index - 1);
            handler.Reset();
            return TK_Ok;
        });
    if (status != TK_Finished) throw std::runtime_error("The stream ends too early");
}
