// The traditional encryption of zip archives. It is weak, and does not stop a determined attacker. Passwords and names
// must be encoded with QVXString::getUTF8.
#pragma once

#include "qvxcore/InputStream.h"

#include <array>
#include <cstddef>
#include <memory>

namespace QVXCore {

using ZipKeys = std::array<std::uint32_t, 3>; // the state of the cipher, which changes with every byte

void zipInitKeys(const char* password, ZipKeys& keys);
// For an entry with its own key, which depends on its name and the password.
void zipEntryKeyString(const char* name, const char* password, ZipKeys& keys);

void zipEncryptBuffer(void* bytes, std::size_t count, ZipKeys& keys);
void zipDecryptBuffer(void* bytes, std::size_t count, ZipKeys& keys);

// The header of an encrypted entry: ten random bytes and the upper half of the check value.
constexpr std::size_t zipCryptHeaderSize = 12;
void zipCryptHeader(std::uint32_t checkValue, unsigned char* header, ZipKeys& keys);

// Encrypt or decrypt another stream, which they own, while it is read. There is no header. Don't seek: the cipher only
// works from start to end.
class QVXEncryptingInputStream : public QVXInputStream {
public:
    QVXEncryptingInputStream(QVXInputStream* stream, const ZipKeys& keys) : stream_(stream), keys_(keys) {}

    std::uint64_t available() override { return stream_ ? stream_->available() : 0; }
    std::uint64_t read(void* buffer, std::uint64_t bytes) override;
    std::int64_t seek(int origin, std::int64_t offset) override;

private:
    std::unique_ptr<QVXInputStream> stream_;
    ZipKeys keys_;
};

class QVXDecryptingInputStream : public QVXInputStream {
public:
    QVXDecryptingInputStream(QVXInputStream* stream, const ZipKeys& keys) : stream_(stream), keys_(keys) {}

    std::uint64_t available() override { return stream_ ? stream_->available() : 0; }
    std::uint64_t read(void* buffer, std::uint64_t bytes) override;
    std::int64_t seek(int origin, std::int64_t offset) override;

private:
    std::unique_ptr<QVXInputStream> stream_;
    ZipKeys keys_;
};

}
