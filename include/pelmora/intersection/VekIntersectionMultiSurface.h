#pragma once

#include "VekLists.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMultiSurface;
class VekTolerance;

// The place of a point on two grids of surfaces. The first index is the number of the grid.
struct VekMultiSurfaceLocation {
  int found[2] = {0, 0};  // 1: it lies on the grid
  double uv[2][2] = {};   // parameters of the cell's surface
  int cell[2][2] = {{-1, -1}, {-1, -1}};
};
using VekListPtrVekMultiSurfaceLocation = VekListPtr<VekMultiSurfaceLocation>;

// Computes the intersection curve of two grids of surfaces from one point to another, through given points between
// them.
//
// The result is a chain of curves, each on one pair of cells. Set the points, then the options, run once, and read the
// curves. Unless SetAllowExtrapolation forbids it, the grids and their NURBS surfaces may have grown after the run,
// even without a result. Created by VekCreateIntersectionMultiSurface (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekIntersectionMultiSurface : public VekGeoOperator {
 public:
  explicit VekIntersectionMultiSurface(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Pass points along the curve in their order, its first and its last one included, and then these two once more.
  // When the row lacks its ends, the curve may be lost. The two end points alone will do, too. All are copied.
  virtual void SetPoints(const VekListPtrVekMathPoint* points) = 0;
  virtual void SetReservedOption(void* option) = 0;  // ignored
  // Says that one of the grids (0 or 1) bounds a blend; the curve then follows it.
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

  // Append the result. The curves then belong to the caller.
  virtual void GetCurves(VekListPtrVekCurve* curves) = 0;
  virtual void GetEdgeCurves(VekListPtrVekEdgeCurve* curves) = 0;
  // Returns whether the curves lead from the first point to the last, through all points between them. `badPoint`: a
  // point that was missed: -1 the first, -2 the last, else the index of the point between them, from 0; -3 for none.
  // `reversed` is always 0.
  virtual uchar IsResultValid(int& badPoint, uchar& reversed) = 0;
  // After a search that could not go on: the borders it would have crossed, -1, 0 or 1 in u and v on both grids.
  virtual uchar GetIndexQuadruple(short directions[4]) = 0;
  // The places on the grids, one for each point. Given ones are borrowed; the caller deletes those that it reads.
  virtual uchar SetPointLocations(const VekListPtrVekMultiSurfaceLocation* locations) = 0;
  virtual uchar GetPointLocations(VekListPtrVekMultiSurfaceLocation* locations) = 0;

  // `interpolation` interpolates the given points, `hv` uses a track of places, and without both the curve is followed,
  // which may miss points. Null when a grid is missing.
  static VekIntersectionMultiSurface* CreateIntersectionMultiSurface(VekGeoFactory* factory,
                                                                     VekSoftwareConfiguration* configuration,
                                                                     VekMultiSurface* first, VekMultiSurface* second,
                                                                     uchar interpolation, uchar hv);
};

// Finds where the first and the last point lie among the others. `placement`: row 0 is (a, a + 1) for a place between
// two points, or (-1, a) at a point; row 1 is (b, b + 1) or (b, -1). Indices count from 0. `closed`: the points form a
// loop. `initExitSame`: both ends are one point; without a loop, that gives 2 and no places. Else returns 0.
PELMORA_EXPORT int VekIntersectionMultiSurface_OrderInitExit(VekGeoFactory* factory, VekListPtrVekMathPoint* points,
                                                             uchar& closed, uchar& initExitSame, int (*placement)[2]);
// The same for ends far from all segments; compares the angles under which these appear. Either end may be null.
PELMORA_EXPORT int VekIntersectionMultiSurfaceSW_OrderInitExitBackup(const VekMathPoint* init, const VekMathPoint* exit,
                                                                     const VekMathSetOfPointsND& samples,
                                                                     const VekTolerance& tolerance,
                                                                     int (*placement)[2]);
// Returns whether a point has an orthogonal projection on the segment from a to b, and its squared distance.
PELMORA_EXPORT bool VekIntersectionMultiSurfaceSW_CheckSegmentProjection(const VekMathPoint* point, const double* a,
                                                                         const double* b, const VekTolerance& tolerance,
                                                                         double& squareDistance);
