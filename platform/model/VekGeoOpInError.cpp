#include "VekGeoOpInError.h"

#include "VekErrorText.h"

namespace {
constexpr VekErrDsc kTexts[] = {
    // A number finds the first five, the others are found by their key.
    VekErrorText<"Invalid argument.", "An argument of %1 is not valid.">(0, ""),
    VekErrorText<"Orientation not accepted.", "%1 does not accept this orientation.">(1, ""),
    VekErrorText<"Index out of range.", "The index is out of range.">(2, ""),
    VekErrorText<"No path chosen.", "%1 needs a path: none was chosen.">(4, ""),
    VekErrorText<"Not supported.", "This solver does not support the operation.">(12, ""),
    VekErrorText<"Curve too short.", "The curve is too short for the length asked.">(
        3150, "GeoOpInParameterFromLength_ERR_3150"),
    VekErrorText<"Offset too large.", "The offset exceeds the curvature radius of the guide.">(
        3050, "GeoOpInConnectTooLargeOffset_ERR_3050"),
    VekErrorText<"Radius too small.", "The radius is too small.">(3007, "GeoOpInSweepInvalidRadius_ERR_3007"),
};
}  // namespace

void VekGeoOpInError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  VekGetErrorTexts(kTexts, count, table);
}
