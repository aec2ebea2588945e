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

// Where two surfaces meet, inside limits of both: in isolated points, along curves, and over regions where they lie on
// each other. Where a curve crosses the seam of a closed surface, it ends, and another one goes on.
//
// After Run every cursor stands before the first solution: `while (op->NextCurve()) op->GetEdgeCurve();`. Reading
// without a current solution raises InvalidGetUse, a surface that is no operand InvalidArgument. Returned geometry
// belongs to the factory. A place of the intersection is given by the parameters on both surfaces, (u1, v1, u2, v2).
//
// Some operations serve only intersections with starting points; all others ignore them.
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
  // Of the current curve, when starting points were given: where it is singular, where it ends without one, and the
  // numbers of these ends.
  virtual void GetSingularPoints(VekSetOfCrvParams*& params) = 0;
  virtual void GetExitPoints(VekSetOfCrvParams*& params) = 0;
  virtual void GetExitPoint(int number, VekCrvParam& param) = 0;
  virtual VekMathSetOfLongs* GetExitNumero() = 0;
  virtual VekMathSetOfPointsND* GetInitPoints() = 0;
  // Quality of the regions' borders. 1: the surfaces are neither tangent nor clearly at an angle along one of them.
  // `gap` receives 1 when a border is wider than the resolution, 2 when wider than a tenth of it.
  virtual int GetTangentDiagnostic(int* gap) = 0;

  // --- Points
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  virtual void GetSurParam(VekSurParam& onFirst, VekSurParam& onSecond) = 0;
  virtual VekPointOnSurface* GetPointOnSurface(VekSurface* surface) = 0;
  virtual VekCartesianPoint* GetCartesianPoint() = 0;

  // --- Curves. Their geometry is computed when first asked for. `side` 0 is the first surface, 1 the second.
  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  virtual VekPCurve* GetPCurve(int side) = 0;
  virtual VekPCurve* GetPCurve(VekSurface* surface) = 0;
  virtual VekCurve* GetCurve() = 0;                                                                // one curve in space
  virtual VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) = 0;  // leaves both points
  virtual VekEdgeCurve* GetEdgeCurve() = 0;  // both p-curves as one curve
  // Positive on the first surface, and negative on the second, where the curve runs along the product of their normals,
  // first x second; the other way round where it runs against it. SameDirection and OppositeDirection for surfaces that
  // touch, by the sense of their normals.
  virtual VekIntersectionSign GetSignatureOn(VekSurface* surface) = 0;
  virtual VekIntersectionCrossing GetCrossingOn(VekSurface* surface) = 0;
  // Numbers of the curve's ends: curves that share one meet there.
  virtual void GetStartingPointsIndex(int& start, int& end) = 0;

  // --- Regions. Borders are appended in the order of their chain. `sides` receives for each whether the chain follows
  // it, n1 and n2 the sense of the chain in the parameter plane of each surface, first and last the numbers of its
  // ends; all arrays stay the operator's.
  virtual void BeginningSurface() = 0;
  virtual uchar NextSurface() = 0;
  virtual VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2, int*& first, int*& last) = 0;
  virtual VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2) = 0;
  virtual VekListPtrVekPCurve GetSurfaceBoundaries(VekSurface* surface, short** sides, short* n) = 0;

  // --- Before a run
  virtual void SetSurface(VekSurface* second) = 0;
  virtual void SearchInBox(VekMathBox box) = 0;
  // By default the current limits of the surfaces. Null keeps those set. Both operations do the same.
  virtual void SetLimits(VekSurLimits* first, VekSurLimits* second) = 0;
  virtual void HoldDomain(VekSurLimits* first, VekSurLimits* second) = 0;
  // Curves go on over the border of the other surface until they reach the one of this surface.
  virtual void ReachBoundaryOf(int side) = 0;
  virtual void ReachBoundaryOf(VekSurface* surface) = 0;
  virtual void SetExtrapol(uchar on) = 0;
  // One starting point for each pair of parameters. Signs may be null; tangents too, else four values for every point.
  virtual void SetStartingPoints(const VekSetOfSurParams& onFirst, const VekSetOfSurParams& onSecond,
                                 const VekIntersectionSign* signs, const double* tangents, uchar searchLoops) = 0;
  virtual void SetCanonicalPCurveOnPlane() = 0;
  virtual void SetUnstableWarning() = 0;
  virtual void SetNonCutting(uchar on) = 0;
  virtual void SetOnlyBetweenInits(uchar on) = 0;
  virtual void SetConvergeInit(uchar on) = 0;
  virtual void SetTangentSol(uchar on) = 0;
  virtual void SetAttribute(VekSurface* surface, VekOzmAttribute* attribute);  // ignored
  virtual VekOzmAttribute* GetAttribute(VekSurface* surface);                  // null
  virtual void SetOptimizedAttribute();                                        // no effect
};
