// The data that reactors get with a notification. It is only valid during that notification.
#pragma once

#include "host/api/Metadata.h"
#include "host/api/PublishList.h"

// The metadata of all sheets of a job together.
class ZqPublishGlobalMetadata : public ZqQXRGlobalMetadata {
public:
    ZqArray<ZqQXRProperty> properties;
    ZqArray<ZqQXRResource> resources;
    const ZqQXRBookmark* bookmarks = nullptr; // owned by the reactor that set it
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

    // Replaces the whole section. Returns false and changes nothing if there is no list or no data, or if the section
    // belongs to the list itself.
    bool WritePrivateSection(ZqText section, const ZqArray<ZqNameValuePair>& data);
};

struct ZqPublishBeforeJobInfo : ZqPublishListInfo {
    void* context = nullptr; // for the sender's own use
};

struct ZqPublishBeginJobInfo : ZqPublishListInfo {
    ZqPlPlotLogger* plotLogger = nullptr;
};

struct ZqPublishUIReactorInfo : ZqPublishListInfo {};

struct ZqPublishSheetInfo {
    ZqPlDSDEntry* dsdEntry = nullptr;
    ZqPlPlotLogger* plotLogger = nullptr;
};

// The output of a job: the file with all sheets, or the file that is about to be moved to its destination.
struct ZqPublishReactorInfo {
    const ZqPublishGlobalMetadata* globalMetadata = nullptr;
    ZqString destinationName;
    ZqString temporaryFileName;
    bool isMultiSheet = false;

    ZqText GetPassword() const { return globalMetadata ? globalMetadata->GetPassword() : ZqText(); }
};

// Lets reactors add metadata for the whole job, just before the output is written. Ignored if no job is running.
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

    void SetBookmarks(const ZqQXRBookmark* tree); // also for the running job, if there is one
};
