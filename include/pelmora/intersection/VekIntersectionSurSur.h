#pragma once

#include "VekBasicTypes.h"
#include "VekIntersectionSign.h"
#include "VekLists.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCartesianPoint;
class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekMathBox;
class VekMathSetOfLongs;
class VekMathSetOfPointsND;
class VekMathSetOfPointsNDTwoTangents;
class VekOzmAttribute;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekPointOnSurface;
class VekSetOfCrvParams;
class VekSetOfSurParams;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// Intersects two limited surfaces. Finds isolated points, curves, and regions in which the surfaces coincide. At the
// seam of a closed surface, a curve ends and another one continues it; so it is where the first derivatives of a
// surface jump, as between the arcs of many imported profiles. GetStartingPointsIndex tells which curves belong
// together.
//
// After a run, every cursor stands before the first solution: `while (op->NextCurve()) op->GetEdgeCurve();`. Getters
// called without a current solution raise InvalidGetUse, those called with another surface than the two operands
// InvalidArgument. Returned geometry belongs to the factory. A place is given as (u1, v1, u2, v2).
//
// Some functions have an effect only for intersections with starting points (VekCreateIntersectionWithInits). Created
// by VekCreateIntersection, VekCreateIntersectionPlnSur or VekCreateIntersectionWithInits
// (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekIntersectionSurSur : public VekGeoOperator {
 public:
  explicit VekIntersectionSurSur(VekGeoFactory* factory);
  ~VekIntersectionSurSur() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual int GetNumberOfPoints() = 0;
  virtual int GetNumberOfCurves() = 0;
  virtual int GetNumberOfCurveSolutions() = 0;
  virtual int GetNumberOfSurfaces() = 0;
  virtual void GetDefinitionPoints(VekMathSetOfPointsNDTwoTangents& track) = 0;  // of the current curve
  // For a curve with starting points, these give the places where it is singular, the ends without a starting point,
  // and the numbers of these ends.
  virtual void GetSingularPoints(VekSetOfCrvParams*& params) = 0;
  virtual void GetExitPoints(VekSetOfCrvParams*& params) = 0;
  virtual void GetExitPoint(int number, VekCrvParam& param) = 0;
  virtual VekMathSetOfLongs* GetExitNumero() = 0;
  virtual VekMathSetOfPointsND* GetInitPoints() = 0;
  // Judges the borders of the regions. Returns 1 when the surfaces are neither tangent nor clearly at an angle along
  // one of them. `gap`: 1 when a border has a gap above the resolution, 2 above a tenth of it.
  virtual int GetTangentDiagnostic(int* gap) = 0;

  // --- Points
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  virtual void GetSurParam(VekSurParam& onFirst, VekSurParam& onSecond) = 0;
  virtual VekPointOnSurface* GetPointOnSurface(VekSurface* surface) = 0;
  virtual VekCartesianPoint* GetCartesianPoint() = 0;

  // --- Curves. Their geometry is created by the first getter. `side` 0 is the first surface, 1 the second.
  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  virtual VekPCurve* GetPCurve(int side) = 0;
  virtual VekPCurve* GetPCurve(VekSurface* surface) = 0;
  virtual VekCurve* GetCurve() = 0;  // one curve in space
  // Both return the two p-curves as one curve. The first one gives no points: its arguments do not change.
  virtual VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) = 0;
  virtual VekEdgeCurve* GetEdgeCurve() = 0;
  // Returns Positive on the first surface, and Negative on the second, when the curve runs along the product of the
  // normals, first x second; the opposite signs when it runs against it. For surfaces that touch, returns SameDirection
  // or OppositeDirection, as their normals point.
  virtual VekIntersectionSign GetSignatureOn(VekSurface* surface) = 0;
  // Unknown where the surfaces touch without bending apart, as where a wall is level for a moment on its way through a
  // plane. They may cross there: who takes only what is True loses that line.
  virtual VekIntersectionCrossing GetCrossingOn(VekSurface* surface) = 0;
  // Gives the numbers of both ends of the curve. Curves with the same number meet there.
  virtual void GetStartingPointsIndex(int& start, int& end) = 0;

  // --- Regions. These functions return the outer borders of the current region as a chain; those of its holes are
  // among the curves. `sides`: for each border, whether the chain runs along it. `n1`, `n2`: the orientation of the
  // chain in the parameter plane of each surface. `first`, `last`: the numbers of the ends of each border. All arrays
  // belong to the operator.
  virtual void BeginningSurface() = 0;
  virtual uchar NextSurface() = 0;
  virtual VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2, int*& first, int*& last) = 0;
  virtual VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2) = 0;
  virtual VekListPtrVekPCurve GetSurfaceBoundaries(VekSurface* surface, short** sides, short* n) = 0;

  // --- Before a run
  // Replaces the second surface. But an operator made for two planes takes planes only. So may one for a plane with a
  // cylinder or a cone, and it then replaces its plane, also when that is the first surface: make a new one there.
  virtual void SetSurface(VekSurface* second) = 0;
  // Looks for what comes into the box, in space, and finds it as a whole. Some of what lies beside the box is found,
  // too. Two planes ignore it.
  virtual void SearchInBox(VekMathBox box) = 0;
  // Both set the limits, which are the current ones of the surfaces by default. Null keeps the former ones.
  virtual void SetLimits(VekSurLimits* first, VekSurLimits* second) = 0;
  virtual void HoldDomain(VekSurLimits* first, VekSurLimits* second) = 0;
  // Continues curves beyond the border of the other surface until they reach the border of this one.
  virtual void ReachBoundaryOf(int side) = 0;
  virtual void ReachBoundaryOf(VekSurface* surface) = 0;
  virtual void SetExtrapol(uchar on) = 0;  // for a plane and another surface: finds what ends a hair beyond the limits
  // Each pair of parameters is a starting point. `signs` and `tangents` (four values a point) may be null.
  virtual void SetStartingPoints(const VekSetOfSurParams& onFirst, const VekSetOfSurParams& onSecond,
                                 const VekIntersectionSign* signs, const double* tangents, uchar searchLoops) = 0;
  virtual void SetCanonicalPCurveOnPlane() = 0;  // for a plane and another surface: conics in the plane stay conics
  virtual void SetUnstableWarning() = 0;         // only recorded, like SetTangentSol
  // For intersections with starting points: curves go on there, curves that end elsewhere are left out, and points
  // beside the intersection are moved onto it.
  virtual void SetNonCutting(uchar on) = 0;
  virtual void SetOnlyBetweenInits(uchar on) = 0;
  virtual void SetConvergeInit(uchar on) = 0;
  virtual void SetTangentSol(uchar on) = 0;
  virtual void SetAttribute(VekSurface* surface, VekOzmAttribute* attribute);  // ignored
  virtual VekOzmAttribute* GetAttribute(VekSurface* surface);                  // null
  virtual void SetOptimizedAttribute();                                        // no effect
};
