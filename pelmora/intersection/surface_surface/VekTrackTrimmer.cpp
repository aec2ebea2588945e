#include "VekTrackTrimmer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "VekBisect.h"
#include "VekCommonNormal.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSurSurState.h"

namespace {

void MakeUnit(double* vector) {
  double square = 0;
  for (int k = 0; k < 4; ++k) square += vector[k] * vector[k];
  for (int k = 0; k < 4; ++k) vector[k] /= std::sqrt(square);
}

}  // namespace

VekTrackTrimmer::VekTrackTrimmer(const VekSurSurState& state, const VekMathIntervalND& part, double beside)
    : pair_(*state.pair),
      part_(part),
      shared_(state.regionsOfMarches ? state.regionsOfMarches
                                     : std::make_shared<decltype(shared_)::element_type>(VekMakePolygons(state))),
      regions_(*shared_) {
  for (int k = 0; k < 4; ++k) margin_[k] = beside * pair_.resolution / pair_.speed[k];
  for (const auto& region : state.regions)
    for (int i = 0; i < region->GetNumberOfEdges(); ++i) borders_.push_back(region->GetEdge(i)->GetDefinitionPoints());
  for (const VekSurSurCurveRef& curve : state.curves)  // around holes
    if (VekIsInnerBorder(*curve.Get())) borders_.push_back(curve->GetDefinitionPoints());
}

VekTrackTrimmer::Tracks VekTrackTrimmer::Trim(const Tracks& tracks) const {
  Tracks pieces;
  for (const auto& marched : tracks) {
    auto& track = dynamic_cast<Track&>(*marched);
    for (const bool isEnd : {false, true}) ExtendToBorder(track, isEnd);
    for (auto& piece : CutAtRegions(track)) pieces.push_back(std::move(piece));
  }
  return pieces;
}

// Beside a region the surfaces part so slowly that a march may be lost before the border. That is its end where the way
// there is short, leads on, and the surfaces touch all along it.
void VekTrackTrimmer::ExtendToBorder(Track& track, bool isEnd) const {
  const int at = isEnd ? track.GetNumberOfPoints() - 1 : 0;
  double x[4], along[4], border[4], forwards = 0;
  track.GetPointWithVector(at, x, along);
  if (borders_.empty() || IsShared(x) || !pair_.system->IsInSingularNeighbourhood(x)) return;
  std::copy_n(x, 4, border);
  MoveToBorder(border, along);
  for (int k = 0; k < 4; ++k) forwards += (border[k] - x[k]) * along[k] * pair_.speed[k] * pair_.speed[k];
  if ((isEnd ? forwards : -forwards) > 0 &&
      pair_.EvalPoint(x).DistanceTo(pair_.EvalPoint(border)) <= kBesideRegion * pair_.resolution &&
      pair_.KeepsTouching(x, border))
    track.InsertPointWithVector(border, along, isEnd ? at + 1 : 0);
}

// Returns what lies outside the regions, in the order of the track.
VekTrackTrimmer::Tracks VekTrackTrimmer::CutAtRegions(const Track& track) const {
  const int last = track.GetNumberOfPoints() - 1;
  Tracks pieces;
  std::unique_ptr<Track> piece;  // null inside a region
  for (int i = 0; i <= last; ++i) {
    double x[4], along[4];
    track.GetPointWithVector(i, x, along);
    if (IsShared(x)) {
      if (piece) AddPointOnBorder(track, i - 1, i, *piece), pieces.push_back(std::move(piece));
      continue;
    }
    if (!piece) {
      piece = std::make_unique<Track>(4);
      if (i > 0) AddPointOnBorder(track, i, i - 1, *piece);
    }
    piece->AddPointWithVector(x, along);
  }
  if (piece) pieces.push_back(std::move(piece));
  // A closed track began between two regions: its first and last piece are one.
  if (pieces.size() > 1 && pair_.IsSamePlace(track[0], track[last]) && !IsShared(track[0])) {
    pieces.back()->AddSet(*pieces.front(), 1);
    pieces.erase(pieces.begin());
  }
  return pieces;
}

// Adds the place where a track meets the nearest border, between a point outside and its neighbour in the region.
void VekTrackTrimmer::AddPointOnBorder(const Track& track, int outside, int inside, Track& piece) const {
  const auto isOutside = [&](double position) {
    double x[4];
    pair_.EvalOnTrack(track, position, x);
    return !IsShared(x);
  };
  const double end = VekBisect(outside, inside, isOutside).outside, inwards = 0.01 * (outside - inside);
  const double last = track.GetNumberOfPoints() - 1;
  double x[4], before[4], along[4];
  pair_.EvalOnTrack(track, end, x);
  pair_.EvalOnTrack(track, std::clamp(end + inwards, 0., last), before);
  for (int k = 0; k < 4; ++k) along[k] = (x[k] - before[k]) * (inside - outside);
  MakeUnit(along);
  // Beside a corner of the region, one of the surfaces may not reach the nearest border.
  double border[4];
  std::copy_n(x, 4, border);
  MoveToBorder(border, along);
  const bool isThere = pair_.ComputeGap(border) <= pair_.resolution && pair_.IsInside(border, pair_.resolution);
  piece.AddPointWithVector(isThere ? border : x, along);
}

// Moves a place at the end of a track to the nearest border. Most borders are lines of a surface: there the track goes
// on in its direction until it meets the line.
void VekTrackTrimmer::MoveToBorder(double* x, const double* along) const {
  const std::array<double, 4> given = {x[0], x[1], x[2], x[3]};
  const VekMathSetOfPointsND& border = FindNearestBorder(x);
  const double *const from = border[0], *const to = border[border.GetNumberOfPoints() - 1];
  const auto isConstant = [&](int k) {  // a closed border comes back to its start
    for (int i = 1; i < border.GetNumberOfPoints(); ++i)
      if (std::fabs(border[i][k] - from[k]) > pair_.tolerance.Epsg() / pair_.speed[k]) return false;
    return true;
  };
  int k = 0;  // the unknown that is constant on the border
  while (k < 4 && !isConstant(k)) ++k;
  if (k == 4) {
    double foot[4];
    pair_.FindFoot(border, x, foot), std::copy_n(foot, 4, x);
    return KeepInPart(given, x);
  }
  constexpr double kFlat = 0.1;  // the tangent of the angle below which a track would meet the line too far away
  const int other = k ^ 1;
  if (std::fabs(along[k]) * pair_.speed[k] > kFlat * std::fabs(along[other]) * pair_.speed[other])
    x[other] += (from[k] - x[k]) / along[k] * along[other];
  x[k] = from[k];
  x[other] = std::clamp(x[other], std::min(from[other], to[other]), std::max(from[other], to[other]));
  pair_.Project(k / 2, x);
  KeepInPart(given, x);
}

// A border on a crease or a seam is known by the other side of it, where the surfaces have other tangents or the curve
// would have to jump. The track arrives on its own side.
void VekTrackTrimmer::KeepInPart(const std::array<double, 4>& near, double* x) const {
  for (size_t k = 0; k < 4; ++k) {
    const double low = part_.GetMin(k), high = part_.GetMax(k),
                 far = kBesideContact * pair_.resolution / pair_.speed[k],
                 turn = pair_.features[k / 2].IsClosed(k % 2) ? pair_.domain.GetInterval(k).Length() : 0;
    std::array<double, 3> sides = {x[k], x[k] - turn, x[k] + turn};
    std::ranges::stable_sort(sides, {}, [&](double side) { return std::fabs(side - near[k]); });
    for (const double here : sides) {
      if (here < low - far || here > high + far) continue;
      x[k] = std::clamp(here, low, high);
      if (std::fabs(here - x[k]) * pair_.speed[k] > pair_.tolerance.Epsg()) pair_.Project(k / 2, x);
      break;
    }
  }
}

const VekMathSetOfPointsND& VekTrackTrimmer::FindNearestBorder(const double* x) const {
  const VekMathSetOfPointsND* nearest = nullptr;
  double foot[4], least = HUGE_VAL;
  for (const VekMathSetOfPointsND* const border : borders_)
    if (const double distance = pair_.FindFoot(*border, x, foot); distance < least) least = distance, nearest = border;
  return *nearest;
}

// Where the second surface comes back, it may cross the first one's part of a region: that place is not shared. Beside
// a border, only surfaces that touch lead a march astray: a crossing may pass a corner of the region.
bool VekTrackTrimmer::IsShared(const double* x) const {
  constexpr double kInside[] = {0, 0};
  return std::ranges::any_of(regions_, [&](const auto& region) {
    if (!region[0].Contains(x[0], x[1], margin_)) return false;
    return pair_.system->IsInSingularNeighbourhood(x) ||
           (region[0].Contains(x[0], x[1], kInside) && region[1].Contains(x[2], x[3], kInside));
  });
}
