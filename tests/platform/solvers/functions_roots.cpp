// Roots of functions of one variable, built from their answers.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <memory>
#include <random>
#include <vector>

#include "SolveFunctionX.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrList.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathAttrTolObject.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekTolerance.h"

namespace {

// A function given by its formula, that offers as much as it is told to and counts how often it is asked.
class Formula : public VekMathFunctionX {
 public:
  enum Offer { ValueOnly, Slopes, SupersetRule };
  using Jet = std::function<void(double, double*)>;  // value, slope, second derivative
  Formula(Jet jet, Offer offer) : jet_(std::move(jet)), offer_(offer) {}
  const char* IsA() const override { return "Formula"; }
  bool IsOption(int o) const override {
    return offer_ == ValueOnly ? (o & ~1) == 0 : offer_ == Slopes ? (o & ~7) == 0 : (o & 7) == 7;
  }
  using VekMathFunctionX::Eval;
  double Eval(const double& t) const override {
    double jet[3];
    return ++count, jet_(t, jet), jet[0];
  }
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override {
    if (offer_ == ValueOnly) return VekMathFunctionX::Eval(t, options, f, df, d2f);
    double jet[3];
    ++count, jet_(t, jet);
    if (options & 1 && f) *f = jet[0];
    if (options & 2 && df) *df = jet[1];
    if (options & 4 && d2f) *d2f = jet[2];
  }
  VekMathFunctionX* Duplicate() const override { return new Formula(jet_, offer_); }
  mutable int count = 0;

 private:
  Jet jet_;
  Offer offer_;
};

std::vector<double> Values(const VekMathSetOfPointsND& set) {
  return std::vector<double>(set.GetData(), set.GetData() + set.GetNumberOfPoints());
}

struct Root {
  double x;
  int order;
};

// The product of (t - x)^order, with its derivatives, times a scale.
std::vector<double> Jets(const std::vector<Root>& roots, double scale, double t) {
  double f = scale, d = 0.0, s = 0.0;
  for (const Root& root : roots)
    for (int k = 0; k < root.order; ++k) {
      const double u = t - root.x;
      s = s * u + 2.0 * d;
      d = d * u + f;
      f = f * u;
    }
  return {f, d, s};
}

// Random roots on [0, 1] mapped to [shift, shift + size]: simple, double, triple, close together, at the ends.
TEST(FunctionRoots, FindsAllRootsThatItWasBuiltFrom) {
  const char* many = std::getenv("PELMORA_LONG_RUN");
  const int cases = many ? std::atoi(many) : 1500;
  std::mt19937 random(7);
  const auto uniform = [&] { return std::uniform_real_distribution<double>(0.0, 1.0)(random); };
  int failures = 0;
  long evaluations = 0, solves = 0;
  for (int i = 0; i < cases; ++i) {
    std::vector<Root> roots;
    int degree = 0;
    const int most = 1 + static_cast<int>(uniform() * 5);
    while (static_cast<int>(roots.size()) < most && degree < 7) {
      double x = uniform();
      if (uniform() < 0.1) x = std::floor(2.0 * x);                                  // at an end
      if (!roots.empty() && uniform() < 0.3) x = roots.back().x + 1e-3 * uniform();  // close to another
      const int order = uniform() < 0.7 ? 1 : uniform() < 0.6 ? 2 : 3;
      const bool apart = std::all_of(roots.begin(), roots.end(), [&](const Root& r) {
        return std::fabs(r.x - x) > (order + r.order == 2 ? 1e-4 : 0.05);
      });
      if (x < 0.0 || x > 1.0 || !apart) {
        if (uniform() < 0.05) break;
        continue;
      }
      roots.push_back({x, order}), degree += order;
    }
    std::sort(roots.begin(), roots.end(), [](const Root& a, const Root& b) { return a.x < b.x; });
    // Where the function is null over a whole stretch, the stretch's ends are the roots instead.
    int null = 0, longest = 0;
    double largest = 0.0, leastPeak = 1.0;
    for (int k = 0; k <= 1000; ++k) {
      const double value = std::fabs(Jets(roots, 1.0, k / 1000.0)[0]);
      null = value <= 1e-10 ? null + 1 : 0;
      longest = std::max(longest, null), largest = std::max(largest, value);
    }
    for (size_t k = 0; k + 1 < roots.size(); ++k)
      leastPeak = std::min(leastPeak, std::fabs(Jets(roots, 1.0, 0.5 * (roots[k].x + roots[k + 1].x))[0]));
    if (longest > 60 || leastPeak < 2e-14 * largest) continue;  // the latter drown in rounding
    for (const double size : {1.0, 1e-3, 1e3})
      for (const double shift : {0.0, 1e5}) {
        if (shift != 0.0 && size != 1.0) continue;
        const auto jet = [&](double t, double* jets) {
          const std::vector<double> j = Jets(roots, size, (t - shift) / size);
          jets[0] = j[0], jets[1] = j[1] / size, jets[2] = j[2] / (size * size);
        };
        // As a polynomial, by values and slopes, by values alone.
        std::vector<double> c{size};
        for (const Root& r : roots)
          for (int k = 0; k < r.order; ++k) {
            c.push_back(0.0);
            for (int m = static_cast<int>(c.size()) - 1; m >= 0; --m) c[m] = (m ? c[m - 1] : 0.0) - (r.x - 0.5) * c[m];
          }
        for (size_t m = 0; m < c.size(); ++m) c[m] /= std::pow(size, static_cast<double>(m));
        const VekMathPolynomX polynomial(static_cast<int>(c.size()) - 1, c.data(), shift + 0.5 * size);
        const Formula slopes(jet, Formula::Slopes), values(jet, Formula::ValueOnly);
        const VekTolerance tolerance(size);
        VekMathAttrTolObject object(tolerance);
        VekMathAttrScaleOption option(1, 1);
        VekMathAttrList attributes(&object);
        attributes.AddAttribute(option);
        for (const VekMathFunctionX* f :
             {static_cast<const VekMathFunctionX*>(&polynomial), static_cast<const VekMathFunctionX*>(&slopes),
              static_cast<const VekMathFunctionX*>(&values)}) {
          VekMathSetOfPointsND found(1);
          const VekMathDiagnostic diagnostic =
              SolveFunctionX(*f, VekMathInterval(shift, shift + size), found, &attributes);
          ++solves;
          bool same = diagnostic == VekMathOK && found.GetNumberOfPoints() == static_cast<int>(roots.size());
          for (size_t k = 0; same && k < roots.size(); ++k) {
            // A root is no better defined than the function's rounding allows, here 1e-14.
            double rest = 1.0;
            for (size_t m = 0; m < roots.size(); ++m)
              if (m != k) rest *= std::pow(std::fabs(roots[k].x - roots[m].x), roots[m].order);
            const double accuracy = std::max(2e-11, std::pow(1e-14 / rest, 1.0 / roots[k].order));
            same = std::fabs((found[static_cast<int>(k)][0] - shift) / size - roots[k].x) <= accuracy;
          }
          if (!same && ++failures <= 5) {
            std::string text;
            for (const Root& r : roots) text += " " + std::to_string(r.x) + "^" + std::to_string(r.order);
            text += " found";
            for (const double x : Values(found)) text += " " + testing::PrintToString((x - shift) / size);
            ADD_FAILURE() << "case " << i << " size " << size << " shift " << shift << " as " << f->IsA()
                          << (f == &values ? " (values)" : "") << " diagnostic " << diagnostic << ":" << text;
          }
        }
        evaluations += slopes.count + values.count;
      }
  }
  EXPECT_EQ(failures, 0) << "of " << solves;
  RecordProperty("EvaluationsPerSolve", static_cast<int>(1.5 * evaluations / solves));
  if (many)
    std::printf("%ld solves, %d failures, %.1f evaluations a solve\n", solves, failures, 1.5 * evaluations / solves);
}

}  // namespace
