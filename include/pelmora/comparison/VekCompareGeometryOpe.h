#pragma once

#include "VekCompareResult.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCompareContext;
class VekGeometry;
class VekSoftwareConfiguration;

// Finds out whether two points, curves or surfaces of one factory are the same, different, or the same except that one
// was extrapolated. The context contains the tolerance, and remembers pairs that were compared before. Created by
// CreateVekCompareGeometry (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekCompareGeometryOpe : public VekGeoOperator {
 public:
  explicit VekCompareGeometryOpe(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;

  virtual VekSoftwareConfiguration* GetConfiguration() const = 0;
  virtual const VekGeometry* GetFirstGeometry() const = 0;
  virtual const VekGeometry* GetSecondGeometry() const = 0;
  virtual bool GetCheckCurrentLimits() const = 0;
  virtual bool GetCheckCircleMaxLimits() const = 0;
  virtual bool GetCheckExtrapolatedGeometry() const = 0;
  virtual bool GetCheckMaximumLimits() const = 0;
  virtual const VekCompareContext* GetContext() const = 0;
  virtual const VekCompareResult* GetResult() const = 0;
  virtual VekCompareGeometryOutcome GetOutcome() const = 0;
  // The pairs that were found to be the same, counted from 1. They are kept only after SetStoreSameComparedGeometries.
  virtual bool GetStoreSameComparedGeometries() const = 0;
  virtual int GetNumSameComparedGeometries() const = 0;
  virtual void GetSameComparedGeometries(int index, const VekGeometry*& first, const VekGeometry*& second) const = 0;
  virtual void SetFirstGeometry(const VekGeometry* first) = 0;
  virtual void SetSecondGeometry(const VekGeometry* second) = 0;
  virtual void SetGeometries(const VekGeometry* first, const VekGeometry* second) = 0;
  virtual void SetCheckCurrentLimits(bool on) = 0;
  virtual void SetCheckCircleMaxLimits(bool on) = 0;
  virtual void SetCheckExtrapolatedGeometry(bool on) = 0;
  virtual void SetCheckMaximumLimits(bool on) = 0;
  virtual void SetStoreSameComparedGeometries(bool on) = 0;
  virtual void ClearSameComparedGeometries() = 0;
};
