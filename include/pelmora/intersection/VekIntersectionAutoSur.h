#pragma once

#include "VekIntersectionSign.h"
#include "VekLists.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCartesianPoint;
class VekEdgeCurve;
class VekPointOnSurface;
class VekSurLimits;
class VekSurParam;
class VekSurface;

// Where a surface intersects itself: the places of space that it reaches from two different parameters. They form
// curves, single points, and regions where the surface lies on itself. The seam of a closed surface and the pole of a
// pointed one are no such places.
//
// After a run each cursor stands before the first solution. A getter without a current solution raises InvalidGetUse.
class PELMORA_EXPORT VekIntersectionAutoSur : public VekGeoOperator {
 public:
  explicit VekIntersectionAutoSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Forgets all results and takes the limits of the surface; for the same one only with `force`.
  virtual void SetSurface(VekSurface* surface, uchar force) = 0;
  virtual void SetSurLimits(const VekSurLimits& limits) = 0;  // InvalidArgument for those of another surface

  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  virtual VekPointOnSurface* GetPointOnSurface(int side) = 0;  // by the first or the second parameter; 0 or 1
  virtual void GetSurParam(VekSurParam& first, VekSurParam& second) = 0;
  virtual VekCartesianPoint* GetCartesianPoint() = 0;

  virtual int GetNumberOfCurves() = 0;
  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  virtual VekEdgeCurve* GetEdgeCurve() = 0;                       // on two p-curves of the surface
  virtual VekIntersectionSign GetSignatureOn(short side) = 0;     // 1 or 2
  virtual VekIntersectionCrossing GetCrossingOn(short side) = 0;  // not computed: always unset
  virtual void GetStartingPointsIndex(int& start, int& end) = 0;  // no effect

  virtual int GetNumberOfSurfaces() = 0;
  virtual void BeginningSurface() = 0;
  virtual uchar NextSurface() = 0;
  // The closed chain around the current region; `senses` are 1 where it follows an edge, -1 against it. `onFirst`,
  // `onSecond`: 1 where it runs counter-clockwise in the parameter plane. The caller deletes the arrays.
  virtual VekListPtrVekEdgeCurve GetSurfaceBoundaries(short*& senses, short& onFirst, short& onSecond, int*& starts,
                                                      int*& ends) = 0;
};
