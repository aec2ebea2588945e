#include "pelmora/framework/VekGeoOpeInputError.h"

#include "VekErrorText.h"
#include "pelmora/framework/VekRaiseInput.h"

namespace {
constexpr VekErrDsc kTexts[] = {
    VekErrorText<"Operator can not be created.", "A %1 can not be created, check dictionary.">(
        VekGeoOpeInputError::FailingCreation, "FailingCreation"),
    VekErrorText<"Arguments should have identical support.", "Both %1 should lie on the same %2.">(
        VekGeoOpeInputError::IncompatibleArgument, "IncompatibleArgument"),
    VekErrorText<"Invalid Argument in a Get Method.",
                 "%1 used as argument of %2 method should be one of those used during the creation of the %3.">(
        VekGeoOpeInputError::InvalidArgument, "InvalidArgument"),
    VekErrorText<"Invalid VekSurLimits in HoldDomain Method.",
                 "The %1 VekSurLimits should be contained by the limits of the %1 surface.">(
        VekGeoOpeInputError::InvalidDomain, "InvalidDomain"),
    VekErrorText<"Invalid use of a Get method.", "The %1 method should be tested before calling the %2 method.">(
        VekGeoOpeInputError::InvalidGetUse, "InvalidGetUse"),
    VekErrorText<"Invalid Geometric object implementation.",
                 "A %1 has not a valid implementation to be used in %2 operator.">(
        VekGeoOpeInputError::InvalidImplementation, "InvalidImplementation"),
    VekErrorText<"Indication Point is invalid.", "The %1 is not a valid indication point.">(
        VekGeoOpeInputError::InvalidIndicationPoint, "InvalidIndicationPoint"),
    VekErrorText<
        "Argument has an invalid type.",
        "Only %1 can be used in %2 method to replace a %1 in a %3 operator. A new operator should be created.">(
        VekGeoOpeInputError::InvalidObject, "InvalidObject"),
    VekErrorText<"Arguments have an invalid support.", "%1 should lie on a %2 to be used in the %3 operator.">(
        VekGeoOpeInputError::InvalidSupport, "InvalidSupport"),
    VekErrorText<"Input Value is negative or null.", "%1 should be positive and not equal to zero.">(
        VekGeoOpeInputError::NonPositiveInputValue, "NonPositiveInputValue"),
    VekErrorText<"NULL pointer used as an argument.", "Can not create a %1 with a NULL %2.">(
        VekGeoOpeInputError::NULLPointer, "NULLPointer"),
    VekErrorText<"Arguments should be different.", "Trying to %1 a %2 with itself.">(VekGeoOpeInputError::SameArgument,
                                                                                     "SameArgument"),
    VekErrorText<"Method not available.", "The method %1 can not be called for a %2 not %3">(
        VekGeoOpeInputError::UnavailableMethod, "UnavailableMethod"),
};
}  // namespace

void VekGeoOpeInputError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  VekGetErrorTexts(kTexts, count, table);
}

void VekRaiseInput(unsigned code, const char* p1, const char* p2, const char* p3, std::source_location position) {
  auto* error = new VekGeoOpeInputError(code);
  error->SetParameters(p3 ? 3 : p2 ? 2 : p1 ? 1 : 0, p1, p2, p3);
  error->Throw(position.file_name(), static_cast<int>(position.line()));
}
