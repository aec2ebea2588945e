// Blends that are exactly as wide as one of their supports.

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekTolerance.h"

// Appends the borders on which x lies, or beyond which by less than a resolution, when the contact runs along them, and
// the blend has no other end there. Marked supports have room behind theirs, and behind a seam the support itself goes
// on. But rounding leaves a slight kink there: where the blend came in several tracks, it took the contact over the
// seam again and again, and from a place from which no march got on (`isLost`), the blend lies outside on both sides.
void VekConnectComputer::FindBordersAlong(const double* x, const double* way, std::vector<Border>& borders,
                                          bool isLost) const {
  constexpr double kAlong = 0.01;  // the most that the contact moves across the border, as a part of its way
  constexpr double kAtSeam = 5;    // in resolutions: no support ends there
  double speeds[kVekUnknowns], there[kVekUnknowns];
  sides_.FindSpeeds(x, dimension_, speeds);
  std::vector<Border> found;
  for (int i = 0; i < sides_.GetNumber(); ++i)
    for (int k = 0; k < sides_[i].GetNumberOfParams(); ++k) {
      const int across = sides_.GetParam(i) + k, along = sides_.GetParam(i) + 1 - k;
      const bool isHigh = x[across] > domain_.GetInterval(across).Middle();
      const double border = isHigh ? domain_.GetMax(across) : domain_.GetMin(across),
                   beyond = isHigh ? x[across] - border : border - x[across],
                   room = tolerance_.Resolution() / speeds[across];
      if (beyond < -tolerance_.Epsg() || beyond > room) continue;
      if (!sides_[i].GetSurface() ||
          std::fabs(way[across]) * speeds[across] > kAlong * std::fabs(way[along]) * speeds[along])
        return;
      std::copy_n(x, dimension_, there);
      const bool isSeam = MoveOverSeam(i, across, there);
      if (!supports_[i].marked && (isLost || !isSeam || tracks_.size() > 1))
        found.push_back({across, isHigh, (isHigh ? room : -room) * (isSeam ? kAtSeam : 1), isSeam});
    }
  for (const Border& border : found)
    if (std::none_of(borders.begin(), borders.end(), [&](const Border& known) {
          return known.unknown == border.unknown && (known.isSeam || known.isHigh == border.isHigh);
        }))
      borders.push_back(border);
}

std::vector<VekConnectComputer::Border> VekConnectComputer::FindBordersAlong() {
  // In doubt on which side of the border it is, a march may also get stuck there, or take countless steps.
  constexpr int kMayGoOn = VekMathStopByDomain | VekMathStopInsideDomain | VekMathTooMuchPoints;
  std::vector<Border> borders;
  double x[kVekUnknowns], way[kVekUnknowns];
  for (const VekBlendTrack& track : tracks_)
    for (const bool atEnd : {false, true}) {
      if (!((atEnd ? track.endDiagnostic : track.startDiagnostic) & kMayGoOn)) continue;
      track.points->GetPointWithVector(atEnd ? track.points->GetNumberOfPoints() - 1 : 0, x, way);
      FindBordersAlong(x, way, borders);
    }
  // Other blends may lie beyond a border all along: the search came upon them.
  for (int k = 0; k < lostPlaces_.GetNumberOfPoints(); ++k)
    if (system_->EvalTangent(lostPlaces_[k], way) == VekMathOK) FindBordersAlong(lostPlaces_[k], way, borders, true);
  // So may the only one. Without a given edge a second search is quick enough only for balls between two surfaces.
  if (!borders.empty() || !tracks_.empty() || inputInits_) return borders;
  VekMathSetOfPointsND starts(dimension_);
  const VekMathIntervalND wider = GetWiderDomain(tolerance_.Resolution());
  if (commonEdge_) {
    if (!ComputeInitOnCommonEdge(wider, onCommonEdge_, starts)) return borders;
  } else if (sides_.GetNumber() == 2 && sides_[0].GetSurface() && sides_[1].GetSurface() && !TellSections()) {
    FindInnerStarts(wider, starts), FindStarts(wider, starts);
  }
  for (int i = 0; i < starts.GetNumberOfPoints() && borders.empty(); ++i)
    if (IsGoodStart(starts[i]) && system_->EvalTangent(starts[i], way) == VekMathOK)
      FindBordersAlong(starts[i], way, borders, true);
  return borders;
}

// The domain, and as much as that beyond its borders.
VekMathIntervalND VekConnectComputer::GetWiderDomain(double length) const {
  VekMathIntervalND wider = domain_;
  double lengths[kVekUnknowns];
  FindLengths(lengths);
  for (int c = 0; c < sides_.GetParam(GetNumberOfSupports()); ++c) {
    const double room = length / lengths[c];
    wider.SetMin(c, wider.GetMin(c) - room), wider.SetMax(c, wider.GetMax(c) + room);
  }
  return wider;
}

// Where a support is exactly as wide as the blend, rounding takes the contact over the border again and again, and the
// blend falls to pieces. What stays within the resolution of the border is on it: the blend is marched again, with so
// much room there. Where it uses up this room it really leaves the support, and all stays as it was.
void VekConnectComputer::FollowBorders(VekMathSetOfPointsND& starts) {
  const auto isBlocked = [](const VekBlendTrack& track) { return track.rest == VekBlendBallRests; };
  if (std::any_of(tracks_.begin(), tracks_.end(), isBlocked)) return;
  std::vector<VekMathSetOfPointsND> inits(std::begin(computedInits_), std::end(computedInits_));
  const std::vector<Border> borders = FindBordersAlong();
  const VekMathIntervalND domain = domain_, extended = extendedDomain_;
  std::vector<VekBlendTrack> pieces;
  if (!borders.empty()) {
    ownDomain_ = domain;
    for (const Border& border : borders) border.MoveIn(domain_), border.MoveIn(extendedDomain_);
    pieces.swap(tracks_);
    for (VekMathSetOfPointsND& some : computedInits_) some.Reset();
    VekMathSetOfPointsND again(dimension_);
    FindTracks(again);
    const auto leaves = [&](const VekBlendTrack& track) {
      const VekMathSetOfPointsND& points = *track.points;
      return std::any_of(borders.begin(), borders.end(), [&](const Border& border) {
        const auto endsAt = [&](double end) {
          return std::min(std::fabs(points[0][border.unknown] - end),
                          std::fabs(points[points.GetNumberOfPoints() - 1][border.unknown] - end)) <= tolerance_.Epsg();
        };
        return ((border.isHigh || border.isSeam) && endsAt(domain_.GetMax(border.unknown))) ||
               ((!border.isHigh || border.isSeam) && endsAt(domain_.GetMin(border.unknown)));
      });
    };
    if (!tracks_.empty() && std::none_of(tracks_.begin(), tracks_.end(), leaves)) {
      starts.Reset(), starts.AddSet(again, 0);
      return;
    }
    tracks_.swap(pieces), domain_ = domain, extendedDomain_ = extended, ownDomain_.reset();
    MakeEquation();
    if (!tracks_.empty()) system_->KeepSides((*tracks_[0].points)[tracks_[0].points->GetNumberOfPoints() / 2]);
  }
  std::move(inits.begin(), inits.end(), computedInits_);
}
