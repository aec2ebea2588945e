/*
 * Adds a chord length to the section tool it derives from, and answers the tool queries for this
 * kind of fillet.
 */
#pragma once

#include "pelmora/blend/VekSectionTool.h"

// A fillet whose contacts are a constant distance apart; its radius depends on the angle between the supports.
class PELMORA_EXPORT VekChordalFilletTool : public VekSectionTool {
 public:
  explicit VekChordalFilletTool(double chord) : VekChordalFilletTool(nullptr, chord) {}
  VekChordalFilletTool(VekSoftwareConfiguration* configuration, double chord);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekChordalFilletTool_MetaClass() { return StaticMetaClass(); }

  int GetType() const override { return VekChordalFilletToolType; }
  double GetChord() const { return chord_; }
  void SetChord(double chord) { chord_ = chord; }
  // Overwrites the section type inherited from the base class; no call declared here switches it
  // back.
  void SetG2Section() { sectionType_ = 2; }

  int GetCutterDimension(CutterType) const override { return 14; }
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  // Between planes that meet at angle a, a circular section has the radius chord / (2 cos(a / 2)):
  // a chord of 10 gives 7.07 at 90 degrees and 5.77 at 60.
  double chord_;
};
