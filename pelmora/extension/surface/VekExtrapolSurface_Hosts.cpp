// The functions for hosts that call the function for the kind of their surface.

#include <algorithm>

#include "VekDraftSurface.h"
#include "VekFactoryTools.h"
#include "VekGenericFillet.h"
#include "VekSurfaceTypes.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/framework/VekRaiseIntern.h"

// Goes by the exact type of the surface, not by what it derives from. With another type, or an
// empty list as for planes, the surface comes back unchanged as the result. Unlike RunOperator it
// neither looks for a linked surface nor raises small NURBS growth to a tenth.
void VekExtrapolSurface::RunOn(std::initializer_list<unsigned> types) {
  if (VekReportMissing(GetFactory(), surface_)) return;
  result_ = surface_, resultParam_ = from_;
  const unsigned type = surface_->GetType();
  if (std::find(types.begin(), types.end(), type) == types.end()) return;
  if (const Growth growth = FindGrowth(surface_->GetMaxLimits()); !growth.IsNone()) Grow(surface_, growth);
}

void VekExtrapolSurface::RunOnPlane() { RunOn({}); }
void VekExtrapolSurface::RunOnNurbsSurface() { RunOn({VekNurbsSurfaceType}); }
void VekExtrapolSurface::RunOnSweepSurface() { RunOn({VekSweepSurfaceType}); }
void VekExtrapolSurface::RunOnConnect() {
  RunOn({VekFilletSurfaceType, VekChamferSurfaceType, VekSweepSegmentSurfaceType});
}
void VekExtrapolSurface::RunOnDraft() { RunOn({VekDraftSurfaceType}); }
void VekExtrapolSurface::RunOnTabCylinder() { RunOn({VekTabulatedCylinderType}); }
void VekExtrapolSurface::RunOnRevolSurface() { RunOn({VekRevolutionSurfaceType}); }
void VekExtrapolSurface::RunOnOffsetSurface() { RunOn({VekOffsetSurfaceType}); }
void VekExtrapolSurface::RunOnOffsetWithRepGenericFillet() {
  // The basic surface picks the case here; RunOn still lets only an offset grow.
  if (VekIsGiven(surface_) && surface_->GetBasicSurface()->IsATypeOf(VekGenericFilletType)) RunOnOffsetSurface();
}
void VekExtrapolSurface::RunOnDirectionalSurface() { RunOn({VekDirectionalSurfaceType}); }
void VekExtrapolSurface::RunOnSpecSurface() { RunOn({VekSpecSurfaceType}); }
void VekExtrapolSurface::RunOnSubdivSurface() { RunOn({VekSubdivSurfaceType, VekSubdivGridSurfaceType}); }
void VekExtrapolSurface::RunOnForeignSurface() { RunOn({VekForeignSurfaceType}); }

void VekExtrapolSurface::RunOnGenericFillet() {
  if (VekReportMissing(GetFactory(), surface_)) return;
  VekSurface* const basic = surface_->GetBasicSurface();
  if (!basic->IsATypeOf(VekGenericFilletType)) return;
  const Growth growth = FindGrowth(surface_->GetMaxLimits());
  // The limits of the outer surface before its basic one grows; GrowWrapped counts from them.
  const VekSurLimits former = surface_->GetMaxLimits();
  GrowGenericFillet(static_cast<VekGenericFillet&>(*basic), growth);
  // A bare fillet is done by now. A surface built on it must still take over the longer borders.
  if (basic != surface_) GrowWrapped(*surface_, growth, former);
}

void VekExtrapolSurface::GenerateLongerSurface() {
  if (VekReportMissing(GetFactory(), surface_)) return;
  // Only the amounts along the blend are used, and result_ stays as it was.
  GrowAlongSpine(*surface_, FindGrowth(surface_->GetMaxLimits()));
}

// Grows nothing, but moves the start to the border opposite the growth: with u from 0 to 10 and
// growth at the high end, u becomes 0. With growth at both ends the second test overrides the
// first and the low border wins. No growth at all is an error.
void VekExtrapolSurface::GetOtherSurfaceEnd() {
  if (VekReportMissing(GetFactory(), surface_)) return;
  const Growth growth = FindGrowth(surface_->GetMaxLimits());
  if (growth.IsNone()) VekRaiseIntern(0x20005, "VekExtrapolSurface::Run()");
  double ends[4], at[2];
  surface_->GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  from_.GetParams(at[0], at[1]);
  for (int k = 0; k < 2; ++k) {
    const double* const beyond = k == 0 ? growth.u : growth.v;
    if (beyond[0] > 0) at[k] = ends[2 + k];
    if (beyond[1] > 0) at[k] = ends[k];
  }
  result_ = surface_, resultParam_ = surface_->CreateParam(at[0], at[1]);
}
