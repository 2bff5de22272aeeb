// A private file in the temporary folder, which is first written and then read. The destructor deletes the file.
// Streams that are open at that time can still read it to the end.
#pragma once

#include "qvxcore/FileStreams.h"

#include <memory>
#include <string>

namespace QVXCore {

// The folder for temporary files: $TMP or $TMPDIR if it exists, otherwise /tmp. Always an absolute path, because the
// working folder may change.
std::string temporaryFolder();

class QVXTempFile : public virtual QVXCoreMemory {
public:
    // The file name begins with the template, which is shortened and loses its slashes if necessary. The caller deletes
    // the result.
    static QVXTempFile* Create(const QVXString& nameTemplate);
    virtual ~QVXTempFile();

    const QVXFile& file() const { return file_; }
    QVXFileOutputStream* getOutputStream(); // not owned by the caller; valid until endOutput or getInputStream
    void endOutput() { output_.reset(); }
    QVXFileInputStream* getInputStream(); // a new one each time, which the caller deletes
    // Returns a stream that opens the file at the first read. The destructor of the stream deletes the file.
    static std::unique_ptr<QVXInputStream> lazyStream(std::unique_ptr<QVXTempFile> file);

private:
    QVXTempFile() = default;

    QVXFile file_{QVXString()};
    std::string path_; // the same in UTF-8, because the destructor must not allocate
    std::unique_ptr<QVXFileOutputStream> output_;
};

}
