#include "qvx/package/Manifest.h"

#include "Documents.h"

#include <gtest/gtest.h>

#include <mutex>
#include <random>
#include <thread>

TEST(PropertyContainer, keepsOnlyTheLastPropertyOfEachName)
{
    QVXPropertyContainer container(u"c"), other(u"o");
    container.addProperty(u"Width", u"1", u"Size", u"double", u"mm");
    container.addProperty(u"Colour", u"red", {}, {}, {});
    QVXProperty* const width = container.addProperty(u"Width", u"2 < 3", u"Size", {}, {});
    width->addXMLAttribute({u"ui", u"ui"}, u"hint", u"cold");
    width->addXMLAttribute({u"ui:", u"ui"}, u"hint", u"warm");
    container.referencePropertyContainer(other);
    EXPECT_EQ(container.findProperty(u"Width", u"Size"), width);
    EXPECT_EQ(container.findProperty(u"Width", {}), nullptr);
    EXPECT_EQ(written(container.serializer(), manifestFormat),
        "<Properties id=\"c\" refs=\"o \"><qvx:Property name=\"Colour\" value=\"red\"/>"
        "<qvx:Property name=\"Width\" value=\"2 &lt; 3\" category=\"Size\" ui:hint=\"warm\" "
        "xmlns:ui=\"ui\"/></Properties>");
}

TEST(PropertyContainer, writesLongDocuments)
{
    QVXPropertyContainer container(u"c");
    const std::string text(3'000'000, 'x');
    container.addProperty(u"Text", text.c_str(), {}, {}, {});
    EXPECT_TRUE(written(container.serializer(), 0) ==
        "<Properties id=\"c\"><Property name=\"Text\" value=\"" + text + "\"/></Properties>");
}

TEST(PropertyContainer, staysConsistentThroughManyChanges)
{
    QVXPropertyContainer container, second;
    const auto name = [](int i) { return QVXString(std::to_string(i % 100).c_str()); };
    for (int i = 0; i < 1000; ++i)
        container.addProperty(name(i), name(i / 100), {}, {}, {});
    second.addProperty(container.findProperty(u"7", {}), true); // the first container still observes it
    second.removeProperty(second.findProperty(u"7", {}), true);
    container.removeProperty(container.findProperty(u"8", {}), true);

    std::vector<std::string> order;
    const std::unique_ptr<QVXIterator<QVXProperty*>> all(container.getPropertiesInOrder({}));
    for (; all->valid(); all->next())
        order.push_back(toUtf8(all->get()->name().view()));
    ASSERT_EQ(order.size(), 98u);
    EXPECT_EQ(order[6], "6");
    EXPECT_EQ(order[7], "9");
    const std::unique_ptr<QVXKVIterator<const QVXString, QVXProperty*>> sorted(container.getProperties({}));
    sorted->next(), sorted->next();
    EXPECT_EQ(toUtf8(sorted->key().view()), "10");
}

TEST(PropertyContainer, sortsByCodeUnits)
{
    QVXPropertyContainer container;
    std::mt19937 random;
    std::vector<std::pair<std::u16string, std::u16string>> expected, sorted;
    for (int i = 0; i < 2000; ++i) {
        std::u16string name(u"same ");
        for (int length = random() % 12; length > 0; --length)
            name += u"ab\u00fe\u00ff\u0100\u5b57"[random() % 6];
        const char16_t* const category = i % 3 ? u"" : u"c";
        if (!container.findProperty(QVXString(name), category)) expected.emplace_back(category, name);
        container.addProperty(QVXString(name), {}, category, {}, {});
    }
    std::ranges::sort(expected);
    const std::unique_ptr<QVXKVIterator<const QVXString, QVXProperty*>> all(container.getProperties({}));
    for (; all->valid(); all->next())
        sorted.emplace_back(all->value()->category().view(), all->key().view());
    EXPECT_EQ(sorted, expected);
}

// Each of several threads has far more properties than may stay in memory.
TEST(Property, isUnchangedAfterPagingToDisk)
{
    QVXMemoryManager& manager = QVXMemoryManager::instance();
    QVXPagingStrategyBase& strategy = manager.strategy();
    const std::size_t high = strategy.high(), low = strategy.low();
    strategy.setHigh(200);
    strategy.setLow(20);

    constexpr int count = 5000;
    const auto work = [&](const std::string& thread) {
        const auto text = [&](const char* what, int i) { return what + thread + std::to_string(i); };
        QVXPropertyContainer first(u"first");
        auto second = std::make_unique<QVXPropertyContainer>();
        std::string expected = "<Properties id=\"first\">";
        for (int i = 0; i < count; ++i) {
            const std::string name = text("name", i), value = text("value", i);
            QVXProperty* const property = first.addProperty(name.c_str(), u"", u"Size", {}, u"mm");
            if (i % 3 == 0) property->addXMLAttribute({u"ui", u"ui"}, u"hint", value.c_str());
            if (i % 5 == 0) {
                second->addProperty(property, true); // the first container still observes it
                continue;
            }
            expected += "<qvx:Property name=\"" + name + "\" value=\"" + value + "\" category=\"Size\" units=\"mm\"" +
                (i % 3 ? "" : " ui:hint=\"" + value + "\" xmlns:ui=\"ui\"") + "/>";
        }
        const QVXString& kept = first.findProperty(text("name", 1).c_str(), u"Size")->name();
        for (int i = count - 1; i >= 0; --i)
            first.findProperty(text("name", i).c_str(), u"Size")->setValue(text("value", i).c_str());
        second.reset();
        {
            const std::lock_guard lock(manager.mutex());
            EXPECT_LT(manager.inUse(), 2000u);
        }
        EXPECT_EQ(written(first.serializer(), manifestFormat), expected + "</Properties>");
        EXPECT_EQ(toUtf8(kept.view()), text("name", 1));
    };
    {
        const std::jthread other(work, "a"), another(work, "b");
        work("c");
    }
    strategy.setHigh(high);
    strategy.setLow(low);
}

// Other programs use other prefixes, and add their own elements and attributes.
TEST(Property, isRecognisedByItsNamespace)
{
    const std::pair<const char*, const char*> cases[] = {
        {"<m:Property name=\"a\" m:value=\"b\"/>", "name=\"a\" value=\"b\""},
        {"<Property name=\"a\"/>", "name=\"a\""},
        {"<m:Property name=\"a\"/><Property xmlns=\"urn:me\" name=\"a\" value=\"mine\"/>", "name=\"a\""},
        {"<m:Property name=\"a\" my:x=\"1\" my:y=\"2\" z=\"3\"/>",
            "name=\"a\" z=\"3\" my:x=\"1\" my:y=\"2\" xmlns:my=\"urn:my\""},
        {"<m:Property xmlns:my=\"urn:other\" name=\"a\" my:x=\"1\"/>", "name=\"a\" my:x=\"1\" xmlns:my=\"urn:other\""},
        {"<m:Property name=\"a\" m:name=\"b\"/>", "name=\"a\" unknown:name=\"b\" xmlns:unknown=\"unknown\""},
        {"<m:Property name=\"a\" nobody:x=\"1\"/>", "name=\"a\" nobody:x=\"1\" xmlns:nobody=\"nobody\""},
    };
    for (const auto& [properties, expected] : cases) {
        QVXManifest manifest(static_cast<QVXPackageReader*>(nullptr));
        read(static_cast<QVXManifestReader&>(manifest),
            std::string("<m:Manifest xmlns:m=\"QVX-Manifest:6.1\" xmlns:my=\"urn:my\"><m:Properties>") + properties +
                "</m:Properties></m:Manifest>");
        EXPECT_EQ(written(*manifest.findProperty(u"a", {}), 0), std::string("<Property ") + expected + "/>");
    }
}
