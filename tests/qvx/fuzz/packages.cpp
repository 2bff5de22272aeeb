// Files from anywhere are read as packages, and their pages shown in others, or end in an exception.
#include "../Everything.h"

// The folder that it is given first starts with a package of each form.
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
        writer.addSection(new QVXOrbisSection(u"Model", {}, 0, {})); // the page takes its place
        write(writer);
    } catch (const QVXException&) {
    }
    return 0;
}
