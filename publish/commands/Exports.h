// The part of the EXPORT commands that other modules can use.
#pragma once

// Lets the user pick the part of model space to export, and stores it in the drawing. Returns false if the user picks
// nothing. With `askFirst`, the user can decline before that.
bool PromptWindowSelection(bool askFirst);
