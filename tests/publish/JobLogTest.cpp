#include "publish/job/JobLog.h"
#include "PublishFixture.h"
#include "publish/base/Texts.h"
#include "publish/job/JobStatus.h"
#include "qvxcore/Utf.h"

using publish::JobLog;

class PublishJobLog : public PublishFixture {
protected:
    std::string plotLog() const { return readFile(folder / "home/plot.log"); }
};

TEST_F(PublishJobLog, derivesTheResultFromErrorsAndWarnings)
{
    const struct {
        bool published, error, warning, next;
        ZqPublishJobResult result;
    } cases[] = {
        {true, false, false, false, zqPublished},
        {true, false, true, false, zqPublishedWithWarnings},
        {true, true, false, false, zqPublishedWithErrors},
        {true, true, true, false, zqPublishedWithErrorsAndWarnings},
        {false, true, false, false, zqNothingPublished},
        {true, true, false, true, zqPreviewNext},
    };
    for (const bool byOthers : {false, true}) // for example by the host, when an image is missing
        for (const auto& expected : cases) {
            JobLog log({});
            log.startJob({}, true);
            log.isPublished = expected.published;
            log.wantsNext = expected.next;
            ZqPlPlotLogger& others = *log.logger();
            if (expected.error) byOthers ? others.logLine(u"no", zqLogError) : log.error(4018);
            if (expected.warning) byOthers ? others.logLine(u"hm", zqLogWarning) : log.warning(4018);
            EXPECT_EQ(log.finish(), expected.result);
            log.error(4018); // no longer changes the result
        }
    JobLog log({});
    log.isPublished = true;
    EXPECT_EQ(log.finish(), zqNothingPublished);
}

TEST_F(PublishJobLog, worksWhileAnotherErrorHandlerIsActive)
{
    ZqPlPlotLoggingErrorHandler other(nullptr);
    const ZqPlPlotErrorHandlerLock lock(&other);
    JobLog log({});
    log.startJob({}, true);
    log.isPublished = true;
    log.error(4018);
    EXPECT_EQ(log.finish(), zqPublishedWithErrors);
    EXPECT_NE(plotLog().find("done"), std::string::npos);
}

TEST_F(PublishJobLog, containsTheNamesOfJobAndSheets)
{
    ZqPlDSDData list;
    list.sheetSetName = u"Towers";
    list.selectionSetName = u"North";
    list.entries.resize(1);
    list.entries[0].title = u"Ground plan";
    list.entries[0].layout = u"Ground";
    JobLog log({});
    log.startJob(list, true);
    log.sheet(list, list.entries[0]);
    log.startSheet();
    log.invalidEntry(ZqPublishSheetValidator::noEntry | ZqPublishSheetValidator::uninitializedLayout);
    log.error(zqNoPlotConfig);
    log.endSheet(zqLogOnError);
    log.finish();
    const std::string text = plotLog();
    size_t at = 0;
    for (const ZqString& part : {ZqString(u"TowersNorth"), ZqString(u"Ground plan"), publish::text(4029),
             publish::text(4053), publish::text(4100)}) {
        at = text.find(QVXCore::toUtf8(part), at);
        EXPECT_NE(at, std::string::npos) << QVXCore::toUtf8(part);
    }
}

TEST_F(PublishJobLog, writesItsErrorsAsXML)
{
    const std::string path = folder / "errors.xml";
    {
        JobLog log(QVXCore::toUtf16(path));
        log.error(4018);
        log.warning(4018);
        log.error(4029);
    }
    const auto entry = [](unsigned id) {
        return "<LogEntry><ErrorType>Error</ErrorType><LogMessage>" + QVXCore::toUtf8(publish::text(id)) +
            "</LogMessage></LogEntry>";
    };
    EXPECT_EQ(readFile(path), "<NubilinkLog>" + entry(4018) + entry(4029) + "</NubilinkLog>");
}

TEST_F(PublishJobLog, printsTheFilesOfAJob)
{
    publish::notifyJobStart(true);
    publish::notifyOutputFile(u"/out/plan.pdf", true);
    publish::notifyJobEnd(zqPublishedWithWarnings);
    EXPECT_NE(printed.find("Wrote /out/plan.pdf"), std::string::npos);
    EXPECT_NE(printed.find("View: /out/plan.pdf"), std::string::npos);
}
