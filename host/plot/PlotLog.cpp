#include "host/plot/PlotLog.h"
#include "host/api/Paths.h"
#include "host/runtime/Folders.h"
#include "host/runtime/Terminal.h"
#include "host/runtime/Text.h"
#include "qvxcore/Utf.h"
#include "qvxcore/posix/Io.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <unistd.h>
#include <utility>

namespace host {
namespace {

constexpr ZqText endings[] = {u" done", u" cancelled", u" failed"};

bool isLog(ZqText path) { return zqLower(ZqString(path)).ends_with(u".log"); }

// Titles and names come from files, and must not look like lines of their own.
ZqString onOneLine(ZqText text)
{
    ZqString line(text);
    std::replace_if(
        line.begin(), line.end(), [](char16_t c) { return c < u' '; }, u' ');
    return line;
}

void appendField(ZqString& fields, ZqText name, ZqText value)
{
    if (value.empty()) return;
    if (!fields.empty()) fields += u"; ";
    fields += ZqString(name) + u": " + onOneLine(value);
}

ZqString dateAndTime(int64_t time)
{
    const std::time_t seconds = time;
    std::tm parts{};
    localtime_r(&seconds, &parts);
    char text[64];
    return QVXCore::toUtf16({text, std::strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S ", &parts)});
}

}

ZqString PlotLog::defaultPath() { return QVXCore::toUtf16((folder() / "plot.log").native()); }

ZqStatus PlotLog::setLogFilePath(ZqText path)
{
    std::error_code ignored;
    const bool isSafe = isLog(path) && isLog(zqFollowLinks(path)) &&
        !is_other(zqNativePath(path), ignored); // writing to a pipe that nobody reads would block
    path_ = isSafe ? ZqString(path) : defaultPath();
    return isSafe ? zqOk : zqNotWritable;
}

bool PlotLog::open()
{
    // In a shared folder, others may have replaced the log with a link to another file since its name was checked. So
    // check again where the path leads, and then open that file without following links. The default log may lead
    // anywhere, even to a pipe, which has no path: in containers, it is often a link to /dev/stderr.
    const bool isDefault = path_ == defaultPath();
    const ZqString path = isDefault ? path_ : zqFollowLinks(path_);
    if (!isDefault && !isLog(path)) {
        terminal().printError(path_ + u" is a link to " + path + u", which is not a log");
        return false;
    }
    const int flags = O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC | (isDefault ? 0 : O_NOFOLLOW);
    const int file = ::open(zqNativePath(path).c_str(), flags, 0666);
    file_.reset(file < 0 ? nullptr : fdopen(file, "a"));
    if (!file_) terminal().printError(path_ + u": " + QVXCore::toUtf16(std::strerror(errno)));
    return bool(file_);
}

ZqStatus PlotLog::write(ZqText line)
{
    if (job_.empty()) {
        waiting_.emplace_back(line);
        return zqOk;
    }
    static const std::string process = std::to_string(getpid()) + ' ';
    // Other processes may write, too, so each line must be written at once.
    const std::string text = process + QVXCore::toUtf8(line) + '\n';
    if (file_ && QVXCore::writeAll(fileno(file_.get()), text.data(), text.size())) return zqOk;
    if (file_ && !std::exchange(isIncomplete_, true))
        terminal().printError(path_ + u": the log is incomplete: " + QVXCore::toUtf16(std::strerror(errno)));
    return zqNotWritable;
}

ZqStatus PlotLog::startJob(ZqText name, int id, ZqText login, ZqText profile, ZqText sheetSet, int64_t time)
{
    forgetProblems();
    cancelled_ = isIncomplete_ = false;
    job_ = u"Job " + numberText(id);
    ZqString fields;
    appendField(fields, u"name", name);
    appendField(fields, u"user", login);
    appendField(fields, u"profile", profile);
    appendField(fields, u"sheet set", sheetSet);
    if (!open() && path_ != defaultPath()) {
        path_ = defaultPath();
        open();
    }
    const ZqStatus status = write(dateAndTime(time) + job_ + u" started; " + fields);
    for (const ZqString& line : std::exchange(waiting_, {}))
        write(line);
    return status;
}

ZqStatus PlotLog::endJob(ZqPlLogEnd how, int64_t time)
{
    if (job_.empty()) return zqNotApplicable;
    writeFields();
    const ZqStatus status = write(dateAndTime(time) + job_ + ZqString(endings[cancelled_ ? zqLogCanceled : how]));
    job_.clear();
    file_.reset();
    return status;
}

ZqStatus PlotLog::setSheetField(ZqPlLogField field, ZqText value)
{
    constexpr ZqText names[] = {
        u"category", u"sheet", u"drawing", u"layout", u"page setup", u"from", u"device", u"paper", u"file"};
    appendField(fields_, names[field], value);
    if (field == zqLogSheet) sheet_ = onOneLine(value);
    return zqOk;
}

ZqStatus PlotLog::set3dSheet(bool is3d)
{
    if (is3d) appendField(fields_, u"kind", u"3D");
    return zqOk;
}

ZqStatus PlotLog::writeFields() { return fields_.empty() ? zqOk : write(u"  " + std::exchange(fields_, {})); }

ZqStatus PlotLog::startSheet() { return writeFields(); }

ZqStatus PlotLog::endSheet(ZqPlLogEnd how)
{
    writeFields();
    if (how == zqLogCanceled) cancelled_ = true;
    sheet_.clear();
    return write(u"  Sheet" + ZqString(endings[how]));
}

void PlotLog::logLine(ZqText text, ZqPlLogKind kind)
{
    constexpr ZqText kinds[] = {u"", u"Warning ", u"Error "};
    if (kind == zqLogWarning) warnings_ = true;
    if (kind == zqLogError) errors_ = true;
    const ZqString line = ZqString(kinds[kind]) + onOneLine(text);
    if (kind != zqLogNote) {
        const auto [known, isNew] = knownProblems_.try_emplace(line, problems_.size());
        if (isNew) problems_.push_back({sheet_, line});
        ++problems_[known->second].count;
    }
    writeFields();
    write(u"  " + line);
}

std::shared_ptr<void> PlotLog::suspend()
{
    const auto before = std::make_shared<PlotLog>(std::exchange(*this, PlotLog()));
    return {this, [before](PlotLog* log) {
                for (const ZqString& line : log->waiting_)
                    before->write(line); // lines for a job that never started
                *log = std::move(*before);
            }};
}

ZqString PlotLog::problems() const
{
    ZqString lines;
    for (const auto& [sheet, text, count] : problems_) {
        if (!sheet.empty()) lines += sheet + u": ";
        lines += text;
        if (count > 1) lines += u" (" + numberText(count) + u" times in all)";
        lines += u'\n';
    }
    return lines;
}

void PlotLog::forgetProblems()
{
    errors_ = warnings_ = false;
    problems_.clear();
    knownProblems_.clear();
}

}
