#pragma once

#include "VekOzmAttribute.h"
#include "VekSurLimits.h"

class VekCurve;
class VekGeoFactory;
class VekSurface;

// Border curves of a surface kept with it: a chain with one entry for each (surface, limits). An entry is valid only
// while the surface is unchanged since the curves were set. The curves are referenced, and released with the attribute.
// Order of the four: u low, u high, v low, v high.
class PELMORA_EXPORT VekOzmAttrIsopar : public VekOzmAttribute {
 public:
  static int _UAID;  // the key under which a surface holds the attribute
  // Joins the chain behind the entry that a surface holds; that first entry owns the whole chain.
  explicit VekOzmAttrIsopar(VekOzmAttrIsopar* chain = nullptr);
  ~VekOzmAttrIsopar() override;
  void Initialize(VekGeoFactory* factory, VekSurface* surface);
  void Set(const VekSurLimits& limits, VekCurve* const four[4]);
  int Get(const VekSurface* surface, const VekSurLimits& limits, VekCurve* four[4]) const;
  VekOzmAttrIsopar* Locate(const VekSurface* surface, const VekSurLimits& limits);  // null when there is none

 private:
  void Release();

  VekOzmAttrIsopar* next_;
  VekSurface* surface_ = nullptr;
  VekSurLimits limits_;
  VekCurve* curves_[4] = {nullptr, nullptr, nullptr, nullptr};
  unsigned changeCounter_ = 0;
};
