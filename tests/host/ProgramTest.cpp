#include "PdfPage.h"
#include "TempFolder.h"

#include <gtest/gtest.h>

#include <csignal>
#include <pty.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Runs zqhost in a shell. It finds only the test module, which its settings register.
class Program : public testing::Test {
protected:
    Program()
    {
        std::filesystem::create_directory(folder / "lib");
        for (const std::string library :
            {"libqvxcore.so", "libq3dtk.so", "libqvx.so", "libzqhost.so", "libzqhosttest.so"})
            std::filesystem::create_symlink(built / "lib" / library, folder / "lib/" + library);
        setenv("LD_LIBRARY_PATH", (folder / "lib").c_str(), 1);
        setenv("ZQHOST_HOME", folder.path().c_str(), 1);
        writeFile(folder / "registry", "[Software\\zqhost\\Modules]\ntest=\"libzqhosttest.so\"\n");
    }

    // Returns everything that the program prints, followed by its exit status.
    std::string run(const std::string& arguments, const std::string& input = "") const
    {
        writeFile(folder / "input", input);
        const std::string command =
            "cd " + folder.path().native() + " && " + shellPrefix + "\"" + program + "\" " + arguments + " <input 2>&1";
        FILE* const pipe = popen(command.c_str(), "r");
        std::string output;
        for (int c; (c = std::fgetc(pipe)) != EOF;)
            output += char(c);
        return output + std::to_string(WEXITSTATUS(pclose(pipe)));
    }

    void expectOutput(const std::string& arguments, const std::string& part) const
    {
        const std::string output = run(arguments);
        EXPECT_TRUE(output.find(part) != output.npos)
            << arguments << "\nmust print: " << part << "\nprinted: " << output;
    }
    void expectEnd(const std::string& arguments, const std::string& end) const
    {
        const std::string output = run(arguments);
        EXPECT_TRUE(output.ends_with(end)) << arguments << "\nmust end with: " << end << "\nprinted: " << output;
    }

    const TempFolder folder;
    std::string shellPrefix; // put before the command, for example to set environment variables
    const std::filesystem::path built = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    const std::string program = built / "bin/zqhost";
};

}

TEST_F(Program, runsTheCommandsOfAModule)
{
    const std::string greeting = "Greet [World/PLanet] <World>: pl\nHello, PLanet!\nEnded: GREET\n";
    EXPECT_EQ(run("-c gruesse -c pl"), greeting + "Bye\n0");
    EXPECT_EQ(run("", "_Greet\npl\r\n\r\n"), greeting + "Bye\n0");
    EXPECT_EQ(run("-c GREETLATER"),
        "Ended: GREETLATER\nGreet [World/PLanet] <World>: PL\nHello, PLanet!\nEnded: GREET\nBye\n0");
}

TEST_F(Program, reportsErrorsAndReturnsTheirExitStatus)
{
    const std::string usage = "usage: zqhost [-v NAME=VALUE]... [DRAWING]... [-c LINE]...\n"
                              "Sets variables, opens drawings and types lines, in the order given.\n"
                              "Without -c it reads commands from standard input.\n";
    const struct {
        const char* arguments;
        std::string shown;
    } cases[] = {
        {"--help", usage + "0"},
        {"-x", "Wrong argument: \"-x\"\n" + usage + "2"},
        {"-c", "Wrong argument: \"-c\"\n" + usage + "2"},
        {"-v SDI=x", "SDI takes a whole number from 0 to 1, not x\n2"},
        {"-v VIEWSIZE=3", "VIEWSIZE cannot be changed\n2"},
        {"-c SETVAR -c sdi -c 1 -c SETVAR -c SDI -c ''",
            "Variable: sdi\nNew value <0>: 1\nEnded: SETVAR\nVariable: SDI\nNew value <1>: \nEnded: SETVAR\nBye\n0"},
        {"-c plan.dsd -c SETVAR", "Unknown command: plan.dsd\nBye\n1"},
        {"-c SETVAR", "Variable: \nThe input ended before this question was answered\nBye\n1"},
        {"-c GREET -c Mars", "Unknown command: GREET\nBye\n1"},
        {"-c gruesse -c Mars", "Greet [World/PLanet] <World>: Mars\nNot one of the answers: Mars\nBye\n1"},
        {"-c FAIL", "FAIL failed: something odd\nBye\n1"},
        {"-c FAILODDLY", "FAILODDLY failed: unknown reason\nBye\n1"},
        {"-c '?' >/dev/full", "1"},
        {"-c SAVE", "No drawing is open\nBye\n1"},
        {"-c PUBLISHLAYOUTS", "The publishing module is not loaded\nBye\n1"},
        {"-c GIVEUP", "The test module gives up\n3"},
        {"-c SETVAR -c CVPORT", "Variable: CVPORT\nCVPORT belongs to drawings: open one first\nBye\n1"},
        {"-c SAVE -c GREET", "No drawing is open\nThe script ends at this line: SAVE\nBye\n1"},
        {"-c gruesse -c '?' -c pl",
            "Greet [World/PLanet] <World>: ?\nOne of these words; their capitals are enough: World PLanet\n"
            "Greet [World/PLanet] <World>: pl\nHello, PLanet!\nEnded: GREET\nBye\n0"},
    };
    for (const auto& [arguments, shown] : cases)
        EXPECT_EQ(run(arguments), shown) << arguments;
}

TEST_F(Program, continuesWhenAModuleFailsToLoad)
{
    shellPrefix = "NO_LICENCE=1 ";
    EXPECT_EQ(run("-c SETVAR -c SDI -c ''"),
        "Module not loaded: libzqhosttest.so failed: something odd\nVariable: SDI\nNew value <0>: \n0");
    writeFile(folder / "registry",
        "[Software\\zqhost\\Modules]\ntest=\"libzqhosttest.so\"\nagain=\"./lib/libzqhosttest.so\"\n");
    // The second name does not load the module again, so each of its commands is listed once.
    expectOutput("-c '?'", "GREETLATER, GRUESSE, INTERRUPT, LAYOUT");
    shellPrefix = "NO_END=1 ";
    expectEnd("-c '?'", "Bye\nlibzqhosttest.so failed: something odd\n0");
}

TEST_F(Program, plotsTheSelectedLayouts)
{
    writeFile(folder / "Layered.kpc", "base=KRT To PDF.kpc\nInclude_Layer=yes\n");
    writeFile(folder / "Hall.kpc", "base=PostScript.kpc\nfolder=.\n");
    writeFile(folder / "plan.krt",
        R"(<drawing version="1">
             <layout name="Model" model="yes" tab="0"><line from="0 0" to="100 100"/></layout>
             <layout name="Roof" tab="2" media="A3" config="Lost.kpc"/>
             <layout name="Packed" tab="3" media="A3" config="QVX6 Folio.kpc"/>
             <layout name="Boxed" tab="4" media="A3" config="QVXx Folio (XPS Compatible).kpc"/>
             <layout name="Inked" tab="6" media="A3" config="PostScript.kpc"/>
             <layout name="Hall" tab="5" media="A3" config="Hall.kpc"/>
             <layout name="Top" tab="9" media="A4" config="Layered.kpc"><line from="0 0" to="9 9"/></layout>
             <layout name="Ground" tab="1" media="A3" current="yes"/>
           </drawing>)");
    EXPECT_EQ(
        run("plan.krt -c PLOT -c ''"), "Plot file <plan-Ground.pdf>: \nWrote plan-Ground.pdf\nEnded: PLOT\nBye\n0");
    EXPECT_EQ(run("plan.krt -c LAYOUT -c 'Ground;Model' -c PLOT -c both.2"),
        "Layout <Ground>: Ground;Model\nEnded: LAYOUT\nPlot file <plan-Model.pdf>: both.2\nWrote both.2.pdf\n"
        "Ended: PLOT\nBye\n0");
    EXPECT_TRUE(readFile(folder / "both.2.pdf").starts_with("%PDF"));
    expectOutput("plan.krt -c LAYOUT -c Boxed -c PLOT -c page.xps", "Wrote page.xps\n");
    const auto expectError = [this](const std::string& layouts, const std::string& file, const std::string& message) {
        expectEnd("plan.krt -c LAYOUT -c '" + layouts + "' -c PLOT" + file, message + "\nBye\n1");
    };
    expectError("Ground", " -c page.ps", "page.ps: KRT To PDF.kpc makes .pdf files. Choose another name.");
    expectError("Packed", " -c page.xps", "page.xps: QVX6 Folio.kpc makes .qvx files. Choose another name.");
    expectError("Inked", " -c page.PDF", "page.PDF: PostScript.kpc makes .ps files. Choose another name.");
    expectOutput("plan.krt -c LAYOUT -c Inked -c PLOT -c page.prn", "Wrote page.prn\n");
    expectError("Hall;Inked", "", "Inked uses PostScript.kpc, but Hall uses Hall.kpc. Plot them separately.");
    expectError("Packed", " -c no/such.qvx", "No such file or directory");
    EXPECT_EQ(run("plan.krt -c PLOT -c /dev/null"),
        "Plot file <plan-Ground.pdf>: /dev/null\nWrote /dev/null\nEnded: PLOT\nBye\n0");
    run("plan.krt -c LAYOUT -c 'Top;Ground' -c PLOT -c two.pdf");
    EXPECT_GT(pageSizes(folder / "two.pdf").front().first, 400); // in the order of the tabs
    EXPECT_EQ(run("plan.krt -c LAYOUT -c '?' -c ''"),
        "Layout <Ground>: ?\n"
        "One of these, or several separated by \";\": Model, Roof, Packed, Boxed, Inked, Hall, Top, Ground\n"
        "Layout <Ground>: \nEnded: LAYOUT\nBye\n0");
    EXPECT_EQ(run("plan.krt -c PLOT -c no/such.pdf"),
        "Plot file <plan-Ground.pdf>: no/such.pdf\nno/such.pdf: No such file or directory\nBye\n1");
    expectError("Roof", "",
        "Roof: its plot configuration was not found: Lost.kpc. There are Hall.kpc, KRT To PDF.kpc, Layered.kpc, "
        "PostScript.kpc, QVX6 Folio.kpc, QVXx Folio (XPS Compatible).kpc");
}

TEST_F(Program, plotsWithMissingFilesButReturnsAnError)
{
    writeFile(folder / "plan.krt",
        R"(<drawing version="1"><block name="Site" path="site.krt"/>
             <layout name="Ground" media="A4" current="yes"><insert block="Site" at="0 0"/></layout></drawing>)");
    const std::string output = run("plan.krt -c PLOT -c a.pdf -c CLOSE plan.krt -c PLOT -c b.pdf");
    const std::string_view warning = "plan.krt:1: ";
    EXPECT_NE(output.find(warning), std::string::npos) << output;
    // Reported only once, although the drawing is read twice.
    EXPECT_EQ(output.find(warning), output.rfind(warning)) << output;
    EXPECT_NE(output.find("Wrote b.pdf"), std::string::npos) << output;
    EXPECT_TRUE(output.ends_with("\n1")) << output;

    writeFile(folder / "text.krt", R"(<drawing version="1">
        <layout name="Ground" media="A4"><text at="9 9" height="5">Hall</text></layout>
        <layout name="Boxed" media="A4" config="QVXx Folio (XPS Compatible).kpc">
          <text at="9 9" height="5">Hall</text></layout></drawing>)");
    writeFile(folder / "fonts.conf", "<fontconfig/>");
    shellPrefix = "FONTCONFIG_FILE=" + folder / "fonts.conf" + " ";
    for (const auto& [layout, page] :
        {std::pair<std::string, std::string>{"Ground", "page.pdf"}, {"Boxed", "page.xps"}})
        expectEnd("text.krt -c LAYOUT -c " + layout + " -c PLOT -c " + page,
            "Wrote " + page + "\nEnded: PLOT\nBye\n1"); // exit status 1, because no font was found
}

TEST_F(Program, plotsDrawingsThatLinkToEachOtherWithoutAnError)
{
    for (const auto& [name, other] : {std::pair<std::string, std::string>{"east", "west"}, {"west", "east"}})
        writeFile(folder / (name + ".krt"),
            "<drawing version=\"1\"><block name=\"Next\" path=\"" + other +
                ".krt\"/><layout name=\"Model\" media=\"A4\"><insert block=\"Next\" at=\"0 0\"/>"
                "<circle at=\"0 0\" radius=\"1\"/></layout></drawing>");
    expectEnd("east.krt -c PLOT -c east.pdf", "Wrote east.pdf\nEnded: PLOT\nBye\n0");
    // The copy also shows the link from west to east.
    expectEnd("east.krt -c SAVEAS -c copy -c PLOT -c copy.pdf", "Wrote copy.pdf\nEnded: PLOT\nBye\n0");
}

TEST_F(Program, neverReplacesFilesWithoutConfirmation)
{
    writeFile(folder / "plan.krt", R"(<drawing version="1"><layout name="Model" model="yes"/></drawing>)");
    const std::string drawing = readFile(folder / "plan.krt");
    for (const std::string name : {"old.pdf", "old.krt"})
        writeFile(folder / name, "precious");
    std::filesystem::create_symlink("plan.krt", folder / "link.pdf");
    for (const std::string name : {"plan.krt", "link.pdf"})
        expectOutput(
            "plan.krt -c PLOT -c " + name + " -c Yes", "a plot cannot replace a drawing, a publish list or a log");
    EXPECT_EQ(readFile(folder / "plan.krt"), drawing);
    std::filesystem::create_symlink("old.pdf", folder / "link.krt");
    expectOutput("plan.krt -c SAVEAS -c link.krt -c Yes", "which is not a drawing");
    for (const std::string lines : {"-c PLOT -c old.pdf", "-c SAVEAS -c old.krt"})
        expectEnd("plan.krt " + lines, "before this question was answered\nBye\n1");
    run("plan.krt -c PLOT -c old.pdf -c No");
    EXPECT_EQ(readFile(folder / "old.pdf"), "precious");
    run("plan.krt -c PLOT -c old.pdf -c Yes");
    EXPECT_TRUE(readFile(folder / "old.pdf").starts_with("%PDF"));

    writeFile(folder / "Drawing1.krt", drawing);
    expectOutput("-c OPEN -c '' -c SAVEAS -c ''", "File name <Drawing2.krt>");
}

TEST_F(Program, removesPartialFilesWhenAPlotGetsTooLarge)
{
    writeFile(folder / "plan.krt",
        R"(<drawing version="1"><layout name="Model"><text at="0 0" height="9">Kitchen</text></layout></drawing>)");
    std::filesystem::create_directory(folder / "tmp");
    shellPrefix = "ulimit -f 4 && TMPDIR=$PWD/tmp env --default-signal=XFSZ ";
    expectEnd("plan.krt -c PLOT -c plan.pdf", ".pdf: File too large\nBye\n1");
    EXPECT_FALSE(std::filesystem::exists(folder / "plan.pdf"));
    EXPECT_TRUE(std::filesystem::is_empty(folder / "tmp"));
}

TEST_F(Program, stopsPlottingWhenNobodyReadsThePipe)
{
    std::string lines; // more than a pipe holds
    for (int i = 0; i < 9000; ++i)
        lines += "<line from=\"0 0\" to=\"99 " + std::to_string(i) + "\"/>";
    writeFile(folder / "plan.krt",
        R"(<drawing version="1"><layout name="Model" config="PostScript.kpc" media="A4">)" + lines +
            "</layout></drawing>");
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    shellPrefix = "{ head -c 1 pipe >/dev/null & } && env --default-signal=PIPE ";
    expectEnd("plan.krt -c PLOT -c pipe", "pipe: Broken pipe\nBye\n1");
    // Here, timeout sends the signal twice. The second one must not end the host before it has cleaned up.
    shellPrefix = "exec 3<>pipe && timeout --preserve-status -s INT -k 9 2 env --default-signal=INT ";
    expectEnd("plan.krt -c PLOT -c pipe", "Cancelled\nBye\n1");
}

TEST_F(Program, doesNotSaveDrawingsToThePipeThatTheyCameFrom)
{
    shellPrefix = R"(echo '<drawing version="1"/>' | 3<&0 )";
    expectOutput("/dev/fd/3 -c QSAVE", "/dev/fd/3 is a pipe; use SAVEAS to save the drawing to a file");
}

TEST_F(Program, doesNotSaveVariablesFromTheCommandLine)
{
    const std::string ask = " -c SETVAR -c EXPORTPAPERSPACE -c ''";
    // Returns the value that SETVAR shows after these arguments.
    const auto value = [&](const std::string& first) {
        const std::string shown = run(first + ask);
        const std::size_t place = shown.rfind('<');
        return shown.substr(place + 1, 1);
    };
    EXPECT_EQ(value("-v EXPORTPAPERSPACE=1"), "1");
    EXPECT_EQ(value(""), "0");
    run("-v EXPORTPAPERSPACE=1 -c SETVAR -c EXPORTPAPERSPACE -c 2"); // 2 is not allowed
    EXPECT_EQ(value(""), "0");
    run("-v EXPORTPAPERSPACE=1 -c SETVAR -c EXPORTPAPERSPACE -c 1");
    EXPECT_EQ(value(""), "1");

    writeFile(folder / "plan.krt", R"(<drawing version="1"><layout name="Model"/></drawing>)");
    expectOutput("-v ATTMODE=2 plan.krt -c SETVAR -c ATTMODE -c '' -c SAVEAS -c copy", "<2>");
    EXPECT_EQ(readFile(folder / "copy.krt").find("ATTMODE"), std::string::npos);
    // SETVAR changes the drawing, even if the value is the one from the command line.
    run("-v ATTMODE=2 plan.krt -c SETVAR -c ATTMODE -c 2 -c CLOSE -c Yes");
    EXPECT_NE(readFile(folder / "plan.krt").find("ATTMODE"), std::string::npos);
}

namespace {

// Runs the program in a terminal of its own, and does what a user does there.
class User {
public:
    explicit User(const std::string& program)
    {
        child_ = forkpty(&terminal_, nullptr, nullptr, nullptr);
        if (child_ == 0) {
            for (const int signal : {SIGHUP, SIGINT}) // the shell that runs the tests may ignore these
                std::signal(signal, SIG_DFL);
            execl(program.c_str(), "zqhost", nullptr);
            _exit(127);
        }
    }
    ~User() { close(terminal_); }
    User(const User&) = delete;
    User& operator=(const User&) = delete;

    bool sees(const std::string& text)
    {
        char c;
        for (shown.clear(); !shown.ends_with(text) && read(terminal_, &c, 1) == 1;)
            shown += c;
        return shown.ends_with(text);
    }
    void type(std::string_view text) const
    {
        ASSERT_EQ(write(terminal_, text.data(), text.size()), ssize_t(text.size()));
    }
    void send(int signal) const { kill(child_, signal); }

    // Waits until the program has ended. Returns its exit status, or the negative number of the signal that killed it.
    int status()
    {
        sees("no such text"); // reads everything until the program closes the terminal
        int status = 0;
        waitpid(child_, &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    }

    std::string shown;

private:
    int terminal_;
    pid_t child_;
};

}

// In a terminal, the program asks for commands, and Ctrl-C cancels a question without ending the program.
TEST_F(Program, asksForCommandsInATerminal)
{
    User user(program);
    ASSERT_TRUE(user.sees("Command: "));
    user.type("SETVAR\n");
    ASSERT_TRUE(user.sees("Variable: "));
    user.type("\x03");
    ASSERT_TRUE(user.sees("Cancelled\r\nCommand: ")) << user.shown;
    user.type("_GREET\nMars\n");
    ASSERT_TRUE(user.sees("Mars\r\nGreet [World/PLanet] <World>: ")) << user.shown;
    user.type("pl\n");
    ASSERT_TRUE(user.sees("Command: "));
    user.type("nonsense\n");
    ASSERT_TRUE(user.sees("Unknown command: nonsense (? lists all commands)\r\nCommand: ")) << user.shown;
    // The user presses Ctrl-C during this command, and then a reactor fails. The program must continue, or unsaved
    // changes would be lost.
    user.type("INTERRUPT\n");
    ASSERT_TRUE(user.sees("\r\nStopping…\r\n\r\nStopping…\r\nINTERRUPT failed: the reactor failed\r\nCommand: "))
        << user.shown;
    user.type("OPEN\n\033[D\n");
    ASSERT_TRUE(
        user.sees("Only Backspace works here. To use the other keys, start \"rlwrap zqhost\".\r\nDrawing (Enter "
                  "makes a new one): "))
        << user.shown;
    user.type("\nSETVAR\nATTMODE\n2\n\x04"); // Ctrl-D ends the session, but unsaved changes are not discarded
    ASSERT_TRUE(user.sees("<Yes>: ")) << user.shown;
    user.type("\x04");
    ASSERT_TRUE(user.sees("\nCommand: ")) << user.shown;
    user.type("FAIL\nQUIT\nNo\n");
    EXPECT_EQ(user.status(), 1);
}

TEST_F(Program, unloadsModulesWhenASignalEndsIt)
{
    for (const int signal : {SIGHUP, SIGTERM}) {
        User user(program);
        ASSERT_TRUE(user.sees("Command: "));
        user.type("_GREET\n");
        ASSERT_TRUE(user.sees("<World>: "));
        user.send(signal);
        EXPECT_EQ(user.status(), 1);
        EXPECT_TRUE(user.shown.ends_with("Bye\r\n")) << user.shown;
    }
}
