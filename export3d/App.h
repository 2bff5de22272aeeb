// The 3D export: its options, and how it is started.
#pragma once

#include "export3d/Selection.h"
#include "host/api/Editor.h"
#include "host/api/PlotEngine.h"

class CWnd;
class Zq3dQvxPublisher;
class ZqPublishJobPlotter;
struct ZqPublishSheetInfo;

// Lives as long as the module: publish::the<CZq3dPublishApp>().
class CZq3dPublishApp {
public:
    CZq3dPublishApp(); // with the options that the user kept

    void initialize(); // classes and commands, until the module is unloaded

    Zq3dQvxConfig& get3dQvxPublishOptions() { return config_; }
    bool Set3dQvxPublishOptions(const Zq3dQvxConfig& config); // only the list and whether all objects go

    // The publisher of the running job; not owned.
    Zq3dQvxPublisher* CurrentPublisher() const { return publisher_; }
    void SetCurrentPublisher(Zq3dQvxPublisher* publisher) { publisher_ = publisher; }
    ZqPublishJobPlotter* CurrentJobPlotter() const { return plotter_; } // null when a model is exported by itself
    void SetCurrentJobPlotter(ZqPublishJobPlotter* plotter) { plotter_ = plotter; }

    // The form for those who name none: 0 QVX6, 1 QVXx.
    static int GetDefaultQvxFormat();
    static void SetDefaultQvxFormat(int format);

    static void cmd3dQvxOut();          // both commands run this
    bool cmd3dQvxOutCli(ZqString file); // asks for everything but the file
    bool exportTo(const ZqString& file);
    bool Publish3dQvx(); // a job of one sheet, to the destination of the list

    // One sheet of a job. It goes to the file that its entry names as the temporary one, or alone to the destination.
    // False: there is no new file.
    bool Plot3dQvx(const ZqPublishSheetInfo& sheet, bool isAlone, ZqPlPlotProgressDialog* progress = nullptr);

private:
    bool cmd3dQvxOutImp(const ZqString& file, ZqPlPlotProgressDialog* progress);

    Zq3dQvxConfig config_;
    Zq3dQvxPublisher* publisher_ = nullptr;
    ZqPublishJobPlotter* plotter_ = nullptr;
};

// Another module's way to ask for the options.
class Zq3dQvxOptionsHandler {
public:
    virtual ~Zq3dQvxOptionsHandler() = default;
    // False: the user gave up. What was picked comes as entities with their paths.
    virtual bool ask(ZqPlDSDData& list, ZqArray<ZqPicked>& picked, bool& allObjects) = 0;
};

// Other modules find these by their plain names.
extern "C" {

void ZqRegister3dQvxOptsDlgHdlr(Zq3dQvxOptionsHandler* handler); // null: none
bool ZqPl3DQvxOptionsDialog(CWnd* parent);                       // false: the user gave up, and nothing was changed
void ZqPlSet3DQvxDefault(int format);

// Exports to the file; with the prompt it asks what and how. Reset only forgets an earlier pick.
void export3dQVX(bool reset, ZqText file, bool prompt);
}
