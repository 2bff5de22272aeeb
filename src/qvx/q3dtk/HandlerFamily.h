// Registers opcode handlers. Every toolkit creates its own handler for each registered opcode. A .cpp file that defines
// a family of handlers registers them with one static object:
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

    // Adds one handler per opcode. Without opcodes, adds a single handler that knows its own.
    template<class Handler, class... Opcode> void add(Opcode... opcode)
    {
        if constexpr (sizeof...(opcode) == 0) put(std::make_unique<Handler>());
        (put(std::make_unique<Handler>(static_cast<unsigned char>(opcode))), ...);
    }

private:
    void put(std::unique_ptr<BBaseOpcodeHandler> handler)
    {
        const unsigned char opcode = handler->opcode();
        assert(!handlers_[opcode]); // an opcode has only one handler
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
