// The options that the publish dialogs show. They can be loaded from and saved to a registry key or a publish list.
// Passwords are never saved to the registry.
//
// With `partial`, InitializeFromDSD only reads the password, the settings for block properties and the output path, and
// UpdateDSD keeps the list's password and output file.
#pragma once

#include "host/api/PublishList.h"

class ZqPublishOptionsBase {
public:
    enum ePasswordProtection { noPassword, askWhenPublishing, passwordInOptions };
    enum ePublishToFormat { toQVX6 = 1, toQVXx, toPDF };

    bool isMultiSheetFolio = true;
    int passwordProtection = noPassword;
    int publishFormat = toQVXx; // as stored, so it may be invalid
    bool includeLayerInfo = true;
    bool isLineMerge = false;
    bool includeBlockInfo = false;
    bool promptForFileName = true;
    bool publishOptions = false;     // true: UpdateDSD keeps the list's format
    bool useRegistrySettings = true; // true: UpdateDSD replaces the list's private sections by those below
    ZqString fileName;
    ZqString password;
    ZqString blockTemplateFile;
    ZqString location;

    // Data that other modules store with the options. privateSections[i] is the section of privateLines[i].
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

    // These save only the options that the user has changed. `shown` holds the values before the dialog. All other
    // values in the registry or the list stay as they are.
    void SaveChangesToRegistry(ZqText key, const ZqPublishOptions& shown) const;
    void UpdateChangesInDSD(ZqPlDSDData& list, const ZqPublishOptions& shown) const;
};

// The options of publishing when a drawing is saved or closed.
class ZqAutoPublishOptions : public ZqPublishOptionsBase {
public:
    int publishOnOption = 0; // 0: on save, 1: on close, 2 and 3: the same, but ask first
    int includeOption = 2;   // 0: model space, 1: paper layouts, 2: both
    int publishToOption = 1; // 0: to `location`, 1: to the drawing's folder, 2: to a folder in the drawing's folder

    void InitializeFromRegistry(ZqText key) override;
    void SaveToRegistry(ZqText key) const override;
    void UpdateDSD(ZqPlDSDData& list, bool partial) const override;
};

// The options of exports. Their password is remembered until the module unloads.
class ZqQuickPublishOptions : public ZqPublishOptionsBase {
public:
    int precision = 0; // 0: none, 1 to 3: built-in, 4 and higher: from the dialog's list

    void InitializeFromRegistry(ZqText key) override;
    void SaveToRegistry(ZqText key) const override;
    void UpdateDSD(ZqPlDSDData& list, bool partial) const override;

    void SetCurrentPrecision();
};

// Apply the options in the registry to a list. The list may be null.
void zqplUpdatePublishDSD(ZqPlDSDData* list);
void zqplUpdateQuickPublishDSD(ZqPlDSDData* list);

namespace publish {

void setOutput(ZqPlDSDData& list, ZqPlDSDData::FolioFormat format, bool multiSheet);
void updateAutoPublishList(ZqPlDSDData& list);

}
