#pragma once

#include "VekOzmAttribute.h"

class VekEdgeCurve;
class VekGeoFactory;

// Marks an edge curve whose curves run nearly tangent to each other, where their mapping is weakly determined.
class PELMORA_EXPORT VekOzmAttrTangentCrvCrvWarning : public VekOzmAttribute {
 public:
  VekOzmAttrTangentCrvCrvWarning(VekGeoFactory*, VekEdgeCurve*);
  VekOzmAttribute* Clone() const override { return new VekOzmAttrTangentCrvCrvWarning; }
  int Stream(VekOzmStream&) const override { return 1; }
  int UnStream(VekOzmStream&) override { return 1; }
  int GetOzmAttrId() const override { return id_; }
  const VekOzmAttributeDef* GetAttributeDef() const override { return definition_; }

 private:
  VekOzmAttrTangentCrvCrvWarning() = default;
  static VekOzmAttributeDef* definition_;
  static const int id_;
};
