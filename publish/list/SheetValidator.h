// Checks whether the sheets of a list can be published, and if not, why. The results are cached, except for 3D sheets.
#pragma once

#include "host/api/PlotTexts.h"
#include "host/api/PublishList.h"
#include "publish/list/KrtInfo.h"

class ZqPublishSheetValidator {
public:
    enum DSDEntryReadStatus : unsigned {
        valid = 1,
        noEntry = 2,
        noDrawing = 4,
        unreadableDrawing = 16,
        noLayout = 32,
        uninitializedLayout = 64,
        unreadableSetupDrawing = 256,
        noPageSetup = 1024,
        modelForDevice = 2048, // a 3D sheet cannot go to a plotter
        distinctValid = 4096,  // valid, and checked for the first time; only returned if `distinct` is set

        // Only other modules use these.
        invalidSheet = 8,
        unusableLayout = 128,
        noForeignPageSetup = 512,
    };
    enum JobType { toFiles, toDevices };

    explicit ZqPublishSheetValidator(ZqPublishKrtInfo& drawings) : drawings_(drawings) {} // must outlive the validator

    JobType jobType = toDevices;

    DSDEntryReadStatus validateEntry(const ZqPlDSDEntry* entry, bool distinct);
    DSDEntryReadStatus doLayoutValidationOnly(const ZqPlDSDEntry& entry);
    void clearCache() { results_.clear(); }

private:
    DSDEntryReadStatus validate(const ZqPlDSDEntry& entry);

    ZqPublishKrtInfo& drawings_;
    std::map<ZqString, DSDEntryReadStatus> results_; // by drawing, layout and page setup
};

ZqString GetStatusDescription(unsigned status); // describes the most serious of several reasons

namespace publish {

struct SheetStatusTexts {
    ZqPublishSheetValidator::DSDEntryReadStatus status;
    unsigned description;
    unsigned logged = description; // 0: not logged
};

// The most serious first.
inline constexpr SheetStatusTexts sheetStatusTexts[] = {
    {ZqPublishSheetValidator::noEntry, zqMsg::noSuchSheet},
    {ZqPublishSheetValidator::noDrawing, zqMsg::noDrawing},
    {ZqPublishSheetValidator::invalidSheet, zqMsg::invalidSheet},
    {ZqPublishSheetValidator::unreadableDrawing, zqMsg::unreadableDrawing},
    {ZqPublishSheetValidator::noLayout, zqMsg::noSuchLayout},
    {ZqPublishSheetValidator::uninitializedLayout, zqMsg::layoutNeverSetUp},
    {ZqPublishSheetValidator::unusableLayout, zqMsg::unusableLayout, zqMsg::invalidLayout},
    {ZqPublishSheetValidator::unreadableSetupDrawing, zqMsg::unreadableSetupDrawing},
    {ZqPublishSheetValidator::noForeignPageSetup, zqMsg::noForeignPageSetup},
    {ZqPublishSheetValidator::noPageSetup, zqMsg::noPageSetup},
    {ZqPublishSheetValidator::modelForDevice, zqMsg::modelForDevice, zqMsg::modelForDeviceLeftOut},
    {ZqPublishSheetValidator::valid, zqMsg::sheetIsReady, 0},
    {ZqPublishSheetValidator::distinctValid, zqMsg::newSheetIsReady, zqMsg::knownSheetIsReady},
};

// Whether a job plots an entry.
struct PlottableTest {
    ZqPublishSheetValidator& validator;
    bool acceptUninitialized;

    bool operator()(const ZqPlDSDEntry& entry) const;
};

}
