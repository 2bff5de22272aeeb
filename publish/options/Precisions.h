// How fine a list wants its sheets: one of the built-in precisions, or one that the list or the user has defined.
#pragma once

#include "host/api/PublishList.h"

namespace publish {

inline constexpr double millimetresPerInch = 25.4;

// In inches, whatever its unit was. One that nobody knows asks for nothing.
ZqPlPrecisionEntry currentPrecision(const ZqPlDSDData& list);

// Whether there is what the list asks for, if it does. One that only the user has joins the list.
bool findPrecision(ZqPlDSDData& list);

// The titles that a list's precision can have, by the numbers that options keep: none, the built-in ones, those of the
// list.
ZqArray<ZqString> precisionTitles(const ZqPlDSDData& list);

// The precisions of the list, behind those of the user whose titles it lacks.
ZqArray<ZqPlPrecisionEntry> offeredPrecisions(const ZqPlDSDData& list);

// The user's own precisions come before those of the list. True when some of the list's were dropped as duplicates.
bool appendPrecisionFromProfile(ZqPlDSDData& list, bool dropDuplicates);
ZqString starPrecisionTitle(ZqText title); // marks them where both are shown

}
