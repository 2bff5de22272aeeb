// Writes and reads the opcodes inside another opcode: a list that ends with a termination.
#pragma once

#include "qvx/q3dtk/Dispatch.h"

#include <memory>
#include <vector>

namespace q3dtk {

using NestedOpcodes = std::vector<std::unique_ptr<BBaseOpcodeHandler>>;

constexpr const char* too_many_nested = "an opcode contains too many others";

class OpcodeList {
public:
    template<class Ar> TK_Status fields(Ar& ar, NestedOpcodes& items);

private:
    NextOpcode next_;
    std::uint8_t opcode_ = 0;
    BBaseOpcodeHandler* current_ = nullptr;
    std::unique_ptr<BBaseOpcodeHandler> end_;
};

}
