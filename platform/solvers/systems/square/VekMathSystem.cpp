/*
 * Solves a square system whose equations a subclass supplies. Solve turns the box, the tolerance
 * and the attributes into search options and leaves the work to VekMathFindRoots, while
 * SolveSafeNewton runs Newton's method from one start. Both reach the equations through
 * SystemProblem, which calls back the virtual methods of the system, so an override there changes
 * both. They leave gaveUp_ and flatness_ behind, from which IsEasySolverOn and
 * InterSol_GetFlatness answer. VekMathCheckSystem compares a system's Jacobian with differences of
 * its values.
 */
#include "VekMathSystem.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrIntegerValue.h"
#include "VekMathAttrList.h"
#include "VekMathAttrPointerValue.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathCheckSystem.h"
#include "VekMathDifferenceJacobian.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSquareProblem.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

namespace {

constexpr int kRoom = VekMathSquareProblem::kRoom;

// Adapts a system to the solvers' interface. J_ and box_ are work space that the calls overwrite,
// and the system is borrowed, so it must outlive the problem.
class SystemProblem : public VekMathSquareProblem {
 public:
  explicit SystemProblem(VekMathSystem& system)
      : VekMathSquareProblem(system.GetDimension()), system_(system), J_(n), box_(n) {
    areOfOneKind = system.AreOfOneKind();
  }
  void Eval(const double* x, double* f, double* J) override {
    if (!J) return system_.Eval(x, f);
    system_.Eval(x, f, &J_);
    std::copy_n(J_.GetData(), n * n, J);
  }
  bool IsNull(const double* x, const double* f, double& norm, const double* J) override {
    // The system takes its Jacobian as a matrix object, so the raw array is copied into J_ first;
    // without J the test runs on the residual alone.
    if (J) std::copy_n(J, n * n, J_.GetData());
    return system_.IsNull(x, f, norm, J ? &J_ : nullptr);
  }
  bool HoldsNoRoot(const double* low, const double* high) override {
    for (int k = 0; k < n; ++k) box_.SetMin(k, low[k]), box_.SetMax(k, high[k]);
    return system_.FindRootNearSingularity(box_);
  }
  void EvalGrid(const int* counts, const double* low, const double* high, double* f, double* J) override {
    system_.EvalGrid(counts, low, high, f, J);
  }

 private:
  VekMathSystem& system_;
  VekMathNxNFullMatrix J_;
  VekMathIntervalND box_;
};

// The default evaluations one by one, for EvalGrid.
class PointByPoint : public VekMathSquareProblem {
 public:
  // Serves grid evaluation alone: its Eval fills J without a test for null, and its IsNull accepts
  // nothing.
  explicit PointByPoint(VekMathSystem& system) : VekMathSquareProblem(system.GetDimension()), system_(system), J_(n) {}
  void Eval(const double* x, double* f, double* J) override {
    system_.Eval(x, f, &J_);
    std::copy_n(J_.GetData(), n * n, J);
  }
  bool IsNull(const double*, const double*, double&, const double*) override { return false; }

 private:
  VekMathSystem& system_;
  VekMathNxNFullMatrix J_;
};

bool IsUsable(const VekMathIntervalND& box, int n, double* low, double* high) {
  if (box.GetDimension() != n) return false;
  for (int k = 0; k < n; ++k) {
    low[k] = box.GetMin(k);
    high[k] = box.GetMax(k);
    // The negated comparison also rejects NaN. A box of zero width, low equal to high, passes.
    if (!(low[k] <= high[k]) || !std::isfinite(low[k]) || !std::isfinite(high[k])) return false;
  }
  return true;
}

}  // namespace

// A dimension outside 1 to kRoom is clamped, as the solvers use arrays of kRoom entries; n = 0
// gives 1. The attribute list is kept by pointer and read again by each search, so it must outlive
// the system.
VekMathSystem::VekMathSystem(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, int n,
                             const VekMathAttrList* attributes)
    : configuration_(configuration),
      tolerance_(&tolerance),
      dimension_(std::clamp(n, 1, kRoom)),
      epsSol_(tolerance.Epsg()),
      attributes_(attributes) {
  if (attributes)
    if (const auto* option = attributes->GetAttribute<VekMathAttrScaleOption>()) SetScaleOption(*option);
}

const char* VekMathSystem::IsA() const { return "VekMathSystem"; }
bool VekMathSystem::IsAKindOf(const char* name) const {
  return name && (std::strcmp(name, IsA()) == 0 || std::strcmp(name, "VekMathSystem") == 0);
}

VekMathDiagnostic VekMathSystem::Solve(const VekMathIntervalND& box, VekMathSetOfPointsND& roots,
                                       const VekMathAttrList* attributes) {
  // Emptied before the checks, so that a failed call leaves no roots of an earlier one.
  roots.Reset();
  if (!complete_) return VekMathNullFunction;
  double low[kRoom], high[kRoom];
  if (!IsUsable(box, dimension_, low, high) || roots.GetDimension() != dimension_) return VekMathInvalidDomain;
  VekMathRootSearchOptions options;
  // The grid grows with the power n of the samples: 8^3 = 512, 5^4 = 625 and 4^5 = 1024 points.
  // Hence fewer samples an unknown in higher dimensions.
  const int samples = dimension_ <= 3 ? 8 : dimension_ == 4 ? 5 : 4;
  std::fill_n(options.samples, kRoom, samples);
  options.distance = tolerance_->Epsg();
  options.easy = easySolver_ != 0;
  // The list of the constructor comes first, so sampling counts and singularity levels of this
  // call replace its own. The two flags are joined by "or": a list can switch them on but not off.
  // Within one list "NoSingularityTreatment" is read last and wins over the light one.
  for (const VekMathAttrList* list : {attributes_, attributes}) {
    if (!list) continue;
    if (const auto* wish = list->GetAttribute<VekMathAttrPointerValue>("SamplingPoints"))
      if (const int* counts = static_cast<const int*>(wish->GetValue()))
        std::copy_n(counts, dimension_, options.samples);
    options.easy = options.easy || list->IsOn("EasySolver");
    options.bestOnly = options.bestOnly || list->IsOn("GridGlobalOptimum");
    if (list->IsOn("LightSingularityTreatment")) options.singularLevels = 6;
    if (list->IsOn("NoSingularityTreatment")) options.singularLevels = 3;
  }
  SystemProblem problem(*this);
  bool proved = true;
  const VekMathDiagnostic diagnostic = VekMathFindRoots(problem, low, high, options, roots, proved);
  // Written after each search, so a later search that completes its proof clears the flag.
  gaveUp_ = !proved;
  return diagnostic;
}

// Works on x in place, also when no root is found; the other outputs are optional copies.
bool VekMathSystem::SolveSafeNewton(const VekMathIntervalND& box, double* x, double* solution, double* f,
                                    VekMathNxNFullMatrix* J, int* singular) {
  if (VekReportIf(!x || !complete_)) return false;
  double low[kRoom], high[kRoom];
  if (!IsUsable(box, dimension_, low, high)) return false;
  for (int k = 0; k < dimension_; ++k)
    if (!std::isfinite(x[k])) return false;
  const double epsg = tolerance_->Epsg();
  // With InterSol each side moves out by the width of the box: [0, 2] becomes [-2, 4]. Otherwise
  // it moves by Epsg, which is also the least margin, so a box of zero width still leaves Newton
  // some room.
  const double margin = interSol_ ? 1.0 : 0.0;
  double bounds[2][kRoom];
  for (int k = 0; k < dimension_; ++k) {
    // Roots on the border are found from both sides of it.
    const double more = std::max(epsg, margin * (high[k] - low[k]));
    bounds[0][k] = low[k] - more;
    bounds[1][k] = high[k] + more;
  }
  SystemProblem problem(*this);
  VekMathBoxNewton newton;
  newton.Run(problem, bounds[0], bounds[1], x);
  // Undoes the margin of Epsg, so that a root met just across the border is returned on it.
  if (!interSol_)
    for (int k = 0; k < dimension_; ++k) x[k] = std::clamp(x[k], low[k], high[k]);
  flatness_ = newton.flatness;
  if (solution) std::copy_n(x, dimension_, solution);
  if (f) std::copy_n(newton.f, dimension_, f);
  if (J) std::copy_n(newton.J, dimension_ * dimension_, J->GetData());
  if (singular) *singular = newton.singular;
  return newton.solved;
}

void VekMathSystem::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  if (f) Eval(x, f);
  if (J) EvalJacobian(x, J);
}

// Differences the two-argument Eval, so a subclass that supplies values alone still has a
// Jacobian. That Eval must not ask for the Jacobian itself, or the two would call each other
// without end.
void VekMathSystem::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  if (!J) return;
  VekMathDifferenceJacobian<kRoom>(
      dimension_, dimension_, x, tolerance_->Scale(), [this](const double* at, double* f) { Eval(at, f); }, *J);
}

// The qualified call picks the default loop of the base class. SystemProblem would not do here:
// its EvalGrid comes straight back to this method.
void VekMathSystem::EvalGrid(const int* counts, const double* low, const double* high, double* f, double* J) {
  PointByPoint problem(*this);
  problem.VekMathSquareProblem::EvalGrid(counts, low, high, f, J);
}

bool VekMathSystem::IsRoot(const double*, const double* f, double& norm, const VekMathNxNFullMatrix* J) {
  norm = VekMathDot(dimension_, f, f);
  // A steep system turns small errors in x into large residuals, so the limit grows with the
  // Jacobian. For |J|^2 = 3 the size is 4, and |f| may reach 10 * 2 = 20 relative epsilons.
  const double size = J ? 1 + VekMathDot(dimension_ * dimension_, J->GetData(), J->GetData()) : 1;
  return norm <= 100 * tolerance_->SquareRelativeEpsilon() * size;
}

// A residual within the minimal length passes whatever J is. Beyond that, epsSol_ = 0.001 and
// |J|^2 = 3 allow |f|^2 up to 4e-6, that is |f| up to 0.002; without J the limit is 0.001.
bool VekMathSystem::IsNull(const double*, const double* f, double& norm, const VekMathNxNFullMatrix* J) {
  norm = VekMathDot(dimension_, f, f);
  if (norm <= tolerance_->SquareMinLength()) {
    norm = 0;
    return true;
  }
  const double size = J ? 1 + VekMathDot(dimension_ * dimension_, J->GetData(), J->GetData()) : 1;
  return norm <= epsSol_ * epsSol_ * size;
}

void VekMathSystem::SetInterSol(int on) { interSol_ = on; }
double VekMathSystem::InterSol_GetFlatness() const { return flatness_; }
bool VekMathSystem::FindRootNearSingularity(const VekMathIntervalND&) { return false; }
void VekMathSystem::SetRelativeEpsSol(double eps) {
  // Zero, negative and NaN values are ignored and keep the former epsilon.
  if (eps > 0) epsSol_ = eps * tolerance_->Scale();
}
void VekMathSystem::SetEasySolver(int on) { easySolver_ = on; }
int VekMathSystem::IsEasySolverOn() const { return easySolver_ || gaveUp_; }

// Takes the largest scale among the equations, since one epsilon serves them all: with a scale of
// 1000 and powers 1 and 0, largest is 1000. This replaces the epsilon set before.
void VekMathSystem::SetScaleOption(const VekMathAttrScaleOption& option) {
  double largest = 0;
  for (int i = 0; i < dimension_; ++i)
    largest = std::max(largest, std::pow(tolerance_->Scale(), option.GetCoordPowerScaleF(i)));
  epsSol_ = tolerance_->LengthFactor() * largest;
}

void VekMathSystem::SetVerySuspectCoeffs(double a, double b, double c) {
  suspectCoeffs_[0] = a;
  suspectCoeffs_[1] = b;
  suspectCoeffs_[2] = c;
}

void VekMathSystem::UnScaleX(const double* x, double* model) const {
  // memmove lets both arguments be the same array.
  std::memmove(model, x, sizeof(double) * dimension_);
}
void VekMathSystem::ScaleFx(const double* f, double* scaled) const {
  std::memmove(scaled, f, sizeof(double) * dimension_);
}
void VekMathSystem::ScaleJacobianFX(const VekMathNxNFullMatrix& J, VekMathNxNFullMatrix& scaled) const {
  if (&J != &scaled) scaled = J;
}

// Borrows the system. The step must not be zero, as CheckAll divides by it.
VekMathCheckSystem::VekMathCheckSystem(VekMathSystem* system, double step) : system_(system), step_(step) {}

// Returns 0 when the Jacobian agrees with central differences, otherwise the one-based number, row
// by row, of the element with the largest error: for n = 3, row 1 and column 2 (from 0) give 6.
// Null input gives 1. The tolerance grows with the largest element: 9 allows an error of 1e-4 * 10
// = 0.001.
int VekMathCheckSystem::CheckAll(const double* x) {
  if (VekReportIf(!system_ || !x)) return 1;
  const int n = system_->GetDimension();
  VekMathNxNFullMatrix J(n);
  double f[kRoom], at[kRoom], plus[kRoom], minus[kRoom];
  system_->Eval(x, f, &J);
  double size = 0, worst = 0;
  for (int i = 0; i < n * n; ++i) size = std::max(size, std::fabs(J.GetCoef(i)));
  int element = 0;
  std::copy_n(x, n, at);
  for (int k = 0; k < n; ++k) {
    at[k] = x[k] + step_;
    system_->Eval(at, plus);
    at[k] = x[k] - step_;
    system_->Eval(at, minus);
    // Restored so that the next column varies its own unknown alone.
    at[k] = x[k];
    for (int i = 0; i < n; ++i) {
      const double error = std::fabs((plus[i] - minus[i]) / (2 * step_) - J.GetCoef(i, k));
      if (error > worst) worst = error, element = i * n + k + 1;
    }
  }
  // Differences follow the Jacobian up to the square of the step.
  return worst > 1e-4 * (1 + size) ? element : 0;
}
