// Reads all that a package holds, as a viewer would in time. What is damaged may only end in an exception of the toolkit.
#pragma once

#include "Packages.h"

// How many resources could be read. Each part is tried, whatever was wrong with those before.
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
                    allOf(resource->getInputStream());
                    ++read;
                });
        }
    for (QVXContent* const content : manifest->contentManager()->contents())
        tried([&] { content->load(nullptr, QVXContentReader::allParts); });
    return read;
}
