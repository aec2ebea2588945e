#pragma once

#include <memory>

#include "VekOzmAttribute.h"

class VekCurve;
class VekGeoFactory;
class VekSurLimits;
class VekSurface;

// Stores the four border curves of a part of a surface with that surface, for repeated intersections. The attribute and
// its copies own the curves; the last one removes them from the factory.
class PELMORA_EXPORT VekSurSurAttribute : public VekOzmAttribute {
 public:
  VekSurSurAttribute() = default;
  VekSurSurAttribute(VekGeoFactory* factory, VekSurface* surface, const VekSurLimits& limits);

  void GetIsopars(VekCurve* curves[4]) const;  // null where none was set
  void SetIsopars(VekCurve* const curves[4]);

  // Registers the class. Safe to call at any time, in any order of loading; returns the identifier of its parent.
  static int VekOzmAttrIdSecureInit();
  static int GetId();
  int GetOzmAttrId() const override;
  const VekOzmAttributeDef* GetAttributeDef() const override;

 private:
  VekGeoFactory* factory_ = nullptr;
  std::shared_ptr<VekCurve> isopars_[4];
};
