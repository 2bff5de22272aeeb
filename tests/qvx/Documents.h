// Helpers that write objects to XML documents, read them back, and keep them in a package without a file.
#pragma once

#include "qvx/package/reader/PackageReader.h"
#include "qvx/xml/ByteSource.h"
#include "qvx/xml/PlannedReader.h"

#include "PrintString.h"
#include "qvxcore/BufferInputStream.h"
#include "qvxcore/Utf.h"

#include <map>
#include <regex>
#include <string>

using namespace QVXCore;
using namespace QVXToolkit;

inline std::string written(QVXXMLSerializableBase& object, unsigned flags)
{
    QVXUUID ids;
    const auto stream = streamOf(documentOf(object, flags, ids), true);
    std::string text(stream->available(), 0);
    stream->read(text.data(), text.size());
    return text;
}

// Removes the ids of property lists, since lists without an id get a new one each time they are read.
inline std::string withoutNewIds(const std::string& text)
{
    return std::regex_replace(text, std::regex("Properties id=\"[^\"]*\""), "Properties");
}

inline void read(QVXXMLCallback& reader, const std::string& text)
{
    QVXBufferInputStream stream(text.data(), text.size());
    parseXMLStream(reader, stream);
}

// A package whose entries are in memory.
struct Package : QVXPackageReader {
    Package() : QVXPackageReader(QVXFile(QVXString()), {}) {}
    std::map<std::string, std::string> entries;
    QVXInputStream* extract(const QVXString& name, bool) override
    {
        const auto entry = entries.find(toUtf8(name.view()));
        return entry == entries.end() ? nullptr : new QVXBufferInputStream(entry->second.data(), entry->second.size());
    }
};
