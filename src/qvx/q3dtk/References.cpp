#include "qvx/q3dtk/References.h"

#include "qvx/q3dtk/Archive.h"

using namespace q3dtk;

static const HandlerFamily references([](HandlerTable& table) {
    table.add<TK_Referenced_Segment>('<', '{');
    table.add<TK_Reference>();
    table.add<TK_Instance>();
    table.add<TK_Delete_Object>();
    table.add<TK_Bounding>('B', 'b');
    table.add<TK_Streaming>();
});

template class q3dtk::OpcodeWithFields<TK_Streaming>;

void TK_Referenced_Segment::Reset()
{
    segment.clear();
    condition.clear();
    OpcodeWithFields::Reset();
}

TK_Status TK_Referenced_Segment::before_write(BStreamFileToolkit& tk)
{
    has_condition_ = !condition.empty() && since(tk, 1150) == TK_Ok;
    // A length of 0 would announce a condition.
    if (segment.empty() && !has_condition_) return tk.Error("a referenced segment needs a name");
    const TK_Status s = fits(tk, segment);
    return s == TK_Ok ? fits(tk, condition) : s;
}

// If there is a condition, a length of 0 announces it, and the true length of the name comes next. The text form has a
// separate field for this mark.
template<class Ar> TK_Status TK_Referenced_Segment::fields(Ar& ar)
{
    BSF_FIELDS
    mark_ = 0;
    has_length_ = true;
    if (ar.writing) length_ = std::int32_t(segment.size());
    if (ar.reading) has_condition_ = !ar.text;
    BSF_STEP(ar.peek_tag("Has_Condition_Length_Flag", has_condition_));
    if (!has_condition_) BSF_STEP(ar.peek_tag("Length", has_length_));
    if (!has_length_) return ar.fail("TK_Referenced_Segment::expected Has_Condition_Length_Flag: or Length");
    if (has_condition_) BSF_STEP(ar.u8("Has_Condition_Length_Flag", mark_));
    if (mark_ != 0 && !ar.text) {
        has_condition_ = false;
        length_ = mark_;
    } else {
        BSF_STEP(ar.u8("Length", length_));
    }
    BSF_STEP(ar.chars("String", segment, length_));
    log(ar.toolkit(), BStreamFileToolkit::log_names, "<%s>", segment.c_str());
    if (has_condition_) {
        BSF_STEP(ar.string(Length::u8, "Condition_Length", "Condition", condition));
        log(ar.toolkit(), BStreamFileToolkit::log_names, "<%s>", condition.c_str());
    } else if (ar.reading) {
        condition.clear();
    }
    BSF_END;
}

void TK_Reference::Reset()
{
    index = 0;
    condition.clear();
    OpcodeWithFields::Reset();
}

TK_Status TK_Reference::before_write(BStreamFileToolkit& tk) { return since(tk, 1520, condition); }

template<class Ar> TK_Status TK_Reference::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.i32("Index", index));
    log(ar.toolkit(), BStreamFileToolkit::log_keys, "[%d]", index);
    BSF_STEP(ar.string(Length::u8, "Condition_Length", "Condition", condition, false));
    if (!condition.empty()) log(ar.toolkit(), BStreamFileToolkit::log_names, "<%s>", condition.c_str());
    BSF_END;
}

void TK_Instance::Reset()
{
    from_index = from_variant = to_variant = 0;
    std::ranges::fill(matrix, 0.0f);
    OpcodeWithFields::Reset();
}

TK_Status TK_Instance::before_write(BStreamFileToolkit& tk)
{
    return to_variant < -1 || to_variant >= tk.max_variants ? tk.Error("a variant is out of range") : TK_Ok;
}

TK_Status TK_Instance::after_write(BStreamFileToolkit& tk)
{
    const AsciiOutdentGuard guard(tk);
    return tk.Tag(to_variant);
}

template<class Ar> TK_Status TK_Instance::fields(Ar& ar)
{
    static constexpr const char* rows[] = {"Matrix_0", "Matrix_4", "Matrix_8", "Matrix_12"};
    BSF_FIELDS
    BSF_STEP(ar.i32("From_Index", from_index));
    BSF_STEP(ar.i32("From_Variant", from_variant));
    BSF_STEP(ar.i32("To_Index", to_index));
    BSF_STEP(ar.i32("To_Variant", to_variant));
    BSF_STEP(ar.u8("Options", options));
    for (ar.progress() = 0; ar.progress() < 4; ++ar.progress()) {
        BSF_STEP(ar.floats(rows[ar.progress()], {matrix + 4 * ar.progress(), 3}, 3));
        if (ar.reading) matrix[4 * ar.progress() + 3] = ar.progress() == 3;
    }
    log(ar.toolkit(), BStreamFileToolkit::log_keys, "[%d:%d - %d:%d]", from_index, from_variant, to_index, to_variant);
    BSF_END;
}

template<class Ar> TK_Status TK_Delete_Object::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.i32("Index", index));
    log(ar.toolkit(), BStreamFileToolkit::log_keys, "[%d]", index);
    BSF_END;
}

void TK_Bounding::set_box(const float (&minimum)[3], const float (&maximum)[3])
{
    type = 0;
    std::ranges::copy(minimum, values);
    std::ranges::copy(maximum, values + 3);
}

void TK_Bounding::set_sphere(const float (&center)[3], float radius)
{
    type = sphere;
    std::ranges::copy(center, values);
    values[3] = radius;
}

template<class Ar> TK_Status TK_Bounding::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.u8("Type", type));
    BSF_STEP(ar.floats("Values", values, type == sphere ? 4 : 6));
    if (opcode() == 'B' && type == sphere)
        ar.toolkit().set_world_bounding_by_sphere({values[0], values[1], values[2]}, values[3]);
    else if (opcode() == 'B')
        ar.toolkit().set_world_bounding(values);
    BSF_END;
}
