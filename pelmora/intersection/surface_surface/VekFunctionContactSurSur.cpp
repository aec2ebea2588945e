/*
 * Evaluates the equations that a march along a tangency curve of two surfaces solves in (u1, v1,
 * u2, v2): two for the gap within the tangent plane, and one for the turn of the normals or, where
 * the surfaces change sides, for the bend across the curve. The evaluation with derivatives also
 * serves the plain call and, outside that second mode, the Jacobian. It passes its direction
 * through a memory of known senses, so the sign of the third equation can depend on earlier calls.
 * How far the surfaces may part is checked apart from the equations.
 */
#include "VekFunctionContactSurSur.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekMathConstants.h"
#include "VekMathFunctionXY.h"
#include "VekMathJets.h"
#include "VekMathNxNFullMatrix.h"
#include "VekStepArc.h"
#include "VekSurSurPair.h"
#include "VekTolerance.h"

namespace {

constexpr double kRadius = 0.01;  // of the smaller surface

}  // namespace

VekFunctionContactSurSur::VekFunctionContactSurSur(const VekSurSurPair& pair, bool isCrossing)
    : VekMathImplicitSystem(pair.configuration.Get(), 4, pair.tolerance),
      pair_(pair),
      isCrossing_(isCrossing),
      radius_(std::max(pair.tolerance.Scale(), kRadius * pair.reach)) {}

const VekFunctionContactSurSur::Sense& VekFunctionContactSurSur::Orient(const Sense& found, bool isOnCurve) {
  constexpr size_t kMost = 64;
  constexpr double kAlike = 0.9, kUnsure = 0.5;  // cosines
  const Sense* nearest = nullptr;
  double least = 1e300;
  for (const Sense& known : senses_)
    if (const double square = (known.place - found.place).SquareNorm(); square < least)
      least = square, nearest = &known;
  const auto getCosine = [&](const Sense& known) { return known.way[0] * found.way[0] + known.way[1] * found.way[1]; };
  const double cosine = nearest ? getCosine(*nearest) : 0;
  const bool isSure = std::fabs(cosine) >= kUnsure;
  // Where the nearest known direction is more than 60 degrees off, the last one decides, so last_
  // must be read here before it is overwritten below. At first it is all zero, and the found
  // direction stands.
  const double turn = (isSure ? cosine : getCosine(last_)) < 0 ? -1 : 1;
  const int side = isOnCurve && found.side != 0 ? found.side : nearest ? nearest->side : 0;
  last_ = {found.place, found.along * turn, {found.way[0] * turn, found.way[1] * turn}, side};
  if (firstSide_ == 0) firstSide_ = side;
  // Stores a place only on the curve and only if it adds something: a cosine of 0.95 with the same
  // side is skipped, 0.8 is kept, and 0.3 is too doubtful once a neighbour is known.
  if (!isOnCurve || (nearest && (!isSure || (std::fabs(cosine) >= kAlike && side == nearest->side)))) return last_;
  if (senses_.size() < kMost)
    senses_.push_back(last_);
  else
    senses_[oldest_++ % kMost] = last_;
  return last_;
}

void VekFunctionContactSurSur::Eval(const double* x, double* f) { Eval(x, f, nullptr); }

void VekFunctionContactSurSur::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  double f[3];
  if (isCrossing_)
    VekMathImplicitSystem::EvalJacobian(x, J);
  else
    Eval(x, f, J);
}

void VekFunctionContactSurSur::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  VekMathVector p[2], d[2][5], normals[2];  // Su, Sv, Suu, Suv, Svv
  for (int s = 0; s < 2; ++s) {
    for (int i = 0; i < 3; ++i)
      pair_.equations[s][i]->Eval(x[2 * s], x[2 * s + 1], VekEvalUpToSecond, &p[s][i], &d[s][0][i], &d[s][1][i],
                                  &d[s][2][i], &d[s][3][i], &d[s][4][i]);
    normals[s] = d[s][0] ^ d[s][1];
    normals[s].Normalize();
  }
  // Touching surfaces may have opposite normals. Without this turn their cross product would still
  // vanish, but its derivatives would have the wrong sign.
  if (normals[0] * normals[1] < 0) normals[1] = -normals[1];
  VekMathVector e1 = d[0][0], gap = p[0] - p[1];
  e1.Normalize();
  const VekMathVector e2 = normals[0] ^ e1;
  // The gap along the normal is no equation here; EvalConstraint limits the gap instead.
  f[0] = gap * e1, f[1] = gap * e2;
  // Curvatures of both surfaces over the common plane; their difference vanishes along the curve.
  double form[3] = {}, ways[2][2][2];  // of e1 and e2 in the parameters of each surface
  for (int s = 0; s < 2; ++s) {
    const VekMathVector n = d[s][0] ^ d[s][1];
    const double square = n.SquareNorm();
    auto& w = ways[s];
    for (int i = 0; i < 2; ++i) {
      const VekMathVector& e = i ? e2 : e1;
      w[i][0] = ((e ^ d[s][1]) * n) / square, w[i][1] = ((d[s][0] ^ e) * n) / square;
    }
    const double L = d[s][2] * normals[0], M = d[s][3] * normals[0], N = d[s][4] * normals[0], sign = s ? -1 : 1;
    const auto second = [&](const double* a, const double* b) {
      return sign * (L * a[0] * b[0] + M * (a[0] * b[1] + a[1] * b[0]) + N * a[1] * b[1]);
    };
    form[0] += second(w[0], w[0]), form[1] += second(w[0], w[1]), form[2] += second(w[1], w[1]);
  }
  // The eigenvalues are mean plus and minus a spread. For a form with 2 along e1 and 0 along e2,
  // mean is 1 and the larger one lies at angle 0, so the quarter turn leads to e2, where the bend
  // is 0.
  const double half = 0.5 * (form[0] - form[2]), mean = 0.5 * (form[0] + form[2]);
  double angle = 0.5 * std::atan2(form[1], half);  // of the larger eigenvalue
  if (mean > 0) angle += VekPIBY2;                 // the curve follows the one nearer to 0
  const VekMathVector turn = normals[0] ^ normals[1];
  constexpr double kFlat = 0.01;
  const double cosine = std::cos(angle), sine = std::sin(angle);
  double way[2];
  for (int i = 0; i < 2; ++i) way[i] = (cosine * ways[0][0][i] + sine * ways[0][1][i]) * pair_.speed[i];
  const double length = std::hypot(way[0], way[1]);
  const Sense& sense = Orient({p[0],
                               e1 * cosine + e2 * sine,
                               {way[0] / length, way[1] / length},
                               std::fabs(mean) * radius_ < kFlat ? 0
                               : mean > 0                        ? 1
                                                                 : -1},
                              gap.Norm() <= pair_.resolution && turn.Norm() * radius_ <= 10 * pair_.tolerance.Epsg());
  const VekMathVector along = sense.along;
  // Off the curve the turn of the normals grows with the bend across it, which changes its sign
  // with the side. Flipping the radius too keeps the third equation rising toward the same side,
  // so the march does not turn round.
  const double radius = sense.side * firstSide_ < 0 ? -radius_ : radius_;
  // Along the curve one eigenvalue is 0, so 2 * mean is the bend across it. A curvature times a
  // squared radius is a length, like the other two equations.
  f[2] = isCrossing_ ? 2 * mean * radius_ * radius_ : turn * along * radius;
  if (!J) return;
  if (isCrossing_) return VekMathImplicitSystem::EvalJacobian(x, J);  // it needs third derivatives
  // For k = 3 this is v of the second surface, and `second` points to Suv and Svv. The frame and
  // `along` are held fixed; the terms this leaves out shrink with the gap and the turn of the
  // normals.
  for (int k = 0; k < 4; ++k) {
    const int s = k / 2, i = k % 2;
    const VekMathVector *const first = d[s], *const second = d[s] + 2 + i;  // the latter by this parameter
    const VekMathVector n = first[0] ^ first[1], change = (second[0] ^ first[1]) + (first[0] ^ second[1]);
    const double sense = (n * normals[s] < 0 ? -1 : 1) / n.Norm();
    VekMathVector turned = change * sense;
    // A unit normal can only change at right angles to itself, so the part along it comes from the
    // length of n and is removed.
    turned = turned - normals[s] * (turned * normals[s]);
    const VekMathVector moved = s == 0 ? first[i] : -first[i];
    J->SetCoef(0, k, moved * e1), J->SetCoef(1, k, moved * e2);
    J->SetCoef(2, k, (s == 0 ? turned ^ normals[1] : normals[0] ^ turned) * along * radius);
  }
}

bool VekFunctionContactSurSur::IsNull(const double*, const double* f, double& norm, const VekMathNxNFullMatrix*) {
  norm = f[0] * f[0] + f[1] * f[1] + f[2] * f[2];
  return norm <= tolerance_->SquareEpsg();
}

void VekFunctionContactSurSur::EvalConstraint(const double* x, double& g) {
  constexpr double kInside = 0.99;  // the march ends where this is 0, and edge curves take no more than the resolution
  // Positive while the gap is below 0.99 of the resolution, negative beyond.
  g = kInside * pair_.resolution - pair_.ComputeGap(x);
}

bool VekFunctionContactSurSur::ValidateNextPoint(const double* x1, const double* x2, const double* T1,
                                                 const double* T2) {
  const VekStepArc arc(x1, x2, T1, T2);
  // Both ends may lie on the curve while the arc between them does not, so the gap is also
  // measured at its quarter points.
  return pair_.MeetsInPatches(arc, pair_.resolution) &&
         std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double share) {
           const double x[4] = {arc(0, share), arc(1, share), arc(2, share), arc(3, share)};
           return pair_.ComputeGapAcross(x) <= pair_.resolution;
         });
}

int VekFunctionContactSurSur::IsSingularPoint(const double* x) {
  constexpr double kLostNormal = 1e-10;  // of the product of the tangents' squares
  for (int s = 0; s < 2; ++s) {
    double jet[9];
    VekMathJet::Of(pair_.equations[s], x[2 * s], x[2 * s + 1], 1, jet);
    // Fails for parallel tangents as well as for a vanishing one: lengths 1 and 1e-11 at a right
    // angle give 1e-11, below the limit. A common tangent plane is the normal state here and not
    // singular.
    const VekMathVector u(jet + 3), v(jet + 6);
    if ((u ^ v).Norm() <= kLostNormal * std::max(u.SquareNorm(), v.SquareNorm())) return 1;
  }
  return 0;
}

bool VekFunctionContactSurSur::EqualPoints(const double* x, const double* y) { return pair_.IsSamePlace(x, y); }
