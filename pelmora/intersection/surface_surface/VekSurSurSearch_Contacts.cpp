// Where surfaces touch, a search by halves would not end: along a curve, over an area, or side by side.

#include <algorithm>
#include <cmath>
#include <map>

#include "VekCellGap.h"
#include "VekCommonNormal.h"
#include "VekFoldTest.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekPlacesInSpace.h"
#include "VekSteadyTangents.h"
#include "VekSurSurPair.h"
#include "VekSurSurSearch.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"

// With more pairs than these, a curve of contact has not been seen.
constexpr size_t kFarTooMany = 8000;

// Where a surface stands still on a border, its tangent vanishes there, but not its direction.
VekRange3 VekSurSurSearch::GetTangent(int side, const Cell& cell, int d) const {
  if (!steady_[side] || !*steady_[side] || !(*steady_[side])->StandsStill(d, cell.i, cell.j)) return cell.first[d];
  VekMathInterval jet[3 * VekJetSize(1)];
  (*steady_[side])
      ->EvalJet(d, cell.i, cell.j, VekMathInterval(cell.c[0] - cell.h[0], cell.c[0] + cell.h[0]),
                VekMathInterval(cell.c[1] - cell.h[1], cell.c[1] + cell.h[1]), 1, jet);
  VekRange3 tangent;
  for (int c = 0; c < 3; ++c) {
    const VekMathInterval& range = jet[3 + 3 * d + c];
    tangent.c[c] = {0.5 * (range.GetMin() + range.GetMax()), 0.5 * range.Length()};
  }
  return tangent;
}

bool VekSurSurSearch::MayHaveOneNormal(const Cell& a, const Cell& b) const {
  const VekRange3 normals[2] = {Cross(GetTangent(0, a, 0), GetTangent(0, a, 1)),
                                Cross(GetTangent(1, b, 0), GetTangent(1, b, 1))},
                  across = Cross(normals[0], normals[1]);
  double rounding = 1e-12;  // of the product of both lengths: normals of pipes and planes have exact coordinates
  for (const VekRange3& normal : normals)
    rounding *= std::max({std::fabs(normal.c[0].m), std::fabs(normal.c[1].m), std::fabs(normal.c[2].m)});
  return std::all_of(across.c, across.c + 3, [&](const VekRange& c) { return std::fabs(c.m) <= c.r + rounding; });
}

// Whether so many small pairs hold a curve of solutions, and not only a place that is hard to judge: a few of them show
// it. `places`: what these have found.
bool VekSurSurSearch::IsContinuum(Sheet& first, Sheet& second, const std::vector<Pair>& pairs,
                                  const Condition& condition, std::vector<Find>& places) const {
  constexpr size_t kFew = 16, kMany = 1000;
  constexpr size_t kFewest = 3;  // one or two contacts may lie alone
  std::vector<Pair> candidates;
  for (const Pair& pair : pairs)
    if (Compare(first[pair.a], second[pair.b]) == kStrangers) candidates.push_back(pair);
  if (candidates.empty()) return false;
  const bool isOnLine = condition.fixed >= 0;
  // Each part of a line comes with several parts of the surface beside it, and lies on one of them at most.
  std::vector<size_t> starts;
  const auto getPart = [&](const Pair& pair) { return condition.fixed < 2 ? pair.a : pair.b; };
  if (isOnLine)
    std::stable_sort(candidates.begin(), candidates.end(),
                     [&](const Pair& a, const Pair& b) { return getPart(a) < getPart(b); });
  for (size_t i = 0; i < candidates.size(); ++i)
    if (!isOnLine || i == 0 || getPart(candidates[i]) != getPart(candidates[i - 1])) starts.push_back(i);
  starts.push_back(candidates.size());
  const size_t parts = starts.size() - 1, samples = foldTest_ ? std::min(kMany, parts) : kFew;
  size_t hits = 0;
  for (size_t i = 0; i < samples; ++i) {
    VekMathInterruption::Check();
    const size_t part = i * parts / samples;
    bool isHit = false;
    for (size_t k = starts[part]; k < starts[part + 1] && !isHit; ++k) {
      const Cell &a = first[candidates[k].a], &b = second[candidates[k].b];
      double x[4];
      isHit = isOnLine ? LiesOnLine(a, b, condition, x)
                       : FindContact(a, b, condition, foldTest_ ? 100 * smallest_ : contactSize_, x, true,
                                     pairs.size() > kFarTooMany);
      if (isHit && (!isOnLine || foldTest_)) Add(places, x, !isOnLine);
    }
    hits += isHit;
  }
  return isOnLine ? 4 * hits >= 3 * samples : places.size() >= kFewest;
}

// Continues from parts that do not meet to the places where the surfaces are nearest.
void VekSurSurSearch::FindApproaches(Sheet& first, Sheet& second, std::vector<Pair> pairs) {
  for (const int side : {0, 1})
    if (!steady_[side]) steady_[side] = VekSteadyTangents::Create(*pair_.surface[side]);
  FindApproachesOnBorders(first, second, pairs);
  // When there are more parts than this, and halving does not reduce them, they hold curves of such places. One place
  // on the piece of a curve in each part is enough.
  constexpr size_t kFewPairs = 64;
  const double smallSize = 100 * smallest_;
  // Parts beside each other hold the same curve, but for those on both sides of a seam or crease: there marches end. So
  // each place is only compared with what began the curves of its neighbours, however far that is: a plane is one part,
  // and may lie over thousands of curves.
  VekPlacesInSpace places;
  struct Station {
    VekMathPoint place;
    size_t begin;  // of its curve: an approach
  };
  std::vector<Station> stations;
  const auto addStation = [&](const VekMathPoint& place, size_t begin) {
    places.Add(place), stations.push_back({place, begin});
  };
  size_t seen = 0;
  const auto addToCurve = [&](const double* x, double near, double beside) {
    for (; seen < approaches_.size(); ++seen) addStation(approaches_[seen].place, seen);
    const VekMathPoint place = pair_.EvalPoint(x);
    std::map<size_t, double> nearest;  // of each curve: how near it comes
    places.VisitNear(place, std::min(near, beside), [&](size_t i) {
      double& least = nearest.try_emplace(stations[i].begin, HUGE_VAL).first->second;
      least = std::min(least, stations[i].place.DistanceTo(place));
    });
    const auto known = std::ranges::find_if(nearest, [&](const auto& curve) {
      const double* const begin = approaches_[curve.first].x;
      const double way[4] = {x[0] - begin[0], x[1] - begin[1], x[2] - begin[2], x[3] - begin[3]};
      return pair_.ComputeLength(way) <= near && AreOnOneContact(begin, x) &&
             std::ranges::none_of(pair_.creases, [&](const VekCrease& crease) {
               return (x[crease.k] < crease.value) != (begin[crease.k] < crease.value);
             });
    });
    if (known == nearest.end())
      Add(approaches_, x, true);
    else if (known->second > 0.25 * beside)
      addStation(place, known->first);
  };
  std::vector<Pair> next;
  while (!pairs.empty()) {
    next.clear();
    for (const Pair& pair : pairs) {
      VekMathInterruption::Check();
      const Cell &a = first[pair.a], &b = second[pair.b];
      double x[4];
      const Verdict verdict = JudgeApproach(first, second, pair, x);
      if (verdict == kOne) Add(approaches_, x, true);
      if (verdict != kOpen || std::max({a.size[0], a.size[1], b.size[0], b.size[1]}) < smallest_) continue;
      if (std::max(a.need[0], a.need[1]) >= std::max(b.need[0], b.need[1])) {
        const int child = first.GetChildren(pair.a);
        next.push_back({child, pair.b}), next.push_back({child + 1, pair.b});
      } else {
        const int child = second.GetChildren(pair.b);
        next.push_back({pair.a, child}), next.push_back({pair.a, child + 1});
      }
    }
    pairs.swap(next);
    ForgetOthers(first, second, pairs);
    if (pairs.size() <= kFewPairs || pairs.size() < next.size()) continue;
    std::erase_if(pairs, [&](const Pair& pair) {
      VekMathInterruption::Check();
      const Cell &a = first[pair.a], &b = second[pair.b];
      if (AreApart(a, b, pair_.resolution) || !MayHaveOneNormal(a, b)) return true;
      double x[4] = {a.c[0], a.c[1], b.c[0], b.c[1]}, away[4];
      VekMoveToCommonNormal(pair_, x);
      if (pair_.ComputeGap(x) > pair_.resolution) {
        StartFromSmaller(a, b, x);
        VekMoveToCommonNormal(pair_, x);
      }
      for (int k = 0; k < 4; ++k) away[k] = x[k] - (k < 2 ? a.c[k] : b.c[k - 2]);
      const double size = std::max({a.size[0], a.size[1], b.size[0], b.size[1]});
      const bool isInReach = pair_.ComputeLength(away) <= 2 * size;
      if (isInReach && pair_.ComputeGap(x) <= pair_.resolution &&
          pair_.system->JudgeMeeting(x) == VekFunctionIntersectionSurSur::Touching)
        addToCurve(x, 2 * size, 4 * std::min(std::max(a.size[0], a.size[1]), std::max(b.size[0], b.size[1])));
      return IsSettled(first, second, pair, isInReach || size < smallSize);
    });
  }
}

// Whether halves of a pair have no further curves or regions where the surfaces are nearest within the resolution.
// `isAsked`: the search from the middle of the pair has ended there.
bool VekSurSurSearch::IsSettled(Sheet& first, Sheet& second, const Pair& pair, bool isAsked) const {
  const Cell &a = first[pair.a], &b = second[pair.b];
  if (a.continuity < 2 || b.continuity < 2) return true;  // nothing is known of how the gap bends
  VekCellGap gap;
  if (!gap.Set(a, first.GetBend(pair.a), b, second.GetBend(pair.b), pair_.resolution)) return false;
  constexpr double kRegion = 2;  // in resolutions: at one, rounding would decide
  if (gap.IsApart(pair_.resolution) || gap.KeepsWithin(kRegion * pair_.resolution)) return true;
  // Where the gap bends to one side there is one curve at most.
  double across[2];
  const VekRange most = gap.GetGreatestBend(across);
  return isAsked && std::fabs(most.m) > most.r;
}

// Along a line the surfaces may come nearer and nearer until one of them ends. Gives places of such lines on borders.
void VekSurSurSearch::FindApproachesOnBorders(Sheet& first, Sheet& second, const std::vector<Pair>& pairs) {
  const auto add = [&](const Cell& a, const Cell& b, const Condition& border) {
    constexpr double kNear = 4;  // along a border that both surfaces share a few places are enough
    const double reach = 2 * std::max({a.size[0], a.size[1], b.size[0], b.size[1]}),
                 near = std::max(reach, kNear * contactSize_);
    const VekMathPoint centre(a.P[0], a.P[1], a.P[2]);
    if (std::ranges::any_of(approaches_, [&](const Find& find) { return find.place.DistanceTo(centre) <= near; }))
      return;
    VekMathInterruption::Check();
    double x[4], tangents[4 * 3];
    int n = 0;
    if (!FindContact(a, b, border, reach, x) ||
        pair_.system->JudgeMeeting(x) != VekFunctionIntersectionSurSur::Touching)
      return;
    pair_.system->EvalTangents(x, n, tangents, 1);
    if (pair_.system->GetLastSingularPointClassification() == VekFunctionIntersectionSurSur::OneTangent)
      Add(approaches_, x, true);
  };
  for (const Pair& pair : pairs)
    for (int k = 0; k < 4; ++k) {
      const Cell &a = first[pair.a], &b = second[pair.b], &own = k < 2 ? a : b;
      for (const double border : {pair_.domain.GetMin(k), pair_.domain.GetMax(k)})
        if (std::fabs(border - own.c[k % 2]) <= own.h[k % 2] + margin_ / pair_.speed[k]) add(a, b, {k, border});
    }
}

// Whether the pair holds no place where the surfaces are nearest within the resolution, exactly one, or perhaps more.
VekSurSurSearch::Verdict VekSurSurSearch::JudgeApproach(Sheet& first, Sheet& second, const Pair& pair,
                                                        double* x) const {
  const Cell &a = first[pair.a], &b = second[pair.b];
  if (AreApart(a, b, pair_.resolution) || !MayHaveOneNormal(a, b)) return kNone;
  VekCellGap gap;
  if (!VekCellGap::MayTell(a, b) || !gap.Set(a, first.GetBend(pair.a), b, second.GetBend(pair.b), pair_.resolution))
    return kOpen;
  if (gap.IsApart(pair_.resolution)) return kNone;
  constexpr double kLevel = 1e-12;  // rounding of slopes: along a line of contact they vanish
  for (int p = 0; p < 2; ++p)
    if (std::fabs(gap.GetSlope(p).m) > gap.GetSlope(p).r + kLevel) return kNone;
  const VekRange J[2][2] = {{gap.GetBend(0, 0), gap.GetBend(0, 1)}, {gap.GetBend(1, 0), gap.GetBend(1, 1)}};
  const double determinant = J[0][0].m * J[1][1].m - J[0][1].m * J[1][0].m;
  const double* const half = gap.GetHalfWidths();
  // Along a line of contact the gap stays the same, but for rounding.
  constexpr double kRounding = 1e-9;
  double most = 0;
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k) most = std::max(most, std::fabs(J[i][k].m) * half[i] * half[k]);
  if (std::fabs(determinant) * std::pow(half[0] * half[1], 2) <= kRounding * most * most) return kOpen;
  const double inverse[2][2] = {{J[1][1].m / determinant, -J[0][1].m / determinant},
                                {-J[1][0].m / determinant, J[0][0].m / determinant}};
  double t[2] = {};
  for (int i = 0; i < 2; ++i) {
    double error = 0, spread = 0;
    for (int k = 0; k < 2; ++k) {
      const VekRange slope = gap.GetSlopeAtCentre(k);
      t[i] -= inverse[i][k] * slope.m, error += std::fabs(inverse[i][k]) * slope.r;
      spread += std::fabs(inverse[i][k]) * (J[k][0].r * half[0] + J[k][1].r * half[1]);
    }
    if (std::fabs(t[i]) > half[i] + error + spread + margin_) return kNone;
    if (spread > 0.5 * half[i]) return kOpen;
  }
  gap.Locate(0, t, x), gap.Locate(1, t, x + 2);
  VekMoveToCommonNormal(pair_, x);
  return pair_.system->JudgeMeeting(x) == VekFunctionIntersectionSurSur::Touching ? kOne : kNone;
}

VekSurSurSearch::Kinship VekSurSurSearch::Compare(const Cell& a, const Cell& b) const {
  if (!foldTest_) return kStrangers;
  switch (foldTest_->Compare({a.c, a.h, std::max(a.size[0], a.size[1])}, {b.c, b.h, std::max(b.size[0], b.size[1])})) {
    case VekFoldTest::kFlat:
    case VekFoldTest::kClose:
      return kSame;
    case VekFoldTest::kNear:
      return kNeighbours;
    default:
      return kStrangers;
  }
}

// Whether the surfaces keep touching between two contacts. Their parameters need not run alike.
bool VekSurSurSearch::AreOnOneContact(const double* x, const double* y) const {
  return pair_.KeepsTouching(x, y) || pair_.AreOneContact(x, y);
}

// Whether two parts are one surface that is cut along a side which they share, as neighbours of one roof are.
bool VekSurSurSearch::GoOnInEachOther(Sheet& first, Sheet& second, const Pair& pair) const {
  const Cell &a = first[pair.a], &b = second[pair.b];
  VekCellGap gap;
  if (!VekCellGap::MayTell(a, b) || !gap.Set(a, first.GetBend(pair.a), b, second.GetBend(pair.b), margin_))
    return false;
  constexpr double kThin = 0.05;  // the side may be slanted in the rectangle that holds it
  const double size = std::min(std::max(a.size[0], a.size[1]), std::max(b.size[0], b.size[1]));
  return gap.KeepsWithin(pair_.resolution) && std::min(gap.GetHalfWidths()[0], gap.GetHalfWidths()[1]) <= kThin * size;
}

// Takes the parts along curves of contact away, so that what lies elsewhere can still be found, single contacts, too.
// False when most parts are of another kind.
bool VekSurSurSearch::DropContacts(Sheet& first, Sheet& second, std::vector<Pair>& pairs, std::vector<Find>& finds) {
  const size_t before = pairs.size();
  const bool goesOn = before > kFarTooMany;
  std::erase_if(pairs, [&](const Pair& pair) {
    const Cell &a = first[pair.a], &b = second[pair.b];
    const double size = std::max({a.size[0], a.size[1], b.size[0], b.size[1]});
    constexpr double kReach = 8;  // the steps slide along the curve
    double x[4];
    if (!FindContact(a, b, {}, kReach * size, x, true, goesOn) || (foldTest_ && foldTest_->IsTrivial(x))) return false;
    constexpr double kNear = 10;
    double least = kNear * (foldTest_ ? 100 * smallest_ : contactSize_);
    const Find* nearest = nullptr;
    for (const Find& find : finds) {
      double away[4];
      for (int k = 0; k < 4; ++k) away[k] = find.x[k] - x[k];
      if (const double length = pair_.ComputeLength(away); find.isContact && length < least)
        least = length, nearest = &find;
    }
    // The surfaces may touch along many curves side by side.
    const bool isNear = nearest && (foldTest_ || least <= 2 * size || AreOnOneContact(nearest->x, x));
    if (!isNear) Add(finds, x, true);
    return true;
  });
  return 2 * pairs.size() < before;
}
