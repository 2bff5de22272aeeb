// The handlers of no opcode: the one that finds the next opcode, and the one that stands where there is none.
#pragma once

#include "BaseOpcodeHandler.h"

class TK_Default final : public BBaseOpcodeHandler {
public:
    TK_Default() : BBaseOpcodeHandler(0xFE) {}

    // Makes the handler of the next opcode the toolkit's current one and lets it read. After TK_Pending, call that one.
    TK_Status Read(BStreamFileToolkit& tk) override;
    TK_Status Write(BStreamFileToolkit& tk) override { return tk.Error(nullptr); }
    void Reset() override
    {
        element_.clear();
        BBaseOpcodeHandler::Reset();
    }

private:
    TK_Status read_element(BStreamFileToolkit& tk);
    TK_Status start(BStreamFileToolkit& tk, unsigned char opcode);

    std::string element_; // the start tag being read
};

class TK_Unavailable final : public BBaseOpcodeHandler {
public:
    using BBaseOpcodeHandler::BBaseOpcodeHandler;

    TK_Status Read(BStreamFileToolkit& tk) override;
    TK_Status Write(BStreamFileToolkit& tk) override { return tk.Error(nullptr); }
};
