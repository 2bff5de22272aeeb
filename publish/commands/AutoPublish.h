// Publishes the current drawing without a dialog, when it is saved or closed, or on command.
#pragma once

extern "C" {

void autoPublish();
void autoPublishOnClose();
bool publishOnSave(); // whether a save is to be followed by publishing
}

namespace publish {

void watchSaves(); // while the module loads

}
