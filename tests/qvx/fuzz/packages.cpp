// Reads arbitrary bytes as a package, and as an XPS document whose pages are copied to another package. Only exceptions
// of the toolkit are allowed.
#include "../ReadEverything.h"

// Adds a package of each format to the first folder on the command line.
extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments)
{
    for (const bool xps : {false, true}) {
        if (*count < 2) break;
        const auto writer = writerOf(xps, (*arguments)[1] + std::string(xps ? "/xps" : "/6"));
        writer->addSection(sheet(1).release());
        write(*writer);
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    static const TempFolder folder;
    const std::string path = folder / "package";
    writeFile(path, {reinterpret_cast<const char*>(bytes), size});
    readEverything(path, u"");
    try {
        QVXXPackageWriter writer(fileOf(folder / "other"), {});
        writer.addProxyPage(path.c_str());
        writer.addSection(new QVXOrbisSection(u"Model", {}, 0, {})); // has no page, so the proxy is needed
        write(writer);
    } catch (const QVXException&) {
    }
    return 0;
}
