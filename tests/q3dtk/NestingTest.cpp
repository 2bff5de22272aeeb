#include "TestToolkit.h"

#include <vector>

#include <gtest/gtest.h>

#include "qvx/q3dtk/Archive.h"

using namespace q3dtk;

namespace {

// An opcode that may contain another one, and so on.
struct Holder final : OpcodeWithFields<Holder> {
    Holder() : OpcodeWithFields(0x03) {}
    BBaseOpcodeHandler* held = nullptr;
    template<class Ar> TK_Status fields(Ar& ar)
    {
        BSF_FIELDS
        if (held) BSF_STEP(ar.nested(*held));
        ar.needs(held ? 0 : 1201);
        BSF_END;
    }
};

TEST(Nesting, failsIfTooDeepOrCircular)
{
    std::vector<Holder> holders(65);
    for (std::size_t i = 1; i < holders.size(); ++i)
        holders[i].held = &holders[i - 1];
    EXPECT_EQ(write(holders[63], {}, 1), std::string(64, '\3'));
    EXPECT_EQ(holders[63].version(), 1201);
    EXPECT_EQ(write(holders[64], {}), "failed: handlers nested too deep");
    holders[0].held = &holders[1];
    EXPECT_EQ(write(holders[1], {}), "failed: an opcode cannot contain itself");
}

}
