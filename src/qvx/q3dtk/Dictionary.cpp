#include "qvx/q3dtk/Dictionary.h"

#include "qvx/q3dtk/Archive.h"

using namespace q3dtk;

static const HandlerFamily dictionary([](HandlerTable& table) {
    table.add<TK_Dictionary>();
    table.add<TK_Dictionary_Locater>();
});

TK_Status TK_Dictionary::before_write(BStreamFileToolkit& tk)
{
    if (tk.is_compressing()) return tk.Error("a dictionary cannot be found inside the compressed part");
    if (tk.total() > UINT32_MAX) return tk.Error("a dictionary cannot be found beyond 4 GB");
    if (!pauses_.resize(tk.pauses.size())) return tk.Error(no_memory);
    std::ranges::copy(tk.pauses, pauses_.begin());
    count_ = 0;
    for (std::int32_t i = 0; i < tk.used_indices(); ++i)
        count_ += tk.key_entry(i) != nullptr;

    const bool plain = tk.target_version < 1155 || tk.write_options & BStreamFileToolkit::plain_dictionary;
    format_ = std::uint8_t(std::min<int>(tk.dictionary_format, plain ? all_pauses : compressed));
    if (tk.target_version < 710) format_ = offsets;
    if (format_ == compressed) needs(1155);
    if (format_ >= all_pauses && tk.pauses.size() > 65535) return tk.Error("too many pauses for a dictionary");
    tk.dictionary_offset = std::uint32_t(tk.total());
    return TK_Ok;
}

// An object without a key gets its index as the key, so that LocateEntity can find it. An index that is not in the
// table yet must not be larger than the number of entries before it, or a damaged dictionary could make the table huge.
TK_Status TK_Dictionary::name_object(BStreamFileToolkit& tk, std::int64_t place)
{
    if (entry_ ? entry_->key != -1 : index_ < 0 || index_ > place) return TK_Ok;
    const std::int32_t index = index_ + tk.index_base;
    if (const TK_Status s = tk.add_key_index(index, index); s != TK_Ok) return s;
    entry_ = tk.key_entry(index);
    return TK_Ok;
}

template<class Ar> TK_Status TK_Dictionary::fields(Ar& ar)
{
    BStreamFileToolkit& tk = ar.toolkit();
    const auto variants = [this]() -> BStreamFileToolkit::Variants& {
        if (!entry_->variants) entry_->variants = std::make_unique<BStreamFileToolkit::Variants>();
        return *entry_->variants;
    };

    BSF_FIELDS
    BSF_STEP(ar.u8("Format", format_));
    if (format_ > compressed) return ar.fail(nullptr);
    if (format_ >= all_pauses) {
        if (ar.writing) pause_count_ = std::uint16_t(pauses_.size());
        BSF_STEP(ar.u16("Pauses", pause_count_));
        BSF_STEP(ar.i32s("Pause_Table", pauses_, pause_count_));
        if (ar.reading) tk.pauses.assign(pauses_.begin(), pauses_.end());
    }
    if (format_ == compressed && !ar.text)
        BSF_STEP(ar.writing ? tk.start_compression() : tk.start_decompression()); // decompression ends by itself
    BSF_STEP(ar.count("Count", count_, "bad Dictionary count", INT32_MAX));
    index_ = 0;
    for (ar.progress() = 0; ar.progress() < count_; ++ar.progress()) {
        while (ar.writing && !tk.key_entry(index_))
            ++index_;
        BSF_STEP(ar.i32("PlaceHolder", index_));
        entry_ = tk.key_entry(index_ + std::int64_t(ar.reading ? tk.index_base : 0));
        if (ar.reading)
            if (const TK_Status s = name_object(tk, ar.progress()); s != TK_Ok) return s;
        if (!entry_) return ar.fail("the dictionary names an object that is not there");
        if (ar.writing) {
            present_ = 0;
            for (int i = 0; i < tk.max_variants && entry_->variants; ++i)
                present_ = std::uint8_t(present_ | (entry_->variants->places[i].offset != 0) << i);
        }
        BSF_STEP(ar.u8("Present", present_));
        for (variant_ = 0; variant_ < tk.max_variants; ++variant_) {
            if (!(present_ >> variant_ & 1)) continue;
            if (ar.writing) {
                place_[0] = std::int32_t(variants().places[variant_].offset);
                place_[1] = std::int32_t(variants().places[variant_].length);
            }
            BSF_STEP(ar.i32s("Extra_Variants", place_, format_ == offsets ? 1 : 2));
            if (ar.reading)
                variants().places[variant_] = {
                    std::uint32_t(place_[0]), format_ == offsets ? 0 : std::uint32_t(place_[1])};
        }
        if (format_ != offsets) {
            if (ar.writing)
                flags_ = std::uint8_t(entry_->variants ? entry_->variants->flags & tk.dictionary_options : 0);
            BSF_STEP(ar.flags8("Extra_Options_And_Dictionary_Options", flags_));
            if (ar.reading && flags_) variants().flags = flags_;
            if (flags_ & 1) BSF_STEP(ar.floats("Bounds", variants().bounding, 6));
        }
        ++index_;
    }
    if (format_ == compressed && ar.writing && !ar.text) BSF_STEP(tk.stop_compression());
    if (format_ == lengths_and_boxes) {
        if (ar.writing) first_pause_ = pauses_.empty() ? 0 : pauses_[0];
        BSF_STEP(ar.i32("First_Pause_Offset", first_pause_));
        if (ar.reading && tk.pauses.empty()) tk.pauses.resize(1);
        if (ar.reading) tk.pauses[0] = std::uint32_t(first_pause_);
    }
    BSF_STEP(ar.i32("Dictionary_Offset", tk.dictionary_offset));
    BSF_END;
}

TK_Status TK_Dictionary_Locater::Execute(BStreamFileToolkit& tk)
{
    tk.dictionary_size = size;
    tk.dictionary_offset = offset;
    return TK_Ok;
}

TK_Status TK_Dictionary_Locater::Interpret(BStreamFileToolkit& tk, std::int64_t, int)
{
    size = tk.dictionary_size;
    offset = tk.dictionary_offset;
    return TK_Ok;
}

template<class Ar> TK_Status TK_Dictionary_Locater::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.i32("Size", size));
    BSF_STEP(ar.i32("Offset", offset));
    BSF_END;
}
