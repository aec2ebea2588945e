/*
 * Solves F(u, v) = G(u, v) = 0 in a box, either by searching it for roots or by refining one start
 * with Newton's method. Both ways wrap the system in XYProblem, which packs values and first
 * derivatives for the square solver and hands the acceptance test back to IsNull. Grids here break
 * down to single points, and derivatives fall back to differences. The constructor, SetScaleOption
 * and SetEpsSol all write epsSol_, which IsNull reads, so the last of them before a solve decides.
 */
#include "VekMathSystemXY.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "VekEvalOptions.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrIntegerValue.h"
#include "VekMathAttrList.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathDifferenceJacobian.h"
#include "VekMathInterval2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSquareProblem.h"
#include "VekTolerance.h"

namespace {

// Neither bit lies in 0x11, the mask that IsOption accepts here, so a system must report first
// derivatives itself before the second ones are built on them.
constexpr int kFirstDerivatives = 0x22;  // both groups of a mask

// Presents the system to the solver as two equations in two unknowns. It keeps a reference, so it
// must not outlive the system; both solve methods create it on the stack.
class XYProblem : public VekMathSquareProblem {
 public:
  explicit XYProblem(const VekMathSystemXY& system) : VekMathSquareProblem(2), system_(system) {}
  void Eval(const double* x, double* f, double* J) override {
    // J is row by row: J[0], J[1] are the derivatives of F in u and v, J[2], J[3] those of G.
    // Without J only the value bit is set, which spares the derivative work.
    const int mode = J ? 3 : 1;
    system_.EvalF(x[0], x[1], mode, f, J, J ? J + 1 : nullptr, nullptr, nullptr, nullptr);
    system_.EvalG(x[0], x[1], mode, f + 1, J ? J + 2 : nullptr, J ? J + 3 : nullptr, nullptr, nullptr, nullptr);
  }
  bool IsNull(const double* x, const double* f, double& norm, const double* J) override {
    // The norm is the squared length, with no root taken, and is set whatever the answer.
    norm = f[0] * f[0] + f[1] * f[1];
    // Without J the derivatives count as zero, which leaves the strictest form of the test.
    return system_.IsNull(x, f[0], f[1], J ? J[0] : 0, J ? J[1] : 0, J ? J[2] : 0, J ? J[3] : 0);
  }
  // Gathers separate arrays per quantity and interleaves them by point. For counts 2 x 3 there are
  // 6 points; the last, c = 5, goes to f[10], f[11] and J[20] to J[23]. Both f and J are written
  // without a test, so both are required.
  void EvalGrid(const int* counts, const double* low, const double* high, double* f, double* J) override {
    const VekMathInterval2D box({low[0], high[0]}, {low[1], high[1]});
    // Widened before multiplying, so that the product is not formed in int.
    const size_t count = static_cast<size_t>(counts[0]) * static_cast<size_t>(counts[1]);
    // One buffer serves both equations, so the values of F must be copied out before G is
    // evaluated into it.
    std::vector<double> grid(3 * count);
    double* part[3] = {grid.data(), grid.data() + count, grid.data() + 2 * count};
    for (int i = 0; i < 2; ++i) {
      if (i == 0)
        system_.EvalF(box, counts, 3, part[0], part[1], part[2], nullptr, nullptr, nullptr);
      else
        system_.EvalG(box, counts, 3, part[0], part[1], part[2], nullptr, nullptr, nullptr);
      for (size_t c = 0; c < count; ++c) {
        f[2 * c + i] = part[0][c];
        J[4 * c + 2 * i] = part[1][c];
        J[4 * c + 2 * i + 1] = part[2][c];
      }
    }
  }

 private:
  const VekMathSystemXY& system_;
};

// Copies the borders out and accepts only finite, ordered ranges; a range of zero width passes.
// After a false answer low and high may be only partly set.
bool IsUsable(const VekMathInterval2D& box, double* low, double* high) {
  const VekMathInterval both[2] = {box.GetX(), box.GetY()};
  for (int k = 0; k < 2; ++k) {
    low[k] = both[k].GetMin();
    high[k] = both[k].GetMax();
    // Written as a negation so that a NaN border, for which each comparison is false, is refused
    // too.
    if (!(low[k] <= high[k]) || !std::isfinite(low[k]) || !std::isfinite(high[k])) return false;
  }
  return true;
}

// Calls `at` for each point of an even grid, u outer, with its index.
template <class Function>
void ForGrid(const VekMathInterval2D& box, const int counts[2], Function at) {
  // A single sample sits at the minimum, which avoids dividing by n - 1 = 0. The last one is the
  // maximum itself, not a rounded sum: [0, 1] with n = 3 gives 0, 0.5, 1. The index of point (i,
  // k) is i * counts[1] + k.
  const VekMathInterval x = box.GetX(), y = box.GetY();
  const auto coordinate = [](const VekMathInterval& range, int i, int n) {
    if (n == 1) return range.GetMin();
    return i + 1 == n ? range.GetMax() : range.GetMin() + i * (range.GetMax() - range.GetMin()) / (n - 1);
  };
  size_t index = 0;
  for (int i = 0; i < counts[0]; ++i)
    for (int k = 0; k < counts[1]; ++k) at(coordinate(x, i, counts[0]), coordinate(y, k, counts[1]), index++);
}

template <class T>
T* Shift(T* array, size_t index) {
  // Keeps an absent array null at every index, so the point evaluation still skips it.
  return array ? array + index : nullptr;
}

}  // namespace

// Only the addresses of the tolerance and the attribute list are kept, so both must outlive the
// system. epsSol_ starts at Epsg and is replaced if the list holds a scale option; that call reads
// tolerance_, which is already set by then.
VekMathSystemXY::VekMathSystemXY(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                 const VekMathAttrList* attributes)
    : configuration_(configuration), tolerance_(&tolerance), epsSol_(tolerance.Epsg()), attributes_(attributes) {
  if (attributes)
    if (const auto* option = attributes->GetAttribute<VekMathAttrScaleOption>()) SetScaleOption(*option);
}

bool VekMathSystemXY::IsAKindOf(const char* name) const {
  // The fixed second name keeps the answer true for this class even where IsA returns another one.
  // A null name matches nothing.
  return name && (std::strcmp(name, IsA()) == 0 || std::strcmp(name, "VekMathSystemXY") == 0);
}
const char* VekMathSystemXY::IsA() const { return "VekMathSystemXY"; }
bool VekMathSystemXY::IsOption(int mask) const { return (mask & ~0x11) == 0; }

void VekMathSystemXY::EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f, double* fu,
                            double* fv, double* fuu, double* fuv, double* fvv) const {
  // Each sample runs through the point form with the same mode, so an output is filled only if its
  // bit is set and its array is given.
  ForGrid(box, counts, [&](double u, double v, size_t i) {
    EvalF(u, v, mode, Shift(f, i), Shift(fu, i), Shift(fv, i), Shift(fuu, i), Shift(fuv, i), Shift(fvv, i));
  });
}

void VekMathSystemXY::EvalG(const VekMathInterval2D& box, const int counts[2], int mode, double* g, double* gu,
                            double* gv, double* guu, double* guv, double* gvv) const {
  ForGrid(box, counts, [&](double u, double v, size_t i) {
    EvalG(u, v, mode, Shift(g, i), Shift(gu, i), Shift(gv, i), Shift(guu, i), Shift(guv, i), Shift(gvv, i));
  });
}

void VekMathSystemXY::EvalF(double u, double v, int mode, double* f, double* fu, double* fv, double* fuu, double* fuv,
                            double* fvv) const {
  // An output needs both its mode bit and a pointer; otherwise it is left untouched. Where the
  // difference defaults are in use, mode 3 with all pointers costs five evaluations of F: one for
  // the value and two for each derivative.
  if (mode & VekEvalValue && f) *f = EvalF(u, v);
  if (mode & VekEvalFirst && fu) *fu = EvalFirstDerivFX(u, v);
  if (mode & VekEvalFirst && fv) *fv = EvalFirstDerivFY(u, v);
  if (mode & VekEvalSecond && fuu) *fuu = EvalSecondDerivFX2(u, v);
  if (mode & VekEvalSecond && fuv) *fuv = EvalSecondDerivFXY(u, v);
  if (mode & VekEvalSecond && fvv) *fvv = EvalSecondDerivFY2(u, v);
}

void VekMathSystemXY::EvalG(double u, double v, int mode, double* g, double* gu, double* gv, double* guu, double* guv,
                            double* gvv) const {
  // The same rule as for F, with the derivatives of G.
  if (mode & VekEvalValue && g) *g = EvalG(u, v);
  if (mode & VekEvalFirst && gu) *gu = EvalFirstDerivGX(u, v);
  if (mode & VekEvalFirst && gv) *gv = EvalFirstDerivGY(u, v);
  if (mode & VekEvalSecond && guu) *guu = EvalSecondDerivGX2(u, v);
  if (mode & VekEvalSecond && guv) *guv = EvalSecondDerivGXY(u, v);
  if (mode & VekEvalSecond && gvv) *gvv = EvalSecondDerivGY2(u, v);
}

namespace {

// Central difference. It divides by the distance between the two rounded abscissas, not by 2h, so
// the rounding of x + h and x - h does not enter the quotient as an error of the step.
template <class Value>
double Difference(const VekTolerance& tolerance, double x, Value value) {
  const double h = VekMathDifferenceStep(x, tolerance.Scale());
  const double high = x + h, low = x - h;
  return (value(high) - value(low)) / (high - low);
}

// Second differences of values lose twice the digits, so their step is longer.
template <class Value>
double SecondDifference(const VekTolerance& tolerance, double x, Value value) {
  const double h = 30 * VekMathDifferenceStep(x, tolerance.Scale());
  return (value(x + h) - 2 * value(x) + value(x - h)) / (h * h);
}

// Takes the four corners around (u, v), with a step of its own for each direction. For value = u v
// the corners add up to 4 h k, so the result is 1.
template <class Value>
double MixedDifference(const VekTolerance& tolerance, double u, double v, Value value) {
  const double h = 30 * VekMathDifferenceStep(u, tolerance.Scale());
  const double k = 30 * VekMathDifferenceStep(v, tolerance.Scale());
  return (value(u + h, v + k) - value(u + h, v - k) - value(u - h, v + k) + value(u - h, v - k)) / (4 * h * k);
}

}  // namespace

// Varies u and holds v fixed; the other first derivatives follow the same pattern.
double VekMathSystemXY::EvalFirstDerivFX(double u, double v) const {
  return Difference(*tolerance_, u, [&](double x) { return EvalF(x, v); });
}
double VekMathSystemXY::EvalFirstDerivFY(double u, double v) const {
  return Difference(*tolerance_, v, [&](double y) { return EvalF(u, y); });
}
double VekMathSystemXY::EvalFirstDerivGX(double u, double v) const {
  return Difference(*tolerance_, u, [&](double x) { return EvalG(x, v); });
}
double VekMathSystemXY::EvalFirstDerivGY(double u, double v) const {
  return Difference(*tolerance_, v, [&](double y) { return EvalG(u, y); });
}
double VekMathSystemXY::EvalSecondDerivFX2(double u, double v) const {
  // With first derivatives at hand one difference of them is enough. Otherwise the values are
  // differenced twice in one formula, which avoids taking a difference of differences.
  if (IsOption(kFirstDerivatives)) return Difference(*tolerance_, u, [&](double x) { return EvalFirstDerivFX(x, v); });
  return SecondDifference(*tolerance_, u, [&](double x) { return EvalF(x, v); });
}
double VekMathSystemXY::EvalSecondDerivFXY(double u, double v) const {
  // Differentiates the u derivative along v; the fallback needs four values of F.
  if (IsOption(kFirstDerivatives)) return Difference(*tolerance_, v, [&](double y) { return EvalFirstDerivFX(u, y); });
  return MixedDifference(*tolerance_, u, v, [&](double x, double y) { return EvalF(x, y); });
}
double VekMathSystemXY::EvalSecondDerivFY2(double u, double v) const {
  if (IsOption(kFirstDerivatives)) return Difference(*tolerance_, v, [&](double y) { return EvalFirstDerivFY(u, y); });
  return SecondDifference(*tolerance_, v, [&](double y) { return EvalF(u, y); });
}
double VekMathSystemXY::EvalSecondDerivGX2(double u, double v) const {
  // The mask asks for both groups at once, so a system reporting only one of them gets the value
  // formula for F and G alike.
  if (IsOption(kFirstDerivatives)) return Difference(*tolerance_, u, [&](double x) { return EvalFirstDerivGX(x, v); });
  return SecondDifference(*tolerance_, u, [&](double x) { return EvalG(x, v); });
}
double VekMathSystemXY::EvalSecondDerivGXY(double u, double v) const {
  if (IsOption(kFirstDerivatives)) return Difference(*tolerance_, v, [&](double y) { return EvalFirstDerivGX(u, y); });
  return MixedDifference(*tolerance_, u, v, [&](double x, double y) { return EvalG(x, y); });
}
double VekMathSystemXY::EvalSecondDerivGY2(double u, double v) const {
  if (IsOption(kFirstDerivatives)) return Difference(*tolerance_, v, [&](double y) { return EvalFirstDerivGY(u, y); });
  return SecondDifference(*tolerance_, v, [&](double y) { return EvalG(u, y); });
}

VekMathDiagnostic VekMathSystemXY::Solve(const VekMathInterval2D& box, VekMathSetOfPointsND& roots,
                                         const VekMathAttrList* attributes) {
  // Cleared before the checks, so a refused call leaves no roots of an earlier one.
  roots.Reset();
  if (!complete_) return VekMathNullFunction;
  double low[2], high[2];
  // The root set must hold points of two coordinates, because each root is a pair (u, v).
  if (!IsUsable(box, low, high) || roots.GetDimension() != 2) return VekMathInvalidDomain;
  VekMathRootSearchOptions options;
  options.samples[0] = options.samples[1] = 12;
  options.distance = tolerance_->Epsg();
  options.maxRoots = maxRoots_;
  // The system's own list is read first, then the one of this call. A sample count in the second
  // overrides the first: 20 there and 8 here gives 8, while no entry here keeps 20. EasySolver and
  // GridGlobalOptimum are joined by OR, so this call can switch them on but not off.
  for (const VekMathAttrList* list : {attributes_, attributes}) {
    if (!list) continue;
    options.samples[0] = list->GetInteger("SamplingPointsX", options.samples[0]);
    options.samples[1] = list->GetInteger("SamplingPointsY", options.samples[1]);
    options.easy = options.easy || list->IsOn("EasySolver");
    options.bestOnly = options.bestOnly || list->IsOn("GridGlobalOptimum");
    if (list->IsOn("LightSingularityTreatment")) options.singularLevels = 6;
    // Tested last, so within one list it prevails over the light treatment.
    if (list->IsOn("NoSingularityTreatment")) options.singularLevels = 3;
  }
  XYProblem problem(*this);
  bool proved = true;
  const VekMathDiagnostic diagnostic = VekMathFindRoots(problem, low, high, options, roots, proved);
  // A search that ended well but could not prove its result is reported as VekMathMaxIteration;
  // other diagnostics pass through unchanged.
  return diagnostic == VekMathOK && !proved ? VekMathMaxIteration : diagnostic;
}

// Refines the start (u, v) in place. A refused input leaves u and v as they were; after a run they
// hold the last iterate, moved into the box, even when the answer is false.
bool VekMathSystemXY::SolveSafeNewton(double& u, double& v, const VekMathInterval2D& box) {
  double low[2], high[2], x[2] = {u, v}, wide[2][2];
  if (!complete_ || !IsUsable(box, low, high) || !std::isfinite(u) || !std::isfinite(v)) return false;
  for (int k = 0; k < 2; ++k) {
    wide[0][k] = low[k] - tolerance_->Epsg();  // roots on the border are found from both sides of it
    wide[1][k] = high[k] + tolerance_->Epsg();
  }
  XYProblem problem(*this);
  VekMathBoxNewton newton;
  newton.Run(problem, wide[0], wide[1], x);
  // Undoes the widening: for a box up to 1 and Epsg 0.001, an iterate of 1.0005 becomes 1.
  // IsUsable has ensured low <= high, which clamp requires.
  u = std::clamp(x[0], low[0], high[0]);
  v = std::clamp(x[1], low[1], high[1]);
  return newton.solved;
}

// Accepts a residual that is tiny in itself, or no larger than a parameter error of epsSol_ could
// explain given the slopes. With epsSol_ = 0.001, fu = 3, gv = 4 and the rest 0, the second bound
// is 1e-6 * 26, so f = 0.005, g = 0 passes with 2.5e-5; with zero slopes it would exceed the bound
// of 1e-6.
bool VekMathSystemXY::IsNull(const double*, double f, double g, double fu, double fv, double gu, double gv) const {
  const double norm = f * f + g * g;
  return norm <= tolerance_->SquareMinLength() ||
         norm <= epsSol_ * epsSol_ * (1 + fu * fu + fv * fv + gu * gu + gv * gv);
}

void VekMathSystemXY::SetEpsSol(double eps, int) {
  // Zero, negative and NaN values are ignored and the former tolerance stays.
  if (eps > 0) epsSol_ = eps;
}
void VekMathSystemXY::SetLevel(int level) { level_ = level; }
// At least one root is allowed for, so zero or a negative n becomes 1.
void VekMathSystemXY::SetMaxNumberOfRoots(int n) { maxRoots_ = std::max(n, 1); }

void VekMathSystemXY::SetScaleOption(const VekMathAttrScaleOption& option) {
  const double s = tolerance_->Scale();
  // Takes the larger of the two scaled tolerances, since IsNull has one bound for both equations.
  // With scale 10 and powers 1 and 2 the result is 100 times LengthFactor. It replaces a value set
  // earlier by SetEpsSol.
  epsSol_ = tolerance_->LengthFactor() *
            std::max(std::pow(s, option.GetCoordPowerScaleF(0)), std::pow(s, option.GetCoordPowerScaleF(1)));
}
