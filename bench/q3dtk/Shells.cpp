#include "bench/Bench.h"
#include "qvx/q3dtk/edgebreaker/Edgebreaker.h"
#include "tests/TempFolder.h"
#include "tests/q3dtk/Shapes.h"

#include <cstdlib>
#include <cstring>
#include <memory>

#include <zlib.h>

using namespace q3dtk;

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes code(const Shape& shape)
{
    Bytes block(20 * shape.faces.size() + 12 * shape.points.size());
    const EdgebreakerInput shell = {std::int32_t(shape.points.size() / 3), shape.faces, false, shape.points};
    const auto result = edgebreaker_compress(shell, block);
    block.resize(result ? result->size : 0);
    return block;
}

Bytes deflated(const Bytes& bytes)
{
    Bytes packed(compressBound(bytes.size()));
    uLongf size = packed.size();
    compress2(packed.data(), &size, bytes.data(), bytes.size(), 6);
    packed.resize(size);
    return packed;
}

// The points and faces of a shell without any compression.
Bytes plain(const Shape& shape)
{
    Bytes bytes(4 * (shape.points.size() + shape.faces.size()));
    std::memcpy(bytes.data(), shape.points.data(), 4 * shape.points.size());
    std::memcpy(bytes.data() + 4 * shape.points.size(), shape.faces.data(), 4 * shape.faces.size());
    return bytes;
}

constexpr std::uint64_t triangles = 1000000;

std::shared_ptr<const Shape> surface()
{
    return std::make_shared<Shape>(sheet(500, 1000, [](int, int) { return 1; }));
}

bench::Pair coding()
{
    const auto shape = surface();
    const auto lists = std::make_shared<Bytes>(plain(*shape));
    return {
        [=] { return code(*shape).empty() ? 0 : triangles; }, [=] { return deflated(*lists).empty() ? 0 : triangles; }};
}

bench::Pair decoding()
{
    const auto shape = surface();
    const auto block = std::make_shared<Bytes>(code(*shape)), packed = std::make_shared<Bytes>(deflated(plain(*shape)));
    return {[=] { return edgebreaker_decompress(*block)->faces.size() / 4; },
        [=] {
            Bytes lists(4 * (shape->points.size() + shape->faces.size()));
            uLongf size = lists.size();
            return uncompress(lists.data(), &size, packed->data(), packed->size()) == Z_OK ? triangles : 0;
        }};
}

bench::Values figure_size()
{
    const Shape figure = scanned_figure();
    const double count = double(figure.faces.size() / 4);
    const TempFolder folder;
    const std::string file = folder / "figure.drc";
    const std::string command =
        "draco_encoder -i /usr/share/glmark2/models/bunny.obj -qp 11 -o " + file + " >/dev/null";
    if (std::system(command.c_str()) != 0) return {};
    return {double(deflated(code(figure)).size()) / count, double(std::filesystem::file_size(file)) / count};
}

const bench::Row code_row("code a shell of a million triangles", "deflate of its plain lists", 1, coding);
const bench::Row decode_row("decode a shell of a million triangles", "inflate of its plain lists", 1, decoding);
const bench::ValueRow size_row(
    "a scanned triangle at 11 bits, deflated", "B", "draco_encoder -qp 11", 1.5, figure_size);

}
