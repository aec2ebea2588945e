/*
 * Puts a blend with circular sections on a cylinder, sphere, torus or VekGenericFillet, and keeps
 * an optional description of how it was made. CreateCarrier chooses the basic surface, which the
 * constructor then takes together with the supports. The queries for radius and side first ask
 * whether that surface is a VekGenericFillet and otherwise read the canonical one. In files the
 * description follows the data of the blend, after a flag that tells whether there is one.
 */
#include "VekFilletSurface.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekGenericFillet.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekLaw.h"
#include "VekReferenceVisitor.h"
#include "VekSphere.h"
#include "VekSpreadOverArcs.h"
#include "VekTolerance.h"
#include "VekTorus.h"

VekFilletSurface::VekFilletSurface(VekGeoFactory* holder, VekSurface* basic, std::vector<VekBlendSupport> supports,
                                   const VekFilletDescription* description)
    : VekBlendSurface(holder, basic, std::move(supports)) {
  if (description) description_ = *description;
  auto* const sections = dynamic_cast<VekGenericFillet*>(basic);
  // Only a tritangent fillet on a VekGenericFillet goes on to be extended; canonical surfaces stay
  // as they are.
  if (!sections || !description || description->kind != 2) return;
  // Between three supports the sections are given to the middle of the arc: it runs as far again.
  double u0, low, u1, high, v0, v1;
  sections->GetMaxLimits().GetExtremities(u0, low, u1, high);
  sections->GetSectionRange(v0, v1);
  // The new end is v1 + (v1 - v0): sections over v from 0 to 1 are extended to 2. Where the
  // maximal limit differs from the end of the sections, the surface is left alone.
  if (high != v1 || !sections->ExtendV(2 * v1 - v0, 1)) return;
  sections->SetLimits(sections->GetMaxLimits());
  Update();
}

// A canonical surface takes its radius from the rows, so `radius` matters for the generic one
// only. There 0 and any negative value become -1.
VekSurface* VekFilletSurface::CreateCarrier(VekGeoFactory* holder, const VekBlendRows& rows, double radius,
                                            bool mayBeCanonical) {
  if (mayBeCanonical)
    if (VekSurface* const canonical = CreateCanonicalCarrier(holder, rows)) return canonical;
  return VekMakeGeometry<VekGenericFillet>(holder, rows, radius > 0 ? radius : -1);
}

namespace {
const VekGenericFillet* AsSections(const VekSurface* basic) { return dynamic_cast<const VekGenericFillet*>(basic); }

// For a torus the tube is the arc of the fillet, hence the minor radius. The result 0 means that
// the surface is none of the three.
double CanonicalRadius(const VekSurface* basic) {
  if (const auto* const cylinder = dynamic_cast<const VekCylinder*>(basic)) return cylinder->GetRadius();
  if (const auto* const sphere = dynamic_cast<const VekSphere*>(basic)) return sphere->GetRadius();
  if (const auto* const torus = dynamic_cast<const VekTorus*>(basic)) return torus->GetMinorRadius();
  return 0;
}
}  // namespace

int VekFilletSurface::IsRadiusConstant() const {
  const VekGenericFillet* const sections = AsSections(GetBasicSurface());
  if (!sections) return CanonicalRadius(GetBasicSurface()) > 0;
  // A radius of 0 or -1 in the description says nothing about its size, so such a fillet goes on
  // to the sampling.
  if (description_ && description_->kind == 1 && description_->radius > 0) return 1;
  double u0, v0, u1, v1;
  sections->GetMaxLimits().GetExtremities(u0, v0, u1, v1);
  const double radius = sections->GetRadius(sections->CreateParam(u0, v0));
  constexpr int kSamples = 16;
  // Compares sections along u with the first one. Each is a circle, so one v is enough. At a
  // resolution of 0.001, radii of 5 and 5.0005 count as equal, 5 and 5.002 do not.
  for (const double u : VekSpreadOverArcs(sections, 0, u0, u1, kSamples))
    if (std::fabs(sections->GetRadius(sections->CreateParam(u, v0)) - radius) > GetToleranceObject().Resolution())
      return 0;
  return 1;
}

// Without a positive radius in the description this is the radius at the low corner, which for a
// variable fillet holds only there.
double VekFilletSurface::GetRadius() const {
  if (description_ && description_->radius > 0) return description_->radius;
  return GetRadius(GetMaxLimits().GetLow());
}

double VekFilletSurface::GetRadius(const VekSurParam& param) const {
  const VekGenericFillet* const sections = AsSections(GetBasicSurface());
  return sections ? sections->GetRadius(param) : CanonicalRadius(GetBasicSurface());
}

// The normal of a right-handed cylinder, sphere or torus points outwards, away from the spine,
// which gives -1; a left-handed axis system turns it round.
int VekFilletSurface::GetSide() const {
  if (const VekGenericFillet* const sections = AsSections(GetBasicSurface())) return sections->GetSide();
  const auto* const canonical = dynamic_cast<const VekCanonicalSurface*>(GetBasicSurface());
  return canonical && canonical->IsLeftHanded() ? 1 : -1;
}

void VekFilletSurface::VisitReferences(VekReferenceVisitor& visitor) const {
  VekBlendSurface::VisitReferences(visitor);
  if (!description_) return;
  visitor.Basis(description_->spine);
  visitor.Basis(description_->secondCurve);
  visitor.Basis(description_->firstLaw);
  visitor.Basis(description_->secondLaw);
  visitor.Basis(description_->baseSurface);
}

void VekFilletSurface::Write(VekGeometryWriter& out) const {
  WriteBlend(out);
  out.Int(description_.has_value());
  if (!description_) return;
  out.Int(description_->kind);
  out.Int(description_->config);
  // Here 0 and -1 are markers and not lengths, so they are written as ratios. The chord is treated
  // likewise.
  out.Number(description_->radius, description_->radius > 0 ? VekGeometryWriter::kLength : VekGeometryWriter::kRatio);
  out.Number(description_->chord, description_->chord > 0 ? VekGeometryWriter::kLength : VekGeometryWriter::kRatio);
  out.Reference(description_->spine);
  out.Reference(description_->secondCurve);
  out.Reference(description_->firstLaw);
  out.Reference(description_->secondLaw);
  out.Reference(description_->baseSurface);
  out.LawUnit(description_->lawUnit);
}

// Mirrors Write value by value. The constructor copies the description, so a local one will do.
VekGeometry* VekFilletSurface::Read(VekGeometryReader& in) {
  std::vector<VekBlendSupport> supports;
  VekSurface* const basic = ReadBlend(in, supports);
  if (!in.Int(0, 1)) return in.Make<VekFilletSurface>(basic, std::move(supports), nullptr);
  VekFilletDescription description;
  description.kind = in.Int(0, 9);
  description.config = in.Int();
  description.radius = in.Number();
  description.chord = in.Number();
  description.spine = in.Reference<VekCurve>(true);
  description.secondCurve = in.Reference<VekCurve>(true);
  description.firstLaw = in.Reference<VekLaw>(true);
  description.secondLaw = in.Reference<VekLaw>(true);
  description.baseSurface = in.Reference<VekSurface>(true);
  // Version 1 files have no unit and keep the default of 1, which passes the check below.
  if (in.GetVersion() > 1) description.lawUnit = in.Number();
  in.Require(description.lawUnit > 0, "unit of a fillet's laws");
  return in.Make<VekFilletSurface>(basic, std::move(supports), &description);
}

// Version 2 is the layout with the law unit at its end.
static const VekGeometryKind kind(VekFilletSurface::kType, "VekFilletSurface", &VekFilletSurface::Read, 2);
