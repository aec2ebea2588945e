#pragma once

#include "VekLists.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMultiSurface;
class VekTolerance;

// Where a point lies on two grids of surfaces; every first index is the grid.
struct VekMultiSurfaceLocation {
  int found[2] = {0, 0};  // 1: it lies on the grid
  double uv[2][2] = {};   // parameters of the cell's surface
  int cell[2][2] = {{-1, -1}, {-1, -1}};
};
using VekListPtrVekMultiSurfaceLocation = VekListPtr<VekMultiSurfaceLocation>;

// The curve in which two grids of surfaces meet, from one point to another through given points between them.
//
// The result is a row of curves, each on one pair of cells and each beginning where the last one ended. Create, give
// the points, then the options, run once, take the curves. Where extrapolation is allowed, the grids may be longer
// after the run, whatever its result.
class PELMORA_EXPORT VekIntersectionMultiSurface : public VekGeoOperator {
 public:
  explicit VekIntersectionMultiSurface(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // The points to pass in their order, then the first and the last point of the curve. They are copied.
  virtual void SetPoints(const VekListPtrVekMathPoint* points) = 0;
  virtual void SetReservedOption(void* option) = 0;  // ignored
  // One of the grids (0 or 1) bounds a blend: the curve follows it.
  virtual void SetBoundMode(uchar on, int multiSurface) = 0;
  virtual void SetSingularPassingPoints(uchar first, uchar last) = 0;  // after the points
  virtual void SetValueOption1(double value) = 0;                      // both are only recorded
  virtual void SetValueOption2(double value) = 0;
  virtual void SetKeepReconvergedInit(uchar on) = 0;
  virtual void SetInitTolerance(const double& tolerance) = 0;  // both are only recorded, too
  virtual void SetExitTolerance(const double& tolerance) = 0;
  virtual void SetReservedFlag(uchar on) = 0;  // ignored
  virtual void SetAllowExtrapolation(uchar nurbs, uchar offset) = 0;
  virtual void UnsetInterpolationBackup() = 0;

  // Append the result. The curves are the caller's from then on.
  virtual void GetCurves(VekListPtrVekCurve* curves) = 0;
  virtual void GetEdgeCurves(VekListPtrVekEdgeCurve* curves) = 0;
  // Whether the curves run from the first point to the last and through those between them. `badPoint`: -3 none, -1 the
  // first, -2 the last, else the point to pass, from 0. `reversed` is 0: they never run from the last point to the
  // first.
  virtual uchar IsResultValid(int& badPoint, uchar& reversed) = 0;
  // After a walk that found no way on: across which borders it would have gone, -1, 0 or 1 in u and v on both grids.
  virtual uchar GetIndexQuadruple(short directions[4]) = 0;
  // Where the points lie, as far as it is known: one record for each, borrowed. Those read are the caller's.
  virtual uchar SetPointLocations(const VekListPtrVekMultiSurfaceLocation* locations) = 0;
  virtual uchar GetPointLocations(VekListPtrVekMultiSurfaceLocation* locations) = 0;

  // With `interpolation` the curve is made between the points given, else with `hv` from a track of places, else by a
  // walk that may leave points out. Null when a grid is missing.
  static VekIntersectionMultiSurface* CreateIntersectionMultiSurface(VekGeoFactory* factory,
                                                                     VekSoftwareConfiguration* configuration,
                                                                     VekMultiSurface* first, VekMultiSurface* second,
                                                                     uchar interpolation, uchar hv);
};

// Where the first and the last point lie among the points to pass: row 0 (a, a + 1) between two of them or (-1, a) on
// one, row 1 (b, b + 1) or (b, -1); all counted from 0. `closed`: the points to pass form a loop; `initExitSame`: both
// ends are one. 2, and no places, when they are one and there is no loop; else 0.
PELMORA_EXPORT int VekIntersectionMultiSurface_OrderInitExit(VekGeoFactory* factory, VekListPtrVekMathPoint* points,
                                                             uchar& closed, uchar& initExitSame, int (*placement)[2]);
// The same by the angle under which an end sees the segments, for ends far from all of them. Either may be null.
PELMORA_EXPORT int VekIntersectionMultiSurfaceSW_OrderInitExitBackup(const VekMathPoint* init, const VekMathPoint* exit,
                                                                     const VekMathSetOfPointsND& samples,
                                                                     const VekTolerance& tolerance,
                                                                     int (*placement)[2]);
// Whether a point has a foot on the segment from a to b, and how far it is.
PELMORA_EXPORT bool VekIntersectionMultiSurfaceSW_CheckSegmentProjection(const VekMathPoint* point, const double* a,
                                                                         const double* b, const VekTolerance& tolerance,
                                                                         double& squareDistance);
