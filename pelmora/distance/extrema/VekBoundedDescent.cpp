/*
 * Looks for a local minimum or maximum of a function within a box, from a given start. Run clamps
 * the start into the box and descends with the library's Minimize. If asked, it then tests the
 * place for a saddle by the second derivatives and starts again a little aside. A climb is a
 * descent on the function with its sign changed, while x and value belong to the function itself.
 * Progress is measured on square roots, so the function is treated as a squared distance and must
 * not be negative.
 */
#include "VekBoundedDescent.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "VekMathAttrList.h"
#include "VekMathAttrString.h"
#include "VekMathCombinedFunctionRN.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"

namespace {

// A function with its sign changed, so that a descent on it climbs.
class Opposite : public VekMathCombinedFunctionRN {
 public:
  using VekMathCombinedFunctionRN::Eval;
  // Keeps a reference, so the function must outlive this object and its duplicates.
  explicit Opposite(const VekMathFunctionRN& function)
      : VekMathCombinedFunctionRN(function.GetNumberOfVariables(), nullptr, nullptr), function_(function) {}
  const char* IsA() const override { return "Opposite"; }
  bool IsOption(int options) const override { return function_.IsOption(options); }
  void Eval(const double* x, int options, double* f, double* gradient, double* hessian) const override {
    function_.Eval(x, options, f, gradient, hessian);
    const int n = GetNumberOfVariables();
    // The options tell which results were asked for. The others are left alone, since their arrays
    // need not exist.
    if (options & VekEvalValue) *f = -*f;
    for (int i = 0; i < n && (options & VekEvalFirst); ++i) gradient[i] = -gradient[i];
    for (int i = 0; i < n * n && (options & VekEvalSecond); ++i) hessian[i] = -hessian[i];
  }
  VekMathFunctionRN* Duplicate() const override { return new Opposite(function_); }

 private:
  const VekMathFunctionRN& function_;
};

}  // namespace

VekBoundedDescent::VekBoundedDescent(const VekMathFunctionRN& function, std::vector<double> low,
                                     std::vector<double> high, bool climbs, double epsilon,
                                     VekSoftwareConfiguration* configuration)
    : function_(function),
      low_(std::move(low)),
      high_(std::move(high)),
      sign_(climbs ? -1 : 1),
      epsilon_(epsilon),
      configuration_(configuration) {}

// Keeps the new place when it is no worse than x. Returns whether the distance has changed.
bool VekBoundedDescent::Go(const double* from, double* x, double& value) {
  const int n = static_cast<int>(low_.size());
  VekMathIntervalND box(n);
  for (int i = 0; i < n; ++i) box.SetInterval(i, VekMathInterval(low_[size_t(i)], high_[size_t(i)]));
  VekMathAttrList attributes;
  VekMathAttrString fromInits("MinimizeWithInits"), best("KeepBestSol");
  attributes.AddAttribute(fromInits), attributes.AddAttribute(best);
  VekMathSetOfPointsND reached(n);
  // The set is both input and output. It takes the start in and is searched for reached places
  // afterwards.
  reached.AddPoint(from);
  const Opposite opposite(function_);
  const VekMathFunctionRN& falling = sign_ > 0 ? function_ : opposite;
  diagnostic_ = falling.Minimize(box, reached, &attributes, configuration_);
  const double before = value;
  for (int i = 0; i < reached.GetNumberOfPoints(); ++i) {
    const double there = function_.Eval(reached[i]);
    // The sign turns the comparison round for a climb, so that 9 replaces 4 because -9 <= -4.
    // Written with a negation, the test also drops a place whose value is NaN.
    if (!(sign_ * there <= sign_ * value)) continue;
    std::copy(reached[i], reached[i] + n, x);
    value = there;
  }
  return std::fabs(std::sqrt(value) - std::sqrt(before)) > epsilon_;
}

double VekBoundedDescent::Run(double* x, bool leavesSaddles) {
  const size_t n = low_.size();
  // This has to precede the first evaluation, because Go compares with that value and would
  // otherwise compare with a place outside the box.
  for (size_t i = 0; i < n; ++i) x[i] = std::clamp(x[i], low_[i], high_[i]);
  double value = function_.Eval(x);
  Go(std::vector<double>(x, x + n).data(), x, value);
  constexpr int kMostSaddles = 4;
  for (int pass = 0; pass < kMostSaddles && leavesSaddles && IsSaddle(x); ++pass) {
    constexpr double kAside = 1e-3;
    const std::vector<double> from(x, x + n);
    bool goesOn = false;
    // Tries both sides of one variable after the other, up for even i and down for odd, until one
    // changes the distance. With a range of 0 to 10 the step is 0.01. The clamp keeps the trial
    // within the box.
    for (size_t i = 0; i < 2 * n && !goesOn; ++i) {
      std::vector<double> aside = from;
      const size_t k = i / 2;
      aside[k] = std::clamp(from[k] + (i % 2 ? -kAside : kAside) * (high_[k] - low_[k]), low_[k], high_[k]);
      goesOn = Go(aside.data(), x, value);
    }
    if (!goesOn) break;
  }
  return value;
}

// Whether the function bends down in some direction that is free at x.
bool VekBoundedDescent::IsSaddle(const double* x) const {
  const size_t n = low_.size();
  double f;
  std::vector<double> gradient(n), h(n * n);
  function_.Eval(x, VekEvalUpToSecond, &f, gradient.data(), h.data());
  std::vector<size_t> free;
  // A limit holds a variable only against a slope. How well a place is known where the function is level: by shares of
  // the range, and by lengths.
  constexpr double kLevel = 1e-9, kNear = 100;
  for (size_t i = 0; i < n; ++i) {
    // With one variable, a second derivative of 2, a range of 10 and epsilon_ 0.001, the place is
    // known to 0.1 and the level is 0.2. A slope of 0.1 at a limit is then no proof that the limit
    // holds the variable.
    double level = 0;  // of what the slope can change by
    for (size_t k = 0; k < n; ++k)
      level += std::fabs(h[n * i + k]) * std::max(kLevel * (high_[k] - low_[k]), kNear * epsilon_);
    const double slope = sign_ * gradient[i];
    if (!(x[i] <= low_[i] && slope > level) && !(x[i] >= high_[i] && slope < -level)) free.push_back(i);
  }
  // Eliminates one variable after the other, the steepest first. The rest bends upwards nowhere. If it bends at all,
  // there is a direction downwards.
  constexpr double kFlat = 1e-7;
  const size_t m = free.size();
  std::vector<double> a(m * m), units(m, 0);
  // Scales the variables so that no entry exceeds 1 in size, which lets one kFlat serve for all of
  // them. A row of zeros has unit 0 and stays zero.
  for (size_t i = 0; i < m; ++i)
    for (size_t k = 0; k < m; ++k) units[i] = std::max(units[i], std::sqrt(std::fabs(h[n * free[i] + free[k]])));
  for (size_t i = 0; i < m; ++i)
    for (size_t k = 0; k < m; ++k)
      a[m * i + k] = units[i] * units[k] > 0 ? sign_ * h[n * free[i] + free[k]] / (units[i] * units[k]) : 0;
  std::vector<size_t> left(m);
  std::iota(left.begin(), left.end(), size_t(0));
  while (!left.empty()) {
    const auto steepest =
        std::max_element(left.begin(), left.end(), [&](size_t i, size_t k) { return a[(m + 1) * i] < a[(m + 1) * k]; });
    const size_t k = *steepest;
    const double pivot = a[(m + 1) * k];
    // No remaining variable bends upwards by itself. A negative diagonal entry leads down, and so
    // does a mixed entry beside flat ones, along one of the two diagonals. For second derivatives
    // 4 and -1 without a mixed one, the pivot 1 is eliminated first, then -1 is found and the
    // result is true.
    if (pivot <= kFlat)
      return std::any_of(left.begin(), left.end(), [&](size_t i) {
        return a[(m + 1) * i] < -kFlat || std::any_of(left.begin(), left.end(), [&](size_t j) {
                 return i != j && std::fabs(a[m * i + j]) > kFlat;
               });
      });
    // The index was copied to k beforehand, as the erase invalidates the iterator. Row k keeps its
    // values for the update below.
    left.erase(steepest);
    for (const size_t i : left)
      for (const size_t j : left) a[m * i + j] -= a[m * i + k] * a[m * k + j] / pivot;
  }
  // Each free variable had a positive pivot, or none was free, so no way down is left.
  return false;
}
