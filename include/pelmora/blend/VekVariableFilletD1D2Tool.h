#pragma once

#include <memory>

#include "pelmora/blend/VekConnectTool.h"

class VekCompositeLaw;
class VekCurve;
class VekFilletVariousParameters;
class VekMathFunctionX;
class VekSpineLaw;

// Describes a fillet whose two distances from the edge vary along a spine, each by its own law and mapping; see
// VekVariableFilletTool. Curve and options are borrowed. All four laws are needed.
class PELMORA_EXPORT VekVariableFilletD1D2Tool : public VekConnectTool {
 public:
  VekVariableFilletD1D2Tool(VekSoftwareConfiguration* configuration, VekCurve* spine, VekCompositeLaw* distance1,
                            VekCompositeLaw* distance2, VekCompositeLaw* mapping1, VekCompositeLaw* mapping2,
                            VekFilletVariousParameters* options);
  ~VekVariableFilletD1D2Tool() override;

  int GetType() const override { return VekVariableFilletD1D2ToolType; }
  VekCurve* GetSpine() const { return spine_; }
  VekCompositeLaw* GetDistance1() const { return distances_[0]; }
  VekCompositeLaw* GetDistance2() const { return distances_[1]; }
  VekCompositeLaw* GetMapping1() const { return mappings_[0]; }
  VekCompositeLaw* GetMapping2() const { return mappings_[1]; }
  const VekMathFunctionX* GetDistanceFunction1() const;  // a function of the spine's parameter; belongs to the tool
  const VekMathFunctionX* GetDistanceFunction2() const;
  VekFilletVariousParameters* GetFilletVariousParameters() const { return options_; }

  int GetCutterDimension(CutterType) const override { return 14; }
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;  // the options are not recorded

 private:
  VekCurve* const spine_;
  VekCompositeLaw *const distances_[2], *const mappings_[2];
  VekFilletVariousParameters* const options_;
  std::unique_ptr<VekSpineLaw> laws_[2];  // null when one is missing
};
