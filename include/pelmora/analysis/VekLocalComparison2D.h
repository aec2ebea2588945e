#pragma once

#include "VekOzmVirtual.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekSurface;

// Computes how much a surface is stretched or shrunk at one place, compared with another surface at the same (u, v).
// Created by VekCreateLocalComparison2D (pelmora/factories/AnalysisFactories.h).
class PELMORA_EXPORT VekLocalComparison2D : public VekOzmVirtual {
 public:
  VekLocalComparison2D(VekSoftwareConfiguration* configuration, const VekSurface* reference, const VekSurface* surface,
                       const VekSurParam& param);
  VekLocalComparison2D(const VekLocalComparison2D& other) = default;
  VekLocalComparison2D& operator=(const VekLocalComparison2D&) = delete;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetParam(const VekSurParam& param);
  void SetReferenceSurface(VekSurface* reference);  // null: none
  // Returns the mean ratio of lengths on both surfaces: 1 without deformation. Ignores degenerate directions.
  double GetDeformation() const;

 private:
  const VekSurface *surface_, *reference_;
  VekSurParam param_, onReference_;
  VekConfigurationRef configuration_;
};
