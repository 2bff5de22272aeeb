#include "bench/Bench.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <malloc.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace bench {
namespace {

struct Line {
    const char *job, *unit, *yardstick;
    double aim;
    Pair (*prepare)();
    Values (*measure)();
};

std::vector<Line>& lines()
{
    static std::vector<Line> all;
    return all;
}

double seconds(const Work& work, std::uint64_t& result)
{
    const auto start = std::chrono::steady_clock::now();
    result = work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Runs both sides in turns and keeps the best time of each, because other load on the machine can only add time.
// Returns false if their results differ.
bool time(const Line& line, Values& best)
{
    keepMemory();
    const Pair pair = line.prepare();
    best = {1e9, 1e9};
    double spent = 0;
    for (int round = 0; round < 3 || (round < 15 && spent < 3); ++round) {
        std::uint64_t ours = 0, yardstick = 0;
        const Values now{seconds(pair.ours, ours), seconds(pair.yardstick, yardstick)};
        if (ours != yardstick) return false;
        best = {std::min(best.ours, now.ours), std::min(best.yardstick, now.yardstick)};
        spent += now.ours + now.yardstick;
    }
    return true;
}

bool run(const Line& line)
{
    Values result{};
    if (line.measure)
        result = line.measure();
    else if (!time(line, result)) {
        std::printf("%-58s the two results differ\n", line.job);
        return false;
    }
    std::printf("%-58s %8.3f %-2s%8.3f %-2s %-28s %6.2f %6.2f\n", line.job, result.ours, line.unit, result.yardstick,
        line.unit, line.yardstick, result.ours / result.yardstick, line.aim);
    return true;
}

}

void keepMemory()
{
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max());
}

Row::Row(const char* job, const char* yardstick, double aim, Pair (*prepare)())
{
    lines().push_back({job, "s", yardstick, aim, prepare, nullptr});
}

ValueRow::ValueRow(const char* job, const char* unit, const char* yardstick, double aim, Values (*measure)())
{
    lines().push_back({job, unit, yardstick, aim, nullptr, measure});
}

}

// With an argument, runs only the jobs whose name contains it. Each job has its own process, so that it does not depend
// on the memory that earlier jobs have used.
int main(int argc, char** argv)
{
    using namespace bench;
    bool wrong = false;
    std::printf("%-58s %10s %10s  %-28s %6s %6s\n", "job", "ours", "yardstick", "", "ratio", "aim");
    for (const Line& line : lines()) {
        if (argc > 1 && !std::strstr(line.job, argv[1])) continue;
        std::fflush(stdout);
        const pid_t process = fork();
        if (process == 0) std::exit(run(line) ? 0 : 1);
        int status = 1;
        waitpid(process, &status, 0);
        wrong |= status != 0;
    }
    return wrong;
}
