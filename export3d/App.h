// Entry points of the 3D export, and the options that it keeps while the module is loaded.
#pragma once

#include "export3d/Selection.h"
#include "host/api/Editor.h"
#include "host/api/PlotEngine.h"

class CWnd;
class Zq3dQvxPublisher;
class ZqPublishJobPlotter;
struct ZqPublishSheetInfo;

// There is one instance for the lifetime of the module. An object that another module creates cannot export anything.
class CZq3dPublishApp {
public:
    static CZq3dPublishApp& instance();

    CZq3dPublishApp(); // reads the saved "include materials" setting

    void initialize(); // registers the run-time classes until the module is unloaded

    Zq3dQvxConfig& get3dQvxPublishOptions() { return config_; }
    bool Set3dQvxPublishOptions(const Zq3dQvxConfig& config); // copies only dsdData and allObjects

    // The publisher of the running job; not owned.
    Zq3dQvxPublisher* CurrentPublisher() const { return publisher_; }
    void SetCurrentPublisher(Zq3dQvxPublisher* publisher) { publisher_ = publisher; }
    ZqPublishJobPlotter* CurrentJobPlotter() const { return plotter_; } // null when a model is exported by itself
    void SetCurrentJobPlotter(ZqPublishJobPlotter* plotter) { plotter_ = plotter; }

    // The format that the export dialog suggests: 0 QVX6, 1 QVXx. It is saved in the user's settings.
    static int GetDefaultQvxFormat();
    static void SetDefaultQvxFormat(int format);

    static void cmd3dQvxOut(); // runs the commands 3DQVX and 3DQVXPUBLISH
    // Asks for the objects and options. Without a file name, the model gets the name of the drawing and is written
    // beside it.
    bool cmd3dQvxOutCli(ZqString file);
    bool exportTo(const ZqString& file);
    bool Publish3dQvx(); // runs a job with this one model and writes it to the destination of dsdData

    // Exports one sheet of a running job: to the destination of dsdData if it is the only sheet (isAlone), otherwise to
    // the temporary file of its list entry. Returns false if no file was written.
    bool Plot3dQvx(const ZqPublishSheetInfo& sheet, bool isAlone, ZqPlPlotProgressDialog* progress = nullptr);

private:
    bool cmd3dQvxOutImp(const ZqString& file, ZqPlPlotProgressDialog* progress);

    Zq3dQvxConfig config_;
    Zq3dQvxPublisher* publisher_ = nullptr;
    ZqPublishJobPlotter* plotter_ = nullptr;
};

// Lets another module ask for the export options in its own way.
class Zq3dQvxOptionsHandler {
public:
    virtual ~Zq3dQvxOptionsHandler() = default;
    // Returns false if the user cancelled. `picked` is used only when allObjects is false.
    virtual bool ask(ZqPlDSDData& list, ZqArray<ZqPicked>& picked, bool& allObjects) = 0;
};

// Other modules look up these functions by name, hence the C linkage.
extern "C" {

void ZqRegister3dQvxOptsDlgHdlr(Zq3dQvxOptionsHandler* handler); // null removes it
bool ZqPl3DQvxOptionsDialog(CWnd* parent);                       // false if cancelled; the options are then unchanged
void ZqPlSet3DQvxDefault(int format);

// Exports the current drawing to the file. `prompt` asks for objects and options first. `reset` exports nothing and
// only clears the objects that were picked before.
void export3dQVX(bool reset, ZqText file, bool prompt);
}
