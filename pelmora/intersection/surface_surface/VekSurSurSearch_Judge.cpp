// Whether two parts hold a place that is searched, and where it lies.

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "VekCellGap.h"
#include "VekCommonNormal.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSmallLinear.h"
#include "VekSurSurPair.h"
#include "VekSurSurSearch.h"
#include "VekSurface.h"

// Whether the pair holds no solution, exactly one, or perhaps more: by a step of Newton's method whose error is known.
VekSurSurSearch::Verdict VekSurSurSearch::Judge(const Cell& a, const Cell& b, const Condition& condition, double* x,
                                                Room& room) const {
  const Verdict verdict = JudgeStep(a, b, condition, x, room);
  return verdict == kOne ? Settle(a, b, condition, x) : verdict;
}

// With `kOne` there may still be none, and `x` is near the place.
VekSurSurSearch::Verdict VekSurSurSearch::JudgeStep(const Cell& a, const Cell& b, const Condition& condition, double* x,
                                                    Room& room) const {
  VekRange J[4][4], f[4];
  for (int i = 0; i < 3; ++i) {
    J[i][0] = a.first[0].c[i], J[i][1] = a.first[1].c[i];
    J[i][2] = -1. * b.first[0].c[i], J[i][3] = -1. * b.first[1].c[i];
    f[i].m = a.P[i] - b.P[i];
  }
  const double c[4] = {a.c[0], a.c[1], b.c[0], b.c[1]}, h[4] = {a.h[0], a.h[1], b.h[0], b.h[1]};
  if (condition.fixed >= 0) {
    J[3][condition.fixed].m = 1;
  } else {
    const VekRange3 along = Mix(slant_[0], a.first[0], slant_[1], a.first[1]), normal = Cross(b.first[0], b.first[1]);
    const VekRange turn = Dot(normal, along);
    constexpr double kRounding = 1 + 1e-9;
    // Of flat parts the tangents have no range, but rounding.
    double lengths[2] = {};
    for (int k = 0; k < 3; ++k) lengths[0] += std::fabs(normal.c[k].m), lengths[1] += std::fabs(along.c[k].m);
    const double rounding = 1e-10 * lengths[0] * lengths[1];
    if (std::fabs(turn.m) > turn.r * kRounding + rounding) return kNothing;
    J[3][0] = Dot(normal, Mix(slant_[0], a.second[0], slant_[1], a.second[1]));
    J[3][1] = Dot(normal, Mix(slant_[0], a.second[1], slant_[1], a.second[2]));
    J[3][2] = Dot(Cross(b.second[0], b.first[1]) + Cross(b.first[0], b.second[1]), along);
    J[3][3] = Dot(Cross(b.second[1], b.first[1]) + Cross(b.first[0], b.second[2]), along);
    f[3].m = turn.m;
    double reach = 0;
    for (int k = 0; k < 4; ++k) reach += (std::fabs(J[3][k].m) + J[3][k].r) * h[k];
    if (std::fabs(turn.m) > reach * kRounding + rounding) return kNothing;
  }
  double matrix[16], inverse[16], step[4];
  for (int i = 0; i < 4; ++i)
    for (int k = 0; k < 4; ++k) matrix[4 * i + k] = J[i][k].m;
  VekMathSmallLu lu;
  constexpr double kLostRank = 1e-8;  // beyond it rounding errors would decide
  if (!lu.Factor(4, matrix) || lu.PivotRatio() < kLostRank) return kOpen;
  for (int k = 0; k < 4; ++k) {
    double unit[4] = {}, column[4];
    unit[k] = 1;
    lu.Solve(unit, column);
    for (int i = 0; i < 4; ++i) inverse[4 * i + k] = column[i];
  }
  double radii[4];
  for (int i = 0; i < 4; ++i) {
    radii[i] = 0;
    for (int k = 0; k < 4; ++k) radii[i] += J[i][k].r * h[k];
  }
  bool isOneAtMost = true, hasNone = false;
  double mostApart = 0;  // in half widths
  for (int i = 0; i < 4; ++i) {
    double error = 0, apart = 0;
    step[i] = 0;
    if (i == condition.fixed) continue;  // it has its value: where a line hardly rises, rounding would move it
    for (int k = 0; k < 4; ++k)
      step[i] -= inverse[4 * i + k] * f[k].m, error += std::fabs(inverse[4 * i + k]) * radii[k];
    // Where the surfaces only come near each other they have one normal, too, and a gap of up to a resolution.
    for (int k = 0; k < 3; ++k) apart += std::fabs(inverse[4 * i + k]) * pair_.resolution;
    const double reach = error + 1e-9 * (std::fabs(c[i]) + h[i]) + margin_ / pair_.speed[i];
    if (std::fabs(step[i]) > h[i] + reach + apart) return kNothing;
    hasNone |= std::fabs(step[i]) > h[i] + reach;
    room.low[i] = c[i] + step[i] - reach - apart, room.high[i] = c[i] + step[i] + reach + apart;
    isOneAtMost &= error <= 0.5 * h[i] || i == condition.fixed;
    mostApart = std::max(mostApart, apart / h[i]);
  }
  // Then a step from one place to another is at most twice as long as the tangents tell.
  if (isOneAtMost && condition.fixed >= 0) room.mostOfLine = 4 * mostApart * h[condition.fixed ^ 1];
  if (hasNone) return kNone;
  if (!isOneAtMost) return kOpen;
  for (int i = 0; i < 4; ++i) x[i] = c[i] + std::clamp(step[i], -h[i], h[i]);
  return kOne;
}

// The same for parts that lie side by side, by how the gap between them changes. What lies in a shared area as a whole
// has nothing else in common with the other part, however far that reaches; nor have parts beside such an area that
// have not come a resolution apart yet.
VekSurSurSearch::Verdict VekSurSurSearch::JudgeGap(Sheet& first, Sheet& second, const Pair& pair,
                                                   const Condition& condition, int shared, double* x,
                                                   Room& room) const {
  const Cell &a = first[pair.a], &b = second[pair.b];
  VekCellGap gap;
  if (!gap.Set(a, first.GetBend(pair.a), b, second.GetBend(pair.b), margin_)) return kOpen;
  if (shared > 0 || (shared == 0 && gap.KeepsWithin(pair_.resolution))) return kNothing;
  if (gap.IsApart(margin_)) return gap.IsApart(pair_.resolution) ? kNothing : kNone;
  const bool isLine = condition.fixed >= 0;
  const double line[2] = {condition.fixed % 2 ? 1. : 0., condition.fixed % 2 ? 0. : 1.};
  const VekCellGap::Slope slope = gap.GetSlopeAlong(isLine ? condition.fixed / 2 : 0, isLine ? line : slant_);
  const bool isSteep = std::fabs(slope.value.m) > slope.value.r;
  if (isLine != isSteep) return isLine ? kOpen : kNothing;  // on a line a steep gap vanishes once at most
  constexpr double kSlanted = 2;                            // the gap is not measured quite along the normals
  if (isLine) room.mostOfLine = 2 * kSlanted * pair_.resolution / (std::fabs(slope.value.m) - slope.value.r);
  double t[2] = {};
  if (!isLine) {
    const double* half = gap.GetHalfWidths();
    const VekRange J[2][2] = {{gap.GetSlope(0), gap.GetSlope(1)}, {slope.change[0], slope.change[1]}};
    const VekRange f[2] = {gap.GetGapAtCentre(), {slope.atCentre, slope.centreError}};
    const double determinant = J[0][0].m * J[1][1].m - J[0][1].m * J[1][0].m;
    // Where both parts lie in one plane, all slopes are rounding. Side by side they share a piece of border at most.
    constexpr double kLevel = 1e-10;
    const auto isLevel = [](const VekRange& slope) { return std::fabs(slope.m) + slope.r <= kLevel; };
    const bool areInOnePlane = isLevel(J[0][0]) && isLevel(J[0][1]);
    if (areInOnePlane && std::min(half[0], half[1]) <= margin_) return kNothing;
    if (determinant == 0 || areInOnePlane) return kOpen;
    const double inverse[2][2] = {{J[1][1].m / determinant, -J[0][1].m / determinant},
                                  {-J[1][0].m / determinant, J[0][0].m / determinant}};
    bool isOneAtMost = true;
    for (int i = 0; i < 2; ++i) {
      double error = 0, spread = 0;
      for (int k = 0; k < 2; ++k) {
        t[i] -= inverse[i][k] * f[k].m, error += std::fabs(inverse[i][k]) * f[k].r;
        spread += std::fabs(inverse[i][k]) * (J[k][0].r * half[0] + J[k][1].r * half[1]);
      }
      if (std::fabs(t[i]) > half[i] + error + spread + margin_) return kNone;
      isOneAtMost &= spread <= 0.5 * half[i];
    }
    if (!isOneAtMost) return kOpen;
  }
  gap.Locate(0, t, x), gap.Locate(1, t, x + 2);
  return Settle(a, b, condition, x);
}

// Where the surfaces hardly part, rounding moves a place along them, and one at a corner may come to lie outside. It is
// moved back when the surfaces meet there, too.
void VekSurSurSearch::MoveInside(double* x) const {
  double inside[4], way[4];
  for (int i = 0; i < 4; ++i) {
    inside[i] = std::clamp(x[i], pair_.domain.GetMin(i), pair_.domain.GetMax(i));
    way[i] = inside[i] - x[i];
  }
  const double length = pair_.ComputeLength(way);
  if (length == 0 || length > pair_.resolution) return;
  VekMathPoint places[2];
  VekMathVector u, v;
  for (int side = 0; side < 2; ++side) places[side] = pair_.EvalPoint(side, inside);
  pair_.surface[0]->EvalFirstDeriv(pair_.surface[0]->CreateParam(inside[0], inside[1]), u, v);
  const VekMathVector normal = u ^ v;
  constexpr double kOperations = 8;  // of each coordinate, on both surfaces
  const double farthest = std::max({std::fabs(places[0][0]), std::fabs(places[0][1]), std::fabs(places[0][2])});
  if (std::fabs((places[1] - places[0]) * normal) <= kOperations * DBL_EPSILON * farthest * normal.Norm())
    std::copy_n(inside, 4, x);
}

// Finds the only place that a pair may hold.
VekSurSurSearch::Verdict VekSurSurSearch::Settle(const Cell& a, const Cell& b, const Condition& condition,
                                                 double* x) const {
  if (!Polish(a, b, condition, x)) return kOpen;
  MoveInside(x);
  for (int i = 0; i < 4; ++i) {
    const Cell& cell = i < 2 ? a : b;
    const double c = cell.c[i % 2], h = cell.h[i % 2];
    const double slack = 1e-9 * (std::fabs(c) + h) + margin_ / pair_.speed[i];
    if (std::fabs(x[i] - c) > h + slack) return kNone;
    x[i] = std::clamp(x[i], pair_.domain.GetMin(i), pair_.domain.GetMax(i));
  }
  // Where a surface stands still on its border, steps there end without a solution.
  return pair_.ComputeGap(x) <= pair_.resolution ? kOne : kNone;
}

// Newton's method to rounding.
bool VekSurSurSearch::Polish(const Cell& a, const Cell& b, const Condition& condition, double* x) const {
  double last = 1e300;
  for (int n = 0; n < 20; ++n) {
    double p[18], q[18], f[4], J[16] = {}, step[4];
    pair_.surface[0]->EvalJet(a.i, a.j, x[0], x[1], 2, p);
    pair_.surface[1]->EvalJet(b.i, b.j, x[2], x[3], 2, q);
    for (int i = 0; i < 3; ++i) {
      f[i] = q[i] - p[i];
      J[4 * i] = p[3 + i], J[4 * i + 1] = p[6 + i], J[4 * i + 2] = -q[3 + i], J[4 * i + 3] = -q[6 + i];
    }
    if (condition.fixed >= 0) {
      J[12 + condition.fixed] = 1;
      f[3] = condition.value - x[condition.fixed];
    } else {
      const auto vector = [](const double* jet, int k, double factor) {
        return VekMathVector(factor * jet[3 * k], factor * jet[3 * k + 1], factor * jet[3 * k + 2]);
      };
      const double s = slant_[0], t = slant_[1];
      const VekMathVector along = vector(p, 1, s) + vector(p, 2, t), u = vector(q, 1, 1), v = vector(q, 2, 1);
      const VekMathVector normal = u ^ v;
      f[3] = -(normal * along);
      J[12] = normal * (vector(p, 3, 2 * s) + vector(p, 4, t)),
      J[13] = normal * (vector(p, 4, s) + vector(p, 5, 2 * t));
      J[14] = ((vector(q, 3, 2) ^ v) + (u ^ vector(q, 4, 1))) * along;
      J[15] = ((vector(q, 4, 1) ^ v) + (u ^ vector(q, 5, 2))) * along;
    }
    VekMathSmallLu lu;
    if (!lu.Factor(4, J)) return false;
    lu.Solve(f, step);
    for (int i = 0; i < 4; ++i) x[i] += step[i];
    const double length = pair_.ComputeLength(step);
    if (!(length < 1e300)) return false;
    if (length <= 1e-3 * margin_ && length > 0.25 * last) return true;  // rounding reached
    // On surfaces of large radii, rounding of the gap moves the place farther. Steps to a contact shrink, if slowly,
    // and where the surfaces go on in each other behind it, there is no gap to speak of.
    constexpr int kMany = 8;
    constexpr double kNoGap = 0.01;  // roundings
    if (n >= kMany && length <= margin_ && length >= last &&
        VekMathVector(f[0], f[1], f[2]).Norm() > kNoGap * pair_.system->GetRounding())
      return true;
    if (length == 0) return true;
    last = length;
  }
  return last <= 1e-3 * margin_;
}

// A turning point in or beside a pair too small to be halved, where a surface is almost singular and its bounds wide.
bool VekSurSurSearch::FindNear(const Cell& a, const Cell& b, double* x) const {
  const double c[4] = {a.c[0], a.c[1], b.c[0], b.c[1]};
  std::copy_n(c, 4, x);
  if (!Polish(a, b, {}, x)) return false;
  double away[4];
  for (int i = 0; i < 4; ++i) {
    x[i] = std::clamp(x[i], pair_.domain.GetMin(i), pair_.domain.GetMax(i));
    away[i] = x[i] - c[i];
  }
  return pair_.ComputeLength(away) <= 4 * smallest_ && pair_.ComputeGap(x) <= pair_.resolution;
}

// Whether the line keeps within the resolution of the other surface at the middle of its part: that place stays.
bool VekSurSurSearch::LiesOnLine(const Cell& a, const Cell& b, const Condition& condition, double* x) const {
  constexpr int kSteps = 12;  // on a large surface each only takes a third of the way
  return FindOnPart(a, b, condition, kSteps, true, x);
}

// Whether it plainly crosses the other surface there. Bounds can't show that in a patch between two knots that are
// nearly equal, where the surface speeds up or bends at once.
bool VekSurSurSearch::CrossesLine(const Cell& a, const Cell& b, const Condition& condition, double* x) const {
  constexpr double kLeastSine = 0.05;
  const double c[4] = {a.c[0], a.c[1], b.c[0], b.c[1]};
  std::copy_n(c, 4, x);
  if (Settle(a, b, condition, x) != kOne) return false;
  const int side = condition.fixed / 2;
  VekMathVector along[2], across[2];
  pair_.surface[side]->EvalFirstDeriv(pair_.surface[side]->CreateParam(x[2 * side], x[2 * side + 1]), along[0],
                                      along[1]);
  pair_.surface[1 - side]->EvalFirstDeriv(pair_.surface[1 - side]->CreateParam(x[2 - 2 * side], x[3 - 2 * side]),
                                          across[0], across[1]);
  const VekMathVector &line = along[1 - condition.fixed % 2], normal = across[0] ^ across[1];
  return std::fabs(line * normal) > kLeastSine * line.Norm() * normal.Norm();
}

// Whether it comes as near anywhere on its part. Where it touches, each step only halves the way.
bool VekSurSurSearch::TouchesLine(const Cell& a, const Cell& b, const Condition& condition, double* x) const {
  constexpr int kSteps = 24;
  if (!FindOnPart(a, b, condition, kSteps, false, x)) return false;
  for (int k = 0; k < 4; ++k) x[k] = std::clamp(x[k], pair_.domain.GetMin(k), pair_.domain.GetMax(k));
  return pair_.ComputeGap(x) <= pair_.resolution;
}

bool VekSurSurSearch::FindOnPart(const Cell& a, const Cell& b, const Condition& condition, int steps, bool keepsPlace,
                                 double* x) const {
  const double c[4] = {a.c[0], a.c[1], b.c[0], b.c[1]};
  std::copy_n(c, 4, x);
  constexpr double kLostRank = 1e-6;
  const int rows = keepsPlace ? 5 : 4;
  // Steps are lengths as most parameters are, but knots may be of any size.
  constexpr double kAlike = 10;
  double speed[4];
  for (int k = 0; k < 4; ++k) speed[k] = pair_.speed[k] < kAlike && pair_.speed[k] * kAlike > 1 ? 1 : pair_.speed[k];
  for (int n = 0; n < steps; ++n) {
    VekMathNxNFullMatrix J(4);
    double f[5], step[4], matrix[20] = {};
    pair_.system->Eval(x, f, &J);
    const double* const slopes = J.GetData();
    for (int k = 0; k < 4; ++k)  // far out on a cone, a turn is much longer than in its middle
      if (const double here = std::hypot(slopes[k], slopes[4 + k], slopes[8 + k]); here > kAlike * speed[k])
        speed[k] = here;
    for (int i = 0; i < 12; ++i) matrix[i] = slopes[i] / speed[i % 4];
    // Where the surfaces touch in a plane of two axes, the third coordinate says nothing but rounding.
    for (int i = 0; i < 3; ++i) {
      double* const row = matrix + 4 * i;
      if (std::all_of(row, row + 4, [](double value) { return std::fabs(value) <= kLostRank; }))
        std::fill_n(row, 4, 0.), f[i] = 0;
    }
    const int on = condition.fixed, along = on ^ 1;
    matrix[12 + on] = 1, f[3] = (x[on] - condition.value) * speed[on];
    if (keepsPlace) matrix[16 + along] = 1, f[4] = (x[along] - c[along]) * speed[along];
    for (double& value : f) value = -value;
    VekMathLeastNorm(rows, 4, matrix, f, step, kLostRank, true);
    for (int k = 0; k < 4; ++k) x[k] += step[k] / speed[k];
  }
  const double reach = 2 * (std::max(a.size[0], a.size[1]) + std::max(b.size[0], b.size[1])) + pair_.resolution;
  return pair_.ComputeGap(x) <= pair_.resolution && IsNear(c, x, reach);
}

// In space: beside a pole parameters are far apart.
bool VekSurSurSearch::IsNear(const double* x, const double* y, double reach) const {
  return pair_.EvalPoint(0, x).DistanceTo(pair_.EvalPoint(0, y)) <= reach &&
         pair_.EvalPoint(1, x).DistanceTo(pair_.EvalPoint(1, y)) <= reach;
}

// The middle of a much larger part may lie far off. On the way from there, borders of the other surface hold up.
void VekSurSurSearch::StartFromSmaller(const Cell& a, const Cell& b, double* x) const {
  const int smaller = std::max(a.size[0], a.size[1]) <= std::max(b.size[0], b.size[1]) ? 0 : 1;
  for (int k = 0; k < 4; ++k) x[k] = k < 2 ? a.c[k] : b.c[k - 2];
  pair_.Project(smaller, x);
}

// The place nearest to both parts where the surfaces touch.
bool VekSurSurSearch::FindContact(const Cell& a, const Cell& b, const Condition& condition, double reach, double* x,
                                  bool isOnCurve, bool goesOn) const {
  const double c[4] = {a.c[0], a.c[1], b.c[0], b.c[1]};
  std::copy_n(c, 4, x);
  VekMoveToCommonNormal(pair_, x, condition.fixed, condition.value, isOnCurve);
  // Surfaces that bend almost alike in all directions are not there yet.
  if (goesOn && pair_.ComputeGap(x) > pair_.resolution)
    VekMoveToCommonNormal(pair_, x, condition.fixed, condition.value);
  const auto isHeld = [&] {
    for (int k = 0; k < 4; ++k)
      if (x[k] == pair_.domain.GetMin(k) || x[k] == pair_.domain.GetMax(k)) return true;
    return false;
  };
  if (condition.fixed < 0 && isHeld() && pair_.ComputeGap(x) > pair_.resolution) {
    StartFromSmaller(a, b, x);
    VekMoveToCommonNormal(pair_, x, -1, 0, isOnCurve);
  }
  return pair_.ComputeGap(x) <= pair_.resolution && IsNear(c, x, reach) &&
         (condition.fixed < 0 ||
          std::fabs(x[condition.fixed] - condition.value) * pair_.speed[condition.fixed] <= pair_.resolution) &&
         pair_.system->IsInSingularNeighbourhood(x);
}
