// Writes and reads the region of each face. The lowest two bits of the scheme say how the regions are stored:
// - 0: the region of each face
// - 1: the lengths of runs of faces with the same region, counting up from region 0
// - 2: the first region, then lengths as above, counting up from that region
// - 3: the region and the length of each run
//
// The numbers have 1 byte if the scheme contains 0x08, 2 bytes if it contains 0x10, and otherwise 4.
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
    std::int32_t count_ = 0; // number of runs, later of packed numbers
    BArray<char> packed_;
};

}
