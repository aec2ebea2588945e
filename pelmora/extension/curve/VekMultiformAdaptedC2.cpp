/*
 * Moves the control points of a curve so that it passes through given points at given parameters
 * and, where asked, has given derivatives at its ends. The constructor copies the curve but keeps
 * only pointers to the points and parameters, so these must live until Run has ended. Derivatives
 * must be set before Run. Run turns each demand into one linear condition on the control points,
 * solves for the most even change that meets them all, and leaves a new curve for GetResult to
 * hand over.
 */
#include "pelmora/extension/VekMultiformAdaptedC2.h"

#include "VekBSpline.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekMathNxNMatrix.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsData.h"
#include "VekOzmnull.h"
#include "pelmora/framework/VekRaiseIntern.h"

VekMultiformAdaptedC2::VekMultiformAdaptedC2(VekGeoFactory*, VekSoftwareConfiguration*,
                                             const VekMathSetOfPoints* points, const double* params,
                                             const VekFrFNurbsMultiForm* curve)
    : points_(points), params_(params) {
  if (!points || !params || !curve)
    VekOzmnull();
  else
    curve_ = std::make_unique<VekFrFNurbsMultiForm>(*curve);
}
VekMultiformAdaptedC2::~VekMultiformAdaptedC2() = default;

void VekMultiformAdaptedC2::SetDerivativeConstraints(const double* startFirst, const double* startSecond,
                                                     const double* endFirst, const double* endSecond) {
  // A new call replaces all earlier constraints, and null for both ends clears them.
  wanted_.clear();
  const auto add = [&](bool atEnd, const double* first, const double* second) {
    // A second derivative counts only together with a first one at the same end.
    if (!first) return;
    wanted_.push_back({atEnd, 1, VekMathVector(first)});
    if (second) wanted_.push_back({atEnd, 2, VekMathVector(second)});
  };
  add(false, startFirst, startSecond);
  add(true, endFirst, endSecond);
}

// The caller owns the curve from here on. A second call gives null until Run has made another one.
VekFrFNurbsMultiForm* VekMultiformAdaptedC2::GetResult() { return result_.release(); }

namespace {

// Writes how the value, or a derivative, at a parameter depends on each control point into `row`, and the difference to
// the wanted value into `change`.
void WriteCondition(const VekFrFNurbsMultiForm& curve, const VekBSpline& spline, double t, int order,
                    const VekMathVector& value, double* row, double* change) {
  const int degree = spline.degree, span = spline.FindSpan(t);
  // One row of degree + 1 numbers for each order from 0 up to the wanted one; the quotient below
  // needs the lower orders too.
  std::vector<double> basis(static_cast<size_t>(order + 1) * (degree + 1));
  VekBSplineBasis(spline.knots.data(), degree, span, t, order, basis.data());
  double w[3] = {0, 0, 0};  // of the weight function
  for (int k = 0; k <= order; ++k)
    for (int i = 0; i <= degree; ++i)
      w[k] += basis[k * (degree + 1) + i] * curve.GetOneWeight(span - degree + i + 1, 1);
  VekMathVector is;
  for (int i = 0; i <= degree; ++i) {
    const int point = span - degree + i;
    const double weight = curve.GetOneWeight(point + 1, 1);
    // (w N / W) and its derivatives.
    double r[3] = {0, 0, 0};
    // The quotient rule, solved for the newest derivative: r1 = (w N' - r0 W') / W and r2 = (w N''
    // - 2 r1 W' - r0 W'') / W. Each order uses the finished lower ones, so k must rise. With all
    // weights 1, W is 1 and its derivatives are 0, which leaves the plain basis.
    for (int k = 0; k <= order; ++k) {
      r[k] = weight * basis[k * (degree + 1) + i];
      if (k == 1) r[k] -= r[0] * w[1];
      if (k == 2) r[k] -= 2 * r[1] * w[1] + r[0] * w[2];
      r[k] /= w[0];
    }
    // Only the control points of this span are written, so the caller must hand in a row of zeros.
    row[point] = r[order];
    is = is + (curve.GetControlPoints()[point] - VekMathPoint()) * r[order];
  }
  for (int c = 0; c < 3; ++c) change[c] = value[c] - is[c];
}

// Fills the first `count` rows and columns: least second differences over the places of the control points.
void WriteEvenness(const VekBSpline& spline, double unit, int count, VekMathNxNMatrix& system) {
  std::vector<double> places(count);
  // The mean of `degree` neighbouring knots: for a cubic with knots 0 0 0 0 1 1 1 1 the places are
  // 0, 1/3, 2/3 and 1.
  for (int i = 0; i < count; ++i)
    for (int k = 1; k <= spline.degree; ++k) places[i] += spline.knots[i + k] / spline.degree;
  for (int i = 1; i + 1 < count; ++i) {
    // Repeated knots can bring places together; the lower bound keeps the divisions finite.
    const double before = std::max((places[i] - places[i - 1]) / unit, 1e-6),
                 after = std::max((places[i + 1] - places[i]) / unit, 1e-6);
    // The three factors add up to 0, so moving all control points alike costs nothing.
    const double c[] = {1 / before, -1 / before - 1 / after, 1 / after};
    for (int a = 0; a < 3; ++a)
      for (int b = 0; b < 3; ++b)
        system.SetCoef(i - 1 + a, i - 1 + b, system.GetCoef(i - 1 + a, i - 1 + b) + c[a] * c[b]);
  }
  constexpr double kShare = 1e-8;  // of first differences, so that few conditions hardly turn the curve
  for (int i = 0; i + 1 < count; ++i)
    for (const int a : {0, 1})
      for (const int b : {0, 1})
        system.SetCoef(i + a, i + b, system.GetCoef(i + a, i + b) + (a == b ? kShare : -kShare));
}

}  // namespace

// Gives the curve the degree and the control points that derivatives at its ends need beside the points.
void VekMultiformAdaptedC2::MakeRoom() {
  constexpr int kDegree = 5;
  if (const int degree = curve_->GetKnotVector()->GetDegree(); degree < kDegree)
    curve_->IncreaseDegree(kDegree - degree);
  const int n = points_->GetSize(), conditions = n + static_cast<int>(wanted_.size());
  std::vector<double> knots;
  // Inner parameters come first, then the middles between neighbours, until there are as many
  // control points as conditions. Four points with both derivatives at both ends make 8
  // conditions; a quintic of one arc has 6 control points, so the two inner parameters are enough.
  for (int i = 1; i + 1 < n; ++i) knots.push_back(params_[i]);
  for (int i = 1; i < n; ++i) knots.push_back((params_[i - 1] + params_[i]) / 2);
  for (size_t i = 0; i < knots.size() && curve_->GetNumberOfCPs() < conditions; ++i)
    curve_->KnotInsertion(knots[i], 1, 0);
}

void VekMultiformAdaptedC2::Run() {
  result_.reset();
  if (!curve_) return;
  if (points_->GetSize() < 1 || points_->GetSize() > curve_->GetNumberOfCPs())
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekMultiformAdaptedC2::Run()");
  if (!wanted_.empty()) MakeRoom();
  // Counted only now, because MakeRoom may have added control points; the spline and the knots are
  // read after it for the same reason.
  const int count = curve_->GetNumberOfCPs(), conditions = points_->GetSize() + static_cast<int>(wanted_.size());
  const VekBSpline spline = curve_->GetData(1, 3).ToSpline();
  const VekKnotVector& knots = *curve_->GetKnotVector();
  const double low = knots.GetKnots()[0], high = knots.GetKnots()[knots.GetNumberOfArcs()];

  std::vector<double> rows(static_cast<size_t>(conditions) * count), changes(3 * static_cast<size_t>(conditions));
  const auto write = [&](size_t row, double t, int order, const VekMathVector& value) {
    WriteCondition(*curve_, spline, t, order, value, &rows[row * count], &changes[3 * row]);
  };
  for (int i = 0; i < points_->GetSize(); ++i) write(i, params_[i], 0, (*points_)[i] - VekMathPoint());
  for (size_t i = 0; i < wanted_.size(); ++i)
    write(points_->GetSize() + i, wanted_[i].atEnd ? high : low, wanted_[i].order, wanted_[i].value);

  auto result = std::make_unique<VekFrFNurbsMultiForm>(*curve_);
  if (conditions == 1) {  // one point alone moves the whole curve: nothing else says how the change may slope
    for (int i = 0; i < count; ++i)
      result->SetOneControlPoint(i + 1, 1, curve_->GetControlPoints()[i] + VekMathVector(changes.data()));
    result_ = std::move(result);
    return;
  }

  // The most even change under the conditions.
  const int n = count + conditions;
  // Lagrange's system: the evenness matrix in the upper left corner, the conditions as rows below
  // and as columns beside it, zeros in the rest.
  VekMathNxNMatrix system(n);
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < n; ++j) system.SetCoef(i, j, 0);
  WriteEvenness(spline, (high - low) / count, count, system);
  for (int row = 0; row < conditions; ++row)
    for (int i = 0; i < count; ++i) {
      system.SetCoef(count + row, i, rows[static_cast<size_t>(row) * count + i]);
      system.SetCoef(i, count + row, rows[static_cast<size_t>(row) * count + i]);
    }
  std::vector<VekMathVector> moves(count);
  for (int c = 0; c < 3; ++c) {
    std::vector<double> x(n);
    // The upper part of the right side stays 0, as the evenness is to be least; the lower part
    // holds what each condition still lacks.
    for (int row = 0; row < conditions; ++row) x[count + row] = changes[3 * static_cast<size_t>(row) + c];
    if (system.Solve(x.data()) != VekMathOK)
      VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekMultiformAdaptedC2::Run()");
    // The unknowns after the first `count` are the multipliers, which nobody needs.
    for (int i = 0; i < count; ++i) {
      double move[] = {moves[i][0], moves[i][1], moves[i][2]};
      move[c] = x[i];
      moves[i] = VekMathVector(move);
    }
  }
  for (int i = 0; i < count; ++i) result->SetOneControlPoint(i + 1, 1, curve_->GetControlPoints()[i] + moves[i]);
  result_ = std::move(result);
}
