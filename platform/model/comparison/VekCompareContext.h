#pragma once

#include "VekPooled.h"

class VekGeoFactory;
class VekOzmStream;
class VekSoftwareConfiguration;

// The conditions of a comparison. Refers to the configuration. With a tolerance of 1e-38 every bit must be equal.
class PELMORA_EXPORT VekCompareContext : public VekPooled {
 public:
  VekCompareContext(VekSoftwareConfiguration* configuration, double tolerance);
  ~VekCompareContext();
  VekCompareContext(const VekCompareContext&) = delete;
  VekCompareContext& operator=(const VekCompareContext&) = delete;
  void Stream(VekOzmStream& stream) const;
  void UnStream(VekGeoFactory* factory, VekOzmStream& stream);
  VekSoftwareConfiguration* GetConfiguration() const { return configuration_; }
  double GetTolerance() const { return tolerance_; }

 private:
  VekSoftwareConfiguration* configuration_;
  double tolerance_;
};
