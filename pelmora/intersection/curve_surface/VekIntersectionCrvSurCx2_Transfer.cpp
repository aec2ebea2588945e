// A p-curve of the surface itself is its own confusion.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCloneManager.h"
#include "VekCompareContext.h"
#include "VekCompareGeometry.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekPLine.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekIntersectionCrvSurCx2.h"

// Handles a curve that already lies on the surface. TransferCurve looks for a p-curve, directly or
// behind an edge curve, IsSameSurface decides whether its support counts as surface_, and a copy
// placed on surface_ goes into curves_. TransferTwin then adds a second line when the copy runs
// along a seam. A false return from TransferCurve leaves curves_ as it was. IsSameSurface tries
// identity and the shared basic surface first, and compares geometry, at a near-zero tolerance,
// only for two surfaces of one kind.
bool VekIntersectionCrvSurCx2::IsSameSurface(const VekSurface* support) const {
  if (support == surface_ || support->GetBasicSurface() == baseSurface_) return true;
  if (!support->IsSameKind(surface_)) return false;
  constexpr double kExactly = 1e-38;
  // The comparison is built with the address of this context, so the context is declared first and
  // destroyed last.
  const VekCompareContext context(configuration_.Get(), kExactly);
  const std::unique_ptr<VekCompareGeometry> comparison(VekCompareGeometry::CreateCompareGeometry(&context));
  comparison->SetGeometries(support, surface_);
  comparison->Run();
  return comparison->GetOutcome() == VekCompareGeometryOutcome::Same;
}

bool VekIntersectionCrvSurCx2::TransferCurve() {
  const VekCurve* curve = curve_;
  if (curve->IsATypeOf(VekEdgeCurve::kType)) curve = static_cast<const VekEdgeCurve*>(curve)->GetRefCurve();
  if (!curve || !curve->IsATypeOf(VekPCurve::kType)) return false;
  const auto* const pcurve = static_cast<const VekPCurve*>(curve);
  if (!IsSameSurface(pcurve->GetSurface())) return false;
  const VekCrvLimits limits(crvLimits_.GetLowParam(), crvLimits_.GetHighParam(), pcurve->GetParamReference());
  const VekSurLimits covered = pcurve->GetBoxUV(limits);
  // The whole covered box has to fit into surLimits_, give or take Epsg. A curve that lies only
  // partly inside is not cut here but refused.
  if (covered.IsEmpty() || !surLimits_.IsContaining(covered, GetModelTolerance().Epsg())) return false;
  VekCloneManager copies(GetFactory(), VekCloneManagerDuplicate, configuration_.Get());
  copies.Add(pcurve->GetSurface(), surface_);  // the copy lies on this one
  copies.Add(pcurve);
  copies.Run();
  auto* const copy = static_cast<VekPCurve*>(copies.ReadImage(pcurve));
  if (!copy) return false;
  curves_.emplace_back(copy);
  copy->SetLimits(VekCrvLimits(limits.GetLowParam(), limits.GetHighParam(), copy->GetParamReference()));
  TransferTwin(copy);
  return true;
}

// A line along the seam lies on both sides of it.
void VekIntersectionCrvSurCx2::TransferTwin(const VekPCurve* pcurve) {
  if (!pcurve->IsATypeOf(VekPLine::kType)) return;
  const VekIsoParameter iso = static_cast<const VekPLine*>(pcurve)->GetIsoParameter();
  if (iso != VekIsoU && iso != VekIsoV) return;
  const int k = iso == VekIsoU ? 0 : 1;
  if (!(k ? baseSurface_->IsClosedV() : baseSurface_->IsClosedU())) return;
  double low[2], high[2], ends[2][2];
  baseSurface_->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const VekCrvLimits limits = pcurve->GetLimits();
  for (const bool end : {false, true}) {
    const VekSurParam place = pcurve->GetSurParam(end ? limits.GetHigh() : limits.GetLow());
    place.GetParams(ends[end][0], ends[end][1]);
  }
  const double same = GetModelTolerance().Epsg(), at = ends[0][k];
  // Takes the opposite border of the closed direction. With a range of 0 to 6.28, a line at 0 gets
  // 6.28 and one at 6.28 gets 0, while one at 3 keeps 3, which the exact test below reads as no
  // seam.
  const double other = std::fabs(at - low[k]) <= same ? high[k] : std::fabs(at - high[k]) <= same ? low[k] : at;
  if (other == at) return;
  VekSurParam places[2];
  for (const int end : {0, 1}) {
    ends[end][k] = other;
    surface_->CreateParam(ends[end][0], ends[end][1], places[end]);
    // Both ends must fit the surface limits, otherwise the copy stays without a twin.
    if (!surLimits_.IsContaining(places[end], same)) return;
  }
  if (VekPCurve* const twin = GetFactory()->CreatePLine(places[0], places[1], surface_)) curves_.emplace_back(twin);
}
