#include "VekFarthestFromTurn.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "VekFacingStrips.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekPieceForm.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

class Search {
 public:
  Search(const VekSurface& turning, const VekSurLimits& onTurning, const VekTurningShape& shape,
         const VekSurface& other, const VekSurLimits& onOther)
      : profile_(turning, GetStrip(turning, onTurning)),
        other_(other, onOther),
        along_(1 - VekGetAround(turning)),
        origin_(shape.axis.GetOrigin()),
        up_(shape.axis.GetThirdDirection()) {
    profile_.Prepare(), other_.Prepare();
  }

  struct Pair {
    double most;  // no places in it are farther apart
    int profile, other;
    bool operator<(const Pair& pair) const { return most < pair.most; }
  };
  Pair Make(int profile, int other) const { return {GetMost(profile, other), profile, other}; }
  // Halves the piece by which the bound falls more. None when both are too small.
  std::vector<Pair> Halve(const Pair& pair);
  const VekSurfacePieces::Cell& GetProfile(const Pair& pair) const { return profile_.GetCell(pair.profile); }
  const VekSurfacePieces::Cell& GetOther(const Pair& pair) const { return other_.GetCell(pair.other); }

 private:
  static VekSurLimits GetStrip(const VekSurface& turning, const VekSurLimits& limits) {
    VekFacingStrips strips;
    strips.shares[0][1] = kProfileStrip;
    return VekGetStrip(turning, limits, strips, 0);
  }
  VekMathVector GetAside(const VekMathPoint& place) const {
    const VekMathVector way = place - origin_;
    return way - (way * up_) * up_;
  }
  std::pair<VekPieceForm, VekPieceForm> GetForms(int profile, int other) const;
  bool Unroll(VekPieceForm& form, const VekMathVector& aside) const;
  double GetMost(int profile, int other) const;

  VekSurfacePieces profile_, other_;
  const int along_;
  const VekMathPoint origin_;
  const VekMathVector up_;
};

// The profile as a curve in the half plane across the axis from the middle of the other piece.
std::pair<VekPieceForm, VekPieceForm> Search::GetForms(int profile, int other) const {
  VekPieceForm a = profile < 0 ? VekPieceForm(profile_.GetBlock(profile)) : VekPieceForm(profile_.GetCell(profile)),
               b = other < 0 ? VekPieceForm(other_.GetBlock(other)) : VekPieceForm(other_.GetCell(other));
  if (a.count == 2) {
    const size_t k = static_cast<size_t>(along_);
    a.count = 1, a.first[0] = a.first[k], a.second[0] = a.second[2 * k], a.third[0] = a.third[3 * k];
    a.first[1] = a.second[1] = a.second[2] = a.third[1] = a.third[2] = a.third[3] = VekMathVector();
  }
  const VekMathVector from = GetAside(a.c), to = -GetAside(b.c);
  const double size = from.Norm() * to.Norm();
  if (!(size > 0)) return {a, b};
  const double cosine = from * to / size, sine = (from ^ to) * up_ / size;
  const auto turn = [&](const VekMathVector& v) {
    const VekMathVector level = v - (v * up_) * up_;
    return (v * up_) * up_ + cosine * level + sine * (up_ ^ level);
  };
  a.c = origin_ + turn(a.c - origin_);
  for (VekMathVector& term : a.first) term = turn(term);
  for (VekMathVector& term : a.second) term = turn(term);
  for (VekMathVector& term : a.third) term = turn(term);
  return {a, b};
}

// Moves the places of a piece away from the axis, so that none lies less far along a direction aside than it is from
// the axis. False when the piece is too near the axis for that.
bool Search::Unroll(VekPieceForm& form, const VekMathVector& aside) const {
  const double far = aside.Norm();
  if (form.count == 0 || !(far > 0)) return false;
  const VekMathVector out = aside / far, across = up_ ^ out;
  double least = far, linear = 0, beyond = form.rest;
  for (const VekMathVector& term : form.first) least -= std::fabs(term * out), linear += std::fabs(term * across);
  for (const VekMathVector& term : form.second) least -= term.Norm(), beyond += std::fabs(term * across);
  for (const VekMathVector& term : form.third) least -= term.Norm(), beyond += std::fabs(term * across);
  least -= form.rest;
  if (!(least > 0.5 * far)) return false;
  const double s = form.first[0] * across, t = form.first[1] * across, factor = 0.5 / least;
  form.second[0] = form.second[0] + factor * s * s * out;
  form.second[1] = form.second[1] + 2 * factor * s * t * out;
  form.second[2] = form.second[2] + factor * t * t * out;
  form.rest += factor * beyond * (2 * linear + beyond);
  return true;
}

double Search::GetMost(int profile, int other) const {
  auto [a, b] = GetForms(profile, other);
  for (VekPieceForm* const form : {&a, &b}) {
    if (Unroll(*form, GetAside(form->c))) continue;
    // Seen in a half plane, the places of a ball are as near to its centre.
    for (const VekMathVector& term : form->first) form->rest += term.Norm();
    for (const VekMathVector& term : form->second) form->rest += term.Norm();
    for (const VekMathVector& term : form->third) form->rest += term.Norm();
    form->count = 0;
  }
  return VekGetGreatestDistance(a, b);
}

std::vector<Search::Pair> Search::Halve(const Pair& pair) {
  std::vector<Pair> halves[2];
  double gains[2] = {0, 0};
  for (const int s : {0, 1}) {
    int parts[2];
    const int count = s == 0 ? other_.Split(pair.other, parts) : profile_.Split(pair.profile, parts);
    double most = 0;
    for (int i = 0; i < count; ++i) {
      halves[s].push_back(s == 0 ? Make(pair.profile, parts[i]) : Make(parts[i], pair.other));
      most = std::max(most, halves[s].back().most);
    }
    gains[s] = pair.most - most;
  }
  // A ball around a block of patches tells little until it is small.
  if (pair.other < 0 && pair.profile >= 0) gains[0] = VekPieceForm(other_.GetBlock(pair.other)).rest;
  // Halves of a tiny circle may have no better bound than all of it. Then only smaller pieces lead on.
  constexpr double kNothing = 1e-12;
  if (pair.other >= 0 && pair.profile >= 0 && std::max(gains[0], gains[1]) <= kNothing * pair.most) {
    const auto getSize = [](const VekSurfacePieces::Cell& cell) {
      return cell.a.Norm() + cell.b.Norm() + cell.GetRest();
    };
    gains[0] = getSize(GetOther(pair)), gains[1] = getSize(GetProfile(pair));
  }
  return halves[0].empty() || (!halves[1].empty() && gains[1] > gains[0]) ? halves[1] : halves[0];
}

}  // namespace

bool VekFindFarthestFromTurn(const VekSurface* const surfaces[2], const VekSurLimits limits[2], int turning,
                             const std::function<void(VekSurSurPlaces&)>& descend, VekSurSurPlaces& farthest) {
  const VekSurface &surface = *surfaces[turning], &other = *surfaces[1 - turning];
  const std::optional<VekTurningShape> shape = VekFindTurn(surface, limits[turning]);
  if (!shape) return false;
  const VekTolerance& tolerance = surface.GetToleranceObject();
  const VekMathPoint origin = shape->axis.GetOrigin();
  const VekMathVector up = shape->axis.GetThirdDirection();
  const auto getAside = [&](const VekMathPoint& place) { return (place - origin) - ((place - origin) * up) * up; };
  const int way = VekGetWholeTurn(*shape, tolerance);
  if (way == 0) return false;
  double low[4], high[4];
  for (const int s : {0, 1}) limits[s].GetExtremities(low[2 * s], low[2 * s + 1], high[2 * s], high[2 * s + 1]);

  Search search(surface, limits[turning], *shape, other, limits[1 - turning]);
  const int around = 2 * turning + VekGetAround(surface);
  const auto eval = [&](int s, const double* x) {
    return surfaces[s]->EvalPoint(surfaces[s]->CreateParam(x[0], x[1]));
  };
  // The farthest ones of the middles and ends of both cells, across the axis from each other.
  const auto getPlaces = [&](const Search::Pair& pair) {
    const VekSurfacePieces::Cell &profile = search.GetProfile(pair), &piece = search.GetOther(pair);
    const int along = 2 * turning + 1 - VekGetAround(surface), u = 2 * (1 - turning), v = u + 1;
    VekSurSurPlaces farthestOnes{}, trial{};
    farthestOnes.squareDistance = -1;
    VekMathVector from, to;
    trial.x[around] = low[around];
    for (const double at : {profile.middle[along % 2], profile.low[along % 2], profile.high[along % 2]}) {
      trial.x[along] = std::clamp(at, low[along], high[along]);
      const VekMathPoint onProfile = eval(turning, trial.x + 2 * turning);
      const VekMathVector aside = getAside(onProfile);
      for (int corner = 0; corner < 5; ++corner) {
        const double* const ends[] = {corner & 1 ? piece.high : piece.low, corner & 2 ? piece.high : piece.low};
        trial.x[u] = std::clamp(corner == 4 ? piece.middle[0] : ends[0][0], low[u], high[u]);
        trial.x[v] = std::clamp(corner == 4 ? piece.middle[1] : ends[1][1], low[v], high[v]);
        const VekMathPoint on = eval(1 - turning, trial.x + u);
        const VekMathVector other = getAside(on);
        const double level = aside.Norm() + other.Norm(), height = (on - onProfile) * up;
        trial.squareDistance = level * level + height * height;
        if (trial.squareDistance > farthestOnes.squareDistance) farthestOnes = trial, from = aside, to = -other;
      }
    }
    const double share = way * std::atan2((from ^ to) * up, from * to) / Vek2PI;
    farthestOnes.x[around] = std::lerp(low[around], high[around], share < 0 ? share + 1 : share);
    return farthestOnes;
  };
  std::vector<Search::Pair> waiting{search.Make(VekSurfacePieces::kAll, VekSurfacePieces::kAll)};
  double most = -1;
  // Some hundreds are common. Hills in a huge pipe take ten times as long without the axis, but huge rings take less:
  // what is not found soon is left to that search.
  constexpr long kMostVisits = 2000;
  for (long visits = 0; !waiting.empty(); ++visits) {
    VekMathInterruption::Check();
    if (visits == kMostVisits) return false;
    const Search::Pair pair = waiting.front();
    std::pop_heap(waiting.begin(), waiting.end());
    waiting.pop_back();
    // Where many places are nearly as far, one of the farthest is enough.
    const double allowance = std::min(0.1 * tolerance.Resolution(),
                                      tolerance.Epsg() * std::max(0.1, static_cast<double>(visits) / kMostVisits));
    if (most >= 0 && pair.most <= most + allowance) break;
    if (pair.profile >= 0 && pair.other >= 0) {
      VekSurSurPlaces places = getPlaces(pair);
      if (std::sqrt(places.squareDistance) > most) descend(places);
      if (const double distance = std::sqrt(places.squareDistance); distance > most) most = distance, farthest = places;
    }
    for (const Search::Pair& half : search.Halve(pair)) {
      if (most >= 0 && half.most <= most) continue;
      waiting.push_back(half);
      std::push_heap(waiting.begin(), waiting.end());
    }
  }
  return most >= 0;
}
