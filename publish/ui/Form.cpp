#include "publish/ui/Form.h"
#include "host/api/Paths.h"
#include "publish/base/Files.h"
#include "publish/base/Texts.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <charconv>

namespace publishui {
namespace {

constexpr ZqText nothing = u"-"; // the answer that clears the current value

ZqString withDefault(ZqText question, ZqText value)
{
    return ZqString(question) + (value.empty() ? u"" : u" <" + ZqString(value) + u">") + u": ";
}

ZqArray<ZqString> words(ZqText text)
{
    ZqArray<ZqString> all;
    for (size_t end; !text.empty(); text.remove_prefix(std::min(end + 1, text.size()))) {
        end = std::min(text.find(u' '), text.size());
        if (end > 0) all.emplace_back(text.substr(0, end));
    }
    return all;
}

// Makes the help key show the possible answers until the end of the scope.
class Hint {
public:
    explicit Hint(ZqText text)
    {
        shown = text;
        zqedRegisterFilterWinMsg(show);
    }
    ~Hint() { zqedRemoveFilterWinMsg(show); }
    Hint(const Hint&) = delete;
    Hint& operator=(const Hint&) = delete;

private:
    static int show(const ZqWinMsg& key)
    {
        if (key != zqHelpKey) return 0;
        zqutPrintf(shown + u'\n');
        return 1;
    }

    static inline ZqString shown;
};

// Returns -1 if the text is not a number.
int readNumber(ZqText text)
{
    const std::string digits = QVXCore::toUtf8(text);
    const char* const end = digits.data() + digits.size();
    int number = 0;
    const auto read = std::from_chars(digits.data(), end, number);
    return read.ec == std::errc() && read.ptr == end ? number : -1;
}

}

void Form::choose(ZqText question, ZqText keywords, ZqString& value)
{
    if (isCancelled_) return;
    ZqString all(keywords), answer;
    std::ranges::replace(all, u' ', u'/');
    zqedInitGet(keywords);
    const ZqResult result = zqedGetKword(withDefault(ZqString(question) + u" [" + all + u']', value), answer);
    if (result == zqNormal) value = answer;
    isCancelled_ = result != zqNormal && result != zqNone;
}

void Form::choose(ZqText question, ZqText keywords, int& value)
{
    const ZqArray<ZqString> all = words(keywords);
    ZqString chosen = value >= 0 && size_t(value) < all.size() ? all[size_t(value)] : ZqString();
    choose(question, keywords, chosen);
    const auto found = std::ranges::find(all, chosen);
    if (found != all.end()) value = int(found - all.begin());
}

void Form::decide(ZqText question, bool& value)
{
    int isNo = !value;
    choose(question, u"Yes No", isNo);
    value = !isNo;
}

bool Form::askAgain(ZqText reason)
{
    isCancelled_ = !zqedAskAgain(reason);
    return !isCancelled_;
}

bool Form::ask(ZqText question, ZqText present, ZqText hint, ZqString& answer)
{
    const Hint help(hint);
    if (!isCancelled_) isCancelled_ = zqedGetString(true, withDefault(question, present), answer) != zqNormal;
    if (answer.empty()) answer = present;
    return !isCancelled_ && !answer.empty();
}

void Form::text(ZqText question, ZqString& value)
{
    ZqString answer;
    if (ask(question, value, u"Any text, or - for none.", answer)) value = answer == nothing ? u"" : answer;
}

void Form::number(ZqText question, int least, int most, int& value)
{
    const ZqString hint = u"A number from " + publish::numberText(least) + u" to " + publish::numberText(most) + u'.';
    for (ZqString answer; ask(question, publish::numberText(value), hint, answer);) {
        const int number = readNumber(answer);
        if (number >= least && number <= most) {
            value = number;
            return;
        }
        askAgain(u"Not one of the numbers: " + answer);
    }
}

ZqArray<int> Form::numbers(ZqText question, int most)
{
    const ZqString hint = u"Any of the numbers from 1 to " + publish::numberText(most) + u", with blanks between them.";
    for (ZqString answer; ask(question, {}, hint, answer);) {
        std::ranges::replace(answer, u',', u' ');
        ZqArray<int> all;
        for (const ZqString& word : words(answer))
            all.push_back(readNumber(word));
        const auto isInList = [most](int number) { return number >= 1 && number <= most; };
        if (std::ranges::all_of(all, isInList)) return all;
        askAgain(u"Not all of these are numbers of the list: " + answer);
    }
    return {};
}

void Form::folder(ZqText question, ZqString& value)
{
    for (ZqString answer; ask(question, value, u"A folder that exists, or - for none.", answer);) {
        const std::filesystem::path path = zqNativePath(answer);
        std::error_code ignored;
        if (answer == nothing) return value.clear();
        if (IsUrl(answer) || is_directory(path, ignored)) {
            if (answer == value) return; // don't make a path absolute that the user has not changed
            value = IsUrl(answer) ? answer : QVXCore::toUtf16(absolute(path, ignored).lexically_normal().native());
            return;
        }
        askAgain(u"No such folder: " + answer);
    }
}

void Form::file(ZqText question, ZqString& value, bool isOffered)
{
    const std::filesystem::path name = zqNativePath(value).filename();
    if (!isOffered) value.clear();
    for (ZqString answer; ask(question, value, u"A file, in a folder that exists.", answer);) {
        if (IsUrl(answer)) {
            value = answer;
            return;
        }
        std::filesystem::path file = zqNativePath(answer);
        std::error_code ignored;
        if (is_directory(file, ignored)) file /= name;
        const std::filesystem::path folder = file.parent_path();
        if (!folder.empty() && !is_directory(folder, ignored)) {
            askAgain(u"No such folder: " + QVXCore::toUtf16(folder.native()));
        } else if (!file.has_filename()) {
            askAgain(u"This is a folder: " + answer);
        } else {
            value = QVXCore::toUtf16(file.native());
            return;
        }
    }
}

void Form::password(ZqText question, ZqString& value)
{
    if (isCancelled_) return;
    ZqString answer;
    isCancelled_ = zqedGetPassword(ZqString(question) + u": ", answer) != zqNormal;
    if (!answer.empty()) value = answer;
}

void Form::repeatPassword(ZqString& value)
{
    for (;;) {
        ZqString again;
        password(u"Repeat the password", again);
        if (isCancelled_ || again == value) return;
        if (!askAgain(u"The passwords are different")) return;
        password(u"Password", value);
    }
}

void printNumbered(size_t number, const ZqString& choice)
{
    zqutPrintf(publish::numberText(number) + u"  " + choice + u'\n');
}

}
