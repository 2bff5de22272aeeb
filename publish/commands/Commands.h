// The module's commands. Each is defined in the file of what it does, and has its row in Commands.cpp.
#pragma once

namespace publish {

void registerCommands(); // they go when the module does

void cmdPublish();
void cmdPublishCli();
void cmdPlusPublish();
void cmdExportQvx();
void cmdExportQvxx();
void cmdExportPdf();
void cmdExportSettings();
void cmdExportCli();

}
