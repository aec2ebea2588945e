#include "pelmora/framework/VekFrFOpeInputError.h"

#include "VekErrorText.h"

namespace {
constexpr VekErrDsc kTexts[] = {
    VekErrorText<"Invalid use of a Get method.", "The %1 method should be tested before calling the %2 method.">(
        VekFrFOpeInputError::InvalidGetUse, "InvalidGetUse"),
    VekErrorText<"Operator can not be created.", "A %1 can not be created, check dictionary.">(
        VekFrFOpeInputError::FailingCreation, "FailingCreation"),
    VekErrorText<"NULL pointer used as an argument.", "Can not create a %1 with a NULL %2.">(
        VekFrFOpeInputError::NULLPointer, "NULLPointer"),
    VekErrorText<"Arguments have an invalid support.", "%1 should lie on a %2 to be used in the %3 operator.">(
        VekFrFOpeInputError::InvalidSupport, "InvalidSupport"),
    VekErrorText<"InvalidInputDegree.", "The degree must be between %1 and %2.">(
        VekFrFOpeInputError::InvalidInputDegree, "InvalidInputDegree"),
    VekErrorText<"InvalidInputKnotValue.", "The knot value must be between %1 and %2.">(
        VekFrFOpeInputError::InvalidInputKnotValue, "InvalidInputKnotValue"),
    VekErrorText<"InvalidInputMultiplicity.", "The multiplicity must be between %1 and %2.">(
        VekFrFOpeInputError::InvalidInputMultiplicity, "InvalidInputMultiplicity"),
    VekErrorText<"InvalidInputValue.", "The %1 value is not valid.">(VekFrFOpeInputError::InvalidInputValue,
                                                                     "InvalidInputValue"),
    VekErrorText<"NonIsoparametricCurve.", "Error in %1 method : %2 curve should be isoparametric.">(
        VekFrFOpeInputError::NonIsoparametricCurve, "NonIsoparametricCurve"),
    VekErrorText<"NonConvertibleCurveType.", "Type of Curve not convertible yet...">(
        VekFrFOpeInputError::NonConvertibleCurveType, "NonConvertibleCurveType"),
    VekErrorText<"NonPlanarSupportForbidden.", "PCurves with non planar support not taken into account yet...">(
        VekFrFOpeInputError::NonPlanarSupportForbidden, "NonPlanarSupportForbidden"),
    VekErrorText<"InvalidElementTypeInInput.", "The type of the element in input is invalid.">(
        VekFrFOpeInputError::InvalidElementTypeInInput, "InvalidElementTypeInInput"),
    VekErrorText<"InvalidSetOfPointsInInput.", "One SetOfPoints in input has a wrong number of points.">(
        VekFrFOpeInputError::InvalidSetOfPointsInInput, "InvalidSetOfPointsInInput"),
    VekErrorText<"InvalidAngularSection.", "The maximum angular section for %1 is %2 degrees.">(
        VekFrFOpeInputError::InvalidAngularSection, "InvalidAngularSection"),
    VekErrorText<"VectorNotInTangentPlane", "Vector %1 is not in tangent plane of Surface %2 at point defined by %3.">(
        VekFrFOpeInputError::VectorNotInTangentPlane, "VectorNotInTangentPlane"),
    VekErrorText<"DegeneratedSurface", "Surface %1 is degenerated at point defined by %2.">(
        VekFrFOpeInputError::DegeneratedSurface, "DegeneratedSurface"),
    VekErrorText<"FirstFundamentalFormNULL",
                 "On Surface %1, in direction %2, Firt Fundamental Form is NULL. Curvature not defined.">(
        VekFrFOpeInputError::FirstFundamentalFormNULL, "FirstFundamentalFormNULL"),
    VekErrorText<"SetOfImposedPointsCROSSED", "The set of imposed points %1, is crossed.">(
        VekFrFOpeInputError::SetOfImposedPointsCROSSED, "SetOfImposedPointsCROSSED"),
    VekErrorText<"SetOfImposedPointsOUTOFLIMITS", "The set of imposed points %1, is out of the existing limits.">(
        VekFrFOpeInputError::SetOfImposedPointsOUTOFLIMITS, "SetOfImposedPointsOUTOFLIMITS"),
    VekErrorText<"NewImposedPointCROSSING", "The new imposed point %1, is crossing with the existing set of points.">(
        VekFrFOpeInputError::NewImposedPointCROSSING, "NewImposedPointCROSSING"),
    VekErrorText<"NewImposedPointOUTOFLIMITS", "The new imposed point %1, is out of the existing limits.">(
        VekFrFOpeInputError::NewImposedPointOUTOFLIMITS, "NewImposedPointOUTOFLIMITS"),
    VekErrorText<"NonConvertibleSurfaceType", "%1 is a Type of Surface not convertible yet.">(
        VekFrFOpeInputError::NonConvertibleSurfaceType, "NonConvertibleSurfaceType"),
    VekErrorText<"InvalidInputContinuity", "%1 Continuity must be at least %2">(
        VekFrFOpeInputError::InvalidInputContinuity, "InvalidInputContinuity"),
    VekErrorText<"InvalidProfilePosition", "Mean Profile plane  must intersect Guide">(
        VekFrFOpeInputError::InvalidProfilePosition, "InvalidProfilePosition"),
    VekErrorText<"No Intersection", "No Intersection with one guide at parameter %1">(
        VekFrFOpeInputError::NoIntersection, "NoIntersection"),
};
}  // namespace

void VekFrFOpeInputError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  VekGetErrorTexts(kTexts, count, table);
}

void VekRaiseFrF(unsigned code, const char* p1, const char* p2, const char* p3, std::source_location position) {
  auto* error = new VekFrFOpeInputError(code);
  error->SetParameters(p3 ? 3 : p2 ? 2 : p1 ? 1 : 0, p1, p2, p3);
  error->Throw(position.file_name(), static_cast<int>(position.line()));
}
