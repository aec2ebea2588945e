/*
 * Provides implicit curves with known shapes and the means to march along them. A curve is a
 * function that writes values and derivatives; the system class wraps it, changes its units on
 * request and hands it to the marching solver. The last function runs one march and returns the
 * answer, the code and the track together, so that a test can inspect them afterwards.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <vector>

#include "VekMathAttrList.h"
#include "VekMathIntervalND.h"
#include "VekMathMarchingMultipleConstraints.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekTolerance.h"

using Point = std::vector<double>;
using Track = VekMathSetOfPointsNDWithVectors;
constexpr double kPi = 3.14159265358979323846;

// Equations given by values and, row by row, derivatives; counts its evaluations. Unknowns can be scaled and shifted,
// the first equation multiplied.
struct Change {
  // The defaults change nothing. The solver's unknown is scale * own + shift, where own is what
  // the function sees.
  double scale = 1, shift = 0, factor = 1;
};

// The number of unknowns must not exceed 10, the size of the buffers used in evaluation.
class Curve : public VekMathMarchingMultipleConstraints {
 public:
  using Function = std::function<void(const double*, double*, double*)>;  // x, f, J (may be null)
  using Constraint = std::function<double(const double*)>;
  Curve(int n, Function function, Change change = {}, std::vector<Constraint> constraints = {},
        const VekTolerance& tolerance = VekGetDefaultTolerance())
      : VekMathMarchingMultipleConstraints(nullptr, n, static_cast<int>(constraints.size()), tolerance),
        function_(function),
        change_(change),
        constraints_(constraints) {}
  using VekMathMarchingMultipleConstraints::Eval;
  using VekMathMarchingMultipleConstraints::EvalOneConstraint;
  // Both shorter forms end in the one below, so each call counts as one evaluation.
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    ++evaluations;
    double own[10], values[10], derivs[100];
    // Back to the function's own unknowns. With scale 1000 and shift 5, x = 1005 becomes 1, and a
    // derivative of 2 there is passed on as 0.002.
    for (int k = 0; k < dimension_; ++k) own[k] = (x[k] - change_.shift) / change_.scale;
    // Values and derivatives are both computed even if the caller wants one of them, so the
    // function may write to either without a check.
    function_(own, values, derivs);
    // One equation fewer than unknowns leaves a curve; derivs holds one row of dimension_ entries
    // per equation.
    for (int i = 0; i + 1 < dimension_; ++i) {
      const double weight = i == 0 ? change_.factor : 1;
      if (f) f[i] = weight * values[i];
      for (int k = 0; k < dimension_ && J; ++k) J->SetCoef(i, k, weight * derivs[i * dimension_ + k] / change_.scale);
    }
  }
  // Constraints see the solver's unknowns, without the change of scale and shift, and are not
  // counted.
  void EvalOneConstraint(int i, const double* x, double& g) override { g = constraints_[i](x); }

  int evaluations = 0;

 private:
  Function function_;
  Change change_;
  std::vector<Constraint> constraints_;
};

inline Curve::Function Plane(std::function<void(double, double, double*, double*)> f) {
  return [f](const double* x, double* value, double* J) { f(x[0], x[1], value, J); };
}
inline const Curve::Function circle =
    Plane([](double x, double y, double* f, double* J) { *f = x * x + y * y - 1, J[0] = 2 * x, J[1] = 2 * y; });
inline const Curve::Function ellipse =
    Plane([](double x, double y, double* f, double* J) { *f = x * x / 9 + y * y - 1, J[0] = 2 * x / 9, J[1] = 2 * y; });
// Crosses itself at the origin, where both derivatives vanish and the equation gives no direction;
// so does the lemniscate.
inline const Curve::Function nodalCubic = Plane([](double x, double y, double* f, double* J) {
  *f = y * y - x * x * (x + 1), J[0] = -3 * x * x - 2 * x, J[1] = 2 * y;
});
inline const Curve::Function lemniscate = Plane([](double x, double y, double* f, double* J) {
  const double r = x * x + y * y;
  *f = r * r - x * x + y * y, J[0] = 4 * x * r - 2 * x, J[1] = 4 * y * r + 2 * y;
});
// Torus with radii 2 and 0.7, cut by a tilted plane, in space: three unknowns.
inline const Curve::Function torusByPlane = [](const double* x, double* f, double* J) {
  // The divisions by r below are harmless near the curve, because the torus keeps at least 1.3
  // from its axis.
  const double r = std::hypot(x[0], x[1]);
  f[0] = (r - 2) * (r - 2) + x[2] * x[2] - 0.49;
  f[1] = 0.2 * x[0] + 0.1 * x[1] + x[2] - 0.1;
  J[0] = 2 * (r - 2) * x[0] / r, J[1] = 2 * (r - 2) * x[1] / r, J[2] = 2 * x[2];
  J[3] = 0.2, J[4] = 0.1, J[5] = 1;
};

inline double Distance(int n, const double* a, const double* b) {
  double sum = 0;
  for (int k = 0; k < n; ++k) sum += (a[k] - b[k]) * (a[k] - b[k]);
  return std::sqrt(sum);
}

inline VekMathIntervalND Box(int n, double low, double high) {
  VekMathIntervalND box(n);
  for (int k = 0; k < n; ++k) box.SetMin(k, low), box.SetMax(k, high);
  return box;
}

struct March {
  VekMathDiagnostic answer;
  int code;
  std::unique_ptr<Track> track;
  // A negative i counts from the end, so -1 is the last point; k is the coordinate.
  double operator()(int i, int k) const { return (*track)[i < 0 ? track->GetNumberOfPoints() + i : i][k]; }
  int Count() const { return track->GetNumberOfPoints(); }
};

// An empty direction is passed on as null. The track has to exist before the solve, which fills
// it, and the code is read from the system after it.
inline March Go(Curve& system, const VekMathIntervalND& domain, Point start, Point direction,
                VekMathAttrList attributes) {
  March march;
  march.track = std::make_unique<Track>(domain.GetDimension());
  march.answer =
      system.Solve(domain, start.data(), direction.empty() ? nullptr : direction.data(), *march.track, &attributes);
  march.code = system.GetDiagnostic();
  return march;
}
