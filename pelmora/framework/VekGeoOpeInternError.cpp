#include "pelmora/framework/VekGeoOpeInternError.h"

#include "VekErrorText.h"
#include "pelmora/framework/VekRaiseIntern.h"

namespace {
constexpr VekErrDsc kTexts[] = {
    VekErrorText<"Parameter can not be provided.", "The parameter value can not be provided for %1 object.">(
        VekGeoOpeInternError::ImpossibleParameter, "ImpossibleParameter"),
    VekErrorText<"PCurve can not be provided.", "The PCurve can not be provided for %1 surface.">(
        VekGeoOpeInternError::ImpossiblePCurve, "ImpossiblePCurve"),
    VekErrorText<"Intersection curve can not be computed.",
                 "A numerical problem prevents to compute an intersection with %1 diagnostic.">(
        VekGeoOpeInternError::MarchingStop, "MarchingStop"),
    VekErrorText<"Inconsistency in signature computation.",
                 "A singularity in %1 %2 may exist, but can not be detected contact your support organization.">(
        VekGeoOpeInternError::SignatureError, "SignatureError"),
    VekErrorText<"Unavailable Imlementation.", "%1 is not implementated yet.">(
        VekGeoOpeInternError::UnavalaibleImplementation, "UnavalaibleImplementation"),
    VekErrorText<"Invalid intersection solution.", "An intersection solution does not begin or end correctly.">(
        VekGeoOpeInternError::UnavailableIndex, "UnavailableIndex"),
    VekErrorText<"Too big deviation.",
                 "The deviation between PCurves %! is bigger than the resolution of the EdgeCurve.">(
        VekGeoOpeInternError::MaxDeviation, "MaxDeviation"),
    VekErrorText<"Too small length.", "Lenght of a representant in the VekEdgeCurve is too small.">(
        VekGeoOpeInternError::ShortLength, "ShortLength"),
};
}  // namespace

void VekGeoOpeInternError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  VekGetErrorTexts(kTexts, count, table);
}

void VekRaiseIntern(unsigned code, const char* p1, const char* p2, const char* p3, std::source_location position) {
  auto* error = new VekGeoOpeInternError(code);
  error->SetParameters(p3 ? 3 : p2 ? 2 : p1 ? 1 : 0, p1, p2, p3);
  error->Throw(position.file_name(), static_cast<int>(position.line()));
}
