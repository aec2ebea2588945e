/*
 * Takes a moving surface's u limits, continuity and part of its change counter from the profile
 * curve, while the range of v stays the surface's own; TakeProfileRange carries the profile's
 * range into the maximal limits.
 */
#include "VekMovedProfileSurface.h"

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekReferenceVisitor.h"

void VekMovedProfileSurface::VisitReferences(VekReferenceVisitor& visitor) const { visitor.Basis(GetProfile()); }

void VekMovedProfileSurface::GetProfileLimits(VekCrvLimits& limits) const {
  double u0, v0, u1, v1;
  GetLimits().GetExtremities(u0, v0, u1, v1);
  limits.SetExtremities(u0, u1, GetProfile()->GetParamReference());
}

void VekMovedProfileSurface::UpdateFromProfile(int, int) {
  // New arcs have new numbers.
  const VekSurLimits former = maxLimits_;
  // The former limits are copied above because TakeProfileRange overwrites maxLimits_, and
  // DefinitionChanged still needs them afterwards.
  std::shared_ptr<const void> old = profile_.Refresh();
  TakeProfileRange();
  Retire(std::move(old));
  DefinitionChanged(former);
}

unsigned VekMovedProfileSurface::GetChangeCounter() const {
  return VekSurface::GetChangeCounter() + GetProfile()->GetChangeCounter();
}

int VekMovedProfileSurface::GetContinuityAcrossPatches() const { return GetProfile()->GetContinuityAcrossArcs(); }

void VekMovedProfileSurface::TakeProfileRange() {
  ownReference_.SetAxes(profile_.GetAxis(), nullptr);
  double low, high;
  profile_.GetMaxRange(low, high);
  maxLimits_.SetExtremities(low, maxLimits_.GetLow().GetParamV(), high, maxLimits_.GetHigh().GetParamV(), reference_);
}

void VekMovedProfileSurface::SetMaxRangeV(double low, double high) {
  // The zero range of u is a placeholder: TakeProfileRange replaces it and reads v back from
  // maxLimits_, so v has to be stored first.
  maxLimits_.SetExtremities(0, low, 0, high);
  TakeProfileRange();
  SetCurrentLimits(maxLimits_);
}

void VekMovedProfileSurface::CoverProfile(double low, double high) {
  profile_.Cover(low, high);
  TakeProfileRange();
  SetCurrentLimits(maxLimits_);
}
