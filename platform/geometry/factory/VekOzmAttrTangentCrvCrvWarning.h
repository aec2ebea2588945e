#pragma once

#include "VekOzmAttribute.h"

class VekEdgeCurve;
class VekGeoFactory;

// Marks an edge curve whose curves run nearly tangent to each other, where their mapping is weakly determined.
class PELMORA_EXPORT VekOzmAttrTangentCrvCrvWarning : public VekOzmAttribute {
 public:
  VekOzmAttrTangentCrvCrvWarning(VekGeoFactory*, VekEdgeCurve*);
  VekOzmAttribute* Clone() const override;
  int Stream(VekOzmStream&) const override;
  int UnStream(VekOzmStream&) override;
  int GetOzmAttrId() const override;
  const VekOzmAttributeDef* GetAttributeDef() const override;

 private:
  VekOzmAttrTangentCrvCrvWarning() = default;
  static VekOzmAttributeDef* definition_;
  static const int id_;
};
