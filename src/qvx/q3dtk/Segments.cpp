#include "qvx/q3dtk/Segments.h"

#include "qvx/q3dtk/Archive.h"

using namespace q3dtk;

static const HandlerFamily segments([](HandlerTable& table) {
    table.add<TK_Open_Segment>();
    table.add<TK_Close_Segment>();
    table.add<TK_Reopen_Segment>();
    table.add<TK_Tag>();
    table.add<TK_Renumber>('0', 'K', 'k');
    table.add<TK_Geometry_Attributes>();
    table.add<TK_Close_Geometry_Attributes>();
});

template<class Ar> TK_Status TK_Open_Segment::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.string(Length::u8, "Length", "String", name, false));
    log(ar.toolkit(), BStreamFileToolkit::log_names, "(%s)", name.c_str());
    if (ar.reading) ++ar.toolkit().segment_depth;
    BSF_END;
}

void TK_Open_Segment::Reset()
{
    name.clear();
    OpcodeWithFields::Reset();
}

template<class Ar> TK_Status TK_Close_Segment::fields(Ar& ar)
{
    int& depth = ar.toolkit().segment_depth;
    if (ar.reading && depth-- == 0) {
        depth = 0;
        ar.fail("a segment is closed that was never opened"); // harmless, so it is only logged
    }
    return TK_Ok;
}

template<class Ar> TK_Status TK_Reopen_Segment::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.i32("Index", index));
    log(ar.toolkit(), BStreamFileToolkit::log_keys, "[%d]", index);
    if (ar.reading) ++ar.toolkit().segment_depth;
    BSF_END;
}

TK_Status TK_Tag::Execute(BStreamFileToolkit& tk)
{
    if (opcode() != 'q') return tk.Error("internal error in TK_Tag::Execute -- unrecognized opcode");
    // Each tag takes one key, because a writer has written a tag for each. A single object may have millions of them.
    std::int64_t key = -1;
    if (!tk.last_keys.empty()) {
        key = tk.last_keys.front();
        tk.last_keys.pop_front();
    }
    // After LocateEntity, next_tag_index may belong to another object, which must not lose its key from the dictionary.
    if (key != -1 || !tk.key_entry(tk.next_tag_index))
        if (const TK_Status s = tk.add_key_index(tk.next_tag_index, key); s != TK_Ok) return s;
    log(tk, BStreamFileToolkit::log_keys, "[%d]", tk.next_tag_index);
    ++tk.next_tag_index;
    return TK_Ok;
}

TK_Status TK_Tag::Interpret(BStreamFileToolkit& tk, std::int64_t, int)
{
    return tk.Error("TK_Tag::Interpret should never be possible");
}

template<class Ar> TK_Status TK_Renumber::fields(Ar& ar)
{
    BSF_FIELDS
    low_ = std::int32_t(key);
    BSF_STEP(ar.i32("Value", low_));
    if (ar.reading) key = low_;
    BSF_END;
}

TK_Status TK_Geometry_Attributes::Execute(BStreamFileToolkit& tk)
{
    if (tk.geometry_attributes_open) tk.Error("recursive geometry open"); // harmless, so it is only logged
    tk.geometry_attributes_open = true;
    return TK_Rescan;
}

TK_Status TK_Close_Geometry_Attributes::Execute(BStreamFileToolkit& tk)
{
    tk.geometry_attributes_open = false;
    return TK_Ok;
}
