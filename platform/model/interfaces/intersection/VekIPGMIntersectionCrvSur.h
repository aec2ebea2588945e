#pragma once

#include "VekBasicTypes.h"
#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekIPGMGeoOperator.h"
#include "VekSurParam.h"

class VekCartesianPoint;
class VekCurve;
class VekEdgeCurve;
class VekMathBox;
class VekMathSetOfPointsND;
class VekMathSetOfPointsNDTwoTangents;
class VekPCurve;
struct VekPipeData;
class VekPointOnCurve;
class VekPointOnSurface;
class VekSurLimits;
class VekSurface;

// The protected interface of VekIntersectionCrvSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMIntersectionCrvSur : public VekIPGMGeoOperator {
 public:
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual VekBoolean NextPoint() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() const = 0;
  virtual VekPointOnCurve* GetPointOnCurve() const = 0;
  virtual VekCrvParam GetCurveParam() const = 0;
  virtual VekPointOnSurface* GetPointOnSurface() const = 0;
  virtual VekSurParam GetSurfaceParam() const = 0;
  virtual int GetPointSign() const = 0;
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual VekBoolean NextCurve() = 0;
  virtual VekPCurve* GetPCurve() = 0;
  virtual VekMathSetOfPointsNDTwoTangents* GetSetOfPoints() const = 0;
  virtual VekEdgeCurve* GetEdgeCurve() = 0;
  virtual void GetCurveBoundaries(VekCrvParam& start, VekCrvParam& end) const = 0;
  virtual VekCrvLimits GetCurveBoundaries() const = 0;
  virtual void SetTolerance(double length) = 0;
  virtual void SetSurfaceLimits(const VekSurLimits& limits) = 0;
  virtual void SetCurveLimits(const VekCrvLimits& limits) = 0;
  virtual void SetCurve(VekCurve* curve) = 0;
  virtual void SetSurface(VekSurface* surface) = 0;
  virtual void SetUnusedOption1() = 0;
  virtual void SetUnusedOption2() = 0;
  virtual void SetExtremitiesSearch() = 0;
  virtual void UnsetExtremitiesSearch() = 0;
  virtual void SetSearchBox(const VekMathBox& box) = 0;
  virtual void ComputeConfusionBetweenPoints(const VekCrvParam& w1, const VekSurParam& uv1, const VekCrvParam& w2,
                                             const VekSurParam& uv2) = 0;
  virtual void UnsetConfusionBetweenZeros() = 0;
  virtual void SetBorderSolutions(VekBoolean on) = 0;
  virtual void SetNoPointAtConfusionExtremity(VekBoolean on) = 0;
  virtual void SetMixedSolutionsTreatment() = 0;
  virtual void SetExpensiveSurface() = 0;
  virtual VekBoolean IsMixedSolution() const = 0;
  virtual void SetPipeData(const VekPipeData* pipe) = 0;
  virtual void SetAdmissibleInit(const VekMathSetOfPointsND& wuv) = 0;
  virtual VekBoolean IsLinearSol() const = 0;
  virtual VekBoolean GetDataForQuintic(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points,
                                       VekMathSetOfPointsND& first, VekMathSetOfPointsND& second) = 0;
  virtual int GetOrientation() const = 0;
  virtual void SetTryOnlyConfusion(const VekCrvParam& start, const VekSurParam& startUV, const VekCrvParam& end,
                                   const VekSurParam& endUV, VekBoolean tryOnly) = 0;
};

inline constexpr GUID IID_VekIPGMIntersectionCrvSur = VekMakeInterfaceId("VekIPGMIntersectionCrvSur");
