// Handlers that belong to no particular opcode: TK_Default reads the next opcode and calls its handler, TK_Unavailable
// stands in for opcodes without a handler and reports an error.
#pragma once

#include "qvx/q3dtk/BaseOpcodeHandler.h"

namespace q3dtk {

// Finds the next opcode, in the text form by the start tag of its element.
class NextOpcode {
public:
    TK_Status find(BStreamFileToolkit& tk, unsigned char& opcode); // TK_Finished at the end of the document
    void restart() { element_.clear(); }

private:
    std::string element_; // the start tag being read
};

}

class TK_Default final : public BBaseOpcodeHandler {
public:
    TK_Default() : BBaseOpcodeHandler(0xFE) {}

    // Reads the next opcode, makes its handler the toolkit's current_handler, and calls its Read. After TK_Pending,
    // call the Read of current_handler again.
    TK_Status Read(BStreamFileToolkit& tk) override;
    TK_Status Write(BStreamFileToolkit& tk) override { return tk.Error(nullptr); }
    void Reset() override
    {
        next_.restart();
        BBaseOpcodeHandler::Reset();
    }

private:
    q3dtk::NextOpcode next_;
};

class TK_Unavailable final : public BBaseOpcodeHandler {
public:
    using BBaseOpcodeHandler::BBaseOpcodeHandler;

    TK_Status Read(BStreamFileToolkit& tk) override;
    TK_Status Write(BStreamFileToolkit& tk) override { return tk.Error(nullptr); }
};
