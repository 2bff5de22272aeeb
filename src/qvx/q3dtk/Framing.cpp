#include "qvx/q3dtk/Framing.h"

#include "qvx/q3dtk/Archive.h"

#include <cstdio>

using namespace q3dtk;

namespace {

constexpr std::string_view end_of_comment = "</TKE_Comment>";

const HandlerFamily framing([](HandlerTable& table) {
    table.add<TK_Comment>();
    table.add<TK_File_Info>();
    table.add<TK_Terminator>(end_opcode, pause_opcode);
    table.add<TK_Compression>('Z', 'z');
});

}

template class q3dtk::OpcodeWithFields<TK_Header>;
template class q3dtk::OpcodeWithFields<TK_Terminator>;

void TK_Comment::set_text(std::string_view text)
{
    if (text.ends_with('\n')) text.remove_suffix(1);
    comment_ = text;
    std::ranges::replace(comment_, '\n', ' ');
}

void TK_Comment::Reset()
{
    comment_.clear();
    OpcodeWithFields::Reset();
}

template<class Ar> TK_Status TK_Comment::fields(Ar& ar)
{
    BSF_FIELDS
    if (ar.writing) {
        BSF_STEP(ar.put(comment_));
        if (!ar.text) BSF_STEP(ar.put("\n"));
    } else {
        BSF_STEP(read_text(ar.toolkit()));
        if (ar.text) {
            comment_.resize(comment_.rfind(end_of_comment));
            for (int tab = 0; tab < ar.toolkit().tab_level && comment_.ends_with('\t'); ++tab)
                comment_.pop_back();
            set_text(std::string(comment_));
        }
    }
    log(ar.toolkit(), BStreamFileToolkit::log_always, "%.64s", comment_.c_str());
    BSF_END;
}

// Reads up to the end of the line. In the text form, a comment can have several lines, and the end tag is in the last
// one.
TK_Status TK_Comment::read_text(BStreamFileToolkit& tk)
{
    const auto has_end = [this] {
        const std::string_view line = text();
        return line.substr(0, line.find_last_not_of('\r') + 1).ends_with(end_of_comment);
    };
    for (char c;; comment_ += c) {
        if (const TK_Status s = tk.get_bytes(&c, 1); s != TK_Ok) return s;
        if (c == '\n' && (!tk.ascii_mode || has_end())) return TK_Ok;
    }
}

TK_Status TK_Comment::Execute(BStreamFileToolkit& tk)
{
    constexpr std::string_view start = "; BSF V";
    constexpr int max = 99999;
    if (tk.header_seen) return TK_Ok;
    tk.header_seen = true;
    if (!text().starts_with(start)) return tk.Error("file does not appear to be BSF format");

    int version = 0;
    for (std::size_t i = start.size();; ++i) {
        const char c = i < comment_.size() ? comment_[i] : '\0';
        if (c == ' ') break;
        if (c == '.') continue;
        if (c < '0' || c > '9' || version > max) return tk.Error("error reading version number");
        version = 10 * version + (c - '0');
    }
    tk.stream_version = version;
    const bool known = version <= newest_version || tk.read_options & BStreamFileToolkit::accept_newer;
    return known ? TK_Ok : TK_Too_New;
}

template<class Ar> TK_Status TK_File_Info::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.flags32("Flags", flags));
    if (ar.reading && ar.version() < 105) flags ^= BStreamFileToolkit::has_dictionary; // it was inverted
    log(ar.toolkit(), BStreamFileToolkit::log_always, "%08X", flags);
    BSF_END;
}

TK_Status TK_File_Info::Execute(BStreamFileToolkit& tk)
{
    tk.write_options = flags;
    return TK_Ok;
}

TK_Status TK_File_Info::Interpret(BStreamFileToolkit& tk, std::int64_t, int)
{
    flags = tk.write_options;
    return TK_Ok;
}

template<class Ar> TK_Status TK_Header::fields(Ar& ar)
{
    BSF_FIELDS
    if (ar.reading) return ar.fail(nullptr);
    if (ar.text) BSF_STEP(ar.put("<BSX>\r\n"));
    {
        char version[64];
        const int target = ar.toolkit().target_version;
        std::snprintf(version, sizeof version, "; BSF V%d.%02d ", target / 100, target % 100);
        part_ = std::make_unique<TK_Comment>(version);
    }
    BSF_STEP(ar.nested(*part_));
    part_ = std::make_unique<TK_File_Info>();
    part_->Interpret(ar.toolkit(), -1, 0);
    BSF_STEP(ar.nested(*part_));
    part_.reset();
    ar.toolkit().header_seen = true;
    BSF_END_AT(-1);
}

void TK_Header::Reset()
{
    part_.reset();
    OpcodeWithFields::Reset();
}

template<class Ar> TK_Status TK_Terminator::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.rest_of_line());
    log(ar.toolkit(), BStreamFileToolkit::log_always, "\n");
    BSF_END;
}

TK_Status TK_Terminator::after_write(BStreamFileToolkit& tk)
{
    constexpr std::string_view end_of_document = "</BSX>\r\n";
    if (opcode() == pause_opcode) tk.record_pause(tk.total());
    if (opcode() == pause_opcode || !tk.ascii_mode || !ends_document_) return TK_Ok;
    return tk.put_bytes(end_of_document.data(), end_of_document.size());
}

TK_Status TK_Terminator::Read(BStreamFileToolkit& tk)
{
    const TK_Status s = OpcodeWithFields::Read(tk);
    return s != TK_Ok ? s : opcode() == pause_opcode ? TK_Paused : TK_Finished;
}

template<class Ar> TK_Status TK_Compression::fields(Ar& ar)
{
    BSF_FIELDS
    if (ar.writing && !ar.text)
        BSF_STEP(opcode() == 'Z' ? ar.toolkit().start_compression() : ar.toolkit().stop_compression());
    BSF_END;
}

TK_Status TK_Compression::Execute(BStreamFileToolkit& tk)
{
    if (tk.ascii_mode) return TK_Ok;
    if (opcode() == 'Z')
        if (const TK_Status s = tk.start_decompression(); s != TK_Ok) return s;
    return TK_Rescan;
}
