#include "export3d/ModelOutput.h"
#include "export3d/ClassNames.h"
#include "export3d/Material.h"
#include "export3d/NavTree.h"
#include "export3d/Texture.h"
#include "publish/base/Texts.h"
#include "qvx/package/Content.h"
#include "qvxcore/Throw.h"

#include <algorithm>

using namespace QVXToolkit;

namespace publish {
namespace {

// A segment with lines sets its colour for these kinds of geometry: all with lower values than line_contrast, and
// text_contrast.
constexpr std::uint32_t coloredKinds = q3dtk::Geometry::text_contrast | (q3dtk::Geometry::line_contrast - 1);

// If two faces share an edge, the first one decides whether it is visible.
void setEdges(TK_Shell& shell, const Zq3dQvxShellBucket& bucket)
{
    const q3dtk::Edges& edges = shell.edges();
    constexpr char unknown = 2;
    std::vector<char> shown(edges.size(), unknown);
    const uint8_t* next = bucket.edges.data();
    for (size_t i = 0; i < bucket.faces.size(); i += bucket.faces[i] + 1)
        for (int j = 0, count = bucket.faces[i]; j < count; ++j, ++next) {
            const auto [from, to] = std::minmax(bucket.faces[i + 1 + j], bucket.faces[i + 1 + (j + 1) % count]);
            char& edge = shown[edges.find(from, to)];
            if (edge == unknown) edge = char(*next != 0);
        }
    must(shell.set_edge_visibilities(shown.data()));
}

void writeMaterial(QVXSegment& segment, const Zq3dQvxMaterial& material)
{
    TK_Color& color = segment.getColorHandler();
    color.set_geometry(q3dtk::Geometry::face);
    color.channels = TK_Color::has_transmission | TK_Color::has_gloss | TK_Color::has_index;
    std::ranges::fill(color.transmission.rgb, float(1 - material.opacity));
    color.gloss = float(material.gloss);
    color.index = float(material.refractionIndex);
    color.serialize(0);

    if (material.ambient) {
        TK_Color_RGB& ambient = segment.getColorRGBHandler();
        ambient.set_geometry(q3dtk::Geometry::ambient);
        std::ranges::copy(material.ambient->floats(), ambient.rgb);
        ambient.serialize(0);
    }
}

void writeShell(QVXSegment& parent, const Zq3dQvxShellBucket& bucket, const std::string& image)
{
    QVXOpenSegment segment(parent.openSegment());
    if (bucket.key.bothSides) {
        TK_Heuristics& heuristics = segment.getHeuristicsHandler();
        heuristics.mask = TK_Heuristics::culls_back_faces; // culling is now off
        heuristics.serialize(0);
    }
    const Zq3dQvxMaterial* const material = bucket.key.material;
    if (material) writeMaterial(segment, *material);

    TK_Shell& shell = segment.getShellHandler(false, false);
    shell.optimize = false;
    must(shell.set_points(int(bucket.points.size() / 3), bucket.points.data()));
    must(shell.set_faces(int(bucket.faces.size()), bucket.faces.data()));
    if (!bucket.normals.empty()) must(shell.set_vertex_normals(bucket.normals.data()));
    if (!bucket.edges.empty()) setEdges(shell, bucket);
    if (!bucket.textureParams.empty()) must(shell.set_vertex_parameters(bucket.textureParams.data(), 3));

    if (!image.empty()) {
        TK_Color& texture = segment.getColorHandler();
        texture.set_geometry(q3dtk::Geometry::face);
        must(texture.set_diffuse_name(image.c_str()));
        texture.serialize(0);
    }
    if (!material || !material->diffuse) must(shell.set_face_colors(bucket.faceColors.data()));
    if (material && material->diffuse) {
        TK_Color& diffuse = segment.getColorHandler();
        diffuse.set_geometry(q3dtk::Geometry::face);
        diffuse.channels = TK_Color::has_diffuse;
        std::ranges::copy(material->diffuse->floats(), diffuse.diffuse.rgb);
        diffuse.serialize(0);
    }
    if (material && material->useSpecular) {
        TK_Color& specular = segment.getColorHandler();
        specular.set_geometry(q3dtk::Geometry::face);
        specular.channels = TK_Color::has_specular; // black
        specular.serialize(0);
    }
    shell.serialize(0);
}

void writeLines(QVXSegment& parent, const Zq3dQvxLineBucket& bucket, LinePatterns& patterns)
{
    QVXOpenSegment segment(parent.openSegment());
    const auto& pen = bucket.key;
    TK_Color_RGB& color = segment.getColorRGBHandler();
    color.set_geometry(coloredKinds);
    std::ranges::copy(pen.rgb.floats(), color.rgb);
    color.serialize(0);
    TK_Size& weight = segment.getLineWeightHandler();
    weight.value = pen.lineWeight == 0 ? 1 : std::max(pen.lineWeight / 10.f, 0.f);
    weight.serialize(0);
    writeLinetype(segment, pen.linetype, pen.linetypeScale, patterns);

    for (size_t i = 0; i < bucket.segments.size(); i += 6) {
        TK_Line& line = segment.getLineHandler();
        std::copy_n(&bucket.segments[i], 6, line.points);
        line.serialize(0);
    }
    for (size_t i = 0; i < bucket.arcs.size(); i += 9) {
        TK_Circle& arc = segment.getCircularArcHandler();
        std::copy_n(&bucket.arcs[i], 3, arc.start);
        std::copy_n(&bucket.arcs[i + 3], 3, arc.middle);
        std::copy_n(&bucket.arcs[i + 6], 3, arc.end);
        arc.serialize(0);
    }
}

}

void must(bool done)
{
    if (!done) QVX_THROW(QVXCore::QVXMemoryException, u"There is not enough memory for an entity");
}

int ModelOutput::write(const ZqQvxEntity& entity)
{
    // Textures must be written before the segment that uses them.
    for (const Zq3dQvxShellBucket& bucket : entity.shells)
        if (bucket.key.isTextured) imageOf(*bucket.key.material);

    QVXOpenSegment segment(model_.openIncludeSegment(), u"");
    bool drew = false;
    for (const Zq3dQvxText& text : entity.texts)
        if (!text.text.empty()) writeText(segment, text), drew = true;
    for (const Zq3dQvxShellBucket& bucket : entity.shells)
        if (!bucket.faces.empty()) {
            checkCancelled(); // shells can be large
            writeShell(segment, bucket, bucket.key.isTextured ? imageOf(*bucket.key.material) : std::string());
            drew = true;
        }
    for (const Zq3dQvxLineBucket& bucket : entity.lines)
        writeLines(segment, bucket, patterns_), drew = true;
    if (!drew) return 0;
    for (const Zq3dQvxProperty& property : entity.properties)
        addProperty(segment, property);
    return int(segment.key());
}

void ModelOutput::addProperty(QVXSegment& segment, const Zq3dQvxProperty& property)
{
    QVXProperty& added =
        *segment.addProperty(property.name.c_str(), property.value.c_str(), property.category.c_str(), u"", u"");
    for (const auto& [prefix, uri, name, value] : property.attributes)
        try {
            const QVXXMLNamespace*& space = namespaces_[prefix];
            if (!space) space = &model_.getContent()->addNamespace(prefix.c_str(), uri.c_str());
            added.addXMLAttribute(*space, name.c_str(), value.c_str());
        } catch (const QVXCore::QVXInvalidArgumentException&) {
            // An attribute without a value or with an incomplete namespace is skipped. The entity is still written.
        } catch (const QVXCore::QVXUnexpectedException&) {
            // The same applies if packages use the prefix themselves.
        }
}

const std::string& ModelOutput::imageOf(const Zq3dQvxMaterial& material)
{
    const auto [image, isNew] = images_.try_emplace({material.name, material.textureFile});
    if (!isNew) return image->second;

    constexpr size_t maxNameLength = 240; // the 3D stream allows 255 bytes, including the suffix
    // Linked drawings may have different materials with the same name. Encoded names contain no dots, so the suffix
    // makes the name unique.
    std::string name = Zq3dPublishUtils::encodeBase64Name(material.name).substr(0, maxNameLength);
    if (std::ranges::any_of(images_, [&](const auto& other) { return other.second == name; }))
        name += '.' + std::to_string(images_.size());
    if (publishTexture(model_, material.textureFile, name))
        image->second = name;
    else
        onUnusableImage(material.textureFile);
    return image->second;
}

namespace {

// A segment can have only one include, so if there are several keys, each gets a child segment.
void include(QVXSegment& segment, const ZqArray<int>& keys)
{
    if (keys.size() == 1) return segment.include(keys.front(), true);
    for (const int key : keys)
        QVXOpenSegment(segment.openSegment()).include(key, true);
}

void collectKeys(const Zq3dQvxNavTreeNode& node, ZqArray<int>& keys)
{
    keys.insert(keys.end(), node.keys().begin(), node.keys().end());
    for (const Zq3dQvxNavTreeNode* const child : node.children())
        collectKeys(*child, keys);
}

void writeNode(const QVXSegment& place, const Zq3dQvxNavTreeNode& node)
{
    const ZqString count = numberText(node.count());
    const ZqString label = node.isGroup() ? node.name() + u" (" + count + u")" : node.name();
    QVXOpenSegment segment(place, label.c_str());
    if (node.isBlockReference()) { // shown as a single node, without its content
        ZqArray<int> keys;
        collectKeys(node, keys);
        include(segment, keys);
    } else if (node.children().empty()) {
        include(segment, node.keys());
    } else {
        for (const Zq3dQvxNavTreeNode* const child : node.children())
            writeNode(segment.openSegment(), *child);
    }
}

}

void ModelOutput::writeTree(const Zq3dQvxNavTreeNode& root)
{
    ZqArray<Zq3dQvxNavTreeNode*> nodes = root.children();
    std::ranges::stable_sort(nodes, [](const auto* a, const auto* b) { return zqStricmp(a->name(), b->name()) < 0; });
    for (const Zq3dQvxNavTreeNode* const node : nodes)
        writeNode(model_.openSegment(), *node);
}

}
