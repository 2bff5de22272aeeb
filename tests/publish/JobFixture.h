// Publishes the sheets of a small house. Tests can check the files, the log, the notifications, and whether the host is
// unchanged afterwards.
#pragma once

#include "PublishFixture.h"
#include "host/PdfPage.h"
#include "host/editor/Documents.h"
#include "host/editor/Variables.h"
#include "host/metadata/ReactorMgr.h"
#include "host/plot/Configurations.h"
#include "host/runtime/Folders.h"
#include "publish/job/JobPlotter.h"
#include "publish/job/PlotEngine.h"
#include "publish/services/BackgroundPlot.h"
#include "qvxcore/Utf.h"

#include <functional>
#include <set>

class Dialog : public publish::HiddenPlotProgress {
public:
    std::function<bool()> cancelsPlot = [] { return false; }, cancelsSheet = cancelsPlot;

    bool isPlotCancelled() override { return cancelsPlot(); }
    bool isSheetCancelled() override { return cancelsSheet(); }
};

// Records the notifications that a job sends to other modules. `onEvent` is called with each of them.
class Listener : public ZqPublishReactor, public ZqBookmarkReactor {
public:
    Listener()
    {
        ZqGlobAddPublishReactor(this);
        ZqGlobAddBookmarkReactor(this);
    }
    ~Listener() override
    {
        ZqGlobRemovePublishReactor(this);
        ZqGlobRemoveBookmarkReactor(this);
    }
    Listener(const Listener&) = delete;
    Listener& operator=(const Listener&) = delete;

    std::string events;
    std::function<void()> onEvent = [] {};

    void OnAboutToBeginPublishing(ZqPublishBeginJobInfo&) override { record("begin"); }
    void OnBeginSheet(ZqPublishSheetInfo&) override { record("sheet"); }
    void OnCollectBookmarks(ZqBookmarkReactorInfo&) override { record("bookmarks"); }
    void OnBeginAggregation(ZqPublishAggregationInfo&) override { record("aggregation"); }
    void OnAboutToMoveFile(ZqPublishReactorInfo&) override { record("move"); }
    void OnAboutToEndPublishing(ZqPublishReactorInfo&) override { record("ending"); }
    void OnEndPublishing(ZqPublishReactorInfo&) override { record("end"); }
    void OnCancelledOrFailedPublishing(ZqPublishReactorInfo&) override { record("failed"); }

private:
    void record(const char* what)
    {
        events += (events.empty() ? "" : " ") + std::string(what);
        onEvent();
    }
};

class PublishJob : public PublishFixture {
protected:
    PublishJob()
    {
        writeFile(folder / "house.krt", R"(<drawing version="1">
            <pagesetup name="Small" config="KRT To PDF.kpc" media="A5" plot="layout"/>
            <pagesetup name="Any" config="KRT To PDF.kpc" plot="layout"/>
            <pagesetup name="Space" model="yes" config="KRT To PDF.kpc" media="A5" plot="extents"/>
            <layout name="Model" model="yes" tab="0" media="A4" plot="extents" scale="1:1">
                <text at="0 0" height="5">Space</text>
            </layout>
            <layout name="Ground" tab="1" current="yes" media="A4" plot="layout" config="PostScript.kpc">
                <text at="50 50" height="5">Kitchen</text>
                <hatch points="50 60 90 60 90 90"/>
            </layout>
            <layout name="Upper" tab="2" media="A4" plot="layout" config="PostScript.kpc">
                <text at="50 50" height="5">Bedroom</text>
            </layout>
            <layout name="Attic" tab="3"/>
        </drawing>)");
        std::filesystem::create_directory(folder / "out");
        std::filesystem::create_directory(folder / "spool");
        writeFile(folder / "home/Plotter.kpc", "base=PostScript.kpc\nfolder=" + (folder / "spool") + "\n");
        list.destinationName = path("out/all.pdf");
        list.projectPath = path("out");
        addSheet(u"Ground");
        addSheet(u"Upper");
    }

    ZqPlDSDEntry& addSheet(ZqText layout)
    {
        ZqPlDSDEntry& entry = list.entries.emplace_back();
        entry.krtName = entry.orgSheetPath = path("house.krt");
        entry.title = entry.layout = layout;
        return entry;
    }

    ZqPublishJobResult publish()
    {
        publish::Job job(list);
        job.data.overridePlotConfig = device;
        return ZqPublishProxyPlotter().plotIt(job.data, false, 0, &dialog);
    }

    void clearOutput()
    {
        std::filesystem::remove_all(folder / "out");
        std::filesystem::create_directory(folder / "out");
    }

    // Lists the files in the output folder by name, with the words that each PDF file contains.
    std::string results() const
    {
        std::set<std::filesystem::path> files;
        for (const auto& file : std::filesystem::directory_iterator(folder / "out"))
            files.insert(file.path());
        std::string all;
        for (const auto& file : files) {
            all += file.filename().string() + ":";
            std::istringstream text(file.extension() == ".pdf" ? pdfText(file) : "");
            for (std::string word; text >> word;)
                all += " " + word;
            all += "\n";
        }
        return all;
    }

    // Everything in the host that a job changes while it runs, and must restore.
    std::string state() const
    {
        std::ostringstream all;
        for (const ZqText name : {u"OPENPARTIAL", u"CVPORT", u"DBMOD", u"TILEMODE", u"CMDACTIVE"})
            all << QVXCore::toUtf8(name) << ' ' << QVXCore::toUtf8(host::variableText(name).value_or(u"-")) << '\n';
        const host::Documents& documents = host::documents();
        for (const ZqApDocument* document : documents.documents)
            all << QVXCore::toUtf8(document->fileName) << " locks " << documents.find(document)->locks << " dbmod "
                << document->database()->dbmod << " layout " << document->database()->currentLayout.value << '\n';
        const auto& plotting = *ZqPlGetHostAppServices()->internalServices();
        ZqString sheet;
        ZqPlPlotLoggingErrorHandler handler(nullptr);
        all << "current " << documents.currentDocument() << " active " << documents.activeDocument() << " activation "
            << documents.multiDocumentActivation << " resources " << zqGetResourceHandle() << " plot reactors "
            << documents.plotReactors.count() << " package " << host::configurations().packageJob << " plotted device "
            << host::configurations().current << " publishing " << plotting.publishing << " default device "
            << QVXCore::toUtf8(plotting.defaultConfigName) << " sheet " << ZqPlGetCurrentPublishedSheetPath(sheet)
            << " metadata reactors " << host::reactorMgr().reactors.count() << " error handler "
            << ZqPlPlotErrorHandlerLock(&handler).status << " stamped " << stampedDrawing << " temporary files "
            << std::distance(std::filesystem::directory_iterator(host::tempFolder()), {}) << '\n';
        return all.str();
    }

    std::string log() const { return readFile(folder / "home/plot.log"); }

    ZqPlDSDData list;
    std::shared_ptr<ZqPlPlotConfig> device; // overrides the devices of the sheets
    Dialog dialog;
    static inline const ZqString* stampedDrawing = nullptr;
};
