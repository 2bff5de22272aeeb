// Precisions: named requirements for the resolution of plots. Some are built in; others are defined in publish lists or
// in the user's profile.
#pragma once

#include "host/api/PublishList.h"

namespace publish {

inline constexpr double millimetresPerInch = 25.4;

// The list's current precision, converted to inches. All its values are 0 if the list has none or it is unknown.
ZqPlPrecisionEntry currentPrecision(const ZqPlDSDData& list);

// Returns false if the list's current precision does not exist. If it is only defined in the user's profile, it is
// copied to the list.
bool findPrecision(ZqPlDSDData& list);

// The titles to choose from: an empty one for no precision, the built-in ones, and those of the list. The options store
// an index into this array.
ZqArray<ZqString> precisionTitles(const ZqPlDSDData& list);

// The precisions of the user's profile, followed by those of the list. Those of the profile are left out if the list
// has the same title.
ZqArray<ZqPlPrecisionEntry> offeredPrecisions(const ZqPlDSDData& list);

// Inserts the precisions of the user's profile before those of the list. With `dropDuplicates`, removes precisions of
// the list that have the same title, and returns true if there were any.
bool appendPrecisionFromProfile(ZqPlDSDData& list, bool dropDuplicates);
ZqString starPrecisionTitle(ZqText title); // marks a precision of the user's profile in a selection

}
