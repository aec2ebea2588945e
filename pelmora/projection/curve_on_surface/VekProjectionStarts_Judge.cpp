// What the equations of the projection tell about a piece of the curve and one of the surface: no branch, one line, or
// nothing yet.

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekMathInterval.h"
#include "VekProjectionStarts.h"
#include "VekSteadyTangents.h"
#include "VekSurfaceJet.h"

static constexpr double kTouch = 1e-5;   // resolutions: a curve so close to an outline touches it
static constexpr double kLinear = 0.25;  // of a piece: by how much a line of solutions may bend

// Along a direction, the surface has an image on every side of a fold.
bool VekProjectionStarts::HasFold(const VekSurfacePieces::Cell& cell, int k) const {
  constexpr int kSides[2] = {VekSurfacePieces::kLowU | VekSurfacePieces::kHighU,
                             VekSurfacePieces::kLowV | VekSurfacePieces::kHighV};
  return !pair_.direction && (cell.edges & kSides[k]) != 0;
}

bool VekProjectionStarts::IsAtBorder(const VekSurfacePieces::Cell& cell, int k) const {
  return cell.low[k] <= pair_.domain.GetMin(k) || cell.high[k] >= pair_.domain.GetMax(k);
}

// Both equations over a pair, in the units in which each piece is [-1, 1]: constant + linear part in (s, t, w) + rest.
struct VekProjectionStarts::Equations {
  double rows[2][4], rest[2], unit[2];  // of a row: constant, s, t, w; unit: what makes lengths of them
  // A piece may go on beyond the limits: [-1, 1] is then the part within them. A solution that runs close beside a
  // border belongs to the pieces there.
  double slack[2] = {0, 0}, middle[2] = {0, 0}, half[2] = {1, 1};
};

// `seesFolds`: also for solutions that lie close beyond a fold, as if the surface ended there. `influence`: how much
// the curve and the surface each contribute to the equations, as lengths.
VekProjectionStarts::Verdict VekProjectionStarts::Judge(const VekCurvePieces::Cell& on1,
                                                        const VekSurfacePieces::Cell& on2, bool seesFolds,
                                                        double start[3], double influence[2], bool knowsNull) const {
  influence[0] = on1.a.Norm() + on1.b.Norm() + on1.rest;
  influence[1] = std::max(on2.a.Norm(), on2.b.Norm()) + on2.f.Norm() + on2.GetRest();
  // Of a large piece only its bounds are known: it must be halved, however long the curve is.
  if (!(on2.a.SquareNorm() > 0) || !(on2.b.SquareNorm() > 0)) {
    influence[0] = 0;
    return Verdict::kOpen;
  }
  const double cubic = on2.cubic[0].Norm() + on2.cubic[1].Norm() + on2.cubic[2].Norm() + on2.cubic[3].Norm();
  const double bent =
      on1.b.Norm() + on1.d.Norm() + on1.rest + on2.e.Norm() + on2.f.Norm() + on2.g.Norm() + cubic + on2.GetRest();
  if (maxDistance_ >= 0 &&
      (on1.c - on2.c).Norm() > on1.a.Norm() + on2.a.Norm() + on2.b.Norm() + bent + maxDistance_ + pair_.resolution)
    return Verdict::kNone;
  Equations equations;
  Expand(on1, on2, bent, equations, influence);
  if (!KeepInside(on2, seesFolds, equations)) return Verdict::kNone;
  const auto& [rows, rest, unit, slack, middle, half] = equations;
  for (int r = 0; r < 2; ++r) {
    const double linear =
        (1 + slack[0]) * std::fabs(rows[r][1]) + (1 + slack[1]) * std::fabs(rows[r][2]) + std::fabs(rows[r][3]);
    if (std::fabs(rows[r][0]) > linear + rest[r]) return Verdict::kNone;
    // One equation that holds everywhere leaves a region of solutions, not a curve.
    if (knowsNull && std::fabs(rows[r][0]) + linear + rest[r] <= kNull * pair_.resolution * unit[r])
      return Verdict::kNull;
  }
  return SolveLine(on1, on2, equations, start);
}

// What the surface's tangent along a direction is over a piece, in the units of the piece. Where that vanishes, it is
// the steady one.
struct VekProjectionStarts::Tangent {
  VekMathVector middle, turns[2], twists[3];  // to the second order
  double rest;                                // beside these, at most
  double range[3][2];                         // for a unit of the parameter
};

VekProjectionStarts::Tangent VekProjectionStarts::GetTangent(const VekSurfacePieces::Cell& on2, int r) const {
  Tangent tangent;
  const VekSteadyTangents* const steady = pair_.system->GetSteadyTangents();
  if (!steady || !steady->StandsStill(r, on2.patch[0], on2.patch[1])) {
    const VekMathVector* const c = on2.cubic;
    tangent = {r == 0 ? on2.a : on2.b,
               {r == 0 ? 2 * on2.e : on2.f, r == 0 ? on2.f : 2 * on2.g},
               {r == 0 ? 3 * c[0] : c[1], r == 0 ? 2 * c[1] : 2 * c[2], r == 0 ? c[2] : 3 * c[3]},
               on2.GetRestOfSlope(r),
               {}};
    std::copy_n(&on2.tangents[r][0][0], 6, &tangent.range[0][0]);
    return tangent;
  }
  constexpr int kSize = VekJetSize(3);
  double jet[3 * kSize];
  VekMathInterval over[3 * kSize];
  steady->EvalJet(r, on2.patch[0], on2.patch[1], on2.middle[0], on2.middle[1], 3, jet);
  steady->EvalJet(r, on2.patch[0], on2.patch[1], VekMathInterval(on2.low[0], on2.high[0]),
                  VekMathInterval(on2.low[1], on2.high[1]), 3, over);
  // The term with powers i and j. `reach`: how far it may be off.
  const auto get = [&](int i, int j, double& reach) {
    const int powers[2] = {i + (r == 0), j + (r == 1)}, k = 3 * VekJetIndex(powers[0], powers[1]);
    const double unit = powers[r] * std::pow(on2.half[0], powers[0]) * std::pow(on2.half[1], powers[1]);
    VekMathVector most;
    for (int c = 0; c < 3; ++c)
      most[c] = std::max(jet[k + c] - over[k + c].GetMin(), over[k + c].GetMax() - jet[k + c]);
    reach = unit * most.Norm();
    return unit * VekMathVector(jet + k);
  };
  double unused, reach[3];
  tangent.middle = get(0, 0, unused), tangent.turns[0] = get(1, 0, unused), tangent.turns[1] = get(0, 1, unused);
  for (int j = 0; j < 3; ++j) tangent.twists[j] = get(2 - j, j, reach[j]);
  tangent.rest = reach[0] + reach[1] + reach[2];
  for (int c = 0; c < 3; ++c)
    tangent.range[c][0] = over[3 + 3 * r + c].GetMin(), tangent.range[c][1] = over[3 + 3 * r + c].GetMax();
  return tangent;
}

// `bent`: how far both pieces are from straight ones.
void VekProjectionStarts::Expand(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2, double bent,
                                 Equations& equations, double influence[2]) const {
  auto& [rows, rest, unit, slack, middle, half] = equations;
  const VekMathVector gap = on1.c - on2.c;
  const auto sum = [](const VekMathVector& m, std::initializer_list<const VekMathVector*> terms) {
    double all = 0;
    for (const VekMathVector* term : terms) all += std::fabs(m * *term);
    return all;
  };
  for (int r = 0; r < 2; ++r) {
    const Tangent tangent = pair_.direction ? Tangent{across_[r], {}, {}, 0, {}} : GetTangent(on2, r);
    const auto& [m, turns, twists, slope, range] = tangent;
    rows[r][0] = gap * m, rows[r][1] = -(on2.a * m), rows[r][2] = -(on2.b * m), rows[r][3] = on1.a * m;
    unit[r] = m.Norm();
    const double own[2] = {
        sum(m, {&on1.b, &on1.d}) + on1.rest * unit[r],
        sum(m, {&on2.e, &on2.f, &on2.g, &on2.cubic[0], &on2.cubic[1], &on2.cubic[2], &on2.cubic[3]}) +
            on2.GetRest() * unit[r]};
    rest[r] = own[0] + own[1] + kTouch * pair_.resolution * unit[r];
    if (r == 0) influence[0] = influence[1] = 0;
    influence[0] += (std::fabs(rows[r][3]) + own[0]) / unit[r];
    if (pair_.direction) {
      influence[1] += (std::fabs(rows[r][1]) + std::fabs(rows[r][2]) + own[1]) / unit[r];
      continue;
    }
    // The tangent turns over the piece.
    rows[r][1] += gap * turns[0], rows[r][2] += gap * turns[1];
    const double turn =
        turns[0].Norm() + turns[1].Norm() + twists[0].Norm() + twists[1].Norm() + twists[2].Norm() + slope;
    // What the tangent has beside the expansion: often less along some axes, as along the lines of an extruded surface.
    double rests[3];
    for (int c = 0; c < 3; ++c) {
      rests[c] =
          std::min(slope, (range[c][1] - range[c][0]) * on2.half[r] + std::fabs(turns[0][c]) + std::fabs(turns[1][c]) +
                              std::fabs(twists[0][c]) + std::fabs(twists[1][c]) + std::fabs(twists[2][c]));
    }
    // Most of the bend is normal to the surface and has no part along a step, so products are summed, not lengths.
    const auto getRest = [&](const VekMathVector& step) {
      double all = sum(step, {&twists[0], &twists[1], &twists[2]});
      for (int c = 0; c < 3; ++c) all += std::fabs(step[c]) * rests[c];
      return all;
    };
    const auto meet = [&](const VekMathVector& step) { return sum(step, {&turns[0], &turns[1]}) + getRest(step); };
    const double more = getRest(gap) + meet(on2.a) + meet(on2.b) + bent * turn;
    const double shared = meet(on1.a);  // less by halving either: the curve where it is as long as it is far
    rest[r] += more + shared;
    influence[on1.a.Norm() > gap.Norm() ? 0 : 1] += shared / unit[r];
    influence[1] += (std::fabs(rows[r][1]) + std::fabs(rows[r][2]) + own[1] + more) / unit[r];
  }
}

// False when nothing of the piece lies within the limits.
bool VekProjectionStarts::KeepInside(const VekSurfacePieces::Cell& on2, bool seesFolds, Equations& equations) const {
  auto& [rows, rest, unit, slack, middle, half] = equations;
  for (int k = 0; k < 2; ++k) {
    const double low = std::max(-1., (pair_.domain.GetMin(k) - on2.middle[k]) / on2.half[k]);
    const double high = std::min(1., (pair_.domain.GetMax(k) - on2.middle[k]) / on2.half[k]);
    if (low > -1 || high < 1) middle[k] = 0.5 * (low + high), half[k] = 0.5 * (high - low);
    if (!(half[k] > 0)) return false;
    for (double* row : rows) row[0] += row[1 + k] * middle[k], row[1 + k] *= half[k];
    if (IsAtBorder(on2, k) || (seesFolds && HasFold(on2, k)))
      slack[k] = pair_.resolution / (pair_.speed[k] * on2.half[k] * half[k]);
  }
  return true;
}

// The solutions are a line when both equations can be solved for two of the unknowns. Gives a place on it.
VekProjectionStarts::Verdict VekProjectionStarts::SolveLine(const VekCurvePieces::Cell& on1,
                                                            const VekSurfacePieces::Cell& on2,
                                                            const Equations& equations, double start[3]) const {
  const auto& [rows, rest, unit, slack, middle, half] = equations;
  constexpr double kBack = 4;  // slope over bend from which a line crosses a border once
  double best = HUGE_VAL;
  bool mayReturn = false;
  for (int free = 3; free >= 1; --free) {
    const int i = free == 1 ? 2 : 1, j = free == 3 ? 2 : 3;
    const double determinant = rows[0][i] * rows[1][j] - rows[0][j] * rows[1][i];
    const auto measure = [](const double* row) { return std::hypot(row[1], row[2], row[3]); };
    if (std::fabs(determinant) <= 1e-10 * measure(rows[0]) * measure(rows[1])) continue;  // it is rounding
    const double inverse[2][2] = {{rows[1][j] / determinant, -rows[0][j] / determinant},
                                  {-rows[1][i] / determinant, rows[0][i] / determinant}};
    double at[2], slope[2], error[2];
    for (int q = 0; q < 2; ++q) {
      at[q] = -(inverse[q][0] * rows[0][0] + inverse[q][1] * rows[1][0]);
      slope[q] = -(inverse[q][0] * rows[0][free] + inverse[q][1] * rows[1][free]);
      error[q] = std::fabs(inverse[q][0]) * rest[0] + std::fabs(inverse[q][1]) * rest[1];
    }
    // The stretch of the free unknown over which both others stay inside.
    const double most = 1 + (free < 3 ? slack[free - 1] : 0);
    double low = -most, high = most;
    for (int q = 0; q < 2; ++q) {
      const int unknown = q == 0 ? i : j;
      const double reach = 1 + error[q] + (unknown < 3 ? slack[unknown - 1] : 0);
      if (std::fabs(at[q]) > reach + std::fabs(slope[q]) * most) return Verdict::kNone;
      if (slope[q] == 0) continue;
      const double ends[2] = {(-reach - at[q]) / slope[q], (reach - at[q]) / slope[q]};
      low = std::max(low, std::min(ends[0], ends[1])), high = std::min(high, std::max(ends[0], ends[1]));
    }
    if (low > high) return Verdict::kNone;
    const double worst = std::max(error[0], error[1]);
    if (worst >= best) continue;
    best = worst;
    // Where the line may leave the surface, or pass an end of the curve, and come back, the pair may hold two.
    mayReturn = false;
    for (int q = 0; q < 2; ++q) {
      const int k = (q == 0 ? i : j) - 1;
      const bool isOnCurve = k > 1;
      const double size = isOnCurve ? on1.half : on2.half[k] * half[k];
      if (std::fabs(slope[q]) >= kBack * error[q] || error[q] * size * pair_.speed[k] <= kSmall * pair_.resolution)
        continue;
      const bool isFirst = isOnCurve ? on1.isFirst : on2.low[k] <= pair_.domain.GetMin(k);
      const bool isLast = isOnCurve ? on1.isLast : on2.high[k] >= pair_.domain.GetMax(k);
      const double away = std::fabs(slope[q]) + error[q];
      mayReturn = mayReturn || (isFirst && at[q] - away < -1) || (isLast && at[q] + away > 1);
    }
    const double middle = 0.5 * (low + high);
    start[free - 1] = middle, start[i - 1] = at[0] + slope[0] * middle, start[j - 1] = at[1] + slope[1] * middle;
  }
  for (int k = 0; k < 2 && best < HUGE_VAL; ++k) start[k] = middle[k] + half[k] * std::clamp(start[k], -1., 1.);
  return best <= kLinear && !mayReturn ? Verdict::kLine : Verdict::kOpen;
}

// Whether a branch goes on from a place to the inside of the surface, and does not only touch a border.
bool VekProjectionStarts::LeadsInside(const double* x) const {
  constexpr double kStep = 2, kInside = 0.01;  // resolutions
  double tangent[3];
  if (!pair_.GetTangent(x, tangent)) return false;
  const double speed =
      std::hypot(tangent[0] * pair_.speed[0], tangent[1] * pair_.speed[1], tangent[2] * pair_.speed[2]);
  const auto isInside = [&](double way) {
    for (int k = 0; k < 3; ++k) {
      const double ahead = x[k] + way * pair_.resolution / speed * tangent[k],
                   least = k < 2 ? kInside * pair_.resolution / pair_.speed[k] : 0;
      if (ahead < pair_.domain.GetMin(k) + least || ahead > pair_.domain.GetMax(k) - least) return false;
    }
    return true;
  };
  return isInside(kStep) || isInside(-kStep);
}

// Adds the place close by where the curve touches the outline, if it does. Each touch leaves many undecided pieces.
void VekProjectionStarts::AddTouch(const double* x, const double* half) {
  constexpr double kNear = 10;  // resolutions
  const auto isBeside = [&](const VekProjectionPlace& tried) {
    return std::max(pair_.GetLengthOnSurface(x, tried.x), pair_.GetLengthOnCurve(x, tried.x)) <=
           kNear * pair_.resolution;
  };
  if (std::any_of(triedTouches_.begin(), triedTouches_.end(), isBeside)) return;
  triedTouches_.push_back({{x[0], x[1], x[2]}});
  VekProjectionPlace touch = triedTouches_.back();
  if (outline.MoveToTouch(2 * half[2], touch.x) && pair_.domain.ContainsPoint(touch.x)) touches_.push_back(touch);
}

// The place of a start, which is given in units of both pieces. What lies behind a crease belongs to another pair.
struct VekProjectionStarts::Located {
  Located(const VekProjectionPair& pair, const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2,
          const double start[3])
      : middle{on2.middle[0], on2.middle[1], pair.curve->CreateParam(on1.middle, on1.arc).GetParam()},
        half{on2.half[0], on2.half[1], on1.half},
        part(pair.GetSmoothPart(middle)) {
    for (int k = 0; k < 3; ++k)
      place.x[k] = std::clamp(middle[k] + std::clamp(start[k], -1., 1.) * half[k], part.GetMin(k), part.GetMax(k));
  }
  const double middle[3], half[3];
  const VekMathIntervalND part;
  VekProjectionPlace place;
};

void VekProjectionStarts::AddAtFold(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2,
                                    const double start[3]) {
  if (HasFold(on2)) atFolds.push_back(Located(pair_, on1, on2, start).place);
}

// Returns whether there is one.
bool VekProjectionStarts::AddPlace(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2,
                                   const double start[3]) {
  const Located located(pair_, on1, on2, start);
  const auto& [middle, half, part, place] = located;
  const double* const from = place.x;
  double tangent[3];
  if (!pair_.GetTangent(from, tangent)) return false;
  // What lies farther off belongs to another pair, too.
  const auto add = [&](std::vector<VekProjectionPlace>& list, const double* x) {
    constexpr double kShared = 1;
    for (int k = 0; k < 3; ++k)
      if (std::fabs(x[k] - from[k]) > (1 + kShared) * half[k]) return false;
    if (pair_.IsFoot(x)) list.push_back({{x[0], x[1], x[2]}});
    return true;
  };
  // Solves orthogonally to the line of solutions; past the end of a short curve, at the same place of the curve.
  constexpr double kAtPlace[3] = {0, 0, 1};
  const bool isAtBorder = IsAtBorder(on2, 0) || IsAtBorder(on2, 1);
  bool isBeside = false;
  for (const double* plane : {static_cast<const double*>(tangent), kAtPlace}) {
    if (isBeside) break;
    double x[3];
    std::copy_n(from, 3, x);
    if (pair_.SolveOnPlane(part, plane, from, x) && add(places, x)) return true;
    std::copy_n(from, 3, x);
    isBeside = isAtBorder && pair_.SolveOnPlane(pair_.wide, plane, from, x) &&
               pair_.GetOvershoot(x) <= pair_.resolution && add(beside, x);
  }
  // A branch may do no more than cut a corner, or come in from just beside the border: then it has an end here.
  for (int k = 0; k < 3; ++k)
    for (const double bound : {part.GetMin(k), part.GetMax(k)}) {
      if (std::fabs(bound - middle[k]) > (1 + 1e-9) * half[k]) continue;
      double x[3];
      std::copy_n(from, 3, x);
      x[k] = bound;
      if (pair_.SolveWith(part, k, x) && (!isBeside || LeadsInside(x)) && add(places, x)) return true;
    }
  return isBeside;
}
