#pragma once

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "pelmora/framework/VekGeoOperator.h"

// Finds the pairs of places on two curves at which the distance is a local minimum, a local maximum or constant: the
// segment between them is perpendicular to both curves. Ends and corners of the curves are not considered. The operator
// works in space, or in the parameter plane of a surface.
//
// GetMaxDistance returns the farthest pair found. With a maximum distance, the search can stop at the first pair that
// exceeds it. A second run adds its results to those of the first. Created by CreateVekDistanceExtremaCrvCrv or
// CreateVekDistanceExtremaPCrvPCrv (pelmora/factories/DistanceFactories.h).
class PELMORA_EXPORT VekDistanceExtremaCrvCrv : public VekGeoOperator {
 public:
  explicit VekDistanceExtremaCrvCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetTolerance(double length) = 0;
  // Returns whether the distance is accepted (above 0). `stopAbove`: the search ends at the first farther pair.
  virtual VekBoolean SetMaxDistance(double distance, VekBoolean stopAbove) = 0;
  virtual void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) = 0;
  // Records then mark a distance as constant between parallel lines only. The types in the results stay as they are.
  virtual void SetLinear(VekBoolean on) = 0;
  virtual void SetAuxiliaryFlag(VekBoolean on) = 0;
  virtual VekBoolean IsMaxDistanceReached() const = 0;
  virtual bool IsStoppedAboveMaxDistance() const = 0;
  // Gives the farthest pair, or else the end that is farthest from the other curve. Returns 1 without a curve.
  virtual int GetMaxDistance(VekCrvParam& first, VekCrvParam& second, double& distance) = 0;

  // After a run the cursors stand on the first item; Beginning... puts them before it.
  virtual int GetNumberOfExtrema() const = 0;
  virtual void BeginningExtremum() = 0;
  virtual bool NextExtremum() = 0;
  // The types are 0 minimum, 1 maximum, 2 constant. `mainType`: the type in the direction in which the distance changes
  // most; `secondType`: in the direction across it.
  virtual bool GetExtremum(VekCrvParam& first, VekCrvParam& second, double& distance, int* mainType = nullptr,
                           int* secondType = nullptr) = 0;
  virtual int GetNumberOfExtremumAreas() const = 0;
  virtual void BeginningExtremumArea() = 0;
  virtual bool NextExtremumArea() = 0;
  virtual bool GetExtremumArea(VekCrvParam& start1, VekCrvParam& start2, VekCrvParam& end1, VekCrvParam& end2,
                               double& distance) = 0;
  virtual void DisplayResults() = 0;  // for developers
};
