/*
 * Integrates a system of ordinary differential equations from s0 to s1 with steps that adapt to
 * the estimated error. Solve stores the start, then repeats: choose a length, try a Runge-Kutta
 * step, shrink and retry if the error is above 1, otherwise store the point and call
 * ComputeNextPoint, which can stop the march. States, parameters and derivatives grow together,
 * one entry each per point. If a step leaves the domain, its exit is located and becomes the last
 * point.
 */
#include "VekMathDifferentialSystem.h"

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekMathDiagnostic.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathRungeKutta.h"
#include "VekMathSetOfPointsND.h"
#include "VekTolerance.h"

namespace {

constexpr int kMaxSteps = 100000, kEndMarch = 32;

// The unknown by which Y lies outside the domain most, or -1.
int Leaves(const VekMathIntervalND* domain, const double* Y) {
  // A place exactly on the border counts as inside, and so does any place without a domain. The
  // domain may cover just the first unknowns.
  int worst = -1;
  double most = 0.0;
  for (int i = 0; domain && i < domain->GetDimension(); ++i) {
    const double outside = std::max(domain->GetMin(i) - Y[i], Y[i] - domain->GetMax(i));
    if (outside > most) worst = i, most = outside;
  }
  return worst;
}

// The length of the next step, when `left` is left. A last one may be a little longer than wished, so that nothing tiny
// remains; with `sharesRest` the last two have equal lengths.
double ChooseStep(double wished, double left, bool sharesRest, bool& isLast) {
  // With 0.5 left and 0.3 wished, sharing gives two steps of 0.25. With 1.0005 left and 1 wished,
  // the rest is below a thousandth, so one step of 1.0005 ends the march.
  isLast = wished >= left * (1.0 - 1e-12);
  if (isLast) return left;
  if (sharesRest && wished > 0.5 * left) return 0.5 * left;
  isLast = left - wished < 1e-3 * wished;
  return isLast ? left : wished;
}

// The share of a step at which it leaves the domain.
double FindExit(const VekRungeKuttaStep& step, const double* Y, double taken, const VekMathIntervalND* domain,
                double* at) {
  // Bisects on the step's own interpolation, without new evaluations of the system. The share
  // returned is the one still outside, and `at` is just working space: it holds the last place
  // tried, not the exit.
  const int count = domain ? domain->GetDimension() : 0;
  VekMathSmallArray<VekRungeKuttaStep::Course, 4> courses(count);
  for (int i = 0; i < count; ++i) courses[i] = step.GetCourse(Y, taken, i);
  const auto isInside = [&](double share) {
    for (int i = 0; i < count; ++i) at[i] = courses[i].Eval(share);
    return Leaves(domain, at) < 0;
  };
  return VekBisect<60>(0, 1, isInside).outside;
}

// Moves a place just beyond a border onto it.
void PutOnBorder(const VekMathIntervalND& domain, double* Y) {
  const int crossed = std::max(Leaves(&domain, Y), 0);
  for (int k = 0; k < domain.GetDimension(); ++k) Y[k] = std::clamp(Y[k], domain.GetMin(k), domain.GetMax(k));
  const double low = domain.GetMin(crossed), high = domain.GetMax(crossed);
  Y[crossed] = Y[crossed] - low < high - Y[crossed] ? low : high;
}

}  // namespace

VekMathDifferentialSystem::VekMathDifferentialSystem(int dimension, const VekTolerance& tolerance,
                                                     VekSoftwareConfiguration* config)
    : _Dimension(dimension), _TolObject(&tolerance), _Config(config) {}

// By default the march goes on; an override returns kEndMarch to stop it after the point just
// stored.
int VekMathDifferentialSystem::ComputeNextPoint(double, const double*, const double*) { return 0; }

void VekMathDifferentialSystem::GetTolerances(double& first, double& second) const {
  first = 1e-8 * _TolObject->Scale(), second = 1e-8;
}

void VekMathDifferentialSystem::BoundStep(const double*, double&) const {}

// A maximum of 0 or less sets no limit. The minimum does not lengthen steps; it only enters the
// length at which Solve gives up.
void VekMathDifferentialSystem::SetMaxStep(double max, double min) { _MaxStep = max, _MinStep = min; }

void VekMathDifferentialSystem::SetSafeLastStep() { _SafeLastStep = true; }

bool VekMathDifferentialSystem::IsScaled() const { return _TolObject->IsScaleNeeded(); }

int VekMathDifferentialSystem::Solve(const double* Y0, double* s0, double s1, const VekMathIntervalND* domain,
                                     VekMathSetOfPointsND& states, VekMathSetOfPointsND& parameters,
                                     VekMathSetOfPointsND& derivatives) {
  states.Reset(), parameters.Reset(), derivatives.Reset();
  const int n = _Dimension;
  if (!Y0 || !s0 || !std::isfinite(*s0) || !std::isfinite(s1) || (domain && domain->GetDimension() > n) ||
      states.GetDimension() != n || parameters.GetDimension() != 1 || derivatives.GetDimension() != n)
    return VekMathInvalidDomain;
  // The destructor puts the former domain back on every return and on exceptions.
  struct KeepDomain {  // for the march only, whatever ends it
    const VekMathIntervalND*& slot;
    const VekMathIntervalND* before;
    ~KeepDomain() { slot = before; }
  } keep{_Domain, _Domain};
  if (domain) _Domain = domain;

  VekMathSmallArray<double, 8> Y(Y0, n), dY(n), end(n);
  double s = *s0;
  const auto store = [&] { states.AddPoint(Y.Data()), parameters.AddPoint(&s), derivatives.AddPoint(dY.Data()); };
  if (Eval(Y.Data(), s, dY.Data()) != 0) return VekMathNoConvergence;
  store();
  const double direction = s1 >= s ? 1.0 : -1.0, length = std::fabs(s1 - s);
  double absolute, relative;
  GetTolerances(absolute, relative);
  // Below this length a failing step ends the march; the second term keeps s + h distinguishable
  // from s in rounding.
  const double least =
      std::max(_MinStep > 0.0 ? std::min(_MinStep, length) * 1e-6 : 0.0, 1e-14 * std::max(length, std::fabs(s)));
  double step = 0.01 * length;
  VekRungeKuttaStep formula(n);
  for (int i = 0; i < kMaxSteps; ++i) {
    VekMathInterruption::Check();
    const double left = std::fabs(s1 - s);
    // Reached exactly, because the last step takes s1 itself as its end instead of a sum. With s1
    // equal to s0 the start is the only point.
    if (left <= 0.0) return VekMathOK;
    double most = _MaxStep > 0.0 ? _MaxStep : length;
    BoundStep(Y.Data(), most);
    bool isLast;
    const double h = ChooseStep(std::min(step, std::max(most, least)), left, _SafeLastStep, isLast);

    double error = HUGE_VAL;
    const double next = isLast ? s1 : s + direction * h;
    const bool defined = formula.Take(*this, s, Y.Data(), dY.Data(), next);
    if (defined) error = formula.GetError(Y.Data(), absolute, relative);
    // Written as a negation so that an error that is not a number is rejected too. An error of 32
    // shortens the step to 0.9 * 0.5 = 0.45 of its length; an undefined step is cut to a quarter.
    // Retries also count towards kMaxSteps.
    if (!(error <= 1.0)) {
      if (h <= least) return VekMathNoConvergence;
      step =
          std::max(least, h * (defined && error < HUGE_VAL ? std::clamp(0.9 * std::pow(error, -0.2), 0.1, 0.9) : 0.25));
      continue;
    }
    // An error of 1/32 allows a next step 1.8 times as long; growth ends at 5 times.
    step = h * (error > 0.0 ? std::clamp(0.9 * std::pow(error, -0.2), 0.5, 5.0) : 5.0);

    const double taken = next - s;
    std::copy_n(formula.GetState(), n, end.Data());
    if (Leaves(domain, end.Data()) >= 0) {  // the march ends right there, with a step of its own
      const double share = FindExit(formula, Y.Data(), taken, domain, end.Data());
      // The march already starts at the border and heads outwards, so another point would repeat
      // the last one.
      if (std::fabs(share * taken) <= 1e-13 * std::max(length, std::fabs(s))) return VekMathOK;  // it stands there
      formula.Interpolate(Y.Data(), taken, share, end.Data());
      s += share * taken;
      std::copy(end.begin(), end.end(), Y.begin());
      PutOnBorder(*domain, Y.Data());
      // The place was moved onto the border, so its derivative has to be computed anew.
      if (Eval(Y.Data(), s, dY.Data()) != 0) return VekMathNoConvergence;
      store();
      ComputeNextPoint(s, Y.Data(), dY.Data());
      return VekMathOK;
    }
    s = next;
    std::copy(end.begin(), end.end(), Y.begin());
    // The derivative at the end of this step serves as the start of the next one.
    std::copy_n(formula.GetDerivative(), n, dY.Data());
    store();
    if (ComputeNextPoint(s, Y.Data(), dY.Data()) == kEndMarch) return kEndMarch;
  }
  return VekMathMaxIteration;
}
