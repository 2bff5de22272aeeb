#include "host/api/Registry.h"
#include "host/editor/Terminal.h"
#include "host/runtime/Folders.h"
#include "host/runtime/Text.h"
#include "host/runtime/TextFiles.h"
#include "host/runtime/The.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/Utf.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <utility>

// The file "registry" in the host's folder: a line [key], then name=number or name="text" for each of its values. Line
// breaks, "=" in names and "%" are written as % with two hexadecimal digits.
namespace {

struct Key {
    ZqString path;
    ZqArray<std::pair<ZqString, ZqRegValue>> values;
};

std::string escape(ZqText text)
{
    std::string line;
    for (const char c : QVXCore::toUtf8(text))
        if (uint8_t(c) >= ' ' && c != '%' && c != '=')
            line += c;
        else
            line += host::escaped(c);
    return line;
}

ZqString unescape(std::string_view text) { return QVXCore::toUtf16(host::unescape(text)); }

class Settings {
public:
    Settings();

    Key* find(ZqText path)
    {
        const auto found =
            std::find_if(keys_.begin(), keys_.end(), [path](const Key& key) { return zqStricmp(key.path, path) == 0; });
        return found == keys_.end() ? nullptr : &*found;
    }

    // With the keys above it.
    Key& make(ZqText path)
    {
        if (Key* key = find(path)) return *key;
        if (const size_t end = path.rfind(u'\\'); end != path.npos) make(path.substr(0, end));
        return keys_.emplace_back(Key{ZqString(path), {}});
    }

    void remove(Key& key) { keys_.erase(keys_.begin() + (&key - keys_.data())); }

    ZqArray<ZqString> below(ZqText path) const
    {
        ZqArray<ZqString> names;
        for (const Key& key : keys_) {
            const size_t end = key.path.rfind(u'\\');
            if (end != ZqString::npos && zqStricmp(ZqText(key.path).substr(0, end), path) == 0)
                names.push_back(key.path.substr(end + 1));
        }
        return names;
    }

    bool save();

private:
    bool readLine(std::string_view line);

    ZqArray<Key> keys_;
    size_t reading_ = 0; // the key whose values are being read
    bool complained_ = false;
    std::string file_ = host::folder() / "registry";
};

Settings::Settings()
{
    std::ifstream in(file_);
    std::string line;
    for (int number = 1; host::nextLine(in, line); ++number)
        if (!readLine(line))
            host::terminal().complain(
                QVXCore::toUtf16(file_ + ":" + std::to_string(number) + ": no setting, left out"));
    if (find(u"Software\\zqhost\\Profiles")) return;
    make(u"Software\\zqhost").values.emplace_back(u"RoamableRootFolder", QVXCore::toUtf16(host::folder().native()));
    make(u"Software\\zqhost\\Profiles").values.emplace_back(u"", u"Standard");
    save();
}

bool Settings::readLine(std::string_view line)
{
    if (line.empty()) return true;
    if (line.front() == '[' && line.back() == ']') {
        reading_ = size_t(&make(unescape(line.substr(1, line.size() - 2))) - keys_.data());
        return true;
    }
    const size_t equals = line.find('=');
    if (equals == line.npos || keys_.empty()) return false;
    const std::string_view value = line.substr(equals + 1);
    auto& values = keys_[reading_].values;
    if (value.size() >= 2 && value.front() == '"' && value.back() == '"') {
        values.emplace_back(unescape(line.substr(0, equals)), unescape(value.substr(1, value.size() - 2)));
        return true;
    }
    uint32_t number = 0;
    if (!host::readNumber(value, number)) return false;
    values.emplace_back(unescape(line.substr(0, equals)), number);
    return true;
}

bool Settings::save()
{
    std::string text;
    for (const Key& key : keys_) {
        text += "[" + escape(key.path) + "]\n";
        for (const auto& [name, value] : key.values) {
            text += escape(name) + "=";
            if (const auto* number = std::get_if<uint32_t>(&value))
                text += std::to_string(*number) + "\n";
            else
                text += "\"" + escape(std::get<ZqString>(value)) + "\"\n";
        }
    }
    const mode_t old = umask(0077);
    QVXCore::SavedFile file;
    const bool saved = file.open(file_) && file.write(text.data(), text.size()) && file.close();
    umask(old);
    if (!saved && !std::exchange(complained_, true))
        host::terminal().complain(
            QVXCore::toUtf16("Settings are not kept: " + file_ + ": " + std::strerror(file.error())));
    return saved;
}

Settings& settings() { return host::the<Settings>(); }

auto findValue(Key& key, ZqText name)
{
    return std::find_if(
        key.values.begin(), key.values.end(), [name](const auto& value) { return zqStricmp(value.first, name) == 0; });
}

}

bool zqRegHasKey(ZqRegRoot, ZqText key) { return settings().find(key); }

bool zqRegCreateKey(ZqRegRoot, ZqText key)
{
    if (key.empty()) return false;
    if (settings().find(key)) return true;
    settings().make(key);
    return settings().save();
}

bool zqRegDeleteKey(ZqRegRoot, ZqText key)
{
    Key* found = settings().find(key);
    if (!found || !settings().below(key).empty()) return false;
    settings().remove(*found);
    return settings().save();
}

std::optional<ZqRegValue> zqRegRead(ZqRegRoot, ZqText key, ZqText name)
{
    Key* found = settings().find(key);
    if (!found) return {};
    const auto value = findValue(*found, name);
    return value == found->values.end() ? std::nullopt : std::optional(value->second);
}

bool zqRegWrite(ZqRegRoot, ZqText key, ZqText name, const ZqRegValue& value)
{
    if (key.empty()) return false;
    Key& written = settings().make(key);
    const auto old = findValue(written, name);
    if (old == written.values.end())
        written.values.emplace_back(name, value);
    else if (old->second == value)
        return true;
    else
        old->second = value;
    return settings().save();
}

ZqArray<ZqString> zqRegSubkeys(ZqRegRoot, ZqText key) { return settings().below(key); }

ZqArray<ZqString> zqRegValues(ZqRegRoot, ZqText key)
{
    ZqArray<ZqString> names;
    if (const Key* found = settings().find(key))
        for (const auto& [name, value] : found->values)
            names.push_back(name);
    return names;
}
