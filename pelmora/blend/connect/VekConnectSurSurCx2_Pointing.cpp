// Ends the blend of two surfaces in a given point.

#include <algorithm>
#include <cmath>

#include "VekBlendKind.h"
#include "VekConnectComputer.h"
#include "VekConnectCutter.h"
#include "VekConnectSurSurCx2.h"
#include "VekGeoFactory.h"
#include "VekMathIntervalND.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPointingEdge.h"
#include "VekSurface.h"
#include "VekSurfaceDomainTools.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"
#include "pelmora/curve_tools/VekContextExtrapol.h"
#include "pelmora/intersection/IsPointOnBorder.h"

// On a border of a support the march would end before the point, or just there: the support grows, and the blend may
// use a tenth more of it on that side.
void VekConnectSurSurCx2::ExtrapolateSupportsAtPointingPoint() {
  constexpr double kShare = 0.1;
  if (pointingPoint_.size() != 4 || !kind_.growsToPoint) return;
  const VekTolerance& tolerance = GetModelTolerance();
  VekSurface* const surfaces[2] = {supports_[0].surface, supports_[1].surface};
  VekSurLimits now[2], wanted[2];
  VekMathIntervalND domain(4);
  for (int i = 0; i < 2; ++i) {
    now[i] = surfaces[i]->GetLimits(), wanted[i] = supports_[i].GetSurLimits();
    double low[2], high[2];
    now[i].GetExtremities(low[0], low[1], high[0], high[1]);
    for (int k = 0; k < 2; ++k) domain.SetMin(2 * i + k, low[k]), domain.SetMax(2 * i + k, high[k]);
  }
  int borders[4];
  if (!IsPointOnBorder(configuration_.Get(), domain, pointingPoint_.data(), borders, tolerance.Epsg(), 1, nullptr))
    return;
  double way[4], square = 0;
  for (const int border : borders) square += border * border;
  for (int k = 0; k < 4; ++k) way[k] = borders[k] / std::sqrt(square);
  const VekContextExtrapolDiagnostic grown =
      VekContextExtrapol(GetFactory(), surfaces[0], wanted[0], now[0], surfaces[1], wanted[1], now[1],
                         pointingPoint_.data(), way, configuration_.Get());
  if (grown != ContextExtrapol_First && grown != ContextExtrapol_Second) return;
  const int i = grown == ContextExtrapol_First ? 0 : 1;
  double low[2], high[2];
  wanted[i].GetExtremities(low[0], low[1], high[0], high[1]);
  VekSurParam middle;
  middle.SetParam(0.5, 0.5, wanted[i]);
  for (int k = 0; k < 2; ++k) {
    const double more = kShare * (high[k] - low[k]);
    if (borders[2 * i + k] < 0) low[k] -= more;
    if (borders[2 * i + k] > 0) high[k] += more;
  }
  VekSurLimits valid = surfaces[i]->GetMaxLimits();
  GetSurfaceValidMaxBox(GetFactory(), surfaces[i], middle, valid, nullptr, 0, configuration_.Get());
  double least[2], most[2];
  valid.GetExtremities(least[0], least[1], most[0], most[1]);
  SetSupportLimits(i, VekSurLimits(std::max(low[0], least[0]), std::max(low[1], least[1]), std::min(high[0], most[0]),
                                   std::min(high[1], most[1]), surfaces[i]->GetParamReference()));
}

// The point belongs to the track that holds the one start: the caller's, or the one beside the common edge.
bool VekConnectSurSurCx2::CompleteCutter(VekConnectCutter& cutter) const {
  if (deformTracks_ && !boundaries_.empty()) cutter.SetDeformTracks(&boundaries_, callBacks_);
  const bool isInternal = pointingPoint_.empty();
  cutter.SetKeepInit(!kind_.mayDropStart || GetOzmLevel(configuration_.Get(), "VekConnectSurSurCx2::RunOperator") >=
                                                VekOzmVersionLevel_ConstantFillet_KeepExactInitPoint);
  if (isInternal) SetSingularEnds(cutter);
  // Where surfaces that were meant to touch do so, the edge is off by more than rounding.
  if (isInternal && (supports_[0].meant || supports_[1].meant)) return true;
  if (isInternal && (!commonEdge_ || GetOzmLevel(configuration_.Get(), "VekConstantFilletCutterSurSur::Run") <
                                         VekOzmVersionLevel_Connect_Constant_InternalPointingPoint_BowTie))
    return true;
  const VekMathSetOfPointsND grown = computer_->GetComputedInit(VekConnectComputer::kByContinuation);
  const bool isGiven = inits_ && inits_->GetNumberOfPoints() == 1;
  const VekMathSetOfPointsND& starts = isGiven ? *inits_ : grown;
  if (starts.GetNumberOfPoints() != 1) return true;
  // A caller may give only the contacts.
  std::vector<double> start(starts[0], starts[0] + starts.GetDimension());
  computer_->Complete(start);
  std::vector<double> onTrack = start;
  if (isGiven) computer_->GetSides().ToSides(onTrack.data());
  if (!computer_->IsBesideTrack(onTrack.data())) return !commonEdge_ || !IsBeyondEdge(start.data());
  VekPointingInput input;
  input.start = start;
  input.objective = pointingPoint_;
  if (!isInternal) FindSingularPointingPoint(input.objective);
  std::copy_n(sides_, 2, input.forbidden);
  if (!isInternal && commonEdge_ && computer_->GetNumberOfResults() > 1 &&
      !CheckInitvsCCOri(start.data(), input.forbidden))
    return false;
  input.commonEdge = commonEdge_;
  if (!boundaries_.empty()) input.boundaries = &boundaries_;
  cutter.SetPointingData(std::move(input));
  return true;
}

// Behind a place where the supports touch the march goes on, but with both contacts on the other sides of the edge: the
// valley has become a ridge. A contact beyond an end of the edge has no side.
bool VekConnectSurSurCx2::IsBeyondEdge(const double* start) const {
  if (!edge_)
    edge_ = std::make_shared<VekPointingEdge>(GetFactory(), configuration_.Get(), commonEdge_, sides_,
                                              computer_->GetSides().begin());
  const VekPointingEdge& edge = *edge_;
  if (!edge.IsOnSupports()) return false;
  const VekMathSetOfPointsND& track = *computer_->GetResult().points;
  const double* const middle = track[track.GetNumberOfPoints() / 2];
  for (int i = 0; i < 2; ++i) {
    const VekCrvLimits limits = edge.GetCurve(i)->GetLimits();
    double sides = 1;
    for (const double* const place : {start, middle}) {
      double along;
      sides *= edge.GetDistance(i, place + 2 * i, along);
      if (along <= limits.GetLowParam() || along >= limits.GetHighParam()) return false;
    }
    if (sides >= 0) return false;
  }
  return true;
}

void VekConnectSurSurCx2::SetSingularEnds(VekConnectCutter& cutter) const {
  const VekBlendTrack& track = computer_->GetResult();
  if (GetOzmLevel(configuration_.Get(), "VekConnectSurSurCx2::FindSingularPointingPoint") <
          VekOzmVersionLevel_ConstantConnect_SingularPointingPoint ||
      supports_[0].surface == supports_[1].surface || track.rest != VekBlendRegular)
    return;
  const auto isPointed = [&](int diagnostic, int row) {
    const double* const x = (*track.points)[row];
    return diagnostic == VekMathStopBySingularPoint &&
           (computer_->GetSides().EvalPoint(0, x) - computer_->GetSides().EvalPoint(1, x)).Norm() <
               GetFactory()->GetResolution();
  };
  cutter.SetSingularEnds(isPointed(track.startDiagnostic, 0),
                         isPointed(track.endDiagnostic, track.points->GetNumberOfPoints() - 1));
}

// Finds which sides the caller means: when the start lies on both forbidden ones, he means the others. Returns false
// when it lies on one of them.
bool VekConnectSurSurCx2::CheckInitvsCCOri(const double* start, short* sides) const {
  if (GetOzmLevel(configuration_.Get(), "VekConstantFilletCutterSurSur::Run") <
      VekOzmVersionLevel_ConstantFilletCutter_CheckCommonCrvOri)
    return true;
  const VekPointingEdge edge(GetFactory(), configuration_.Get(), commonEdge_, sides, computer_->GetSides().begin());
  if (!edge.IsOnSupports()) return false;
  bool disagrees[2];
  for (int i = 0; i < 2; ++i) {
    double along;
    disagrees[i] = edge.IsForbidden(i, edge.GetDistance(i, start + 2 * i, along));
  }
  if (disagrees[0] != disagrees[1]) return false;
  for (int i = 0; i < 2 && disagrees[0]; ++i) sides[i] = static_cast<short>(-sides[i]);
  return true;
}

// Where the point lies on a smooth boundary that both supports share, and the blend ends beside it because they touch,
// that end is the point; its contacts are brought onto the boundary.
void VekConnectSurSurCx2::FindSingularPointingPoint(std::vector<double>& objective) const {
  const VekBlendTrack& track = computer_->GetResult();
  const VekSurface* const surfaces[2] = {supports_[0].surface, supports_[1].surface};
  const int level = GetOzmLevel(configuration_.Get(), "VekConnectSurSurCx2::FindSingularPointingPoint");
  const bool isAtStart = track.startDiagnostic == VekMathStopBySingularPoint;
  if (level < VekOzmVersionLevel_ConstantConnect_MovePPAlongSmoothCrv || surfaces[0] == surfaces[1] ||
      (!isAtStart && track.endDiagnostic != VekMathStopBySingularPoint))
    return;
  const auto isOn = [&](const VekPCurve* curve, int support, const double* x, VekCrvParam& place) {
    const VekMathPoint point =
        surfaces[support]->EvalPoint(surfaces[support]->CreateParam(x[2 * support], x[2 * support + 1]));
    return curve->InvertPoint(point, curve->GetLimits(), place) != 0;
  };
  for (const auto& boundary : boundaries_) {
    if (!boundary->neighbour || boundary->support < 0 || boundary->support > 1) continue;
    const VekPCurve* curves[2];
    curves[boundary->support] = boundary->boundary, curves[1 - boundary->support] = boundary->neighbour;
    VekCrvParam places[2];
    if (curves[0]->GetSurface() != surfaces[0] || curves[1]->GetSurface() != surfaces[1] ||
        !isOn(curves[0], 0, objective.data(), places[0]) || !isOn(curves[1], 1, objective.data(), places[1]))
      continue;
    const double* const x = (*track.points)[isAtStart ? 0 : track.points->GetNumberOfPoints() - 1];
    std::vector<double> end(x, x + 4);
    const bool isFirstOn = isOn(curves[0], 0, x, places[0]), isSecondOn = isOn(curves[1], 1, x, places[1]);
    if (!isFirstOn && !isSecondOn) return;
    if (isFirstOn != isSecondOn) {
      const int other = isFirstOn ? 1 : 0;
      const VekMathPoint point =
          surfaces[1 - other]->EvalPoint(surfaces[1 - other]->CreateParam(x[2 - 2 * other], x[3 - 2 * other]));
      if (curves[other]->InvertPoint(point, curves[other]->GetLimits(), places[other])) {
        const VekSurParam place = curves[other]->GetSurParam(places[other]);
        place.GetParams(end[size_t(2 * other)], end[size_t(2 * other) + 1]);
      }
    }
    objective = end;
    return;
  }
}
