// The MIME types of what packages hold, and the file extension of each.
#pragma once

namespace QVXCore {

class QVXMIME {
public:
    // Returns the extension without a dot, or null for an unknown type. Types are case-sensitive.
    static const char16_t* GetExtension(const char16_t* mimeType);
};

}
