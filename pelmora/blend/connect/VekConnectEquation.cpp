/*
 * Supplies what the blend equations share when a solution is marched: the test for a solution, the
 * checks on a proposed step, and the second derivative along the track. A system has one equation
 * fewer than unknowns, so its solutions are curves. Steps are judged on a Hermite arc through both
 * end points and tangents, against the stretches, creases and patches registered beforehand
 * through Watch or WatchAs.
 */
#include "VekConnectEquation.h"

#include <algorithm>
#include <cmath>

#include "VekHoldsBetween.h"
#include "VekMathMarch.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSmallLinear.h"
#include "VekTolerance.h"

VekConnectEquation::VekConnectEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                       int unknowns)
    : VekMathImplicitSystem(configuration, unknowns, tolerance), nullLength_(tolerance.Resolution()) {}

bool VekConnectEquation::IsNull(const double*, const double* f, double& norm, const VekMathNxNFullMatrix*) {
  // The norm is the squared length of the residuals, hence the squared limits below. Within
  // rounding it is reported as exactly 0; between that and the resolution the point still passes,
  // but keeps its norm.
  norm = 0;
  for (int i = 0; i + 1 < dimension_; ++i) norm += f[i] * f[i];
  if (norm <= tolerance_->SquareEpsg()) {
    norm = 0;
    return true;
  }
  return norm <= nullLength_ * nullLength_;
}

bool VekConnectEquation::Stretch::IsBetween(const double* x1, const double* x2) const {
  // Only a step that covers the whole stretch counts. For a stretch from 2 to 3, a step from 1.5
  // to 3.5 is refused, while one from 1.5 to 2.5 lands inside and passes.
  return std::min(x1[unknown], x2[unknown]) <= low && std::max(x1[unknown], x2[unknown]) >= high;
}

void VekConnectEquation::WatchAs(const VekConnectEquation& other) {
  watched_ = other.watched_, creases_ = other.creases_, patches_ = other.patches_;
}

bool VekConnectEquation::IsCreaseBetween(const double* x1, const double* x2) const {
  return std::any_of(creases_.begin(), creases_.end(), [=](const VekCrease& crease) {
    return (x1[crease.k] < crease.value) != (x2[crease.k] < crease.value);
  });
}

bool VekConnectEquation::ValidateNextPoint(const double* x1, const double* x2, const double* t1, const double* t2) {
  if (std::any_of(watched_.begin(), watched_.end(), [=](const Stretch& s) { return s.IsBetween(x1, x2); }))
    return false;
  if (creases_.empty() && patches_.IsEmpty()) return true;
  VekMathArc arc;
  SetArc(x1, t1, x2, t2, arc);
  // Catches an arc that crosses a crease and comes back. With a crease at 1 and a step from 0 to
  // 0.5, side is 1 and 1 * (1 - 0.5) > 0, so both ends lie on one side and the arc between them is
  // examined. A step that ends beyond the crease is not refused here; IsCreaseBetween tells of
  // that.
  const auto isLeftAside = [&](const VekCrease& crease) {
    const int side = x1[crease.k] < crease.value ? 1 : -1;
    return side * (crease.value - x2[crease.k]) > 0 &&
           arc.Leaves(crease.k, crease.value, side, tolerance_->Epsg()) >= 0;
  };
  if (std::any_of(creases_.begin(), creases_.end(), isLeftAside)) return false;
  const std::vector<VekPassedPatches::Patch> passed =
      patches_.Find(arc.length, [&](int k, double s) { return arc.Coordinate(k, s); });
  return std::all_of(passed.begin(), passed.end(),
                     [&](const VekPassedPatches::Patch& patch) { return IsMet(arc, patch.middle); });
}

void VekConnectEquation::SetArc(const double* x1, const double* t1, const double* x2, const double* t2,
                                VekMathArc& arc) const {
  double square = 0;
  for (int k = 0; k < dimension_; ++k) square += (x2[k] - x1[k]) * (x2[k] - x1[k]);
  // The chord serves as the length of the arc, so places on it run from 0 to the distance between
  // the points.
  arc.SetHermite(dimension_, x1, t1, x2, t2, std::sqrt(square));
}

bool VekConnectEquation::IsMet(const VekMathArc& arc, double s) {
  constexpr double kMost = 30;  // in resolutions, as an arc may miss the solution between its ends
  const double allowed = kMost * nullLength_;
  double x[kMaxUnknowns], f[kMaxUnknowns], square = 0;
  arc.Point(s, x);
  Eval(x, f);
  for (int i = 0; i + 1 < dimension_; ++i) square += f[i] * f[i];
  return square <= allowed * allowed;
}

bool VekConnectEquation::IsMetBetween(const double* x1, const double* t1, const double* x2, const double* t2) {
  VekMathArc arc;
  SetArc(x1, t1, x2, t2, arc);
  return VekHoldsBetween([&](double share) { return IsMet(arc, share * arc.length); });
}

int VekConnectEquation::GetTangentOrientation(int, const double*, const double*) const { return 1; }

VekMathVector VekConnectEquation::LocateCentre(const double* x) const {
  // With both derivatives zero, only the place of the centre is left in the result.
  constexpr double kStill[kMaxUnknowns] = {};
  VekBlendMotion centre;
  EvalCentre(x, kStill, kStill, centre);
  return centre.value;
}

bool VekConnectEquation::EvalBend(const double*, const double*, double*) const { return false; }

// J x'' = -bend, with x'' orthogonal to the tangent.
bool VekConnectEquation::EvalSecondDerivative(const double* x, const double* t, double* d2) {
  const int n = dimension_;
  double right[kMaxUnknowns], rows[kMaxUnknowns * kMaxUnknowns];
  if (IsSingularPoint(x) || !EvalBend(x, t, right)) return false;
  VekMathNxNFullMatrix J(n);
  EvalJacobian(x, &J);
  for (int i = 0; i + 1 < n; ++i) {
    right[i] = -right[i];
    for (int k = 0; k < n; ++k) rows[i * n + k] = J.GetCoef(i, k);
  }
  // The n - 1 equations leave one row free. The tangent fills it with 0 on the right, which makes
  // the system square and keeps the result orthogonal to the track.
  right[n - 1] = 0;
  std::copy_n(t, n, rows + (n - 1) * n);
  VekMathSmallLu lu;
  // A tiny pivot ratio means the rows are nearly dependent, and d2 is then left unwritten.
  if (!lu.Factor(n, rows) || lu.PivotRatio() < tolerance_->RelativeEpsilon()) return false;
  lu.Solve(right, d2);
  return true;
}
