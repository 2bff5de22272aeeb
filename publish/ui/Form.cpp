#include "publish/ui/Form.h"
#include "host/api/Paths.h"
#include "qvxcore/Utf.h"

#include <algorithm>
#include <charconv>

namespace publishui {
namespace {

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

// -1 for what is none.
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

bool Form::answers(ZqText question, ZqText present, ZqString& answer)
{
    if (!isCancelled_) isCancelled_ = zqedGetString(true, withDefault(question, present), answer) != zqNormal;
    if (answer.empty()) answer = present;
    return !isCancelled_ && !answer.empty();
}

void Form::text(ZqText question, ZqString& value)
{
    ZqString answer;
    if (answers(question, value, answer)) value = answer;
}

void Form::number(ZqText question, int least, int most, int& value)
{
    for (ZqString answer; answers(question, QVXCore::toUtf16(std::to_string(value)), answer);) {
        const int number = readNumber(answer);
        if (number >= least && number <= most) {
            value = number;
            return;
        }
        zqutPrintf(u"Not one of the numbers: " + answer + u'\n');
    }
}

ZqArray<int> Form::numbers(ZqText question, int most)
{
    for (ZqString answer; answers(question, {}, answer);) {
        std::ranges::replace(answer, u',', u' ');
        ZqArray<int> all;
        for (const ZqString& word : words(answer))
            all.push_back(readNumber(word));
        const auto isOne = [most](int number) { return number >= 1 && number <= most; };
        if (std::ranges::all_of(all, isOne)) return all;
        zqutPrintf(u"Not all of these are numbers of the list: " + answer + u'\n');
    }
    return {};
}

void Form::folder(ZqText question, ZqString& value)
{
    for (ZqString answer; answers(question, value, answer);) {
        const std::filesystem::path path = zqNativePath(answer);
        std::error_code none;
        if (is_directory(path, none)) {
            value = QVXCore::toUtf16(absolute(path, none).lexically_normal().native());
            return;
        }
        zqutPrintf(u"No such folder: " + answer + u'\n');
    }
}

void Form::file(ZqText question, ZqString& value)
{
    for (ZqString answer; answers(question, value, answer);) {
        std::filesystem::path file = zqNativePath(answer);
        std::error_code none;
        if (is_directory(file, none)) file /= zqNativePath(value).filename();
        const std::filesystem::path folder = file.parent_path();
        if (!folder.empty() && !is_directory(folder, none)) {
            zqutPrintf(u"No such folder: " + QVXCore::toUtf16(folder.native()) + u'\n');
        } else if (!file.has_filename()) {
            zqutPrintf(u"This is a folder: " + answer + u'\n');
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

void Form::samePassword(ZqString& value)
{
    for (;;) {
        ZqString again;
        password(u"The same again", again);
        if (isCancelled_ || again == value) return;
        zqutPrintf(u"The two are not the same\n");
        password(u"Password", value);
    }
}

void printNumbered(size_t number, const ZqString& choice)
{
    zqutPrintf(QVXCore::toUtf16(std::to_string(number)) + u"  " + choice + u'\n');
}

}
