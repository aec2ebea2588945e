/*
 * Holds the single text of this error class, entered under a number and a key, and hands it out
 * through GetErrorTable.
 */
#include "VekGeoObIntError.h"

#include "VekErrorText.h"

namespace {
constexpr VekErrDsc kTexts[] = {
    VekErrorText<"Unusable geometry.", "The geometry is degenerate or damaged and can not be used.">(
        13, "GeoObIntBadGeometry"),
};
}  // namespace

void VekGeoObIntError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  VekGetErrorTexts(kTexts, count, table);
}
