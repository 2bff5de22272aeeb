// Constants of the zip format, and functions to read and write its fields. docs/archive.md describes the format.
#pragma once

#include "qvxcore/String.h"
#include "qvxcore/ZipEncryption.h"

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

namespace QVXCore::zip {

constexpr std::uint32_t entrySignature = 0x04034b50;
constexpr std::uint32_t dataDescriptorSignature = 0x08074b50;
constexpr std::uint32_t recordSignature = 0x02014b50;
constexpr std::uint32_t endSignature = 0x06054b50;

// Sizes without names, extra fields and comments.
constexpr std::size_t entryHeaderSize = 30;
constexpr std::size_t recordSize = 46;
constexpr std::size_t endSize = 22;
// Where the CRC-32, the compressed and the uncompressed size begin. These three always stand together.
constexpr std::size_t sumsInEntryHeader = 14;
constexpr std::size_t sumsInRecord = 16;

constexpr std::uint32_t encryptedFlag = 1;
constexpr std::uint32_t dataDescriptorFlag = 8;

constexpr std::uint32_t stored = 0;
constexpr std::uint32_t deflated = 8;

// The extra field of an entry that is encrypted with its own key. Only the header of the entry has it, not the
// directory.
constexpr std::string_view ownKeyMarker("QVX\x80", 4);

// All numbers are little-endian.
struct Field {
    int width;
    std::uint64_t value;
};

inline void set(char* to, std::initializer_list<Field> fields)
{
    for (const Field& field : fields)
        for (int i = 0; i < field.width; ++i)
            *to++ = static_cast<char>(field.value >> 8 * i);
}

inline void put(std::string& to, std::initializer_list<Field> fields)
{
    for (const Field& field : fields) {
        to.resize(to.size() + field.width);
        set(to.data() + to.size() - field.width, {field});
    }
}

inline std::uint32_t get(std::string_view from, std::size_t at, int width)
{
    std::uint32_t value = 0;
    for (int i = width; i-- > 0;)
        value = value << 8 | static_cast<unsigned char>(from[at + i]);
    return value;
}

// Encodes a name or password in the form that archives use.
inline std::string encoded(const QVXString& text)
{
    const std::u16string_view characters = text.view();
    if (std::ranges::all_of(characters, [](char16_t c) { return c > 0 && c < 0x80; })) // as in most cases
        return {characters.begin(), characters.end()};
    std::string bytes(3 * text.length() + 1, '\0');
    bytes.resize(text.getUTF8(bytes.data(), bytes.size()));
    return bytes;
}

// The state of the cipher at the start of an entry. Name and password must have been through encoded().
inline ZipKeys keysOf(const std::string& name, std::string_view extra, const std::string& password)
{
    ZipKeys keys;
    if (!password.empty() && extra == ownKeyMarker)
        zipEntryKeyString(name.c_str(), password.c_str(), keys);
    else
        zipInitKeys(password.c_str(), keys);
    return keys;
}

}
