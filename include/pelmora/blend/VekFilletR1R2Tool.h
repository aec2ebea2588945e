/*
 * Holds two independent radii that can be replaced after construction, and answers the queries of
 * VekConnectTool for this kind of fillet.
 */
#pragma once

#include "pelmora/blend/VekConnectTool.h"

// Describes a fillet with a different radius at each support.
class PELMORA_EXPORT VekFilletR1R2Tool : public VekConnectTool {
 public:
  VekFilletR1R2Tool(VekSoftwareConfiguration* configuration, double radius1, double radius2);

  int GetType() const override { return VekFilletR1R2ToolType; }
  double GetRadius1() const { return radius1_; }
  // Stores the value as given; the other radius stays as it is.
  void SetRadius1(double radius) { radius1_ = radius; }
  double GetRadius2() const { return radius2_; }
  void SetRadius2(double radius) { radius2_ = radius; }

  // The same for each cutter type, so the argument is ignored.
  int GetCutterDimension(CutterType) const override { return 16; }
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  // Not const, because the setters replace them.
  double radius1_, radius2_;
};
