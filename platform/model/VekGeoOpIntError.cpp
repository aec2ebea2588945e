#include "VekGeoOpIntError.h"

#include <iterator>

#include "VekErrorText.h"

namespace {
constexpr VekErrDsc kTexts[] = {
    VekErrorText<"Missing operation.", "An operation of the piece was not supplied.">(4, ""),
    VekErrorText<"No offset surface.", "The offset surface could not be computed.">(5, ""),
};
}  // namespace

void VekGeoOpIntError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  count = std::size(kTexts);
  table = kTexts;
}
