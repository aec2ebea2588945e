#pragma once

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "pelmora/framework/VekGeoOperator.h"

// Pairs of places, one on each of two curves, between which the distance is least, greatest or constant among their
// neighbours: the segment between them is perpendicular to both curves. Ends and corners of the curves do not count.
// Works in space, or in the parameter plane of a surface.
//
// The farthest pair found is kept, too, and a maximum distance can end the search as soon as it is exceeded. A second
// run adds to the results of the first.
class PELMORA_EXPORT VekDistanceExtremaCrvCrv : public VekGeoOperator {
 public:
  explicit VekDistanceExtremaCrvCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetTolerance(double length) = 0;
  // Returns whether the distance is a bound: it must be above 0. `stopAbove`: the first pair beyond it ends the search.
  virtual VekBoolean SetMaxDistance(double distance, VekBoolean stopAbove) = 0;
  virtual void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) = 0;
  virtual void SetLinear(VekBoolean on) = 0;  // constant distances count only along parallel lines
  virtual void SetAuxiliaryFlag(VekBoolean on) = 0;
  virtual VekBoolean IsMaxDistanceReached() const = 0;
  virtual bool IsStoppedAboveMaxDistance() const = 0;
  // Returns 0, or 1 when a curve is missing. Without any pair, the result is the end farthest from the other curve.
  virtual int GetMaxDistance(VekCrvParam& first, VekCrvParam& second, double& distance) = 0;

  // The cursors start on the first item; Beginning... puts them before it.
  virtual int GetNumberOfExtrema() const = 0;
  virtual void BeginningExtremum() = 0;
  virtual bool NextExtremum() = 0;
  // Types are 0 least, 1 greatest, 2 constant. `mainType`: in the direction in which the distance changes most;
  // `secondType`: in the other one.
  virtual bool GetExtremum(VekCrvParam& first, VekCrvParam& second, double& distance, int* mainType = nullptr,
                           int* secondType = nullptr) = 0;
  virtual int GetNumberOfExtremumAreas() const = 0;
  virtual void BeginningExtremumArea() = 0;
  virtual bool NextExtremumArea() = 0;
  virtual bool GetExtremumArea(VekCrvParam& start1, VekCrvParam& start2, VekCrvParam& end1, VekCrvParam& end2,
                               double& distance) = 0;
  virtual void DisplayResults() = 0;  // for developers
};
