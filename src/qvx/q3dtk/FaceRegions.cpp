#include "qvx/q3dtk/FaceRegions.h"

#include "qvx/q3dtk/Archive.h"
#include "qvx/q3dtk/FaceList.h"

namespace q3dtk {

static constexpr const char* bad_runs = "the face regions go past the last face";

void FaceRegions::pack(std::span<const std::int32_t> regions)
{
    struct Run {
        std::int32_t region, length;
    };
    std::vector<Run> runs;
    bool is_rising = true;
    for (const std::int32_t region : regions) {
        if (!runs.empty() && region == runs.back().region) {
            ++runs.back().length;
            continue;
        }
        is_rising &= runs.empty() || std::int64_t(region) - runs.back().region == 1;
        runs.push_back({region, 1});
    }
    scheme_ = is_rising ? (regions[0] ? 2 : 1) : runs.size() < regions.size() / 2 ? 3 : 0;

    std::vector<std::int32_t> words;
    if (form() == 0) {
        words.assign(regions.begin(), regions.end());
    } else {
        words.push_back(std::int32_t(runs.size()));
        if (form() == 2) words.push_back(regions[0]);
        for (const Run& run : runs) {
            if (form() == 3) words.push_back(run.region);
            words.push_back(run.length);
        }
    }
    int bytes = 1;
    for (const std::int32_t& word : words) {
        const std::int32_t max = form() && &word == &words[0] ? 65535 : 32767; // the number of runs is unsigned
        bytes = std::max(bytes, word < -32768 || word > max ? 4 : word < -128 || word > 127 ? 2 : 1);
    }
    resize(packed_, words.size() * std::size_t(bytes));
    narrow(words, bytes, packed_.data());
    scheme_ = std::uint8_t(scheme_ | (bytes == 1 ? 0x08 : bytes == 2 ? 0x10 : 0));
}

bool FaceRegions::unpack(std::span<std::int32_t> regions)
{
    if (form() == 0) {
        widen(packed_.data(), word_size(), true, regions);
        return true;
    }
    std::vector<std::int32_t> words(packed_.size() / std::size_t(word_size()));
    widen(packed_.data(), word_size(), true, words);
    std::size_t at = 0;
    for (std::size_t i = form() == 2; i < words.size(); ++i) {
        const std::int32_t region = form() == 1 ? std::int32_t(i)
            : form() == 2                       ? std::int32_t(words[0] + std::int64_t(i) - 1)
                                                : words[i++];
        const std::size_t length = std::size_t(std::max(words[i], 0));
        if (length > regions.size() - at) return false;
        std::ranges::fill(regions.subspan(at, length), region);
        at += length;
    }
    return true;
}

template<class Ar> TK_Status FaceRegions::fields(Ar& ar, BArray<std::int32_t>& regions, std::int32_t face_count)
{
    BSF_FIELDS
    if (ar.writing) pack(regions);
    if (ar.text) scheme_ &= 0x3;
    BSF_STEP(ar.group("Face_Regions"));
    BSF_STEP(ar.u8("Compression_Scheme", scheme_));
    if (ar.text) {
        BSF_STEP(ar.i32s("Face_Regions", regions, face_count));
    } else if (ar.writing) {
        BSF_STEP(ar.u8s(nullptr, packed_, std::int64_t(packed_.size())));
    } else {
        if ((scheme_ & 0x18) == 0x18) return ar.fail("unknown region compression");
        count_ = face_count;
        if (form() != 0) {
            BSF_STEP(ar.u8s(nullptr, packed_, word_size()));
            widen(packed_.data(), word_size(), false, {&count_, 1});
            if (count_ < 0 || count_ > face_count) return ar.fail(bad_runs);
            count_ = form() == 3 ? 2 * count_ : count_ + form() - 1;
        }
        BSF_STEP(ar.u8s(nullptr, packed_, {count_, word_size()}));
        regions.clear();
        resize(regions, std::size_t(face_count));
        if (!unpack({regions.data(), regions.size()})) return ar.fail(bad_runs);
    }
    BSF_STEP(ar.end_group("Face_Regions"));
    BSF_END;
}

BSF_SCRIPT(FaceRegions::fields, BArray<std::int32_t>&, std::int32_t);

}
