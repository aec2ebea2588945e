#pragma once

#include <memory>

#include "pelmora/blend/VekSectionTool.h"

class VekCurve;
class VekLaw;
class VekMathFunctionX;
class VekSpineLaw;

// A fillet whose contacts are a distance apart that varies along a spine; for the laws see VekVariableFilletTool. With
// a law missing the tool is empty.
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
  const VekMathFunctionX* GetChordFunction() const;  // by the spine's parameter; the tool's
  void SetG2Section() { sectionType_ = 2; }
  // As those of VekVariableFilletTool.
  bool IsToolConstantAtPoint(double t) const;
  bool IsToolConstantOnDomain(double& t0, double& t1) const;

  int GetCutterDimension(CutterType) const override { return 15; }
  const VekString* GetOperatorId() override;
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  VekCurve* const spine_;
  const std::unique_ptr<VekSpineLaw> chord_;
};
