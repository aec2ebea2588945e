#pragma once

#include "VekCompareResult.h"
#include "VekOzmVirtual.h"
#include "VekRawColl.h"

class VekCompareContext;
class VekGeoFactory;
class VekGeometry;

// Compares two objects by their definitions, including the parameterisation, and by everything that they are built on.
// Objects of different types are different. Limits are compared only on request. Each pair is compared once as long as
// the options and both objects stay the same.
class PELMORA_EXPORT VekCompareGeometry : public VekOzmVirtual {
 public:
  static VekCompareGeometry* CreateCompareGeometry(const VekCompareContext* context);  // the caller deletes it

  void SetFirstGeometry(const VekGeometry* first) { first_ = first; }
  void SetSecondGeometry(const VekGeometry* second) { second_ = second; }
  void SetGeometries(const VekGeometry* first, const VekGeometry* second) { first_ = first, second_ = second; }
  const VekGeometry* GetFirstGeometry() const { return first_; }
  const VekGeometry* GetSecondGeometry() const { return second_; }
  const VekCompareContext* GetContext() const { return context_; }

  // Off by default, except the extrapolated geometry: a NURBS or spline that equals the other over its own range.
  void SetCheckCurrentLimits(int on) { options_.currentLimits = on; }
  void SetCheckCircleMaxLimits(int on) { options_.circleMaxLimits = on; }
  void SetCheckExtrapolatedGeometry(int on) { options_.extrapolated = on; }
  void SetCheckMaximumLimits(int on) { options_.maximumLimits = on; }
  void SetStoreSameComparedGeometries(int on) { options_.storeSame = on; }
  int GetCheckCurrentLimits() const { return options_.currentLimits; }
  int GetCheckCircleMaxLimits() const { return options_.circleMaxLimits; }
  int GetCheckExtrapolatedGeometry() const { return options_.extrapolated; }
  int GetCheckMaximumLimits() const { return options_.maximumLimits; }
  int GetStoreSameComparedGeometries() const { return options_.storeSame; }

  virtual int Run() = 0;  // the outcome as a number
  const VekCompareResult* GetResult() const { return &result_; }
  VekCompareGeometryOutcome GetOutcome() const { return result_.outcome; }

  virtual int GetNumSameComparedGeometries() const = 0;  // pairs found the same, when they are stored; from 1
  virtual void GetSameComparedGeometries(int i, const VekGeometry*& first, const VekGeometry*& second) const = 0;
  virtual void ClearSameComparedGeometries() = 0;
  virtual int GetNumberOfCacheEntries() const = 0;
  virtual int GetCacheEntry(int i, int& tag1, int& tag2,
                            VekCompareGeometryOutcome& outcome) const = 0;  // from 1; 0: none
  // Integers over all pairs, independent of the order of comparison; the last one may vary. Returns their number.
  virtual int GetCheckSum(VekGeoFactory* factory, VekRawCollint& sums) const = 0;

 protected:
  struct Options {
    int currentLimits = 0, circleMaxLimits = 0, extrapolated = 1, maximumLimits = 0, storeSame = 0;
    bool operator==(const Options&) const = default;
  };
  explicit VekCompareGeometry(const VekCompareContext* context) : context_(context) {}
  const VekCompareContext* context_;
  const VekGeometry* first_ = nullptr;
  const VekGeometry* second_ = nullptr;
  Options options_;
  VekCompareResult result_;
};
