/*
 * Integrates the eleven mass integrands over a parameter region by two nested one-dimensional
 * integrations: one along the border parameter t, whose evaluations run another from the fixed
 * inner value to the border. Integrate goes over the sections twice, first coarsely to learn the
 * size of each result, then with absolute tolerances derived from that size. Tolerances and the
 * limit have to be set before it; the values and relative errors it leaves are read afterwards.
 * One evaluation counter is shared by reference down to the innermost level.
 */
#include "VekMathLatticeIntegralXY.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "SolveFunctionX.h"
#include "VekMathCombinationX.h"
#include "VekMathFunctionX.h"
#include "VekMathIntegration.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekReportIf.h"

namespace {

constexpr int n = VekMathVectorMass::kSize;

// Along a line of the region, at a fixed outer parameter.
class Inner : public VekMathIntegration {
 public:
  Inner(const VekMathVectorMass& mass, int& evaluations)
      : VekMathIntegration(nullptr, n), mass_(mass), evaluations_(evaluations) {}
  void Eval(const double& s, double* values) const override {
    ++evaluations_;
    mass_.Eval(s, outer, values);
  }
  // Set by Outer before it integrates, as the base class passes only the running parameter.
  double outer = 0.0;

 private:
  const VekMathVectorMass& mass_;
  int& evaluations_;
};

class Outer : public VekMathIntegration {
 public:
  Outer(const VekMathVectorMass& mass, const VekMathFunctionX& border, double from, bool limited, double limit,
        const double* tolerances, int& evaluations)
      : VekMathIntegration(nullptr, n),
        mass_(mass),
        border_(border),
        from_(from),
        limited_(limited),
        limit_(limit),
        tolerances_(tolerances),
        evaluations_(evaluations) {}
  void Eval(const double& t, double* values) const override {
    double outer, speed;
    mass_.GetOuter()->Eval(t, VekEvalUpToFirst, &outer, &speed, nullptr);
    double to = border_.Eval(t);
    // The bounds are ordered first because the limit may lie on either side of the start. With
    // start 0 and limit 2, a border at 3 is cut to 2 and one at -1 to 0, which leaves an empty
    // line.
    if (limited_) to = std::clamp(to, std::min(from_, limit_), std::max(from_, limit_));
    std::fill_n(values, n, 0.0);
    // Nothing is swept here, so the zeros just written stand and no surface point is evaluated.
    if (speed == 0.0 || to == from_) return;
    Inner inner(mass_, evaluations_);
    inner.outer = outer;
    inner.Integration(from_, to, tolerances_, values, nullptr);
    // The speed keeps its sign, so stretches where the outer parameter runs back count the other
    // way.
    for (int i = 0; i < n; ++i) values[i] *= speed;
  }

 private:
  const VekMathVectorMass& mass_;
  const VekMathFunctionX& border_;
  double from_;
  bool limited_;
  double limit_;
  const double* tolerances_;
  int& evaluations_;
};

}  // namespace

VekMathLatticeIntegralXY::VekMathLatticeIntegralXY(VekSoftwareConfiguration*, VekMathVectorMass* mass) : mass_(mass) {
  std::fill_n(tolerances_, n, 1e-6);
}

void VekMathLatticeIntegralXY::SetTolerances(const double* relative, int) {
  if (relative) std::copy_n(relative, n, tolerances_);
}

// Nothing clears the limit again, so it holds for later calls of Integrate too.
void VekMathLatticeIntegralXY::Limit(double b) { limit_ = b, limited_ = true; }

int VekMathLatticeIntegralXY::Integrate(double t0, double t1, double a, const VekMathFunctionX* inner) {
  // Cleared before the check, so that a refused call leaves zeros and not earlier results.
  std::fill_n(values_, n, 0.0);
  std::fill_n(errors_, n, 0.0);
  if (VekReportIf(!mass_ || !mass_->GetOuter() || !inner)) return -1;
  // The integrand has a kink where the border passes an end of the region.
  std::vector<double> cuts{t0};
  if (limited_) {
    const double low = std::min(t0, t1), high = std::max(t0, t1);
    for (const double end : {a, limit_}) {
      const VekMathCombinationX gap(inner, 1.0, -end);
      VekMathSetOfPointsND roots(1);
      SolveFunctionX(gap, VekMathInterval(low, high), roots);
      for (int i = 0; i < roots.GetNumberOfPoints(); ++i)
        if (roots[i][0] > low && roots[i][0] < high) cuts.push_back(roots[i][0]);
    }
    // t0 stays first and the cuts follow the direction of travel, so that the sections chain from
    // t0 to t1 also when t1 is the smaller.
    std::sort(cuts.begin() + 1, cuts.end(), [&](double p, double q) { return t0 < t1 ? p < q : p > q; });
  }
  cuts.push_back(t1);

  // The tolerances are relative: a first rule reports what to.
  double inside[n], absolute[n], size[n] = {};
  // An infinite tolerance makes the inner integrations accept their first panel of 15 points. With
  // the three points of Lagrange3, the first pass costs at most 45 evaluations a section.
  std::fill_n(inside, n, HUGE_VAL);
  const auto sum = [&](bool exact) {
    double total[n] = {};
    for (size_t k = 0; k + 1 < cuts.size(); ++k) {
      Outer outer(*mass_, *inner, a, limited_, limit_, inside, evaluations_);
      double part[n], errors[n] = {};
      if (exact)
        outer.Integration(cuts[k], cuts[k + 1], absolute, part, errors);
      else
        outer.Lagrange3(cuts[k], cuts[k + 1], part);
      // Magnitudes are added for the size, so sections of 3 and -3 still give a scale of 6
      // although the result is 0.
      for (int i = 0; i < n; ++i) total[i] += part[i], errors_[i] += errors[i], size[i] += std::fabs(part[i]);
    }
    std::copy_n(total, n, values_);
  };
  sum(false);
  const double length = std::max(std::fabs(t1 - t0), 1e-300);
  for (int i = 0; i < n; ++i) {
    // Sections get equal parts: a size of 50 at 1e-6 over two sections allows 2.5e-5 to each.
    absolute[i] = std::max(tolerances_[i] * size[i], 1e-300) / static_cast<double>(cuts.size() - 1);
    // An inner error is multiplied by outer' and summed over t, hence the division by the net
    // change of the outer parameter. With size 50, tolerance 1e-6 and a steady change of 4,
    // 1.25e-6 inside adds up to 5e-6, a tenth of the whole. The floor serves a border that returns
    // to its start.
    double speed = std::fabs(mass_->GetOuter()->Eval(t1) - mass_->GetOuter()->Eval(t0));
    inside[i] = 0.1 * tolerances_[i] * size[i] / std::max(speed, 1e-3 * length);
  }
  sum(true);
  // A zero result keeps its absolute error, there being nothing to divide by.
  for (int i = 0; i < n; ++i) errors_[i] = values_[i] != 0.0 ? errors_[i] / std::fabs(values_[i]) : errors_[i];
  return 0;
}

void VekMathLatticeIntegralXY::GetResults(double* values, double* relativeErrors) const {
  if (values) std::copy_n(values_, n, values);
  if (relativeErrors) std::copy_n(errors_, n, relativeErrors);
}

void VekMathLatticeIntegralXY::GetCounters(int* evaluations) const {
  // The count runs on over both passes and over earlier calls of Integrate.
  if (evaluations) *evaluations = evaluations_;
}

VekMathLatticeIntegralXY* VekMathCreateLatticeIntegralXY(VekSoftwareConfiguration* config, VekMathVectorMass* mass,
                                                         int) {
  if (VekReportIf(!mass)) return nullptr;
  return new VekMathLatticeIntegralXY(config, mass);
}
