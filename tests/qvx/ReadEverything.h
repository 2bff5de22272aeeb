// Reads everything in a package, as a viewer may do.
#pragma once

#include "Packages.h"

// Returns the number of readable resources. Continues after exceptions of the toolkit; others are bugs.
inline int readEverything(const std::string& path, const char16_t* password)
{
    int read = 0;
    const auto attempt = [](auto&& work) {
        try {
            work();
        } catch (const QVXException&) {
        }
    };
    QVXPackageReader reader(fileOf(path), password);
    attempt([&] {
        QVXPackageReader::PackageInfo info;
        reader.getPackageInfo(info);
    });
    QVXManifest* manifest = nullptr;
    attempt([&] { manifest = reader.getManifest(); });
    if (!manifest) return 0;
    for (const auto* const sections : {&manifest->globalSections(), &manifest->sections()})
        for (QVXSection* const section : *sections) {
            attempt([&] { section->readDescriptor(nullptr); });
            for (QVXResource* const resource : section->resourcesByRole())
                attempt([&] {
                    readAll(resource->getInputStream());
                    ++read;
                });
        }
    for (QVXContent* const content : manifest->contentManager()->contents())
        attempt([&] { content->load(nullptr, QVXContentReader::allParts); });
    return read;
}
