// What the blend of two surfaces knows of the point in which it shall end.

#include "VekConnectComputer.h"
#include "VekConnectCutter.h"
#include "VekConnectSurSurCx2.h"
#include "VekGeoFactory.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPointingEdge.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"

// How far from its track the start may lie, in resolutions.
constexpr double kBesideTrack = 30;

// The point belongs to the track that holds the one start: the caller's, or the one beside the common edge.
bool VekConnectSurSurCx2::CompleteCutter(VekConnectCutter& cutter) const {
  if (deformTracks_ && !boundaries_.empty()) cutter.SetDeformTracks(&boundaries_, callBacks_);
  const bool isInternal = pointingPoint_.empty();
  if (isInternal) SetSingularEnds(cutter);
  if (isInternal && (!commonEdge_ || GetOzmLevel(configuration_.Get(), "VekConstantFilletCutterSurSur::Run") <
                                         VekOzmVersionLevel_Connect_Constant_InternalPointingPoint_BowTie))
    return true;
  const VekMathSetOfPointsND grown = computer_->GetComputedInit(VekConnectComputer::kByContinuation);
  const VekMathSetOfPointsND& starts = inits_ && inits_->GetNumberOfPoints() == 1 ? *inits_ : grown;
  if (starts.GetNumberOfPoints() != 1) return true;
  if (!computer_->GetResult().points->IsContaining(starts[0], kBesideTrack * GetFactory()->GetResolution()))
    return !isInternal || !IsBeyondEdge(starts[0]);
  VekPointingInput input;
  input.start.assign(starts[0], starts[0] + starts.GetDimension());
  input.objective = pointingPoint_;
  if (!isInternal) FindSingularPointingPoint(input.objective);
  std::copy_n(sides_, 2, input.forbidden);
  if (!isInternal && commonEdge_ && computer_->GetNumberOfResults() > 1 &&
      !CheckInitvsCCOri(starts[0], input.forbidden))
    return false;
  input.commonEdge = commonEdge_;
  if (!boundaries_.empty()) input.boundaries = &boundaries_;
  cutter.SetPointingData(std::move(input));
  return true;
}

// Behind a place where the supports touch the march goes on, but with both contacts on the other sides of the edge: the
// valley has become a ridge.
bool VekConnectSurSurCx2::IsBeyondEdge(const double* start) const {
  const VekBlendSide supports[2] = {computer_->GetSide(0), computer_->GetSide(1)};
  const VekPointingEdge edge(GetFactory(), configuration_.Get(), commonEdge_, sides_, supports);
  if (!edge.IsOnSupports()) return false;
  const VekMathSetOfPointsND& track = *computer_->GetResult().points;
  const double* const middle = track[track.GetNumberOfPoints() / 2];
  double along;
  for (int i = 0; i < 2; ++i)
    if (edge.GetDistance(i, start + 2 * i, along) * edge.GetDistance(i, middle + 2 * i, along) >= 0) return false;
  return true;
}

void VekConnectSurSurCx2::SetSingularEnds(VekConnectCutter& cutter) const {
  const VekBlendTrack& track = computer_->GetResult();
  if (GetOzmLevel(configuration_.Get(), "VekConnectSurSurCx2::FindSingularPointingPoint") <
          VekOzmVersionLevel_ConstantConnect_SingularPointingPoint ||
      supports_[0].surface == supports_[1].surface || track.configuration != VekBlendRegular)
    return;
  const auto isPointed = [&](int diagnostic, int row) {
    const double* const x = (*track.points)[row];
    return diagnostic == VekMathStopBySingularPoint &&
           (computer_->GetSide(0).EvalPoint(x) - computer_->GetSide(1).EvalPoint(x + 2)).Norm() <
               GetFactory()->GetResolution();
  };
  cutter.SetSingularEnds(isPointed(track.startDiagnostic, 0),
                         isPointed(track.endDiagnostic, track.points->GetNumberOfPoints() - 1));
}

// The start tells which sides are meant: when it lies on both forbidden ones, the others are. False when it lies on
// one.
bool VekConnectSurSurCx2::CheckInitvsCCOri(const double* start, short* sides) const {
  if (GetOzmLevel(configuration_.Get(), "VekConstantFilletCutterSurSur::Run") <
      VekOzmVersionLevel_ConstantFilletCutter_CheckCommonCrvOri)
    return true;
  const VekBlendSide supports[2] = {computer_->GetSide(0), computer_->GetSide(1)};
  const VekPointingEdge edge(GetFactory(), configuration_.Get(), commonEdge_, sides, supports);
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
        VekSurParam place;
        curves[other]->GetSurParam(places[other], place);
        place.GetParams(end[size_t(2 * other)], end[size_t(2 * other) + 1]);
      }
    }
    objective = end;
    return;
  }
}
