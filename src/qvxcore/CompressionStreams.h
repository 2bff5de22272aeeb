// Compress or decompress another stream, which they own, while it is read. The format is raw deflate without a last
// block: the data simply ends after a flush.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/InputStream.h"

#include <memory>

namespace QVXCore {

class QVXCompressingInputStream : public QVXInputStream, public virtual QVXCoreMemory {
public:
    QVXCompressingInputStream(QVXInputStream* source, int level); // the level is ignored
    ~QVXCompressingInputStream() override;

    std::uint64_t available() override; // an estimate; 0 only at the end
    std::uint64_t read(void* buffer, std::uint64_t bytes) override;
    std::int64_t seek(int origin, std::int64_t offset) override;

private:
    struct State;
    std::unique_ptr<QVXInputStream> source_;
    std::unique_ptr<State> state_;
};

class QVXDecompressingInputStream : public QVXInputStream, public virtual QVXCoreMemory {
public:
    explicit QVXDecompressingInputStream(QVXInputStream* source);
    ~QVXDecompressingInputStream() override;

    std::uint64_t available() override; // an estimate; 0 only at the end
    std::uint64_t read(void* buffer, std::uint64_t bytes) override;
    std::int64_t seek(int origin, std::int64_t offset) override;

private:
    struct State;
    std::unique_ptr<QVXInputStream> source_;
    std::unique_ptr<State> state_;
};

}
