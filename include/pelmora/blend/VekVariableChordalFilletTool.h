#pragma once

#include <memory>

#include "pelmora/blend/VekSectionTool.h"

class VekCurve;
class VekLaw;
class VekMathFunctionX;
class VekSpineLaw;

// Describes a fillet whose contacts have a distance from each other that varies along a spine. See
// VekVariableFilletTool for the laws. If a law is missing, the tool has no chord.
class PELMORA_EXPORT VekVariableChordalFilletTool : public VekSectionTool {
 public:
  VekVariableChordalFilletTool(VekSoftwareConfiguration* configuration, VekCurve* spine, VekLaw* chord,
                               VekLaw* mapping);
  ~VekVariableChordalFilletTool() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekVariableChordalFilletTool_MetaClass() { return StaticMetaClass(); }

  int GetType() const override { return VekVariableChordalFilletToolType; }
  VekCurve* GetSpine() const { return spine_; }
  VekLaw* GetChord() const;
  VekLaw* GetMapping() const;
  const VekMathFunctionX* GetChordFunction() const;  // a function of the spine's parameter; belongs to the tool
  void SetG2Section() { sectionType_ = 2; }
  // See VekVariableFilletTool.
  bool IsToolConstantAtPoint(double t) const;
  bool IsToolConstantOnDomain(double& t0, double& t1) const;

  int GetCutterDimension(CutterType) const override { return 15; }
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  VekCurve* const spine_;
  const std::unique_ptr<VekSpineLaw> chord_;
};
