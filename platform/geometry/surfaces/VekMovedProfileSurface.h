#pragma once

#include "VekSurface.h"
#include "VekSurfaceProfile.h"

class VekCrvLimits;

// Base of the surfaces that a profile curve leaves behind as it turns or moves. u is the profile's parameter (one patch
// an arc), v how far it has come.
class PELMORA_EXPORT VekMovedProfileSurface : public VekSurface {
 public:
  void VisitReferences(VekReferenceVisitor& visitor) const override;
  VekCurve* GetProfile() const { return profile_.GetCurve(); }
  void GetProfileLimits(VekCrvLimits& limits) const;  // the current u range on the profile
  // The profile was lengthened in place: takes its new arcs; parameters made before stay valid.
  void UpdateFromProfile(int formerArcs, int addedAtStart);

  using VekSurface::GetMaxLimits;
  void GetMaxLimits(VekSurLimits& limits) const override { limits = maxLimits_; }
  unsigned GetChangeCounter() const override;
  double GetPeriodU() const override { return profile_.GetPeriod(); }
  int GetContinuityInPatch(int i, int) const override { return profile_.GetContinuity(i); }
  std::span<const double> GetInnerLines(int order) const override { return profile_.GetKinks(order); }
  int GetContinuityAcrossPatches() const override;

 protected:
  VekMovedProfileSurface(VekGeoFactory* holder, VekCurve* profile) : VekSurface(holder), profile_(profile) {}
  void TakeProfileRange();                     // the maximal limits keep their range of v
  void SetMaxRangeV(double low, double high);  // the current limits become the maximal ones
  void CoverProfile(double low, double high);  // see VekSurfaceProfile

  VekSurfaceProfile profile_;
  VekSurLimits maxLimits_;
};
