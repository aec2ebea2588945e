#pragma once

#include <memory>

#include "pelmora/blend/VekSectionTool.h"

class VekCurve;
class VekLaw;
class VekMathFunctionX;
class VekSpineLaw;

// Describes a fillet whose sections lie in planes across one spine, and whose radius varies along another one. The
// mapping converts the parameter of the radius spine into that of the radius law; see VekVariableFilletTool.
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
  const VekMathFunctionX* GetRadiusFunction() const;  // a function of the radius spine's parameter; belongs to the tool

  int GetCutterDimension(CutterType) const override { return 16; }
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  VekCurve *const circleSpine_, *const radiusSpine_;
  const std::unique_ptr<VekSpineLaw> radius_;
};
