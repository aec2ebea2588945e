/*
 * Holds the table of error texts for wrong input to topological operators and hands it out with
 * its length.
 */
#include "VekTopOpInError.h"

#include "VekErrorText.h"

namespace {
constexpr VekErrDsc kTexts[] = {
    VekErrorText<"Invalid parallel.", "The geodesic parallel can not be computed from these inputs.">(
        1, "TopOpInGeodesicParallelComputer"),
};
}  // namespace

void VekTopOpInError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  VekGetErrorTexts(kTexts, count, table);
}
