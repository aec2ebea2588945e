#pragma once

#include <source_location>

#include "VekOzmInputError.h"

// Wrong data given to an operator on free forms: geodesics, approximations, extrapolations. Raise it with VekRaiseFrF.
class PELMORA_EXPORT VekFrFOpeInputError : public VekErrorClass<VekFrFOpeInputError, VekOzmInputError> {
 public:
  // The text of each code names its parameters.
  enum Code : unsigned {
    InvalidGetUse = 0x20001,
    FailingCreation,
    NULLPointer,
    InvalidSupport,
    InvalidInputDegree,
    InvalidInputKnotValue,
    InvalidInputMultiplicity,
    InvalidInputValue,
    NonIsoparametricCurve,
    NonConvertibleCurveType,
    NonPlanarSupportForbidden,
    InvalidElementTypeInInput,
    InvalidSetOfPointsInInput,
    InvalidAngularSection,
    VectorNotInTangentPlane,
    DegeneratedSurface,
    FirstFundamentalFormNULL,
    SetOfImposedPointsCROSSED,
    SetOfImposedPointsOUTOFLIMITS,
    NewImposedPointCROSSING,
    NewImposedPointOUTOFLIMITS,
    NonConvertibleSurfaceType,
    InvalidInputContinuity,
    InvalidProfilePosition,
    NoIntersection
  };
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "VekFrFOpeInputError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};

#ifdef __cpp_lib_source_location  // compilers without it can catch this error, but not raise it
// Throws the error with the parameters of its text and the source position of the caller.
[[noreturn, gnu::cold]] PELMORA_EXPORT void VekRaiseFrF(
    unsigned code, const char* p1 = nullptr, const char* p2 = nullptr, const char* p3 = nullptr,
    std::source_location position = std::source_location::current());
#endif
