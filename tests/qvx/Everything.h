// Reads everything in a package, as a viewer may do.
#pragma once

#include "Packages.h"

// Returns the number of readable resources. Continues after exceptions of the toolkit; others are bugs.
inline int readEverything(const std::string& path, const char16_t* password)
{
    int read = 0;
    const auto tried = [](auto&& work) {
        try {
            work();
        } catch (const QVXException&) {
        }
    };
    QVXPackageReader reader(fileOf(path), password);
    tried([&] {
        QVXPackageReader::PackageInfo info;
        reader.getPackageInfo(info);
    });
    QVXManifest* manifest = nullptr;
    tried([&] { manifest = reader.getManifest(); });
    if (!manifest) return 0;
    for (const auto* const sections : {&manifest->globalSections(), &manifest->sections()})
        for (QVXSection* const section : *sections) {
            tried([&] { section->readDescriptor(nullptr); });
            for (QVXResource* const resource : section->resourcesByRole())
                tried([&] {
                    readAll(resource->getInputStream());
                    ++read;
                });
        }
    for (QVXContent* const content : manifest->contentManager()->contents())
        tried([&] { content->load(nullptr, QVXContentReader::allParts); });
    return read;
}
