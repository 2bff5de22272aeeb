// The bytes of a stream on their way between the handlers and the areas that its owner hands over, through zlib where
// the stream is compressed.
#pragma once

#include "qvx/q3dtk/Array.h"
#include "qvx/q3dtk/Status.h"

#include <memory>

struct z_stream_s;

class BStreamAccumulator {
public:
    BStreamAccumulator();
    ~BStreamAccumulator();
    BStreamAccumulator(const BStreamAccumulator&) = delete;
    BStreamAccumulator& operator=(const BStreamAccumulator&) = delete;

    // Writing. When a handler answers TK_Pending, take the bytes produced, give an area again, and flush until that no
    // longer answers TK_Pending; then call the handler again.
    void give_output(void* area, std::size_t size)
    {
        taken_ += produced();
        out_ = static_cast<char*>(area);
        room_ = size_ = size;
    }
    std::size_t produced() const { return size_ - room_; } // bytes in the present area
    std::uint64_t total() const;                           // where the next byte will stand in the stream
    TK_Status flush();

    // Takes everything once there is room for one byte, and never a byte twice.
    [[gnu::always_inline]] TK_Status put_bytes(const void* data, std::size_t n)
    {
        if (n == 0) return TK_Ok;
        if (n <= room_ && direct_) [[likely]] {
            std::memcpy(out_, data, n);
            out_ += n;
            room_ -= n;
            return TK_Ok;
        }
        return put_overflowing(static_cast<const char*>(data), n);
    }
    // For long arrays, so that nothing is copied twice: takes what fits and adds it to `done`.
    TK_Status put_some(const char* data, std::size_t n, std::size_t& done);

    TK_Status start_compression();
    TK_Status stop_compression(); // repeat it while it answers TK_Pending
    bool is_compressing() const { return coding_ == deflating; }

    // Reading. The input stays in place until a call answers TK_Pending; by then everything that it held is kept.
    TK_Status give_input(const void* data, std::size_t n);

    // Gives all n bytes or none.
    [[gnu::always_inline]] TK_Status get_bytes(void* to, std::size_t n)
    {
        if (n == 0) return TK_Ok;
        if (n <= in_.fresh && in_.kept.empty()) [[likely]] {
            std::memcpy(to, in_.data, n);
            in_.data += n;
            in_.fresh -= n;
            return TK_Ok;
        }
        return get_waiting(static_cast<char*>(to), n);
    }
    TK_Status get_some(char* to, std::size_t n, std::size_t& done);
    TK_Status peek_byte(char& c);

    void drop_input(); // the stream goes on elsewhere

    TK_Status start_decompression(); // it ends with the compressed part

protected:
    void restart();

private:
    enum Coding { none, deflating, inflating };

    // Bytes kept from earlier areas, and after them those of the present one.
    struct Input {
        BArray<char> kept;
        std::size_t kept_at = 0;
        const char* data = nullptr;
        std::size_t fresh = 0;

        std::size_t size() const { return kept.size() - kept_at + fresh; }
        std::string_view front() const; // as many as lie together
        void skip(std::size_t n);
        std::size_t take(char* to, std::size_t n);
        bool keep();
    };

    TK_Status put_overflowing(const char* data, std::size_t n);
    std::size_t copy_out(const char* data, std::size_t n);
    std::size_t deflate_out(const char* data, std::size_t n);
    int run_deflate(int flush); // into the area
    void put_waiting();
    TK_Status get_waiting(char* to, std::size_t n);
    TK_Status get_more();
    TK_Status inflate_more();
    void end_coding();

    char* out_ = nullptr;
    std::size_t room_ = 0, size_ = 0;
    bool direct_ = true;   // nothing waits and nothing is compressed
    BArray<char> waiting_; // bytes that were taken and have not reached an area; read from waiting_at_ on
    std::size_t waiting_at_ = 0;
    std::uint64_t taken_ = 0; // bytes in the areas before this one

    Input in_;
    Input compressed_;              // while inflating: where `in_` comes from
    std::unique_ptr<char[]> block_; // the bytes inflated last

    Coding coding_ = none;
    std::unique_ptr<z_stream_s> zlib_;
};
