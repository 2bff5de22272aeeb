// A private file in the temporary folder, first written, then read. It goes with this object; a stream that reads it by
// then stays readable to its end.
#pragma once

#include "qvxcore/FileStreams.h"

#include <memory>
#include <string>

namespace QVXCore {

// Where temporary files go: $TMP or $TMPDIR, where that names a folder, else /tmp. Absolute, since they must be found
// again from another working folder.
std::string temporaryFolder();

class QVXTempFile : public virtual QVXCoreMemory {
public:
    // The name begins with the template, as far as that can stand in a file name. The caller deletes the result.
    static QVXTempFile* Create(const QVXString& nameTemplate);
    virtual ~QVXTempFile();

    const QVXFile& file() const { return file_; }
    QVXFileOutputStream* getOutputStream(); // stays this object's own, until the first getInputStream
    void endOutput() { output_.reset(); }   // it is whole
    QVXFileInputStream* getInputStream();   // a new one each time, which the caller deletes
    // A stream that opens the file with its first read, and deletes it when it goes itself.
    static std::unique_ptr<QVXInputStream> readLater(std::unique_ptr<QVXTempFile> file);

private:
    QVXTempFile() = default;

    QVXFile file_{QVXString()};
    std::string path_; // the same as the system takes it, since the destructor must not need memory
    std::unique_ptr<QVXFileOutputStream> output_;
};

}
