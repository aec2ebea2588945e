#pragma once

#include <memory>

#include "pelmora/framework/VekGeoOperator.h"

class VekBreakPCurveImport;
class VekFrFNurbsMultiForm;

// Cuts an imported curve in a run that can be recorded.
class VekBreakPCurveImportOpe : public VekGeoOperator {
 public:
  explicit VekBreakPCurveImportOpe(VekBreakPCurveImport& job) : VekGeoOperator(nullptr), job_(job) {}
  ~VekBreakPCurveImportOpe() override;
  static VekOzmOperator* Read(VekOzmStream& stream);  // null when the record holds no curve

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) override;

 protected:
  int RunOperator() override;

 private:
  VekBreakPCurveImport& job_;
  std::unique_ptr<VekFrFNurbsMultiForm> ownedCurve_;  // both of a replay
  std::unique_ptr<VekBreakPCurveImport> ownedJob_;
};
