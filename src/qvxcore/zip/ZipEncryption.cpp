#include "qvxcore/ZipEncryption.h"

#include "qvxcore/Throw.h"

#include <algorithm>
#include <cstring>
#include <random>
#include <string>
#include <zlib.h>

namespace QVXCore {
namespace {

struct Cipher {
    ZipKeys keys;
    const z_crc_t* const table = get_crc_table();

    std::uint32_t crc(std::uint32_t sum, std::uint32_t byte) const
    {
        return static_cast<std::uint32_t>(table[(sum ^ byte) & 0xFF]) ^ sum >> 8;
    }
    void update(unsigned char plain)
    {
        keys[0] = crc(keys[0], plain);
        keys[1] = (keys[1] + (keys[0] & 0xFF)) * 134775813 + 1;
        keys[2] = crc(keys[2], keys[1] >> 24);
    }
    unsigned char next() const
    {
        const std::uint32_t t = (keys[2] & 0xFFFF) | 2;
        return static_cast<unsigned char>(t * (t ^ 1) >> 8);
    }
};

}

void zipInitKeys(const char* password, ZipKeys& keys)
{
    Cipher cipher{{0x12345678, 0x23456789, 0x34567890}};
    for (; *password; ++password)
        cipher.update(static_cast<unsigned char>(*password));
    keys = cipher.keys;
}

void zipEntryKeyString(const char* name, const char* password, ZipKeys& keys)
{
    const std::size_t p = std::strlen(password), n = std::strlen(name);
    const std::size_t repeats = n > 0 && n + p < 33 ? (32 - n - p) / n + 1 : 0;
    std::string text = password;
    for (std::size_t i = 0; i <= repeats; ++i)
        text += name;
    for (std::size_t i = 0; i < std::min(p, repeats * n); ++i)
        text[p + n + i] ^= password[i];
    zipInitKeys(text.c_str(), keys); // a zero byte that results from the XOR ends the key
}

void zipEncryptBuffer(void* bytes, std::size_t count, ZipKeys& keys)
{
    Cipher cipher{keys};
    for (auto* byte = static_cast<unsigned char*>(bytes); count > 0; --count, ++byte) {
        const unsigned char plain = *byte;
        *byte ^= cipher.next();
        cipher.update(plain);
    }
    keys = cipher.keys;
}

void zipDecryptBuffer(void* bytes, std::size_t count, ZipKeys& keys)
{
    Cipher cipher{keys};
    for (auto* byte = static_cast<unsigned char*>(bytes); count > 0; --count, ++byte) {
        *byte ^= cipher.next();
        cipher.update(*byte);
    }
    keys = cipher.keys;
}

void zipCryptHeader(std::uint32_t checkValue, unsigned char* header, ZipKeys& keys)
{
    std::random_device random;
    std::generate_n(header, zipCryptHeaderSize - 2, [&] { return static_cast<unsigned char>(random()); });
    header[10] = static_cast<unsigned char>(checkValue >> 16);
    header[11] = static_cast<unsigned char>(checkValue >> 24);
    zipEncryptBuffer(header, zipCryptHeaderSize, keys);
}

std::uint64_t QVXEncryptingInputStream::read(void* buffer, std::uint64_t bytes)
{
    if (!stream_) QVX_THROW(QVXIllegalStateException, u"An input stream has not been linked to the Encrypting stream.");
    const std::uint64_t count = stream_->read(buffer, bytes);
    zipEncryptBuffer(buffer, count, keys_);
    return count;
}

std::int64_t QVXEncryptingInputStream::seek(int origin, std::int64_t offset)
{
    if (!stream_) QVX_THROW(QVXIllegalStateException, u"An input stream has not been linked to the Encrypting stream.");
    return stream_->seek(origin, offset);
}

std::uint64_t QVXDecryptingInputStream::read(void* buffer, std::uint64_t bytes)
{
    if (!stream_) QVX_THROW(QVXIllegalStateException, u"An input stream has not been linked to the Decrypting stream.");
    const std::uint64_t count = stream_->read(buffer, bytes);
    zipDecryptBuffer(buffer, count, keys_);
    return count;
}

std::int64_t QVXDecryptingInputStream::seek(int origin, std::int64_t offset)
{
    if (!stream_) QVX_THROW(QVXIllegalStateException, u"An input stream has not been linked to the Decrypting stream.");
    return stream_->seek(origin, offset);
}

}
