#include "qvx/q3dtk/Payloads.h"

#include "qvx/q3dtk/Archive.h"

using namespace q3dtk;

namespace {

constexpr const char* bad_count = "bad Clip Region count";
constexpr std::string_view separators = "/\\";

// Resolves a reference relative to the file that contains it.
std::string resolve(std::string_view reference, std::string_view file)
{
    const std::size_t end = file.find_last_of(separators);
    if (reference.find(':') != reference.npos || reference.starts_with('/') || end == file.npos)
        return std::string(reference);

    std::string_view folder = file.substr(0, end + 1);
    const auto starts_with_step = [&](std::string_view dots) {
        return reference.starts_with(dots) && reference.find_first_of(separators) == dots.size();
    };
    for (;;) { // ends, because each turn shortens the reference or the folder
        if (starts_with_step(".")) {
            reference.remove_prefix(2);
        } else if (starts_with_step("..") && !folder.empty()) {
            const std::size_t parent = folder.find_last_of(separators, folder.size() - 2);
            // "/" is its own parent.
            const std::string_view above = folder.substr(0, parent == folder.npos ? 0 : parent + 1);
            const std::string_view name = folder.substr(above.size(), folder.size() - 1 - above.size());
            if (name == "..") break; // a further ".." cannot be resolved
            if (name != ".") reference.remove_prefix(3);
            folder = above;
        } else {
            break;
        }
    }
    return std::string(folder) += reference;
}

const HandlerFamily payloads([](HandlerTable& table) {
    table.add<TK_Clip_Rectangle>();
    table.add<TK_Clip_Region>();
    table.add<TK_User_Data>();
    table.add<TK_XML>();
    table.add<TK_URL>();
    table.add<TK_External_Reference>();
});

}

void TK_Clip_Rectangle::Reset()
{
    options = 0;
    OpcodeWithFields::Reset();
}

template<class Ar> TK_Status TK_Clip_Rectangle::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.signed_flags8("Options", options));
    BSF_STEP(ar.floats("Rect", rectangle, 4));
    BSF_END;
}

bool TK_Clip_Region::set_points(std::int32_t n)
{
    count = n;
    return points.resize(3 * std::size_t(n));
}

void TK_Clip_Region::Reset()
{
    options = 0;
    count = 0;
    points.clear();
    OpcodeWithFields::Reset();
}

TK_Status TK_Clip_Region::before_write(BStreamFileToolkit& tk)
{
    const bool good = count <= max_count && Count{3, count} == std::int64_t(points.size());
    return good ? TK_Ok : tk.Error(bad_count);
}

template<class Ar> TK_Status TK_Clip_Region::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.signed_flags8("Options", options));
    BSF_STEP(ar.count("Count", count, bad_count));
    BSF_STEP(ar.floats("Points", points, {3, count}));
    BSF_END;
}

void TK_User_Data::Reset()
{
    data.clear();
    OpcodeWithFields::Reset();
}

template<class Ar> TK_Status TK_User_Data::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.string(Length::i32, "Size", "Data", data));
    end_ = ']';
    BSF_STEP(ar.u8("Stop_User_Data", end_));
    if (end_ != ']') return ar.fail(nullptr);
    BSF_END;
}

void TK_XML::Reset()
{
    data.clear();
    OpcodeWithFields::Reset();
}

template<class Ar> TK_Status TK_XML::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.string(Length::i32, "Size", "Data", data));
    BSF_END;
}

template<class Ar> TK_Status TK_URL::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.string(Length::u8_u16_i32, "Length", "String", string));
    BSF_END;
}

template<class Ar> TK_Status TK_External_Reference::fields(Ar& ar)
{
    BSF_FIELDS
    BSF_STEP(ar.string(Length::u8_u16_i32, "Length", "String", string));
    BSF_END;
}

TK_Status TK_External_Reference::Execute(BStreamFileToolkit& tk)
{
    try {
        tk.add_external_reference(resolve(string.view(), tk.file_name()), -1);
        return TK_Ok;
    } catch (const std::bad_alloc&) {
        return tk.Error(no_memory);
    }
}
