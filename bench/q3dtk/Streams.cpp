#include "bench/Bench.h"

#include <cstring>
#include <memory>
#include <vector>

#include <zlib.h>

#include "qvx/q3dtk/Archive.h"
#include "qvx/q3dtk/Reader.h"

using namespace q3dtk;

namespace {

struct Floats final : OpcodeWithFields<Floats> {
    Floats() : OpcodeWithFields(0x02) {}
    std::int32_t count = 0;
    BArray<float> values;

    template<class Ar> TK_Status fields(Ar& ar)
    {
        BSF_FIELDS
        BSF_STEP(ar.count("Count", count, "too many"));
        BSF_STEP(ar.floats("Values", values, count));
        BSF_END;
    }
};

struct Small final : OpcodeWithFields<Small> {
    Small() : OpcodeWithFields(0x03) {}
    std::int32_t index = 0;
    float point[3] = {1, 2, 3};

    template<class Ar> TK_Status fields(Ar& ar)
    {
        BSF_FIELDS
        BSF_STEP(ar.i32("Index", index));
        BSF_STEP(ar.floats("Point", point, 3));
        BSF_END;
    }
};

const HandlerFamily family([](HandlerTable& table) {
    table.add<Floats>();
    table.add<Small>();
});

constexpr std::size_t area_size = 65536;
constexpr int many_floats = 10000000, many_opcodes = 1000000, packed_opcodes = 100000;

// Stands for the application that writes the stream. It only counts the bytes of each full area.
struct Output {
    BStreamFileToolkit tk;
    std::vector<char> area = std::vector<char>(area_size);
    std::uint64_t bytes = 0;

    Output() { tk.give_output(area.data(), area.size()); }
    void take()
    {
        do {
            bytes += tk.produced();
            tk.give_output(area.data(), area.size());
        } while (tk.flush() == TK_Pending);
    }
    void write(BBaseOpcodeHandler& handler)
    {
        while (handler.Write(tk) == TK_Pending)
            take();
        handler.rewind();
    }
    std::uint64_t finish() { return take(), bytes + tk.produced(); }
};

Floats& floats()
{
    static Floats handler;
    if (handler.count == 0 && handler.values.resize(many_floats)) {
        for (float& v : handler.values)
            v = float(handler.count++ % 100000) * 0.37f;
    }
    return handler;
}

bench::Pair write_floats()
{
    return {[&handler = floats()] {
                Output output;
                output.write(handler);
                return output.finish();
            },
        [&handler = floats()] {
            std::vector<char> area(area_size);
            const char* const data = reinterpret_cast<const char*>(handler.values.data());
            const std::size_t size = handler.values.size() * sizeof(float);
            std::size_t used = 5, at = 0; // the opcode and the count come first
            area[0] = 2;
            std::memcpy(&area[1], &handler.count, 4);
            for (std::size_t now; at < size; at += now, used = 0) {
                now = std::min(area_size - used, size - at);
                std::memcpy(area.data() + used, data + at, now);
                asm volatile("" ::"r"(area.data()) : "memory");
            }
            return std::uint64_t(5 + at);
        }};
}

bench::Pair read_floats()
{
    static BStreamFileToolkit tk;
    return {[&handler = floats()] {
                const char* data = reinterpret_cast<const char*>(handler.values.data());
                std::size_t left = handler.values.size() * sizeof(float);
                std::uint64_t sum = 0;
                char head[5] = {2};
                std::memcpy(head + 1, &handler.count, 4);
                tk.give_input(head, sizeof head);
                read_stream(
                    tk,
                    [&] {
                        if (left == 0) return TK_Pending;
                        const std::size_t now = std::min(area_size, left);
                        tk.give_input(data, now);
                        data += now;
                        left -= now;
                        return TK_Ok;
                    },
                    [&](BBaseOpcodeHandler& read) {
                        sum = std::uint64_t(static_cast<Floats&>(read).values[many_floats - 1]);
                        return TK_Ok;
                    });
                return sum;
            },
        [&handler = floats()] {
            static BArray<float> copy;
            if (!copy.reserve(many_floats)) return std::uint64_t(0);
            const std::size_t size = handler.values.size();
            for (std::size_t at = 0; at < size; at += area_size / 4)
                std::memcpy(copy.data() + at, handler.values.data() + at, 4 * std::min(area_size / 4, size - at));
            copy.set_size(many_floats);
            return std::uint64_t(copy[many_floats - 1]);
        }};
}

// Produces the same bytes as the opcode `Small`.
template<class Put> void put_small(int count, Put put)
{
    const float point[3] = {1, 2, 3};
    for (int i = 0; i < count; ++i) {
        char bytes[17] = {3};
        std::memcpy(bytes + 1, &i, 4);
        std::memcpy(bytes + 5, point, 12);
        put(bytes);
    }
}

std::uint64_t write_small(int count, bool compressed)
{
    Output output;
    Small small;
    if (compressed) output.write(output.tk.handler('Z'));
    for (small.index = 0; small.index < count; ++small.index)
        output.write(small);
    if (compressed) output.write(output.tk.handler('z'));
    return output.finish();
}

bench::Pair write_opcodes()
{
    return {[] { return write_small(many_opcodes, false); },
        [] {
            std::vector<char> area(area_size);
            std::size_t used = 0;
            std::uint64_t total = 0;
            put_small(many_opcodes, [&](const char(&bytes)[17]) {
                if (used + sizeof bytes > area.size()) {
                    total += std::exchange(used, 0);
                    asm volatile("" ::"r"(area.data()) : "memory");
                }
                std::memcpy(area.data() + used, bytes, sizeof bytes);
                used += sizeof bytes;
            });
            return total + used;
        }};
}

bench::Pair compress_opcodes()
{
    return {[] { return write_small(packed_opcodes, true); },
        [] {
            std::vector<Bytef> plain, packed(area_size);
            plain.reserve(17 * packed_opcodes + 1);
            put_small(packed_opcodes,
                [&](const char(&bytes)[17]) { plain.insert(plain.end(), bytes, bytes + sizeof bytes); });
            plain.push_back('z');
            z_stream zlib{};
            deflateInit(&zlib, 7);
            zlib.next_in = plain.data();
            zlib.avail_in = uInt(plain.size());
            do {
                zlib.next_out = packed.data();
                zlib.avail_out = uInt(packed.size());
            } while (deflate(&zlib, Z_FINISH) == Z_OK);
            const std::uint64_t total = zlib.total_out + 1; // plus the opcode 'Z' at the start
            deflateEnd(&zlib);
            return total;
        }};
}

const bench::Row rows[] = {
    {"3D stream: write 10M floats", "memcpy by areas", 1.1, write_floats},
    {"3D stream: read 10M floats", "memcpy by areas", 1.1, read_floats},
    {"3D stream: write 1M small opcodes", "the same bytes by a plain loop", 8, write_opcodes},
    {"3D stream: compress 100,000 small opcodes", "zlib on the same bytes", 1.05, compress_opcodes},
};

}
