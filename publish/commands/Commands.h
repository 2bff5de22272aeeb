// The module's commands. The table in Commands.cpp lists their names.
#pragma once

namespace publish {

void registerCommands(); // until the module is unloaded

void cmdPublish();
void cmdPublishCli();
void cmdPlusPublish();
void cmdExportQvx();
void cmdExportQvxx();
void cmdExportPdf();
void cmdExportSettings();
void cmdExportCli();

}
