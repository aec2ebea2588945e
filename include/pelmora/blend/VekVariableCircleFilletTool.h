#pragma once

#include <memory>

#include "pelmora/blend/VekSectionTool.h"

class VekCurve;
class VekLaw;
class VekMathFunctionX;
class VekSpineLaw;

// A fillet whose sections stand across one spine, while their radius varies along another. The mapping leads from the
// radius spine to the radius law; for the laws see VekVariableFilletTool.
class PELMORA_EXPORT VekVariableCircleFilletTool : public VekSectionTool {
 public:
  VekVariableCircleFilletTool(VekSoftwareConfiguration* configuration, VekCurve* circleSpine, VekCurve* radiusSpine,
                              VekLaw* radius, VekLaw* mapping);
  ~VekVariableCircleFilletTool() override;

  int GetType() const override { return VekVariableCircleFilletToolType; }
  VekCurve* GetCircleSpine() const { return circleSpine_; }
  VekCurve* GetRadiusSpine() const { return radiusSpine_; }
  VekLaw* GetRadius() const;
  VekLaw* GetMapping() const;
  const VekMathFunctionX* GetRadiusFunction() const;  // by the radius spine's parameter; the tool's

  int GetCutterDimension(CutterType) const override { return 16; }
  const VekString* GetOperatorId() override;
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  VekCurve *const circleSpine_, *const radiusSpine_;
  const std::unique_ptr<VekSpineLaw> radius_;
};
