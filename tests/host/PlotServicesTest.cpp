#include "HostFixture.h"
#include "WriteLimit.h"
#include "host/plot/AppServices.h"
#include "qvxcore/Utf.h"

#include <ctime>
#include <regex>
#include <unistd.h>

class PlotServices : public HostFixture {
protected:
    PlotServices()
    {
        setenv("TZ", "UTC0", 1);
        tzset();
    }

    BrixPlotHostAppServices& services() const { return *ZqPlGetHostAppServices(); }
    ZqPlPlotLogger& log() const { return *services().plotLogger(); }
    ZqStatus startJob() const { return log().startJob(u"", 1, u"", u"", u"", 0); }

    const ZqModule texts = zqLoadResourceLibrary(u"ZqPlotTexts");
};

TEST_F(PlotServices, logEachJobWithItsSheets)
{
    log().logLine(u"Plot stamps are not available");
    ASSERT_EQ(log().startJob(u"Groundhouse.krt", 3, u"anna", u"Standard", u"", 1000000000), zqOk) << printed;
    log().setSheetField(zqLogSheet, u"house\n  Sheet done");
    log().setSheetField(zqLogDrawing, u"");
    log().setSheetField(zqLogLayout, u"Ground");
    log().startSheet();
    log().setSheetField(zqLogPaper, u"A3");
    log().endSheet(zqLogDone);
    log().setSheetField(zqLogSheet, u"site");
    log().set3dSheet(true);
    ZqPlPlotLoggingErrorHandler errors(&log());
    errors.error(texts, 4051);
    log().endSheet(zqLogOnError);
    log().endJob(zqLogCanceled, 1000000061);

    // Each line of the log starts with the process id.
    const std::regex process("^" + std::to_string(getpid()) + " ", std::regex::multiline);
    EXPECT_EQ(std::regex_replace(readFile(folder / "home/plot.log"), process, ""),
        R"(2001-09-09 01:46:40 Job 3 started; name: Groundhouse.krt; user: anna; profile: Standard
  Plot stamps are not available
  sheet: house   Sheet done; layout: Ground
  paper: A3
  Sheet done
  sheet: site; kind: 3D
  Error 4051: The drawing has no such layout
  Sheet failed
2001-09-09 01:47:41 Job 3 cancelled
)");
}

TEST_F(PlotServices, reportTheResultOfAJob)
{
    const ZqString file = u"out/house.pdf", greeting = u"Publishing\n", path = services().generateLogFileName();
    const struct {
        ZqArray<ZqPlLogKind> lines;
        ZqPlJobCode end;
        bool fails;
        std::string shown;
    } cases[] = {
        {{}, zqJobSucceeded, false, ""},
        {{}, zqJobFailed, true, ""},
        {{zqLogNote}, zqJobFailed, true, ""},
        {{zqLogError, zqLogError}, zqJobFailed, true, "house: Error 1 (2 times in all)\nLog: "},
        {{zqLogWarning}, zqJobFailed, false, "house: Warning 1\nLog: "},
        {{zqLogWarning, zqLogError}, zqJobFailed, true, "house: Warning 1\nhouse: Error 1\nLog: "},
        {{}, zqJobEnded, false, ""},
    };
    for (const auto& [lines, end, fails, shown] : cases) {
        SCOPED_TRACE(testing::Message() << "job status " << end << ", messages: " << lines.size());
        printed.clear();
        host::commands().failed = false;
        services().jobStatus(zqJobStarted, &greeting);
        services().jobStatus(zqJobMakesOneDocument, nullptr);
        services().jobStatus(zqJobShowsFile, nullptr);
        startJob();
        log().setSheetField(zqLogSheet, u"house");
        for (const ZqPlLogKind kind : lines)
            log().logLine(u"1", kind);
        services().jobStatus(zqJobWroteFile, &file);
        services().jobStatus(zqJobShowsFile, nullptr);
        log().endJob(zqLogDone, 0);
        services().postProcessLogFileName(path);
        services().jobStatus(end, nullptr);
        EXPECT_EQ(printed,
            "Publishing\nWrote out/house.pdf\nView: out/house.pdf\n" +
                (shown.empty() ? "" : shown + (folder / "home/plot.log") + '\n'));
        EXPECT_EQ(host::commands().failed, fails);
    }
    services().jobStatus(zqJobStarted, &greeting); // a job that failed before it had a log
    services().jobStatus(zqJobFailed, nullptr);
    EXPECT_TRUE(host::commands().failed);
}

TEST_F(PlotServices, neverAppendToFilesThatAreNotLogs)
{
    const std::string script = folder / ".profile", own = folder / "house.log";
    std::filesystem::create_symlink(".profile", folder / "job.log");
    EXPECT_EQ(log().setLogFilePath(path("job.log")), zqNotWritable);
    EXPECT_EQ(log().setLogFilePath(QVXCore::toUtf16(script)), zqNotWritable);
    EXPECT_EQ(startJob(), zqOk);
    EXPECT_FALSE(std::filesystem::exists(script));
    EXPECT_TRUE(std::filesystem::exists(folder / "home/plot.log"));

    writeFile(own, "before\n");
    EXPECT_EQ(log().setLogFilePath(QVXCore::toUtf16(own)), zqOk);
    EXPECT_EQ(startJob(), zqOk);
    EXPECT_TRUE(readFile(own).starts_with("before\n" + std::to_string(getpid()) + " 1970-01-01"));

    EXPECT_EQ(log().setLogFilePath(path("none/house.log")), zqOk);
    const auto usual = std::filesystem::file_size(folder / "home/plot.log");
    EXPECT_EQ(startJob(), zqOk);
    EXPECT_EQ(printed, folder / "none/house.log" + ": No such file or directory\n");
    EXPECT_GT(std::filesystem::file_size(folder / "home/plot.log"), usual);

    EXPECT_EQ(log().setLogFilePath(QVXCore::toUtf16(own)), zqOk);
    std::filesystem::rename(folder / "job.log", own); // by somebody else, before the job starts
    EXPECT_EQ(startJob(), zqOk);
    EXPECT_FALSE(std::filesystem::exists(script));
    EXPECT_TRUE(printed.ends_with("house.log is a link to " + script + ", which is not a log\n")) << printed;
}

// In containers, the default log is often a link to /dev/stderr.
TEST_F(PlotServices, canLogToAPipe)
{
    int pipe[2];
    ASSERT_EQ(::pipe(pipe), 0);
    std::filesystem::create_directory(folder / "home");
    std::filesystem::create_symlink("/dev/fd/" + std::to_string(pipe[1]), folder / "home/plot.log");
    EXPECT_EQ(startJob(), zqOk) << printed;
    close(pipe[1]);
    log().endJob(zqLogDone, 0);
    char text[100];
    EXPECT_GT(read(pipe[0], text, sizeof text), 0);
    close(pipe[0]);
}

TEST_F(PlotServices, reportOnceThatTheLogIsIncomplete)
{
    for (int job = 1; job <= 2; ++job) {
        printed.clear();
        const WriteLimit fullDisk(0);
        EXPECT_EQ(startJob(), zqNotWritable);
        log().endJob(zqLogDone, 0);
        EXPECT_EQ(printed, (folder / "home/plot.log") + ": the log is incomplete: File too large\n") << "Job " << job;
    }
}

TEST_F(PlotServices, allowOnlyOneErrorHandler)
{
    ZqPlPlotLoggingErrorHandler first(&log()), second(nullptr);
    {
        ZqPlPlotErrorHandlerLock lock(&first);
        EXPECT_EQ(lock.status, zqOk);
        EXPECT_NE(ZqPlPlotErrorHandlerLock(&second).status, zqOk);
        EXPECT_NE(ZqPlPlotErrorHandlerLock(&first).status, zqOk);
        EXPECT_NE(ZqPlPlotErrorHandlerLock(&second).status, zqOk); // the first handler is still there
        lock.unLock(lock.getErrorHandler());
        EXPECT_EQ(ZqPlPlotErrorHandlerLock(&second).status, zqOk);
    }
    second.quiet = false;
    second.warning(texts, 4074);
    EXPECT_EQ(printed, "Cancelled by the user\n");
}

TEST_F(PlotServices, failTheCommandDuringABackgroundPlot)
{
    EXPECT_EQ(zqplProcessPlotState(), 0);
    EXPECT_FALSE(zqedIsInBackgroundMode() || zqbgAllowBGPlot || services().isInChildProcessMode());
    background().state = 2;
    EXPECT_EQ(zqplProcessPlotState(), 2);
    services().alertBackgroundPlotInProgress(nullptr);
    EXPECT_TRUE(host::commands().failed);
}

TEST_F(PlotServices, askForPlotSettings)
{
    ASSERT_TRUE(zqrxLoadModule(u"ZqPlotPrompt", true, false));
    auto& linker = *zqrxCast<ZqRxDynamicLinker>(zqrxSysRegistry()->at(u"DynamicLinker"));
    const auto wanted = reinterpret_cast<int (*)(bool&)>(linker.symbol(u"BrixPlotCmdLn", u"promptForDetailedPlotCfg"));
    const auto ask = reinterpret_cast<int (*)(ZqDbPlotSettings&, int)>(
        linker.symbol(u"BrixPlotCmdLn", u"promptForDetailedPlotSettings"));
    bool yes = false;
    answer({u"y"});
    EXPECT_EQ(wanted(yes), 0);
    EXPECT_TRUE(yes);
    EXPECT_EQ(wanted(yes), -2);

    constexpr int allButTheArea = 935, area = 8;
    ZqDbPlotSettings settings(true);
    answer({u"a3 ", u"Portrait", u"Window", u"100000,20", u"0,0", u"1:50"});
    EXPECT_EQ(ask(settings, allButTheArea | area), 100) << printed;
    EXPECT_EQ(settings.canonicalMediaName, u"A3");
    EXPECT_EQ(settings.paperWidth, 420);
    EXPECT_EQ(settings.plotRotation, 1);
    EXPECT_EQ(settings.plotType, 4);
    EXPECT_EQ(settings.window[3], 20);
    EXPECT_EQ(settings.plotScale(), 1 / 50.);

    answer({u"", u"", u"Fit"});
    EXPECT_EQ(ask(settings, allButTheArea), 100) << printed;
    EXPECT_EQ(settings.plotScale(), 0);
    EXPECT_EQ(settings.plotRotation, 1);
    EXPECT_EQ(ask(settings, allButTheArea), -2);

    answer({u"A4", u"", u""});
    EXPECT_EQ(ask(settings, allButTheArea), 100) << printed;
    EXPECT_EQ(settings.plotRotation, 0); // the portrait orientation is kept for the new paper

    // The bits for paper, orientation and scale, each with a wrong answer.
    for (const auto& [question, wrong] : {std::pair(1, u"B7"), {2, u"askew"}, {32, u"huge"}}) {
        answer({wrong, u""});
        EXPECT_EQ(ask(settings, question), -2);
        EXPECT_EQ(settings.canonicalMediaName, u"A4");
        EXPECT_EQ(settings.plotScale(), 0);
        host::terminal().typed.clear(); // the wrong answer ended the script
    }

    answer({u"Window", u"", u""});
    EXPECT_EQ(ask(settings, area), 100);
    EXPECT_TRUE(printed.ends_with("Opposite corner <100000,20>: \n")) << printed;
}
