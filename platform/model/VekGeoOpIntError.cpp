#include "VekGeoOpIntError.h"

#include "VekErrorText.h"

namespace {
constexpr VekErrDsc kTexts[] = {
    VekErrorText<"Missing operation.", "An operation of the piece was not supplied.">(4, ""),
    VekErrorText<"No offset surface.", "The offset surface could not be computed.">(5, ""),
};
}  // namespace

void VekGeoOpIntError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  VekGetErrorTexts(kTexts, count, table);
}
