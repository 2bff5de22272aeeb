#include "host/editor/Terminal.h"
#include "host/api/Editor.h"
#include "host/runtime/The.h"
#include "qvxcore/Utf.h"

#include <termios.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <utility>

namespace host {
namespace {

constexpr size_t longestLine = 1 << 20;

volatile std::sig_atomic_t pressed = 0;

void onInterrupt(int signal)
{
    if (std::exchange(pressed, 1) == 0) return;
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

// Keeps the terminal from showing what is typed.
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

bool interrupted() { return pressed; }
void forgetInterrupt() { pressed = 0; }

void catchInterrupts()
{
    struct sigaction action {};
    action.sa_handler = onInterrupt; // without SA_RESTART, so that it ends a question
    sigaction(SIGINT, &action, nullptr);
}

void Terminal::print(ZqText text)
{
    const std::string bytes = QVXCore::toUtf8(text);
    if (record)
        *record += bytes;
    else
        std::fwrite(bytes.data(), 1, bytes.size(), stdout);
}

void Terminal::complain(ZqText text)
{
    if (record) return print(ZqString(text) + u'\n');
    std::fflush(stdout);
    std::fprintf(stderr, "%s\n", QVXCore::toUtf8(text).c_str());
}

std::optional<ZqString> Terminal::ask(ZqText prompt, bool hidden)
{
    print(prompt);
    std::fflush(stdout);
    std::optional<ZqString> answer;
    const bool shownByTerminal = isInteractive();
    if (!typed.empty()) {
        answer = std::move(typed.front());
        typed.pop_front();
    } else if (readsInput) {
        const NoEcho silence(hidden && shownByTerminal);
        if (const auto line = readLine()) answer = QVXCore::toUtf16(*line);
    }
    if (!shownByTerminal && answer && !hidden) print(*answer);
    if (!shownByTerminal || !answer || hidden) print(u"\n");
    return answer;
}

bool Terminal::isInteractive() const { return typed.empty() && readsInput && isatty(STDIN_FILENO); }

std::optional<std::string> Terminal::readLine()
{
    while (!inputEnded_) {
        const size_t end = input_.find('\n');
        if (end != input_.npos) {
            const std::string line = input_.substr(0, end);
            input_.erase(0, end + 1);
            return line;
        }
        char bytes[4096];
        const ssize_t count = interrupted() ? -1 : read(STDIN_FILENO, bytes, sizeof bytes);
        if (count < 0 && interrupted()) return {};
        if (count < 0 && errno == EINTR) continue;
        if (count > 0) input_.append(bytes, size_t(count));
        inputEnded_ = count <= 0 || input_.size() > longestLine;
    }
    if (input_.empty()) return {};
    return std::exchange(input_, {});
}

Terminal& terminal() { return the<Terminal>(); }

}

void zqutPrintf(ZqText text) { host::terminal().print(text); }
