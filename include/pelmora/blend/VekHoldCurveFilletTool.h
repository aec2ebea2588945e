#pragma once

#include "pelmora/blend/VekSectionTool.h"

// Describes a fillet that ends on a given curve. Its radius results from that curve.
class PELMORA_EXPORT VekHoldCurveFilletTool : public VekSectionTool {
 public:
  explicit VekHoldCurveFilletTool(VekSoftwareConfiguration* configuration);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekHoldCurveFilletTool_MetaClass() { return StaticMetaClass(); }

  int GetType() const override { return VekHoldCurveFilletToolType; }
  void SetG2Section() { sectionType_ = 2; }

  const VekString* GetOperatorId() override;
};
