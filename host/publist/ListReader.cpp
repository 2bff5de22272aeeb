#include "host/publist/ListReader.h"
#include "host/drawing/Attributes.h"
#include "host/drawing/Links.h"
#include "host/publist/Fields.h"
#include "host/publist/ListFolder.h"
#include "host/runtime/Text.h"
#include "host/runtime/TextFiles.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <map>
#include <set>
#include <stdexcept>
#include <type_traits>

namespace host {
namespace {

constexpr size_t maxBytes = 64 << 20; // the limit for the file, and also for the list in memory
constexpr int maxCopies = 9999;

using ReadError = std::runtime_error;

// A name must not contain a zero byte. The file system would ignore the rest of it, including the extension.
ZqString fileName(std::string_view text)
{
    if (text.find('\0') != text.npos) throw ReadError("not a valid file name");
    return QVXCore::toUtf16(text);
}

class Reader {
public:
    explicit Reader(ZqText path) : folder_(path) {}

    void readLine(std::string_view line);
    ZqPlDSDData finish();

    // fields() calls this for each field. If the current line belongs to the field, this reads its value.
    template<class T> void operator()(ZqText name, T&& field)
    {
        if (zqStricmp(name, key_) != 0) return;
        if (std::find(keysRead_.begin(), keysRead_.end(), name) != keysRead_.end())
            throw ReadError("this name occurs twice in the section");
        keysRead_.push_back(name);
        isKnown_ = true;
        take(value_, field);
    }

private:
    void startSection(std::string_view line);
    void readForeignLine(std::string_view line);
    void readField();
    void readVersion();
    void readPrecision();

    template<class T> void take(std::string_view text, T& field) { read(text, field); }
    void take(std::string_view text, int& field);
    void take(std::string_view text, Source& field);
    void take(std::string_view text, Target& field);
    void rememberRelative(ZqText name, ZqText path);
    void findForeignFiles();

    void useMemory(size_t bytes);

    ZqPlDSDData list_;
    ListFolder folder_;
    size_t memoryLeft_ = maxBytes;

    Section section_ = Section::list;
    ZqString sectionName_;
    ZqArray<ZqText> keysRead_; // of this section

    ZqString key_;
    std::string value_;
    bool isKnown_ = false;
};

void Reader::useMemory(size_t bytes)
{
    if (bytes > memoryLeft_) throw ReadError("too large");
    memoryLeft_ -= bytes;
}

void Reader::readLine(std::string_view line)
{
    const std::string_view original = line;
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (const std::string error = textError(line); !error.empty()) throw ReadError(error);
    if (section_ == Section::foreign && !line.starts_with('[')) {
        useMemory(original.size());
        (list_.writtenSections.back().second += original) += '\n';
    }
    if (line.find_first_not_of(" \t") == line.npos || line.front() == ';') return;
    if (line.front() == '[') {
        startSection(line);
        if (section_ != Section::foreign) return;
        useMemory(sizeof list_.writtenSections.front() + 3 * original.size()); // the name is UTF-16, the line UTF-8
        list_.writtenSections.emplace_back(sectionName_, original).second += '\n';
        return;
    }
    if (section_ == Section::reserved) return;
    if (section_ == Section::foreign) return readForeignLine(line);

    const size_t equals = line.find('=');
    if (equals == line.npos) throw ReadError("a line must be name=value");
    key_ = QVXCore::toUtf16(line.substr(0, equals));
    value_ = unescape(line.substr(equals + 1));
    isKnown_ = false;
    try {
        readField();
    } catch (const std::runtime_error& error) {
        throw ReadError(inQuotes(line) + ": " + error.what());
    }
    if (!isKnown_) throw ReadError("unknown name " + inQuotes(line.substr(0, equals)));
}

void Reader::startSection(std::string_view line)
{
    line.remove_suffix(line.size() - 1 - line.find_last_not_of(" \t"));
    if (line.back() != ']') throw ReadError("a section must be [name]");
    sectionName_ = QVXCore::toUtf16(unescape(line.substr(1, line.size() - 2)));
    section_ = sectionNamed(sectionName_);
    keysRead_.clear();
    if (section_ != Section::sheet) return;
    useMemory(sizeof(ZqPlDSDEntry));
    list_.entries.emplace_back();
}

void Reader::readForeignLine(std::string_view line)
{
    useMemory(2 * sizeof(ZqString) + sizeof(char16_t) * (sectionName_.size() + line.size()));
    list_.unrecognizedSections.push_back(sectionName_);
    list_.unrecognizedLines.push_back(QVXCore::toUtf16(unescape(line)));
}

void Reader::readField()
{
    if (section_ == Section::version) return readVersion();
    if (section_ == Section::sheet) return fields(*this, list_.entries.back());
    if (zqStricmp(ZqText(key_).substr(0, precisionKey.size()), precisionKey) == 0) return readPrecision();
    fields(*this, list_);
    if (list_.noOfCopies < 0 || list_.noOfCopies > maxCopies)
        throw ReadError("must be from 0 to " + std::to_string(maxCopies));
}

void Reader::readVersion()
{
    int version = listVersion;
    (*this)(u"version", version);
    if (version != listVersion) throw ReadError("lists of this version are not supported");
}

void Reader::readPrecision()
{
    useMemory(sizeof(ZqPlPrecisionEntry));
    ZqPlPrecisionEntry precision;
    std::string_view rest = value_;
    const auto takeNext = [&](auto& field) {
        const size_t end = rest.find(' ');
        if (end == rest.npos) throw ReadError("a precision must be like this: 0.5 mm 300 300 1200 Survey");
        take(rest.substr(0, end), field);
        rest.remove_prefix(end + 1);
    };
    takeNext(precision.desiredPrecision);
    takeNext(precision.unitScale);
    takeNext(precision.gradientResolution);
    takeNext(precision.colorResolution);
    takeNext(precision.monoResolution);
    precision.title = QVXCore::toUtf16(rest);
    list_.precisionEntries.push_back(std::move(precision));
    isKnown_ = true;
}

void Reader::take(std::string_view text, int& field)
{
    if (!readNumber(text, field)) throw ReadError("not a whole number");
}

void Reader::rememberRelative(ZqText name, ZqText path)
{
    if (folder_.leadsOutside(name, path)) list_.relativeNames.insert(absolutePath(path, {}));
}

void Reader::take(std::string_view text, Source& field)
{
    const ZqString name = fileName(text);
    field.path = isForeignPath(name) ? name : folder_.findSource(name); // findForeignFiles looks for foreign ones
    rememberRelative(name, field.path);
}

void Reader::take(std::string_view text, Target& field)
{
    const ZqString name = fileName(text);
    const bool isBare = name.find_first_of(u"/\\") == name.npos;
    field.path = isBare && field.needsFolder ? name : folder_.targetPath(name);
    if (!isBare) rememberRelative(name, field.path);
}

// Looks for files whose paths come from another system. Their drives and folders do not exist here, so only the file
// names count. If files from several folders have the same name, nobody knows which of them is here, and none is used.
void Reader::findForeignFiles()
{
    const auto forEach = [this](const auto& act) {
        const auto visit = [&act](ZqText, auto&& field) {
            if constexpr (std::is_same_v<std::decay_t<decltype(field)>, Source>)
                if (isForeignPath(field.path)) act(field.path);
        };
        fields(visit, list_);
        for (ZqPlDSDEntry& sheet : list_.entries)
            fields(visit, sheet);
    };
    std::map<ZqString, std::set<ZqString>> names; // by the file that they lead to
    forEach([&](const ZqString& name) {
        ZqString spelling = zqLower(name);
        std::ranges::replace(spelling, u'/', u'\\'); // other systems accept both
        names[folder_.findSource(name)].insert(std::move(spelling));
    });
    forEach([&](ZqString& name) {
        ZqString found = folder_.findSource(name);
        if (names[found].size() == 1) name = std::move(found);
    });
}

ZqPlDSDData Reader::finish()
{
    findForeignFiles();
    for (ZqPlDSDEntry& sheet : list_.entries) {
        sheet.orgSheetPath = sheet.krtName;
        if (sheet.setupType == sheet.forExport) continue;
        const bool hasSource = !sheet.NPSSourceKRT.empty();
        const bool isElsewhere = hasSource && !sheet.NPS.empty() && sheet.NPSSourceKRT != sheet.krtName;
        if (isElsewhere)
            sheet.setupType = sheet.ofOtherDrawing;
        else
            sheet.setupType = hasSource || !sheet.NPS.empty() ? sheet.ofDrawing : sheet.ofLayout;
    }
    return std::move(list_);
}

}

ZqPlDSDData readList(ZqText path)
{
    std::string text;
    try {
        text = wholeFile(path, maxBytes);
    } catch (const std::runtime_error& error) {
        throw ReadError(QVXCore::toUtf8(path) + ": " + error.what());
    }
    return parseList(text, path);
}

ZqPlDSDData parseList(std::string_view rest, ZqText path)
{
    const std::string file = QVXCore::toUtf8(path) + ':';
    Reader reader(path);
    if (rest.starts_with("\uFEFF")) rest.remove_prefix(3); // the byte order mark of some editors
    for (int number = 1; !rest.empty(); ++number) {
        try {
            reader.readLine(takePart(rest, '\n'));
        } catch (const std::runtime_error& error) {
            throw ReadError(file + std::to_string(number) + ": " + error.what());
        }
    }
    return reader.finish();
}

}
