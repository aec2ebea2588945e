#pragma once

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCartesianPoint;
class VekCurve;
class VekEdgeCurve;
class VekMathBox;
class VekMathSetOfPointsND;
class VekMathSetOfPointsNDTwoTangents;
class VekPCurve;
class VekPointOnCurve;
class VekPointOnSurface;
class VekSurface;
class VekSurLimits;
struct VekPipeData;

// Where a limited curve meets a limited surface: isolated points, and confusions, which are stretches of the curve that
// lie on the surface within the tolerance.
//
// Points come by increasing curve parameter, each once; a point on the seam of a surface that is whole there is
// reported on both sides. Both cursors stand before the first solution after a run. Reading without a current solution
// raises InvalidGetUse.
//
// The operator may be run again: options stay, results are made anew. It keeps the surface locked, the curve only while
// it runs. The caller owns the p-curves and edge curves returned; others go with the operator.
class PELMORA_EXPORT VekIntersectionCrvSur : public VekGeoOperator {
 public:
  explicit VekIntersectionCrvSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // --- Points ---
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual VekBoolean NextPoint() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() const = 0;  // a new one of the factory
  virtual VekPointOnCurve* GetPointOnCurve() const = 0;      // a new one of the factory
  virtual VekCrvParam GetCurveParam() const = 0;
  virtual VekPointOnSurface* GetPointOnSurface() const = 0;  // a new one of the factory
  virtual VekSurParam GetSurfaceParam() const = 0;
  // 1: the curve passes to the side of the normal; -1: to the other one; 5: it runs along the tangent plane.
  virtual int GetPointSign() const = 0;

  // --- Confusions ---
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual VekBoolean NextCurve() = 0;
  virtual VekPCurve* GetPCurve() = 0;  // made once; the caller's from now on
  // Rows (w, u, v) along the confusion, with the tangents at both ends. Borrowed. Null for a transferred solution.
  virtual VekMathSetOfPointsNDTwoTangents* GetSetOfPoints() const = 0;
  virtual VekEdgeCurve* GetEdgeCurve() = 0;  // new at each call; the caller also owns the p-curve
  virtual void GetCurveBoundaries(VekCrvParam& start, VekCrvParam& end) const = 0;  // snapped to the curve's ends
  virtual VekCrvLimits GetCurveBoundaries() const = 0;                              // as they were found

  // --- Options ---
  virtual void SetTolerance(double length) = 0;  // the factory's resolution by default
  virtual void SetSurfaceLimits(const VekSurLimits& limits) = 0;
  virtual void SetCurveLimits(const VekCrvLimits& limits) = 0;  // cut off at the maximal limits of the curve
  // Both forget all results, keep the options and take the current limits of the argument.
  virtual void SetCurve(VekCurve* curve) = 0;
  virtual void SetSurface(VekSurface* surface) = 0;
  virtual void SetUnusedOption1() = 0;  // these two do nothing
  virtual void SetUnusedOption2() = 0;
  virtual void
  SetExtremitiesSearch() = 0;  // an end of the curve within the tolerance counts as on the surface: default
  virtual void UnsetExtremitiesSearch() = 0;
  virtual void SetSearchBox(
      const VekMathBox& box) = 0;  // only what lies in the box is wanted; an empty one: everything
  // Clears the results and looks for nothing but the confusion from the first place to the second.
  virtual void ComputeConfusionBetweenPoints(const VekCrvParam& w1, const VekSurParam& uv1, const VekCrvParam& w2,
                                             const VekSurParam& uv2) = 0;
  virtual void UnsetConfusionBetweenZeros() = 0;
  // Where a curve lies on the surface from limit to limit, both ends are points. A seam is a limit like the others.
  virtual void SetBorderSolutions(VekBoolean on) = 0;
  virtual void SetNoPointAtConfusionExtremity(
      VekBoolean on) = 0;  // a crossing that ends a confusion is not also a point
  // These two hold for one run. The first keeps as a confusion a stretch whose ends are one place of the surface.
  virtual void SetMixedSolutionsTreatment() = 0;
  virtual void SetExpensiveSurface() = 0;
  virtual VekBoolean IsMixedSolution() const = 0;         // whether the last run met such a stretch
  virtual void SetPipeData(const VekPipeData* pipe) = 0;  // borrowed
  // Places (w, u, v) that the caller knows: each becomes a point, and a start of confusions. Copied.
  virtual void SetAdmissibleInit(const VekMathSetOfPointsND& wuv) = 0;
  virtual VekBoolean IsLinearSol() const = 0;  // the current confusion is straight in (w, u, v)
  // The current confusion as data of a quintic spline: values of its parameter, points (w, u, v), first and second
  // derivatives. False, and nothing is touched, for a linear or a transferred one.
  virtual VekBoolean GetDataForQuintic(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points,
                                       VekMathSetOfPointsND& first, VekMathSetOfPointsND& second) = 0;
  virtual int GetOrientation() const = 0;  // 1 or -1: whether the current confusion runs with the curve
  // With `tryOnly` the run looks only for the confusion between the two places.
  virtual void SetTryOnlyConfusion(const VekCrvParam& start, const VekSurParam& startUV, const VekCrvParam& end,
                                   const VekSurParam& endUV, VekBoolean tryOnly) = 0;
  // Whether the current confusion is the curve itself, which lies on this very surface as a p-curve.
  virtual VekBoolean IsTransferredSol() const = 0;
  // `checkExit`: the confusion must end at the given end on the surface, too, not only on the curve.
  virtual void SetTryOnlyConfusion(const VekCrvParam& start, const VekSurParam& startUV, const VekCrvParam& end,
                                   const VekSurParam& endUV, VekBoolean checkExit, VekBoolean tryOnly) = 0;

  void GetCurveParam(VekCrvParam& out) const { out = GetCurveParam(); }
  void GetSurfaceParam(VekSurParam& out) const { out = GetSurfaceParam(); }
};
