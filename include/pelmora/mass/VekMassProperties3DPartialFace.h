#pragma once

#include <memory>

#include "VekCrvParam.h"
#include "pelmora/framework/VekGeoOperator.h"
#include "pelmora/mass/VekMassProperties3D.h"
#include "pelmora/mass/VekMassProperties3DInfo.h"

// Adds one p-curve to the computation of the mass properties of its face. It is an operator, so that this step can be
// recorded, together with the state of the computation before it.
class PELMORA_EXPORT VekMassProperties3DPartialFace : public VekGeoOperator {
 public:
  // `edgeTag`, `faceTag`: for the caller's use. `ownsComputation`: the operator deletes the computation.
  VekMassProperties3DPartialFace(VekGeoFactory* factory, VekMassProperties3D* computation, short isNewLoop, short side,
                                 VekPCurve* curve, const VekCrvParam& start, const VekCrvParam& end, int edgeTag,
                                 int faceTag, bool ownsComputation);
  ~VekMassProperties3DPartialFace() override;

  void SetGlobalContext(const VekMassPropertiesGlobalContext& context) { context_ = context; }  // for CheckOutput alone
  void GetResult(VekMassProperties3DInfo& result) const { result = result_; }

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;  // against the global context
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekMassProperties3DPartialFace* Read(VekOzmStream& stream);

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;

 private:
  void DumpResult(VekOzmOutput& out, const VekMassProperties3DInfo& result) const;

  VekMassProperties3D* computation_;
  std::unique_ptr<VekMassProperties3D> owned_;
  short isNewLoop_, side_;
  VekPCurve* curve_;
  VekCrvParam start_, end_;
  int edgeTag_, faceTag_;
  VekMassPropertiesGlobalContext context_;
  VekMassProperties3DInfo result_;
};
