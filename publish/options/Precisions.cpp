#include "publish/options/Precisions.h"
#include "host/api/Document.h"
#include "publish/base/Files.h"
#include "publish/base/RegistryPaths.h"

#include <algorithm>

namespace publish {
namespace {

constexpr struct {
    ZqText title;
    double inches;
} builtIn[] = {{u"For Manufacturing", 0.00390625}, {u"For Architecture", 0.0625}, {u"For Civil Engineering", 0.125}};

double inInches(double length, ZqText unit)
{
    const auto is = [&](ZqText name) { return zqStricmp(unit, name) == 0; };
    if (is(u"mm")) return length / millimetresPerInch;
    if (is(u"cm")) return length * 10 / millimetresPerInch;
    if (is(u"m")) return length * 1000 / millimetresPerInch;
    return is(u"foot") ? length * 12 : length;
}

// Empty if the folder of the user's files is not known.
ZqString precisionProfilePath()
{
    ZqString folder;
    const ZqString product = zqdbHostApplicationServices()->userRegistryProductRootKey();
    if (!ReadZqPublishDlgRegKey(ZqCurrentUser, product, u"RoamableRootFolder", folder)) return {};
    PathAddAndFixSlash(folder);
    return folder + u"Support/precision.dsd";
}

ZqArray<ZqPlPrecisionEntry> profilePrecisions()
{
    const ZqString path = precisionProfilePath();
    ZqPlDSDData profile;
    if (path.empty() || !pathExists(path) || profile.readDSDPrecision(path) != zqOk) return {};
    for (ZqPlPrecisionEntry& entry : profile.precisionEntries)
        entry.profilePrecision = true;
    return std::move(profile.precisionEntries);
}

bool has(const ZqArray<ZqPlPrecisionEntry>& entries, ZqText title)
{
    return std::ranges::any_of(entries, [title](const auto& entry) { return !zqStricmp(entry.title, title); });
}

}

ZqPlPrecisionEntry currentPrecision(const ZqPlDSDData& list)
{
    const auto isCurrent = [&](const auto& entry) { return zqStricmp(entry.title, list.currentPrecision) == 0; };
    ZqPlPrecisionEntry entry;
    if (const auto* known = std::ranges::find_if(builtIn, isCurrent); known != std::end(builtIn)) {
        entry.desiredPrecision = known->inches;
        entry.gradientResolution = entry.colorResolution = entry.monoResolution = 200;
    } else if (const auto own = std::ranges::find_if(list.precisionEntries, isCurrent);
               own != list.precisionEntries.end()) {
        entry = *own;
        entry.desiredPrecision = inInches(own->desiredPrecision, own->unitScale);
    }
    return entry;
}

ZqArray<ZqString> precisionTitles(const ZqPlDSDData& list)
{
    ZqArray<ZqString> titles(1);
    for (const auto& precision : builtIn)
        titles.emplace_back(precision.title);
    for (const ZqPlPrecisionEntry& entry : list.precisionEntries)
        titles.push_back(entry.title);
    return titles;
}

bool findPrecision(ZqPlDSDData& list)
{
    const auto isWanted = [&list](const ZqString& title) { return !zqStricmp(title, list.currentPrecision); };
    if (std::ranges::any_of(precisionTitles(list), isWanted)) return true;
    const ZqArray<ZqPlPrecisionEntry> own = profilePrecisions();
    const auto found = std::ranges::find_if(own, isWanted, &ZqPlPrecisionEntry::title);
    if (found != own.end()) list.precisionEntries.push_back(*found);
    return found != own.end();
}

ZqArray<ZqPlPrecisionEntry> offeredPrecisions(const ZqPlDSDData& list)
{
    ZqArray<ZqPlPrecisionEntry> all = profilePrecisions();
    std::erase_if(all, [&list](const auto& entry) { return has(list.precisionEntries, entry.title); });
    all.insert(all.end(), list.precisionEntries.begin(), list.precisionEntries.end());
    return all;
}

bool appendPrecisionFromProfile(ZqPlDSDData& list, bool dropDuplicates)
{
    ZqArray<ZqPlPrecisionEntry> all = profilePrecisions();
    const size_t before = list.precisionEntries.size();
    if (dropDuplicates)
        std::erase_if(list.precisionEntries, [&all](const auto& entry) { return has(all, entry.title); });
    const bool dropped = list.precisionEntries.size() < before;
    all.insert(all.end(), list.precisionEntries.begin(), list.precisionEntries.end());
    list.precisionEntries = std::move(all);
    return dropped;
}

ZqString starPrecisionTitle(ZqText title) { return u'*' + ZqString(title) + u'*'; }

}
