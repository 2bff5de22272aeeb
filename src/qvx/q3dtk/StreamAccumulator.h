// Moves the bytes of a stream between the opcode handlers and the memory areas that the caller provides. In the
// compressed part of a stream, they pass through zlib.
#pragma once

#include "qvx/q3dtk/Array.h"
#include "qvx/q3dtk/Status.h"

#include <memory>

struct z_stream_s;

class BStreamAccumulator {
public:
    BStreamAccumulator();
    virtual ~BStreamAccumulator();
    BStreamAccumulator(const BStreamAccumulator&) = delete;
    BStreamAccumulator& operator=(const BStreamAccumulator&) = delete;

    // Writing. TK_Pending from a handler means that the output area is full. Save the bytes produced, provide an area
    // with give_output, and call flush. Repeat this while flush returns TK_Pending, then call the handler again.
    void give_output(void* area, std::size_t size)
    {
        taken_ += produced();
        out_ = static_cast<char*>(area);
        room_ = size_ = size;
    }
    std::size_t produced() const { return size_ - room_; } // bytes in the current area
    std::uint64_t total() const;                           // offset of the next byte in the stream
    TK_Status flush();

    // Accepts all n bytes if there is room for at least one, and buffers the rest. Otherwise accepts none.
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
    // For long arrays, which are not buffered: accepts only the bytes that fit, and adds their number to `done`.
    TK_Status put_some(const char* data, std::size_t n, std::size_t& done);

    TK_Status start_compression();
    TK_Status stop_compression(); // call it again while it returns TK_Pending
    bool is_compressing() const { return coding_ == deflating; }

    // Reading. The input must stay valid until a call returns TK_Pending. By then, all of it has been used or copied.
    TK_Status give_input(const void* data, std::size_t n);

    // Reads all n bytes or none.
    [[gnu::always_inline]] TK_Status get_bytes(void* to, std::size_t n)
    {
        if (n == 0) return TK_Ok;
        if (n <= in_.fresh && in_.kept.empty()) [[likely]] {
            std::memcpy(to, in_.data, n);
            in_.data += n;
            in_.fresh -= n;
            return TK_Ok;
        }
        return get_buffered(static_cast<char*>(to), n);
    }
    TK_Status get_some(char* to, std::size_t n, std::size_t& done);
    TK_Status peek_byte(char& c);

    void drop_input(); // call it when reading continues at another offset

    TK_Status start_decompression(); // ends by itself after the compressed part

protected:
    // Called with the reason before a call returns TK_Fail. Returns TK_Fail.
    virtual TK_Status Error(const char* /*message*/) { return TK_Fail; }
    void restart();

private:
    enum Coding { none, deflating, inflating };

    // Bytes that were not read yet: first those copied from earlier areas, then those of the current one.
    struct Input {
        BArray<char> kept;
        std::size_t kept_at = 0;
        const char* data = nullptr;
        std::size_t fresh = 0;

        std::size_t size() const { return kept.size() - kept_at + fresh; }
        std::string_view front() const; // the next contiguous bytes
        void skip(std::size_t n);
        std::size_t take(char* to, std::size_t n);
        bool keep(); // copies the rest of the current area to `kept`
    };

    TK_Status put_overflowing(const char* data, std::size_t n);
    std::size_t copy_out(const char* data, std::size_t n);
    std::size_t deflate_out(const char* data, std::size_t n);
    int run_deflate(int flush); // writes to the current area
    void put_waiting();
    TK_Status get_buffered(char* to, std::size_t n);
    TK_Status get_more();
    TK_Status inflate_more();
    void end_coding();

    char* out_ = nullptr;
    std::size_t room_ = 0, size_ = 0;
    bool direct_ = true;   // no bytes are waiting, and compression is off
    BArray<char> waiting_; // accepted bytes that did not fit into an area yet; they start at waiting_at_
    std::size_t waiting_at_ = 0;
    std::uint64_t taken_ = 0; // bytes in all previous areas

    Input in_;
    Input compressed_;              // while inflating: the compressed bytes
    std::unique_ptr<char[]> block_; // the last inflated bytes

    Coding coding_ = none;
    std::unique_ptr<z_stream_s> zlib_;
};
