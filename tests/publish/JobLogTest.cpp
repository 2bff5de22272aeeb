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
        bool isPublished, hasError, hasWarning, wantsNext;
        ZqPublishJobResult result;
    } cases[] = {
        {true, false, false, false, zqPublished},
        {true, false, true, false, zqPublishedWithWarnings},
        {true, true, false, false, zqPublishedWithErrors},
        {true, true, true, false, zqPublishedWithErrorsAndWarnings},
        {false, true, false, false, zqNothingPublished},
        {true, true, false, true, zqPreviewNext},
    };
    for (const bool isFromHost : {false, true}) // the host can also log errors, for example if an image is missing
        for (const auto& expected : cases) {
            SCOPED_TRACE(testing::Message() << "published " << expected.isPublished << ", error " << expected.hasError
                                            << ", warning " << expected.hasWarning << ", from host " << isFromHost);
            JobLog log({});
            log.startJob({}, true);
            log.isPublished = expected.isPublished;
            log.wantsNext = expected.wantsNext;
            ZqPlPlotLogger& hostLog = *log.logger();
            if (expected.hasError) isFromHost ? hostLog.logLine(u"", zqLogError) : log.error(zqMsg::plottingFailed);
            if (expected.hasWarning)
                isFromHost ? hostLog.logLine(u"", zqLogWarning) : log.warning(zqMsg::plottingFailed);
            EXPECT_EQ(log.finish(), expected.result);
            log.error(zqMsg::noSuchSheet); // too late
        }
    EXPECT_EQ(plotLog().find(QVXCore::toUtf8(publish::text(zqMsg::noSuchSheet))), std::string::npos)
        << "An error after the end of a job must not be logged with the next one\n"
        << plotLog();
    JobLog log({});
    log.isPublished = true;
    EXPECT_EQ(log.finish(), zqNothingPublished) << "The job was never started";
}

TEST_F(PublishJobLog, worksWhileAnotherErrorHandlerIsActive)
{
    ZqPlPlotLoggingErrorHandler other(nullptr);
    const ZqPlPlotErrorHandlerLock lock(&other);
    JobLog log({});
    log.startJob({}, true);
    log.isPublished = true;
    log.error(zqMsg::plottingFailed);
    EXPECT_EQ(log.finish(), zqPublishedWithErrors);
    EXPECT_NE(plotLog().find("done"), std::string::npos) << plotLog();
}

TEST_F(PublishJobLog, containsTheNamesOfJobAndSheetsBeforeTheirErrors)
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
    for (const ZqString& part : {ZqString(u"TowersNorth"), ZqString(u"Ground plan"), publish::text(zqMsg::noSuchSheet),
             publish::text(zqMsg::layoutNeverSetUp), publish::text(zqMsg::noConfiguration)}) {
        at = text.find(QVXCore::toUtf8(part), at);
        EXPECT_NE(at, std::string::npos) << "missing or in the wrong place: " << QVXCore::toUtf8(part) << '\n' << text;
    }
}

TEST_F(PublishJobLog, writesItsErrorsAsXML)
{
    const std::string path = folder / "errors.xml";
    {
        JobLog log(QVXCore::toUtf16(path));
        log.error(zqMsg::plottingFailed);
        log.warning(zqMsg::plottingFailed);
        log.error(zqMsg::noSuchSheet);
    }
    const auto entry = [](unsigned id) {
        return "<LogEntry><ErrorType>Error</ErrorType><LogMessage>" + QVXCore::toUtf8(publish::text(id)) +
            "</LogMessage></LogEntry>";
    };
    EXPECT_EQ(
        readFile(path), "<NubilinkLog>" + entry(zqMsg::plottingFailed) + entry(zqMsg::noSuchSheet) + "</NubilinkLog>");
}

TEST_F(PublishJobLog, printsTheFilesOfAJob)
{
    publish::notifyJobStart(true);
    publish::notifyOutputFile(u"/out/plan.pdf", true);
    publish::notifyJobEnd(zqPublishedWithWarnings);
    EXPECT_NE(printed.find("Wrote /out/plan.pdf"), std::string::npos);
    EXPECT_NE(printed.find("View: /out/plan.pdf"), std::string::npos);
}
