// The part of the EXPORT commands that other modules can use.
#pragma once

// Lets the user pick the part of model space to export, and keeps it with the layout. False: nothing was picked.
bool PromptWindowSelection(bool askFirst);
