#pragma once

#include <memory>

#include "pelmora/blend/VekConnectTool.h"

class VekCurve;
class VekLaw;
class VekMathFunctionX;
class VekSpineLaw;

// Describes a swept surface whose sections are circles with a radius that varies along a spine. See
// VekVariableFilletTool for the laws.
class PELMORA_EXPORT VekVariableSweepCircleTool : public VekConnectTool {
 public:
  VekVariableSweepCircleTool(VekSoftwareConfiguration* configuration, VekCurve* radiusSpine, VekLaw* radius,
                             VekLaw* mapping);
  ~VekVariableSweepCircleTool() override;

  int GetType() const override { return VekVariableSweepCircleToolType; }
  VekCurve* GetRadiusSpine() const { return radiusSpine_; }
  VekLaw* GetRadius() const;
  VekLaw* GetMapping() const;
  const VekMathFunctionX* GetRadiusFunction() const;  // a function of the spine's parameter; belongs to the tool

  int GetCutterDimension(CutterType) const override { return 15; }
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  VekCurve* const radiusSpine_;
  const std::unique_ptr<VekSpineLaw> radius_;
};
