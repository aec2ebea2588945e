#pragma once

#include <optional>

#include "VekBlendRows.h"
#include "VekBlendSurface.h"
#include "VekFilletDescription.h"

// A blend with circular sections. The basic surface is a cylinder, torus or sphere when all sections lie on one within
// a tenth of the resolution and no law controls the radius; otherwise it is a VekGenericFillet.
class PELMORA_EXPORT VekFilletSurface : public VekBlendSurface {
 public:
  VekFilletSurface(VekGeoFactory* holder, VekSurface* basic, std::vector<VekBlendSupport> supports,
                   const VekFilletDescription* description);  // copied; null without history
  // Makes the basic surface for these sections. `radius` <= 0: read from the sections.
  static VekSurface* CreateCarrier(VekGeoFactory* holder, const VekBlendRows& rows, double radius, bool mayBeCanonical);
  static constexpr unsigned kType = VekFilletSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekBlendSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekFilletSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  const VekFilletDescription* GetDescription() const { return description_ ? &*description_ : nullptr; }
  int IsRadiusConstant() const;
  double GetRadius() const;
  double GetRadius(const VekSurParam& param) const;
  int GetSide() const;  // +1: the normal of the basic surface points to the spine, -1 away from it

 private:
  static VekSurface* CreateCanonicalCarrier(VekGeoFactory* holder, const VekBlendRows& rows);  // null: none fits

  std::optional<VekFilletDescription> description_;
};
