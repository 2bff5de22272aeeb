// Tests what happens when memory runs out, by letting each allocation of a call fail in turn.
#include "qvx/package/IdStore.h"
#include "qvxcore/qvxcore.h"

#include "TempFolder.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <cstdlib>
#include <functional>
#include <new>

using namespace QVXCore;

namespace {

std::uint64_t untilFailure = 0; // 1: the next allocation fails, 2: the one after it; 0: none fails

// Repeats the call, and lets its first allocation fail, then its second, and so on up to the last. Whenever the call
// does not throw, the check must pass.
void failEachAllocation(const std::function<void()>& call, const std::function<void()>& check)
{
    for (std::uint64_t n = 1, left = 0; left == 0; ++n) {
        bool hasThrown = false;
        untilFailure = n;
        try {
            call();
        } catch (const std::bad_alloc&) {
            hasThrown = true;
        } catch (const QVXException&) {
            hasThrown = true;
        }
        left = std::exchange(untilFailure, 0);
        if (!hasThrown) check();
        if (testing::Test::HasFailure()) FAIL() << "when allocation " << n << " failed";
    }
}

}

void* operator new(std::size_t bytes)
{
    void* const memory = untilFailure > 0 && --untilFailure == 0 ? nullptr : std::malloc(bytes);
    if (!memory) throw std::bad_alloc();
    return memory;
}

void* operator new(std::size_t bytes, const std::nothrow_t&) noexcept
try {
    return operator new(bytes);
} catch (const std::bad_alloc&) {
    return nullptr;
}

// Not inlined, because the compiler would warn that free releases memory which was allocated with new.
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

TEST(FailedAllocations, neverDropAnArchiveEntrySilently)
{
    const TempFolder folder;
    const QVXFile file((folder / "archive").c_str());
    const std::u16string_view names[] = {u"a page with a long name", u"manifest.xml"};
    failEachAllocation(
        [&] {
            QVXZipFileDescriptor archive(file, 6);
            archive.open();
            for (const auto name : names)
                std::unique_ptr<QVXOutputStream>(archive.zip(QVXString(name), 6, u"secret", false))->write("text", 4);
            archive.close();
        },
        [&] {
            QVXZipFileDescriptor archive(file, unzipMode);
            archive.open();
            for (const auto name : names)
                EXPECT_TRUE(archive.locate(QVXString(name)));
        });
    EXPECT_EQ(folder.files(), 1u);
}

// The elements have no id at first, so each replaces the one before.
TEST(FailedAllocations, neverLoseElementsOfALibrary)
{
    struct Element {
        QVXString text;
        const QVXString& id() const { return text; }
    };
    QVXToolkit::IdStore<Element> store;
    std::vector<Element*> elements;
    for (int i = 0; i < 40; ++i)
        elements.push_back(store.put(std::make_unique<Element>()));
    int number = 0;
    failEachAllocation(
        [&] {
            for (Element* const element : elements) {
                const QVXString id(std::to_string(++number).c_str());
                store.rename(*element, id.view(), [&] { element->text = id; });
            }
        },
        [&] {
            for (Element* const element : elements)
                EXPECT_EQ(store.find(element->id().view()), element);
        });
    EXPECT_EQ(store.totalSize(), elements.size());

    for (int i = 0; i < 2; ++i) // two with the same id
        elements.push_back(store.put(std::make_unique<Element>()));
    failEachAllocation(
        [&] {
            ASSERT_EQ(store.totalSize(), elements.size()) << "Others may still use these elements";
            store.remove(elements);
        },
        [&] { EXPECT_EQ(store.totalSize(), 0u); });
}

TEST(FailedAllocations, doNotChangeTheTypeOfAnException)
{
    const QVXCause cause{ENOSPC, "a path that is too long for the text object itself"};
    untilFailure = 1;
    EXPECT_THROW(throw QVXIOException(u"File write error", "", u"", 0, cause), QVXIOException);
    EXPECT_EQ(untilFailure, 0u);
}
