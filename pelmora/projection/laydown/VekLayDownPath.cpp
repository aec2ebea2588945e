#include "VekLayDownPath.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <set>
#include <tuple>
#include <utility>

#include "VekBisect.h"
#include "VekBoxTree.h"
#include "VekCartesianPoint.h"
#include "VekCurve.h"
#include "VekFindPeak.h"
#include "VekGeoFactory.h"
#include "VekLaidImage.h"
#include "VekMathBox.h"
#include "VekMultiSurface.h"
#include "VekPLine.h"
#include "VekPlacesInSpace.h"
#include "VekPointOnSurface.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

namespace {

constexpr double kMeet = 0.99;  // resolutions between stretches that meet: their images end beside them, not there
constexpr double kOverlap = 4;  // times the slack of two stretches, of the curve that may belong to both
constexpr double kWinding = 4;  // times the chords that order is judged by, which the curve may be longer than
// The branches beside the closest one that are looked at first. High above narrow waves there are dozens at each place,
// and the more waves there are, the more. Those that are nearer than the way along these follow, as they may make a
// nearer one.
constexpr size_t kBranches = 8;
constexpr double kTouch = 0.5;  // resolutions between two places that are one: searches end so far beside a pole

}  // namespace

VekLayDownPath::VekLayDownPath(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                               VekMultiSurface* surfaces, VekNearestOnSurfaces& nearest, VekCurve* curve,
                               const VekCrvLimits& limits, const VekLayDownReach& reach,
                               const VekMathDirection* direction)
    : factory_(factory),
      configuration_(configuration),
      surfaces_(surfaces),
      curve_(curve),
      limits_(limits),
      reach_(reach),
      resolution_(VekToleranceOf(factory).Resolution()),
      direction_(direction),
      isClosed_{surfaces->IsC0ClosedU() != 0, surfaces->IsC0ClosedV() != 0},
      nearest_(nearest) {
  nearest_.Forget();
  isOnlyUnder_ = CollectUnder();
  if (!isOnlyUnder_) CollectBest();
}

bool VekLayDownPath::HasManyPatches() const {
  constexpr int kMany = 500;  // of one surface: cells of a few patches have few branches each
  for (int iu = 0; iu < surfaces_->GetNumberOfSurfacesU(); ++iu)
    for (int iv = 0; iv < surfaces_->GetNumberOfSurfacesV(); ++iv) {
      VekSurLimits unused;
      int patches[2];
      surfaces_->GetSurface(iu, iv, unused)->GetNumberOfPatches(patches[0], patches[1]);
      if (patches[0] * patches[1] >= kMany) return true;
    }
  return false;
}

// Above thousands of patches there are too many branches to look at all. Those on the nearest places are few, and
// mostly no way is nearer than the one along them. Returns false when there may be one.
bool VekLayDownPath::CollectUnder() {
  if (direction_ || !HasManyPatches()) return false;
  if (CollectBeside()) return true;
  const double farthest = nearest_.FindFarthest(curve_, limits_).distance + resolution_;
  if (farthest > reach_.onSurfaces) return false;
  reachOfFeet_ = farthest;
  Collect(Feet::Under);
  reachOfFeet_ = HUGE_VAL;
  const std::vector<VekLaidStretch> way = FindNearWay(HUGE_VAL, false, nullptr);
  double most = 0;
  for (const VekLaidStretch& stretch : way) most = std::max(most, stretch.distance);
  // Instead of a few branches, a single one may do that is nowhere the nearest.
  constexpr size_t kFew = 12;
  const double least = most / kHardlyFarther;
  if (way.size() == 1 || (way.size() > kFew && (least <= farthest || MeetsBarrier(way, least)))) return true;
  // Feet that are much farther than this way can make no better one.
  if (!way.empty()) reachOfFeet_ = kHardlyFarther * most + resolution_;
  stretches_.clear();
  isFar_ = false;
  nearest_.Forget();
  return false;
}

// A curve that keeps the same distance from the surfaces all along has one branch, and no way is nearer than some of
// its places. This is told sooner than which place is the farthest.
bool VekLayDownPath::CollectBeside() {
  constexpr int kPlaces = 8;
  double low, high, least = HUGE_VAL, most = 0;
  limits_.GetExtremities(low, high);
  for (int i = 0; i <= kPlaces; ++i) {
    const double distance = nearest_.Find(EvalCurve(std::lerp(low, high, i / double{kPlaces})), nullptr).distance;
    least = std::min(least, distance), most = std::max(most, distance);
  }
  nearest_.Forget();
  if (most > least + resolution_ || most + resolution_ > reach_.onSurfaces) return false;
  reachOfFeet_ = most + resolution_;
  Collect(Feet::Under);
  reachOfFeet_ = HUGE_VAL;
  const std::vector<VekLaidStretch> way = FindNearWay(HUGE_VAL, false, nullptr);
  if (way.size() == 1 && way.front().distance <= most + resolution_) return true;
  stretches_.clear();
  isFar_ = false;
  nearest_.Forget();
  return false;
}

void VekLayDownPath::CollectBest() {
  // Beside a sharp or narrow valley a branch may run far off before it meets the next one. There only the nearest feet
  // make a way.
  double farthest = HUGE_VAL;  // stretch of the way
  for (const Feet feet : {Feet::All, Feet::Closest, Feet::Nearest}) {
    Collect(feet);
    const std::vector<VekLaidStretch> way = FindNearWay(HUGE_VAL, false, nullptr);
    if (direction_ ? !way.empty() : IsNearest(way)) return;
    farthest = way.empty() ? HUGE_VAL : 0;
    for (const VekLaidStretch& stretch : way) farthest = std::max(farthest, stretch.distance);
    if (isFar_ || (direction_ && feet == Feet::Closest)) break;
  }
  TakeBranches(farthest);
  if (direction_) return;
  LeaveOutLoops(FindNearWay(HUGE_VAL, false, nullptr));
  MeasureLengths(), FindFormer();
  LeaveOutLoops(Search(HUGE_VAL, false, nullptr));
}

// Returns whether there is a way, and the surfaces are nowhere nearer by more than a little. Where branches cross, the
// search may have left the wrong one.
bool VekLayDownPath::IsNearest(const std::vector<VekLaidStretch>& way) {
  constexpr double kAsNear = 1.01;  // times the distance of a way, that of another one that is as good
  const auto worst = std::max_element(
      way.begin(), way.end(), [](const VekLaidStretch& a, const VekLaidStretch& b) { return a.distance < b.distance; });
  return worst != way.end() && (worst->distance <= resolution_ || IsNearest(*worst) ||
                                MeetsBarrier(way, FindLeastDistance(false, nullptr) / kAsNear));
}

bool VekLayDownPath::IsNearest(const VekLaidStretch& stretch) {
  constexpr int kSamples = 16;
  Place place = Locate(stretch.w[0], nullptr);
  double most = place.distance;
  for (int i = 1; i <= kSamples && stretch.distance > GetMore(most); ++i) {
    place = Locate(std::lerp(stretch.w[0], stretch.w[1], i / double{kSamples}), &place);
    most = std::max(most, place.distance);
  }
  return stretch.distance <= GetMore(most);
}

void VekLayDownPath::Collect(Feet feet) {
  const std::vector<VekLaidStretch> known = std::move(stretches_);
  stretches_.clear();
  constexpr int kMostLeaps = 10000, kLeapsEach = 4;  // for each surface and arc
  leapsLeft_ = kMostLeaps + kLeapsEach * (surfaces_->GetNumberOfSurfacesU() * surfaces_->GetNumberOfSurfacesV() +
                                          curve_->GetNumberOfArcs());
  feet == Feet::Nearest ? ProjectNearest({}, false) : ProjectOnCells(feet);
  if (feet == Feet::Under && surfaces_->GetNumberOfSurfacesU() * surfaces_->GetNumberOfSurfacesV() > 1) {
    // Branches on one cell go on where another cell is nearer: then they end too far off to be bridged.
    std::vector<double> ends;
    for (const VekLaidStretch& stretch : stretches_) ends.insert(ends.end(), stretch.w, stretch.w + 2);
    std::sort(ends.begin(), ends.end());
    for (size_t i = ends.size(); i-- > 1;) ends.push_back(0.5 * (ends[i - 1] + ends[i]));
    stretches_.clear();
    ProjectNearest(ends, true);
  }
  FillGaps(feet == Feet::Nearest);
  const double same = VekToleranceOf(factory_).Epsg();
  for (const VekLaidStretch& former : known) {
    if (former.isBridge) continue;
    const auto isSame = [&](const VekLaidStretch& one) {
      bool isEqual = one.iu == former.iu && one.iv == former.iv && !one.projection == !former.projection &&
                     std::fabs(one.distance - former.distance) <= kAbut * resolution_;
      for (const int i : {0, 1})
        isEqual = isEqual && std::fabs(one.w[i] - former.w[i]) <= same &&
                  one.ends[i].DistanceTo(former.ends[i]) <= kAbut * resolution_;
      return isEqual;
    };
    if (std::none_of(stretches_.begin(), stretches_.end(), isSame)) stretches_.push_back(former);
  }
  Bridge(feet == Feet::Under);
  Sort();
}

void VekLayDownPath::Sort() {
  const auto order = [](const VekLaidStretch& s) { return std::pair(s.w[1], s.w[0]); };
  std::stable_sort(stretches_.begin(), stretches_.end(),
                   [&](const VekLaidStretch& a, const VekLaidStretch& b) { return order(a) < order(b); });
}

VekMathPoint VekLayDownPath::EvalCurve(double w) const { return curve_->EvalPoint(curve_->CreateParam(w)); }

double VekLayDownPath::GetLength(double from, double to) const {
  constexpr int kChords = 4;
  if (from == to) return 0;
  double length = 0;
  VekMathPoint before = EvalCurve(from);
  for (int i = 1; i <= kChords; ++i) {
    const VekMathPoint next = EvalCurve(std::lerp(from, to, i / double{kChords}));
    length += next.DistanceTo(before);
    before = next;
  }
  return length;
}

// --- Feet of perpendiculars

void VekLayDownPath::ProjectOnCells(Feet feet) {
  const bool closestOnly = feet != Feet::All;
  // The arcs between the limits, with their boxes: each cell is given the part of the curve that comes near it.
  struct Arc {
    double low, high;
  };
  std::vector<Arc> arcs;
  std::vector<VekMathBox> boxes;
  double unused[2];
  int first, last;
  limits_.GetLocalExtremities(unused[0], unused[1], first, last);
  for (int i = first; i <= last; ++i) {
    VekCrvLimits arc;
    curve_->GetArcLimits(i, arc);
    Arc one{std::max(arc.GetLowParam(), limits_.GetLowParam()), std::min(arc.GetHighParam(), limits_.GetHighParam())};
    if (i == first) one.low = limits_.GetLowParam();
    if (i == last) one.high = limits_.GetHighParam();
    curve_->GetBoundingBox(VekCrvLimits(one.low, one.high, limits_.GetReference()), boxes.emplace_back());
    arcs.push_back(one);
  }
  std::map<int, std::pair<int, int>> near;  // the first and the last arc near each cell
  VekBoxTree::VisitPairsWhere(
      nearest_.GetBoxes(), VekBoxTree(boxes),
      [&](const VekMathBox& cell, const VekMathBox& arc) {
        return cell.SquareDistanceTo(arc) <= reach_.onSurfaces * reach_.onSurfaces;
      },
      [&](int cell, int arc) {
        auto& [from, to] = near.try_emplace(cell, arc, arc).first->second;
        from = std::min(from, arc), to = std::max(to, arc);
        return true;
      });
  for (const auto& [cell, range] : near) {
    const int iu = cell / surfaces_->GetNumberOfSurfacesV(), iv = cell % surfaces_->GetNumberOfSurfacesV();
    const VekCrvLimits part(arcs[static_cast<size_t>(range.first)].low, arcs[static_cast<size_t>(range.second)].high,
                            limits_.GetReference());
    // A branch that runs off may be near elsewhere: the closest ones end there.
    if (!ProjectOnCell(iu, iv, part, closestOnly) && !closestOnly) ProjectOnCell(iu, iv, part, true);
  }
  if (feet != Feet::Closest) return;
  // Where a surface runs through itself, another branch is closest for a while.
  const std::vector<VekLaidStretch> closest = stretches_;
  double reach = HUGE_VAL;  // with which enough branches were found beside the stretch before
  for (const VekLaidStretch& one : closest) {
    if (!one.projection) continue;
    const size_t known = stretches_.size();
    const VekCrvLimits part(one.w[0], one.w[1], limits_.GetReference());
    reach = std::max(reach, taken_);
    ProjectOnCell(one.iu, one.iv, part, false, reach);
    if (stretches_.size() < known + kBranches && reach < HUGE_VAL) {
      stretches_.resize(known), reach = HUGE_VAL;
      ProjectOnCell(one.iu, one.iv, part, false);
    }
    const auto first = stretches_.begin() + static_cast<std::ptrdiff_t>(known);
    const auto near = std::count_if(first, stretches_.end(), [&](const auto& s) { return s.distance <= taken_; });
    const size_t enough = known + std::max(kBranches, static_cast<size_t>(near));
    if (stretches_.size() <= enough) continue;
    std::stable_sort(first, stretches_.end(), [](const auto& a, const auto& b) { return a.distance < b.distance; });
    reach = stretches_[std::min(enough + kBranches, stretches_.size()) - 1].distance;
    leftOut_ = std::min(leftOut_, stretches_[enough].distance);
    stretches_.resize(enough);
  }
}

// Adds all branches up to a distance. Returns false when none was left out.
bool VekLayDownPath::TakeBranches(double distance) {
  if (leftOut_ >= distance) return false;
  taken_ = distance, leftOut_ = HUGE_VAL;
  Collect(Feet::Closest);
  return true;
}

// Only those parts of the curve whose nearest place on the grid is the foot of a perpendicular. `at`: places of the
// curve that are looked at, too.
void VekLayDownPath::ProjectNearest(const std::vector<double>& at, bool closestOnly) {
  constexpr int kSamples = 64, kHalvings = 40;
  double low, high;
  limits_.GetExtremities(low, high);
  const auto isSame = [](const Place& a, const Place& b) {
    return a.iu == b.iu && a.iv == b.iv && a.IsInside() == b.IsInside();
  };
  constexpr double kMoment = 4;  // resolutions of the curve, for which it is over the border between two cells
  double reached = low;
  const auto project = [&](const Place& from, const Place& to) {
    if (!from.IsInside() || !(from.w < to.w) || !IsNear(from)) return;
    const double start = closestOnly && GetLength(reached, from.w) <= kMoment * resolution_ ? reached : from.w;
    ProjectOnCell(from.iu, from.iv, VekCrvLimits(start, to.w, limits_.GetReference()), closestOnly);
    reached = to.w;
  };
  std::vector<double> samples = VekSpreadOverArcs(curve_, low, high, kSamples);
  samples.insert(samples.end(), at.begin(), at.end());
  std::sort(samples.begin(), samples.end());
  Place start = Locate(low, nullptr), former = start;
  for (const double w : samples) {
    const Place next = Locate(w, &former);
    for (int changes = 0; changes < kHalvings && !isSame(former, next); ++changes) {
      Place end = former, begin = next;
      for (int k = 0; k < kHalvings; ++k) {
        const Place middle = Locate(0.5 * (end.w + begin.w), &end);
        (isSame(former, middle) ? end : begin) = middle;
      }
      project(start, end);
      start = former = begin;
    }
    former = next;
  }
  project(start, former);
}

bool VekLayDownPath::ProjectOnCell(int iu, int iv, const VekCrvLimits& onCurve, bool closestOnly, double reach) {
  VekSurLimits part;
  VekSurface* const surface = surfaces_->GetSurface(iu, iv, part);
  const auto projection = std::make_shared<VekProjectionCrvSurGen>(factory_, configuration_.Get(), surface, part,
                                                                   curve_, onCurve, direction_);
  projection->SetMaxDistance(std::min({reach, reach_.onSurfaces, reachOfFeet_}));
  if (closestOnly) projection->SetClosestProjection();
  projection->Run();
  if (surface->GetBasicSurface()->IsATypeOf(VekPlaneType) && projection->NextCurve()) {
    // An exact image may run against the curve.
    VekCrvParam start, end;
    projection->GetLimitsOnProjection(start, end);
    if (start > end) projection->SetCanonicalMode(0), projection->Run();
  }
  return Take(projection, iu, iv);
}

bool VekLayDownPath::Take(const std::shared_ptr<VekProjectionCrvSurGen>& projection, int iu, int iv) {
  bool isAll = true;
  projection->BeginningPoint();
  projection->BeginningCurve();
  for (int rank = 0; projection->NextCurve(); ++rank) {
    VekLaidStretch stretch{.iu = iu, .iv = iv, .distance = projection->GetDistance()};
    double ends[2][3];
    projection->GetUVWExtremities(ends[0], ends[1]);
    projection->GetExtremities(stretch.ends[0], stretch.ends[1]);
    for (const int i : {0, 1}) {
      std::copy_n(ends[i], 2, stretch.uv[i]), stretch.w[i] = ends[i][2];
      stretch.distance = std::max(stretch.distance, stretch.ends[i].DistanceTo(EvalCurve(stretch.w[i])));
    }
    if (IsBeyondReach(stretch.distance)) {
      isAll = false;
      continue;
    }
    stretch.projection = projection, stretch.rank = rank;
    stretches_.push_back(std::move(stretch));
  }
  projection->BeginningCurve();
  while (projection->NextPoint()) {
    VekLaidStretch stretch{.iu = iu, .iv = iv, .distance = projection->GetDistance(), .isPlace = true};
    if (stretch.distance > reach_.onSurfaces) continue;
    VekCrvLimits part;
    projection->GetLimitsOnCurve(part);
    part.GetExtremities(stretch.w[0], stretch.w[1]);
    VekPointOnSurface* const place = projection->GetPointOnSurface();
    for (const int i : {0, 1}) {
      VekSurParam on;
      place->GetSurParam(on);
      on.GetParams(stretch.uv[i][0], stretch.uv[i][1]);
      stretch.ends[i] = place->GetMathPoint();
    }
    factory_->Remove(place);
    stretches_.push_back(std::move(stretch));
  }
  return isAll;
}

// --- Borders

std::vector<std::pair<double, double>> VekLayDownPath::FindGaps(bool besideFar) {
  std::vector<std::pair<double, double>> covered, gaps;
  for (const VekLaidStretch& stretch : stretches_)
    if (!besideFar || !stretch.projection || IsNearest(stretch)) covered.emplace_back(stretch.w[0], stretch.w[1]);
  std::sort(covered.begin(), covered.end());
  covered.emplace_back(limits_.GetHighParam(), limits_.GetHighParam());
  double reached = limits_.GetLowParam();
  for (const auto& [low, high] : covered) {
    if (low > reached && GetLength(reached, low) > kAbut * resolution_) gaps.emplace_back(reached, low);
    reached = std::max(reached, high);
  }
  return gaps;
}

void VekLayDownPath::FillGaps(bool besideFar) {
  struct Tried {
    int iu, iv;
    double part[2];
  };
  // A short branch is easily missed beside a long curve, and found when its part of the curve is projected alone.
  for (const auto& [low, high] : FindGaps(besideFar)) {
    std::vector<Tried> tried;
    for (const double share : {0.1, 0.5, 0.9}) {
      const Place place = Locate(std::lerp(low, high, share), nullptr);
      const auto isThere = [&](double w) {
        const Place other = Locate(w, &place);
        return other.iu == place.iu && other.iv == place.iv && other.IsInside() && other.distance <= reach_.onSurfaces;
      };
      if (place.distance > reach_.onSurfaces || !place.IsInside() ||
          std::any_of(tried.begin(), tried.end(), [&](const Tried& one) {
            return one.iu == place.iu && one.iv == place.iv && one.part[0] <= place.w && place.w <= one.part[1];
          }))
        continue;
      Tried now{place.iu, place.iv, {low, high}};
      const size_t known = stretches_.size();
      ProjectOnCell(place.iu, place.iv, VekCrvLimits(low, high, limits_.GetReference()), false);
      if (stretches_.size() == known) {
        // Beside an edge the branch may go on far below the surface behind it, and elsewhere the curve may rise.
        for (double& end : now.part)
          if (!isThere(end)) end = VekBisect(place.w, end, isThere).outside;
        ProjectOnCell(place.iu, place.iv, VekCrvLimits(now.part[0], now.part[1], limits_.GetReference()), false);
      }
      tried.push_back(now);
    }
  }
  for (const auto& [low, high] : FindGaps(besideFar)) FollowBorders(low, high);
}

// Extends a row of places up to that of a later parameter. Adds places between until any two neighbours lie on one line
// of a border, nearly coincide, or are joined by a straight line of the parameters that stays near the curve. Where the
// nearest place leaps, the row ends, and a new one begins behind the leap.
void VekLayDownPath::Connect(std::vector<Place>& places, const Place& to) {
  constexpr double kLeap = 1e-3;  // resolutions of the curve
  const Place from = places.back();
  if (GetRunning(from, to) >= 0 || from.point.DistanceTo(to.point) <= kTouch * resolution_) return places.push_back(to);
  if (from.iu == to.iu && from.iv == to.iv && (from.IsInside() || to.IsInside())) {
    // Where no perpendicular leads: along the sharp edge of a fold, and to it.
    VekLaidStretch stretch = MakeLine(from, to);
    if (IsCloseLine(stretch, from, to)) {
      AddAlongBorders(places);
      stretches_.push_back(std::move(stretch));
      places = {to};
      return;
    }
  }
  if (leapsLeft_ > 0 && GetLength(from.w, to.w) > kLeap * resolution_)
    if (const Place between = Locate(0.5 * (from.w + to.w), &from); IsNear(between)) {
      Connect(places, between);
      return Connect(places, to);
    }
  --leapsLeft_;
  AddAlongBorders(places);
  places = {to};
}

bool VekLayDownPath::IsCloseLine(const VekLaidStretch& line, const Place& from, const Place& to) const {
  constexpr double kMore = 1.1;  // than the nearest places
  return line.distance <= kMore * std::max(from.distance, to.distance) + kTouch * resolution_;
}

// The unknown that runs along the border or crease that leads from one place to the other, -1 when there is none, and
// when it leads all the way round a closed surface.
int VekLayDownPath::GetRunning(const Place& from, const Place& to) const {
  const int running = from.GetRunningOnLineTo(to);
  if (running < 0) return -1;
  double uv[2] = {from.uv[0], from.uv[1]};
  uv[running] = 0.5 * (from.uv[running] + to.uv[running]);
  VekSurLimits unused;
  const VekSurface* const surface = surfaces_->GetSurface(from.iu, from.iv, unused);
  const double half = surface->EvalPoint(surface->CreateParam(uv[0], uv[1])).DistanceTo(from.point);
  return half <= 2 * from.point.DistanceTo(to.point) + kTouch * resolution_ ? running : -1;
}

VekLaidStretch VekLayDownPath::MakeLine(const Place& from, const Place& to) const {
  VekLaidStretch line{.iu = from.iu, .iv = from.iv, .w = {from.w, to.w}, .ends = {from.point, to.point}};
  std::copy_n(from.uv, 2, line.uv[0]), std::copy_n(to.uv, 2, line.uv[1]);
  MeasureLine(line, from.w, to.w);
  return line;
}

// Edges inside the grid belong to the surfaces on both sides.
double VekLayDownPath::GetReach(const Place& place) const {
  // Along a direction, the nearest places are no projections. On borders they are next to them; inside they may be far.
  if (direction_) return place.IsInside() ? -HUGE_VAL : reach_.onBorders;
  const int cell[2] = {place.iu, place.iv};
  const int last[2] = {surfaces_->GetNumberOfSurfacesU() - 1, surfaces_->GetNumberOfSurfacesV() - 1};
  for (const int k : {0, 1})
    if (((place.lines[k] == 0 && cell[k] == 0) || (place.lines[k] == 1 && cell[k] == last[k])) && !isClosed_[k])
      return reach_.onBorders;
  return reach_.onSurfaces;
}

void VekLayDownPath::FollowBorders(double from, double to) {
  constexpr int kSteps = 16;
  Place former = Locate(from, nullptr);
  const Place end = Locate(to, &former);
  if (former.iu == end.iu && former.iv == end.iv && former.IsInside() && end.IsInside() && IsNear(former) &&
      IsNear(end) && former.point.DistanceTo(end.point) > kTouch * resolution_) {
    VekLaidStretch line = MakeLine(former, end);
    const Place middle = Locate(0.5 * (from + to), &former);
    if (IsCloseLine(line, middle, middle.distance > end.distance ? former : end))
      return stretches_.push_back(std::move(line));
  }
  std::vector<Place> places;  // near ones that follow each other
  if (IsNear(former)) places = {former};
  std::vector<Place> steps = {former};
  for (const double w : VekSpreadOverArcs(curve_, from, to, kSteps))
    if (w > from) steps.push_back(Locate(w, &steps.back()));
  AddMoments(steps);
  for (size_t i = 1; i < steps.size(); ++i) {
    const Place& next = steps[i];
    isFar_ = isFar_ || !IsNear(next);
    if (IsNear(former) != IsNear(next)) {  // where it comes near, or leaves
      constexpr int kHalvings = 40;
      Place near = IsNear(next) ? next : former;
      double far = IsNear(next) ? former.w : next.w;
      for (int k = 0; k < kHalvings; ++k) {
        const Place middle = Locate(0.5 * (near.w + far), &near);
        if (IsNear(middle))
          near = middle;
        else
          far = middle.w;
      }
      if (IsNear(next)) places = {near};
      if (IsNear(former)) Connect(places, near);
    }
    if (IsNear(next)) {
      for (const Place& between : FindStray(former, next)) Connect(places, between);
      Connect(places, next);
    } else {
      AddAlongBorders(places);
      places.clear();
    }
    former = next;
  }
  AddAlongBorders(places);
}

// Adds a place wherever the curve comes near a border only between two steps: beside a step that is nearer than its
// neighbours. The search ends when the curve is too short there to get near, or next to nothing of it is left. Inside
// the surfaces its projections are known already.
void VekLayDownPath::AddMoments(std::vector<Place>& steps) {
  const auto getMissing = [&](const Place& place) { return place.distance - GetReach(place); };
  std::vector<Place> all;
  for (size_t i = 0; i < steps.size(); ++i) {
    const Place &before = steps[i > 0 ? i - 1 : 0], &after = steps[std::min(i + 1, steps.size() - 1)];
    Place nearest = steps[i];
    double missing = getMissing(nearest), low = before.w, high = after.w;
    const double others[] = {getMissing(before), getMissing(after)};
    const bool isSearched = missing <= std::min(others[0], others[1]) &&
                            missing + kAbut * resolution_ < std::max(others[0], others[1]);  // not beside a parallel
    while (isSearched && missing > 0 &&
           std::max(GetLength(low, nearest.w), GetLength(nearest.w, high)) > std::max(missing, kAbut * resolution_)) {
      const Place sides[] = {Locate(0.5 * (low + nearest.w), &nearest), Locate(0.5 * (nearest.w + high), &nearest)};
      const int side = getMissing(sides[0]) < getMissing(sides[1]) ? 0 : 1;
      if (getMissing(sides[side]) < missing) {
        (side == 0 ? high : low) = nearest.w;
        nearest = sides[side], missing = getMissing(nearest);
      } else {
        low = sides[0].w, high = sides[1].w;
      }
    }
    const bool isNew = missing <= 0 && !nearest.IsInside() && (all.empty() || nearest.w > all.back().w);
    if (isNew && nearest.w < steps[i].w) all.push_back(nearest);
    all.push_back(steps[i]);
    if (isNew && nearest.w > steps[i].w) all.push_back(nearest);
  }
  steps = std::move(all);
}

// Returns the places between two steps that both rest on one corner, when the nearest place leaves that corner in
// between.
std::vector<VekLayDownPath::Place> VekLayDownPath::FindStray(const Place& from, const Place& to) {
  constexpr int kLooks = 12;
  const auto rests = [&](const Place& place) { return place.point.DistanceTo(from.point) <= kTouch * resolution_; };
  std::vector<Place> places;
  if (!IsNear(from) || from.lines[0] < 0 || from.lines[1] < 0 || !rests(to)) return places;
  for (int i = 1; i < kLooks; ++i) {
    const Place between = Locate(std::lerp(from.w, to.w, i / double{kLooks}), &from);
    if (IsNear(between)) places.push_back(between);
  }
  if (std::all_of(places.begin(), places.end(), rests)) places.clear();
  return places;
}

void VekLayDownPath::AddAlongBorders(const std::vector<Place>& places) {
  for (size_t at = 0; at + 1 < places.size();) {
    const int running = GetRunning(places[at], places[at + 1]);
    size_t end = at + 1;
    if (running >= 0) {
      while (end + 1 < places.size() && places[at].GetRunningOnLineTo(places[end + 1]) == running &&
             GetRunning(places[end], places[end + 1]) == running)
        ++end;
      AddAlongBorder(places, at, end, running);
    } else {  // over a corner, a pole, or to another surface
      while (end + 1 < places.size() && GetRunning(places[end], places[end + 1]) < 0) ++end;
      AddBorderPiece(places, at, end);
    }
    at = end;
  }
}

// One stretch for each part of a border along which the places don't turn back.
void VekLayDownPath::AddAlongBorder(const std::vector<Place>& places, size_t first, size_t last, int running) {
  const double least = VekToleranceOf(factory_).Epsg();
  std::vector<Place> part = {places[first]};
  double sense = 0;
  for (size_t i = first + 1; i <= last; ++i) {
    const double step = places[i].uv[running] - places[i - 1].uv[running];
    if (std::fabs(step) > least && step * sense < 0) {
      const Place& known = places[i - 1];
      const auto reach = [&](double w) { return sense * Locate(w, &known).uv[running]; };
      Place turn = Locate(VekFindPeak(reach, places[i >= 2 ? i - 2 : 0].w, places[i].w), &known);
      if (known.GetRunningOnLineTo(turn) != running || sense * turn.uv[running] < sense * known.uv[running])
        turn = known;  // it leaps there, or rests
      while (part.size() > 1 && part.back().w >= turn.w) part.pop_back();
      part.push_back(turn);
      AddBorderPiece(part, 0, part.size() - 1);
      part = {turn};
      if (known.w > turn.w) part.push_back(known);
    }
    if (std::fabs(step) > least) sense = step > 0 ? 1 : -1;
    part.push_back(places[i]);
  }
  AddBorderPiece(part, 0, part.size() - 1);
}

void VekLayDownPath::AddBorderPiece(const std::vector<Place>& places, size_t first, size_t last) {
  const Place &a = places[first], &b = places[last];
  VekLaidStretch stretch{.iu = a.iu, .iv = a.iv, .isPlace = true};
  std::vector<VekKnownValue> known;
  for (size_t i = first; i <= last; ++i) {
    known.push_back({places[i].w, places[i].distance});
    stretch.isPlace = stretch.isPlace && places[i].point.DistanceTo(a.point) <= resolution_;
  }
  constexpr double kShort = 4;  // resolutions: beside a pole any way is as good as a straight one
  const bool isShort = a.iu == b.iu && a.iv == b.iv && a.point.DistanceTo(b.point) <= kShort * resolution_;
  const int running = a.GetRunningOnLineTo(b);
  const double least = kAbut * resolution_;
  const bool isBack = a.point.DistanceTo(b.point) <= least;
  if (!stretch.isPlace && isBack) {
    size_t turn = first;
    for (size_t i = first; i <= last; ++i)
      if (places[i].point.DistanceTo(a.point) > places[turn].point.DistanceTo(a.point)) turn = i;
    if (places[turn].point.DistanceTo(a.point) > kShort * resolution_) {
      AddBorderPiece(places, first, turn), AddBorderPiece(places, turn, last);
      return;
    }
  }
  if (!stretch.isPlace && !isShort && running < 0) return AddLines(places, first, last);
  if (stretch.isPlace || isBack) {  // far from that place, not from the nearest one, which may stray a little between
    stretch.isPlace = true;
    for (VekKnownValue& value : known) value.value = a.point.DistanceTo(EvalCurve(value.at));
    const auto measure = [&](double at) { return a.point.DistanceTo(EvalCurve(at)); };
    stretch.distance = VekFindGreatest(measure, known, least).value;
  } else {
    stretch.distance = VekFindGreatest([&](double at) { return Locate(at, &a).distance; }, known, least).value;
  }
  if (!stretch.isPlace && running >= 0)
    for (size_t i = first; i < last && stretch.distance <= GetReach(a); ++i)
      stretch.distance = MeasureBorder(places, i, running, stretch.distance);
  if (stretch.distance > GetReach(a)) return;
  int i = 0;
  for (const Place* end : {&a, &b}) {
    std::copy_n(end->uv, 2, stretch.uv[i]);
    stretch.ends[i] = end->point, stretch.w[i] = end->w;
    ++i;
  }
  if (a.iu != b.iu || a.iv != b.iv) std::copy_n(a.uv, 2, stretch.uv[1]);  // a place on both cells
  stretches_.push_back(std::move(stretch));
}

// Where no border leads from place to place: as few straight lines as keep to the curve.
void VekLayDownPath::AddLines(const std::vector<Place>& places, size_t first, size_t last) {
  const Place &a = places[first], &b = places[last];
  if (a.iu == b.iu && a.iv == b.iv)
    if (VekLaidStretch line = MakeLine(a, b); IsCloseLine(line, a, b)) return stretches_.push_back(std::move(line));
  if (last - first < 2) return;
  const size_t middle = (first + last) / 2;
  AddBorderPiece(places, first, middle), AddBorderPiece(places, middle, last);
}

// The distance so far, or more where the border between two neighbours is farther from the curve than that: the nearest
// place may have run fast there, or leapt.
double VekLayDownPath::MeasureBorder(const std::vector<Place>& places, size_t first, int running, double known) const {
  const Place &a = places[first], &b = places[first + 1];
  VekSurLimits unused;
  const VekSurface* const surface = surfaces_->GetSurface(a.iu, a.iv, unused);
  const auto eval = [&](double share) {
    double uv[2] = {a.uv[0], a.uv[1]};
    uv[running] = std::lerp(a.uv[running], b.uv[running], share);
    return surface->EvalPoint(surface->CreateParam(uv[0], uv[1]));
  };
  const double low = places[first > 0 ? first - 1 : 0].w, high = places[std::min(first + 2, places.size() - 1)].w;
  const double least = kAbut * resolution_;
  const auto measure = [&](double share) {
    const VekMathPoint point = eval(share);
    const double simple = point.DistanceTo(EvalCurve(std::lerp(a.w, b.w, share)));  // as if both ran alike
    if (simple <= known + least) return simple;
    const double w = VekFindPeak([&](double at) { return -point.DistanceTo(EvalCurve(at)); }, low, high, 30);
    return std::min(simple, point.DistanceTo(EvalCurve(w)));
  };
  std::vector<VekKnownValue> values = {{0, a.distance}};
  for (const double share : {0.25, 0.5, 0.75}) values.push_back({share, measure(share)});
  values.push_back({1, b.distance});
  return std::max(known, VekFindGreatest(measure, values, least, known).value);
}

// In a valley, feet on both sides end at places of their own. A straight line of the parameters joins them where they
// lie on one surface, a piece of the border between two surfaces.
void VekLayDownPath::Bridge(bool mayBend) {
  if (direction_) return;  // there a curve leaps indeed
  MeasureLengths();
  const size_t count = stretches_.size();
  using End = std::tuple<int, int, double, double, double>;
  const auto getEnd = [](const VekLaidStretch& one, int end) {
    return End(one.iu, one.iv, one.w[end], one.uv[end][0], one.uv[end][1]);
  };
  std::set<std::pair<End, End>> bridged;  // many branches may begin or end at one place
  for (size_t i = 0; i < count; ++i) {
    std::optional<Place> end;  // of this stretch: it has many neighbours
    for (const size_t j : FindNeighbours(i)) {
      const double gap = stretches_[i].ends[1].DistanceTo(stretches_[j].ends[0]);
      if (i == j || gap <= kMeet * resolution_ || gap > 2 * reach_.onSurfaces ||
          !IsNextInOrder(stretches_[i], stretches_[j]) ||
          !bridged.emplace(getEnd(stretches_[i], 1), getEnd(stretches_[j], 0)).second)
        continue;
      const VekLaidStretch a = stretches_[i], b = stretches_[j];  // the list grows
      bool isBridged = false;
      for (const bool isAlongBorder : {false, true}) {
        if (isBridged || (!isAlongBorder && (a.iu != b.iu || a.iv != b.iv))) continue;
        if (isAlongBorder && !end) end = LocateEnd(a);
        const std::optional<VekLaidStretch> bridge = MakeBridge(a, b, isAlongBorder ? &*end : nullptr);
        isBridged = bridge && bridge->distance <= reach_.onSurfaces;
        if (isBridged) stretches_.push_back(*bridge);
        if (mayBend && bridge && !isAlongBorder) BridgeAside(*bridge);
      }
      // The straight way over the cells does not turn back, as the one to the nearest place of the border may.
      if (!isBridged && mayBend && (a.iu != b.iu || a.iv != b.iv)) BridgeOverCells(a, b);
      if (!isBridged) BridgeOverBorder(a, b);
    }
  }
}

std::vector<VekLaidStretch> VekLayDownPath::FindParts(const VekLaidStretch* before, bool goesOn, bool isFollowed) {
  if (!direction_ && isFollowed) nearestEnd_ = Locate(limits_.GetHighParam(), nullptr).point;
  std::vector<VekLaidStretch> way = FindCurves(HUGE_VAL, true, before ? &before->ends[1] : nullptr);
  nearestEnd_.reset();
  if (before && goesOn && !way.empty() && !direction_) LeadFrom(*before, way);
  return way;
}

void VekLayDownPath::LeadFrom(const VekLaidStretch& before, std::vector<VekLaidStretch>& way) {
  const double gap = before.ends[1].DistanceTo(way.front().ends[0]);
  if (gap <= kMeet * resolution_ || gap > 2 * reach_.onSurfaces || GetMissing(limits_.GetLowParam(), way.front().w[0]))
    return;
  VekLaidStretch from = before;
  from.w[0] = from.w[1] = limits_.GetLowParam();
  const size_t known = stretches_.size();
  for (const bool isAlongBorder : {false, true}) {
    if (!isAlongBorder && (from.iu != way.front().iu || from.iv != way.front().iv)) continue;
    const Place end = isAlongBorder ? LocateEnd(from) : Place();
    const std::optional<VekLaidStretch> bridge = MakeBridge(from, way.front(), isAlongBorder ? &end : nullptr);
    if (bridge && bridge->distance <= reach_.onSurfaces) {
      way.insert(way.begin(), *bridge);
      return;
    }
  }
  BridgeOverBorder(from, way.front());
  way.insert(way.begin(), stretches_.begin() + static_cast<std::ptrdiff_t>(known), stretches_.end());
}

// Down one side of a valley to the border or seam at its bottom, and up the other side.
void VekLayDownPath::BridgeOverBorder(const VekLaidStretch& a, const VekLaidStretch& b) {
  const double gap = a.ends[1].DistanceTo(b.ends[0]);
  const VekMathPoint middle = a.ends[1] + 0.5 * (b.ends[0] - a.ends[1]);
  struct Foot {
    double uv[2];
    VekMathPoint point;
  };
  const auto getFeet = [&](const VekLaidStretch& stretch, const double* from) {  // on the borders near by
    std::vector<Foot> feet;
    VekSurLimits part;
    const VekSurface* const surface = surfaces_->GetSurface(stretch.iu, stretch.iv, part);
    double bounds[4];
    part.GetExtremities(bounds[0], bounds[1], bounds[2], bounds[3]);
    VekMathVector along[2];
    surface->EvalFirstDeriv(surface->CreateParam(from[0], from[1]), along[0], along[1]);
    for (int side = 0; side < 4; ++side) {
      const int k = side % 2, running = 1 - k;
      const double speed = along[running].Norm(), reach = speed > 0 ? 4 * (gap + resolution_) / speed : 0;
      const auto eval = [&](double x) {
        return surface->EvalPoint(surface->CreateParam(k ? x : bounds[side], k ? bounds[side] : x));
      };
      const double x = VekFindPeak([&](double at) { return -eval(at).DistanceTo(middle); },
                                   std::max(bounds[running], from[running] - reach),
                                   std::min(bounds[2 + running], from[running] + reach));
      if (const VekMathPoint point = eval(x); point.DistanceTo(middle) <= 2 * reach_.onSurfaces)
        feet.push_back({{k ? x : bounds[side], k ? bounds[side] : x}, point});
    }
    return feet;
  };
  const std::vector<Foot> after = getFeet(b, b.uv[0]);
  for (const Foot& foot : getFeet(a, a.uv[1]))
    for (const Foot& other : after) {
      if (foot.point.DistanceTo(other.point) > kAbut * resolution_) continue;
      VekLaidStretch down{.iu = a.iu, .iv = a.iv}, up{.iu = b.iu, .iv = b.iv};
      std::copy_n(a.uv[1], 2, down.uv[0]), std::copy_n(foot.uv, 2, down.uv[1]);
      std::copy_n(other.uv, 2, up.uv[0]), std::copy_n(b.uv[0], 2, up.uv[1]);
      down.ends[0] = a.ends[1], down.ends[1] = foot.point, up.ends[0] = other.point, up.ends[1] = b.ends[0];
      for (VekLaidStretch* piece : {&down, &up}) {
        piece->w[0] = piece->w[1] = a.w[1];
        MeasureLine(*piece, a.w[1], a.w[1]);
      }
      if (std::max(down.distance, up.distance) > reach_.onSurfaces) continue;
      down.isBridge = up.isBridge = true;
      stretches_.push_back(down), stretches_.push_back(up);
      return;
    }
  if (a.iu != b.iu || a.iv != b.iv) BridgeOverCells(a, b);
}

// Where the nearest place leaps over cells: a straight line of the parameters of the grid, one piece for each cell.
void VekLayDownPath::BridgeOverCells(const VekLaidStretch& a, const VekLaidStretch& b) {
  double from[2], to[2];
  surfaces_->ConvertLocalToGlobal(a.iu, a.iv, a.uv[1][0], a.uv[1][1], from[0], from[1]);
  surfaces_->ConvertLocalToGlobal(b.iu, b.iv, b.uv[0][0], b.uv[0][1], to[0], to[1]);
  std::vector<double> cuts = {0, 1};
  const auto cut = [&](int k, int cell) {
    double limits[4];
    surfaces_->GetInternalGlobalLimits(k ? 0 : cell, k ? cell : 0, limits[0], limits[1], limits[2], limits[3]);
    const double share = (limits[k] - from[k]) / (to[k] - from[k]);
    if (share > 0 && share < 1) cuts.push_back(share);
  };
  for (int i = std::min(a.iu, b.iu) + 1; i <= std::max(a.iu, b.iu); ++i) cut(0, i);
  for (int i = std::min(a.iv, b.iv) + 1; i <= std::max(a.iv, b.iv); ++i) cut(1, i);
  std::sort(cuts.begin(), cuts.end());
  std::vector<VekLaidStretch> pieces;
  for (size_t i = 1; i < cuts.size(); ++i) {
    VekLaidStretch piece{.w = {a.w[1], a.w[1]}, .isBridge = true};
    const double middle = 0.5 * (cuts[i - 1] + cuts[i]);
    double at[2], local[2];
    for (const int k : {0, 1}) at[k] = std::lerp(from[k], to[k], middle);
    surfaces_->ConvertGlobalToLocal(at[0], at[1], local[0], local[1], piece.iu, piece.iv);
    VekSurLimits part;
    const VekSurface* const surface = surfaces_->GetSurface(piece.iu, piece.iv, part);
    double bounds[4];
    part.GetExtremities(bounds[0], bounds[1], bounds[2], bounds[3]);
    for (const size_t end : {0, 1}) {
      for (const int k : {0, 1})
        piece.uv[end][k] =
            std::clamp(local[k] + (cuts[i - 1 + end] - middle) * (to[k] - from[k]), bounds[k], bounds[2 + k]);
      piece.ends[end] = surface->EvalPoint(surface->CreateParam(piece.uv[end][0], piece.uv[end][1]));
    }
    if (piece.ends[0].DistanceTo(piece.ends[1]) <= kAbut * resolution_) continue;
    MeasureLine(piece, std::lerp(a.w[1], b.w[0], cuts[i - 1]), std::lerp(a.w[1], b.w[0], cuts[i]));
    if (piece.distance > reach_.onSurfaces) return;
    pieces.push_back(piece);
  }
  stretches_.insert(stretches_.end(), pieces.begin(), pieces.end());
}

// Where a straight bridge leads through a pit, two lines that meet beside it may stay nearer to the curve.
void VekLayDownPath::BridgeAside(const VekLaidStretch& straight) {
  constexpr int kPlaces = 8, kSamples = 8;  // on either side; on each line
  VekSurLimits part;
  const VekSurface* const surface = surfaces_->GetSurface(straight.iu, straight.iv, part);
  double limits[4], middle[2], along[2];
  part.GetExtremities(limits[0], limits[1], limits[2], limits[3]);
  for (const int k : {0, 1}) {
    middle[k] = 0.5 * (straight.uv[0][k] + straight.uv[1][k]);
    along[k] = straight.uv[1][k] - straight.uv[0][k];
  }
  VekMathVector tangents[2];
  surface->EvalFirstDeriv(surface->CreateParam(middle[0], middle[1]), tangents[0], tangents[1]);
  const double speeds[2] = {tangents[0].Norm(), tangents[1].Norm()};
  if (!(speeds[0] > 0 && speeds[1] > 0)) return;
  const double across[2] = {-along[1] * speeds[1] / speeds[0], along[0] * speeds[0] / speeds[1]};
  const VekMathPoint from = EvalCurve(straight.w[1]);
  double least = straight.distance / kHardlyFarther - resolution_, best = 0;
  for (int i = -kPlaces; i <= kPlaces; ++i) {
    const double share = i / double{kPlaces};
    const double aside[2] = {middle[0] + share * across[0], middle[1] + share * across[1]};
    const auto isWithin = [&](int k) { return aside[k] >= limits[k] && aside[k] <= limits[2 + k]; };
    if (i == 0 || !isWithin(0) || !isWithin(1)) continue;
    double most = 0;
    for (int j = 1; j < 2 * kSamples && most < least; ++j) {
      const double* const end = straight.uv[j > kSamples];
      const double at = std::abs(j - kSamples) / double{kSamples};
      const VekSurParam place = surface->CreateParam(std::lerp(aside[0], end[0], at), std::lerp(aside[1], end[1], at));
      most = std::max(most, surface->EvalPoint(place).DistanceTo(from));
    }
    if (most < least) least = most, best = share;
  }
  if (best == 0) return;
  VekLaidStretch lines[2] = {straight, straight};
  for (const int k : {0, 1}) lines[0].uv[1][k] = lines[1].uv[0][k] = middle[k] + best * across[k];
  lines[0].ends[1] = lines[1].ends[0] = surface->EvalPoint(surface->CreateParam(lines[0].uv[1][0], lines[0].uv[1][1]));
  for (VekLaidStretch& line : lines) {
    line.distance = 0;
    MeasureLine(line, straight.w[1], straight.w[1]);
    if (line.distance > reach_.onSurfaces) return;
  }
  stretches_.insert(stretches_.end(), lines, lines + 2);
}

VekLayDownPath::Place VekLayDownPath::LocateEnd(const VekLaidStretch& stretch) {
  Place end;
  end.iu = stretch.iu, end.iv = stretch.iv;
  std::copy_n(stretch.uv[1], 2, end.uv);
  return nearest_.Find(stretch.ends[1], &end);
}

// `along`: the end of the first stretch, to go along a border between two surfaces, or along a seam. Null: straight.
std::optional<VekLaidStretch> VekLayDownPath::MakeBridge(const VekLaidStretch& a, const VekLaidStretch& b,
                                                         const Place* along) {
  VekLaidStretch bridge{.iu = a.iu, .iv = a.iv};
  std::copy_n(a.uv[1], 2, bridge.uv[0]), std::copy_n(b.uv[0], 2, bridge.uv[1]);
  if (along) {
    if (along->IsInside()) return std::nullopt;
    const Place to = nearest_.Find(b.ends[0], along);
    if (along->GetRunningOnLineTo(to) < 0) return std::nullopt;
    bridge.iu = along->iu, bridge.iv = along->iv;
    std::copy_n(along->uv, 2, bridge.uv[0]), std::copy_n(to.uv, 2, bridge.uv[1]);
  }
  bridge.w[0] = std::min(b.w[0], a.w[1]), bridge.w[1] = a.w[1];
  bridge.ends[0] = a.ends[1], bridge.ends[1] = b.ends[0];
  bridge.isBridge = true;
  MeasureLine(bridge, a.w[1], b.w[0]);
  return bridge;
}

// The largest distance of a straight line of the parameters from the curve, which may run against it.
void VekLayDownPath::MeasureLine(VekLaidStretch& stretch, double from, double to) const {
  VekSurLimits unused;
  const VekSurface* const surface = surfaces_->GetSurface(stretch.iu, stretch.iv, unused);
  const auto measure = [&](double share) {
    const VekMathPoint point = surface->EvalPoint(surface->CreateParam(
        std::lerp(stretch.uv[0][0], stretch.uv[1][0], share), std::lerp(stretch.uv[0][1], stretch.uv[1][1], share)));
    return point.DistanceTo(EvalCurve(std::lerp(from, to, share)));
  };
  constexpr int kSamples = 16;
  std::vector<double> shares;
  // Between values that differ by rounding there are no others.
  if (std::fabs(to - from) > VekToleranceOf(factory_).Epsg())
    for (const double w : VekSpreadOverArcs(curve_, from, to, kSamples)) shares.push_back((w - from) / (to - from));
  else
    for (int k = 0; k <= kSamples; ++k) shares.push_back(k / double{kSamples});
  size_t best = 0;
  for (size_t k = 0; k < shares.size(); ++k) {
    const double distance = measure(shares[k]);
    if (distance > stretch.distance) stretch.distance = distance, best = k;
  }
  const double peak =
      VekFindPeak(measure, shares[best == 0 ? 0 : best - 1], shares[std::min(best + 1, shares.size() - 1)], 20);
  stretch.distance = std::max(stretch.distance, measure(peak));
}

// --- The way

// How far beside its place on the curve a stretch may begin or end.
double VekLayDownPath::GetSlack(const VekLaidStretch& stretch) {
  return std::max(stretch.distance, stretch.projection ? 0 : stretch.ends[0].DistanceTo(stretch.ends[1]));
}

// Beside sharp valleys the curve is laid down on both sides: there stretches overlap.
bool VekLayDownPath::IsNextInOrder(const VekLaidStretch& a, const VekLaidStretch& b) const {
  if (b.w[0] < a.w[0] || b.w[1] < a.w[1]) return false;
  // Of two for the same part of the curve one is enough, but a bridge may lead back over all of a stretch.
  if (b.w[0] == a.w[0] && b.w[1] == a.w[1] && a.w[1] - a.w[0] > VekToleranceOf(factory_).Epsg() &&
      (a.isBridge || !b.isBridge))
    return false;
  if (b.w[0] >= a.w[1]) return GetLength(a.w[1], b.w[0]) <= kAbut * resolution_;
  // A curve that crosses a valley at a small angle has feet on both sides for as long as the piece between these is.
  return GetLength(b.w[0], a.w[1]) <= kOverlap * std::max(GetSlack(a), GetSlack(b)) + resolution_;
}

bool VekLayDownPath::GoesOn(const VekLaidStretch& a, const VekLaidStretch& b) const {
  return a.ends[1].DistanceTo(b.ends[0]) <= kMeet * resolution_ && IsNextInOrder(a, b);
}

long VekLayDownPath::GetMissing(double from, double to) const {
  return from < to ? CountMissing(GetLength(from, to)) : 0;
}

long VekLayDownPath::CountMissing(double length) const {
  return length <= kAbut * resolution_ ? 0 : std::lround(std::ceil(length / resolution_));
}

// There may be thousands of stretches, and only those that lie near each other on the curve can follow each other.
void VekLayDownPath::MeasureLengths() {
  std::vector<std::pair<double, double>> places = {{limits_.GetLowParam(), 0}};  // with the length up to there
  for (const VekLaidStretch& stretch : stretches_)
    for (const double w : stretch.w) places.emplace_back(w, 0);
  std::sort(places.begin(), places.end());
  for (size_t i = 1; i < places.size(); ++i)
    places[i].second = places[i - 1].second + GetLength(places[i - 1].first, places[i].first);
  const auto find = [&](double w) { return std::lower_bound(places.begin(), places.end(), std::pair(w, 0.))->second; };
  lengths_.clear();
  double slack = 0;
  starts_.Clear();
  for (const VekLaidStretch& stretch : stretches_) {
    lengths_.push_back({find(stretch.w[0]), find(stretch.w[1])});
    starts_.Add(lengths_.back()[0], lengths_.size() - 1);
    slack = std::max(slack, GetSlack(stretch));
  }
  reachOnCurve_ = kWinding * (kOverlap * slack + resolution_);
}

// In their order, those that may begin where a stretch ends: none begins before that one does.
std::vector<size_t> VekLayDownPath::FindNeighbours(size_t stretch) const {
  const double end = lengths_[stretch][1], low = std::max(lengths_[stretch][0], end - reachOnCurve_);
  const double reach = 0.5 * (end - low) + kWinding * resolution_;
  std::vector<size_t> found;
  starts_.VisitNear(0.5 * (low + end), reach, [&](size_t i) { found.push_back(i); });
  std::sort(found.begin(), found.end());
  return found;
}

// Once for all searches: what goes on from what depends on no distance.
void VekLayDownPath::FindFormer() {
  former_.assign(stretches_.size(), {});
  VekPlacesInSpace ends;
  for (size_t i = 0; i < stretches_.size(); ++i) {
    ends.VisitNear(stretches_[i].ends[0], kMeet * resolution_, [&](size_t j) {
      if (std::fabs(lengths_[j][1] - lengths_[i][0]) <= reachOnCurve_ && GoesOn(stretches_[j], stretches_[i]))
        former_[i].push_back(j);
    });
    std::sort(former_[i].begin(), former_[i].end());
    ends.Add(stretches_[i].ends[1]);
  }
}

std::vector<VekLaidStretch> VekLayDownPath::FindCurves(double distance, bool mayLeap, const VekMathPoint* start) {
  // After each try one stretch more is known to be too far, or gives way to its halves. Only branches that have no
  // image however short they are take more tries than there are stretches.
  constexpr size_t kMoreTries = 100;
  size_t most = stretches_.size() + kMoreTries;
  const double within = std::min(distance, reach_.onSurfaces + resolution_);
  for (size_t i = 0; i < most; ++i) {
    std::vector<VekLaidStretch> way = FindNearWay(within, mayLeap, start);
    // Where an image can't be made, or is farther than its branch seemed to be, there may be another way.
    const auto bad = std::find_if(way.begin(), way.end(),
                                  [&](VekLaidStretch& one) { return !MakeImage(one) || one.distance > within; });
    if (way.empty() && i > 0) {
      const bool isOnlyUnder = std::exchange(isOnlyUnder_, false);
      if (isOnlyUnder) stretches_.clear(), CollectBest();
      if (isOnlyUnder || TakeBranches(HUGE_VAL)) {
        most = i + stretches_.size() + kMoreTries;
        continue;
      }
    }
    if (bad == way.end()) {
      JoinOverPlaces(way);
      return way;
    }
    if (bad->isAstray || (!bad->image && bad->projection)) Halve(*bad);
  }
  return {};
}

// Returns false when the projection makes no image of the stretch. What is measured here is kept for the next search.
bool VekLayDownPath::MakeImage(VekLaidStretch& stretch) {
  if (!stretch.projection || stretch.image) return true;
  const auto isSame = [&](const VekLaidStretch& one) {
    return one.projection == stretch.projection && one.rank == stretch.rank;
  };
  if (const auto known = std::ranges::find_if(stretches_, isSame); known != stretches_.end() && known->image) {
    stretch.image = known->image, stretch.distance = known->distance, stretch.isAstray = known->isAstray;
    return true;
  }
  stretch.projection->BeginningCurve();
  for (int i = 0; i <= stretch.rank; ++i) stretch.projection->NextCurve();
  VekCrvLimits onImage;
  stretch.projection->GetLimitsOnProjection(onImage);
  if (onImage.IsEmpty()) return false;
  stretch.image = std::make_shared<VekLaidImage>(factory_, stretch.projection->GetPCurve());
  if (!direction_) {
    const VekKnownValue farthest =
        stretch.image->MeasureFrom(curve_, stretch.w[0], stretch.w[1], {stretch.w[0], stretch.distance});
    stretch.isAstray = farthest.value > stretch.distance + resolution_ &&
                       farthest.value > Locate(farthest.at, nullptr).distance + resolution_;
    stretch.distance = farthest.value;
  }
  for (VekLaidStretch& one : stretches_)
    if (isSame(one)) one.image = stretch.image, one.distance = stretch.distance, one.isAstray = stretch.isAstray;
  return true;
}

// Places in a row may lead farther than the resolution, though none does so alone. A line takes their place then.
void VekLayDownPath::JoinOverPlaces(std::vector<VekLaidStretch>& way) const {
  const auto isPlace = [](const VekLaidStretch& one) { return one.isPlace; };
  for (auto next = way.begin(); next != way.end();) {
    const auto first = std::find_if(next, way.end(), isPlace);
    next = std::find_if_not(first, way.end(), isPlace);
    if (first == way.begin() || next == way.end()) continue;
    const VekLaidStretch &before = *(first - 1), &after = *next;
    if (before.iu != after.iu || before.iv != after.iv ||
        before.ends[1].DistanceTo(after.ends[0]) <= kMeet * resolution_)
      continue;
    VekLaidStretch line{.iu = before.iu, .iv = before.iv, .w = {before.w[1], after.w[0]}};
    std::copy_n(before.uv[1], 2, line.uv[0]), std::copy_n(after.uv[0], 2, line.uv[1]);
    line.ends[0] = before.ends[1], line.ends[1] = after.ends[0];
    MeasureLine(line, line.w[0], line.w[1]);
    for (auto place = first; place != next; ++place) line.distance = std::max(line.distance, place->distance);
    *first = line;
    next = way.erase(first + 1, next);
  }
}

// Beside a pole or a fold one image can't follow a branch that turns sharply and leads away again; two may.
void VekLayDownPath::Halve(const VekLaidStretch& whole) {
  const VekLaidStretch given = whole;
  std::erase_if(stretches_, [&](const VekLaidStretch& one) {
    return one.projection && !one.image && one.iu == given.iu && one.iv == given.iv && one.w[0] == given.w[0] &&
           one.w[1] == given.w[1];
  });
  const double middle = 0.5 * (given.w[0] + given.w[1]);
  if (GetLength(given.w[0], given.w[1]) > resolution_) {
    for (const int half : {0, 1})
      ProjectOnCell(given.iu, given.iv,
                    VekCrvLimits(half ? middle : given.w[0], half ? given.w[1] : middle, limits_.GetReference()),
                    false);
  } else {  // any way is as good as a straight one
    VekLaidStretch line = given;
    line.projection = nullptr, line.image = nullptr, line.isAstray = false;
    line.isPlace = line.ends[0].DistanceTo(line.ends[1]) <= kMeet * resolution_;
    MeasureLine(line, line.w[0], line.w[1]);
    stretches_.push_back(std::move(line));
  }
  Sort();
}

// Returns the best way within a distance that is hardly farther than the nearest one.
std::vector<VekLaidStretch> VekLayDownPath::FindNearWay(double distance, bool mayLeap, const VekMathPoint* start) {
  MeasureLengths();
  if (!mayLeap) FindFormer();
  std::vector<VekLaidStretch> way = Search(distance, mayLeap, start);
  if (way.empty()) return way;
  const double most = kHardlyFarther * FindLeastDistance(mayLeap, start) + resolution_;
  const auto isFar = [&](const VekLaidStretch& stretch) { return stretch.distance > most; };
  return std::any_of(way.begin(), way.end(), isFar) ? Search(most, mayLeap, start) : way;
}

// The shortest distance with which the stretches cover as much of the curve as they can, with the fewest leaps. A
// longer one may give a way of fewer curves.
double VekLayDownPath::FindLeastDistance(bool mayLeap, const VekMathPoint* start) const {
  std::vector<double> distances;
  for (const VekLaidStretch& stretch : stretches_) distances.push_back(stretch.distance);
  if (distances.empty()) return 0;
  std::sort(distances.begin(), distances.end());
  const auto search = [&](double distance) {
    Loss loss(std::numeric_limits<long>::max(), 0);
    Search(distance, mayLeap, start, &loss);
    return loss;
  };
  const Loss least = search(distances.back());
  return *std::partition_point(distances.begin(), distances.end() - 1, [&](double d) { return least < search(d); });
}

double VekLayDownPath::GetGap(const VekLaidStretch& stretch, int end) const {
  return stretch.ends[end].DistanceTo(EvalCurve(stretch.w[end]));
}

// Returns how near the stretches are to the start of the curve (0), or to its end (1).
double VekLayDownPath::GetLeastGap(int end) const {
  double least = HUGE_VAL;
  for (const VekLaidStretch& stretch : stretches_)
    if ((end ? GetMissing(stretch.w[1], limits_.GetHighParam()) : GetMissing(limits_.GetLowParam(), stretch.w[0])) == 0)
      least = std::min(least, GetGap(stretch, end));
  return least;
}

std::vector<VekLaidStretch> VekLayDownPath::Search(double distance, bool mayLeap, const VekMathPoint* start,
                                                   Loss* loss) const {
  // As much of the curve as possible, with the fewest leaps, beginning and ending on the near side of the surfaces,
  // with the fewest curves, and among these ways the nearest. Stretches stand in the order in which they can follow.
  struct Way {
    long missing = -1;  // of the curve; negative: no way yet
    int leaps = 0, farEnds = 0, curves = 0;
    double gap = 0;  // sum of distances
    size_t before = 0;
  };
  constexpr size_t kStart = static_cast<size_t>(-1);
  std::vector<Way> ways(stretches_.size());
  const auto isBetter = [](const Way& a, const Way& b) {
    const auto rank = [](const Way& way) {
      return std::tuple(way.missing, way.leaps, way.farEnds, way.curves, way.gap);
    };
    return b.missing < 0 || rank(a) < rank(b);
  };
  const double gaps[2] = {GetLeastGap(0), GetLeastGap(1)};
  const auto isFarEnd = [&](const VekLaidStretch& s, int end) { return GetGap(s, end) > gaps[end] + resolution_; };
  Way best;
  for (size_t i = 0; i < stretches_.size(); ++i) {
    const VekLaidStretch& stretch = stretches_[i];
    if (stretch.distance > distance) continue;
    const int own = stretch.isPlace ? 0 : 1;
    const double gap = stretch.distance * (stretch.w[1] - stretch.w[0]);
    const long before = GetMissing(limits_.GetLowParam(), stretch.w[0]);
    const int leaps = start && stretch.ends[0].DistanceTo(*start) > resolution_;
    if (before == 0 || mayLeap) ways[i] = {before, leaps, before == 0 && isFarEnd(stretch, 0), own, gap, kStart};
    for (size_t k = 0; k < (mayLeap ? i : former_[i].size()); ++k) {
      const size_t j = mayLeap ? k : former_[i][k];
      if (ways[j].missing < 0) continue;
      Way way = {ways[j].missing, ways[j].leaps, ways[j].farEnds, ways[j].curves + own, ways[j].gap + gap, j};
      if (!isBetter(way, ways[i])) continue;
      if (mayLeap && !GoesOn(stretches_[j], stretch)) {
        const double apart = lengths_[i][0] - lengths_[j][1];
        if (CountMissing(-apart) > 0) continue;
        way.missing += CountMissing(apart), ++way.leaps;
        if (!isBetter(way, ways[i])) continue;
      }
      ways[i] = way;
    }
    if (ways[i].missing < 0) continue;
    Way whole = ways[i];
    const long after = GetMissing(stretch.w[1], limits_.GetHighParam());
    whole.missing += after, whole.before = i;
    if (after == 0 && nearestEnd_ && stretch.ends[1].DistanceTo(*nearestEnd_) > resolution_) ++whole.leaps;
    if (after == 0 && isFarEnd(stretch, 1)) ++whole.farEnds;
    if ((after == 0 || mayLeap) && isBetter(whole, best)) best = whole;
  }
  if (loss && best.missing >= 0) *loss = {best.missing, best.leaps};
  std::vector<VekLaidStretch> way;
  for (size_t i = best.missing < 0 ? kStart : best.before; i != kStart; i = ways[i].before)
    way.push_back(stretches_[i]);
  std::reverse(way.begin(), way.end());
  return way;
}

VekPCurve* VekLaidStretch::CreateCurve(VekGeoFactory* factory, VekSurface* surface) const {
  if (!projection)
    return factory->CreatePLine(surface->CreateParam(uv[0][0], uv[0][1]), surface->CreateParam(uv[1][0], uv[1][1]),
                                surface);
  return image ? image->HandOver() : nullptr;
}
