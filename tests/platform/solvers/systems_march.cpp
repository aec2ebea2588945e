#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <vector>

#include "VekMathAttrDecomposition.h"
#include "VekMathAttrList.h"
#include "VekMathAttrMultipleDomain.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathImplicitSystem.h"
#include "VekMathIntervalND.h"
#include "VekMathMarchingMultipleConstraints.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekTolerance.h"

namespace {

using Point = std::vector<double>;
using Track = VekMathSetOfPointsNDWithVectors;
constexpr double kPi = 3.14159265358979323846;

// Equations given by values and, row by row, derivatives; counts its evaluations. Unknowns can be scaled and shifted,
// the first equation multiplied.
struct Change {
  double scale = 1, shift = 0, factor = 1;
};

class Curve : public VekMathMarchingMultipleConstraints {
 public:
  using Function = std::function<void(const double*, double*, double*)>;  // x, f, J (may be null)
  using Constraint = std::function<double(const double*)>;
  Curve(int n, Function function, Change change = {}, std::vector<Constraint> constraints = {})
      : VekMathMarchingMultipleConstraints(nullptr, n, static_cast<int>(constraints.size()), VekGetDefaultTolerance()),
        function_(function),
        change_(change),
        constraints_(constraints) {}
  using VekMathMarchingMultipleConstraints::Eval;
  using VekMathMarchingMultipleConstraints::EvalOneConstraint;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    ++evaluations;
    double own[10], values[10], derivs[100];
    for (int k = 0; k < dimension_; ++k) own[k] = (x[k] - change_.shift) / change_.scale;
    function_(own, values, derivs);
    for (int i = 0; i + 1 < dimension_; ++i) {
      const double weight = i == 0 ? change_.factor : 1;
      if (f) f[i] = weight * values[i];
      for (int k = 0; k < dimension_ && J; ++k) J->SetCoef(i, k, weight * derivs[i * dimension_ + k] / change_.scale);
    }
  }
  void EvalOneConstraint(int i, const double* x, double& g) override { g = constraints_[i](x); }

  int evaluations = 0;

 private:
  Function function_;
  Change change_;
  std::vector<Constraint> constraints_;
};

Curve::Function Plane(std::function<void(double, double, double*, double*)> f) {
  return [f](const double* x, double* value, double* J) { f(x[0], x[1], value, J); };
}
const Curve::Function circle =
    Plane([](double x, double y, double* f, double* J) { *f = x * x + y * y - 1, J[0] = 2 * x, J[1] = 2 * y; });
const Curve::Function ellipse =
    Plane([](double x, double y, double* f, double* J) { *f = x * x / 9 + y * y - 1, J[0] = 2 * x / 9, J[1] = 2 * y; });
const Curve::Function nodalCubic = Plane([](double x, double y, double* f, double* J) {
  *f = y * y - x * x * (x + 1), J[0] = -3 * x * x - 2 * x, J[1] = 2 * y;
});
const Curve::Function lemniscate = Plane([](double x, double y, double* f, double* J) {
  const double r = x * x + y * y;
  *f = r * r - x * x + y * y, J[0] = 4 * x * r - 2 * x, J[1] = 4 * y * r + 2 * y;
});
// Torus with radii 2 and 0.7, cut by a tilted plane, in space: three unknowns.
const Curve::Function torusByPlane = [](const double* x, double* f, double* J) {
  const double r = std::hypot(x[0], x[1]);
  f[0] = (r - 2) * (r - 2) + x[2] * x[2] - 0.49;
  f[1] = 0.2 * x[0] + 0.1 * x[1] + x[2] - 0.1;
  J[0] = 2 * (r - 2) * x[0] / r, J[1] = 2 * (r - 2) * x[1] / r, J[2] = 2 * x[2];
  J[3] = 0.2, J[4] = 0.1, J[5] = 1;
};

double Distance(int n, const double* a, const double* b) {
  double sum = 0;
  for (int k = 0; k < n; ++k) sum += (a[k] - b[k]) * (a[k] - b[k]);
  return std::sqrt(sum);
}

VekMathIntervalND Box(int n, double low, double high) {
  VekMathIntervalND box(n);
  for (int k = 0; k < n; ++k) box.SetMin(k, low), box.SetMax(k, high);
  return box;
}

// What holds for every track: solutions everywhere, unit tangents along the march, no repeated point, and the chord
// error, measured densely.
void CheckTrack(Curve& system, const Track& track, double sag) {
  const int n = track.GetDimension(), count = track.GetNumberOfPoints();
  ASSERT_GE(count, 2);
  const VekMathIntervalND everywhere = Box(n, -1e7, 1e7);
  double worst = 0;
  for (int i = 0; i < count; ++i) {
    double norm = 0, t[10];
    EXPECT_TRUE(system.IsNull(track[i], norm)) << i;
    track.GetVector(i, t);
    EXPECT_NEAR(Distance(n, t, Point(n, 0.0).data()), 1, 1e-12) << i;
    if (i + 1 == count) break;
    Point chord(n);
    double along = 0;
    for (int k = 0; k < n; ++k) {
      chord[k] = track[i + 1][k] - track[i][k];
      along += chord[k] * t[k];
    }
    EXPECT_GT(along, 0) << i;
    for (const double part : {0.2, 0.4, 0.5, 0.6, 0.8}) {
      Point x(n);
      double offset = 0;
      for (int k = 0; k < n; ++k) {
        x[k] = track[i][k] + part * chord[k];
        offset -= x[k] * chord[k];
      }
      const Point on = x;
      if (system.SolveOnHyperPlane(everywhere, chord.data(), offset, x.data()) == VekMathOK)
        worst = std::max(worst, Distance(n, on.data(), x.data()));
    }
  }
  EXPECT_LE(worst, sag * 1.001);
}

struct March {
  VekMathDiagnostic answer;
  int code;
  std::unique_ptr<Track> track;
  double operator()(int i, int k) const { return (*track)[i < 0 ? track->GetNumberOfPoints() + i : i][k]; }
  int Count() const { return track->GetNumberOfPoints(); }
};

March Go(Curve& system, const VekMathIntervalND& domain, Point start, Point direction, VekMathAttrList attributes) {
  March march;
  march.track = std::make_unique<Track>(domain.GetDimension());
  march.answer =
      system.Solve(domain, start.data(), direction.empty() ? nullptr : direction.data(), *march.track, &attributes);
  march.code = system.GetDiagnostic();
  return march;
}

// --- Closed curves with a known form

struct ClosedCase {
  const char* name;
  int n;
  Curve::Function function;
  Point start, direction;
  double length;  // of the whole curve
};

const ClosedCase closedCases[] = {
    {"circle", 2, circle, {0.6, 0.8}, {1, 0}, 2 * kPi},
    {"ellipse", 2, ellipse, {3, 0}, {0, 1}, 13.364893220555258},
    {"lemniscate", 2, lemniscate, {1, 0}, {0, 1}, 5.244115108584239},
    {"torus cut by a plane", 3, torusByPlane, {2.7, 0, 0}, {0, 1, 0}, 0},
};

class SystemsMarchClosed : public testing::TestWithParam<std::tuple<int, Change>> {};

TEST_P(SystemsMarchClosed, KeepsTheChordErrorAndCloses) {
  const ClosedCase& c = closedCases[std::get<0>(GetParam())];
  const Change change = std::get<1>(GetParam());
  SCOPED_TRACE(c.name);
  Curve system(c.n, c.function, change);
  Point start = c.start;
  if (c.n == 3) {  // onto the curve
    const double normal[] = {0, 1, 0};
    Curve own(3, c.function);
    ASSERT_EQ(own.SolveOnHyperPlane(Box(3, -5, 5), normal, 0, start.data()), VekMathOK);
  }
  for (double& x : start) x = change.shift + change.scale * x;
  const VekMathIntervalND domain = Box(c.n, change.shift - 5 * change.scale, change.shift + 5 * change.scale);
  for (const double part : {1e-3, 1e-5}) {
    const double sag = part * change.scale;
    VekMathAttrRepartition steps(sag, 1e-6 * change.scale, 2 * change.scale);
    VekMathAttrList list(&steps);
    system.evaluations = 0;
    const March march = Go(system, domain, start, c.direction, list);
    const int evaluations = system.evaluations;
    ASSERT_EQ(march.answer, VekMathOK);
    EXPECT_EQ(march.code, VekMathStopByStartingPoint);
    EXPECT_TRUE(std::equal(start.begin(), start.end(), (*march.track)[0]));
    EXPECT_TRUE(std::equal(start.begin(), start.end(), (*march.track)[march.Count() - 1]));
    EXPECT_GE(march.Count(), 9);
    CheckTrack(system, *march.track, sag);
    EXPECT_LE(evaluations, 4 * march.Count());
    if (c.length > 0) {
      EXPECT_NEAR(march.track->Length(), c.length * change.scale, 8 * part * c.length * change.scale);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Curves, SystemsMarchClosed,
                         testing::Combine(testing::Range(0, 4),
                                          testing::Values(Change{}, Change{1e-3, 0, 1}, Change{1e3, 0, 1},
                                                          Change{1, 1e5, 1}, Change{1, 0, 1e6})));

}  // namespace
