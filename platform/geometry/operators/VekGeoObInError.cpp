/*
 * Supplies the error class with its fixed table of two texts, each entered under a number and a
 * key, which GetErrorTable hands to its caller.
 */
#include "VekGeoObInError.h"

#include "VekErrorText.h"

namespace {
constexpr VekErrDsc kTexts[] = {
    VekErrorText<"Invalid type.", "The object has a type that %1 does not accept.">(6, "GeoObInInvalidInputType"),
    VekErrorText<"Parameter outside the limits.", "The parameter lies outside the limits of the geometry.">(
        1000, "GeoObInParameterOutsideLimits_ERR_1000"),
};
}  // namespace

void VekGeoObInError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  VekGetErrorTexts(kTexts, count, table);
}
