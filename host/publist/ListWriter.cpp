#include "host/publist/ListWriter.h"
#include "host/api/Document.h"
#include "host/drawing/Values.h"
#include "host/publist/Fields.h"
#include "host/publist/ListFolder.h"
#include "host/publist/ListReader.h"
#include "host/runtime/TextFiles.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <set>

namespace host {
namespace {

bool looksEscaped(std::string_view text)
{
    return text.size() > 2 && text[0] == '%' && std::isxdigit(uint8_t(text[1])) && std::isxdigit(uint8_t(text[2]));
}

// Escapes line breaks and other control characters, `end`, and any "%" that would be taken for an escaped character.
std::string escape(std::string_view text, char end = '\n')
{
    std::string line;
    for (size_t i = 0; i < text.size(); ++i)
        if (uint8_t(text[i]) < ' ' || text[i] == end || looksEscaped(text.substr(i)))
            line += escaped(text[i]);
        else
            line += text[i];
    return line;
}

// Each line is a field with its value. Fields with their default values are not written.
using Lines = ZqArray<std::string>;

class FieldLines {
public:
    FieldLines(const ListFolder& folder, const std::set<ZqString>& relative) : folder_(folder), relative_(relative) {}

    template<class T> void operator()(ZqText name, T&& field)
    {
        lines_.push_back(QVXCore::toUtf8(name) + '=' + escape(text(field)) + '\n');
    }

    template<class T> Lines of(T& object)
    {
        fields(*this, object);
        return std::exchange(lines_, {});
    }

private:
    template<class T> std::string text(const T& field) const { return write(field); }
    std::string text(const Source& field) const { return QVXCore::toUtf8(folder_.nameFor(field.path, relative_)); }
    std::string text(const Target& field) const
    {
        const auto isBare = [](ZqText name) { return !name.empty() && name.find(u'/') == name.npos; };
        if (field.needsFolder && isBare(field.path)) return QVXCore::toUtf8(field.path);
        const ZqString name = folder_.nameFor(field.path, relative_);
        return (field.needsFolder && isBare(name) ? "./" : "") + QVXCore::toUtf8(name);
    }

    const ListFolder& folder_;
    const std::set<ZqString>& relative_;
    Lines lines_;
};

void appendChanged(std::string& to, const Lines& lines, const Lines& defaults)
{
    for (size_t i = 0; i < lines.size(); ++i)
        if (lines[i] != defaults[i]) to += lines[i];
}

void appendPrecisions(std::string& to, const ZqArray<ZqPlPrecisionEntry>& precisions)
{
    int number = 0;
    for (const ZqPlPrecisionEntry& precision : precisions) {
        const bool isWord = !precision.unitScale.empty() && precision.unitScale.find(u' ') == ZqString::npos;
        to += QVXCore::toUtf8(precisionKey) + std::to_string(++number) + '=' + write(precision.desiredPrecision);
        to += ' ' + (isWord ? escape(QVXCore::toUtf8(precision.unitScale)) : "inch");
        for (const int resolution : {precision.gradientResolution, precision.colorResolution, precision.monoResolution})
            to += ' ' + std::to_string(resolution);
        to += ' ' + escape(QVXCore::toUtf8(precision.title)) + '\n';
    }
}

void appendSheets(std::string& to, ZqArray<ZqPlDSDEntry>& sheets, FieldLines& fieldLines)
{
    ZqPlDSDEntry defaultSheet;
    const Lines defaults = fieldLines.of(defaultSheet);
    const ZqString temporary = zqdbHostApplicationServices()->tempFolder();
    int number = 0;
    for (ZqPlDSDEntry& sheet : sheets) {
        if (sheet.krtName.starts_with(temporary)) sheet.krtName = sheet.orgSheetPath;
        if (sheet.setupType != sheet.forExport) sheet.setupType = sheet.ofLayout;
        to += "[QVX6Sheet" + std::to_string(++number) + "]\n";
        appendChanged(to, fieldLines.of(sheet), defaults);
    }
}

// The lines in sections of other modules, by the name of the section in lower case.
auto foreignLines(const ZqPlDSDData& list)
{
    std::map<ZqString, ZqArray<ZqText>> lines;
    for (size_t i = 0; i < std::min(list.unrecognizedSections.size(), list.unrecognizedLines.size()); ++i)
        lines[zqLower(list.unrecognizedSections[i])].push_back(list.unrecognizedLines[i]);
    return lines;
}

void appendForeignSections(std::string& to, const ZqPlDSDData& list, ZqText path)
{
    std::string written;
    for (const auto& [name, text] : list.writtenSections)
        written += text;
    const ZqPlDSDData before = parseList(written, path);
    auto linesBefore = foreignLines(before), linesNow = foreignLines(list);
    std::set<ZqString> unchanged;
    for (const auto& [name, text] : list.writtenSections) {
        const ZqString key = zqLower(name);
        if (linesBefore[key] != linesNow[key]) continue;
        to += text;
        unchanged.insert(key);
    }

    const auto &sections = list.unrecognizedSections, &lines = list.unrecognizedLines;
    const ZqString* open = nullptr;
    for (size_t i = 0; i < std::min(sections.size(), lines.size()); ++i) {
        if (sectionNamed(sections[i]) != Section::foreign || unchanged.contains(zqLower(sections[i]))) continue;
        if (!open || *open != sections[i]) to += '[' + escape(QVXCore::toUtf8(sections[i]), ']') + "]\n";
        open = &sections[i];
        std::string line = escape(QVXCore::toUtf8(lines[i]));
        if (line.find_first_of("[; ") == 0) line.replace(0, 1, escaped(line.front())); // not a new section or a comment
        to += line + '\n';
    }
}

}

std::string listText(ZqPlDSDData list, ZqText path)
{
    const ListFolder folder(path);
    if (list.tempQVXKPCPath.starts_with(zqdbHostApplicationServices()->tempFolder())) list.tempQVXKPCPath.clear();
    FieldLines fieldLines(folder, list.relativeNames);
    std::string text = "[QVX6Version]\nversion=" + std::to_string(listVersion) + "\n[Target]\n";
    ZqPlDSDData defaults;
    appendChanged(text, fieldLines.of(list), fieldLines.of(defaults));
    appendPrecisions(text, list.precisionEntries);
    appendSheets(text, list.entries, fieldLines);
    appendForeignSections(text, list, path);
    return text;
}

}
