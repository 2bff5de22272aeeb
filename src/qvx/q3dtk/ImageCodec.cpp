#include "qvx/q3dtk/ImageCodec.h"

#include "qvx/q3dtk/Status.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>

#include <jerror.h>

namespace q3dtk {

namespace {

// The JPEG library reports errors with a long jump, which skips destructors. So the functions that call setjmp must not
// have objects with destructors.
struct ErrorExit {
    jpeg_error_mgr manager;
    std::jmp_buf exit;

    jpeg_error_mgr* set_up()
    {
        jpeg_std_error(&manager);
        manager.error_exit = [](j_common_ptr info) { std::longjmp(reinterpret_cast<ErrorExit*>(info->err)->exit, 1); };
        manager.emit_message = [](j_common_ptr info, int) { // only the warning of missing pixels matters
            if (info->err->msg_code == JWRN_HIT_MARKER) info->err->error_exit(info);
        };
        return &manager;
    }
    Coding result() const { return manager.msg_code == JERR_OUT_OF_MEMORY ? Coding::no_memory : Coding::failed; }
};

// Lets the JPEG library write directly into a BArray.
struct Destination : jpeg_destination_mgr {
    explicit Destination(BArray<char>& owner) : to(owner)
    {
        init_destination = [](j_compress_ptr info) { of(info).make_room(info); };
        empty_output_buffer = [](j_compress_ptr info) -> boolean {
            of(info).free_in_buffer = 0; // the library does not update this number, but the buffer is full
            of(info).keep();
            of(info).make_room(info);
            return TRUE;
        };
        term_destination = [](j_compress_ptr info) { of(info).keep(); };
    }

private:
    static Destination& of(j_compress_ptr info) { return static_cast<Destination&>(*info->dest); }
    void keep() { to.set_size(to.capacity() - free_in_buffer); }
    void make_room(j_compress_ptr info)
    {
        constexpr std::size_t first = 4096;
        if (!to.reserve(std::max(first, 2 * to.size()))) ERREXIT1(info, JERR_OUT_OF_MEMORY, 0);
        next_output_byte = reinterpret_cast<JOCTET*>(to.end());
        free_in_buffer = to.capacity() - to.size();
    }

    BArray<char>& to;
};

Coding compress(const char* rgb, int width, int height, int quality, Destination& to)
{
    ErrorExit errors;
    jpeg_compress_struct info;
    info.err = errors.set_up();
    if (setjmp(errors.exit)) {
        jpeg_destroy_compress(&info);
        return errors.result();
    }
    jpeg_create_compress(&info);
    info.dest = &to;
    info.image_width = JDIMENSION(width);
    info.image_height = JDIMENSION(height);
    info.input_components = 3;
    info.in_color_space = JCS_RGB;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, quality, FALSE);
    jpeg_start_compress(&info, TRUE);
    while (info.next_scanline < info.image_height) {
        JSAMPROW row = reinterpret_cast<JSAMPROW>(const_cast<char*>(rgb)) + std::size_t(info.next_scanline) * width * 3;
        jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    return Coding::done;
}

// Limits the number of scans. Each one processes the whole image, however little data it has.
void limit_scans(j_common_ptr info)
{
    constexpr int max = 100;
    if (reinterpret_cast<j_decompress_ptr>(info)->input_scan_number > max) ERREXIT(info, JERR_BAD_STATE);
}

Coding decompress(std::string_view jpeg, int width, int height, BArray<char>& rgb)
{
    ErrorExit errors;
    jpeg_progress_mgr progress{};
    jpeg_decompress_struct info;
    info.err = errors.set_up();
    if (setjmp(errors.exit)) {
        jpeg_destroy_decompress(&info);
        return errors.result();
    }
    jpeg_create_decompress(&info);
    progress.progress_monitor = limit_scans;
    info.progress = &progress;
    jpeg_mem_src(&info, reinterpret_cast<const unsigned char*>(jpeg.data()), jpeg.size());
    jpeg_read_header(&info, TRUE);
    info.out_color_space = JCS_RGB;
    jpeg_calc_output_dimensions(&info);
    if (info.output_width != JDIMENSION(width) || info.output_height != JDIMENSION(height))
        ERREXIT(&info, JERR_BAD_STATE);
    if (!rgb.resize(std::size_t(width) * height * 3)) ERREXIT1(&info, JERR_OUT_OF_MEMORY, 0);
    jpeg_start_decompress(&info);
    while (info.output_scanline < info.output_height) {
        JSAMPROW row = reinterpret_cast<JSAMPROW>(rgb.data()) + std::size_t(info.output_scanline) * width * 3;
        jpeg_read_scanlines(&info, &row, 1);
    }
    jpeg_destroy_decompress(&info); // ignores the data after the last row
    return Coding::done;
}

constexpr std::size_t min_run = 4, max_run = 131, max_literal = 127;

std::size_t run_length(std::string_view bytes)
{
    const std::size_t end = bytes.find_first_not_of(bytes[0]);
    return end == bytes.npos ? bytes.size() : end;
}

}

Coding encode_jpeg(const char* rgb, int width, int height, int quality, BArray<char>& jpeg)
{
    jpeg.clear();
    Destination to(jpeg);
    return compress(rgb, width, height, quality, to);
}

Coding decode_jpeg(std::string_view jpeg, int width, int height, BArray<char>& rgb)
{
    // A block of 16 x 16 pixels takes at least six bits. A file that claims more pixels is damaged, and would only take
    // up memory.
    constexpr std::int64_t max_pixels_per_byte = 16 * 16 * 8 / 6;
    if (width * std::int64_t(height) > max_pixels_per_byte * std::int64_t(jpeg.size())) return Coding::failed;
    return decompress(jpeg, width, height, rgb);
}

bool encode_runs(std::string_view bytes, BArray<char>& coded)
{
    coded.clear();
    const auto put = [&coded](std::size_t count, std::string_view data) {
        const char head = char(count);
        return coded.append(&head, 1) && coded.append(data.data(), data.size());
    };
    while (!bytes.empty()) {
        std::size_t run = run_length(bytes);
        if (run < min_run) {
            // Literal bytes, up to the next run that is long enough.
            std::size_t literal = run;
            while (literal < bytes.size() && (run = run_length(bytes.substr(literal))) < min_run)
                literal += run;
            for (std::string_view rest = bytes.substr(0, literal); !rest.empty();) {
                const std::string_view record = rest.substr(0, max_literal);
                if (!put(record.size(), record)) return false;
                rest.remove_prefix(record.size());
            }
            bytes.remove_prefix(literal);
            continue;
        }
        // Splits a long run so that the rest is long enough for a run of its own.
        if (run > max_run) run = run < max_run + min_run ? 128 : max_run;
        if (!put(3 - run, bytes.substr(0, 1))) return false;
        bytes.remove_prefix(run);
    }
    return true;
}

const char* decode_runs(std::string_view coded, std::size_t n, BArray<char>& bytes)
{
    bytes.clear();
    if (n > coded.size() * max_run / 2) return "RLE did not fill image"; // too few bytes for this
    if (!bytes.reserve(n)) return no_memory;
    char* to = bytes.data();
    std::size_t left = n;
    while (!coded.empty()) { // each turn reads at least a byte
        const auto count = static_cast<signed char>(coded[0]);
        coded.remove_prefix(1);
        const std::size_t length = std::size_t(count > 0 ? count : 3 - count);
        if (count > 0) {
            if (coded.size() < length) return "RLE literal data exhausted";
            if (left < length) return "RLE literal output overflow";
            std::memcpy(to, coded.data(), length);
            coded.remove_prefix(length);
        } else {
            if (coded.empty()) return "RLE run data exhausted";
            if (left < length) return "RLE run output overflow";
            std::memset(to, coded[0], length);
            coded.remove_prefix(1);
        }
        to += length;
        left -= length;
    }
    if (left > 0 || n == 0) return "RLE did not fill image";
    bytes.set_size(n);
    return nullptr;
}

}
