// The region of each face, on its way to or from a stream: as it is (0), or as runs of faces with the same one, from
// region 0 up (1), from another one up (2), or each run with its own (3). Words of 1 or 2 bytes add 0x08 or 0x10.
#pragma once

#include "qvx/q3dtk/Array.h"
#include "qvx/q3dtk/Status.h"

#include <vector>

namespace q3dtk {

class FaceRegions {
public:
    template<class Ar> TK_Status fields(Ar& ar, BArray<std::int32_t>& regions, std::int32_t face_count);

private:
    int form() const { return scheme_ & 0x3; }
    int word_size() const { return scheme_ & 0x08 ? 1 : scheme_ & 0x10 ? 2 : 4; }
    void pack(std::span<const std::int32_t> regions);
    bool unpack(std::span<std::int32_t> regions); // false when the runs go past the last face

    std::uint8_t scheme_ = 0;
    std::int32_t count_ = 0; // of runs, then of words
    BArray<char> packed_;
};

}
