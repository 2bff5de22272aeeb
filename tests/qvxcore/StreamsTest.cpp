#include "qvxcore/BufferInputStream.h"
#include "qvxcore/BufferOutputStream.h"
#include "qvxcore/FileStreams.h"
#include "qvxcore/MonitoredInputStream.h"

#include "MessageOf.h"

#include <gtest/gtest.h>

#include <vector>

using namespace QVXCore;

namespace {

// Records each write, and accepts only a limited number of bytes.
struct Sink : QVXOutputStream {
    std::vector<std::string> writes;
    std::uint64_t room = UINT64_MAX;
    int flushes = 0;

    void flush() override { ++flushes; }
    std::uint64_t write(const void* data, std::uint64_t bytes) override
    {
        const std::uint64_t taken = std::min(bytes, room);
        room -= taken;
        writes.emplace_back(static_cast<const char*>(data), taken);
        return taken;
    }
};

}

TEST(BufferInputStream, limitsSeekingToItsBytes)
{
    const char bytes[] = "0123456789";
    QVXBufferInputStream stream(bytes, 10);
    const struct {
        int origin;
        std::int64_t offset, before;
        std::string_view rest;
    } cases[] = {
        {fromStart, 7, 0, "789"},
        {fromCurrent, -8, 10, "23456789"},
        {fromEnd, -4, 10, "6789"},
        {fromEnd, 4, 10, ""},
        {fromStart, -5, 10, "0123456789"},
        {fromCurrent, INT64_MAX, 10, ""},
    };
    for (const auto& c : cases) {
        char out[64];
        EXPECT_EQ(stream.seek(c.origin, c.offset), c.before);
        EXPECT_EQ(stream.available(), c.rest.size());
        EXPECT_EQ(std::string_view(out, stream.read(out, sizeof out)), c.rest);
        EXPECT_EQ(stream.read(out, sizeof out), 0u);
    }
}

TEST(BufferOutputStream, growsUpToItsMaximum)
{
    QVXBufferOutputStream stream(1024, 4096);
    char* copy = nullptr;
    EXPECT_EQ(stream.buffer(&copy), 0u);
    EXPECT_EQ(copy, nullptr);

    const std::string text(1024, 'a');
    stream.write(text.data(), 1024);
    stream.write("b", 1); // now there is room for 2050
    stream.write(text.data(), 1024);
    EXPECT_EQ(messageOf<QVXIOException>([&] { stream.write("cc", 2); }),
        u"Cannot resize stream buffer - exceeded requested maximum");
    stream.write("c", 1);
    ASSERT_EQ(stream.buffer(&copy), 2050u);
    EXPECT_EQ(std::string_view(copy, 2050), text + 'b' + text + 'c');
    EXPECT_EQ(std::string_view(stream.rawBuffer(), stream.bytes()), std::string_view(copy, 2050));
    delete[] copy;
    EXPECT_EQ(messageOf<QVXInvalidArgumentException>([&] { stream.buffer(nullptr); }), u"No buffer provided");
}

TEST(BufferOutputStream, writesFullBuffersToTheNextStream)
{
    Sink sink;
    const std::string first(10000, '1'), second(10000, '2'), large(40000, '3');
    {
        QVXBufferOutputStream stream(&sink);
        stream.write(first.data(), first.size());
        EXPECT_TRUE(sink.writes.empty());
        stream.write(second.data(), second.size());
        EXPECT_EQ(sink.writes, std::vector{first});
        EXPECT_EQ(stream.bytes(), second.size());
        stream.flush();
        EXPECT_EQ(sink.writes.back(), second);
        EXPECT_EQ(sink.flushes, 1);
        stream.write(large.data(), large.size());
    }
    EXPECT_EQ(sink.writes, (std::vector{first, second, large}));
}

TEST(BufferOutputStream, throwsWhenTheNextStreamIsFull)
{
    Sink sink;
    sink.room = 15;
    {
        QVXBufferOutputStream stream(&sink, false, 10);
        stream.write("0123456789", 10);
        stream.write("0123456789", 10);
        EXPECT_EQ(messageOf<QVXIOException>([&] { stream.write("0", 1); }), u"Failed to write to the output stream");
        stream.write("0", 1);
        EXPECT_THROW(stream.flush(), QVXIOException);
    }
    EXPECT_EQ(sink.writes, (std::vector<std::string>{"0123456789", "01234", "", ""}));
}

TEST(MonitoredInputStream, copiesWhatIsRead)
{
    Sink copy;
    QVXMonitoredInputStream stream(new QVXBufferInputStream("0123456789", 10), true);
    stream.attachOutputStream(&copy, false);
    char out[7];
    while (stream.read(out, sizeof out) > 0) {}
    EXPECT_EQ(copy.writes, (std::vector<std::string>{"0123456", "789", ""}));
    EXPECT_EQ(copy.flushes, 3);

    stream.seek(fromStart, 0);
    copy.room = 3;
    EXPECT_THROW(stream.read(out, sizeof out), QVXIOException);
    QVXMonitoredInputStream none(nullptr, false);
    EXPECT_EQ(messageOf<QVXNullPointerException>([&] { none.read(out, 1); }), u"No underlying input stream");
}
