// Drops what the lists hold twice, and numbers the ends of what is left.

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <numeric>
#include <utility>

#include "VekBordersInSpace.h"
#include "VekCommonNormal.h"
#include "VekContactCrossings.h"
#include "VekCurvesByPlace.h"
#include "VekEndNumbers.h"
#include "VekFollowLine.h"
#include "VekOzmVersionLevels.h"
#include "VekPlacesInSpace.h"
#include "VekRegionPolygon.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// A place, also as it looks from the other side of a seam, or with another longitude at a pole.
class Sight {
 public:
  Sight(const VekSurSurPair& pair, const double* x) {
    std::copy_n(x, 4, x_);
    for (int k = 0; k < 4; ++k) {
      const double low = pair.domain.GetMin(k), high = pair.domain.GetMax(k);
      const double near = pair.resolution / pair.speed[k];
      const bool isLow = x[k] <= low + near, isOnBorder = isLow || x[k] >= high - near;
      twin_[k] = isLow ? high : low;
      isPole_[k] = isOnBorder ? pair.IsPole(k, isLow ? low : high) : pair.features[k / 2].IsPoleAt(k % 2, x[k]);
      hasTwin_[k] = isOnBorder && !isPole_[k] && pair.features[k / 2].IsClosed(k % 2);
    }
  }

  // Whether a curve passes through the place, and how that looks from there; 0 no, 1 at an end, 2 between the ends.
  int FindPassage(VekSurSurResultCurve& curve, double* y) const {
    const VekMathSetOfPointsND& track = *curve.GetDefinitionPoints();
    for (unsigned sides = 0; sides < 16; ++sides) {
      bool isPossible = true;
      for (unsigned k = 0; k < 4; ++k) {
        const bool isTwin = sides & (1U << k);
        isPossible &= !isTwin || hasTwin_[k];
        y[k] = isTwin ? twin_[k] : x_[k];
      }
      if (!isPossible) continue;
      for (int k = 0; k < 4; ++k) {
        if (!isPole_[k]) continue;
        int nearest = 0;
        for (int i = 1; i < track.GetNumberOfPoints(); ++i)
          if (std::fabs(track[i][k] - x_[k]) < std::fabs(track[nearest][k] - x_[k])) nearest = i;
        y[k ^ 1] = track[nearest][k ^ 1];
      }
      if (const int passage = curve.IsContaining(y)) return passage;
    }
    return 0;
  }

  // Whether a curve in this reach can pass through the place at all. At a pole any longitude will do.
  bool MayLieIn(const VekCurvesByPlace::Reach& reach) const {
    const auto holds = [&](int k, double value) { return value >= reach.low[k] && value <= reach.high[k]; };
    for (int k = 0; k < 4; ++k)
      if (!isPole_[k ^ 1] && !holds(k, x_[k]) && !(hasTwin_[k] && holds(k, twin_[k]))) return false;
    return true;
  }

 private:
  double x_[4], twin_[4];  // the opposite bound for unknowns on a seam
  bool isPole_[4], hasTwin_[4];
};

bool PassesThrough(VekSurSurResultCurve& curve, const Sight& place) {
  double there[4];
  return place.FindPassage(curve, there) != 0;
}

// Returns whether all samples of a curve lie on another one. Ends and middle are not enough: where branches cross, a
// longer curve may share these. `isBeside(other, x)`: whether a place counts that lies beside the other one.
template <class IsBeside>
bool RunsOn(VekSurSurResultCurve& curve, VekSurSurResultCurve& other, const IsBeside& isBeside) {
  const VekMathSetOfPointsND& track = *curve.GetDefinitionPoints();
  constexpr int kMost = 32;
  const int n = track.GetNumberOfPoints(), step = 1 + n / kMost;
  for (int i = step; i + 1 < n; i += step)
    if (!other.IsContaining(track[i]) && !isBeside(other, track[i])) return false;
  return true;
}

// Whether a place of a curve lies beside a border of one surface that lies on the other one. It may lie farther off as
// long as the surfaces touch all the way to the border: the larger their radii, the later they part.
bool IsBesideBorder(const VekSurSurPair& pair, const double* x, VekSurSurResultCurve& curve) {
  if (curve.GetCreatorFlag() != VekIntersectionSurSurGen::CurveOnBorder) return false;
  double ends[2][4];
  curve.GetExtremities(ends[0], ends[1]);
  for (int k = 0; k < 4; ++k) {
    const bool isBorder =
        ends[0][k] == ends[1][k] && (ends[0][k] == pair.domain.GetMin(k) || ends[0][k] == pair.domain.GetMax(k));
    const double away = std::fabs(x[k] - ends[0][k]) * pair.speed[k], along = x[k ^ 1],
                 slack = pair.resolution / pair.speed[k ^ 1];
    if (!isBorder || along < std::min(ends[0][k ^ 1], ends[1][k ^ 1]) - slack ||
        along > std::max(ends[0][k ^ 1], ends[1][k ^ 1]) + slack)
      continue;
    if (away <= kBesideContact * pair.resolution) return true;
    if (away > kBesideRegion * pair.resolution) continue;
    double foot[4];
    std::copy_n(x, 4, foot);
    foot[k] = ends[0][k];
    // The surfaces may only touch on the border as well as on the curve.
    if (pair.Project(k / 2, foot) && pair.KeepsTouching(x, foot) &&
        (!VekHeadForCrossing(pair, foot, away) || !VekCrossAt(pair, x, foot, away)))
      return true;
  }
  return false;
}

bool RunsBesideBorder(VekSurSurResultCurve& curve, VekSurSurResultCurve& border) {
  if (curve.GetCreatorFlag() != VekIntersectionSurSurGen::CurveMarched) return false;
  const VekMathSetOfPointsND& track = *curve.GetDefinitionPoints();
  for (int i = 0; i < track.GetNumberOfPoints(); ++i)
    if (!IsBesideBorder(curve.GetPair(), track[i], border)) return false;
  return true;
}

}  // namespace

int VekIntersectionSurSurGen::CleanSolutions() {
  RequirePair();
  for (VekSurSurCurveRef& border : state_->curves) {
    if (border->GetCreatorFlag() != CurveOnBorder) continue;
    for (VekSurSurCurveRef& curve : state_->curves) {
      if (!curve->_RemovalMark && RunsBesideBorder(*curve.Get(), *border.Get())) curve->_RemovalMark = 1;
    }
  }
  // Typing and rounding make curves in a region and beside it: it may end here as well as there.
  const std::vector<std::array<VekRegionPolygon, 2>> regions = VekMakePolygons(*state_);
  std::deque<VekBordersInSpace> borders;  // of each region
  for (const auto& region : state_->regions) {
    std::vector<VekSurSurResultCurve*> edges;
    for (int i = 0; i < region->GetNumberOfEdges(); ++i) edges.push_back(region->GetEdge(i));
    borders.emplace_back(RequirePair(), edges);
  }
  for (VekSurSurCurveRef& curve : state_->curves) {
    if (curve->_RemovalMark || curve->GetCreatorFlag() != CurveMarched) continue;
    const VekMathSetOfPointsND& track = *curve->GetDefinitionPoints();
    const auto holds = [&](size_t region) {
      int i = 0;
      while (i < track.GetNumberOfPoints() &&
             (VekIsInRegion(RequirePair(), track[i], regions[region]) || borders[region].AreBeside(track[i])))
        ++i;
      return i == track.GetNumberOfPoints();
    };
    for (size_t i = 0; i < regions.size() && !curve->_RemovalMark; ++i)
      if (holds(i)) curve->_RemovalMark = 1;
  }
  RemoveRedundantCurves();
  CleanCurveSolutions(true);
  // The older rule kept borders whole.
  const bool splits = GetOzmLevel(state_->configuration.Get(), "VekIntersectionSurSurGen::CleanSolutions") >=
                      VekOzmVersionLevel_IntersectionSurSur_SplitAdmissibleCurve;
  while (splits && SplitAdmissibleCurve()) {
  }
  if (splits) CutAtCrossings(true);
  TurnCurvesToCircles();
  CleanPointSolutions();
  return 1;
}

// Follows a curve along which unknown k is constant once more, up to a place on it and from there on. False beside its
// ends, where nothing is left to cut off.
static bool FollowParts(const std::shared_ptr<VekSurSurPair>& pair, VekSurSurResultCurve& curve, int k, const double* x,
                        std::unique_ptr<VekSurSurResultCurve> parts[2]) {
  double ends[2][4];
  curve.GetExtremities(ends[0], ends[1]);
  const int along = k ^ 1;
  const double near = pair->resolution / pair->speed[along];
  if (std::min(std::fabs(x[along] - ends[0][along]), std::fabs(x[along] - ends[1][along])) <= near) return false;
  for (int part = 0; part < 2; ++part) {
    double middle[4];
    for (int d = 0; d < 4; ++d) middle[d] = d == k ? ends[0][k] : 0.5 * (ends[part][d] + x[d]);
    const auto [low, high] = std::minmax(ends[part][along], x[along]);
    parts[part] = VekFollowLine(pair, k, middle, {low, high}, curve.GetCreatorFlag());
  }
  return parts[0] && parts[1];
}

// Where a contact splits into two branches, its march goes on between them until they are too far apart.
static bool LiesBetweenBranches(VekSurSurResultCurve& contact) {
  double middle[4];
  contact.GetMiddlePoint(middle);
  return contact.IsContact() && !VekIsOneContactHere(contact.GetPair(), middle);
}

// All curves end where branches cross, and where another one ends: overlapping marches then share whole pieces, and
// each piece is reported once. `acrossSeams`: and once for both sides of a seam. Before that, curves still have to
// close the borders of areas, where surfaces touch everywhere: contacts don't count.
void VekIntersectionSurSurGen::CutAtCrossings(bool acrossSeams) {
  const VekSurSurPair& pair = RequirePair();
  const size_t before = state_->curves.size();
  VekCurvesByPlace byPlace(state_->curves);
  std::vector<Sight> ends;
  if (acrossSeams)
    for (const auto& crossing : VekFindContactCrossings(state_->curves)) ends.emplace_back(pair, crossing.data());
  for (const auto& start : state_->points)
    if (start->GetSingularPointType() == VekFunctionIntersectionSurSur::TwoTangents ||
        start->GetSingularPointType() == VekFunctionIntersectionSurSur::ThreeTangents)
      ends.emplace_back(pair, start->GetUVRSPtr());
  const size_t crossings = ends.size();
  for (VekSurSurCurveRef& curve : state_->curves)
    for (const bool isStart : {true, false}) {
      double end[4];
      curve->GetExtremity(isStart, end);
      ends.emplace_back(pair, end);
    }
  // A start just beside a crossing looks like one, and beside a contact an end is uncertain. Where a curve ends next to
  // the place, a cut would only shorten it, for what is cut off counts as a point.
  const auto isBesideEnd = [&](const double* x, VekSurSurResultCurve& curve, double resolutions) {
    const VekMathPoint place = pair.EvalPoint(x);
    VekMathPoint start, end;
    curve.GetExtremityPoints3D(start, end);
    return std::min(place.DistanceTo(start), place.DistanceTo(end)) < resolutions * pair.resolution;
  };
  for (size_t k = 0; k < ends.size(); ++k)
    for (const size_t i : byPlace.Find([&](const auto& reach) { return ends[k].MayLieIn(reach); })) {
      const Sight& end = ends[k];
      double here[4], position;
      VekSurSurResultCurve& curve = *state_->curves[i].Get();
      if (end.FindPassage(curve, here) != 2 || !pair.IsOnTrack(*curve.GetDefinitionPoints(), here, &position)) continue;
      // Without what is cut off, the border of a hole would be open, and all that lies inside would be lost.
      constexpr double kPoint = 2.1;  // in resolutions: a shorter piece counts as a point
      const bool isContact = pair.system->IsInSingularNeighbourhood(here);
      if (((k < crossings || (acrossSeams && isContact)) && isBesideEnd(here, curve, kBesideContact)) ||
          (VekIsInnerBorder(curve) && isBesideEnd(here, curve, isContact ? kBesideContact : kPoint)))
        continue;
      // Where surfaces bend alike beside a border that they share, rounding makes crossings through which nothing else
      // passes.
      const auto passes = [&](const size_t other) {
        return other != i && PassesThrough(*state_->curves[other].Get(), end);
      };
      if ((k < crossings || curve.GetCreatorFlag() == CurveOnBorder) &&
          std::ranges::none_of(byPlace.Find([&](const auto& reach) { return end.MayLieIn(reach); }), passes))
        continue;
      if (std::unique_ptr<VekSurSurResultCurve> rest = curve.CutAt(here, position)) {
        for (VekSurSurResultCurve* const piece : {&curve, rest.get()})
          if (LiesBetweenBranches(*piece)) piece->_RemovalMark = 1;
        StoreCurveSolution(rest.release());
        // Lines between patches have their arcs from the start, and so have the sides of a surface, which may go on
        // beyond an area.
      } else if (curve.IsCrease() || (curve.GetCreatorFlag() == CurveOnBorder && !VekIsInnerBorder(curve))) {
        double first[4], last[4];
        curve.GetExtremities(first, last);
        int constant = 0;
        while (constant < 4 && first[constant] != last[constant]) ++constant;
        std::unique_ptr<VekSurSurResultCurve> parts[2];
        if (constant == 4 || !FollowParts(state_->pair, curve, constant, here, parts)) continue;
        for (const auto& part : parts)
          if (curve.IsCrease()) part->SetCrease();
        state_->curves[i] = VekSurSurCurveRef(parts[0].release());
        StoreCurveSolution(parts[1].release());
      }
    }
  // Where a curve crosses a seam at next to no angle, the marches on both sides of it run past the crossing.
  if (state_->curves.size() > before || !acrossSeams) CleanCurveSolutions(acrossSeams);
}

void VekIntersectionSurSurGen::CleanCurveSolutions(bool acrossSeams) {
  // A curve that was found twice, or runs inside a longer one.
  const VekSurSurPair& pair = RequirePair();
  VekCurvesByPlace byPlace(state_->curves);
  for (size_t i = 0; i < state_->curves.size(); ++i) {
    double places[3][4];
    state_->curves[i]->GetExtremities(places[0], places[2]), state_->curves[i]->GetMiddlePoint(places[1]);
    // Beside a contact an end is uncertain.
    const auto isEndOn = [&](VekSurSurResultCurve& other, const double* end) {
      double foot[4];
      return other.IsContaining(end) ||
             (pair.system->IsInSingularNeighbourhood(end) &&
              pair.FindFoot(*other.GetDefinitionPoints(), end, foot) <= kBesideContact * pair.resolution);
    };
    // Where nearly equal surfaces cross along a line between patches, one march follows the line, and another one runs
    // just beside it. So it may beside a contact.
    const auto isBehindSeam = [&](const double* x, const double* foot) {
      for (int k = 0; k < 4; ++k)
        if (pair.features[k / 2].IsClosed(k % 2) &&
            std::fabs(x[k] - foot[k]) > 0.5 * (pair.domain.GetMax(k) - pair.domain.GetMin(k)))
          return true;
      return false;
    };
    const auto isBeside = [&](VekSurSurResultCurve& other, const double* x) {
      double foot[4];
      return pair.system->IsInSingularNeighbourhood(x) &&
             pair.FindFoot(*other.GetDefinitionPoints(), x, foot) <= kBesideContact * pair.resolution &&
             (acrossSeams || !isBehindSeam(x, foot)) && pair.Project(0, foot) && pair.KeepsTouching(x, foot);
    };
    // A short piece of the border of a hole may lie so near the corner at its end that the next piece seems to hold it,
    // too. Without it the hole would be open, and lose all that lies inside.
    const bool isAroundHole = !state_->regions.empty() && VekIsInnerBorder(*state_->curves[i].Get());
    const auto onlyMeets = [&](VekSurSurResultCurve& other) {
      double feet[2][4];
      for (const int end : {0, 1}) pair.FindFoot(*other.GetDefinitionPoints(), places[2 * end], feet[end]);
      return pair.EvalPoint(feet[0]).DistanceTo(pair.EvalPoint(feet[1])) <
             0.5 * pair.EvalPoint(places[0]).DistanceTo(pair.EvalPoint(places[2]));
    };
    const auto isInOther = [&](bool isTwin) {
      for (const size_t j : byPlace.Find([&](const auto& reach) { return reach.Holds(places[1]); })) {
        VekSurSurResultCurve& other = *state_->curves[j].Get();
        // Areas are closed by their borders, not by contacts that run along them, and may leave them behind a corner.
        if ((!acrossSeams || isAroundHole || other.IsContact()) &&
            state_->curves[i]->GetCreatorFlag() == CurveOnBorder && other.GetCreatorFlag() == CurveMarched)
          continue;
        if (i != j && !other._RemovalMark && (other.IsContaining(places[1]) == 2 || isBeside(other, places[1])) &&
            isEndOn(other, places[0]) && isEndOn(other, places[2]) &&
            (isTwin || RunsOn(*state_->curves[i].Get(), other, isBeside)) && !(isAroundHole && onlyMeets(other)))
          return true;
      }
      return false;
    };
    bool isRedundant = isInOther(false);
    // Along the seam of a closed surface it has a copy on the other side.
    for (int k = 0; k < 4 && acrossSeams && !isRedundant; ++k) {
      const double low = pair.domain.GetMin(k), high = pair.domain.GetMax(k), near = pair.resolution / pair.speed[k];
      const bool isLow = std::fabs(places[1][k] - low) <= near;
      const double here = isLow ? low : high, there = isLow ? high : low;
      if (!std::all_of(places, places + 3, [&](const double* x) { return std::fabs(x[k] - here) <= near; })) continue;
      if (!pair.features[k / 2].IsClosed(k % 2)) continue;
      double own[3];
      for (int n = 0; n < 3; ++n) own[n] = std::exchange(places[n][k], there);
      isRedundant = isInOther(true);
      for (int n = 0; n < 3; ++n) places[n][k] = own[n];
    }
    // A curve within the resolution of its middle is a point. Beside a contact of high order the surfaces keep so close
    // that rounding makes longer curves, which also count as a point.
    constexpr double kNoise = 30;  // in resolutions: at such small angles the surfaces don't part by a tenth of one
    const double length = state_->curves[i]->GetApproximateLength();
    if (!isRedundant && (length <= 2 * pair.resolution ||
                         (length < kNoise * pair.resolution && pair.system->IsInSingularNeighbourhood(places[1])))) {
      isRedundant = true;
      StorePointSolution(new VekSurSurResultPoint(GetFactory(), state_->configuration.Get(), state_->surfaces[0],
                                                  state_->surfaces[1], places[1], PtPlain));
    }
    if (isRedundant) state_->curves[i]->_RemovalMark = 1;
  }
  RemoveRedundantCurves();
}

uchar VekIntersectionSurSurGen::SplitAdmissibleCurve() {
  const VekSurSurPair& pair = RequirePair();
  struct Meeting {  // of a border with an end of another curve
    size_t border, other;
    int end;
    auto operator<=>(const Meeting&) const = default;
  };
  std::vector<Meeting> meetings;
  VekCurvesByPlace byPlace(state_->curves);
  for (size_t k = 0; k < state_->curves.size(); ++k)
    for (const int end : {0, 1}) {
      double x[4];
      state_->curves[k]->GetExtremity(end == 0, x);
      for (const size_t i : byPlace.FindThrough(x, pair.EvalPoint(0, x)))
        if (i != k && state_->curves[i]->GetCreatorFlag() == CurveOnBorder) meetings.push_back({i, k, end});
    }
  std::ranges::sort(meetings);
  for (const auto& [i, other, end] : meetings) {
    VekSurSurResultCurve &border = *state_->curves[i].Get(), &curve = *state_->curves[other].Get();
    double x[4], ends[2][4];
    curve.GetExtremity(end == 0, x), border.GetExtremities(ends[0], ends[1]);
    // CutAtCrossings cuts the borders of surfaces that are one, but not those of approximations.
    if (curve.GetCreatorFlag() != CurveMarched && (!VekIsInnerBorder(curve) || pair.ComputeGap(x) <= pair.exact))
      continue;
    if (border.IsContaining(x) != 2) continue;
    const int k = pair.FindBorder(ends[0], ends[1]);
    if (k == 4) continue;
    std::unique_ptr<VekSurSurResultCurve> parts[2];
    if (!FollowParts(state_->pair, border, k, x, parts)) continue;
    state_->curves[i] = VekSurSurCurveRef(parts[0].release());
    StoreCurveSolution(parts[1].release());
    return 1;
  }
  return 0;
}

void VekIntersectionSurSurGen::TurnCurvesToCircles() {
  for (const VekSurSurCurveRef& curve : state_->curves) curve->TurnToCircle();
}

// How far off the surfaces have surely parted around a contact: what lies farther away is another one. Infinite where
// they part much more slowly in one direction, as along a curve of contact.
static double GetReachOfContact(const VekSurSurPair& pair, const double* x) {
  constexpr double kFirst = 30, kMost = 0.1;  // in resolutions; of the smaller surface
  constexpr double kSteady = 10;              // a narrow valley between two directions would show in others
  for (double reach = kFirst * pair.resolution; reach < kMost * pair.reach; reach *= 2) {
    const VekMathInterval gaps = pair.GetGapsAround(x, reach);
    if (gaps.GetMin() > 2 * pair.resolution) return gaps.GetMax() <= kSteady * gaps.GetMin() ? reach : HUGE_VAL;
  }
  return HUGE_VAL;
}

void VekIntersectionSurSurGen::CleanPointSolutions() {
  if (state_->points.empty()) return;
  const VekSurSurPair& pair = RequirePair();
  std::vector<double> gaps;
  VekPlacesInSpace places;
  for (const auto& point : state_->points) {
    gaps.push_back(pair.ComputeGap(point->GetUVRSPtr()));
    places.Add(pair.EvalPoint(point->GetUVRSPtr()));
  }
  VekCurvesByPlace byPlace(state_->curves);
  VekPlacesInSpace standing;  // isolated points so far, and their doubles, which also stand for what touches them
  std::vector<size_t> ranksOfStanding;
  VekPlacesInSpace ends;  // of the curves, two of each
  for (VekSurSurCurveRef& curve : state_->curves) {
    VekMathPoint start, end;
    curve->GetExtremityPoints3D(start, end);
    ends.Add(start), ends.Add(end);
  }
  const std::vector<std::array<VekRegionPolygon, 2>> regions = VekMakePolygons(*state_);
  const VekRegionsByPlace regionsByPlace(regions);
  std::vector<const VekMathSetOfPointsND*> borders;  // of the regions
  for (const auto& region : state_->regions)
    for (int i = 0; i < region->GetNumberOfEdges(); ++i) borders.push_back(region->GetEdge(i)->GetDefinitionPoints());
  // The remaining starts are isolated points in which the surfaces meet.
  for (size_t i = 0; i < state_->points.size(); ++i) {
    VekSurSurResultPoint& point = *state_->points[i];
    if (point.HasAnyStatus()) continue;
    double x[4];
    point.GetUVRS(x);
    const bool isContact = pair.system->IsInSingularNeighbourhood(x);
    // Where surfaces part slowly, many places around a contact are equally good.
    const auto isOneContact = [&](const double* y) { return pair.KeepsTouching(x, y); };
    // The place where the surfaces come nearest stands for them, else the first one.
    const double noDifference = 1e-3 * pair.resolution;
    const auto isBetter = [&](size_t other) {
      const double farther = gaps[i] - gaps[other];
      return std::fabs(farther) > noDifference ? farther > 0 : other < i;
    };
    bool isDouble = false;
    const auto compare = [&](size_t k) {
      const double* const y = state_->points[k]->GetUVRSPtr();
      isDouble = isDouble || (isBetter(k) && (pair.IsSamePoint(y, x) || isOneContact(y) || pair.AreOneContact(x, y) ||
                                              pair.AreOneContact(y, x)));
    };
    // At the ends places are compared in space, because at a seam a place has other parameters than the curve that
    // begins there.
    const VekMathPoint place = pair.EvalPoint(x);
    constexpr size_t kMany = 16;  // an egg box may touch a table in thousands of places
    const double reach = isContact && places.GetSize() > kMany ? GetReachOfContact(pair, x) : HUGE_VAL;
    standing.VisitNear(place, reach, [&](size_t k) { compare(ranksOfStanding[k]); });
    if (gaps[i] > noDifference)  // else no later one is better
      places.VisitNear(place, reach, [&](size_t k) {
        if (k > i && !state_->points[k]->HasAnyStatus()) compare(k);
      });
    const Sight sight(pair, x);
    // Where a border only touches, or crosses at a small angle, the place along it is less certain. Around a contact
    // the surfaces keep near each other.
    constexpr double kUncertain = 30;  // in resolutions
    const bool isTouch = point._Type == PtPlain && point._InitType == InitBorderSurface;
    const double near = (isTouch || isContact ? kUncertain : 1) * pair.resolution;
    // Where the surfaces only come near beside the end of a curve, as along a long thin rod, both are one place.
    const bool isApproach = gaps[i] > noDifference;
    const double mostApart = 1e4 * pair.resolution;
    std::vector<size_t> nearCurves;  // those that can hold the point; a contact keeps near others far off
    if (isContact) {
      nearCurves.resize(state_->curves.size());
      std::iota(nearCurves.begin(), nearCurves.end(), size_t(0));
    } else {
      nearCurves = byPlace.Find([&](const auto& reach) { return sight.MayLieIn(reach); });
      ends.VisitNear(place, isApproach ? mostApart : near, [&](size_t end) { nearCurves.push_back(end / 2); });
    }
    const auto isOneWithEnd = [&](VekSurSurResultCurve& curve) {
      double found[2][4];
      curve.GetExtremities(found[0], found[1]);
      return std::ranges::any_of(found, isOneContact);
    };
    const bool isOnCurve = std::any_of(nearCurves.begin(), nearCurves.end(), [&](size_t rank) {
      VekSurSurCurveRef& curve = state_->curves[rank];
      VekMathPoint start, end;
      double foot[4];
      curve->GetExtremityPoints3D(start, end);
      return std::min(place.DistanceTo(start), place.DistanceTo(end)) <= near || PassesThrough(*curve.Get(), sight) ||
             (isApproach && isOneWithEnd(*curve.Get())) ||
             (isContact && (pair.FindFoot(*curve->GetDefinitionPoints(), x, foot) <= 2 * near || isOneContact(foot)));
    });
    const bool isInRegion = regionsByPlace.Hold(pair, x, regions) ||
                            (isContact && std::ranges::any_of(borders, [&](const VekMathSetOfPointsND* border) {
                               double foot[4];
                               pair.FindFoot(*border, x, foot);
                               return isOneContact(foot);
                             }));
    if (isDouble || isOnCurve || isInRegion) point.SetStatus(VekSurSurResultPoint::Rejected);
    if (!point.HasAnyStatus() || isDouble) standing.Add(place), ranksOfStanding.push_back(i);
  }
  std::erase_if(state_->points, [](const auto& point) { return point->HasAnyStatus(); });
}

void VekIntersectionSurSurGen::FindMissedBorders() {}

void VekIntersectionSurSurGen::ComputeIndexes() { VekEndNumbers(*state_, RequirePair()).Renew(); }
