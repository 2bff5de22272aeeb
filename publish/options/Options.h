// The settings that the publish dialogs show. They are filled from a key of the user's settings or from a publish list,
// and go back to either. Passwords never reach the settings. The partial forms leave out what a list's owner decides.
#pragma once

#include "host/api/PublishList.h"

class ZqPublishOptionsBase {
public:
    enum ePasswordProtection { noPassword, askWhenPublishing, passwordInOptions };
    enum ePublishToFormat { toQVX6 = 1, toQVXx, toPDF };

    bool isMultiSheetFolio = true;
    int passwordProtection = noPassword;
    int publishFormat = toQVXx; // as it was stored, which may be no format at all
    bool includeLayerInfo = true;
    bool isLineMerge = false;
    bool includeBlockInfo = false;
    bool promptForFileName = true;
    bool publishOptions = false;     // leave the list's format alone
    bool useRegistrySettings = true; // give the list the private sections below
    ZqString fileName;
    ZqString password;
    ZqString blockTemplateFile;
    ZqString location;

    // Texts that other modules keep with the options: line i belongs to section i.
    ZqArray<ZqString> privateSections;
    ZqArray<ZqString> privateLines;

    virtual ~ZqPublishOptionsBase();

    virtual void InitializeFromDSD(const ZqPlDSDData& list, bool partial);
    virtual void InitializeFromRegistry(ZqText key);
    virtual void SaveToRegistry(ZqText key) const;
    virtual void UpdateDSD(ZqPlDSDData& list, bool partial) const;
    virtual bool IsDifferentFromDSD(const ZqPlDSDData& list) const;

    void InitializeUnrecognizedDataFromRegistry(ZqText key);
};

// The options of the publish dialog.
class ZqPublishOptions : public ZqPublishOptionsBase {
public:
    ZqPublishOptions() { publishOptions = true; }

    bool includeSheetSetInfo = false;
    bool includeSheetInfo = false;
    bool groupByXrefHierarchy = false;
    bool publishWithMaterials = true;

    void InitializeFromDSD(const ZqPlDSDData& list, bool partial) override;
    void InitializeFromRegistry(ZqText key) override;
    void SaveToRegistry(ZqText key) const override;
    void UpdateDSD(ZqPlDSDData& list, bool partial) const override;
    bool IsDifferentFromDSD(const ZqPlDSDData& list) const override;

    // For somebody who was shown some options and has answered these: all that was left as it was stays so, in the
    // settings and in the list.
    void SaveChangesToRegistry(ZqText key, const ZqPublishOptions& shown) const;
    void UpdateChangesInDSD(ZqPlDSDData& list, const ZqPublishOptions& shown) const;
};

// The options of publishing when a drawing is saved or closed.
class ZqAutoPublishOptions : public ZqPublishOptionsBase {
public:
    int publishOnOption = 0; // 0 save, 1 close, 2 and 3 the same after asking
    int includeOption = 2;   // 0 model space, 1 the sheets, 2 both
    int publishToOption = 1; // 0 the location, 1 the drawing's folder, 2 a folder in that one

    void InitializeFromRegistry(ZqText key) override;
    void SaveToRegistry(ZqText key) const override;
    void UpdateDSD(ZqPlDSDData& list, bool partial) const override;
};

// The options of exports. Their password is remembered until the module unloads.
class ZqQuickPublishOptions : public ZqPublishOptionsBase {
public:
    int precision = 0; // 0 none, 1 to 3 the built-in ones, 4 and more those of the dialog's list

    void InitializeFromRegistry(ZqText key) override;
    void SaveToRegistry(ZqText key) const override;
    void UpdateDSD(ZqPlDSDData& list, bool partial) const override;

    void SetCurrentPrecision();
};

// Brings the saved options into a list. Without a list nothing happens.
void zqplUpdatePublishDSD(ZqPlDSDData* list);
void zqplUpdateQuickPublishDSD(ZqPlDSDData* list);

namespace publish {

void setOutput(ZqPlDSDData& list, ZqPlDSDData::FolioFormat format, bool multiSheet);
void updateAutoPublishList(ZqPlDSDData& list);

}
