// Documents from anywhere are read as each kind that packages hold, and written again, or end in an exception.
#include "../EveryDocument.h"

#include "TempFolder.h"

// The folder that it is given first starts with an example of each.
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
