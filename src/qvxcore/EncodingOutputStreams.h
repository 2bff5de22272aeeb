// Streams that encode text and write the result to another stream. Each write must contain whole characters. It accepts
// all of them or throws.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/OutputStream.h"
#include "qvxcore/PerhapsOwned.h"

namespace QVXCore {

// Escapes text for XML: markup characters become entities, and control characters and everything outside ASCII become
// numeric references.
class QVXXMLEncodingOutputStream : public QVXOutputStream, public virtual QVXCoreMemory {
public:
    // Wide text is UTF-16, and so is the output. Otherwise each byte is one Latin-1 character.
    explicit QVXXMLEncodingOutputStream(bool wide, QVXOutputStream* stream = nullptr, bool owns = false);

    void attach(QVXOutputStream* stream); // not owned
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
