// Stages that encode text on its way to another stream. Each write brings whole characters, and takes them all or throws.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/OutputStream.h"
#include "qvxcore/PerhapsOwned.h"

namespace QVXCore {

// Writes the characters that XML needs for itself, and all that are not ASCII, as entities and references.
class QVXXMLEncodingOutputStream : public QVXOutputStream, public virtual QVXCoreMemory {
public:
    // Wide text is UTF-16 and stays so; otherwise each byte is a character.
    explicit QVXXMLEncodingOutputStream(bool wide, QVXOutputStream* stream = nullptr, bool owns = false);

    void attach(QVXOutputStream* stream); // the stream stays the caller's
    void flush() override;
    std::uint64_t write(const void* text, std::uint64_t bytes) override;

private:
    bool wide_;
    PerhapsOwned<QVXOutputStream> stream_;
};

// Turns UTF-16 into UTF-8.
class QVXUTF8EncodingOutputStream : public QVXOutputStream, public virtual QVXCoreMemory {
public:
    explicit QVXUTF8EncodingOutputStream(QVXOutputStream* stream = nullptr, bool owns = false);

    void attach(QVXOutputStream* stream);
    void flush() override;
    std::uint64_t write(const void* text, std::uint64_t bytes) override;

private:
    PerhapsOwned<QVXOutputStream> stream_;
};

}
