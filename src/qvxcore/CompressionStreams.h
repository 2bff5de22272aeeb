// Deflate and inflate a source while it is read. The data has neither header nor end mark: it stops after a flush.
// Both streams own their source.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/InputStream.h"

#include <memory>

namespace QVXCore {

class QVXCompressingInputStream : public QVXInputStream, public virtual QVXCoreMemory {
public:
    QVXCompressingInputStream(QVXInputStream* source, int level); // the level makes no difference
    ~QVXCompressingInputStream() override;

    std::uint64_t available() override; // above 0 until the end, but no exact count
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

    std::uint64_t available() override; // likewise
    std::uint64_t read(void* buffer, std::uint64_t bytes) override;
    std::int64_t seek(int origin, std::int64_t offset) override;

private:
    struct State;
    std::unique_ptr<QVXInputStream> source_;
    std::unique_ptr<State> state_;
};

}
