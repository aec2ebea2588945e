// The search of the intersection of two p-curves: pairs of arcs whose boxes come near each other in the parameter
// plane, then what belongs together.

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <numeric>
#include <optional>

#include "CreateCombination.h"
#include "VekBoxTree.h"
#include "VekContactProfile.h"
#include "VekFindFoot.h"
#include "VekFindNearArcs.h"
#include "VekFormulaBreaks.h"
#include "VekGeoFactory.h"
#include "VekGrowingBoxes.h"
#include "VekLongArc.h"
#include "VekMathBernstein.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathInterval2D.h"
#include "VekMathLinearX.h"
#include "VekMathMinimizeXY.h"
#include "VekMathSquareDistXYs.h"
#include "VekMathVector2D.h"
#include "VekMeetingAttributes.h"
#include "VekPCrvPCrvState.h"
#include "VekPCurve.h"
#include "VekPlacesInSpace.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReturningCurves.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekToleranceOf.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoOpDebugOutput.h"
#include "pelmora/intersection/VekCrvCrvSolution.h"

using State = VekIntersectionPCrvPCrv::State;

namespace {

constexpr size_t kFew = 16;  // places, which are compared sooner than the curves are looked at

VekMathBox GetBox(const State::Confusion& found) {  // of the values on both curves
  return VekMathBox(VekMathPoint(found.start.w[0], found.start.w[1], 0),
                    VekMathPoint(found.end.w[0], found.end.w[1], 0));
}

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
  std::sort(points.begin(), points.end(), byCurves);
  FindConfusions();
  FindMixedPoints();
  DropSharedClosingPoints();
  if (stabilizes) Stabilize();
  std::sort(points.begin(), points.end(), byCurves);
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
    VekSurLimits box;
    curve[side]->GetBoxUV(limits[side], box);
    double low[2], high[2];
    box.GetExtremities(low[0], low[1], high[0], high[1]);
    size = std::max({size, high[0] - low[0], high[1] - low[1]});
    for (int i = 0; i < kSamples; ++i) {
      VekCrvParam t;
      t.SetParam(i / (kSamples - 1.0), limits[side]);
      VekSurParam place;
      curve[side]->GetSurParam(t, place);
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
    return std::any_of(confusions.begin(), confusions.end(), [&](const Confusion& found) {
      return IsInside(found, across) || IsInside(found, GetTwin(place, 1)) || IsInside(found, GetTwin(across, 1));
    });
  });
}

// --- Stretches

// Curves that run together, though not on each other, are nearest somewhere on the way only. Where one touches the
// other, the ends of the common stretch are searched on both sides of that place, as far as the curves reach.
void State::AddSharedEnds() {
  const size_t n = points.size();
  const double nothing = GetTolerance().Epsg();
  std::vector<Confusion> shared;
  VekGrowingBoxes boxes;                                // of these
  Place parted[2] = {{{HUGE_VAL, 0}, 0}, {{0, 0}, 0}};  // the last ends of both curves that failed
  for (size_t k = 0; k < n; ++k) {
    const Place at = points[k];
    const auto isOn = [&](int i) {
      const Confusion& known = shared[static_cast<size_t>(i)];
      return IsInside(known, at) && (!GetReturning().DoBoth() || GetReturning().AreEven(known.start.w, at.w));
    };
    if (n > kFew && boxes.FindNear(VekMathPoint(at.w[0], at.w[1], 0), GetReach(at), isOn)) continue;
    const VekMathVector t[2] = {curve[0]->EvalFirstDeriv(GetParam(0, at.w[0])),
                                curve[1]->EvalFirstDeriv(GetParam(1, at.w[1]))};
    const double speed[2] = {t[0].Norm(), t[1].Norm()};
    constexpr double kAlong = 1e-3;  // steeper ones share no more than a place
    if (!(speed[0] * speed[1] > 0 && (t[0] ^ t[1]).Norm() <= kAlong * speed[0] * speed[1])) continue;
    const double sense = t[0] * t[1] > 0 ? 1 : -1;
    Place ends[2];
    for (const int way : {-1, 1}) {
      // The curve that ends first ends the stretch.
      const double last[2] = {way > 0 ? limits[0].GetHighParam() : limits[0].GetLowParam(),
                              way * sense > 0 ? limits[1].GetHighParam() : limits[1].GetLowParam()};
      const double left[2] = {std::fabs(last[0] - at.w[0]) * speed[0], std::fabs(last[1] - at.w[1]) * speed[1]};
      const auto getEnd = [&](int first) {
        const int other = 1 - first;
        const double along = other == 0 ? way : way * sense;
        Place end;
        end.w[first] = last[first];
        end.w[other] = GetFoot(first, last[first], at.w[other] + along * left[first] / speed[other],
                               limits[other].GetLowParam(), limits[other].GetHighParam());
        end.gap = At(0, end.w[0]).DistanceTo(At(1, end.w[1]));
        return end;
      };
      const int first = left[1] < left[0];
      Place& end = ends[way > 0];
      end = getEnd(first);
      if (end.gap > tangential) end = getEnd(1 - first);  // curves change their speed
    }
    const auto isSame = [&](int k) {
      return std::fabs(ends[k].w[0] - parted[k].w[0]) <= nothing && std::fabs(ends[k].w[1] - parted[k].w[1]) <= nothing;
    };
    if ((isSame(0) && isSame(1)) || !RunTogether(ends[0], ends[1])) {  // they may part before, as at a corner
      const VekCurve* const curves[2] = {curve[0], curve[1]};
      std::copy(ends, ends + 2, parted);
      double part[2][2] = {{at.w[0], at.w[1]}, {at.w[0], at.w[1]}};
      if (!VekContactProfile::FindSharedPart(curves, limits, confusion, part[0], part[1])) continue;
      for (const int i : {0, 1}) ends[i] = {{part[i][0], part[i][1]}, At(0, part[i][0]).DistanceTo(At(1, part[i][1]))};
      if (!RunTogether(ends[0], ends[1])) continue;
    }
    shared.push_back({ends[0], ends[1]}), boxes.Add(GetBox(shared.back()));
    for (const Place& end : ends)
      if (std::none_of(points.begin(), points.end(), [&](const Place& known) {
            return std::fabs(known.w[0] - end.w[0]) * speed[0] <= extremity &&
                   std::fabs(known.w[1] - end.w[1]) * speed[1] <= extremity;
          }))
        points.push_back(end);
  }
}

// Neighbours along the first curve between which the curves run together bound a confusion. It grows over as many
// places as it can. Curves that come back share several ones between the same places: the ways along both then tell
// which places belong together.
void State::FindConfusions() {
  const bool areMany = points.size() > kFew;
  std::vector<bool> isInside = JoinPlaces(areMany && GetReturning().DoBoth());
  if (!areMany && points.size() > 2 && !confusions.empty() && GetReturning().DoBoth()) isInside = JoinPlaces(true);
  size_t k = 0;
  std::erase_if(points, [&](const Place&) { return isInside[k++]; });
  AddStretchesSideBySide();
}

// Curves that keep a small distance may share more than their nearest places tell.
void State::AddStretchesSideBySide() {
  if (sideBySide->IsEmpty()) return;
  const std::vector<std::vector<VekArcsSideBySide::Stretch>> stretches = sideBySide->Join(GetReturning());
  if (stretches.empty()) return;
  VekGrowingBoxes known, added;
  for (const Confusion& found : confusions) known.Add(GetBox(found));
  std::vector<bool> isPart(confusions.size(), false);
  std::vector<Confusion> others;
  for (const std::vector<VekArcsSideBySide::Stretch>& stretch : stretches) {
    const auto getPlace = [&](const double w[2]) { return Place{{w[0], w[1]}, At(0, w[0]).DistanceTo(At(1, w[1]))}; };
    Confusion found{getPlace(stretch.front().from), getPlace(stretch.back().to)};
    bool isKnown = false;
    for (bool hasGrown = true; hasGrown && !isKnown;) {
      hasGrown = false;
      known.VisitMeeting(GetBox(found), [&](int i) {
        const size_t k = static_cast<size_t>(i);
        if (isPart[k]) return;
        if (!isKnown && Holds(confusions[k], found))
          isKnown = true;
        else if (Holds(found, confusions[k]))
          isPart[k] = true;
        else if (!isKnown && GrowOver(found, confusions[k]))
          isPart[k] = hasGrown = true;
      });
    }
    if (!isKnown) others.push_back(found), added.Add(GetBox(found));
  }
  size_t k = 0;
  std::erase_if(confusions, [&](const Confusion&) { return isPart[k++]; });
  std::erase_if(points, [&](const Place& place) {
    return added.FindNear(VekMathPoint(place.w[0], place.w[1], 0), GetReach(place),
                          [&](int i) { return IsInside(others[static_cast<size_t>(i)], place); });
  });
  confusions.insert(confusions.end(), others.begin(), others.end());
  std::stable_sort(confusions.begin(), confusions.end(),
                   [](const Confusion& a, const Confusion& b) { return a.start.w[0] < b.start.w[0]; });
}

// Whether one stretch runs along another one as a part of it, but for what corners leave open.
bool State::Holds(const Confusion& outer, const Confusion& inner) const {
  constexpr double kCorner = 10;  // tolerances
  const double ends[2][2] = {{outer.start.w[0], outer.start.w[1]}, {outer.end.w[0], outer.end.w[1]}};
  for (const int c : {0, 1}) {
    const auto [low, high] = std::minmax(ends[0][c], ends[1][c]);
    if ((ends[1][c] - ends[0][c]) * (inner.end.w[c] - inner.start.w[c]) <= 0) return false;
    for (const double w : {inner.start.w[c], inner.end.w[c]})
      if ((w < low && GetLength(c, low, w) > kCorner * confusion) ||
          (w > high && GetLength(c, high, w) > kCorner * confusion))
        return false;
  }
  return GetReturning().IsOn(ends, inner.start.w) && GetReturning().IsOn(ends, inner.end.w);
}

// Puts two stretches together where each goes on beyond an end of the other. Returns whether they do.
bool State::GrowOver(Confusion& found, const Confusion& other) const {
  constexpr double kCorner = 10;  // tolerances: those that share less only meet at a corner
  const Place &first = found.start.w[0] < other.start.w[0] ? other.start : found.start,
              &last = found.end.w[0] < other.end.w[0] ? found.end : other.end;
  const double sense = found.end.w[1] - found.start.w[1];
  if (sense * (other.end.w[1] - other.start.w[1]) <= 0) return false;
  if (last.w[0] <= first.w[0] || sense * (last.w[1] - first.w[1]) <= 0) return false;
  for (const int c : {0, 1})
    if (GetLength(c, first.w[c], last.w[c]) <= kCorner * confusion) return false;
  const double ends[2][2] = {{found.start.w[0], found.start.w[1]}, {found.end.w[0], found.end.w[1]}};
  if (!GetReturning().IsOn(ends, other.start.w) || !GetReturning().IsOn(ends, other.end.w)) return false;
  found = {found.start.w[0] < other.start.w[0] ? found.start : other.start,
           found.end.w[0] < other.end.w[0] ? other.end : found.end};
  return true;
}

std::vector<bool> State::JoinPlaces(bool byWay) {
  constexpr double kShort = 10;  // tolerances: within so few, a curve runs beside itself at each corner
  // Places that the ways put together lie on one stretch as far as it goes, but for some that corners put there, too.
  constexpr int kMostMisses = 8;
  confusions.clear();
  const size_t n = points.size();
  std::vector<bool> isInside(n, false), isEnd(n, false), isJoined[2] = {isInside, isInside};
  const std::vector<std::array<int, 2>> parts = GetParts();
  std::map<std::array<int, 3>, std::vector<size_t>> neighbours[2];
  std::vector<int> rows[2];
  for (const int against : {0, 1}) {
    rows[against] = byWay ? GetRows(against ? -1 : 1) : std::vector<int>(n, 0);
    for (size_t i = 0; i < n; ++i) neighbours[against][{parts[i][0], parts[i][1], rows[against][i]}].push_back(i);
  }
  double reached = 0;  // by the stretches so far, on the first curve
  std::vector<double> ways[2];
  if (n > kFew)
    for (const int c : {0, 1})
      for (const Place& place : points) ways[c].push_back(GetReturning().GetWay(c, place.w[c]));
  // Curves that run together are equally long, but for those that waver. One that turns back on the other is longer.
  const auto areEven = [&](size_t from, size_t to) {
    if (ways[0].empty()) return true;
    constexpr double kEven = 0.01;
    const double way[] = {std::fabs(ways[0][to] - ways[0][from]), std::fabs(ways[1][to] - ways[1][from])};
    return std::fabs(way[0] - way[1]) <= std::max(kShort * confusion, kEven * way[0]);
  };
  for (size_t i = 0; i < n; ++i) {
    if (isInside[i] && !isEnd[i] && !byWay) continue;
    for (const int against : {0, 1}) {
      if (isJoined[against][i]) continue;
      size_t last = i;
      const std::vector<size_t>& others = neighbours[against][{parts[i][0], parts[i][1], rows[against][i]}];
      int misses = 0;
      for (auto j = std::upper_bound(others.begin(), others.end(), i);
           j != others.end() && (!byWay || misses < kMostMisses); ++j) {
        if (!areEven(last, *j)) continue;
        const double from = points[last].w[1], to = points[*j].w[1];
        if ((against ? to > from : to < from) && GetLength(1, from, to) > extremity) continue;
        if (RunTogether(points[last], points[*j]))
          last = *j, misses = 0;
        else
          ++misses;
      }
      const Confusion found{points[i], points[last]};
      const auto isHeldBy = [&](const Confusion& known) {
        return IsInside(known, found.start) && IsInside(known, found.end);
      };
      const bool isCorner = GetLength(0, found.start.w[0], found.end.w[0]) <= kShort * confusion;
      const bool isBeyond =
          confusions.empty() || (found.end.w[0] > reached && GetLength(0, reached, found.end.w[0]) > extremity);
      if (last == i ||
          ((!byWay || isCorner) && !isBeyond && std::any_of(confusions.begin(), confusions.end(), isHeldBy)))
        continue;
      if (byWay)
        for (auto j = std::lower_bound(others.begin(), others.end(), i); j != others.end() && *j <= last; ++j)
          isJoined[against][*j] = true;
      const auto isBeside = [&](size_t k, double end) { return GetLength(0, end, points[k].w[0]) <= extremity; };
      // A curve that goes round another time begins at the closing point of the other one again.
      const auto isOtherEnd = [&](const Place& place) {
        for (const Place* end : {&found.start, &found.end})
          for (const int c : {0, 1})
            if (GetLength(c, end->w[c], place.w[c]) <= extremity &&
                GetLength(1 - c, end->w[1 - c], place.w[1 - c]) > kShort * confusion)
              return true;
        return false;
      };
      const auto mark = [&](size_t k) {
        if (!IsInside(found, points[k])) return;
        isInside[k] = true;
        if (isOtherEnd(points[k])) isEnd[k] = true;
      };
      for (size_t k = i; k > 0 && isBeside(k - 1, found.start.w[0]); --k) mark(k - 1);
      for (size_t k = i; k < n && (k <= last || isBeside(k, found.end.w[0])); ++k) mark(k);
      reached = confusions.empty() ? found.end.w[0] : std::max(reached, found.end.w[0]);
      isEnd[i] = isEnd[last] = true;
      confusions.push_back(found);
    }
  }
  return isInside;
}

// Two places of one stretch are equally far from each other on both curves, which run in one sense or against each
// other. Gives places that may be on one stretch the same number.
std::vector<int> State::GetRows(int sense) const {
  constexpr double kFar = 5;  // tolerances
  std::vector<std::pair<double, size_t>> ways;
  for (size_t i = 0; i < points.size(); ++i)
    ways.emplace_back(GetReturning().GetWay(0, points[i].w[0]) - sense * GetReturning().GetWay(1, points[i].w[1]), i);
  std::sort(ways.begin(), ways.end());
  std::vector<int> rows(points.size());
  for (size_t k = 1; k < ways.size(); ++k)
    rows[ways[k].second] = rows[ways[k - 1].second] + (ways[k].first - ways[k - 1].first > kFar * confusion);
  return rows;
}

const VekReturningCurves& State::GetReturning() const {
  if (!returning) {
    const VekCurve* const curves[2] = {curve[0], curve[1]};
    returning = std::make_unique<VekReturningCurves>(configuration.Get(), curves, limits, confusion);
  }
  return *returning;
}

// Gives each place the numbers of the parts of both curves on which it lies. Between two parts the curves are apart
// somewhere, and so don't run together from one to the other: it is tried at the ends of arcs between them, or else
// halfway.
std::vector<std::array<int, 2>> State::GetParts() const {
  std::vector<std::array<int, 2>> parts(points.size(), {0, 0});
  if (points.size() <= kFew) return parts;
  for (int c = 0; c < 2; ++c) {
    std::vector<double> breaks;
    VekAddFormulaBreaks(curve[c].Get(), limits[c].GetLowParam(), limits[c].GetHighParam(), breaks);
    std::sort(breaks.begin(), breaks.end());
    const int other = 1 - c;
    std::optional<VekLongArc> single;  // the other curve, if it has no more than one arc
    if (curve[other]->GetNumberOfArcs() == 1) {
      const VekCrvParam low = limits[other].GetLow(), high = limits[other].GetHigh();
      VekArcStretch whole{low.GetArc(), low.GetLocalParam(), high.GetLocalParam(), {}};
      curve[other]->GetBoundingBox(limits[other], whole.box);
      single.emplace(curve[other].Get(), whole);
    }
    const auto isApart = [&](double w) {
      constexpr double kForRounding = 1.01;
      const VekMathPoint place = At(c, w);
      if (single) return single->FindNear(VekMathBox(place, place), kForRounding * confusion, false).empty();
      if (IsOnAnArc(other, place)) return false;
      VekDistanceMinPtCrvCx2 nearest(factory, configuration.Get(), place, curve[other].Get(), limits[other]);
      nearest.Run();
      return nearest.GetDistance() > kForRounding * confusion;
    };
    std::vector<size_t> order(points.size());
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(), [&](size_t a, size_t b) { return points[a].w[c] < points[b].w[c]; });
    for (size_t k = 1; k < order.size(); ++k) {
      const double from = points[order[k - 1]].w[c], to = points[order[k]].w[c];
      auto at = std::upper_bound(breaks.begin(), breaks.end(), from);
      bool areApart = (at == breaks.end() || *at >= to) && isApart((from + to) / 2);
      for (; !areApart && at != breaks.end() && *at < to; ++at)
        if ((areApart = isApart(*at))) break;
      parts[order[k]][c] = parts[order[k - 1]][c] + areApart;
    }
  }
  return parts;
}

// Whether a curve passes a place within the tolerance. It may do so thousands of times, and one is enough.
bool State::IsOnAnArc(int side, const VekMathPoint& place) const {
  bool isFound = false;
  const double square = confusion * confusion;
  curve[side]->VisitArcsNear(
      place, limits[side].GetLow().GetArc(), limits[side].GetHigh().GetArc(), square, [&](int arc) {
        VekCrvLimits span;
        curve[side]->GetInternalArcLimits(arc, span);
        if (span.SetToIntersection(limits[side]) != 0) return true;
        VekDistanceMinPtCrvCx2 nearest(factory, configuration.Get(), place, curve[side].Get(), span);
        nearest.Run();
        isFound = nearest.GetDistance() <= confusion;
        return !isFound;
      });
  return isFound;
}

bool State::IsInside(const Confusion& found, const Place& place) const {
  for (int c = 0; c < 2; ++c) {
    const double w = place.w[c], low = std::min(found.start.w[c], found.end.w[c]),
                 high = std::max(found.start.w[c], found.end.w[c]);
    if ((w < low && GetLength(c, low, w) > extremity) || (w > high && GetLength(c, high, w) > extremity)) return false;
  }
  return true;
}

bool State::RunTogether(const Place& from, const Place& to) const {
  if (!(to.w[0] - from.w[0] > GetTolerance().Epsg()) || std::fabs(to.w[1] - from.w[1]) <= GetTolerance().Epsg())
    return false;
  const auto isNear = [&](int c, double w, double* foot = nullptr) {
    const int other = 1 - c;
    const double ratio = (w - from.w[c]) / (to.w[c] - from.w[c]),
                 guess = from.w[other] + ratio * (to.w[other] - from.w[other]),
                 there = GetFoot(c, w, guess, from.w[other], to.w[other]);
    if (foot) *foot = there;
    return At(c, w).DistanceTo(At(other, there)) <= confusion;
  };
  constexpr int kSamples = 9;
  for (int i = 0; i < kSamples; ++i) {
    // The middle comes first: that rejects most curves at once.
    const int k = (i + kSamples / 2) % kSamples;
    const double ratio = 0.5 - 0.5 * std::cos((2 * k + 1) * VekPI / (2 * kSamples));
    // Checks both curves: one of them may make a loop between two places that are one on the other.
    for (int c = 0; c < 2; ++c)
      if (!isNear(c, from.w[c] + ratio * (to.w[c] - from.w[c]))) return false;
  }
  for (int c = 0; c < 2; ++c) {
    if (curve[c]->GetNumberOfArcs() < 2) continue;
    const int other = 1 - c;
    const std::vector<double> places = VekSpreadOverArcs(curve[c], from.w[c], to.w[c], 1);
    double last = from.w[other];
    for (size_t i = 1; i + 1 < places.size(); ++i) {
      double foot;
      if (!isNear(c, places[i], &foot)) return false;
      const bool turnsBack = (foot - last) * (to.w[other] - from.w[other]) < 0;  // on its own line
      if (turnsBack && GetLength(other, last, foot) > extremity) return false;
      last = foot;
    }
  }
  return true;
}

// The place of the other curve nearest to one of this side, from a guess, between two bounds.
double State::GetFoot(int side, double w, double guess, double bound1, double bound2) const {
  return VekFindFoot(*curve[1 - side], At(side, w), guess, std::min(bound1, bound2), std::max(bound1, bound2),
                     1e-3 * confusion);
}

void State::Stabilize() {
  std::erase_if(confusions, [&](const Confusion& found) {
    const auto param = [&](int side, const Place& place) { return GetParam(side, place.w[side]); };
    VekCrvCrvSolution record(factory, configuration.Get(), nullptr, const_cast<VekPCurve*>(curve[0].Get()),
                             const_cast<VekPCurve*>(curve[1].Get()), limits[0], limits[1], param(0, found.start),
                             param(1, found.start), param(0, found.end), param(1, found.end), 1);
    VekBoolean isPoint, isAmbiguous;
    VekCrvParam on1, on2;
    record.EvaluateExtremityConfusion(isPoint, isAmbiguous, on1, on2);
    if (isPoint) points.push_back({{on1.GetParam(), on2.GetParam()}, 0});
    return isPoint != 0;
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
