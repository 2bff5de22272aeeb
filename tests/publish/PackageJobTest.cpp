#include "JobFixture.h"
#include "PrintString.h"
#include "publish/job/EmbeddedList.h"
#include "qvx/package/Content.h"
#include "qvx/package/GlobalSections.h"
#include "qvx/package/reader/PackageReader.h"

using namespace QVXToolkit;

namespace {

// A package with the descriptors of its sections.
class Package {
public:
    explicit Package(const std::string& file, ZqText password = {})
        : reader_(QVXCore::QVXFile(file.c_str()), QVXCore::QVXString(password))
    {
        for (const auto* const sections : {&manifest.sections(), &manifest.globalSections()})
            for (QVXSection* const section : *sections)
                section->readDescriptor(nullptr);
    }

    const QVXGlobalSection* shared() const
    {
        const auto& all = manifest.globalSections();
        return all.empty() ? nullptr : dynamic_cast<const QVXGlobalSection*>(all.front());
    }

    // Returns the title of the first resource with this role, followed by its contents.
    std::string text(const QVXCore::QVXString& role) const
    {
        if (!shared()) return {};
        auto found = const_cast<QVXGlobalSection*>(shared())->findResourcesByRole(role);
        if (!found.valid()) return {};
        const std::unique_ptr<QVXCore::QVXInputStream> stream(found.get()->getInputStream());
        std::string text(stream->available(), ' ');
        stream->read(text.data(), text.size());
        return QVXCore::toUtf8(found.get()->title().view()) + '\n' + text;
    }
    std::string publishList() const { return text(u"Brixel Drawing Set Data"); }

private:
    QVXPackageReader reader_;

public:
    QVXManifest& manifest = *reader_.getManifest();
};

}

class PackageJob : public PublishJob {
protected:
    // Extracts the publish list of a package to another folder, and reads it there.
    ZqPlDSDData listOf(const std::string& package)
    {
        const std::string text = Package(package).publishList();
        std::filesystem::create_directory(folder / "again");
        writeFile(folder / "again/list.dsd", text.substr(text.find('\n') + 1));
        ZqPlDSDData read;
        EXPECT_EQ(read.readDSD(path("again/list.dsd")), zqOk) << printed;
        return read;
    }
};

TEST_F(PackageJob, writesOneFileOrOneForEachSheet)
{
    for (const ZqText password : {u"", u"secret"})
        for (const int type : {list.oneQvx, list.oneQvxx, list.qvxFiles, list.qvxxFiles}) {
            list.sheetType = type;
            list.pwdProtectPublishedQVX = !password.empty();
            list.password = password;
            const bool isOneFile = type == list.oneQvx || type == list.oneQvxx;
            const bool isQvx = type == list.oneQvx || type == list.qvxFiles;
            const std::string extension = isQvx ? ".qvx" : ".qvxx";
            ASSERT_EQ(publish(), zqPublished) << log();
            for (const std::string name : isOneFile ? std::vector{"all"} : std::vector{"Ground", "Upper"}) {
                const std::string file = folder / ("out/" + name + extension);
                const Package package(file, password);
                EXPECT_EQ(package.manifest.sections().size(), isOneFile ? 2u : 1u);
                EXPECT_EQ(package.manifest.sections().front()->title(), isOneFile ? "Ground" : name.c_str());
                auto sheet = package.manifest.sections().front()->findResourcesByRole(u"2d streaming graphics");
                const double unit = dynamic_cast<QVXGraphicResource&>(*sheet.get()).transform[0]; // in millimetres
                EXPECT_NEAR(unit, isQvx ? 0.001 : 25.4 / 96, 1e-6);
                const std::string embedded = package.publishList();
                EXPECT_TRUE(embedded.starts_with("dsd for markup.dsd\n[QVX6Version]\n")) << embedded;
                EXPECT_EQ(embedded.find("secret"), embedded.npos);
                if (!password.empty()) {
                    EXPECT_THROW(Package(file, u"wrong"), QVXCore::QVXException);
                }
                std::filesystem::remove(file);
            }
        }
}

TEST_F(PackageJob, neverWritesAProtectedPackageWithoutPassword)
{
    list.sheetType = list.oneQvx;
    list.pwdProtectPublishedQVX = true;
    Listener listener;
    EXPECT_EQ(publish(), zqNothingPublished);
    EXPECT_EQ(listener.events, "begin failed ending") << "The job must fail before a sheet is plotted";
    EXPECT_NE(log().find("none was given"), std::string::npos) << log();
    EXPECT_EQ(results(), "");

    // Another module can switch the protection on after the job has begun.
    list.pwdProtectPublishedQVX = false;
    ZqString reportedPassword;
    listener.onEvent = [&] {
        list.pwdProtectPublishedQVX = true;
        list.password = u"secret";
        reportedPassword = ZqPublishGetReactorMgr()->reactorInfo.GetPassword();
    };
    EXPECT_EQ(publish(), zqPublished);
    EXPECT_EQ(reportedPassword, u"secret");
    EXPECT_THROW(Package(folder / "out/all.qvx"), QVXCore::QVXException);
    EXPECT_EQ(Package(folder / "out/all.qvx", u"secret").manifest.sections().size(), 2u);
    listener.onEvent = [] {};

    // The sheets' own device can write packages, too.
    list.sheetType = list.devices;
    list.entries.pop_back();
    device = zqplPlotConfigManagerPtr()->config(u"QVX6 Folio.kpc");
    EXPECT_EQ(publish(), zqPublished);
    EXPECT_THROW(Package(folder / "out/Ground.qvx"), QVXCore::QVXException);
    std::filesystem::remove(folder / "out/Ground.qvx");
    list.password.clear();
    EXPECT_EQ(publish(), zqNothingPublished);
    EXPECT_EQ(results(), "all.qvx:\n");
}

TEST_F(PackageJob, publishesOtherSheetsWhenAPackageFails)
{
    list.sheetType = list.qvxxFiles;
    list.entries[0].plotToFileName = path("out/own.qvxx");
    const struct {
        int failing;
        ZqPublishJobResult result;
        const char* results;
    } cases[] = {
        {1, zqPublishedWithErrors, "Upper.qvxx:\n"},
        {2, zqPublishedWithErrors, "own.qvxx:\n"},
        {0, zqPublished, "Upper.qvxx:\nown.qvxx:\n"},
    };
    for (const auto& expected : cases) {
        failAt(expected.failing, "writePackage");
        EXPECT_EQ(publish(), expected.result) << log();
        EXPECT_EQ(results(), expected.results);
        for (const char* const file : {"out/own.qvxx", "out/Upper.qvxx"})
            if (expected.failing) std::filesystem::remove(folder / file);
    }
    const auto identifier = [&](const char* file) {
        const Package package(folder / file);
        const QVXProperty* const found = package.manifest.sections().front()->findProperty(u"_Sheet ID", u"");
        return found ? QVXCore::toUtf8(found->value().view()) : "";
    };
    const std::string own = identifier("out/own.qvxx");
    EXPECT_FALSE(own.empty());
    EXPECT_NE(own, identifier("out/Upper.qvxx"));
    EXPECT_NE(Package(folder / "out/own.qvxx").publishList().find("sheetIdentifier=" + own), std::string::npos);
}

TEST_F(PackageJob, containsMetadataOfOtherModules)
{
    struct : ZqPublishReactor, ZqBookmarkReactor {
        const ZqQXRBookmark tree{u"House", u"", {{u"Floors", u"#1", {{u"Ground", u"#2", {}}}}, {u"Roof", u"#3", {}}}};
        ZqString note;

        void OnCollectBookmarks(ZqBookmarkReactorInfo& info) override { info.SetBookmarks(&tree); }
        void OnBeginAggregation(ZqPublishAggregationInfo& info) override
        {
            info.AddGlobalProperties({{.name = u"Client",
                .value = u"Smith",
                .attributes = {{u"crm", u"urn:crm", u"id", u"7"}, {u"crm", u"urn:crm", u"since", u"2020"}}}});
            info.AddGlobalResources({{u"metadata", u"text/plain", note}});
        }
    } other;
    other.note = path("note.txt");
    writeFile(folder / "note.txt", "to be checked");
    ZqGlobAddPublishReactor(&other);
    ZqGlobAddBookmarkReactor(&other);
    list.includeSheetInfo = true;
    for (const int type : {list.oneQvx, list.oneQvxx}) {
        list.sheetType = type;
        list.republish = false;
        // A package with models contains no publish list, but everything else.
        list.entries[1].has3dQvxSetup = type == list.oneQvxx;
        ASSERT_EQ(publish(), zqPublished) << log();
        const std::string file = folder / (type == list.oneQvx ? "out/all.qvx" : "out/all.qvxx");
        {
            const Package package(file);
            EXPECT_EQ(package.text(u"metadata"), "note.txt\nto be checked");
            EXPECT_EQ(package.publishList().empty(), type == list.oneQvxx);
            ASSERT_TRUE(package.shared() && package.shared()->bookmark());
            const QVXBookmark& house = *package.shared()->bookmark()->children.at(0);
            EXPECT_EQ(house.name, u"House");
            ASSERT_EQ(house.children.size(), 2u);
            EXPECT_EQ(house.children[0]->children.at(0)->href, u"#2");
            EXPECT_EQ(house.children[1]->name, u"Roof");
        }
        // Other XML programs can read the descriptor.
        const std::string name = type == list.oneQvx ? "*descriptor.xml" : "*/descriptor.xml";
        const std::string descriptor = outputOf("unzip -p '" + file + "' '" + name +
            "' | grep -ao '<Folio:Global.*</Folio:Global>' | xmllint --xpath \"//*[@*[local-name()='since' and "
            "namespace-uri()='urn:crm']='2020']/@value\" -");
        EXPECT_NE(descriptor.find("Smith"), descriptor.npos) << descriptor;

        // If it is published again, a package with several sheets contains its list, but nothing from other modules.
        list.republish = true;
        list.entries[1].has3dQvxSetup = false;
        list.entries[0].parentQvxFilePath = QVXCore::toUtf16(file);
        ASSERT_EQ(publish(), zqPublished) << log();
        const Package again(file);
        EXPECT_TRUE(again.publishList().starts_with("dsd for markup republish.dsd\n")) << again.publishList();
        EXPECT_NE(again.publishList().find("parentQvxFilePath=" + file), std::string::npos);
        EXPECT_FALSE(again.shared()->bookmark());
        EXPECT_EQ(again.text(u"metadata"), "");
    }
    list.sheetType = list.qvxFiles; // packages with one sheet contain the metadata even if they are published again
    ASSERT_EQ(publish(), zqPublished) << log();
    EXPECT_EQ(Package(folder / "out/Ground.qvx").text(u"metadata"), "note.txt\nto be checked");
    ZqGlobRemoveBookmarkReactor(&other);
    ZqGlobRemovePublishReactor(&other);
}

TEST_F(PackageJob, containsItsListWhenTheFirstSheetIsCancelled)
{
    std::string lines; // enough for the user to cancel while they are drawn
    for (int i = 0; i < 200; ++i)
        lines += R"(<line from="0 0" to="50 50"/>)";
    writeFile(folder / "house.krt",
        R"(<drawing version="1"><layout name="Upper" media="A4"/>
        <layout name="Ground" media="A4">)" +
            lines + "</layout></drawing>");
    list.sheetType = list.oneQvx;
    list.republish = true;
    struct : ZqQXRReactor {
        int sheets = 0;

        void OnSheetMetadata(ZqQXRSheetInfo&) override { ++sheets; }
    } counter;
    ZqGlobAddQXRReactor(&counter);
    // Cancels twice: while the sheet is drawn, and when the job asks why drawing failed.
    int answers = 2;
    dialog.cancelsSheet = [&] { return counter.sheets == 1 && answers-- > 0; };
    EXPECT_EQ(publish(), zqPublishedWithErrors) << log();
    ZqGlobRemoveQXRReactor(&counter);
    const Package package(folder / "out/all.qvx");
    ASSERT_EQ(package.manifest.sections().size(), 1u);
    EXPECT_EQ(package.manifest.sections().front()->title(), "Upper");
    EXPECT_TRUE(package.publishList().starts_with("dsd for markup republish.dsd\n"));
}

TEST_F(PackageJob, canBeRepublishedFromItsList)
{
    // The sheets come from a temporary copy of the drawing, as if it had unsaved changes. The device comes from a file
    // that exists only for this job.
    std::filesystem::create_directory(host::tempFolder() / "copy");
    std::filesystem::copy(folder / "house.krt", host::tempFolder() / "copy/house.krt");
    for (ZqPlDSDEntry& entry : list.entries)
        entry.krtName = QVXCore::toUtf16((host::tempFolder() / "copy/house.krt").native());
    writeFile(folder / "once.kpc", "base=QVXx Folio (XPS Compatible).kpc\n");
    list.tempQVXKPCPath = path("once.kpc");
    list.sheetType = list.oneQvxx;
    ASSERT_EQ(publish(), zqPublished) << log();
    std::filesystem::remove_all(host::tempFolder() / "copy");

    const std::string file = folder / "out/all.qvxx";
    list = listOf(file);
    const ZqString identifier = list.entries.at(0).sheetIdentifier;
    EXPECT_EQ(list.entries[0].krtName, path("house.krt"));
    EXPECT_EQ(list.tempQVXKPCPath, u"");
    EXPECT_FALSE(identifier.empty());
    std::filesystem::remove(file);
    ASSERT_EQ(publish(), zqPublished) << log();
    EXPECT_EQ(Package(file).manifest.sections().size(), 2u);
    EXPECT_EQ(listOf(file).entries.at(0).sheetIdentifier, identifier);

    publish::JobLog log({});
    list.destinationName = u"all.qvxx"; // in the working folder, not next to the list
    const publish::EmbeddedList embedded(log, list, u"all.dsd");
    ASSERT_EQ(list.readDSD(embedded.path), zqOk);
    EXPECT_EQ(zqNativePath(list.destinationName), std::filesystem::current_path() / "all.qvxx");
}

TEST_F(PackageJob, linksNodesToTheirObjects)
{
    // Adds metadata to texts and to the blocks around them.
    struct : ZqQXRReactor {
        void OnEntityMetadata(ZqQXREntityInfo& info) override
        {
            if (!zqrxCast<ZqDbText>(info.entity) && !zqrxCast<ZqDbBlockReference>(info.entity)) return;
            const ZqString kind = zqrxCast<ZqDbText>(info.entity) ? u"text" : u"block";
            info.addProperties({{{u"Kind", kind}}, info.uniqueId});
            const int node = info.nextNodeId();
            info.addToNode(info.entity->objectId(), info.path, node);
            info.node(node)->name = u"a " + kind;
            info.attach({info.uniqueId}, node);
        }
    } describer;
    writeFile(folder / "house.krt", R"(<drawing version="1">
        <block name="Room"><text at="0 0" height="5">Kitchen</text></block>
        <layout name="Model" model="yes" media="A4" plot="extents" scale="1:1">
            <insert block="Room" at="0 0"/>
            <insert block="Room" at="0 50"/>
            <line from="0 0" to="50 50"/>
        </layout>
    </drawing>)");
    list.entries.clear();
    addSheet(u"Model").title = u"1";
    addSheet(u"Model").title = u"2";
    zqedSetVar(u"PUBLISHHATCH", 0);
    for (const int type : {list.oneQvx, list.oneQvxx}) {
        list.sheetType = type;
        ZqGlobAddQXRReactor(&describer);
        ASSERT_EQ(publish(), zqPublished) << log();
        ZqGlobRemoveQXRReactor(&describer);

        const std::string file = folder / (type == list.oneQvx ? "out/all.qvx" : "out/all.qvxx");
        const Package package(file);
        QVXContent* content = nullptr;
        for (QVXSection* const section : package.manifest.sections())
            for (auto instances = section->findResourcesByRole(u"content definition"); instances.valid();
                 instances.next()) {
                section->setContentManager(package.manifest.contentManager());
                content = section->getContentDefinition(instances.get(), nullptr, true);
            }
        ASSERT_TRUE(content);
        // Both sheets show the same two texts, each in its block; the blocks have nothing else to show.
        EXPECT_EQ(content->all<QVXObject>().size(), 4u);
        std::set<int> nodes;
        int count = 0;
        content->all<QVXInstance>().each([&](const QVXInstance& instance) {
            auto& object = dynamic_cast<QVXObject&>(*instance.renderable);
            EXPECT_EQ(object.label(), u"a text");
            EXPECT_EQ(object.findProperty(u"Kind", u"", true)->value(), u"text");
            ASSERT_TRUE(object.parent());
            EXPECT_EQ(object.parent()->label(), u"a block");
            nodes.insert(instance.node);
            ++count;
        });
        EXPECT_EQ(count, 4);
        const std::string page = type == list.oneQvxx ? outputOf("unzip -p '" + file + "' '*.fpage'") : "";
        for (const int node : nodes)
            EXPECT_EQ(page.find("\"node_" + std::to_string(node) + "_") == page.npos, type == list.oneQvx) << node;
        EXPECT_EQ(nodes.size(), 2u);
    }
}

TEST_F(PackageJob, otherModulesCanPublishOnlyAfterTheJob)
{
    ZqPlDSDData other = list;
    other.sheetType = other.onePdf;
    other.destinationName = path("out/other.pdf");
    other.logFilePath = path("other.log");
    other.entries.push_back(other.entries.front());
    other.entries.back().has3dQvxSetup = true; // a PDF cannot contain models, which is an error
    const std::string eventsOfOther = " begin sheet sheet aggregation move ending end";
    for (const int type : {list.oneQvx, list.qvxFiles}) {
        std::filesystem::remove(folder / "home/plot.log");
        list.sheetType = type;
        const bool isOneFile = type == list.oneQvx;
        Listener listener, last;
        bool hasPublished = false; // or is publishing
        listener.onEvent = [&] {
            if (std::exchange(hasPublished, true)) return;
            publish::Job job(other);
            const auto result = ZqPublishProxyPlotter().plotIt(job.data, false, 0, &dialog);
            hasPublished = result != zqNothingPublished; // otherwise tries again at the next event
        };
        ZqString file;
        last.onEvent = [&] { file = ZqPublishGetReactorMgr()->reactorInfo.destinationName; };
        EXPECT_EQ(publish(), zqPublished) << log();
        EXPECT_EQ(listener.events,
            isOneFile ? "begin sheet sheet aggregation move ending end" + eventsOfOther
                      : "begin sheet sheet aggregation move move end" + eventsOfOther + " ending");
        EXPECT_EQ(file, isOneFile ? list.destinationName : path("out/Upper.qvx"));
        EXPECT_EQ(Package(folder / (isOneFile ? "out/all.qvx" : "out/Upper.qvx")).manifest.sections().size(),
            isOneFile ? 2u : 1u);
        EXPECT_TRUE(std::filesystem::remove(folder / "out/other.pdf"));

        // Each job has its own log.
        const std::string text = readFile(folder / "other.log");
        EXPECT_TRUE(text.find("Error 4219") != text.npos && text.ends_with(" done\n")) << text;
        EXPECT_TRUE(log().find("Error") == std::string::npos && log().ends_with(" done\n")) << log();
    }
}

// Renders the same sheets from a package and from a PDF with other programs, and compares the pictures.
TEST_F(PackageJob, looksLikeThePdf)
{
    ASSERT_EQ(list.readDSD(u"samples/house-package.dsd"), zqOk) << printed;
    list.entries.resize(2);
    for (const int type : {list.oneQvxx, list.onePdf}) {
        list.sheetType = type;
        list.destinationName = path("out/house");
        ASSERT_EQ(publish(), zqPublished) << log();
    }
    std::filesystem::rename(folder / "out/house.qvxx", folder / "out/house.xps"); // the viewer needs this extension
    const PdfPage pdf(folder / "out/house.pdf", 2), xps(folder / "out/house.xps", 2);
    EXPECT_EQ(xps.strayInk(pdf), 0) << "The package shows something that is not in the PDF";
    EXPECT_EQ(pdf.strayInk(xps), 0) << "The PDF shows something that is not in the package";
    const std::string pages = "unzip -p '" + (folder / "out/house.xps") + "' '*.fpage' | sed 's/<FixedPage/\\n&/g'";
    EXPECT_EQ(outputOf(pages + " | grep -c 'Name=\"layer_'"), "2\n");
}
