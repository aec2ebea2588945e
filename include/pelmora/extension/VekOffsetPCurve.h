#pragma once

#include "VekCrvLimits.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekPCurve;
class VekSurface;

// Carries a curve on a surface over to an offset of that surface. There is no result when the target is not an offset
// of the surface of the curve. Created by VekCreateOffsetPCurve (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekOffsetPCurve : public VekGeoOperator {
 public:
  VekOffsetPCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve,
                  const VekCrvLimits& limits, const VekSurface* target);

  VekPCurve* GetResult() const { return result_; }
  // Give the maps from the parameters of the surface and of the curve to those of the offset. They return false, and
  // write nothing, when the parameters are the same.
  bool GetLinearTransfoUV(VekMathTransformation2D& map) const;
  bool GetLinearTransfoW(VekMathTransformation1D& map) const;
  bool IsIsoParametricUV() const { return isSameUV_; }
  bool IsIsoParametricW() const;
  void Report(const VekCrvParam& onInput, VekCrvParam& onResult) const;
  short GetRelativeOrientation() const;  // 1 when the result runs like the input, else -1

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  bool FindMap();

  VekConfigurationRef configuration_;
  const VekPCurve* curve_;
  VekCrvLimits limits_;
  VekSurface* target_;
  bool isSameUV_ = true;
  VekMathTransformation2D mapUV_;
  VekMathTransformation1D mapW_;
  VekPCurve* result_ = nullptr;
};
