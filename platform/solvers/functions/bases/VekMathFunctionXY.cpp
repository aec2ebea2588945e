/*
 * Supplies a function of two variables with everything beyond its value: derivatives by
 * differences, images over boxes by sampling, grids, and plain answers to the optional queries.
 * Second and third derivatives start from the highest order that VekMathNativeOptions reports and
 * fall back to bare values. Calls go through virtual methods, so an override of one derivative
 * also reaches the combined forms, grids and image estimates that rest on it.
 */
#include "VekMathFunctionXY.h"

#include <algorithm>
#include <cmath>

#include "VekMathAttrScaleOption.h"
#include "VekMathBernsteinXY.h"
#include "VekMathCompositionXYToX.h"
#include "VekMathDifferences.h"
#include "VekMathInterval2D.h"
#include "VekMathMinimizerXY.h"
#include "VekMathSmallArray.h"
#include "VekTolerance.h"

int _VekNewThirdDeriv = 0x100000;

using namespace VekMathDifferences;

namespace {

// A fair estimate from a grid of 5 x 5 values, no enclosure.
template <class G>
VekMathInterval EstimateImage(const G& g, const VekMathInterval& x, const VekMathInterval& y) {
  constexpr int n = 5;
  double low = HUGE_VAL, high = -HUGE_VAL;
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < n; ++j) {
      const double value = g(x.GetMin() + x.Length() * i / (n - 1), y.GetMin() + y.Length() * j / (n - 1));
      low = std::min(low, value), high = std::max(high, value);
    }
  // Widens the sampled range by a tenth of its width at either end: x * x over [0, 1] gives
  // samples from 0 to 1 and the result [-0.1, 1.1]. A peak between the samples goes unseen, and
  // equal samples give an interval of zero width.
  const double margin = 0.1 * (high - low);
  return VekMathInterval(low - margin, high + margin);
}

}  // namespace

bool VekMathFunctionXY::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathFunctionXY") || VekMathFunctionGeneral::IsAKindOf(name);
}

int VekMathFunctionXY::GetNumberOfVariables() const { return 2; }

void VekMathFunctionXY::Eval(const double& x, const double& y, int options, double* f, double* fx, double* fy,
                             double* fxx, double* fxy, double* fyy) const {
  // A number is written only if its bit is set and its pointer is not null. Each comes from its
  // own virtual method, so nothing is shared between them; a class that can compute them together
  // overrides this form.
  if (options & VekEvalValue && f) *f = Eval(x, y);
  if (options & VekEvalFirst) {
    if (fx) *fx = EvalFirstDerivX(x, y);
    if (fy) *fy = EvalFirstDerivY(x, y);
  }
  if (options & VekEvalSecond) {
    if (fxx) *fxx = EvalSecondDerivX2(x, y);
    if (fxy) *fxy = EvalSecondDerivXY(x, y);
    if (fyy) *fyy = EvalSecondDerivY2(x, y);
  }
}

double VekMathFunctionXY::EvalFirstDerivX(const double& x, const double& y) const {
  // Holds y fixed and differences along x alone. kValueStep goes with differences of plain values;
  // the methods below take kDerivativeStep where they difference a derivative once.
  return First([&](double t) { return Eval(t, y); }, x, Step(*this, x, kValueStep));
}

double VekMathFunctionXY::EvalFirstDerivY(const double& x, const double& y) const {
  return First([&](double t) { return Eval(x, t); }, y, Step(*this, y, kValueStep));
}

double VekMathFunctionXY::EvalSecondDerivX2(const double& x, const double& y) const {
  // With a native fx a single difference is enough. The bit must mean that EvalFirstDerivX itself
  // is overridden; otherwise this would difference a difference.
  if (VekMathNativeOptions(*this) & VekEvalFirst)
    return First([&](double t) { return EvalFirstDerivX(t, y); }, x, Step(*this, x, kDerivativeStep));
  return Second([&](double t) { return Eval(t, y); }, x, Step(*this, x, kValueStep));
}

double VekMathFunctionXY::EvalSecondDerivXY(const double& x, const double& y) const {
  if (VekMathNativeOptions(*this) & VekEvalFirst)
    return First([&](double t) { return EvalFirstDerivX(x, t); }, y, Step(*this, y, kDerivativeStep));
  const double h = Step(*this, x, kValueStep), k = Step(*this, y, kValueStep);
  const auto cross = [&](double a, double b) {
    // The signs cancel the constant, pure x and pure y terms and leave the mixed one: for x * y
    // the sum is exactly 4 * a * b, and the quotient 1.
    return (Eval(x + a, y + b) - Eval(x + a, y - b) - Eval(x - a, y + b) + Eval(x - a, y - b)) / (4.0 * a * b);
  };
  // Halving both steps quarters the leading error, so adding a third of the change removes it. For
  // x * x * x * y at x = 1 with h = 0.1, wide is 3.01 and narrow 3.0025, which gives 3.0025 -
  // 0.0025 = 3. The price is eight evaluations.
  const double wide = cross(h, k), narrow = cross(0.5 * h, 0.5 * k);
  return narrow + (narrow - wide) / 3.0;
}

double VekMathFunctionXY::EvalSecondDerivY2(const double& x, const double& y) const {
  if (VekMathNativeOptions(*this) & VekEvalFirst)
    return First([&](double t) { return EvalFirstDerivY(x, t); }, y, Step(*this, y, kDerivativeStep));
  return Second([&](double t) { return Eval(x, t); }, y, Step(*this, y, kValueStep));
}

double VekMathFunctionXY::EvalThirdDerivX3(const double& x, const double& y) const {
  const int native = VekMathNativeOptions(*this);
  // The highest native order must be tested first, since it leaves the fewest differences to take:
  // one from second derivatives, two from first ones, three from values.
  if (native & VekEvalSecond)
    return First([&](double t) { return EvalSecondDerivX2(t, y); }, x, Step(*this, x, kDerivativeStep));
  if (native & VekEvalFirst)
    return Second([&](double t) { return EvalFirstDerivX(t, y); }, x, Step(*this, x, kValueStep));
  return Third([&](double t) { return Eval(t, y); }, x, Step(*this, x, kThirdStep));
}

double VekMathFunctionXY::EvalThirdDerivX2Y(const double& x, const double& y) const {
  const int native = VekMathNativeOptions(*this);
  if (native & VekEvalSecond)
    return First([&](double t) { return EvalSecondDerivX2(x, t); }, y, Step(*this, y, kDerivativeStep));
  // Starts from fy so that both remaining differences run along x; from fx they would need both
  // axes.
  if (native & VekEvalFirst)
    return Second([&](double t) { return EvalFirstDerivY(t, y); }, x, Step(*this, x, kValueStep));
  // The inner second difference runs anew for each sample along y. Its step depends on x and not
  // on s, so it is computed once outside.
  const double h = Step(*this, x, kThirdStep);
  return First([&](double s) { return Second([&](double t) { return Eval(t, s); }, x, h); }, y,
               Step(*this, y, kThirdStep));
}

double VekMathFunctionXY::EvalThirdDerivXY2(const double& x, const double& y) const {
  const int native = VekMathNativeOptions(*this);
  if (native & VekEvalSecond)
    return First([&](double t) { return EvalSecondDerivY2(t, y); }, x, Step(*this, x, kDerivativeStep));
  if (native & VekEvalFirst)
    return Second([&](double t) { return EvalFirstDerivX(x, t); }, y, Step(*this, y, kValueStep));
  const double h = Step(*this, y, kThirdStep);
  return First([&](double s) { return Second([&](double t) { return Eval(s, t); }, y, h); }, x,
               Step(*this, x, kThirdStep));
}

double VekMathFunctionXY::EvalThirdDerivY3(const double& x, const double& y) const {
  const int native = VekMathNativeOptions(*this);
  if (native & VekEvalSecond)
    return First([&](double t) { return EvalSecondDerivY2(x, t); }, y, Step(*this, y, kDerivativeStep));
  if (native & VekEvalFirst)
    return Second([&](double t) { return EvalFirstDerivY(x, t); }, y, Step(*this, y, kValueStep));
  return Third([&](double t) { return Eval(x, t); }, y, Step(*this, y, kThirdStep));
}

void VekMathFunctionXY::EvalAllThirdDerivs(const double& x, const double& y, double& xxx, double& xxy, double& xyy,
                                           double& yyy) const {
  xxx = EvalThirdDerivX3(x, y), xxy = EvalThirdDerivX2Y(x, y);
  xyy = EvalThirdDerivXY2(x, y), yyy = EvalThirdDerivY3(x, y);
}

void VekMathFunctionXY::EvalUpToThirdDeriv(const double& x, const double& y, double* f, double* fx, double* fy,
                                           double* fxx, double* fxy, double* fyy, double* fxxx, double* fxxy,
                                           double* fxyy, double* fyyy) const {
  // Asks for all orders up to the second and relies on null pointers to drop what is not wanted,
  // so an override of Eval must accept null too.
  Eval(x, y, VekEvalUpToSecond, f, fx, fy, fxx, fxy, fyy);
  // Spares the costly third derivatives when none is wanted. A single wanted one makes
  // EvalAllThirdDerivs compute all four.
  if (!fxxx && !fxxy && !fxyy && !fyyy) return;
  double third[4];
  EvalAllThirdDerivs(x, y, third[0], third[1], third[2], third[3]);
  double* const out[4] = {fxxx, fxxy, fxyy, fyyy};
  for (int i = 0; i < 4; ++i)
    if (out[i]) *out[i] = third[i];
}

bool VekMathFunctionXY::EvalTogether(const VekMathFunctionXY* const*, double, double, int, double*) const {
  // False sends VekMathJet::Of to the coordinates one by one. The jet is not written then.
  return false;
}

VekMathInterval VekMathFunctionXY::Eval(const VekMathInterval& x, const VekMathInterval& y, const VekTolerance&) const {
  // The double arguments pick the pointwise Eval, not this overload, so there is no recursion. The
  // tolerance has no effect on the estimate; both hold for the derivative images below.
  return EstimateImage([this](double s, double t) { return Eval(s, t); }, x, y);
}

VekMathInterval VekMathFunctionXY::EvalFirstDerivX(const VekMathInterval& x, const VekMathInterval& y,
                                                   const VekTolerance&) const {
  return EstimateImage([this](double s, double t) { return EvalFirstDerivX(s, t); }, x, y);
}

VekMathInterval VekMathFunctionXY::EvalFirstDerivY(const VekMathInterval& x, const VekMathInterval& y,
                                                   const VekTolerance&) const {
  return EstimateImage([this](double s, double t) { return EvalFirstDerivY(s, t); }, x, y);
}

VekMathInterval VekMathFunctionXY::EvalSecondDerivX2(const VekMathInterval& x, const VekMathInterval& y,
                                                     const VekTolerance&) const {
  return EstimateImage([this](double s, double t) { return EvalSecondDerivX2(s, t); }, x, y);
}

VekMathInterval VekMathFunctionXY::EvalSecondDerivXY(const VekMathInterval& x, const VekMathInterval& y,
                                                     const VekTolerance&) const {
  return EstimateImage([this](double s, double t) { return EvalSecondDerivXY(s, t); }, x, y);
}

VekMathInterval VekMathFunctionXY::EvalSecondDerivY2(const VekMathInterval& x, const VekMathInterval& y,
                                                     const VekTolerance&) const {
  return EstimateImage([this](double s, double t) { return EvalSecondDerivY2(s, t); }, x, y);
}

void VekMathFunctionXY::EvalGrid(const VekMathInterval2D& box, const int counts[2], int options, double* f, double* fx,
                                 double* fy, double* fxx, double* fxy, double* fyy) const {
  VekMathSmallArray<double, 64> x(counts[0]), y(counts[1]);
  const auto spread = [](const VekMathInterval& range, VekMathSmallArray<double, 64>& values) {
    const int n = values.Size();
    // The max avoids a division by zero when n is 1.
    for (int i = 0; i < n; ++i) values[i] = range.GetMin() + range.Length() * i / std::max(n - 1, 1);
    // Rounding in the formula may miss the high end slightly, so the last value is set outright. A
    // single sample must stay at the low end, hence the test.
    if (n > 1) values[n - 1] = range.GetMax();
  };
  spread(box.GetX(), x), spread(box.GetY(), y);
  EvalGrid(x.Size(), x.Data(), y.Size(), y.Data(), options, f, fx, fy, fxx, fxy, fyy);
}

void VekMathFunctionXY::EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f, double* fx,
                                 double* fy, double* fxx, double* fxy, double* fyy) const {
  // Keeps null as null; with an offset added it would look like a wanted array to Eval.
  const auto at = [](double* values, int k) { return values ? values + k : nullptr; };
  // k advances with j, the faster index: with ny = 3 the point (2, 1) is written at 2 * 3 + 1 = 7.
  for (int i = 0, k = 0; i < nx; ++i)
    for (int j = 0; j < ny; ++j, ++k)
      Eval(x[i], y[j], options, at(f, k), at(fx, k), at(fy, k), at(fxx, k), at(fxy, k), at(fyy, k));
}

VekMathDiagnostic VekMathFunctionXY::Minimize(const VekMathInterval2D& box, VekMathSetOfPointsND& minima,
                                              const VekMathAttrList* attributes, VekSoftwareConfiguration*) const {
  return VekMinimizerXY::Minimize(*this, box, minima, attributes, 1.0);
}

VekMathDiagnostic VekMathFunctionXY::Maximize(const VekMathInterval2D& box, VekMathSetOfPointsND& maxima,
                                              const VekMathAttrList* attributes, VekSoftwareConfiguration*) const {
  return VekMinimizerXY::Minimize(*this, box, maxima, attributes, -1.0);
}

// Enough only for a class that borrows nothing. One that borrows functions must override this, or
// the copy would still depend on them.
VekMathFunctionXY* VekMathFunctionXY::DeepDuplicate() const { return Duplicate(); }

// Drops the tolerance but calls the virtual DeepDuplicate, so a class with no use for a tolerance
// overrides only that one.
VekMathFunctionXY* VekMathFunctionXY::DeepDuplicateWithTol(const VekTolerance*) const { return DeepDuplicate(); }

bool VekMathFunctionXY::GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY&) const { return false; }

const VekTolerance& VekMathFunctionXY::GetTolerance() const { return VekGetDefaultTolerance(); }

// Value and variables count as plain lengths, power 1 each. A function such as a squared distance
// must override this.
void VekMathFunctionXY::GetScaleOption(VekMathAttrScaleOption& out) const { out = VekMathAttrScaleOption(1, 1); }

VekMathFunctionX* VekMathFunctionXY::CreateCompositionX(const VekMathFunctionXY* f, const VekMathFunctionX* x,
                                                        const VekMathFunctionX* y) {
  // The caller deletes the result, and f, x and y must outlive it.
  return new VekMathCompositionXYToX(f, x, y);
}
