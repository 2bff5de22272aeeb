// Images in the model, and the thumbnail of the whole stream.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

class TK_Image final : public q3dtk::OpcodeWithFields<TK_Image> {
public:
    TK_Image() : OpcodeWithFields('i') {}

    enum Format : std::uint8_t { gray = 0, two_bytes = 1, rgb = 2, rgba = 3, bgra = 4, four_bytes = 5, unset = 255 };
    // With `reference`, the image has no pixels of its own, and `referred` names the image that has them.
    enum Compression : std::uint8_t { none = 0, runs = 1, jpeg = 2, reference = 99 };
    enum Options : std::uint8_t { has_explicit_size = 0x10, is_named = 0x80 }; // is_named is set automatically

    float position[3] = {};
    std::int32_t width = -1, height = -1;
    std::uint8_t format = unset, options = 0;
    std::uint8_t compression = none; // ignored if the format does not allow it, or it saves nothing
    BArray<char> pixels;             // row by row
    BArray<char> name;               // at most 255 bytes
    BArray<char> referred;           // at most 65535 bytes
    float explicit_size[2] = {};
    std::uint8_t explicit_units[2] = {};

    [[nodiscard]] bool set_name_length(std::size_t n);
    [[nodiscard]] bool set_reference_length(std::size_t n) { return referred.resize(n); }

    // Write and Read call these for the pixels. Calling one after the other shows how a compression changes the image.
    TK_Status compress_image(BStreamFileToolkit& tk);
    TK_Status decompress_image(BStreamFileToolkit& tk); // a `reference` gets the placeholder

    // Fills the pixels with a checkerboard, for images whose pixels are elsewhere. Returns false when memory runs out.
    [[nodiscard]] bool paint_placeholder();
    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
    TK_Status after_write(BStreamFileToolkit& tk) { return tag_object(tk); }

private:
    bool has_alpha() const { return format == rgba || format == bgra; }
    bool has_good_size() const;
    TK_Status compress_with_alpha(BStreamFileToolkit& tk);
    TK_Status compress_jpeg(BStreamFileToolkit& tk, const char* rgb);

    std::uint8_t coding_ = none; // the compression that is actually used
    std::uint8_t format_options_ = 0, alpha_kind_ = 0;
    std::int32_t size_[2] = {}, coded_size_ = 0, alpha_size_ = 0;
    BArray<char> coded_, alpha_; // a single byte in alpha_ applies to all pixels
};

class TK_Thumbnail final : public q3dtk::OpcodeWithFields<TK_Thumbnail> {
public:
    TK_Thumbnail() : OpcodeWithFields(0x14) {}

    enum Format : std::uint8_t { rgb = 0, rgba = 1, unset = 255 };
    std::int32_t width = -1, height = -1; // 1 to 256
    std::uint8_t format = unset;
    BArray<char> pixels;

    void Reset() override;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);

private:
    std::uint8_t size_[2] = {};
};
