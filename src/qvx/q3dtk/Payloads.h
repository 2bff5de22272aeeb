// Clipping, and data that the toolkit stores without interpreting it: user data, XML and links.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

class TK_Clip_Rectangle final : public q3dtk::OpcodeWithFields<TK_Clip_Rectangle> {
public:
    TK_Clip_Rectangle() : OpcodeWithFields('o') {}

    std::uint8_t options = 0;
    float rectangle[4] = {};

    void Reset() override;
    template<class Ar> TK_Status fields(Ar& ar);
};

class TK_Clip_Region final : public q3dtk::OpcodeWithFields<TK_Clip_Region> {
public:
    TK_Clip_Region() : OpcodeWithFields('O') {}

    std::uint8_t options = 0;
    std::int32_t count = 0;
    BArray<float> points; // x, y and z

    [[nodiscard]] bool set_points(std::int32_t n);
    void Reset() override;
    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk);
};

class TK_User_Data final : public q3dtk::OpcodeWithFields<TK_User_Data> {
public:
    TK_User_Data() : OpcodeWithFields('[') {}

    BArray<char> data;

    TK_Status Execute(BStreamFileToolkit&) override { return TK_Ok; }
    void Reset() override;
    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk) { return fits(tk, data, q3dtk::max_array_bytes); }

private:
    std::uint8_t end_ = 0;
};

class TK_XML final : public q3dtk::OpcodeWithFields<TK_XML> {
public:
    TK_XML() : OpcodeWithFields(0x18) {}

    BArray<char> data;

    TK_Status Execute(BStreamFileToolkit&) override { return TK_Ok; }
    void Reset() override;
    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk) { return since(tk, 705, data, q3dtk::max_array_bytes); }
};

class TK_URL final : public q3dtk::OpcodeWithFields<TK_URL> {
public:
    TK_URL() : OpcodeWithFields(0x15) {}

    BArray<char> string;

    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk) { return since(tk, 805, string, q3dtk::max_array_bytes); }
};

// Names another stream that belongs to this one. The toolkit lists the name but does not open the stream.
class TK_External_Reference final : public q3dtk::OpcodeWithFields<TK_External_Reference> {
public:
    TK_External_Reference() : OpcodeWithFields(0x12) {}

    BArray<char> string; // path, relative to the file of this stream

    TK_Status Execute(BStreamFileToolkit& tk) override;
    template<class Ar> TK_Status fields(Ar& ar);
    TK_Status before_write(BStreamFileToolkit& tk) { return since(tk, 805, string, q3dtk::max_array_bytes); }
};
