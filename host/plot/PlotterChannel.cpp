#include "host/api/Paths.h"
#include "host/plot/Configurations.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/UUID.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <stdexcept>

namespace {

// The longest name of a job, in characters. File names may have 255 bytes, and a character may take three of them.
constexpr size_t maxNameLength = 80;

// Puts each job as a file into the device's folder, where the program that drives the device picks it up. The file gets
// its name only when it is complete.
class PlotterFolder : public SV_Plotter_IO {
public:
    void attach(const ZqPlPlotConfig& config) override
    {
        folder_ = zqNativePath(host::deviceFolder(config));
        extension_ = config.defaultExtension;
        std::error_code ignored;
        if (folder_.empty() || !std::filesystem::is_directory(folder_, ignored))
            throw std::runtime_error("there is no device " + QVXCore::toUtf8(config.name));
    }

    void beginJob(ZqText document, ZqText layout, int copy) override
    {
        CKqUiPathname path;
        path.Parse(document);
        ZqString name = path.GetFilename() + u"-" + ZqString(layout);
        name.resize(std::min(name.size(), maxNameLength));
        std::replace_if(name.begin(), name.end(), zqIsForbiddenInFileNames, u'_');
        if (name.front() == u'.') name.front() = u'_';

        name_ = std::move(name);
        copy_ = copy;
        unnamed_ = folder_ / (".job-" + QVXCore::toUtf8(QVXCore::QVXUUID().next(false).view()));
        ready_ = !folder_.empty();
        if (ready_) check(file_.open(unnamed_));
    }

    bool ready() const override { return ready_; }
    void write(const void* data, size_t size) override
    {
        if (ready_) check(file_.write(data, size));
    }
    void endJob() override
    {
        const bool isClosed = file_.close(); // also after an error, to delete the incomplete file
        if (ready_) check(isClosed);
        ready_ = ready_ && takeName();
    }

private:
    // If the file cannot be written, tells the user why, because the log only says that the device is not ready.
    void check(bool isWritten)
    {
        ready_ = isWritten;
        if (isWritten) return;
        const std::string reason = folder_.native() + ": " + std::strerror(file_.error());
        host::terminal().printError(QVXCore::toUtf16(reason));
    }

    // Gives the file the first free name. If another process sends a job with the same name at the same time, neither
    // job may replace the other. Some file systems have no hard links, and some cannot rename a file on the condition
    // that the new name is free.
    bool takeName()
    {
        for (std::error_code error, ignored;; error.clear()) {
            const auto file = folder_ / zqNativePath(name_ + u"-" + host::numberText(++copy_) + extension_);
            std::filesystem::create_hard_link(unnamed_, file, error);
            if (!error) {
                // Programs that watch the folder wait until a file is renamed, or closed after writing. A new link
                // alone does not notify them.
                std::fstream(file).close();
            } else if (renameat2(AT_FDCWD, unnamed_.c_str(), AT_FDCWD, file.c_str(), RENAME_NOREPLACE) == 0) {
                error.clear();
            } else if (std::filesystem::exists(file, ignored)) {
                continue;
            } else {
                std::filesystem::rename(unnamed_, file, error);
            }
            std::filesystem::remove(unnamed_, ignored);
            if (error) host::terminal().printError(QVXCore::toUtf16(file.native() + ": " + error.message()));
            return !error;
        }
    }

    std::filesystem::path folder_, unnamed_;
    ZqString name_;
    int copy_ = 0; // the number in the last name that was tried
    ZqString extension_;
    QVXCore::SavedFile file_;
    bool ready_ = false;
};

}

std::unique_ptr<SV_Plotter_IO> zqplNewPlotterChannel() { return std::make_unique<PlotterFolder>(); }
