#pragma once

#include "VekCrvLimits.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekPCurve;
class VekSurface;

// Takes a curve on a surface over to an offset of that surface. Without a result the curve and the surface do not
// belong together.
class PELMORA_EXPORT VekOffsetPCurve : public VekGeoOperator {
 public:
  VekOffsetPCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve,
                  const VekCrvLimits& limits, const VekSurface* target);

  VekPCurve* GetResult() const { return result_; }
  // How the parameters of the surfaces and of the curves correspond; false, and nothing written, where they are the
  // same.
  bool GetLinearTransfoUV(VekMathTransformation2D& map) const;
  bool GetLinearTransfoW(VekMathTransformation1D& map) const;
  bool IsIsoParametricUV() const { return isSameUV_; }
  bool IsIsoParametricW() const;
  void Report(const VekCrvParam& onInput, VekCrvParam& onResult) const;
  short GetRelativeOrientation() const;  // of the result to the input: 1 or -1

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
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
