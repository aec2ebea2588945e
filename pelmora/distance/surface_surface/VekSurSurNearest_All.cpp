// All places that are as good as their neighbours, and stretches along which surfaces run side by side.

#include <algorithm>
#include <cmath>

#include "VekGroups.h"
#include "VekMathInterruption.h"
#include "VekMayHoldExtremum.h"
#include "VekPieceForm.h"
#include "VekSurSurNearest.h"
#include "VekSurface.h"
#include "VekWaysOn.h"
#include "pelmora/framework/VekGeoOpeInternError.h"
#include "pelmora/framework/VekRaiseIntern.h"

namespace {

// Returns whether a piece bends little for its size in space. That also holds for some pieces about a pole, though
// their parameters degenerate.
bool IsNearlyFlat(const VekSurfacePieces::Cell& cell) {
  double bend = 2 * cell.e.Norm() + cell.f.Norm() + 2 * cell.g.Norm() + cell.GetRest();
  for (const VekMathVector& term : cell.cubic) bend += 3 * term.Norm();
  return bend <= 0.4 * std::max(cell.a.Norm(), cell.b.Norm());
}

}  // namespace

std::vector<VekSurSurPlaces> VekSurSurNearest::FindAll(double maxDistance, std::vector<VekSurSurPlaces> known) {
  // Each patch may face each of the other surface. Beyond that, the distance hardly changes over a large area.
  // Each patch may have extremes of height over a plane, with many starts for each.
  constexpr long kMostOfPair = 20, kMostOverPlane = 3000;
  const long mostCells = 4 * kMaxVisits + (only_.SquareNorm() > 0 ? kMostOverPlane : kMostOfPair) *
                                              GetNumberOfPatches(0) * GetNumberOfPatches(1);
  if (!FindAll(sign_ > 0 ? maxDistance : 0, mostCells, nullptr, known))
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekDistanceSurSur: countless local extremes");
  return known;
}

std::vector<VekSurSurPlaces> VekSurSurNearest::FindOthers(const VekSurSurPlaces& known, double worstDistance,
                                                          double lastU, long mostCells) {
  std::vector<VekSurSurPlaces> found;
  const auto counts = [&](const Pair& pair, bool isFlat) {
    const VekSurfacePieces::Cell* const cells[2] = {&pieces_[0].GetCell(pair.pieces[0]),
                                                    &pieces_[1].GetCell(pair.pieces[1])};
    if (cells[0]->low[0] > lastU && (only_.SquareNorm() > 0 || cells[1]->low[0] > lastU)) return false;
    // Flat pieces have one minimum at most.
    bool isKnown = isFlat && sign_ > 0;
    for (int i = 0; i < 4; ++i)
      isKnown = isKnown && cells[i / 2]->low[i % 2] <= known.x[i] && known.x[i] <= cells[i / 2]->high[i % 2];
    return !isKnown;
  };
  if (!FindAll(sign_ * worstDistance, mostCells, counts, found)) found.clear();
  return found;
}

bool VekSurSurNearest::HasNoExtreme(const Pair& pair) {
  if (only_.SquareNorm() > 0) return false;
  for (int s = 0; s < 2; ++s) {
    const int piece = pair.pieces[s], other = pair.pieces[1 - s];
    if (piece >= 0) {
      if (!pieces_[1 - s].GetBlock(other).hasBox) continue;
      const VekSurfacePieces::Cell& cell = pieces_[s].GetCell(piece);
      bool isLow[2], isHigh[2];
      VekFindBorders(cell, low_ + 2 * s, high_ + 2 * s, goesOn_ + 2 * s, isLow, isHigh);
      const bool counts[] = {!isLow[0] && !isHigh[0], !isLow[1] && !isHigh[1]};
      if (!VekMayHoldExtremum(VekPieceForm(cell), GetForm(1 - s, other), counts,
                              sign_ > 0 ? VekBest::kLeast : VekBest::kGreatest, false))
        return true;
      continue;
    }
    const bool goesOn[2] = {pieces_[s].GoesOn(piece, 0), pieces_[s].GoesOn(piece, 1)};
    if (!goesOn[0] && !goesOn[1]) continue;
    VekMathPoint middle;
    VekMathVector sides[3];
    double radius = 0;
    if (other < 0) {
      const VekSurfacePieces::Block& block = pieces_[1 - s].GetBlock(other);
      if (!block.hasBox) continue;
      for (int k = 0; k < 3; ++k) {
        middle = middle + 0.5 * (block.low[k] + block.high[k]) * block.axes[k];
        sides[k] = 0.5 * (block.high[k] - block.low[k]) * block.axes[k];
      }
    } else {
      const VekSurfacePieces::Cell& cell = pieces_[1 - s].GetCell(other);
      middle = cell.c, sides[0] = cell.a, sides[1] = cell.b;
      radius = cell.e.Norm() + cell.f.Norm() + cell.g.Norm() + cell.GetRest();
      for (const VekMathVector& term : cell.cubic) radius += term.Norm();
    }
    if (pieces_[s].HasNoFeet(piece, middle, radius, goesOn[0] && goesOn[1] ? -1 : goesOn[0] ? 1 : 0, sides))
      return true;
  }
  return false;
}

bool VekSurSurNearest::MayFace(const Pair& pair) const {
  for (const int s : {0, 1}) {
    if (!turns_[s] || pair.pieces[s] < 0) continue;
    const auto& [origin, up, around] = *turns_[s];
    const auto getAside = [&](const VekMathVector& way) { return way - (way * up) * up; };
    const VekSurfacePieces::Cell& cell = pieces_[s].GetCell(pair.pieces[s]);
    const VekMathVector own = getAside(cell.c - origin);
    const double radius = own.Norm();
    if (!(radius > 0)) continue;
    // How far the profile is from the axis at least, and how far it leaves its half plane.
    const VekMathVector out = own / radius, across = up ^ out;
    const VekMathVector* const profile[] = {around == 0 ? &cell.b : &cell.a, around == 0 ? &cell.g : &cell.e,
                                            &cell.cubic[around == 0 ? 3 : 0]};
    double least = radius - cell.GetRest(), leaves = cell.GetRest();
    for (const VekMathVector* term : profile) least -= std::fabs(*term * out), leaves += std::fabs(*term * across);
    // A ball around the other piece.
    const VekPieceForm other = GetForm(1 - s, pair.pieces[1 - s]);
    const VekMathVector beyond = getAside(other.c - origin);
    double reach = other.rest;
    for (const VekMathVector& term : other.first) reach += getAside(term).Norm();
    for (const VekMathVector& term : other.second) reach += getAside(term).Norm();
    for (const VekMathVector& term : other.third) reach += getAside(term).Norm();
    const double distance = beyond.Norm();
    if (!(least > 0) || !(reach < distance)) continue;
    const size_t k = static_cast<size_t>(2 * s + around);
    // At an end of the turn, the other piece may lie further round.
    if (!isClosed_[k] && (cell.low[around] <= low_[k] || cell.high[around] >= high_[k])) continue;
    const double turn = getAside(around == 0 ? cell.a : cell.b).Norm() / radius;
    constexpr double kRounding = 1e-9;
    if (std::acos(std::clamp(sign_ * (out * beyond) / distance, -1., 1.)) >
        turn + std::atan(leaves / least) + std::asin(reach / distance) + kRounding)
      return false;
  }
  return true;
}

bool VekSurSurNearest::FindAll(double limit, long mostCells, const Filter& counts,
                               std::vector<VekSurSurPlaces>& found) {
  waiting_.clear(), stretches_.clear(), stretchesOf_.clear();
  Push(VekSurfacePieces::kAll, VekSurfacePieces::kAll, limit);
  const long costOfDescent = counts ? 0 : 20;
  for (long ofCells = 0; !waiting_.empty();) {
    VekMathInterruption::Check();
    const Pair pair = waiting_.back();  // the order does not matter
    waiting_.pop_back();
    if (!MayFace(pair)) continue;
    if (pair.pieces[0] >= 0 && pair.pieces[1] >= 0) {
      if (++ofCells > mostCells) return false;
      bool isFlat, isEnd[2][4];
      if (counts && !counts(pair, false)) continue;
      if (!MayHoldBest(pair, false, isFlat, isEnd) || (counts && !counts(pair, isFlat))) continue;
      if (isFlat && sign_ > 0 && HasCrossing(pair)) continue;
      if (FindStretch(pair, 0.1 * resolution_)) continue;
      if (isFlat || pair.bound + resolution_ > GetCost(GetMiddle(pair))) {
        // Searches start from all ends: those from a crease with a way on find what lies beside it.
        bool isFlatToo, ends[2][4];
        if (!MayHoldBest(pair, false, isFlatToo, ends, true)) continue;
        for (VekSurSurPlaces& start : GetStarts(pair, isEnd)) {
          DescendIn(pair, start);
          ofCells += costOfDescent;
          if (GetCost(start) <= limit) found.push_back(start);
        }
        continue;
      }
    } else if (HasNoExtreme(pair)) {
      continue;
    }
    Halve(pair, limit, !counts);
  }
  AddStretches(found);
  std::erase_if(found, [&](const VekSurSurPlaces& places) { return GetCost(places) > limit; });  // stretches as a whole
  return true;
}

// --- Surfaces that run alongside

// The place of the second surface, near the given one, where the distance to a point is best.
bool VekSurSurNearest::FindFoot(const VekMathPoint& point, double uv[2], VekMathPoint& foot) const {
  constexpr int kMostSteps = 12;
  const VekSurface& surface = *surfaces_[1];
  if (IsPlace(1)) {
    std::copy_n(low_ + 2, 2, uv);
    foot = surface.EvalPoint(surface.CreateParam(uv[0], uv[1]));
    return true;
  }
  for (int step = 0; step < kMostSteps; ++step) {
    VekSurEvalLocal at;
    surface.Eval(surface.CreateParam(uv[0], uv[1]),
                 VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv | VekSurEvalCommand::EvalSecondDeriv,
                 at);
    VekMathVector su, sv, suu, suv, svv;
    at.GetPoint(foot), at.GetFirstDeriv(su, sv), at.GetSecondDeriv(suu, suv, svv);
    const VekMathVector gap = foot - point;
    double uu = su * su + gap * suu, uvs = su * sv + gap * suv, vv = sv * sv + gap * svv;
    const bool isBest = sign_ * uu > 0 && uu * vv - uvs * uvs > 0;
    if (!isBest) uu = sign_ * (su * su), uvs = sign_ * (su * sv), vv = sign_ * (sv * sv);
    const double determinant = uu * vv - uvs * uvs;
    if (!(determinant > 0)) return false;
    const double gu = gap * su, gv = gap * sv;
    const double du = (uvs * gv - vv * gu) / determinant, dv = (uvs * gu - uu * gv) / determinant;
    if ((su * du + sv * dv).Norm() <= epsilon_) {
      if (!isBest) return false;
      for (int k = 0; k < 2; ++k) {
        const double low = low_[2 + k], high = high_[2 + k];
        if (uv[k] >= low - epsilon_ && uv[k] <= high + epsilon_) continue;
        double turned[2] = {uv[0], uv[1]};  // over a seam
        turned[k] += uv[k] < low ? high - low : low - high;
        if (turned[k] < low || turned[k] > high ||
            surface.EvalPoint(surface.CreateParam(turned[0], turned[1])).DistanceTo(foot) > epsilon_)
          return false;
        uv[k] = turned[k];
      }
      return true;
    }
    uv[0] += du, uv[1] += dv;
  }
  return false;
}

// Returns the stretch that the first piece is, when all of it has the same distance from the second surface, within a
// tolerance. Then no place in the pair is better than its neighbours. The distance may vary more when it still stays
// worse than the limit.
const VekSurSurNearest::Stretch* VekSurSurNearest::FindStretch(const Pair& pair, double tolerance, double limit) {
  if (only_.SquareNorm() > 0) return nullptr;
  const VekSurfacePieces::Cell &on1 = pieces_[0].GetCell(pair.pieces[0]), &on2 = pieces_[1].GetCell(pair.pieces[1]);
  if (!IsNearlyFlat(on1) || !IsNearlyFlat(on2)) return nullptr;
  const double size = on1.a.Norm() + on1.b.Norm();
  Stretch stretch{GetMiddle(pair), {on1.c, VekMathPoint()}, size, 0, 0};
  double* const uv = stretch.places.x + 2;
  // About a pole, steps that start on the wrong side miss the foot, so they start at the best corner.
  const double reach = size + on2.a.Norm() + on2.b.Norm();
  const double turns[2] = {on2.a.Norm() / on2.half[0] * (high_[2] - low_[2]),
                           on2.b.Norm() / on2.half[1] * (high_[3] - low_[3])};
  const int around = turns[0] <= turns[1] ? 0 : 1;
  const auto turnTowards = [&](const VekMathPoint& point, double* from) {
    constexpr double kShort = 16;
    if (turns[around] > kShort * reach) return;
    double least = HUGE_VAL, best = from[around], at[2] = {on2.middle[0], on2.middle[1]};
    constexpr int kTurns = 16;
    for (int i = 0; i < kTurns; ++i) {
      at[around] = low_[2 + around] + (i + 0.5) / kTurns * (high_[2 + around] - low_[2 + around]);
      const double cost =
          sign_ * surfaces_[1]->EvalPoint(surfaces_[1]->CreateParam(at[0], at[1])).SquareDistanceTo(point);
      if (cost < least) least = cost, best = at[around];
    }
    from[around] = best, from[1 - around] = at[1 - around];
  };
  turnTowards(on1.c, uv);
  if (!FindFoot(on1.c, uv, stretch.on[1]) || stretch.on[1].DistanceTo(on2.c) > 3 * reach) return nullptr;
  std::vector<size_t>& known = stretchesOf_[pair.pieces[0]];
  for (const size_t i : known)
    if (stretches_[i].on[1].DistanceTo(stretch.on[1]) <= resolution_) return &stretches_[i];
  const double distance = on1.c.DistanceTo(stretch.on[1]);
  const double most = std::max(tolerance, 0.5 * (sign_ * distance - limit));
  // Unevenly spaced, so that no wave fits between them.
  constexpr double kSamples[][2] = {{-0.95, -0.95}, {0.95, 0.95},  {-0.95, 0.95}, {0.95, -0.95},
                                    {0.37, -0.21},  {-0.58, 0.43}, {0.13, 0.71},  {-0.29, -0.64}};
  for (const auto& sample : kSamples) {
    double at[2], foot[2] = {uv[0], uv[1]};
    for (int k = 0; k < 2; ++k) at[k] = std::clamp(on1.middle[k] + sample[k] * on1.half[k], low_[k], high_[k]);
    const VekMathPoint point = surfaces_[0]->EvalPoint(surfaces_[0]->CreateParam(at[0], at[1]));
    VekMathPoint there;
    turnTowards(point, foot);
    if (!FindFoot(point, foot, there)) return nullptr;
    stretch.spread = std::max(stretch.spread, std::fabs(point.DistanceTo(there) - distance));
    if (stretch.spread > most) return nullptr;
  }
  stretch.places.squareDistance = distance * distance, stretch.cost = sign_ * distance;
  known.push_back(stretches_.size());
  stretches_.push_back(stretch);
  return &stretches_.back();
}

// A single place, which has no size, is next to a stretch when a piece fits between them: that piece runs alongside
// only partly.
bool VekSurSurNearest::IsNextTo(const Stretch& a, const Stretch& b) const {
  if (std::fabs(a.cost - b.cost) > resolution_) return false;
  const double reach = a.size > 0 && b.size > 0 ? a.size + b.size : 3 * (a.size + b.size);
  return a.on[0].DistanceTo(b.on[0]) <= reach + resolution_ &&
         (a.on[1] - a.on[0]) * (b.on[1] - b.on[0]) >= 0.5 * std::fabs(a.cost * b.cost) - resolution_ * resolution_;
}

// Stretches next to each other are one area as long as no way between their best places gets worse by more than the
// resolution. One place is reported for each area and for the finds at its border.
void VekSurSurNearest::AddStretches(std::vector<VekSurSurPlaces>& found) {
  if (stretches_.empty()) return;
  std::vector<Stretch> stretches = stretches_;
  for (const VekSurSurPlaces& places : found) {
    Stretch single{places, {}, 0, GetCost(places), 0};
    for (int s = 0; s < 2; ++s)
      single.on[s] = surfaces_[s]->EvalPoint(surfaces_[s]->CreateParam(places.x[2 * s], places.x[2 * s + 1]));
    stretches.push_back(single);
  }
  std::sort(stretches.begin(), stretches.end(), [](const Stretch& a, const Stretch& b) { return a.cost < b.cost; });
  VekGroups areas(stretches.size());  // by their best places
  for (size_t i = 0; i < stretches.size(); ++i) {
    VekMathInterruption::Check();
    for (size_t j = 0; j < i; ++j) {
      if (!IsNextTo(stretches[i], stretches[j])) continue;
      const size_t a = areas.Find(i), b = areas.Find(j);
      if (a == b || stretches[i].cost > stretches[std::max(a, b)].cost + resolution_) continue;
      areas.Join(std::max(a, b), std::min(a, b));
    }
  }
  found.clear();
  for (size_t i = 0; i < stretches.size(); ++i) {
    if (areas.Find(i) != i) continue;
    if (stretches[i].size > 0) descend_(stretches[i].places, nullptr);
    found.push_back(stretches[i].places);
  }
}
