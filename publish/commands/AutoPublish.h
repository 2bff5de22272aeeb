// Publishes the current drawing without a dialog, when it is saved or closed, or on command.
#pragma once

extern "C" {

void autoPublish();
void autoPublishOnClose();

// Returns whether drawings are published when they are saved. If so, the next call of autoPublish() counts as
// automatic: it does not ask where to publish.
bool publishOnSave();
}

namespace publish {

void watchSaves(); // call this when the module is loaded

}
