// How handlers get into the table of every toolkit. The file that defines a family has one static object:
//
//     const HandlerFamily lines([](HandlerTable& table) {
//         table.add<TK_Line>();
//         table.add<TK_Polypoint>('L', 'G');
//     });
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

#include <cassert>

namespace q3dtk {

class HandlerTable {
public:
    explicit HandlerTable(std::unique_ptr<BBaseOpcodeHandler> (&handlers)[256]) : handlers_(handlers) {}

    // A handler for each of the opcodes that its class serves, or the one of a class that knows its opcode.
    template<class Handler, class... Opcode> void add(Opcode... opcode)
    {
        if constexpr (sizeof...(opcode) == 0) put(std::make_unique<Handler>());
        (put(std::make_unique<Handler>(static_cast<unsigned char>(opcode))), ...);
    }

private:
    void put(std::unique_ptr<BBaseOpcodeHandler> handler)
    {
        const unsigned char opcode = handler->opcode();
        assert(!handlers_[opcode]); // each opcode has one
        handlers_[opcode] = std::move(handler);
    }

    std::unique_ptr<BBaseOpcodeHandler> (&handlers_)[256];
};

class HandlerFamily {
public:
    using Add = void (*)(HandlerTable&);
    explicit HandlerFamily(Add add) : add_(add), next_(first_) { first_ = this; }

    static void add_all(HandlerTable& table);

private:
    Add add_;
    const HandlerFamily* next_;
    static const HandlerFamily* first_;
};

}
