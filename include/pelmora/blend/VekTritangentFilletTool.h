#pragma once

#include "pelmora/blend/VekConnectTool.h"

// Describes a fillet that touches three supports. Its sections are one arc, in a plane that holds the normal of the
// middle support. With SetDoubleCircleProfile they are two arcs, of a ball that touches all three supports: where the
// outer ones taper, that makes another surface.
class PELMORA_EXPORT VekTritangentFilletTool : public VekConnectTool {
 public:
  explicit VekTritangentFilletTool(VekSoftwareConfiguration* configuration);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekTritangentFilletTool_MetaClass() { return StaticMetaClass(); }

  int GetType() const override { return VekTritangentFilletToolType; }
  void SetDoubleCircleProfile() { hasDoubleCircle_ = true; }
  bool IsDoubleCircleProfileSet() const { return hasDoubleCircle_; }

  int GetCutterDimension(CutterType) const override { return 18; }
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  bool hasDoubleCircle_ = false;
};
