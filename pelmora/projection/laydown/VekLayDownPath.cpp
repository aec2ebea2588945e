#include "VekLayDownPath.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <tuple>
#include <utility>

#include "VekBoxTree.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekGetReach.h"
#include "VekHoldsBetween.h"
#include "VekLaidImage.h"
#include "VekMathBox.h"
#include "VekMeasureWay.h"
#include "VekMultiSurface.h"
#include "VekPLine.h"
#include "VekPlacesInSpace.h"
#include "VekPointOnSurface.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

namespace {

constexpr double kOverlap = 4;  // times the slack of two stretches, of the curve that may belong to both
constexpr double kWinding = 4;  // times the chords that order is judged by, which the curve may be longer than
// The branches beside the closest one that are looked at first. High above narrow waves there are dozens at each place,
// and the more waves there are, the more. Those that are nearer than the way along these follow, as they may make a
// nearer one.
constexpr size_t kBranches = 8;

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
  double low, high, least = HUGE_VAL, most = 0;
  limits_.GetExtremities(low, high);
  const auto isAsFar = [&](double share) {
    const double distance = nearest_.Find(EvalCurve(std::lerp(low, high, share)), nullptr).distance;
    least = std::min(least, distance), most = std::max(most, distance);
    return most <= least + resolution_ && most + resolution_ <= reach_.onSurfaces;
  };
  const bool keepsDistance = isAsFar(0) && isAsFar(1) && VekHoldsBetween(isAsFar);
  nearest_.Forget();
  if (!keepsDistance) return false;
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
  constexpr int kMostChanges = 10000, kChangesEach = 4;  // for each surface and arc
  changesLeft_ = kMostChanges + kChangesEach * (surfaces_->GetNumberOfSurfacesU() * surfaces_->GetNumberOfSurfacesV() +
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
  if (from == to) return 0;
  return VekMeasureWay(4, [&](double share) { return EvalCurve(std::lerp(from, to, share)); });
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
    const VekCrvLimits arc = curve_->GetArcLimits(i);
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
      const VekSurParam on = place->GetSurParam();
      on.GetParams(stretch.uv[i][0], stretch.uv[i][1]);
      stretch.ends[i] = place->GetMathPoint();
    }
    factory_->Remove(place);
    stretches_.push_back(std::move(stretch));
  }
  return isAll;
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
  const double within = VekGetReach(std::min(distance, reach_.onSurfaces + resolution_), VekToleranceOf(factory_));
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
    if (one.projection == stretch.projection && one.rank == stretch.rank)
      one.image = stretch.image, one.distance = stretch.distance, one.isAstray = stretch.isAstray;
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
