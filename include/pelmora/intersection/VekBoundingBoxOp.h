#pragma once

#include "VekMathBox.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekSurface;

// Computes the bounding box of a limited surface. It is an operator, so that runs can be recorded and compared.
class PELMORA_EXPORT VekBoundingBoxOp : public VekGeoOperator {
 public:
  VekBoundingBoxOp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetLimits(const VekSurLimits& limits) { limits_ = limits; }  // the current ones by default
  void GetBox(VekMathBox& box) const { box = box_; }                // empty for empty limits

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  using VekGeoOperator::DumpOutput;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput&) override { return VekCheckOK; }
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  const VekConfigurationRef configuration_;
  VekSurface* const surface_;
  VekSurLimits limits_;
  VekMathBox box_;
};
