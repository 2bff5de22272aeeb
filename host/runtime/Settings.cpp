#include "host/api/Paths.h"
#include "host/api/Registry.h"
#include "host/runtime/FileLock.h"
#include "host/runtime/Folders.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"
#include "host/runtime/TextFiles.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/Utf.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <map>
#include <optional>
#include <sstream>
#include <stdexcept>
#include <utility>
#include <vector>

// Settings are stored in the file "registry" in the host's folder. It has a line [key] for each key, followed by a line
// name=number or name="text" for each value of the key. Control characters, "=" and "%" are written as "%" and two
// hexadecimal digits.
namespace {

constexpr ZqText profilesKey = u"Software\\zqhost\\Profiles"; // its default value is the name of the current profile

struct Key {
    ZqString path;
    ZqArray<std::pair<ZqString, ZqRegValue>> values;
    std::multimap<size_t, std::string> invalidLines; // by the number of values before them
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

std::string lineOf(const std::pair<ZqString, ZqRegValue>& setting)
{
    const auto& [name, value] = setting;
    const auto* const number = std::get_if<uint32_t>(&value);
    return escape(name) + "=" + (number ? std::to_string(*number) : "\"" + escape(std::get<ZqString>(value)) + "\"") +
        "\n";
}

ZqString unescape(std::string_view text) { return QVXCore::toUtf16(host::unescape(text)); }

auto findValue(Key& key, ZqText name)
{
    return std::find_if(
        key.values.begin(), key.values.end(), [name](const auto& value) { return zqStricmp(value.first, name) == 0; });
}

class Settings {
public:
    Settings();

    Key* find(ZqText path)
    {
        const auto found =
            std::find_if(keys_.begin(), keys_.end(), [path](const Key& key) { return zqStricmp(key.path, path) == 0; });
        return found == keys_.end() ? nullptr : &*found;
    }

    // Returns a key. If it does not exist, it is created together with the keys above it.
    Key& make(ZqText path)
    {
        if (Key* key = find(path)) return *key;
        if (const size_t end = path.rfind(u'\\'); end != path.npos) make(path.substr(0, end));
        return keys_.emplace_back(Key{ZqString(path), {}, {}});
    }

    void set(ZqText path, ZqText name, const ZqRegValue& value)
    {
        Key& key = make(path);
        const auto old = findValue(key, name);
        if (old == key.values.end())
            key.values.emplace_back(name, value);
        else
            old->second = value;
    }

    void remove(Key& key) { keys_.erase(keys_.begin() + (&key - keys_.data())); }

    ZqArray<ZqString> subkeys(ZqText path) const
    {
        ZqArray<ZqString> names;
        for (const Key& key : keys_) {
            const size_t end = key.path.rfind(u'\\');
            if (end != ZqString::npos && zqStricmp(ZqText(key.path).substr(0, end), path) == 0)
                names.push_back(key.path.substr(end + 1));
        }
        return names;
    }

    // Changes the settings and saves them. Another host may have changed the file in the meantime; then it is read
    // again first, so that nothing is lost. Returns false if the settings cannot be saved. The change then applies
    // until the host ends, and is saved with the next one if possible.
    bool change(std::function<void(Settings&)> how);

    // Returns false if another host has changed the file.
    bool isCurrent() const { return ZqFileState::of(QVXCore::toUtf16(file_)) == state_; }

    // Reads the settings again if another host has changed them. If that fails, they stay as they are. Changes that
    // could not be saved before are kept, and are saved now if possible.
    void refresh();

private:
    void read();
    void updateHostSettings();
    bool readLine(std::string_view line);
    void save() const;

    ZqArray<Key> keys_;
    std::string linesBeforeKeys_; // invalid lines before the first key
    size_t currentKey_ = 0;       // the index of the key whose values are being read
    bool isReported_ = false;
    const std::string file_ = host::folder() / "registry";
    std::optional<ZqFileState> state_; // of the file when it was read or saved; none if it could not be read
    std::vector<std::function<void(Settings&)>> unsavedChanges_;
};

Settings::Settings()
{
    refresh();
    if (!state_ || !state_->exists()) change([](Settings& all) { all.updateHostSettings(); });
}

void Settings::refresh()
{
    if (isCurrent()) return;
    if (!unsavedChanges_.empty()) {
        change([](Settings&) {}); // reads the file, applies the unsaved changes again and saves them
        return;
    }
    try {
        read();
    } catch (const std::runtime_error&) { // the next change fails as well and reports it
    }
}

bool Settings::change(std::function<void(Settings&)> how)
{
    unsavedChanges_.push_back(std::move(how));
    try {
        const host::FileLock lock(host::folder());
        if (!isCurrent()) read();
        for (const auto& change : unsavedChanges_)
            change(*this);
        save();
        state_ = ZqFileState::of(QVXCore::toUtf16(file_));
        unsavedChanges_.clear();
        return true;
    } catch (const std::runtime_error& error) {
        unsavedChanges_.back()(*this);
        if (!std::exchange(isReported_, true))
            host::terminal().printError(QVXCore::toUtf16("Settings cannot be saved: " + file_ + ": " + error.what()));
        return false;
    }
}

// Throws a std::runtime_error if there is a file that cannot be read. Such a file must not be replaced.
void Settings::read()
{
    constexpr uint64_t maxBytes = 64 << 20;
    const ZqString path = QVXCore::toUtf16(file_);
    const ZqFileState now = ZqFileState::of(path);
    std::error_code ignored;
    const bool isMissing = std::filesystem::status(file_, ignored).type() == std::filesystem::file_type::not_found;
    std::istringstream in(isMissing ? std::string() : host::wholeFile(path, maxBytes));
    ZqArray<Key> old = std::exchange(keys_, {});
    std::string line, linesBeforeKeys;
    std::vector<int> invalidLineNumbers;
    for (int number = 1; host::nextLine(in, line); ++number) {
        if (readLine(line)) continue;
        invalidLineNumbers.push_back(number); // the line is saved at the same place, so that the user can correct it
        if (keys_.empty())
            linesBeforeKeys += line + "\n";
        else
            keys_[currentKey_].invalidLines.emplace(keys_[currentKey_].values.size(), line);
    }
    if (keys_.empty() && !linesBeforeKeys.empty()) { // the file may have another encoding
        keys_ = std::move(old);
        throw std::runtime_error("it contains no settings. Correct the file or delete it.");
    }
    for (const int number : invalidLineNumbers)
        host::terminal().printError(
            QVXCore::toUtf16(file_ + ":" + std::to_string(number) + ": ignored, because this is not a setting"));
    linesBeforeKeys_ = std::move(linesBeforeKeys);
    state_ = now;
    updateHostSettings();
}

// Corrects two settings that the host needs: the path of its folder, which is wrong after the folder was copied or
// moved, and the name of the current profile, which is missing if the file is new or was deleted.
void Settings::updateHostSettings()
{
    set(u"Software\\zqhost", u"RoamableRootFolder", QVXCore::toUtf16(host::folder().native()));
    Key& profiles = make(profilesKey);
    if (findValue(profiles, u"") == profiles.values.end()) profiles.values.emplace_back(u"", u"Standard");
}

bool Settings::readLine(std::string_view line)
{
    if (line.empty()) return true;
    if (const std::string plain = host::unescape(line); QVXCore::toUtf8(QVXCore::toUtf16(plain)) != plain) return false;
    if (line.front() == '[' && line.back() == ']') {
        currentKey_ = size_t(&make(unescape(line.substr(1, line.size() - 2))) - keys_.data());
        return true;
    }
    const size_t equals = line.find('=');
    if (equals == line.npos || keys_.empty()) return false;
    const std::string_view value = line.substr(equals + 1);
    auto& values = keys_[currentKey_].values;
    if (value.size() >= 2 && value.front() == '"' && value.back() == '"') {
        values.emplace_back(unescape(line.substr(0, equals)), unescape(value.substr(1, value.size() - 2)));
        return true;
    }
    uint32_t number = 0;
    if (!host::readNumber(value, number)) return false;
    values.emplace_back(unescape(line.substr(0, equals)), number);
    return true;
}

void Settings::save() const
{
    std::string text = linesBeforeKeys_;
    for (const Key& key : keys_) {
        text += "[" + escape(key.path) + "]\n";
        auto invalidLine = key.invalidLines.begin();
        for (size_t i = 0; i <= key.values.size(); ++i) {
            for (; invalidLine != key.invalidLines.end() && invalidLine->first == i; ++invalidLine)
                text += invalidLine->second + "\n";
            if (i < key.values.size()) text += lineOf(key.values[i]);
        }
    }
    const mode_t old = umask(0077);
    QVXCore::SavedFile file;
    const bool saved = file.open(file_) && file.write(text.data(), text.size()) && file.close();
    umask(old);
    if (!saved) throw std::runtime_error(std::strerror(file.error()));
}

Settings& settings() { return host::singleton<Settings>(); }

}

void zqRegRefresh() { settings().refresh(); }

bool zqRegCreateKey(ZqRegRoot, ZqText key)
{
    if (key.empty()) return false;
    return settings().find(key) || settings().change([key = ZqString(key)](Settings& all) { all.make(key); });
}

bool zqRegDeleteKey(ZqRegRoot, ZqText key)
{
    if (!settings().find(key) || !settings().subkeys(key).empty()) return false;
    return settings().change([key = ZqString(key)](Settings& all) {
        if (Key* const found = all.find(key)) all.remove(*found);
    });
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
    if (settings().isCurrent() && zqRegRead(ZqCurrentUser, key, name) == value) return true;
    return settings().change(
        [key = ZqString(key), name = ZqString(name), value](Settings& all) { all.set(key, name, value); });
}

ZqArray<ZqString> zqRegSubkeys(ZqRegRoot, ZqText key) { return settings().subkeys(key); }

ZqArray<ZqString> zqRegValues(ZqRegRoot, ZqText key)
{
    ZqArray<ZqString> names;
    if (const Key* found = settings().find(key))
        for (const auto& [name, value] : found->values)
            names.push_back(name);
    return names;
}
