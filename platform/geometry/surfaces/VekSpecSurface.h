#pragma once

#include <memory>

#include "VekSpecSurfaceDef.h"
#include "VekWrappingSurface.h"

// A surface given by a definition object, which it owns; basic surface: sampled rulings.
class PELMORA_EXPORT VekSpecSurface : public VekWrappingSurface {
 public:
  // `basic` is what the definition's CreateCarrier made. Owns the definition from here.
  VekSpecSurface(VekGeoFactory* holder, VekSurface* basic, VekSpecSurfaceDef* definition);
  static constexpr unsigned kType = VekSpecSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekWrappingSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSpecSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  VekSpecSurfaceDef* GetDefinition() const { return definition_.get(); }
  void GetInternalLimits(VekSurLimits& limits) const override;

 private:
  std::unique_ptr<VekSpecSurfaceDef> definition_;
};
