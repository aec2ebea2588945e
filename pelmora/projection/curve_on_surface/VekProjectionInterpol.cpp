#include "VekProjectionInterpol.h"

#include <algorithm>
#include <cmath>

#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekProjectionPair.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

constexpr double kGoodArc = 0.3;   // resolutions from the branch
constexpr double kGoodTurn = 0.1;  // see MeasureTurn

VekMathPoint EvalFoot(const VekProjectionPair& pair, const double* even) {
  const double x[3] = {even[0] * pair.units[0], even[1] * pair.units[1], even[2] * pair.units[2]};
  return pair.EvalFoot(x);
}

// Beside a singular place of the branch, its second derivatives grow beyond all bounds, and arcs that follow them swing
// far out between two close places. They are limited to the turn that an arc can make between its ends.
void LimitBend(const double* first, double* second, double chord, double length) {
  constexpr double kMostBend = 8;  // change of the speed along an arc, in speeds; 2 beside a cusp
  const double bend = std::hypot(second[0], second[1]);
  const double most = kMostBend * std::max(std::hypot(first[0], first[1]) * length, chord) / (length * length);
  for (const int k : {0, 1})
    if (bend > most) second[k] *= most / bend;
}

double GetDistance(const double* a, const double* b) { return std::hypot(b[0] - a[0], b[1] - a[1], b[2] - a[2]); }

// An arc of a circle with this chord and these tangents.
double GetArcLength(const double* a, const double* ta, const double* b, const double* tb) {
  const double cosine = std::clamp(ta[0] * tb[0] + ta[1] * tb[1] + ta[2] * tb[2], -1., 1.);
  return GetDistance(a, b) * (1 + (1 - cosine) / 12);
}

}  // namespace

VekProjectionInterpol::VekProjectionInterpol(const VekProjectionPair& pair, const VekMathIntervalND& domain,
                                             double tolerance)
    : VekMathCleverInterpol(pair.configuration.Get(), 3, pair.system.get(), pair.ToEven(domain), tolerance * tolerance,
                            pair.resolution * pair.resolution, pair.tolerance),
      pair_(pair),
      wide_(pair.ToEven(pair.wide)) {}

int VekProjectionInterpol::Run(const VekMathSetOfPointsNDWithVectors& track, VekMathSetOfPointsND& params,
                               VekMathSetOfPointsND& values, VekMathSetOfPointsND& firstDerivs,
                               VekMathSetOfPointsND& secondDerivs) {
  const VekMathSetOfPointsNDWithVectors even = MoveToBranch(pair_.ToEven(track));
  const int answer = VekMathCleverInterpol::Run(even, params, values, firstDerivs, secondDerivs);
  if (answer == 0) Mend(even, params, values, firstDerivs, secondDerivs);
  for (VekMathSetOfPointsND* set : {&values, &firstDerivs, &secondDerivs})
    for (int i = 0; i < set->GetNumberOfPoints(); ++i)
      for (int k = 0; k < 3; ++k) set->SetCoordAtPoint(i, k, (*set)[i][k] * pair_.units[k]);
  return answer;
}

// Beside a pole the march is exact in space only: places within the resolution may lie far apart in a direction that
// matters there.
VekMathSetOfPointsNDWithVectors VekProjectionInterpol::MoveToBranch(const VekMathSetOfPointsNDWithVectors& track) {
  const int n = track.GetNumberOfPoints();
  whole_ = 0;
  for (int i = 1; i < n; ++i) whole_ += EvalFoot(pair_, track[i - 1]).DistanceTo(EvalFoot(pair_, track[i]));
  VekMathSetOfPointsNDWithVectors exact(3, n);
  for (int i = 0; i < n; ++i) {
    double x[3], along[3], tangent[3];
    track.GetPointWithVector(i, x, along);
    if (i > 0 && i + 1 < n && IsBesidePole(x) && MoveToBranch(x) && system_->EvalTangent(x, tangent) == VekMathOK) {
      const double cosine = tangent[0] * along[0] + tangent[1] * along[1] + tangent[2] * along[2];
      for (int k = 0; k < 3; ++k) along[k] = cosine < 0 ? -tangent[k] : tangent[k];
    } else {
      track.GetPoint(i, x);
    }
    exact.AddPointWithVector(x, along);
  }
  return exact;
}

bool VekProjectionInterpol::IsBesidePole(const double* x) const {
  constexpr double kBeside = 0.1;  // of the branch
  return std::any_of(pair_.poles.begin(), pair_.poles.end(), [&](const VekProjectionPair::Pole& pole) {
    return pole.point.DistanceTo(EvalFoot(pair_, x)) <= kBeside * whole_;
  });
}

void VekProjectionInterpol::Mend(const VekMathSetOfPointsNDWithVectors& track, VekMathSetOfPointsND& params,
                                 VekMathSetOfPointsND& values, VekMathSetOfPointsND& firstDerivs,
                                 VekMathSetOfPointsND& secondDerivs) {
  const int n = params.GetNumberOfPoints();
  std::vector<Knot> knots(static_cast<size_t>(n));
  for (int i = 0; i < n; ++i) {
    Knot& knot = knots[static_cast<size_t>(i)];
    values.GetPoint(i, knot.x), firstDerivs.GetPoint(i, knot.first), secondDerivs.GetPoint(i, knot.second);
    for (const int j : {i - 1, i})  // the arcs before and behind
      if (j >= 0 && j + 1 < n)
        LimitBend(knot.first, knot.second, std::hypot(values[j + 1][0] - values[j][0], values[j + 1][1] - values[j][1]),
                  params[j + 1][0] - params[j][0]);
  }
  worst_ = 0;
  std::vector<Arc> arcs;
  for (size_t i = 0; i + 1 < knots.size(); ++i)
    AddArcs(track, knots[i], knots[i + 1], params[int(i) + 1][0] - params[int(i)][0], {}, arcs);
  for (VekMathSetOfPointsND* set : {&params, &values, &firstDerivs, &secondDerivs}) set->Reset();
  double at = 0;
  const auto add = [&](const Knot& knot) {
    params.AddPoint(&at), values.AddPoint(knot.x), firstDerivs.AddPoint(knot.first), secondDerivs.AddPoint(knot.second);
  };
  add(knots.front());
  for (const Arc& arc : arcs) at += arc.length, add(arc.end);
}

void VekProjectionInterpol::AddArcs(const VekMathSetOfPointsNDWithVectors& track, const Knot& from, const Knot& to,
                                    double length, const Halving& former, std::vector<Arc>& arcs) {
  constexpr double kShort = 0.5;  // resolutions
  constexpr int kMostHalvings = 16, kMostIdle = 6;
  Halving now{former.depth + 1};
  now.error = MeasureArc(from, to, length);
  if (now.error > kGoodArc * pair_.resolution) {  // the track may have turned aside between them
    const double direct = GetArcLength(from.x, from.first, to.x, to.first), error = MeasureArc(from, to, direct);
    if (error < now.error) now.error = error, length = direct;
  }
  if (now.error > 0.5 * former.error) now.idle = former.idle + 1;
  Knot middle;
  const bool isNear = now.error <= kGoodArc * pair_.resolution;
  if (isNear) now.turn = MeasureTurn(from, to, length);
  if ((isNear && now.turn <= kGoodTurn) || now.depth > kMostHalvings || now.idle > kMostIdle ||
      GetDistance(from.x, to.x) <= kShort * pair_.resolution || !FindKnotBetween(track, from, to, middle)) {
    worst_ = std::max(worst_, now.error);
    arcs.push_back({to, length});
    return;
  }
  const double halves[2] = {GetArcLength(from.x, from.first, middle.x, middle.first),
                            GetArcLength(middle.x, middle.first, to.x, to.first)};
  LimitBend(middle.first, middle.second, std::hypot(middle.x[0] - from.x[0], middle.x[1] - from.x[1]), halves[0]);
  LimitBend(middle.first, middle.second, std::hypot(to.x[0] - middle.x[0], to.x[1] - middle.x[1]), halves[1]);
  AddArcs(track, from, middle, halves[0], now, arcs);
  AddArcs(track, middle, to, halves[1], now, arcs);
}

// How far the arc is from the branch, as a length on the surface.
double VekProjectionInterpol::MeasureArc(const Knot& from, const Knot& to, double length) {
  constexpr double kLost = 1000;  // resolutions
  ComputeQuintic(from.x, from.first, from.second, to.x, to.first, to.second, length);
  double worst = 0;
  for (const double share : {0.5, 0.2, 0.8, 0.07, 0.93, 0.35, 0.65}) {
    double x[3];
    EvalQuintic(share * length, x);
    const double raw[3] = {x[0] * pair_.units[0], x[1] * pair_.units[1], x[2] * pair_.units[2]};
    const double miss = pair_.GetMiss(raw);
    if (miss <= kGoodArc * pair_.resolution) continue;
    worst = std::max(worst, MoveToBranch(x) ? pair_.EvalFoot(raw).DistanceTo(EvalFoot(pair_, x)) : miss);
    if (!(worst <= kLost * pair_.resolution)) return HUGE_VAL;
  }
  return worst;
}

// By how much the direction of the arc in space strays from that of the branch, as a share of what lets parallels fold
// that are as far away as the branch is long. Only beside poles.
double VekProjectionInterpol::MeasureTurn(const Knot& from, const Knot& to, double length) {
  constexpr double kShort = 0.02, kBeside = 0.1;  // resolutions
  constexpr double kNoise = 20;                   // an arc turns by so many times what its ends are off, by its length
  const double chord = EvalFoot(pair_, from.x).DistanceTo(EvalFoot(pair_, to.x));
  if (chord <= kShort * pair_.resolution || (!IsBesidePole(from.x) && !IsBesidePole(to.x))) return 0;
  const auto getWay = [&](const double* x, const double* along) {
    VekMathVector sides[2];
    pair_.surface->EvalFirstDeriv(pair_.surface->CreateParam(x[0] * pair_.units[0], x[1] * pair_.units[1]), sides[0],
                                  sides[1]);
    const VekMathVector way = sides[0] * (along[0] * pair_.units[0]) + sides[1] * (along[1] * pair_.units[1]);
    return way / way.Norm();
  };
  ComputeQuintic(from.x, from.first, from.second, to.x, to.first, to.second, length);
  double most = 0, noise = 0;
  for (const double share : {0.5, 0.2, 0.8}) {
    double x[3], along[3], tangent[3];
    EvalQuintic(share * length, x, along);
    const VekMathVector own = getWay(x, along);
    if (!MoveToBranch(x) || system_->EvalTangent(x, tangent) != VekMathOK) return 0;
    const VekMathVector way = getWay(x, tangent);
    most = std::max(most, (own ^ way).Norm());
    // Rounding has its part in where the branch is: from beside, another place of it is found.
    const VekMathPoint place = EvalFoot(pair_, x);
    for (const int k : {0, 1}) {
      double beside[3] = {x[0], x[1], x[2]};
      beside[k] += kBeside * pair_.resolution;
      if (MoveToBranch(beside)) noise = std::max(noise, ((EvalFoot(pair_, beside) - place) ^ way).Norm());
    }
  }
  return most * chord <= kNoise * noise ? 0 : most * whole_ / chord;
}

// By least corrections. False when they do not become smaller.
bool VekProjectionInterpol::MoveToBranch(double* x) {
  constexpr int kMostSteps = 12;
  constexpr double kExact = 1e-5;  // resolutions
  VekMathNxNFullMatrix J(3);
  double before = HUGE_VAL;
  for (int i = 0; i < kMostSteps; ++i) {
    double f[3], products[3] = {0, 0, 0}, square = 0;
    system_->Eval(x, f, &J);
    for (int k = 0; k < 3; ++k) {
      const double a = J.GetCoef(0, k), b = J.GetCoef(1, k);
      products[0] += a * a, products[1] += a * b, products[2] += b * b;
    }
    const double determinant = products[0] * products[2] - products[1] * products[1];
    if (!(determinant > 0)) return false;
    const double parts[2] = {(products[1] * f[1] - products[2] * f[0]) / determinant,
                             (products[1] * f[0] - products[0] * f[1]) / determinant};
    for (int k = 0; k < 3; ++k) {
      const double step = parts[0] * J.GetCoef(0, k) + parts[1] * J.GetCoef(1, k);
      x[k] += step, square += step * step;
    }
    if (square <= kExact * kExact * pair_.resolution * pair_.resolution) return true;
    if (!(square <= before)) return false;
    before = square;
  }
  return false;
}

// The middle place of the track between two knots; where there is none, the middle of the branch between them.
bool VekProjectionInterpol::FindKnotBetween(const VekMathSetOfPointsNDWithVectors& track, const Knot& from,
                                            const Knot& to, Knot& knot) {
  double best = 0, normal[3], offset = 0;
  for (int i = 1; i + 1 < track.GetNumberOfPoints(); ++i) {
    if (track[i][2] <= from.x[2] || track[i][2] >= to.x[2]) continue;
    const double inside = std::min(GetDistance(from.x, track[i]), GetDistance(track[i], to.x));
    if (inside > best) best = inside, track.GetPoint(i, knot.x);
  }
  for (int k = 0; k < 3; ++k) normal[k] = to.x[k] - from.x[k];
  if (best < 0.1 * GetDistance(from.x, to.x)) {
    for (int k = 0; k < 3; ++k) knot.x[k] = 0.5 * (from.x[k] + to.x[k]), offset -= normal[k] * knot.x[k];
    if (system_->SolveOnHyperPlane(wide_, normal, offset, knot.x) != VekMathOK) return false;
  }
  if (system_->EvalTangent(knot.x, knot.first) != VekMathOK) return false;
  if (normal[0] * knot.first[0] + normal[1] * knot.first[1] + normal[2] * knot.first[2] < 0)
    for (double& value : knot.first) value = -value;
  ComputeDataAtPoint(knot.x, knot.first, knot.second);
  return knot.x[2] > from.x[2] && knot.x[2] < to.x[2];
}

void VekProjectionInterpol::Get3DPosition(const double* X, VekMathPoint& point) { point = EvalFoot(pair_, X); }
