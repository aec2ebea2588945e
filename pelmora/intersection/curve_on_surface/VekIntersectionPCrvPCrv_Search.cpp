// The search of the intersection of two p-curves: pairs of arcs whose boxes come near each other in the parameter
// plane, then what belongs together.

#include <algorithm>
#include <cmath>
#include <memory>

#include "CreateCombination.h"
#include "VekBoxTree.h"
#include "VekContactProfile.h"
#include "VekFindNearArcs.h"
#include "VekMathBernstein.h"
#include "VekMathInterruption.h"
#include "VekMathInterval2D.h"
#include "VekMathLinearX.h"
#include "VekMathMinimizeXY.h"
#include "VekMathSquareDistXYs.h"
#include "VekMeetingAttributes.h"
#include "VekPCrvPCrvState.h"
#include "VekPCurve.h"
#include "VekPlacesInSpace.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekToleranceOf.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoOpDebugOutput.h"

using State = VekIntersectionPCrvPCrv::State;

namespace {

// The coordinates of two pieces in the parameter plane, each stretched by the length that a step along it makes on the
// surface between the two: distances are then nearly those in space.
struct StretchedPair {
  const VekMathFunctionX* uv[2][2];
  double reach;  // for a distance in space

  StretchedPair(const VekSurface* surface, const VekMathFunctionX* const* a, double onA,
                const VekMathFunctionX* const* b, double onB, double length)
      : uv{{a[0], a[1]}, {b[0], b[1]}} {
    VekMathVector s[2];
    surface->EvalFirstDeriv(
        surface->CreateParam(0.5 * (a[0]->Eval(onA) + b[0]->Eval(onB)), 0.5 * (a[1]->Eval(onA) + b[1]->Eval(onB))),
        s[0], s[1]);
    const double speed[2] = {s[0].Norm(), s[1].Norm()};
    constexpr double kSlack = 2, kLeast = 0.01;  // the surface stretches a little differently elsewhere
    const double skew = speed[0] * speed[1] > 0 ? std::fabs(s[0] * s[1]) / (speed[0] * speed[1]) : 0;
    reach = kSlack * length / std::sqrt(std::max(1 - skew, kLeast));
    for (int c = 0; c < 2; ++c) {
      constexpr double kAlike = 1.1;
      if (!(speed[c] > 0) || (speed[c] < kAlike && speed[c] > 1 / kAlike)) continue;
      for (int i = 0; i < 2; ++i) {
        own_[i][c].reset(CreateCombination(1, &uv[i][c], &speed[c], 0));
        uv[i][c] = own_[i][c].get();
      }
    }
  }

 private:
  std::unique_ptr<VekMathFunctionX> own_[2][2];
};

}  // namespace

void State::Search() {
  const VekGeoOpDebug* debug = VekGeoOpDebug::GetGeoOpDebug();
  constexpr int kKeepAll = 12;
  keepsRepeated = debug && debug->DebugActive(VekGeoOpDebug::TYPE::FUNCTION, kKeepAll, 1);
  std::vector<Piece> pieces[2];
  std::vector<VekArcStretch> stretches[2];
  for (int i = 0; i < 2; ++i) GetPieces(i, pieces[i], stretches[i]);
  const double reach = GetReachUV();
  const auto makeTree = [](const std::vector<VekArcStretch>& row) {
    std::vector<VekMathBox> boxes;
    for (const VekArcStretch& stretch : row) boxes.push_back(stretch.box);
    return VekBoxTree(boxes);
  };
  const VekBoxTree trees[] = {makeTree(stretches[0]), makeTree(stretches[1])};
  const auto getRow = [&](int side) -> VekArcRow {
    return {trees[side], 0, trees[side].GetSize() - 1,
            [this, side, &row = pieces[side]](int i, VekMathBernstein* forms) {
              Piece& piece = row[static_cast<size_t>(i)];
              const VekMathInterval whole(piece.low, piece.high);
              if (!piece.uv[0]) curve[side]->GetArcEquationUV(piece.arc, piece.uv[0], piece.uv[1]);
              return piece.uv[0]->GetBernstein(whole, forms[0]) && piece.uv[1]->GetBernstein(whole, forms[1]);
            }};
  };
  const VekCurve* const curves[2] = {curve[0], curve[1]};
  sideBySide = std::make_unique<VekArcsSideBySide>(curves, confusion);
  for (const VekBoxTree::Pair& pair : VekFindNearArcs(getRow(0), getRow(1), reach)) {
    const size_t k[2] = {static_cast<size_t>(pair.first), static_cast<size_t>(pair.second)};
    Piece &a = pieces[0][k[0]], &b = pieces[1][k[1]];
    const bool isAlong = SolvePieces(a, b);
    if (a.end || b.end) continue;
    const std::vector<VekSharedArcs> shared = sideBySide->Add({{stretches[0][k[0]], stretches[1][k[1]]}}, isAlong);
    for (size_t i = 0; i < shared.size() && shared.size() > 1; ++i)
      for (const double* const end : {shared[i].from, shared[i].to})
        AddPlace(GetParam(0, end[0]), GetParam(1, end[1]), false);
  }
  const auto byCurves = [](const Place& a, const Place& b) {
    return a.w[0] != b.w[0] ? a.w[0] < b.w[0] : a.w[1] < b.w[1];
  };
  FindClosingPoints();
  AddClosingPointsBeside();
  AddSharedEnds();
  CompleteClosedCurves();
  std::ranges::sort(points, byCurves);
  FindConfusions();
  FindMixedPoints();
  DropSharedClosingPoints();
  if (stabilizes) Stabilize();
  std::ranges::sort(points, byCurves);
  OrderAlongSecondCurve();
  returning.reset();
  Trace();
}

// The order of places on the second curve must not depend on rounding when they share a place of the first curve.
void State::OrderAlongSecondCurve() {
  const double nothing = GetTolerance().Epsg();
  for (auto first = points.begin(); first != points.end();) {
    const auto isBeyond = [&](const Place& place) { return place.w[0] - first->w[0] > nothing; };
    const auto last = std::find_if(first, points.end(), isBeyond);
    std::sort(first, last, [](const Place& a, const Place& b) { return a.w[1] < b.w[1]; });
    first = last;
  }
}

void State::Trace() const {
  constexpr int kChannel = 57, kInformation = 3;
  VekGeoOpDebug* debug = VekGeoOpDebug::GetGeoOpDebug();
  if (!debug || !debug->DebugActive(VekGeoOpDebug::TYPE::TRACE, kChannel, kInformation)) return;
  for (const Place& place : points) {
    debug->GetOutput() << "Point: " << place.w[0] << ", " << place.w[1] << ", gap " << place.gap;
    debug->OutputTrace(kChannel, kInformation);
  }
  for (const Confusion& found : confusions) {
    debug->GetOutput() << "Confusion: " << found.start.w[0] << ", " << found.start.w[1] << " to " << found.end.w[0]
                       << ", " << found.end.w[1];
    debug->OutputTrace(kChannel, kInformation);
  }
}

const VekTolerance& State::GetTolerance() const { return VekToleranceOf(factory); }

VekCrvParam State::GetParam(int side, double w) const { return curve[side]->CreateParam(w); }
double State::GetLength(int side, double from, double to) const {
  const double way = std::fabs(to - from);
  const auto measure = [&](double w) { return way * curve[side]->EvalFirstDeriv(GetParam(side, w)).Norm(); };
  // A curve may stand still at its corners, which seldom lie there.
  constexpr double kBetween = 0.382;
  const double length = measure(from);
  return length > extremity ? length : std::max(length, measure(std::lerp(from, to, kBetween)));
}
VekMathPoint State::At(int side, double w) const { return curve[side]->EvalPoint(GetParam(side, w)); }

void State::GetPieces(int side, std::vector<Piece>& pieces, std::vector<VekArcStretch>& stretches) const {
  stretches = VekGetArcStretchesUV(curve[side], limits[side]);
  for (const VekArcStretch& stretch : stretches)
    pieces.push_back({{nullptr, nullptr}, {}, stretch.low, stretch.high, stretch.arc});
  for (int k = 0; k < 2; ++k) {
    if (!ends[side][k]) continue;
    const VekCrvParam& end = k ? limits[side].GetHigh() : limits[side].GetLow();
    const VekSurface* surface = curve[side]->GetSurface();
    VekSurParam here;
    VekMathPoint there;
    curve[side]->GetSurParam(end, here), ends[side][k]->GetCoord(there);
    const VekMathVector apart = there - surface->EvalPoint(here);
    if (apart.Norm() <= GetTolerance().Epsg()) continue;
    // So near that the surface is flat between.
    VekMathVector u, v;
    surface->EvalFirstDeriv(here, u, v);
    const double e = u * u, f = u * v, g = v * v, area = e * g - f * f;
    if (!(area > GetTolerance().RelativeEpsilon() * e * g)) continue;
    double from[2], to[2];
    here.GetParams(from[0], from[1]);
    to[0] = from[0] + (g * (apart * u) - f * (apart * v)) / area;
    to[1] = from[1] + (e * (apart * v) - f * (apart * u)) / area;
    Piece gap{{nullptr, nullptr}, {}, 0, 1, 0, &end};
    for (int c = 0; c < 2; ++c)
      gap.own[c] = std::make_unique<VekMathLinearX>(to[c] - from[c], from[c]), gap.uv[c] = gap.own[c].get();
    VekMathBox box(VekMathPoint(from[0], from[1], 0), VekMathPoint(to[0], to[1], 0));
    pieces.push_back(std::move(gap));
    stretches.push_back({0, 0, 1, box});
  }
}

// How far apart in the parameter plane two places can be that are one within the tolerances: the tolerance over the
// shortest way that a step of one unit makes, seen at some places of both curves.
double State::GetReachUV() const {
  const VekSurface* surface = curve[0]->GetSurface();
  const double length = std::max({tangential, confusion, extremity});
  if (surface->IsATypeOf(VekPlaneType)) {
    VekMathVector u, v;
    surface->EvalFirstDeriv(surface->CreateParam(0, 0), u, v);
    return 1.5 * length / std::min(u.Norm(), v.Norm());
  }
  constexpr int kSamples = 5;
  double shortest = HUGE_VAL, size = 0;
  for (int side = 0; side < 2; ++side) {
    const VekSurLimits box = curve[side]->GetBoxUV(limits[side]);
    double low[2], high[2];
    box.GetExtremities(low[0], low[1], high[0], high[1]);
    size = std::max({size, high[0] - low[0], high[1] - low[1]});
    for (int i = 0; i < kSamples; ++i) {
      VekCrvParam t;
      t.SetParam(i / (kSamples - 1.0), limits[side]);
      const VekSurParam place = curve[side]->GetSurParam(t);
      VekMathVector u, v;
      surface->EvalFirstDeriv(place, u, v);
      const double e = u * u, f = u * v, g = v * v;  // the metric's smaller eigenvalue
      shortest = std::min(shortest, 0.5 * (e + g - std::hypot(e - g, 2 * f)));
    }
  }
  // Near a collapsed side no distance in the plane is right: mixed points report what meets there.
  constexpr double kMost = 0.5;
  return std::min(2 * length / std::sqrt(std::max(shortest, 1e-300)), kMost * size + length);
}

// Returns whether the pieces run side by side where they come nearest.
bool State::SolvePieces(Piece& a, Piece& b) {
  VekMathInterruption::Check();
  if (!a.uv[0]) curve[0]->GetArcEquationUV(a.arc, a.uv[0], a.uv[1]);
  if (!b.uv[0]) curve[1]->GetArcEquationUV(b.arc, b.uv[0], b.uv[1]);
  const double middle[2] = {0.5 * (a.low + a.high), 0.5 * (b.low + b.high)};
  const StretchedPair pair(curve[0]->GetSurface(), a.uv, middle[0], b.uv, middle[1],
                           std::max({tangential, confusion, extremity}));
  const VekMathSquareDistXYs distance(2, pair.uv[0], pair.uv[1], configuration.Get());
  const VekMeetingAttributes attributes(pair.reach, GetTolerance());
  VekMathSetOfPointsND places(2);
  const VekMathInterval x(a.low, a.high), y(b.low, b.high);
  if (!VekMathHasResults(distance.Minimize(VekMathInterval2D(x, y), places, &attributes.list, configuration.Get())))
    return false;
  const bool isGap = a.end || b.end;
  bool isAlong = false;
  for (int i = 0; i < places.GetNumberOfPoints(); ++i) {
    double w[2] = {places[i][0], places[i][1]};
    const auto param = [&](int side) {
      const Piece& piece = side ? b : a;
      return piece.end ? *piece.end : curve[side]->CreateParam(w[side], piece.arc);
    };
    const double square = distance.Eval(w[0], w[1]), noise = GetTolerance().Epsg();
    if (!isGap && square > noise * noise) {
      // The curves miss each other in the plane: where the surface stretches, they may still be close in space.
      const VekMathFunctionX* xyz[2][3];
      for (int k = 0; k < 2; ++k) curve[k]->GetArcEquation((k ? b : a).arc, xyz[k][0], xyz[k][1], xyz[k][2]);
      const VekMathSquareDistXYs inSpace(3, xyz[0], xyz[1], configuration.Get());
      if (inSpace.Eval(w[0], w[1]) > 16 * tangential * tangential) continue;
      double s[2] = {w[0], w[1]};
      if (VekMathMinimizeXY(inSpace, GetTolerance(), configuration.Get())
              .LocalMinimization(a.low, a.high, b.low, b.high, s[0], s[1]) == VekMathOK)
        w[0] = s[0], w[1] = s[1];
    }
    VekCrvParam on[] = {param(0), param(1)};
    if (!isGap) {
      const VekCurve* const curves[2] = {curve[0], curve[1]};
      VekCrvParam* const params[2] = {&on[0], &on[1]};
      isAlong = isAlong || AreAlong(on[0], on[1]);
      VekSharpenContact(curves, limits, tangential, params);
    }
    AddPlace(on[0], on[1], isGap);
  }
  return isAlong;
}

void State::AddPlace(const VekCrvParam& on1, const VekCrvParam& on2, bool isGap) {
  const VekMathVector between = curve[0]->EvalPoint(on1) - curve[1]->EvalPoint(on2);
  Place place{{on1.GetParam(), on2.GetParam()}, isGap ? 0 : between.Norm()};
  constexpr double kRounding = 1e-9;
  if (place.gap > tangential * (1 + kRounding)) return;
  if (!isGap && place.gap > 1e-3 * tangential &&
      (VekGetsNearerNextDoor(curve[0], on1, between, limits[0]) ||
       VekGetsNearerNextDoor(curve[1], on2, -between, limits[1])))
    return;
  for (int i = 0; i < 2; ++i) {
    // An end of the limits replaces the place when it is as near, and near the other curve.
    for (const VekCrvParam* end : {&limits[i].GetLow(), &limits[i].GetHigh()}) {
      if (!(GetLength(i, place.w[i], end->GetParam()) <= extremity)) continue;
      const VekMathPoint there = curve[i]->EvalPoint(*end);
      const double gap = there.DistanceTo(At(1 - i, place.w[1 - i]));
      if (there.DistanceTo(At(i, place.w[i])) <= extremity && gap <= tangential)
        place.w[i] = end->GetParam(), place.gap = isGap ? 0 : gap;
    }
  }
  if (dropsTangentialEnds && IsTangentialEnd(place)) return;
  const auto isSame = [&](const Place& known) {
    return GetLength(0, place.w[0], known.w[0]) <= extremity && GetLength(1, place.w[1], known.w[1]) <= extremity &&
           At(0, known.w[0]).DistanceTo(At(0, place.w[0])) <= 2 * extremity;
  };
  const double height = VekPlacesInSpace::GetHeight(VekMathPoint(place.w[0], place.w[1], 0));
  size_t first = points.size();
  if (!keepsRepeated)  // one of the curves may pass the same place thousands of times
    heights.VisitNear(height, GetReach(place), [&](size_t i) {
      if (i < first && isSame(points[i])) first = i;
    });
  if (first < points.size() && place.gap >= points[first].gap) return;
  heights.Add(height, first);
  first < points.size() ? void(points[first] = place) : points.push_back(place);
}

// How far from a place, by values on both curves, others may count as the same.
double State::GetReach(const Place& place) const {
  constexpr double kForRounding = 1.01;
  double reach = 0;
  for (const int i : {0, 1}) {
    const double speed = curve[i]->EvalFirstDeriv(GetParam(i, place.w[i])).Norm();
    reach = std::hypot(reach, speed > 0 ? extremity / speed : HUGE_VAL);
  }
  return kForRounding * reach;
}

bool State::IsTangentialEnd(const Place& place) const {
  bool atEnd = false;
  for (int i = 0; i < 2; ++i)
    atEnd = atEnd || place.w[i] == limits[i].GetLowParam() || place.w[i] == limits[i].GetHighParam();
  return atEnd && AreAlong(GetParam(0, place.w[0]), GetParam(1, place.w[1]));
}

bool State::AreAlong(const VekCrvParam& on1, const VekCrvParam& on2) const {
  const VekMathVector t[2] = {curve[0]->EvalFirstDeriv(on1), curve[1]->EvalFirstDeriv(on2)};
  return (t[0] ^ t[1]).Norm() <= GetTolerance().AngularTolerance() * t[0].Norm() * t[1].Norm();
}

void State::FindClosingPoints() {
  for (int i = 0; i < 2; ++i) {
    const double low = limits[i].GetLowParam(), high = limits[i].GetHighParam();
    isClosed[i] = GetLength(i, low, high) > extremity && At(i, low).DistanceTo(At(i, high)) <= extremity;
    if (!isClosed[i]) continue;
    VekSurParam first, last;  // closed in the plane, and not only round the surface
    curve[i]->GetSurParam(limits[i].GetLow(), first), curve[i]->GetSurParam(limits[i].GetHigh(), last);
    isClosed[i] =
        std::hypot(first.GetParamU() - last.GetParamU(), first.GetParamV() - last.GetParamV()) <= GetReachUV();
  }
}

// The places at both ends of one curve, by their values on the other one.
class State::PlacesAtEnds {
 public:
  PlacesAtEnds(State& state, int side) : state_(state), side_(side) {
    for (size_t i = 0; i < state.points.size(); ++i) Add(i);
  }
  // Such a place is known if the other curve is there, too.
  bool IsKnown(const Place& place) const {
    const double on = place.w[1 - side_];
    return others_[IsHigh(place)].IsNextTo(on, [&](size_t i) {
      return state_.GetLength(1 - side_, state_.points[i].w[1 - side_], on) <= state_.extremity;
    });
  }
  void Add(const Place& place) {
    state_.points.push_back(place);
    Add(state_.points.size() - 1);
  }

 private:
  bool IsHigh(const Place& place) const { return place.w[side_] == state_.limits[side_].GetHighParam(); }
  void Add(size_t i) {
    const Place& place = state_.points[i];
    if (IsHigh(place) || place.w[side_] == state_.limits[side_].GetLowParam())
      others_[IsHigh(place)].Add(place.w[1 - side_], i);
  }

  State& state_;
  const int side_;
  VekNumberedValues others_[2];
};

// Curves that run together over the closing point of one of them: each stretch ends there.
void State::AddClosingPointsBeside() {
  const size_t n = points.size();
  for (int i = 0; i < 2; ++i) {
    if (!isClosed[i]) continue;
    PlacesAtEnds known(*this, i);
    for (size_t k = 0; k < n; ++k) {
      const Place at = points[k];
      const int other = 1 - i;
      const VekMathVector t[2] = {curve[0]->EvalFirstDeriv(GetParam(0, at.w[0])),
                                  curve[1]->EvalFirstDeriv(GetParam(1, at.w[1]))};
      if (!(t[other].SquareNorm() > 0)) continue;
      for (const double w : {limits[i].GetLowParam(), limits[i].GetHighParam()}) {
        Place end;
        end.w[i] = w;
        end.w[other] = GetFoot(i, w, at.w[other] + (w - at.w[i]) * (t[0] * t[1]) / t[other].SquareNorm(),
                               limits[other].GetLowParam(), limits[other].GetHighParam());
        end.gap = At(0, end.w[0]).DistanceTo(At(1, end.w[1]));
        if (end.gap <= tangential && !known.IsKnown(end) &&
            (end.w[0] > at.w[0] ? RunTogether(at, end) : RunTogether(end, at)))
          known.Add(end);
      }
    }
  }
}

// The same place at the other end of a closed curve; any other place is returned itself.
State::Place State::GetTwin(Place place, int side) const {
  const double low = limits[side].GetLowParam(), high = limits[side].GetHighParam(), w = place.w[side];
  if (isClosed[side] && (w == low || w == high)) place.w[side] = w == low ? high : low;
  return place;
}

// A solution at the closing point of a curve stands at both of its ends.
void State::CompleteClosedCurves() {
  for (int i = 0; i < 2; ++i) {
    if (!isClosed[i]) continue;
    PlacesAtEnds known(*this, i);
    for (size_t k = 0, n = points.size(); k < n; ++k)
      if (const Place twin = GetTwin(points[k], i); twin.w[i] != points[k].w[i] && !known.IsKnown(twin))
        known.Add(twin);
  }
}

// Unless a stretch goes on from one of them.
void State::DropSharedClosingPoints() {
  std::erase_if(points, [&](const Place& place) {
    const Place across = GetTwin(place, 0);
    if (across.w[0] == place.w[0] && GetTwin(place, 1).w[1] == place.w[1]) return false;
    return std::ranges::any_of(confusions, [&](const Confusion& found) {
      return IsInside(found, across) || IsInside(found, GetTwin(place, 1)) || IsInside(found, GetTwin(across, 1));
    });
  });
}

// --- Collapsed sides of the surface

// Curves that reach a pole meet there, whatever their parameters are.
void State::FindMixedPoints() {
  VekSurface* surface = curve[0]->GetSurface();
  const VekSurfaceFeatures features(*surface, surface->GetLimits());
  for (const int side : {0, 1, 2, 3}) {
    const int k = side / 2;
    const bool isHigh = side % 2 != 0;
    // Where the surface touches its axis, two borders may be one pole.
    if (!features.IsPole(k, isHigh) || (isHigh && features.IsPole(k, false) && features.IsClosed(k))) continue;
    const VekMathPoint pole =
        surface->EvalPoint(isHigh ? surface->GetLimits().GetHigh() : surface->GetLimits().GetLow());
    Mixed found;
    bool meets = true;
    for (int i = 0; i < 2 && meets; ++i) {
      bool at[2];
      const double end[2] = {limits[i].GetLowParam(), limits[i].GetHighParam()};
      for (int e = 0; e < 2; ++e) at[e] = At(i, end[e]).DistanceTo(pole) <= extremity;
      meets = at[0] || at[1];
      const bool isOnPole = at[0] && at[1] && At(i, 0.5 * (end[0] + end[1])).DistanceTo(pole) <= extremity;
      found.start[i] = end[at[0] ? 0 : 1], found.end[i] = isOnPole ? end[1] : found.start[i];
    }
    if (!meets) continue;
    mixed.push_back(found);
    std::erase_if(points, [&](const Place& p) { return At(0, p.w[0]).DistanceTo(pole) <= extremity; });
  }
}
