/*
 * Turns a blend's equation, which has one unknown more than equations, into a square system that
 * can be solved for single places. Either one unknown is held at a value, or two neighbouring ones
 * are replaced by the parameter of a line. The solver works on the shorter row y, and Complete
 * expands it to the equation's row x before each evaluation and for each result. FindStarts
 * searches a whole domain, while Reconverge improves a place that is already near.
 */
#include "VekBlendStartSystem.h"

#include <cmath>

#include "VekBlendSides.h"
#include "VekConnectEquation.h"
#include "VekMathAttrList.h"
#include "VekMathAttrPointerValue.h"
#include "VekMathFunctionX.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekTolerance.h"

VekBlendStartSystem::VekBlendStartSystem(VekSoftwareConfiguration* configuration, VekConnectEquation& equation,
                                         int given, double value, const VekTolerance& tolerance)
    : VekMathSystem(configuration, tolerance, equation.GetNumberOfUnknowns() - 1),
      equation_(equation),
      given_(given),
      value_(value) {
  areOfOneKind_ = equation.AreOfOneKind();
}

VekBlendStartSystem::VekBlendStartSystem(VekSoftwareConfiguration* configuration, VekConnectEquation& equation,
                                         int given, const VekSupportLine& line, const VekTolerance& tolerance)
    : VekMathSystem(configuration, tolerance, equation.GetNumberOfUnknowns() - 1),
      equation_(equation),
      given_(given),
      value_(0),
      line_(line) {
  areOfOneKind_ = equation.AreOfOneKind();
}

void VekBlendStartSystem::Complete(const double* y, double* x) const {
  // With given_ 0 and a line, y[0] lands in x[1] at first, and the last statement overwrites x[0]
  // and x[1] with the line's u and v at y[0]. Without a line only x[given_] is filled in.
  for (int k = 0; k < dimension_; ++k) x[GetUnknown(k)] = y[k];
  x[given_] = value_;
  if (!line_.u) return;
  x[given_] = line_.u->Eval(y[given_]), x[given_ + 1] = line_.v->Eval(y[given_]);
}

VekMathIntervalND VekBlendStartSystem::GetBox(const VekMathIntervalND& domain) const {
  VekMathIntervalND box(dimension_);
  for (int k = 0; k < dimension_; ++k) box.SetInterval(k, domain.GetInterval(GetUnknown(k)));
  // The loop gave this slot the interval of unknown given_ + 1, but the line's parameter has a
  // range of its own.
  if (line_.u) box.SetInterval(given_, {line_.low, line_.high});
  return box;
}

void VekBlendStartSystem::FindStarts(const VekMathIntervalND& domain, const std::vector<int>& samples,
                                     VekMathSetOfPointsND& starts) {
  if (IsMetEverywhere(domain)) return;
  int counts[kVekUnknowns];
  for (int k = 0; k < dimension_; ++k) counts[k] = samples[size_t(GetUnknown(k))];
  VekMathAttrPointerValue wish("SamplingPoints", counts);
  VekMathAttrList attributes;
  attributes.AddAttribute(wish);
  VekMathSetOfPointsND roots(dimension_);
  Solve(GetBox(domain), roots, &attributes);
  double x[kVekUnknowns];
  for (int k = 0; k < roots.GetNumberOfPoints(); ++k) Complete(roots[k], x), starts.AddPoint(x);
}

// Where supports coincide, all places are equally good, and none is a start.
bool VekBlendStartSystem::IsMetEverywhere(const VekMathIntervalND& domain) {
  constexpr int kPlaces = 4;
  constexpr double kSpread = 0.381966011250105;  // the golden section: no place repeats another one in any unknown
  const VekMathIntervalND box = GetBox(domain);
  for (int place = 0; place < kPlaces; ++place) {
    double y[kVekUnknowns], f[kVekUnknowns], square = 0;
    // With three dimensions the first place lies at the parts 0.382, 0.764 and 0.146 of the
    // intervals, and the second goes on with 0.528.
    for (int k = 0; k < dimension_; ++k)
      y[k] = std::lerp(box.GetMin(k), box.GetMax(k), std::fmod(kSpread * (place * dimension_ + k + 1), 1));
    Eval(y, f);
    for (int k = 0; k < dimension_; ++k) square += f[k] * f[k];
    // Written with a negation so that a NaN also counts as not met. One such place is enough to
    // let the search run.
    if (!(square <= GetTolerance().SquareEpsg())) return false;
  }
  return true;
}

bool VekBlendStartSystem::Reconverge(const VekMathIntervalND& domain, double* x, double* onLine) {
  double y[kVekUnknowns];
  for (int k = 0; k < dimension_; ++k) y[k] = x[GetUnknown(k)];
  // On a line, x holds no parameter of it: the loop has put x[given_ + 1] here, which must be
  // replaced before Newton's method starts.
  if (onLine) y[given_] = *onLine;
  if (!SolveSafeNewton(GetBox(domain), y)) return false;
  Complete(y, x);
  if (onLine) *onLine = y[given_];
  return true;
}

void VekBlendStartSystem::Eval(const double* y, double* f) {
  double x[kVekUnknowns];
  Complete(y, x);
  equation_.Eval(x, f);
}

void VekBlendStartSystem::Eval(const double* y, double* f, VekMathNxNFullMatrix* J) {
  double x[kVekUnknowns], own[kVekUnknowns];
  Complete(y, x);
  // The equation fills a column for each of its own unknowns, one more than this system has.
  VekMathNxNFullMatrix whole(dimension_ + 1);
  equation_.Eval(x, f ? f : own, &whole);
  if (!J) return;
  for (int i = 0; i < dimension_; ++i)
    for (int k = 0; k < dimension_; ++k) J->SetCoef(i, k, whole.GetCoef(i, GetUnknown(k)));
  if (!line_.u) return;
  // The chain rule: the line moves both unknowns at once, so their columns, weighted by its
  // derivatives, add up to one. This replaces column given_, which the loop above took from
  // unknown given_ + 1 alone.
  const double du = line_.u->EvalFirstDeriv(y[given_]), dv = line_.v->EvalFirstDeriv(y[given_]);
  for (int i = 0; i < dimension_; ++i)
    J->SetCoef(i, given_, whole.GetCoef(i, given_) * du + whole.GetCoef(i, given_ + 1) * dv);
}
