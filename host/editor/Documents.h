// The open drawings.
#pragma once

#include "host/api/Document.h"
#include "host/runtime/ReactorList.h"

namespace host {

class OpenDrawing : public ZqApDocument {
public:
    OpenDrawing(std::unique_ptr<ZqDbDatabase> database, ZqText name);

    bool isNamedDrawing() const override { return !database_->fileName.empty(); }
    ZqDbDatabase* database() const override { return database_.get(); }
    ZqStatus refresh() override;
    ZqStatus refreshSelection() override;
    void pushDbmod() override { pushedDbmod_.push_back(database_->dbmod); }
    void popDbmod() override;

    int locks = 0;

private:
    std::unique_ptr<ZqDbDatabase> database_;
    ZqArray<int> pushedDbmod_;
};

class Documents : public ZqApDocManager {
public:
    ZqApDocument* currentDocument() const override { return current_; }
    ZqStatus setCurrentDocument(ZqApDocument* document) override;
    ZqApDocument* activeDocument() const override { return active_; }
    ZqStatus activateDocument(ZqApDocument* document) override;
    ZqApDocument* document(const ZqDbDatabase* database) const override;
    ZqApDocument* document(ZqText path) const override;

    bool isApplicationContext() const override { return inApplicationContext; }
    void executeInApplicationContext(void (*function)(void*), void* data) override;
    ZqStatus appContextOpenDocument(ZqText path) override;
    ZqStatus appContextCloseDocument(ZqApDocument* document) override;

    void pushModuleResources(ZqModule module) override;
    void pushHostResources() override;
    void popResources() override;

    void sendToCommandLine(ZqApDocument* document, ZqText text) override;

    void addPlotReactor(ZqApPlotReactor* reactor) override;
    void removePlotReactor(ZqApPlotReactor* reactor) override;

    OpenDrawing* find(const ZqApDocument* document) const; // null if it is not open

    // Called before each command. Reads files again that others have saved. Problems are only reported: a command that
    // does not use the drawing can still run.
    void refreshAll() const;

    bool inApplicationContext = true;
    ReactorList plotReactors;

private:
    std::vector<std::unique_ptr<OpenDrawing>> open_;
    ZqApDocument* current_ = nullptr;
    ZqApDocument* active_ = nullptr;
    ZqArray<ZqModule> resources_; // the text libraries that popResources restores
    int newDrawings_ = 0;
};
Documents& documents();

}
