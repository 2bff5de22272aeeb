#include "Examples.h"
#include "TestToolkit.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/ImageCodec.h"
#include "qvx/q3dtk/Images.h"

using namespace q3dtk;
using namespace std::string_literals;

namespace {

// Fills an image with soft gradients, which JPEG hardly changes.
void paint(TK_Image& image, std::uint8_t format, bool same_alpha)
{
    const int bytes = format == TK_Image::rgb ? 3 : 4;
    image.format = format;
    image.width = 64;
    image.height = 48;
    image.compression = TK_Image::jpeg;
    ASSERT_TRUE(image.pixels.resize(std::size_t(64 * 48 * bytes)));
    char* to = image.pixels.data();
    for (int y = 0; y < 48; ++y)
        for (int x = 0; x < 64; ++x, to += bytes) {
            to[0] = char(100 + x);
            to[1] = char(100 + y);
            to[2] = char(200 - x);
            if (bytes == 4) to[3] = char(same_alpha ? 255 : x);
        }
}

TEST(Image, keepsItsColoursAsJPEG)
{
    for (const std::uint8_t format : {TK_Image::rgb, TK_Image::rgba, TK_Image::bgra})
        for (const bool same_alpha : {false, true})
            for (const bool text : {false, true}) {
                TK_Image image;
                paint(image, format, same_alpha);
                const std::string stream = write(image, {newest_version, text}, 100);
                EXPECT_LT(stream.size(), image.pixels.size() / (text ? 1 : 2));

                TestToolkit tk({newest_version, text});
                const Reading reading = read(tk, stream, 7);
                ASSERT_EQ(reading.opcodes, 1) << tk.message;
                const auto& back = static_cast<TK_Image&>(*reading.last);
                ASSERT_EQ(back.pixels.size(), image.pixels.size());
                const std::size_t bytes = format == TK_Image::rgb ? 3 : 4;
                for (std::size_t i = 0; i < back.pixels.size(); ++i) {
                    const int difference = std::uint8_t(back.pixels[i]) - std::uint8_t(image.pixels[i]);
                    ASSERT_LE(std::abs(difference), i % bytes == 3 ? 0 : 8) << i;
                }
            }
}

TEST(Image, isWrittenUncompressedIfTheVersionHasNoJPEG)
{
    TK_Image image;
    paint(image, TK_Image::rgba, true);
    EXPECT_GT(write(image, {1339}).size(), image.pixels.size());
    EXPECT_EQ(image.compression, TK_Image::jpeg);

    image.Reset();
    EXPECT_EQ(write(image, {}), "failed: bad (perhaps uninitialized) image format");
}

TEST(Image, survivesDamagedJPEG)
{
    TK_Image image;
    paint(image, TK_Image::rgba, false);
    const std::string whole = write(image, {});
    for (std::size_t at = 20; at < whole.size(); at += 3) {
        std::string damaged = whole;
        damaged[at] = char(damaged[at] ^ 0x55);
        TestToolkit tk;
        read(tk, damaged);
    }
}

TEST(Image, failsToDecodeTruncatedJPEG)
{
    TK_Image image;
    paint(image, TK_Image::rgb, false);
    BArray<char> jpeg, pixels;
    ASSERT_EQ(encode_jpeg(image.pixels.data(), 64, 48, 75, jpeg), Coding::done);
    EXPECT_EQ(decode_jpeg(jpeg.view(), 64, 48, pixels), Coding::done);
    EXPECT_EQ(decode_jpeg(jpeg.view().substr(0, jpeg.size() / 2 + 300), 64, 48, pixels), Coding::failed);
    EXPECT_EQ(
        decode_jpeg(jpeg.view().substr(0, jpeg.size() - 2), 64, 48, pixels), Coding::done); // only the end is missing
}

// A gray image of four blocks. Its details can be split into any number of scans.
TEST(Image, rejectsJPEGWithTooManyScans)
{
    const std::string quantization = "FF DB 00 43 00 " + [] {
        std::string ones;
        for (int i = 0; i < 64; ++i)
            ones += "01 ";
        return ones;
    }();
    const std::string head = stream_bytes("FF D8 " + quantization +
        "FF C2 00 0B 08 00 10 00 10 01 01 11 00 "                            // progressive, 16 times 16 pixels
        "FF C4 00 14 00 01 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 " // only code: as bright as the last block
        "FF C4 00 14 10 01 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 20 " // only code: four blocks without details
        "FF DA 00 08 01 01 00 00 00 00 0F");
    const std::string scan = stream_bytes("FF DA 00 08 01 01 00 01 3F 00 1F");
    for (const auto& [scans, done] : {std::pair(99, Coding::done), {101, Coding::failed}}) {
        std::string jpeg = head;
        for (int i = 0; i < scans; ++i)
            jpeg += scan;
        BArray<char> pixels;
        EXPECT_EQ(decode_jpeg(jpeg + "\xFF\xD9", 16, 16, pixels), done) << scans;
    }
}

#if MEMORY_RUNS_OUT
TEST(Image, survivesLackOfMemoryForItsJPEG)
{
    std::string noise(3 * 200 * 200, 0);
    for (std::size_t i = 0; i < noise.size(); ++i)
        noise[i] = char(i * i >> 3);
    Coding done = Coding::no_memory;
    for (std::int64_t allocations = 0; done != Coding::done; ++allocations) {
        BArray<char> jpeg;
        const memory::Limit limit(allocations);
        done = encode_jpeg(noise.data(), 200, 200, 100, jpeg);
        ASSERT_NE(done, Coding::failed);
    }
}
#endif

TEST(Image, hasACheckeredPlaceholderForMissingPixels)
{
    TK_Image image;
    image.format = TK_Image::rgba;
    image.width = image.height = 16;
    ASSERT_TRUE(image.paint_placeholder());
    EXPECT_EQ(image.pixels.view().substr(0, 4), "\0\0\0\xFF"s);
    EXPECT_EQ(image.pixels.view().substr(4 * 8, 4), "\xFF\xFF\xFF\xFF");
    EXPECT_EQ(image.pixels.view().substr(4 * (16 * 8 + 8), 4), "\0\0\0\xFF"s);
}

TEST(Image, canPreviewTheEffectOfItsCompression)
{
    TestToolkit tk;
    TK_Image image;
    paint(image, TK_Image::rgba, false);
    const std::string before(image.pixels.view());
    ASSERT_EQ(image.compress_image(tk), TK_Ok);
    ASSERT_EQ(image.decompress_image(tk), TK_Ok) << tk.message;
    EXPECT_EQ(image.pixels.size(), before.size());
    EXPECT_NE(image.pixels.view(), before);
    image.format = TK_Image::bgra;
    image.compression = TK_Image::none;
    ASSERT_EQ(image.compress_image(tk), TK_Ok);
    EXPECT_EQ(image.decompress_image(tk), TK_Fail);
}

TEST(Thumbnail, failsOnInvalidFormatsAndSizes)
{
    TK_Thumbnail thumbnail;
    EXPECT_EQ(write(thumbnail, {}), "failed: invalid thumbnail format");
    thumbnail.format = TK_Thumbnail::rgb;
    thumbnail.height = 1;
    for (const int width : {0, 257}) {
        thumbnail.width = width;
        EXPECT_EQ(write(thumbnail, {}), "failed: invalid thumbnail size");
    }
    thumbnail.width = 256;
    ASSERT_TRUE(thumbnail.pixels.resize(3 * 256));
    EXPECT_EQ(write(thumbnail, {}).substr(0, 4), "\x14\0\0\1"s);
}

TEST(RunLengthCodec, encodesAndDecodes)
{
    const std::string literal = "abcabcabc";
    const struct {
        std::string bytes, coded;
    } cases[] = {
        {std::string(4, 'a'),
            "\xFF"
            "a"},
        {std::string(131, 'a'),
            "\x80"
            "a"},
        {std::string(133, 'a'),
            "\x83"
            "a\xFE"
            "a"}, // the rest would be too short for a run
        {"aaa", "\3aaa"},
        {literal + "xxxx" + literal, "\x9" + literal + "\xFFx\x9" + literal},
        {"", ""},
    };
    BArray<char> coded, bytes;
    for (const auto& expected : cases) {
        ASSERT_TRUE(encode_runs(expected.bytes, coded));
        EXPECT_EQ(coded.view(), expected.coded);
        if (expected.bytes.empty()) continue;
        EXPECT_EQ(decode_runs(coded.view(), expected.bytes.size(), bytes), nullptr);
        EXPECT_EQ(bytes.view(), expected.bytes);
    }
    std::string noise(1000, 0);
    for (std::size_t i = 0; i < noise.size(); ++i)
        noise[i] = char(i * 7);
    ASSERT_TRUE(encode_runs(noise, coded));
    EXPECT_EQ(coded.size(), 1008u);

    const struct {
        std::string_view coded;
        const char* problem;
    } damaged[] = {
        {"\xFF", "RLE run data exhausted"},
        {"\x80"
         "a",
            "RLE run output overflow"},
        {"\5ab", "RLE literal data exhausted"},
        {"\6abcdef", "RLE literal output overflow"},
        {"\1a", "RLE did not fill image"},
        {"", "RLE did not fill image"},
    };
    for (const auto& expected : damaged)
        EXPECT_STREQ(decode_runs(expected.coded, 5, bytes), expected.problem);
}

}
