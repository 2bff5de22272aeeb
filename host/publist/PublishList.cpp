#include "host/api/PublishList.h"
#include "host/api/Editor.h"
#include "host/publist/ListReader.h"
#include "host/publist/ListWriter.h"
#include "host/runtime/FailPoint.h"
#include "host/runtime/Terminal.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/Utf.h"

#include <cstring>
#include <stdexcept>

ZqStatus ZqPlDSDData::readDSD(ZqText path)
{
    try {
        *this = host::readList(path);
        return zqOk;
    } catch (const std::runtime_error& error) {
        host::terminal().printError(QVXCore::toUtf16(error.what()));
        zqedFailCommand();
        return zqFailed;
    }
}

ZqStatus ZqPlDSDData::readDSDPrecision(ZqText path)
{
    try {
        precisionEntries = host::readList(path).precisionEntries;
        return zqOk;
    } catch (const std::runtime_error& error) {
        host::terminal().printError(QVXCore::toUtf16(error.what()));
        return zqFailed;
    }
}

ZqStatus ZqPlDSDData::writeDSD(ZqText path) const
{
    if (host::shouldFail("writeDSD")) return zqNotWritable;
    try {
        const std::string text = host::listText(*this, path);
        QVXCore::SavedFile file;
        if (file.open(QVXCore::toUtf8(path)) && file.write(text.data(), text.size()) && file.close()) return zqOk;
        throw std::runtime_error(std::strerror(file.error()));
    } catch (const std::runtime_error& error) {
        host::terminal().printError(ZqString(path) + u": not saved: " + QVXCore::toUtf16(error.what()));
        return zqNotWritable;
    }
}
