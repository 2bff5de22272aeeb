// The MIME types of what packages hold, and the file extension of each.
#pragma once

namespace QVXCore {

class QVXMIME {
public:
    // Without a dot; null for a type that has none. The case of the letters counts.
    static const char16_t* GetExtension(const char16_t* mimeType);
};

}
