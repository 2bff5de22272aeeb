// Publishes the current drawing without a dialog, when it is saved or closed, or on command.
#pragma once

extern "C" {

void autoPublish();
void autoPublishOnClose();
bool publishOnSave(); // returns whether to call autoPublish() after a save
}

namespace publish {

void watchSaves(); // call this when the module is loaded

}
