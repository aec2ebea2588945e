// How each kind of surface grows.

#include <algorithm>
#include <cmath>
#include <type_traits>

#include "VekBSpline.h"
#include "VekBlendSurface.h"
#include "VekCrvLimits.h"
#include "VekDirectionalSurface.h"
#include "VekDraftSurface.h"
#include "VekEdgeCurve.h"
#include "VekExtendSpline.h"
#include "VekFactoryTools.h"
#include "VekGenericFillet.h"
#include "VekGeoFactory.h"
#include "VekMathAxis.h"
#include "VekMathInterruption.h"
#include "VekMathNurbsBipar.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsBorders.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekProcOffsetSurface.h"
#include "VekProcSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSpecBissectorSurfaceDef.h"
#include "VekSpecSurface.h"
#include "VekSubdivSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "VekTransformedSurface.h"
#include "VekWrappingSurface.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/extension/VekSubdivToNurbsSurface.h"
#include "pelmora/factories/ExtensionFactories.h"

namespace {

// Lengthens a curve beyond an end by a length in space.
void ExtendByLength(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve, int end,
                    double length, VekEdgeCurveTransientExtrapolManager* manager = nullptr) {
  // The end is 0 for low and 1 for high, and the operator gets the matching border with a
  // direction of -1 or 1.
  const VekCrvLimits limits = curve->GetMaxLimits();
  VekExtrapolCurve op(factory, curve, end == 0 ? limits.GetLow() : limits.GetHigh(), length, end == 0 ? -1 : 1,
                      configuration);
  if (manager) op.AllowLargeGapInEC(manager);
  op.Run();
}

// The same by a difference of its parameters.
void ExtendCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve, int end,
                 double amount) {
  // Written so that zero, negative and NaN amounts all leave the curve alone; callers pass
  // negative ones when the curve already reaches far enough.
  if (!(amount > 0)) return;
  // The speed beyond the end turns parameters into a length: 3 parameters at speed 2 ask for a
  // length of 6.
  ExtendByLength(factory, configuration, curve, end, amount * VekExtrapolCurve::GetSpeedBeyond(*curve, end == 1));
}

}  // namespace

// Picks the way to grow by the exact type and changes the surface in place. Surfaces built on
// others come back here for their reference or basic surface, so one call can run down a whole
// chain. Amounts are parameters of the surface given, and a kind may do less than asked or
// nothing.
void VekExtrapolSurface::Grow(VekSurface* surface, const Growth& growth) {
  const int level = GetOzmLevel(configuration_.Get(), "VekExtrapolSurface::RunOperator");
  switch (surface->GetType()) {
    case VekNurbsSurfaceType:
      return GrowNurbs(static_cast<VekNurbsSurface&>(*surface), growth);
    case VekTabulatedCylinderType:
      return GrowFromProfile(static_cast<VekTabulatedCylinder&>(*surface), growth);
    case VekRevolutionSurfaceType:
      return GrowFromProfile(static_cast<VekRevolutionSurface&>(*surface), growth);
    case VekDirectionalSurfaceType: {
      auto& directional = static_cast<VekDirectionalSurface&>(*surface);
      VekCrvLimits range;
      directional.GetGuideLimits(range);
      VekPCurve* guide = directional.GetGuide();
      const VekCrvLimits whole = guide->GetMaxLimits();
      // The surface uses only a range of its guide, so the guide grows just by what it lacks. With
      // range 2 to 8, guide 0 to 10 and growth 3 at both ends, -1 to 11 is wanted and the guide
      // gets 1 more at each end.
      double wanted[] = {range.GetLowParam() - growth.u[0], range.GetHighParam() + growth.u[1]};
      ExtendCurve(GetFactory(), configuration_.Get(), guide, 0, whole.GetLowParam() - wanted[0]);
      ExtendCurve(GetFactory(), configuration_.Get(), guide, 1, wanted[1] - whole.GetHighParam());
      const VekCrvLimits longer = guide->GetMaxLimits();
      // The guide may have stopped short, so the range is cut back to what is there now.
      wanted[0] = std::max(wanted[0], longer.GetLowParam()), wanted[1] = std::min(wanted[1], longer.GetHighParam());
      // Limits are set only if an end moved outward; otherwise the range stays untouched.
      if (wanted[0] < range.GetLowParam() || wanted[1] > range.GetHighParam())
        directional.SetGuideLimits(VekCrvLimits(wanted[0], wanted[1], guide->GetParamReference()));
      return;
    }
    case VekProcOffsetSurfaceType: {
      auto& offset = static_cast<VekProcOffsetSurface&>(*surface);
      int nU, nV;
      // Read before the reference grows, because Update is given the former counts.
      offset.GetPatchCounts(nU, nV);
      Grow(offset.GetReferenceSurface(), growth);
      return offset.Update(nU, nV, 0, 0);
    }
    case VekOffsetSurfaceType:
      return GrowOffset(static_cast<VekOffsetSurface&>(*surface), growth);
    case VekTransformedSurfaceType: {
      auto& image = static_cast<VekTransformedSurface&>(*surface);
      // Must be read before the reference grows, since GrowWrapped adds the growth to the former
      // limits.
      const VekSurLimits former = image.GetMaxLimits();
      Grow(image.GetReferenceSurface(), growth);
      VekSurface *basic = image.GetBasicSurface(), *origin = image.GetReferenceSurface()->GetBasicSurface();
      // A procedural basic surface has to follow its longer reference before its limits are
      // compared in GrowWrapped.
      if (basic->IsATypeOf(VekProcSurface::kType)) static_cast<VekProcSurface*>(basic)->Update();
      // Only when both basic surfaces are NURBS is the image simply updated from its reference;
      // otherwise its basic surface has to grow as well.
      if (!basic->IsATypeOf(VekNurbsSurface::kType) || !origin->IsATypeOf(VekNurbsSurface::kType))
        return GrowWrapped(image, growth, former);
      return image.Update();
    }
    case VekSpecSurfaceType:
      return GrowBisector(static_cast<VekSpecSurface&>(*surface), growth);
    case VekFilletSurfaceType:
      return GrowBlend(static_cast<VekBlendSurface&>(*surface), growth);
    case VekChamferSurfaceType:
      // Below this level a chamfer is left as it is, so that older models keep their shape.
      if (level >= VekOzmVersionLevel_Extrapol_ChamferSurface)
        GrowBlend(static_cast<VekBlendSurface&>(*surface), growth);
      return;
    case VekSweepSegmentSurfaceType:
      if (level >= VekOzmVersionLevel_Extrapol_SweepSegment) GrowBlend(static_cast<VekBlendSurface&>(*surface), growth);
      return;
    case VekDraftSurfaceType:
      return GrowDraft(static_cast<VekDraftSurface&>(*surface), growth);
    case VekGenericFilletType:  // only what is built on it grows, by the newest rules
      // Grows only within this window of levels. From the upper one on, GrowBlend and the fillet
      // functions call GrowGenericFillet directly.
      if (level >= VekOzmVersionLevel_Extrapol_GenericFillet && level < VekOzmVersionLevel_Extrapol_GenericFillet2)
        GrowGenericFillet(static_cast<VekGenericFillet&>(*surface), growth);
      return;
    case VekSubdivSurfaceType:
    case VekSubdivGridSurfaceType:
      return GrowSubdivision(static_cast<VekSubdivSurface&>(*surface), growth);
    case VekSweepSurfaceType:
    case VekForeignSurfaceType:
      // The growth is left to the basic surface, and the outer one takes over its limits.
      return GrowWrapped(*surface, growth, surface->GetMaxLimits());
    default:
      return;  // planes, cylinders and the like are as large as anybody wants
  }
}

void VekExtrapolSurface::GrowNurbs(VekNurbsSurface& surface, const Growth& growth) {
  // All work is done on a copy, which replaces the definition in one step at the end.
  VekNurbsBiparData data = surface.GetDefinition();
  const double closest = 10 * GetModelTolerance().Epsg();
  double curved[4], total[4];
  int extended[2];
  surface.GetExtrapolationRecord(curved, total, extended[0], extended[1]);
  // Older levels get no border data, and VekExtendSpline then runs without it.
  const bool mayFold = GetOzmLevel(configuration_.Get(), "VekExtrapolSurface::RunOnNurbsSurface") <
                       VekOzmVersionLevel_Extrapol_NewNurbsExtrapolation1;
  for (int direction = 1; direction <= 2; ++direction) {
    // A copy, because the knots change below and FollowExtension needs the old ones.
    const VekKnotVector former = data.GetKnots(direction);
    const double* amounts = direction == 1 ? growth.u : growth.v;
    if (former.IsPeriodic() || !(amounts[0] > 0 || amounts[1] > 0)) continue;
    VekBSpline rows = data.GetRows(direction);
    const VekNurbsBorders borders(rows, data.IsRational(), GetModelTolerance());
    // A surface that closes smoothly has no border in this direction to go on from.
    if (borders.isSmoothSeam) continue;
    // The value 3 - direction names the other direction, 1 for 2 and 2 for 1. A line kept while u
    // grows is one of constant v, hence the crossed parameters.
    VekSplineBorder border{data.GetKnots(3 - direction), std::nullopt};
    if (kept_) border.kept = direction == 1 ? kept_->GetParamV() : kept_->GetParamU();
    for (int end = 0; end < 2; ++end) {
      if (!(amounts[end] > 0) || borders.isPoint[end]) continue;
      // Rational rows carry a weight, so they have four coordinates for each point instead of
      // three.
      const VekSplineExtension done = VekExtendSpline(rows, data.IsRational() ? 4 : 3, data.IsRational(), end == 1,
                                                      amounts[end], closest, mayFold ? nullptr : &border);
      if (done.arcs == 0) continue;
      // The record is ordered low u, high u, low v, high v: direction 2 at its high end gives 3.
      const int side = 2 * (direction - 1) + end;
      // The curved part is noted for the first extension of a side only, while the total adds up
      // the amounts of all of them.
      if (total[side] == 0) curved[side] = done.curved;
      total[side] += amounts[end];
      extended[direction - 1] = 1;
    }
    // Written back before the other direction starts, so that v also extends the new stretch of u
    // and the corners are filled.
    data.SetRows(rows, direction);
    data.GetKnots(direction).FollowExtension(former);
  }
  surface.SetDefinition(std::move(data));
  surface.SetExtrapolationRecord(curved, total, extended[0], extended[1]);
}

// By whole patches, cut out of a longer NURBS surface.
void VekExtrapolSurface::GrowSubdivision(VekSubdivSurface& surface, Growth growth) {
  // A closed direction has no border to grow from.
  if (surface.IsClosedU()) growth.u[0] = growth.u[1] = 0;
  if (surface.IsClosedV()) growth.v[0] = growth.v[1] = 0;
  const int level = GetOzmLevel(configuration_.Get(), "VekExtrapolSubdivSurface::Activation");
  if (growth.IsNone() || level < VekOzmVersionLevel_ExtrapolOfSubdivSurface) return;
  VekSurLimits patch;
  surface.GetPatchLimits(surface.GetMaxLimits().GetLow().GetPatchU(), surface.GetMaxLimits().GetLow().GetPatchV(),
                         patch);
  // The width of the first patch along u serves as the unit for both directions.
  const double span = patch.GetHigh().GetParamU() - patch.GetLow().GetParamU();
  // Rounds up to whole patches: 2.5 spans give 3. The small allowance keeps 2 spans plus a
  // rounding error from becoming 3.
  const auto count = [&](double length) { return length > 0 ? static_cast<int>(std::ceil(length / span - 1e-9)) : 0; };
  int widths[] = {count(growth.u[0]), count(growth.u[1]), count(growth.v[0]), count(growth.v[1])};
  const std::unique_ptr<VekSubdivToNurbsSurface> op(
      VekCreateSubdivToNurbsSurface(GetFactory(), configuration_.Get(), &surface));
  if (op->Run() != 0) return;
  int old[2];
  op->GetNumberOfPatches(old[0], old[1]);
  const int most = level < VekOzmVersionLevel_ExtrapolOfSubdivSurface_ReducedMaxPatch ? 512 : 192;
  // Too large a grid is not grown at all rather than in part: with a limit of 192, 10 + 175 + 10
  // patches stop here.
  if (widths[0] + old[0] + widths[1] > most || widths[2] + old[1] + widths[3] > most) return;
  const VekTemporary<VekNurbsSurface> whole(op->GetNurbsSurface());
  Growth full;
  // The NURBS surface grows by the rounded widths, so its new borders fall on patch borders.
  for (int end = 0; end < 2; ++end) full.u[end] = widths[end] * span, full.v[end] = widths[2 + end] * span;
  double before[4], after[4];
  whole->GetMaxLimits().GetExtremities(before[0], before[1], before[2], before[3]);
  GrowNurbs(*whole, full);
  whole->GetMaxLimits().GetExtremities(after[0], after[1], after[2], after[3]);
  // Limits come as low u, low v, high u, high v, but widths as low u, high u, low v, high v. The
  // index converts between them: k = 1 gives 2, and k = 2 gives 1.
  for (int k = 0; k < 4; ++k)  // a border that is a point stays
    if (after[k] == before[k]) widths[k / 2 + 2 * (k % 2)] = 0;

  // Counted again, since a border that did not move has lost its patches. The origin is likewise
  // that of the longer surface.
  const int nU = widths[0] + old[0] + widths[1], nV = widths[2] + old[1] + widths[3];
  const double u0 = whole->GetMaxLimits().GetLow().GetParamU(), v0 = whole->GetMaxLimits().GetLow().GetParamV();
  const VekTolerance& lengths = GetModelTolerance();
  std::vector<std::unique_ptr<VekMathNurbsBipar>> ring(static_cast<size_t>(nU) * nV);
  for (int j = 0; j < nV; ++j) {
    VekMathInterruption::Check();
    // Each row is cut out once over its full width, so the pieces in it only need a cut along u.
    const double all[] = {u0, u0 + nU * span}, v[] = {v0 + j * span, v0 + (j + 1) * span};
    VekMathNurbsBipar row(whole->GetDefinition(), lengths);
    row.ActiveSplit(all, v);
    for (int i = 0; i < nU; ++i) {
      // The old patches stay as they are, and their places in the ring remain null.
      if (i >= widths[0] && i < widths[0] + old[0] && j >= widths[2] && j < widths[2] + old[1]) continue;
      auto piece = std::make_unique<VekMathNurbsBipar>(row);
      const double u[] = {u0 + i * span, u0 + (i + 1) * span};
      piece->ActiveSplit(u, v);
      piece->ExchangeUV();  // as the surface takes them
      ring[static_cast<size_t>(j) * nU + i] = std::move(piece);
    }
  }
  std::vector<VekMathNurbsBipar*> given;
  // After release the ring frees nothing any more; UpdateGrid gets plain pointers, row by row
  // along u, with nulls where the old patches are.
  for (auto& piece : ring) given.push_back(piece.release());
  surface.UpdateGrid(configuration_.Get(), widths, given.data(), nullptr);
}

// Its maximal limits are the current ones of its basic surface, which may reach farther already.
void VekExtrapolSurface::GrowWrapped(VekSurface& surface, const Growth& growth, const VekSurLimits& former) {
  VekSurface* basic = surface.GetBasicSurface();
  double wanted[4], there[4];
  // The goal is counted from the limits passed in, not from the present ones, which may have moved
  // with a reference that has already grown.
  former.GetExtremities(wanted[0], wanted[1], wanted[2], wanted[3]);
  wanted[0] -= growth.u[0], wanted[1] -= growth.v[0], wanted[2] += growth.u[1], wanted[3] += growth.v[1];
  basic->GetMaxLimits().GetExtremities(there[0], there[1], there[2], there[3]);
  Growth missing;
  const double epsg = GetModelTolerance().Epsg();  // what rounding leaves would become a patch without width
  const auto find = [&](double length) { return length > epsg ? length : 0; };
  // Only what the basic surface lacks is added. With a former high border of 10, growth 5 and a
  // basic surface reaching 12, 15 is wanted and 3 are missing.
  missing.u[0] = find(there[0] - wanted[0]), missing.v[0] = find(there[1] - wanted[1]);
  missing.u[1] = find(wanted[2] - there[2]), missing.v[1] = find(wanted[3] - there[3]);
  if (!missing.IsNone()) Grow(basic, missing);
  basic->GetMaxLimits().GetExtremities(there[0], there[1], there[2], there[3]);
  // The basic surface may have grown less than asked, so the wish is cut back to what it reaches.
  for (int k = 0; k < 2; ++k) wanted[k] = std::max(wanted[k], there[k]);
  for (int k = 2; k < 4; ++k) wanted[k] = std::min(wanted[k], there[k]);
  // Limits must be set before Update, through which the outer surface takes them over.
  basic->SetLimits(VekSurLimits(wanted[0], wanted[1], wanted[2], wanted[3], basic->GetParamReference()));
  static_cast<VekWrappingSurface&>(surface).Update();
}

void VekExtrapolSurface::GrowOffset(VekOffsetSurface& surface, const Growth& growth) {
  VekSurface* basic = surface.GetBasicSurface();
  // An offset of a fillet is made from sections of its own, so it takes a separate way.
  if (basic->IsATypeOf(VekGenericFilletType)) return GrowOffsetFillet(surface, growth);
  // Read before the reference grows, as the growth is counted from here.
  const VekSurLimits former = surface.GetMaxLimits();
  Grow(surface.GetReferenceSurface(), growth);  // both keep the same parameters
  if (basic->IsATypeOf(VekProcOffsetSurfaceType)) {
    auto* offset = static_cast<VekProcOffsetSurface*>(basic);
    int nU, nV;
    offset->GetPatchCounts(nU, nV);
    // A procedural offset has to be renewed on the longer reference first; GrowWrapped then finds
    // less missing, or nothing.
    offset->Update(nU, nV, 0, 0);
  }
  GrowWrapped(surface, growth, former);
}

// For surfaces whose u runs along a profile curve: the profile is lengthened, and the surface is
// then rebuilt from it. Growth along v has no effect here.
template <class Surface>
void VekExtrapolSurface::GrowFromProfile(Surface& surface, const Growth& growth) {
  VekCurve* profile = surface.GetProfile();
  const VekCrvLimits former = profile->GetMaxLimits();
  const double low = surface.GetMaxLimits().GetLow().GetParamU(), high = surface.GetMaxLimits().GetHigh().GetParamU();
  bool isLonger = false;
  for (int end = 0; end < 2; ++end) {
    if (!(growth.u[end] > 0)) continue;
    if constexpr (std::is_same_v<Surface, VekRevolutionSurface>) {  // beyond its axis it would come back
      const VekMathAxis axis = surface.GetAxis();
      const VekMathPoint point = profile->EvalPoint(end == 0 ? former.GetLow() : former.GetHigh());
      VekMathVector direction = axis.GetThirdDirection();
      // The cross product with the axis direction gives the distance of the profile's end from the
      // axis. An end on the axis is left out, while the other one may still grow.
      if (((point - axis.GetOrigin()) ^ direction).Norm() < GetFactory()->GetResolution()) continue;
    }
    // The profile may already reach past the surface, and that part is used first: with low border
    // 2, profile start 0 and growth 5, only 3 are added.
    const double room = end == 0 ? low - former.GetLowParam() : former.GetHighParam() - high;
    ExtendCurve(GetFactory(), configuration_.Get(), profile, end, growth.u[end] - std::max(room, 0.0));
    // Set even if the profile was long enough, because the surface must still be updated to use
    // more of it.
    isLonger = true;
  }
  if (!isLonger) return;
  // Both ends count, so arcs 1 to 3 make 3. If the longer profile starts at arc 0, the second
  // argument is 1, the number of arcs added in front.
  const int formerArcs = former.GetHigh().GetArc() - former.GetLow().GetArc() + 1;
  surface.UpdateFromProfile(formerArcs, former.GetLow().GetArc() - profile->GetMaxLimits().GetLow().GetArc());
}

// A bisector of two supports along an edge: the edge becomes longer, and with it the part of it that counts.
void VekExtrapolSurface::GrowBisector(VekSpecSurface& surface, const Growth& growth) {
  // Other kinds of definition, and growth along v alone, leave the surface as it is.
  if (surface.GetDefinition()->GetKind() != 1 || !(growth.u[0] > 0 || growth.u[1] > 0)) return;
  auto* definition = static_cast<VekSpecBissectorSurfaceDef*>(surface.GetDefinition());
  VekEdgeCurve* edge = nullptr;
  VekPCurve *first = nullptr, *second = nullptr;
  VekCrvLimits range;
  definition->GetBissectorData(edge, first, second, range);
  // An edge needs curves on both supports; without an edge the first curve is enough and serves as
  // the guide.
  if (!first || (edge && !second)) return VekOzmnull();
  const double low = surface.GetMaxLimits().GetLow().GetParamU(), high = surface.GetMaxLimits().GetHigh().GetParamU();
  // Turns parameters of the surface into those of the first curve. A range of 20 on a surface from
  // 0 to 10 gives 2, so a growth of 3 becomes 6.
  const double ratio = (range.GetHighParam() - range.GetLowParam()) / (high - low);
  const double margin = 2 * GetFactory()->GetResolution();
  VekCurve* guide = edge ? static_cast<VekCurve*>(edge) : first;
  // The part of the first curve on which the edge is there.
  const auto findReach = [&](double reach[2]) {
    VekCrvParam ends[] = {guide->GetMaxLimits().GetLow(), guide->GetMaxLimits().GetHigh()};
    for (VekCrvParam& end : ends)
      if (edge) edge->GetEquivalentParam(VekCrvParam(end), edge, first, end);
    // Sorted, because an edge that runs against the first curve gives its ends in reverse order.
    reach[0] = std::min(ends[0].GetParam(), ends[1].GetParam());
    reach[1] = std::max(ends[0].GetParam(), ends[1].GetParam());
  };
  double wanted[] = {range.GetLowParam() - growth.u[0] * ratio, range.GetHighParam() + growth.u[1] * ratio}, reach[2];
  findReach(reach);
  // The low end of the first curve is then the high end of the edge, so the end to lengthen is
  // swapped below.
  const bool isReversed = edge && edge->GetOrientation(first) < 0;
  for (int end = 0; end < 2; ++end) {
    // How far the wanted range goes beyond the reach, in parameters of the first curve; if it lies
    // within, nothing is lengthened.
    const double missing = end == 0 ? reach[0] - wanted[0] : wanted[1] - reach[1];
    if (!(growth.u[end] > 0 && missing > 0)) continue;
    const double speed = first->EvalFirstDeriv(first->CreateParam(reach[end])).Norm();  // the edge may have another
    // The length has a floor of twice the resolution, so that a tiny shortage still gives a
    // stretch longer than the tolerance.
    ExtendByLength(GetFactory(), configuration_.Get(), guide, isReversed ? 1 - end : end,
                   std::max(missing * speed, margin), manager_);
  }
  // Measured again, since the edge may have ended up shorter than asked.
  findReach(reach);
  // Cut to the reach, but never inside the old range: with an old low of 0 and -6 wanted, a reach
  // of -4 gives -4 and a reach of 1 gives 0.
  wanted[0] = std::min(range.GetLowParam(), std::max(wanted[0], reach[0]));
  wanted[1] = std::max(range.GetHighParam(), std::min(wanted[1], reach[1]));
  if (wanted[0] == range.GetLowParam() && wanted[1] == range.GetHighParam()) return;
  // The definition takes the new range first, and the surface is then updated from it.
  definition->Extrapolation(VekCrvLimits(wanted[0], wanted[1], first->GetParamReference()), configuration_.Get());
  surface.Update();
}
