// The contents of a publish job's notifications. They describe the notification in progress only.
#pragma once

#include "host/api/Metadata.h"
#include "host/api/PublishList.h"

// The metadata of all sheets of a job together.
class ZqPublishGlobalMetadata : public ZqQXRGlobalMetadata {
public:
    ZqArray<ZqQXRProperty> properties;
    ZqArray<ZqQXRResource> resources;
    const ZqQXRBookmark* bookmarks = nullptr; // stays with the reactor that handed it in
    ZqString password;

    const ZqArray<ZqQXRProperty>& GetGlobalProperties() const override { return properties; }
    const ZqArray<ZqQXRResource>& GetGlobalResources() const override { return resources; }
    const ZqQXRBookmark* GetBookmarks() const override { return bookmarks; }
    ZqText GetPassword() const override { return password; }

    void clear() { *this = {}; }
};

// A publish list, in which modules keep private data: sections of names and values.
struct ZqPublishListInfo {
    ZqPlDSDData* dsdData = nullptr;
    bool jobWillPublishInBackground = false;

    ZqArray<ZqNameValuePair> GetPrivateData(ZqText section) const;

    // Takes the place of the whole section. False, and nothing changes, without a list, without data, and for sections
    // that belong to the list itself.
    bool WritePrivateSection(ZqText section, const ZqArray<ZqNameValuePair>& data);
};

struct ZqPublishBeforeJobInfo : ZqPublishListInfo {
    void* context = nullptr; // the sender's own business
};

struct ZqPublishBeginJobInfo : ZqPublishListInfo {
    ZqPlPlotLogger* plotLogger = nullptr;
};

struct ZqPublishUIReactorInfo : ZqPublishListInfo {};

struct ZqPublishSheetInfo {
    ZqPlDSDEntry* dsdEntry = nullptr;
    ZqPlPlotLogger* plotLogger = nullptr;
};

// Where results go: one file for all sheets, or the file that is about to be moved to its place.
struct ZqPublishReactorInfo {
    const ZqPublishGlobalMetadata* globalMetadata = nullptr;
    ZqString destinationName;
    ZqString temporaryFileName;
    bool isMultiSheet = false;

    ZqText GetPassword() const { return globalMetadata ? globalMetadata->GetPassword() : ZqText(); }
};

// The last moment to add to what is said about all sheets. Without a job, what is added is dropped.
struct ZqPublishAggregationInfo {
    ZqString destinationName;
    ZqPlPlotLogger* plotLogger = nullptr;
    ZqPublishGlobalMetadata* globalMetadata = nullptr;

    void AddGlobalProperties(const ZqArray<ZqQXRProperty>& properties);
    void AddGlobalResources(const ZqArray<ZqQXRResource>& resources);
    ZqText GetPassword() const { return globalMetadata ? globalMetadata->GetPassword() : ZqText(); }
};

struct ZqBookmarkReactorInfo {
    const ZqQXRBookmark* bookmarks = nullptr;
    ZqPublishGlobalMetadata* globalMetadata = nullptr; // of the running job

    void SetBookmarks(const ZqQXRBookmark* tree); // the job gets it too
};
