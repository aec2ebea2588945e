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

// Intersects a limited curve with a limited surface. Finds isolated points, and confusions: stretches of the curve that
// lie on the surface within the tolerance.
//
// Points are sorted by the parameter of the curve. Each is reported once, except that a point on the seam of a closed
// surface is reported on both sides of it. After a run, both cursors stand before the first solution. Getters called
// without a current solution raise InvalidGetUse.
//
// The operator can be run again: options are kept, and results are replaced. It keeps the surface locked, and the curve
// only during a run. P-curves and edge curves that were returned belong to the caller; the operator removes all others.
// Created by VekCreateIntersection (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekIntersectionCrvSur : public VekGeoOperator {
 public:
  explicit VekIntersectionCrvSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // --- Points
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual VekBoolean NextPoint() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() const = 0;  // creates a point in the factory
  virtual VekPointOnCurve* GetPointOnCurve() const = 0;      // creates a point in the factory
  virtual VekCrvParam GetCurveParam() const = 0;
  virtual VekPointOnSurface* GetPointOnSurface() const = 0;  // creates a point in the factory
  virtual VekSurParam GetSurfaceParam() const = 0;
  // Returns 1 when the curve crosses the surface along its normal, -1 against it, 5 when it is tangential.
  virtual int GetPointSign() const = 0;

  // --- Confusions
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual VekBoolean NextCurve() = 0;
  virtual VekPCurve* GetPCurve() = 0;  // created by the first call; belongs to the caller
  // Rows (w, u, v) along the confusion, with the tangents at both ends. Borrowed. Null once transferred.
  virtual VekMathSetOfPointsNDTwoTangents* GetSetOfPoints() const = 0;
  virtual VekEdgeCurve* GetEdgeCurve() = 0;  // created by each call; belongs to the caller, together with its p-curve
  virtual void GetCurveBoundaries(VekCrvParam& start, VekCrvParam& end) const = 0;  // snapped to nearby ends
  virtual VekCrvLimits GetCurveBoundaries() const = 0;                              // as they were found

  // --- Options
  virtual void SetTolerance(double length) = 0;  // the factory's resolution by default
  virtual void SetSurfaceLimits(const VekSurLimits& limits) = 0;
  virtual void SetCurveLimits(const VekCrvLimits& limits) = 0;  // cut off at the maximal limits of the curve
  // Both take the current limits of the new geometry, keep the options, and delete all results.
  virtual void SetCurve(VekCurve* curve) = 0;
  virtual void SetSurface(VekSurface* surface) = 0;
  virtual void SetUnusedOption1() = 0;  // no effect, like the next
  virtual void SetUnusedOption2() = 0;
  virtual void
  SetExtremitiesSearch() = 0;  // reports an end of the curve that lies within the tolerance of the surface: default
  virtual void UnsetExtremitiesSearch() = 0;
  // Spares the pieces of curve and surface that lie outside a box. The others may have results outside it, too. An
  // empty box removes the restriction.
  virtual void SetSearchBox(const VekMathBox& box) = 0;
  // Deletes the results, and searches only for a confusion from the first place to the second.
  virtual void ComputeConfusionBetweenPoints(const VekCrvParam& w1, const VekSurParam& uv1, const VekCrvParam& w2,
                                             const VekSurParam& uv2) = 0;
  virtual void UnsetConfusionBetweenZeros() = 0;
  // For a curve that lies on the surface from limit (or seam) to limit, reports both ends as points.
  virtual void SetBorderSolutions(VekBoolean on) = 0;
  virtual void SetNoPointAtConfusionExtremity(
      VekBoolean on) = 0;  // does not report the end of a confusion as a point, too
  // These two apply to one run. The first keeps a confusion whose ends are the same place of the surface.
  virtual void SetMixedSolutionsTreatment() = 0;
  virtual void SetExpensiveSurface() = 0;
  virtual VekBoolean IsMixedSolution() const = 0;         // whether the last run has found such a stretch
  virtual void SetPipeData(const VekPipeData* pipe) = 0;  // no effect
  // Copies known places (w, u, v). Each is reported as a point, and confusions are searched from there.
  virtual void SetAdmissibleInit(const VekMathSetOfPointsND& wuv) = 0;
  virtual VekBoolean IsLinearSol() const = 0;  // whether the current confusion is straight in (w, u, v)
  // Gives the current confusion as a quintic spline: parameters, points (w, u, v), first and second derivatives.
  // Returns false, and writes nothing, for a linear or a transferred one.
  virtual VekBoolean GetDataForQuintic(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points,
                                       VekMathSetOfPointsND& first, VekMathSetOfPointsND& second) = 0;
  virtual int GetOrientation() const = 0;  // 1 when the current confusion runs along the curve, else -1
  // With `tryOnly`, the next run searches only for a confusion between the two places.
  virtual void SetTryOnlyConfusion(const VekCrvParam& start, const VekSurParam& startUV, const VekCrvParam& end,
                                   const VekSurParam& endUV, VekBoolean tryOnly) = 0;
  // Returns whether the current confusion is the curve itself, because it is a p-curve of the surface.
  virtual VekBoolean IsTransferredSol() const = 0;
  // `checkExit`: the confusion must also end at the given place on the surface, not only on the curve.
  virtual void SetTryOnlyConfusion(const VekCrvParam& start, const VekSurParam& startUV, const VekCrvParam& end,
                                   const VekSurParam& endUV, VekBoolean checkExit, VekBoolean tryOnly) = 0;

  void GetCurveParam(VekCrvParam& out) const { out = GetCurveParam(); }
  void GetSurfaceParam(VekSurParam& out) const { out = GetSurfaceParam(); }
};
