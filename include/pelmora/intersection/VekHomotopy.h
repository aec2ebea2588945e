#pragma once

#include <vector>

#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

// Base of the operators that follow a common point of surfaces and curves while these are offset. What they answer is
// the last point that was reached.
class PELMORA_EXPORT VekHomotopy : public VekGeoOperator {
 public:
  int GetDiagnostic() const { return ratio_ >= 1; }                   // 1: followed to the end
  double GetReachedRatio() const { return ratio_ < 0 ? 0 : ratio_; }  // of the way
  uchar HasExtended() const { return extended_; }                     // went beyond the limits of a support

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
      : VekGeoOperator(factory), configuration_(configuration) {}
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  virtual std::vector<double> GetPlace() const = 0;  // all its parameters, for the record

  const VekConfigurationRef configuration_;
  double ratio_ = -1;
  bool extended_ = false;
};
