#include "qvx/q3dtk/BaseOpcodeHandler.h"
#include "qvx/q3dtk/OpcodeNames.h"
#include "qvxcore/Scope.h"

#include <cstdarg>
#include <cstdio>

using namespace q3dtk;

void BBaseOpcodeHandler::serialize(std::int64_t key)
{
    if (observer_) observer_->notify(*this, key);
}

TK_Status BBaseOpcodeHandler::WriteAscii(BStreamFileToolkit& tk)
{
    const QVXCore::ValueOverride text(tk.ascii_mode, true);
    return Write(tk);
}

TK_Status BBaseOpcodeHandler::ReadAscii(BStreamFileToolkit& tk)
{
    const QVXCore::ValueOverride text(tk.ascii_mode, true);
    return Read(tk);
}

TK_Status BBaseOpcodeHandler::Execute(BStreamFileToolkit& tk)
{
    tk.last_keys.clear();
    if (!(tk.read_options & BStreamFileToolkit::report_missing_execute)) return TK_Ok;
    return tk.report("Execute function not implemented for opcode %s", OpcodeText(opcode_).text);
}

TK_Status BBaseOpcodeHandler::Interpret(BStreamFileToolkit& tk, std::int64_t, const char*)
{
    return tk.report("Interpret(string) function not implemented for opcode %s", OpcodeText(opcode_).text);
}

TK_Status BBaseOpcodeHandler::Interpret(BStreamFileToolkit& tk, std::int64_t, int)
{
    return tk.report("Interpret function not implemented for opcode %s", OpcodeText(opcode_).text);
}

void BBaseOpcodeHandler::Reset() { rewind(); }

void BBaseOpcodeHandler::rewind()
{
    stage_ = 0;
    std::ranges::fill(places_, 0);
    progress_ = 0;
    array_done_ = array_end_ = 0;
    text_.reset();
}

TK_Status BBaseOpcodeHandler::clone(BStreamFileToolkit& tk, std::unique_ptr<BBaseOpcodeHandler>& copy) const
{
    copy.reset();
    return tk.Error(nullptr);
}

std::string_view BBaseOpcodeHandler::shorten_name(std::string_view name)
{
    constexpr std::size_t max = 255, max_character_bytes = 4;
    std::size_t end = std::min(name.size(), max);
    while (end < name.size() && end > max - max_character_bytes && (name[end] & 0xC0) == 0x80)
        --end;
    return name.substr(0, end);
}

TK_Status BBaseOpcodeHandler::tag_object(BStreamFileToolkit& tk, int variant)
{
    if (!wants_tag && !(tk.write_options & BStreamFileToolkit::tag_every_object)) return TK_Ok;
    const AsciiOutdentGuard guard(tk);
    return tk.Tag(variant);
}

void BBaseOpcodeHandler::log(BStreamFileToolkit& tk, BStreamFileToolkit::LogOption option, const char* format, ...)
{
    if (!tk.logs(option)) return;
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    tk.log_text(text);
}

TK_Status BBaseOpcodeHandler::put_opcode(BStreamFileToolkit& tk)
{
    const TK_Status s = tk.put_bytes(&opcode_, 1);
    if (s == TK_Ok) tk.count_opcode(opcode_);
    return s;
}

// Copies long arrays directly to the output area, in as many calls as it takes. Short ones are written in one piece.
TK_Status BBaseOpcodeHandler::write_array(BStreamFileToolkit& tk, const void* data, std::size_t size)
{
    if (size < 65536) return tk.put_bytes(data, size);
    array_ = static_cast<char*>(const_cast<void*>(data));
    array_end_ = size;
    if (const TK_Status s = tk.put_some(array_, array_end_, array_done_); s != TK_Ok) return s;
    array_done_ = array_end_ = 0;
    return TK_Ok;
}
