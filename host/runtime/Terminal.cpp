#include "host/runtime/Terminal.h"
#include "host/api/Editor.h"
#include "host/runtime/Singleton.h"
#include "host/runtime/TextFiles.h"
#include "qvxcore/SavedFile.h"
#include "qvxcore/Utf.h"

#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <utility>

namespace host {
namespace {

constexpr size_t maxLineLength = 1 << 20;

volatile std::sig_atomic_t isInterrupted = 0;
volatile std::sig_atomic_t isEnding = 0;      // a signal has told the host to exit
volatile std::sig_atomic_t isUserPresent = 0; // a person is at the terminal and will type the next command

// Some programs, such as `timeout`, send a signal to the host and then to its process group, so that it arrives twice.
bool isDuplicateSignal()
{
    static std::atomic<std::int64_t> last = 0; // milliseconds
    timespec clock{};
    clock_gettime(CLOCK_MONOTONIC, &clock);
    const std::int64_t now = clock.tv_sec * 1000 + clock.tv_nsec / 1'000'000;
    return now - last.exchange(now) < 100;
}

void onInterrupt(int signal)
{
    const bool isDuplicate = isDuplicateSignal();
    if (signal != SIGINT) isEnding = 1;
    const bool isAgain = std::exchange(isInterrupted, 1) != 0;
    if (!isAgain || signal == SIGHUP) return; // the terminal and its shell may both send SIGHUP
    if (signal == SIGINT && isUserPresent) {  // exiting now would lose unsaved changes
        constexpr char message[] = "\nStopping…\n";
        (void)!write(STDERR_FILENO, message, sizeof message - 1);
        return;
    }
    if (isDuplicate) return;
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

// Replaces control characters. Files from strangers can contain names with escape sequences, which would control the
// terminal.
std::string withoutControlCharacters(ZqText text)
{
    const auto isControl = [](char16_t c) {
        return (c < u' ' && c != u'\n' && c != u'\t') || (c >= 0x7F && c <= 0x9F);
    };
    ZqString shown(text);
    std::replace_if(shown.begin(), shown.end(), isControl, u'\uFFFD');
    return QVXCore::toUtf8(shown);
}

// Hides what is typed until the end of the scope.
class NoEcho {
public:
    explicit NoEcho(bool wanted) : wanted_(wanted && tcgetattr(STDIN_FILENO, &old_) == 0)
    {
        if (!wanted_) return;
        termios silent = old_;
        silent.c_lflag &= ~tcflag_t(ECHO);
        tcsetattr(STDIN_FILENO, TCSAFLUSH, &silent);
    }
    ~NoEcho()
    {
        if (wanted_) tcsetattr(STDIN_FILENO, TCSAFLUSH, &old_);
    }
    NoEcho(const NoEcho&) = delete;
    NoEcho& operator=(const NoEcho&) = delete;

private:
    termios old_{};
    bool wanted_;
};

}

bool interrupted() { return isInterrupted; }
void forgetInterrupt() { isInterrupted = 0; }

NewInterrupts::NewInterrupts() : earlier_(interrupted()) { forgetInterrupt(); }
NewInterrupts::~NewInterrupts()
{
    if (earlier_) isInterrupted = 1;
}

void catchInterrupts()
{
    // When a file gets too large or nobody reads a pipe any more, writing should fail instead of ending the program.
    for (const int signal : {SIGXFSZ, SIGPIPE})
        std::signal(signal, SIG_IGN);
    for (const int signal : {SIGINT, SIGHUP, SIGTERM}) {
        struct sigaction action {};
        sigaction(signal, nullptr, &action);
        if (action.sa_handler == SIG_IGN) continue; // the shell has started the host in the background
        action.sa_handler = onInterrupt;
        action.sa_flags = 0; // no SA_RESTART, so that the signal ends a question or a wait for a pipe
        sigaction(signal, &action, nullptr);
    }
    QVXCore::SavedFile::isCancelled = interrupted;
}

void Terminal::print(ZqText text)
{
    showProgress({});
    const std::string bytes = withoutControlCharacters(text);
    if (record)
        *record += bytes;
    else
        std::fwrite(bytes.data(), 1, bytes.size(), stdout);
}

void Terminal::printError(ZqText text)
{
    if (record) return print(ZqString(text) + u'\n');
    showProgress({});
    std::fflush(stdout);
    std::fprintf(stderr, "%s\n", withoutControlCharacters(text).c_str());
}

void Terminal::showProgress(ZqText text)
{
    if ((text.empty() && !showsProgress_) || record || !isatty(STDERR_FILENO)) return;
    if (const char* const kind = std::getenv("TERM"); !kind || !std::strcmp(kind, "dumb")) return; // no escape codes
    winsize window{};
    const size_t width = ioctl(STDERR_FILENO, TIOCGWINSZ, &window) == 0 ? window.ws_col : 0;
    const bool isCut = width > 1 && text.size() >= width; // only a single line can be cleared afterwards
    if (isCut) text.remove_prefix(text.size() + 2 - width);
    // Line wrapping is turned off as well, because some characters are two columns wide.
    std::fprintf(stderr, "\r\033[K\033[?7l%s%s\033[?7h", isCut ? "…" : "", withoutControlCharacters(text).c_str());
    showsProgress_ = !text.empty();
}

std::optional<ZqString> Terminal::ask(ZqText prompt, bool hidden)
{
    const bool showsAnswer = isInteractive() && !hidden; // the terminal itself shows what is typed
    print(prompt);
    auto answer = next(hidden);
    if (answer && !showsAnswer && !hidden) print(*answer);
    if (!answer || !showsAnswer) print(u"\n");
    return answer;
}

std::optional<ZqString> Terminal::nextCommand()
{
    const bool interactive = isInteractive();
    if (interactive) print(u"Command: ");
    auto line = next(false);
    isUserPresent = isAttended();
    if (!line && interactive) print(u"\n");
    return line;
}

std::optional<ZqString> Terminal::next(bool hidden)
{
    if (!typed.empty()) {
        const ZqString line = std::move(typed.front());
        typed.pop_front();
        return line;
    }
    if (!readsInput) return {};
    std::fflush(stdout);
    const NoEcho silence(hidden && isInteractive());
    const auto line = readLine();
    return line ? std::optional(QVXCore::toUtf16(*line)) : std::nullopt;
}

bool Terminal::isAttended() const { return readsInput && !isEnding && isatty(STDIN_FILENO); }
bool Terminal::isInteractive() const { return typed.empty() && isAttended(); }

void Terminal::endInput()
{
    typed.clear();
    readsInput = false;
}

// If a line is too long, the rest of it counts as the next line.
std::optional<std::string> Terminal::readLine()
{
    size_t end = input_.find('\n');
    while (end == input_.npos && input_.size() < maxLineLength) {
        char bytes[4096];
        const ssize_t count = interrupted() ? 0 : read(STDIN_FILENO, bytes, sizeof bytes);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) break;
        end = std::string_view(bytes, size_t(count)).find('\n');
        if (end != input_.npos) end += input_.size();
        input_.append(bytes, size_t(count));
    }
    if (interrupted() || input_.empty()) return {};
    std::string line = input_.substr(0, end);
    input_.erase(0, line.size() + 1);
    normalizeLine(line); // scripts may have the line ends of another system
    return line;
}

Terminal& terminal() { return singleton<Terminal>(); }

}

void zqutPrintf(ZqText text) { host::terminal().print(text); }
bool zqedIsAttended() { return host::terminal().isAttended(); }
bool zqedIsInterrupted() { return host::interrupted(); }
bool zqedIsEnding() { return host::isEnding; }
