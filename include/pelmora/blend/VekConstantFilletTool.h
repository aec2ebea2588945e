#pragma once

#include "pelmora/blend/VekSectionTool.h"

// Describes a fillet of constant radius: the surface along which a ball rolls that touches both supports. Its sections
// are circles by default; they can also be conics, or prepare curves that continue the curvature of the supports
// (VekSectionTool).
class PELMORA_EXPORT VekConstantFilletTool : public VekSectionTool {
 public:
  explicit VekConstantFilletTool(double radius) : VekConstantFilletTool(nullptr, radius) {}
  VekConstantFilletTool(VekSoftwareConfiguration* configuration, double radius);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekConstantFilletTool_MetaClass() { return StaticMetaClass(); }

  int GetType() const override { return VekConstantFilletToolType; }
  double GetRadius() const { return radius_; }
  void SetRadius(double radius) { radius_ = radius; }
  void SetG2Section() { sectionType_ = 2; }

  int GetCutterDimension(CutterType type) const override;
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  double radius_;
};
