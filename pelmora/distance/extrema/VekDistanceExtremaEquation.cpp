/*
 * Evaluates the conditions under which the distance of two curves is stationary, their
 * derivatives, and enclosures for whole stretches. The derived constructors fill c_ with
 * coordinate functions, in space or in the parameter plane of the first curve. Look turns these
 * into the difference of two places and the derivatives there, and the point evaluations are built
 * from dot products of those rows. In the plane the third coordinate stays zero, so the same
 * products serve both dimensions. If a curve is missing, its functions stay null and Look returns
 * zeros.
 */
#include "VekDistanceExtremaEquation.h"

#include <algorithm>
#include <cmath>

#include "CreateCombination.h"
#include "VekMath2x2Matrix.h"
#include "VekMathTransformation2D.h"
#include "VekMathVector2D.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

// Takes the hull, gaps included: [0, 1] joined with [3, 4] gives [0, 4]. The bound gets looser but
// still encloses both stretches.
void VekStretchBound::Join(const VekStretchBound& other) {
  const auto join = [](VekMathInterval& own, const VekMathInterval& added) {
    own.Set(std::min(own.GetMin(), added.GetMin()), std::max(own.GetMax(), added.GetMax()));
  };
  for (int k = 0; k < 3; ++k) join(at[k], other.at[k]), join(along[k], other.along[k]);
}

// Encloses the product of the difference with each tangent. If 0 lies outside one of them, no pair
// in these stretches is stationary; true means only that one is possible. Along one axis, places
// [0, 1] and [3, 4] differ by [-4, -2]; with the first tangent at [1, 1] the product is [-4, -2],
// and the answer is false.
bool VekStretchBound::MayFace(const VekStretchBound& a, const VekStretchBound& b) {
  VekMathInterval between[3];
  for (int k = 0; k < 3; ++k) between[k] = a.at[k] - b.at[k];
  const auto isSquareTo = [&](const VekMathInterval(&along)[3]) {
    return (between[0] * along[0] + between[1] * along[1] + between[2] * along[2]).Contains(0);
  };
  return isSquareTo(a.along) && isSquareTo(b.along);
}

// Encloses the components of the cross product of the tangents. A single component without 0
// proves that no two directions in the stretches are parallel.
bool VekStretchBound::MayBeParallel(const VekStretchBound& a, const VekStretchBound& b) {
  for (int i = 0; i < 3; ++i) {
    const int k = (i + 1) % 3;
    if (!(a.along[i] * b.along[k] - a.along[k] * b.along[i]).Contains(0)) return false;
  }
  return true;
}

VekDistanceExtremaEquation::VekDistanceExtremaEquation(VekSoftwareConfiguration* configuration,
                                                       const VekTolerance& tolerance, int dimension)
    : VekMathSystemXY(configuration, tolerance), held_(configuration), dimension_(dimension) {}

// Accepts a mask without bits outside 0x33, so 0 passes and 0x04 does not.
bool VekDistanceExtremaEquation::IsOption(int mask) const { return (mask & ~0x33) == 0; }

// Checks just the coordinates that the dimension uses; in the plane the third pointer is null by
// design.
bool VekDistanceExtremaEquation::IsComplete() const {
  for (const auto& curve : c_)
    for (int k = 0; k < dimension_; ++k)
      if (VekReportIf(!curve[k])) return false;
  return true;
}

// The orders are bits: 1 asks for values, 3 adds first derivatives, 7 second ones. Callers must
// use no row they did not ask for. The difference runs from the second curve to the first, which
// settles the signs below.
VekDistanceExtremaEquation::Rows VekDistanceExtremaEquation::Look(double s, double t, int orders) const {
  Rows rows;
  if (!IsComplete()) return rows;
  for (int k = 0; k < dimension_; ++k) {
    double value[2];
    c_[0][k]->Eval(s, orders, &value[0], &rows.first[0][k], &rows.second[0][k]);
    c_[1][k]->Eval(t, orders, &value[1], &rows.first[1][k], &rows.second[1][k]);
    rows.between[k] = value[0] - value[1];
  }
  return rows;
}

static double Dot(const double* a, const double* b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

double VekDistanceExtremaEquation::EvalF(double s, double t) const {
  const Rows rows = Look(s, t, 3);
  return Dot(rows.between, rows.first[0]);
}

double VekDistanceExtremaEquation::EvalG(double s, double t) const {
  const Rows rows = Look(s, t, 3);
  // The minus sign turns the difference round, as this condition takes C2(t) - C1(s).
  return -Dot(rows.between, rows.first[1]);
}

double VekDistanceExtremaEquation::EvalFirstDerivFX(double s, double t) const {
  const Rows rows = Look(s, t, 7);
  // The product rule on (C1 - C2) C1': the first term carries the bending of the curve and
  // vanishes on a straight line with even speed.
  return Dot(rows.between, rows.second[0]) + Dot(rows.first[0], rows.first[0]);
}

double VekDistanceExtremaEquation::EvalFirstDerivFY(double s, double t) const {
  const Rows rows = Look(s, t, 3);
  // C1' does not depend on t, so only the difference contributes and no second derivative is
  // needed. By symmetry this serves as the derivative of G by s too.
  return -Dot(rows.first[0], rows.first[1]);
}

double VekDistanceExtremaEquation::EvalFirstDerivGY(double s, double t) const {
  const Rows rows = Look(s, t, 7);
  return -Dot(rows.between, rows.second[1]) + Dot(rows.first[1], rows.first[1]);
}

double VekDistanceExtremaEquation::EvalSquareDistance(double s, double t) const {
  const Rows rows = Look(s, t, 1);
  return Dot(rows.between, rows.between);
}

VekMathSquareDistXYs VekDistanceExtremaEquation::GetSquareDistance() const {
  return VekMathSquareDistXYs(dimension_, c_[0], c_[1], held_.Get());
}

VekStretchBound VekDistanceExtremaEquation::Enclose(int curve, double low, double high) const {
  VekStretchBound bound;
  if (!IsComplete()) return bound;
  for (int k = 0; k < dimension_; ++k)
    c_[curve][k]->Eval(VekMathInterval(low, high), VekEvalRange | VekEvalFirstRange, &bound.at[k], &bound.along[k],
                       nullptr);
  return bound;
}

void VekDistanceExtremaEquation::EvalTangentNorms(double s, double t, double norms[2]) const {
  const Rows rows = Look(s, t, 3);
  for (int i = 0; i < 2; ++i) norms[i] = std::sqrt(Dot(rows.first[i], rows.first[i]));
}

// The cross product divided by the length of the first segment is the distance of the other
// segment's end from the first one's line. For (2, 0, 0) and (3, 0.1, 0) it is 0.2 / 2 = 0.1.
bool VekDistanceExtremaEquation::TestParallelism(double s, double t, double otherS, double otherT,
                                                 double length) const {
  const Rows a = Look(s, t, 1), b = Look(otherS, otherT, 1);
  const double size = std::sqrt(Dot(a.between, a.between));
  // A segment without length has no direction; the other one must then be no longer than the given
  // length.
  if (!(size > 0)) return Dot(b.between, b.between) <= length * length;
  double across = 0;
  for (int i = 0; i < 3; ++i) {
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    const double w = a.between[j] * b.between[k] - a.between[k] * b.between[j];
    across += w * w;
  }
  // Multiplied out, which spares the division by the size.
  return std::sqrt(across) <= length * size;
}

bool VekDistanceExtremaEquation::AnalyseHessian(double s, double t, double values[2],
                                                VekMathVector2D directions[2]) const {
  const double mixed = EvalFirstDerivFY(s, t);
  const VekMath2x2Matrix matrix(EvalFirstDerivFX(s, t), mixed, mixed, EvalFirstDerivGY(s, t));
  double found[2] = {0, 0};
  unsigned char hasVector[2] = {0, 0};
  VekMathVector2D vectors[2];
  const int count = matrix.EigenVectors(GetTolerance(), 0, found, hasVector, vectors);
  // Without a direction for each eigenvalue found, the outputs stay untouched and the caller has
  // to go by the returned true.
  if (count == 0 || !hasVector[0] || (count == 2 && !hasVector[1])) return true;
  // Of two that are opposite, as across a circle, the positive one stands first: rounding must not choose.
  const double excess = std::fabs(found[1]) - std::fabs(found[0]);
  // Relative to the eigenvalue, so the test does not depend on how large the values are.
  const bool isTie = std::fabs(excess) <= GetTolerance().RelativeEpsilon() * std::fabs(found[0]);
  // For -2 and 2 the sizes tie and the positive 2 comes first. For -3 and 2 the excess is -1, so
  // -3 comes first.
  const int larger = count == 2 && (isTie ? found[1] > found[0] : excess > 0) ? 1 : 0;
  values[0] = found[larger], directions[0] = vectors[larger];
  // A single eigenvalue stands for both values; directions[1] is then left as it was.
  values[1] = count == 2 ? found[1 - larger] : found[0];
  if (count == 2) directions[1] = vectors[1 - larger];
  return false;
}

Vek3DDistanceExtremaCrvCrvEquation::Vek3DDistanceExtremaCrvCrvEquation(VekSoftwareConfiguration* configuration,
                                                                       const VekTolerance& tolerance,
                                                                       const VekCurve* curve1, const VekCurve* curve2)
    : VekDistanceExtremaEquation(configuration, tolerance, 3) {
  if (curve1) curve1->GetEquation(c_[0][0], c_[0][1], c_[0][2]);
  if (curve2) curve2->GetEquation(c_[1][0], c_[1][1], c_[1][2]);
}

VekDistanceExtremaPCrvPCrvEquation::VekDistanceExtremaPCrvPCrvEquation(VekSoftwareConfiguration* configuration,
                                                                       const VekTolerance& tolerance,
                                                                       const VekPCurve* curve1, const VekPCurve* curve2,
                                                                       const VekMathTransformation2D& secondToFirst)
    : VekDistanceExtremaEquation(configuration, tolerance, 2) {
  if (curve1) curve1->GetEquationUV(c_[0][0], c_[0][1]);
  const VekMathFunctionX* uv[2] = {nullptr, nullptr};
  if (curve2) curve2->GetEquationUV(uv[0], uv[1]);
  // Leaves the second curve's functions null, which IsComplete reports at the first evaluation.
  if (!uv[0] || !uv[1]) return;
  double c[6];  // by columns, then the shift
  secondToFirst.GetCoef(c);
  // Coordinate i becomes c[i] * u + c[2 + i] * v + c[4 + i]. The combinations are new functions
  // owned by moved_, while c_ merely points at them.
  for (int i = 0; i < 2; ++i) {
    const double factors[2] = {c[i], c[2 + i]};
    moved_[i].reset(CreateCombination(2, uv, factors, c[4 + i]));
    c_[1][i] = moved_[i].get();
  }
}
