// An opcode that exists only in the tests, with one field of every kind.
#include "../Examples.h"

#include <gtest/gtest.h>

#include "qvx/q3dtk/Archive.h"

using namespace q3dtk;

namespace {

struct Part final : OpcodeWithFields<Part> {
    Part() : OpcodeWithFields(0) {}
    static constexpr bool has_opcode = false;
    std::int32_t value = 0;

    template<class Ar> TK_Status fields(Ar& ar)
    {
        BSF_FIELDS
        BSF_STEP(ar.i32("Part", value));
        BSF_END;
    }
};

struct EveryField final : OpcodeWithFields<EveryField> {
    EveryField() : OpcodeWithFields(0x02) {}

    std::int32_t whole = 0, small = 0, elements = 0, chosen = 0, number = 0;
    float single = 0, row[3] = {}, color[3] = {};
    std::uint8_t byte = 0, projection = 0, degrees[2] = {};
    std::uint16_t word = 0;
    std::uint32_t mask = 0, value = 0;
    BArray<float> floats;
    BArray<std::int32_t> integers;
    BArray<char> data, wide, wider, names[6];
    BArray<char16_t> unicode;
    std::vector<Part> parts;
    bool has_extra = false;

    template<class Ar> TK_Status fields(Ar& ar)
    {
        const std::uint32_t known_mask = ar.needed(mask, {{1555, 0x1000}, {1401, 0x200}});
        auto& m = ar.field(known_mask, mask);

        BSF_FIELDS
        BSF_STEP(ar.i32("Whole", whole));
        BSF_STEP(ar.i8("Small", small));
        BSF_STEP(ar.u8("Byte", byte));
        BSF_STEP(ar.u16("Word", word));
        BSF_STEP(ar.f32("Single", single));
        BSF_STEP(ar.flags8("Mask", m));
        if (m & 0x80) BSF_STEP(ar.flags16("Mask", m, 8));
        BSF_STEP(ar.signed_flags8("Projection", projection));
        BSF_STEP(ar.bits8("Value", value));
        if (mask & 0x80) BSF_STEP(ar.bits16("Value", value, 8));
        BSF_STEP(ar.count("Elements", elements, "too many elements", 300));
        BSF_STEP(ar.index("Chosen", chosen, elements, "no such element"));
        BSF_STEP(ar.floats("Row", row, 3));
        BSF_STEP(ar.colors("Color", color, 3));
        BSF_STEP(ar.u8s("Degrees", degrees, 2));
        BSF_STEP(ar.floats("Floats", floats, {2, byte}, "bad floats"));
        BSF_STEP(ar.i32s("Integers", integers, byte, "bad integers"));
        BSF_STEP(ar.hex_bytes("Data", data, word, "bad data"));
        BSF_STEP(ar.chars16(wide, 2));
        BSF_STEP(ar.chars16(unicode, 2));
        BSF_STEP(ar.chars32(wider, 1));
        BSF_STEP(ar.string(Length::u8, "Length", "Name", names[0]));
        BSF_STEP(ar.string(Length::u16, "Length", "Name", names[1], false));
        BSF_STEP(ar.string(Length::i32, "Length", "Name", names[2]));
        BSF_STEP(ar.string(Length::u8_u16_i32, "Length", "Name", names[3]));
        BSF_STEP(ar.string(Length::u16_i32, "Length", "Name", names[4]));
        BSF_STEP(ar.string(Length::u8_i32, "Length", "Name", names[5]));
        BSF_STEP(ar.group("Parts"));
        if (ar.reading) parts.resize(2);
        for (ar.progress() = 0; ar.progress() < std::ssize(parts); ++ar.progress())
            BSF_STEP(ar.nested(parts[std::size_t(ar.progress())]));
        BSF_STEP(ar.end_group("Parts"));
        has_extra = mask & 1;
        BSF_STEP(ar.peek_tag("Extra", has_extra));
        if (has_extra) BSF_STEP(ar.i32("Extra", number));
        if (ar.since(1101)) BSF_STEP(ar.i32("Last Number", number));
        BSF_END;
    }
};

const HandlerFamily family([](HandlerTable& table) { table.add<EveryField>(); });

void fill(EveryField& h)
{
    h.whole = -70000;
    h.small = -3;
    h.byte = 2;
    h.word = 3;
    h.single = 2.5f;
    h.mask = 0x1281;
    h.value = 0x4305;
    h.projection = 0x81;
    h.elements = 300;
    h.chosen = 299;
    h.row[1] = 0.5f;
    h.row[2] = -1;
    h.color[0] = 1;
    h.color[1] = 0.5f;
    h.degrees[0] = 3;
    h.degrees[1] = 200;
    h.number = 7;
    h.parts.resize(2);
    h.parts[1].value = 9;
    const float floats[] = {1, 2, 3, 1e10f};
    const std::int32_t integers[] = {1, -2};
    ASSERT_TRUE(h.floats.append(floats, 4) && h.integers.append(integers, 2) && h.data.assign("\x01\xAB\xFF"));
    ASSERT_TRUE(h.wide.assign({"A\0\xFF\xFF", 4}) && h.unicode.assign(u"A\xFFFF") && h.wider.assign({"A\0\1\0", 4}));
    ASSERT_TRUE(h.names[0].assign("a\"b") && h.names[2].assign("c") && h.names[3].assign(std::string(254, 'd')));
    ASSERT_TRUE(h.names[4].assign("e") && h.names[5].assign(std::string(255, 'f')));
}

const std::string d(254, 'd'), f(255, 'f');

const std::string as_bytes = "02 i-70000 FD 02 s3 2.5 81 12 00 81 05 43 00 i300 s299 0.0 0.5 -1.0 FF 7F 00 03 C8 "
                             "1.0 2.0 3.0 1.0e10 i1 i-2 01 AB FF 41 00 FF FF 41 00 FF FF 41 00 01 00 "
                             "03 'a\"b' s0 i1 'c' FE s254 '" +
    d + "' s1 'e' FF i255 '" + f + "' i0 i9 i7 i7";

const std::string as_text = R"(<TKE_-- 0x02 -->
<Whole> "-70000" </Whole>
<Small> "-3" </Small>
<Byte> "2" </Byte>
<Word> "3" </Word>
<Single> "2.500000" </Single>
<Mask> "0x00000081" </Mask>
<Mask> "0x00000012" </Mask>
<Projection> "0xFFFFFF81" </Projection>
<Value> "5" </Value>
<Value> "67" </Value>
<Elements> "300" </Elements>
<Chosen> "299" </Chosen>
<Row> "0 0.5 -1" </Row>
<Color> "1 0.5 0" </Color>
<Degrees> "3 200" </Degrees>
<Floats> "1 2 3 1e+10" </Floats>
<Integers> "1 -2" </Integers>
<Data> "01 AB FF" </Data>
<String> "65 -1" </String>
<String> "65 65535" </String>
<String> "65601" </String>
<Length> "3" </Length>
<Name> "a"b" </Name>
<Length> "0" </Length>
<Length> "1" </Length>
<Name> "c" </Name>
<Length> "254" </Length>
<Real_Length> "254" </Real_Length>
<Name> ")" +
    d + R"(" </Name>
<Length> "1" </Length>
<Name> "e" </Name>
<Length> "255" </Length>
<Length> "255" </Length>
<Name> ")" +
    f + R"(" </Name>
<Parts>
<Part> "0" </Part>
<Part> "9" </Part>
</Parts>
<Extra> "7" </Extra>
<Last Number> "7" </Last Number>
</TKE_-- 0x02 -->
)";

const Examples fields({{"every kind of field", as_bytes.c_str(), filled<EveryField>(fill), as_text.c_str()}});

}
