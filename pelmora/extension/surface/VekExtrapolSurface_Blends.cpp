// How blends, drafts and their offsets grow. Across the sections the surface already continues. Along the blend the
// ball must roll on, which the blend operators do.

#include <algorithm>
#include <memory>

#include "VekCylinder.h"
#include "VekDebugTrace.h"
#include "VekDraftSurface.h"
#include "VekDraftSurfaceCreationData.h"
#include "VekFactoryTools.h"
#include "VekFilletSurface.h"
#include "VekGenericFillet.h"
#include "VekGenericFilletExtrapolator.h"
#include "VekGenericRuledSurface.h"
#include "VekMathSetOfPointsND.h"
#include "VekOffsetSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "pelmora/blend/VekDraftSurfaceTool.h"
#include "pelmora/blend/VekExtrapolConnectDriver.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/framework/VekRaiseIntern.h"

// A blend that runs out in a point has no width there and does not go on beyond it. Where a whole border is a point,
// the other direction can.
void VekExtrapolSurface::Growth::StopAtPoints(const VekSurface& surface) {
  constexpr double kNull = 1e-6;  // square of a slope: parameters are lengths
  double ends[4];
  surface.GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  bool isPoint[2][2];                       // [end of u][end of v]: the surface has no normal there
  bool isStillU[2] = {}, isStillV[2] = {};  // a corner of this border of v, or of u, does not move along it
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) {
      VekMathVector Su, Sv;
      surface.EvalFirstDeriv(surface.CreateParam(ends[2 * i], ends[2 * j + 1]), Su, Sv);
      const double along = Su.SquareNorm(), across = Sv.SquareNorm();
      // Where a contact is slow, but moves, the surface has a normal.
      const double usual = along < kNull || across < kNull ? 1 : std::min(1., along * across);
      isPoint[i][j] = (Su ^ Sv).SquareNorm() < kNull * usual;
      isStillU[j] |= isPoint[i][j] && along < kNull;
      isStillV[i] |= isPoint[i][j] && across < kNull;
    }
  for (int end = 0; end < 2; ++end)
    for (int other = 0; other < 2; ++other) {
      if (isPoint[end][other] && !isStillU[other]) u[end] = 0;
      if (isPoint[other][end] && !isStillV[other]) v[end] = 0;
    }
}

// Blends run along u, but for cylinders, which run along their axis.
static bool RunsAlongV(const VekSurface& blend) { return blend.GetBasicSurface()->IsATypeOf(VekCylinder::kType); }

void VekExtrapolSurface::GrowBlend(VekBlendSurface& surface, Growth growth) {
  VekSurface* const basic = surface.GetBasicSurface();
  auto* const sections = basic->IsATypeOf(VekGenericFillet::kType) ? static_cast<VekGenericFillet*>(basic) : nullptr;
  growth.StopAtPoints(surface);
  const VekSurLimits former = surface.GetMaxLimits();
  if (surface.GetNumberOfSupports() == 0) {  // its supports are not known
    if (GetOzmLevel(configuration_.Get(), "VekExtrapolSurface::RunOnConnect") <
        VekOzmVersionLevel_Extrapol_GenericFillet2)
      return;
    if (sections) GrowGenericFillet(*sections, growth);
    return GrowWrapped(surface, growth, former);
  }
  double* const along = RunsAlongV(surface) ? growth.v : growth.u;
  if (!surface.IsClosedU() && !surface.IsClosedV()) GrowAlongSpine(surface, growth);
  along[0] = along[1] = 0;
  if (growth.IsNone()) return;
  const VekSurLimits rolled = surface.GetMaxLimits();
  if (sections) GrowGenericFillet(*sections, growth);
  GrowWrapped(surface, growth, rolled);
}

void VekExtrapolSurface::GrowAlongSpine(VekSurface& surface, const Growth& growth) {
  double ends[4];
  surface.GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  const int column = RunsAlongV(surface);
  const double* const amounts = column ? growth.v : growth.u;
  for (int end = 0; end < 2; ++end)
    if (amounts[end] > 0)
      VekExtrapolConnectDriver(GetFactory(), configuration_.Get(), &surface, ends[2 * end + column],
                               end == 0 ? -amounts[end] : amounts[end])
          .Run();
}

void VekExtrapolSurface::GrowGenericFillet(VekGenericFillet& surface, const Growth& growth) {
  double ends[4];
  surface.GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  VekGenericFilletExtrapolator longer(surface);
  if (growth.v[0] > 0 && !surface.IsClosedV()) longer.ExtrapolateV(ends[1] - growth.v[0]);
  if (growth.v[1] > 0 && !surface.IsClosedV()) longer.ExtrapolateV(ends[3] + growth.v[1]);
  if (growth.u[0] > 0) longer.ExtrapolateU(VekCrvSideLow, ends[0] - growth.u[0]);
  if (growth.u[1] > 0) longer.ExtrapolateU(VekCrvSideHigh, ends[2] + growth.u[1]);
}

// The sections of a ball's offset are those of the ball, with another radius.
void VekExtrapolSurface::GrowOffsetFillet(VekOffsetSurface& surface, Growth growth) {
  growth.StopAtPoints(surface);
  if (growth.IsNone()) return;
  VekSurface *const reference = surface.GetReferenceSurface(), *const basic = reference->GetBasicSurface();
  if (!basic->IsATypeOf(VekGenericFillet::kType)) {
    VekGetDebugTrace() << " *** VekExtrapolSurface::RunOnOffsetWithRepGenericFillet : anomalie du modele.\n";
    return;
  }
  const VekSurLimits former = surface.GetMaxLimits();
  const Growth whole = growth;
  Grow(reference, growth);
  auto& ball = static_cast<VekGenericFillet&>(*basic);
  auto& offset = static_cast<VekGenericFillet&>(*surface.GetBasicSurface());
  VekMathSetOfPointsND params(1), values(10), d1(10), d2(10);
  auto* const longer = VekMakeGeometry<VekGenericFillet>(GetFactory(), ball, -ball.GetSide() * surface.GetOffset());
  longer->GetConstructionData(params, values, d1, d2);
  GetFactory()->Remove(longer);
  const double low = offset.GetMaxLimits().GetLow().GetParamU(), high = offset.GetMaxLimits().GetHigh().GetParamU();
  for (int row = params.GetNumberOfPoints() - 1; row >= 0; --row)
    if (params[row][0] >= low && params[row][0] <= high)
      for (VekMathSetOfPointsND* const set : {&params, &values, &d1, &d2}) set->RemovePoint(row);
  if (params.GetNumberOfPoints() > 0) offset.AppendData(params, values, d1, d2, 0, 3, 6, 9);
  growth.u[0] = growth.u[1] = 0;
  GrowGenericFillet(offset, growth);
  GrowWrapped(surface, whole, former);
}

void VekExtrapolSurface::GrowDraft(VekDraftSurface& surface, const Growth& growth) {
  // A plane, cylinder or cone already continues beyond the draft.
  if (!surface.GetBasicSurface()->IsATypeOf(VekGenericRuledSurfaceType))
    return GrowWrapped(surface, growth, surface.GetMaxLimits());
  const std::unique_ptr<VekDraftSurfaceCreationData> description(surface.CreateDescription());
  const bool isOnBothSides = description->kind == 1 || description->kind == 3;
  if (isOnBothSides && GetOzmLevel(configuration_.Get(), "VekExtrapolSurface::RunOnConnect") >=
                           VekOzmVersionLevel_Extrapol_DraftBothSides) {
    GrowAlongSpine(surface, growth);
    Growth across = growth;
    across.u[0] = across.u[1] = 0;
    if (!across.IsNone()) GrowWrapped(surface, across, surface.GetMaxLimits());
  } else if (description->kind == 0 && (growth.u[0] > 0 || growth.u[1] > 0)) {
    GrowAlongProfile(surface, growth);
  }
}

// A draft over one profile: the sections of the new stretch are made like the others.
void VekExtrapolSurface::GrowAlongProfile(VekDraftSurface& surface, const Growth& growth) {
  const std::unique_ptr<VekDraftSurfaceTool> tool(surface.CreateTool());
  if (!tool || !tool->Data().neutral) return VekOzmnull();
  VekSimpleDraftSurfaceCreationData& draft = tool->Data();
  auto& ruled = static_cast<VekGenericRuledSurface&>(*surface.GetBasicSurface());
  const VekSurLimits former = surface.GetMaxLimits();
  const double shift = former.GetLow().GetParamU() - draft.limits.GetLowParam();
  for (const int end : {0, 1}) {
    if (!(growth.u[end] > 0)) continue;
    const VekCrvLimits old = draft.limits;
    const double from = end ? old.GetHighParam() : old.GetLowParam();
    if (!tool->ExtendTo(from + (end ? 1 : -1) * growth.u[end], configuration_.Get(), true))
      VekRaiseIntern(0x20005, "VekExtrapolSurface::Run()");
    const double to = end ? draft.limits.GetHighParam() : draft.limits.GetLowParam();  // or where the profile ends
    if (std::fabs(to - from) <= GetModelTolerance().Epsg()) continue;
    VekDraftSurfaceTool piece = *tool;
    piece.Data().limits = VekCrvLimits(std::min(from, to), std::max(from, to), draft.neutral->GetParamReference());
    VekMathSetOfPointsND params(1), points(6), first(6), second(6), ownParams(1), own(6), ownFirst(6), ownSecond(6);
    piece.GetResultData(params, points, first, second);
    ruled.GetConstructionData(ownParams, own, ownFirst, ownSecond);
    const double *const last = own[end ? own.GetNumberOfPoints() - 1 : 0],
                        *const next = points[end ? 0 : points.GetNumberOfPoints() - 1];
    const double leap = std::max(VekMathPoint(last).DistanceTo(VekMathPoint(next)),
                                 VekMathPoint(last + 3).DistanceTo(VekMathPoint(next + 3)));
    if (leap > GetFactory()->GetResolution()) {  // the draft was made otherwise, and stays as it is
      VekGetDebugTrace() << "WBQ> gloups !\n";
      draft.limits = old;
      break;
    }
    for (int i = 0; i < params.GetNumberOfPoints(); ++i) params.SetCoordAtPoint(i, 0, params[i][0] + shift);
    ruled.AppendData(params, points, first, second, 0, 3);
  }
  surface.SetTool(*tool), surface.SetProfileLimits(draft.limits);
  Growth along = growth;
  along.v[0] = along.v[1] = 0;
  GrowWrapped(surface, along, former);
}
