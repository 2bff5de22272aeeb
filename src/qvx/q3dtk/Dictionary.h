// The dictionary of a stream: the offsets of all variants of the tagged objects. It is the last opcode before the
// termination and starts outside the compressed part, so a reader can find it from the end of the file. Once it has
// been read, LocateEntity can go to any of these objects.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

// Its data is in the toolkit: the key table, the pauses, and the offset of the dictionary.
class TK_Dictionary final : public q3dtk::OpcodeWithFields<TK_Dictionary> {
public:
    TK_Dictionary() : OpcodeWithFields('D') {}

    TK_Status Execute(BStreamFileToolkit&) override { return TK_Ok; }
    using OpcodeWithFields::Interpret;
    TK_Status Interpret(BStreamFileToolkit&, std::int64_t, int) override { return TK_Ok; }

    static constexpr bool can_clone = false;
    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);

private:
    // Each format contains more than the one before it.
    enum Format : std::uint8_t { offsets, lengths_and_boxes, all_pauses, compressed };

    TK_Status name_object(BStreamFileToolkit& tk, std::int64_t place);

    std::uint8_t format_ = 0, present_ = 0, flags_ = 0;
    std::uint16_t pause_count_ = 0;
    BArray<std::int32_t> pauses_;
    std::int32_t count_ = 0, index_ = 0, variant_ = 0, first_pause_ = 0;
    std::int32_t place_[2] = {}; // offset and length
    BStreamFileToolkit::KeyEntry* entry_ = nullptr;
};

class TK_Dictionary_Locater final : public q3dtk::OpcodeWithFields<TK_Dictionary_Locater> {
public:
    TK_Dictionary_Locater() : OpcodeWithFields('_') {}

    std::uint32_t size = 0, offset = 0;

    TK_Status Execute(BStreamFileToolkit& tk) override;
    using OpcodeWithFields::Interpret;
    TK_Status Interpret(BStreamFileToolkit& tk, std::int64_t key, int variant) override;

    static constexpr bool can_clone = false;
    template<class Ar> TK_Status fields(Ar& ar);
};
