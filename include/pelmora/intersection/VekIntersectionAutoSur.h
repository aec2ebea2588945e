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

// Finds where a surface intersects itself: the points of space that belong to two different parameters. There are
// points, curves, and regions where it lies on itself. Seams and poles are not reported.
//
// After a run, each cursor stands before the first solution. Getters called without a current solution raise
// InvalidGetUse.
class PELMORA_EXPORT VekIntersectionAutoSur : public VekGeoOperator {
 public:
  explicit VekIntersectionAutoSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Sets the surface with its limits, and deletes all results. Ignores the same surface, unless `force` is set.
  virtual void SetSurface(VekSurface* surface, uchar force) = 0;
  virtual void SetSurLimits(const VekSurLimits& limits) = 0;  // those of another surface raise InvalidArgument

  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  virtual VekPointOnSurface* GetPointOnSurface(int side) = 0;  // `side`: 0 for the first parameter, 1 for the second
  virtual void GetSurParam(VekSurParam& first, VekSurParam& second) = 0;
  virtual VekCartesianPoint* GetCartesianPoint() = 0;

  virtual int GetNumberOfCurves() = 0;
  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  virtual VekEdgeCurve* GetEdgeCurve() = 0;                       // on two p-curves of the surface
  virtual VekIntersectionSign GetSignatureOn(short side) = 0;     // 1 or 2
  virtual VekIntersectionCrossing GetCrossingOn(short side) = 0;  // not computed
  virtual void GetStartingPointsIndex(int& start, int& end) = 0;  // no effect

  virtual int GetNumberOfSurfaces() = 0;
  virtual void BeginningSurface() = 0;
  virtual uchar NextSurface() = 0;
  // Returns the closed chain of edges around the current region. `senses`: for each edge 1 when the chain runs along
  // it, -1 against it. `onFirst`, `onSecond`: 1 for a counter-clockwise chain in (u, v). The caller deletes the arrays.
  virtual VekListPtrVekEdgeCurve GetSurfaceBoundaries(short*& senses, short& onFirst, short& onSecond, int*& starts,
                                                      int*& ends) = 0;
};
