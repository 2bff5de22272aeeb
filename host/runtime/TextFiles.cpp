#include "host/runtime/TextFiles.h"
#include "host/api/Paths.h"
#include "host/runtime/Text.h"
#include "qvxcore/Utf.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <istream>
#include <memory>
#include <stdexcept>
#include <thread>

namespace host {

std::string wholeFile(ZqText path, uint64_t maxBytes)
{
    constexpr int maxTries = 250; // about five seconds
    for (int i = 1;; ++i) {
        const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(
            std::fopen(zqNativePath(path).c_str(), "rbe"), std::fclose);
        // On SMB shares, a file cannot be read while somebody is saving it, and it is missing for a moment afterwards.
        char first;
        const bool isLocked = file && pread(fileno(file.get()), &first, 1, 0) < 0 && errno == EACCES;
        const bool isBeingReplaced = !file && errno == ENOENT && i > 1;
        if ((isLocked || isBeingReplaced) && i < maxTries)
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        else if (file)
            return wholeFile(fileno(file.get()), maxBytes);
        else
            throw std::runtime_error(std::strerror(errno));
    }
}

std::string wholeFile(int descriptor, uint64_t maxBytes)
{
    constexpr size_t chunk = 1 << 16;
    std::string bytes;
    for (;;) {
        const size_t old = bytes.size();
        bytes.resize(old + chunk);
        const ssize_t got = read(descriptor, bytes.data() + old, chunk);
        if (got < 0) throw std::runtime_error(std::strerror(errno));
        bytes.resize(old + size_t(got));
        if (got == 0) return bytes;
        if (bytes.size() > maxBytes) throw std::runtime_error("too large");
    }
}

bool nextLine(std::istream& in, std::string& line)
{
    if (!std::getline(in, line)) return false;
    normalizeLine(line);
    return true;
}

void normalizeLine(std::string& line)
{
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
    if (line.ends_with('\r')) line.pop_back();
    if (line.starts_with(byteOrderMark)) line.erase(0, byteOrderMark.size());
}

std::string textError(std::string_view line)
{
    if (QVXCore::toUtf8(QVXCore::toUtf16(line)) != line) return "not UTF-8 text";
    const bool hasControls = std::ranges::any_of(line, [](char c) { return uint8_t(c) < ' ' && c != '\t'; });
    return hasControls ? "control characters are not allowed" : "";
}

std::string escaped(char character)
{
    constexpr char digits[] = "0123456789ABCDEF";
    const auto code = uint8_t(character);
    return {'%', digits[code >> 4], digits[code & 15]};
}

std::string unescape(std::string_view text)
{
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        uint8_t code = 0;
        if (text[i] == '%' && i + 2 < text.size() && readNumber(text.substr(i + 1, 2), code, 16)) {
            plain += char(code);
            i += 2;
        } else {
            plain += text[i];
        }
    }
    return plain;
}

}
