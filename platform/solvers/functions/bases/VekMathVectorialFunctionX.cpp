/*
 * Samples a function of one parameter adaptively and supplies derivatives by differences where a
 * subclass computes none. Sample walks from one end of the domain to the other, holding value and
 * two derivatives at both ends of the current step. It compares the quintic through them with the
 * function halfway and shrinks or accepts the step. The default derivatives use only the value
 * Eval that a subclass must provide, and they keep to _Domain, which Sample therefore sets before
 * its first evaluation.
 */
#include "VekMathVectorialFunctionX.h"

#include <algorithm>
#include <cmath>

#include "VekEvalOptions.h"
#include "VekMathAttrList.h"
#include "VekMathAttrPointerValue.h"
#include "VekMathAttrRepartition.h"
#include "VekMathInterruption.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSmallArray.h"
#include "VekQuinticMiddle.h"
#include "VekTolerance.h"

namespace {

constexpr int kMaxPoints = 200000;
using Values = VekMathSmallArray<double, 8>;

// Derivatives of order 1 and 2 from five values inside the domain, evenly spread around t where there is room.
void Differentiate(const VekMathVectorialFunctionX& f, const VekMathInterval& domain, double t, double unit, double* df,
                   double* d2f) {
  const int n = f.GetDimension();
  // The spacing grows with the square root of |t|: unit 1 and t = 100 give h = 0.01.
  double h = 1e-3 * std::sqrt(unit * std::max(unit, std::fabs(t))), first = t - 2.0 * h;
  const double low = std::min(domain.GetMin(), domain.GetMax()), high = std::max(domain.GetMin(), domain.GetMax());
  if (high > low) {
    // Five places span 4 h, so h is at most a quarter of the domain. The clamp then shifts the
    // group inward near an end, and the function is not evaluated outside. An empty domain means
    // unknown and sets no limit.
    h = std::min(h, 0.25 * (high - low));
    first = std::clamp(t - 2.0 * h, low, high - 4.0 * h);
  }
  // Position of t counted in steps from the first place: 2 when centred, 0 at the lower end of the
  // domain.
  const double u = (t - first) / h;
  if (df) std::fill_n(df, n, 0.0);
  if (d2f) std::fill_n(d2f, n, 0.0);
  Values at(n);
  for (int k = 0; k < 5; ++k) {
    // Derivatives at u of the polynomial that is 1 at k and 0 at the four other places.
    double value = 1.0, slope = 0.0, curve = 0.0;
    for (int m = 0; m < 5; ++m)
      if (m != k) {
        const double factor = (u - m) / (k - m), step = 1.0 / (k - m);
        // Product rule for one more factor. The order matters: curve needs the old slope, and
        // slope the old value. For u = 2 and k = 3 this ends with slope 2/3 and curve 4/3, the
        // usual central weights.
        curve = curve * factor + 2.0 * slope * step;
        slope = slope * factor + value * step;
        value *= factor;
      }
    f.Eval(first + k * h, at.Data());
    for (int i = 0; i < n; ++i) {
      if (df) df[i] += slope * at[i] / h;
      if (d2f) d2f[i] += curve * at[i] / (h * h);
    }
  }
}

// Value, first and second derivative at one parameter: what the quintic needs at one end of a
// step.
struct State {
  double t = 0.0;
  Values f, d, s;
  explicit State(int n) : f(n), d(n), s(n) {}
  void Eval(const VekMathVectorialFunctionX& g, double at) {
    t = at;
    g.Eval(t, f.Data(), d.Data(), s.Data());
  }
};

}  // namespace

VekMathVectorialFunctionX::VekMathVectorialFunctionX(VekSoftwareConfiguration* config, int dimension,
                                                     const VekTolerance& tolerance)
    : _Dimension(dimension), _Config(config), _TolObject(&tolerance) {}

// Claims values alone; the derivatives here are differences, not computed natively.
bool VekMathVectorialFunctionX::IsOption(int options) const { return (options & ~VekEvalValue) == 0; }

int VekMathVectorialFunctionX::GetDiagnostic() const { return _Diagnostic; }

void VekMathVectorialFunctionX::Eval(const double& t, double* f, double* df, double* d2f) const {
  if (f) Eval(t, f);
  EvalDeriv(t, df, d2f);
}

void VekMathVectorialFunctionX::Eval(const double& t, double* f, double* df) const {
  if (f) Eval(t, f);
  if (df) EvalFirstDeriv(t, df);
}

void VekMathVectorialFunctionX::EvalFirstDeriv(const double& t, double* df) const {
  Differentiate(*this, _Domain, t, _TolObject->Scale(), df, nullptr);
}

void VekMathVectorialFunctionX::EvalSecondDeriv(const double& t, double* d2f) const {
  Differentiate(*this, _Domain, t, _TolObject->Scale(), nullptr, d2f);
}

// By default each order takes its own five evaluations. A subclass that gets both at once can
// override this, and the four-argument Eval follows.
void VekMathVectorialFunctionX::EvalDeriv(const double& t, double* df, double* d2f) const {
  if (df) EvalFirstDeriv(t, df);
  if (d2f) EvalSecondDeriv(t, d2f);
}

int VekMathVectorialFunctionX::SampleStepByStep(const VekMathInterval& domain, VekMathSetOfPointsND& values,
                                                VekMathSetOfPointsND& params, const VekMathAttrList* attributes) {
  return Sample(domain, values, params, attributes);
}

int VekMathVectorialFunctionX::Sample(const VekMathInterval& domain, VekMathSetOfPointsND& values,
                                      VekMathSetOfPointsND& params, const VekMathAttrList* attributes) {
  values.Reset();
  params.Reset();
  const double low = std::min(domain.GetMin(), domain.GetMax()), high = std::max(domain.GetMin(), domain.GetMax());
  const double length = high - low;
  // Both sets are already empty when this fails, and _Domain keeps its previous range.
  if (!std::isfinite(length) || values.GetDimension() != _Dimension || params.GetDimension() != 1)
    return _Diagnostic = VekMathInvalidDomain;
  _Domain = VekMathInterval(low, high);

  const auto* given = attributes ? attributes->GetAttribute<VekMathAttrRepartition>() : nullptr;
  // Zero, negative and NaN settings fall back to the default. With length 10 and no attribute,
  // steps lie between 0.001 and 1 and the first is 0.5. The minima keep least <= most <= length,
  // as the clamps below require.
  const auto choose = [](double value, double otherwise) { return value > 0.0 ? value : otherwise; };
  const double sag = choose(given ? given->GetSag() : 0.0, 0.1 * _TolObject->Scale());
  const double most = std::min(choose(given ? given->GetMaxStep() : 0.0, 0.1 * length), length);
  const double least = std::min(choose(given ? given->GetMinStep() : 0.0, 1e-4 * length), most);
  const double direction = given && given->GetDirection() < 0 ? -1.0 : 1.0, end = direction > 0.0 ? high : low;
  const auto* stop = attributes ? attributes->GetAttribute<VekMathAttrPointerValue>("StopParam") : nullptr;
  // The attribute carries an untyped pointer, so the caller must really have stored a
  // VekMathSetOfPointsND there.
  const auto* stops = stop ? static_cast<const VekMathSetOfPointsND*>(stop->GetValue()) : nullptr;

  State here(_Dimension), there(_Dimension), middle(_Dimension);
  const auto store = [&](const State& state) {
    values.AddPoint(state.f.Data());
    params.AddPoint(&state.t);
  };
  here.Eval(*this, direction > 0.0 ? low : high);
  store(here);
  double step = std::clamp(choose(given ? given->GetFirstStep() : 0.0, 0.5 * most), least, most);
  int nextStop = 0;
  // The exact comparison ends the loop because the last step lands on end itself, not on a rounded
  // sum. A domain of length zero yields one point.
  while (here.t != end) {
    VekMathInterruption::Check();
    if (params.GetNumberOfPoints() >= kMaxPoints) return _Diagnostic = VekMathMaxIteration;
    // Passes over stops that are reached, behind or closer than a thousandth of the least step,
    // duplicates included.
    while (stops && nextStop < stops->GetNumberOfPoints() &&
           !(((*stops)[nextStop][0] - here.t) * direction > 1e-3 * least))
      ++nextStop;
    double goal = end;
    if (stops && nextStop < stops->GetNumberOfPoints() && ((*stops)[nextStop][0] - end) * direction < -1e-3 * least)
      goal = (*stops)[nextStop][0];
    // What is left is shared, so that no last step is tiny.
    const double left = std::fabs(goal - here.t);
    // With step 1, a remainder of 1.5 becomes two steps of 0.75. The small margin keeps rounding
    // from splitting a step that just fits.
    double h = left <= step * 1.000001 ? left : left < 2.0 * step ? 0.5 * left : step;
    double error = 0.0;
    for (int attempt = 0; attempt < 60; ++attempt) {
      // Uses goal directly for a full remainder, so that stops and the end are hit without
      // rounding error.
      there.Eval(*this, h == left ? goal : here.t + direction * h);
      const double d = there.t - here.t;
      Eval(0.5 * (here.t + there.t), middle.f.Data(), middle.d.Data());
      double away = 0.0, turn = 0.0;
      for (int i = 0; i < _Dimension; ++i) {
        const VekQuinticMiddle arc(d, here.f[i], here.d[i], here.s[i], there.f[i], there.d[i], there.s[i]);
        away += std::pow(arc.value - middle.f[i], 2), turn += std::pow(arc.slope - middle.d[i], 2);
      }
      error = VekGetStray(d, std::sqrt(away), std::sqrt(turn));
      // A step at the least size is accepted whatever its error, so a kink or jump cannot stall
      // the walk.
      if (error <= sag || h <= least * 1.000001) break;
      // The error of a quintic grows with the sixth power of h, hence the sixth root. An error of
      // 64 times the sag gives 0.9 * 0.5 = 0.45. An infinite or NaN error simply halves the step.
      h = std::max(least, h * (error < HUGE_VAL ? std::clamp(0.9 * std::pow(sag / error, 1.0 / 6.0), 0.2, 0.8) : 0.5));
    }
    // The same rule proposes the next step, at least half and at most three times the accepted one
    // within the limits.
    step =
        std::clamp(h * (error > 0.0 ? std::clamp(0.9 * std::pow(sag / error, 1.0 / 6.0), 0.5, 3.0) : 3.0), least, most);
    // The end of this step starts the next one, which saves evaluating it again.
    std::swap(here, there);
    store(here);
  }
  return _Diagnostic = VekMathOK;
}
