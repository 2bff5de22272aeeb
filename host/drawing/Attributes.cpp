#include "host/drawing/Attributes.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <cstring>

namespace host {
namespace {

std::string_view trimmed(std::string_view text)
{
    const size_t start = std::min(text.find_first_not_of(' '), text.size());
    return text.substr(start, text.find_last_not_of(' ') + 1 - start);
}

}

std::string inQuotes(std::string_view text)
{
    constexpr size_t maxLength = 40;
    if (text.size() <= maxLength) return '"' + std::string(text) + '"';
    size_t end = maxLength;
    while (end > 0 && (text[end] & 0xC0) == 0x80) // in the middle of a character
        --end;
    return '"' + std::string(text.substr(0, end)) + "...\"";
}

ZqDbObjectId& Names::define(Kind kind, std::string_view name)
{
    if (name.empty() || name.find(';') != name.npos)
        throw std::runtime_error(inQuotes(name) + ": a name cannot be empty or contain \";\"");
    Entry& entry = known_[kind][zqLower(QVXCore::toUtf16(name))];
    if (entry.isDefined) throw std::runtime_error(inQuotes(name) + " is defined twice");
    entry.isDefined = true;
    return entry.id;
}

void Names::addKnown(Kind kind, ZqText name, ZqDbObjectId id, bool canBeDefined)
{
    known_[kind][zqLower(ZqString(name))] = {id, !canBeDefined};
}

ZqDbObjectId Names::find(Kind kind, std::string_view name)
{
    auto& last = last_[kind];
    if (last.name != name || last.id.isNull()) {
        const auto found = known_[kind].find(zqLower(QVXCore::toUtf16(name)));
        if (found == known_[kind].end())
            throw std::runtime_error(kind == Contents::images && isOtherFile(name)
                    ? "only a file of the kind \"image\" can be used here"
                    : "this name is not defined above");
        last = {std::string(name), found->second.id};
    }
    return last.id;
}

bool Names::has(Kind kind, std::string_view name) const
{
    return known_[kind].contains(zqLower(QVXCore::toUtf16(name)));
}

bool Names::isOtherFile(std::string_view name) const
{
    for (int kind = Contents::images + 1; kind < Contents::pageSetups; ++kind)
        if (has(Kind(kind), name)) return true;
    return false;
}

void Attributes::start(const char** list)
{
    list_ = list;
    taken_ = 0;
    for (count_ = 0; list[2 * count_]; ++count_)
        if (count_ == 64) throw std::runtime_error("too many attributes");
}

void Attributes::finish() const
{
    for (size_t i = 0; i < count_; ++i)
        if (!(taken_ >> i & 1)) throw std::runtime_error("unknown attribute " + inQuotes(list_[2 * i]));
}

const char* Attributes::take(const char* name)
{
    for (size_t i = 0; i < count_; ++i)
        if (!(taken_ >> i & 1) && std::strcmp(list_[2 * i], name) == 0) {
            taken_ |= uint64_t(1) << i;
            return list_[2 * i + 1];
        }
    return nullptr;
}

const char* Attributes::find(const char* name) const
{
    for (size_t i = 0; i < count_; ++i)
        if (std::strcmp(list_[2 * i], name) == 0) return list_[2 * i + 1];
    return nullptr;
}

const char* Attributes::takeRequired(const char* name)
{
    const char* const text = take(name);
    if (!text) throw std::runtime_error("missing attribute " + inQuotes(name));
    return text;
}

void Attributes::optional(const char* name, Kind kind, ZqArray<ZqDbObjectId>& ids)
{
    const char* const text = take(name);
    if (!text) return;
    convert(name, text, [&] {
        const std::string_view all = text;
        for (size_t from = 0, end; from <= all.size(); from = end + 1) {
            end = std::min(all.find(';', from), all.size());
            std::string_view name = all.substr(from, end - from);
            if (!names_.has(kind, name)) name = trimmed(name); // accepts "a; b" as well as "a;b"
            ids.push_back(names_.find(kind, name));
        }
    });
}

}
