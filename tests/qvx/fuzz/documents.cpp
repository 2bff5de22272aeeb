// Reads arbitrary bytes as each kind of document in packages, and writes them again. May only throw exceptions of the
// toolkit.
#include "../EveryDocument.h"

#include "TempFolder.h"

// Adds an example of each kind to the first folder on the command line.
extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments)
{
    int number = 0;
    for (const auto& kind : everyDocument)
        if (*count > 1) writeFile((*arguments)[1] + ("/" + std::to_string(number++)), kind.example);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    const std::string text(reinterpret_cast<const char*>(bytes), size);
    for (const auto& kind : everyDocument)
        try {
            kind.readAndWrite(text);
        } catch (const QVXException&) {
        }
    return 0;
}
