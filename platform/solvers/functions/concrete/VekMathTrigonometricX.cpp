/*
 * Evaluates a wave with an offset, its derivatives and its enclosures over intervals, and finds
 * its roots. Solve rewrites the wave as r cos(omega t - phase) + c, settles the constant and the
 * unreachable cases first, then walks through the solutions period by period. Very short or very
 * long domains go to the general solver of VekEngineX instead. The tolerance is held by pointer,
 * so it must outlive the object and its duplicates.
 */
#include "VekMathTrigonometricX.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekMathAttrList.h"
#include "VekMathConstants.h"
#include "VekMathCosine.h"
#include "VekMathEngineX.h"
#include "VekMathSetOfPointsND.h"
#include "VekTolerance.h"

VekMathTrigonometricX::VekMathTrigonometricX(double a, double b, double c, double omega, const VekTolerance& tolerance)
    : a_(a), b_(b), c_(c), omega_(omega), tolerance_(&tolerance) {}

void VekMathTrigonometricX::EvalJet(double t, int order, double* jet) const {
  const double cosine = std::cos(omega_ * t), sine = std::sin(omega_ * t);
  // slope is the derivative of wave by omega t, and its own derivative is -wave, so each order
  // reuses one of the two with one more factor omega.
  const double wave = a_ * cosine + b_ * sine, slope = b_ * cosine - a_ * sine;
  jet[0] = wave + c_;
  if (order > 0) jet[1] = omega_ * slope;
  if (order > 1) jet[2] = -omega_ * omega_ * wave;
  if (order > 2) jet[3] = -omega_ * omega_ * omega_ * slope;
}

void VekMathTrigonometricX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  // One cosine of the full amplitude encloses sharply: r cos(omega t - phase).
  const double r = std::hypot(a_, b_), phase = std::atan2(b_, a_);
  double factor = r;
  // Each derivative of a cosine is the same cosine a quarter turn ahead, times omega.
  for (int k = 0; k <= order; ++k, factor *= omega_)
    jet[k] = factor * VekMathCosineOf(omega_ * t + (k * VekPIBY2 - phase));
  jet[0] = jet[0] + c_;
}

VekMathDiagnostic VekMathTrigonometricX::Solve(const VekMathInterval& domain, VekMathSetOfPointsND& roots,
                                               const VekMathAttrList* attributes, VekSoftwareConfiguration*) const {
  roots.Reset();
  double low, high;
  if (roots.GetDimension() != 1 || !VekEngineX::GetDomain(domain, low, high)) return VekMathInvalidDomain;
  const double r = std::hypot(a_, b_), size = r + std::fabs(c_);
  const VekEngineX::Accuracy accuracy(*this, low, high, attributes);
  const double zero = accuracy.Zero(size);
  // Without a wave the value at one end stands for the whole domain: null everywhere, or no root.
  if (r <= 0.5 * zero || omega_ == 0.0) return std::fabs(Eval(low)) <= zero ? VekMathNullFunction : VekMathOK;
  if (std::fabs(c_) > r + zero) return VekMathOK;
  if (omega_ * (high - low) < 0.1 || std::fabs(omega_) * (high - low) > 1e6)  // may be null over a short domain
    return VekEngineX::Solve(*this, domain, roots, attributes);

  // cos(omega t - phase) = -c / r; both solutions are one where they touch.
  const double phase = std::atan2(b_, a_), ratio = -c_ / r;
  const double angle = std::acos(std::clamp(ratio, -1.0, 1.0));
  const bool touching = std::fabs(std::fabs(c_) - r) <= accuracy.Noise(size) || std::fabs(ratio) >= 1.0;
  const double period = Vek2PI / std::fabs(omega_), margin = accuracy.Root();
  for (int side = 0; side < (touching ? 1 : 2); ++side) {
    const double first = (phase + (touching ? (ratio > 0.0 ? 0.0 : VekPI) : side ? angle : -angle)) / omega_;
    // Starts at the first period that reaches the domain. For cos(t) on [0, 2 pi], side 0 has
    // first = -pi/2 and k = 1, giving 3 pi/2; side 1 gives pi/2.
    for (double k = std::ceil((low - margin - first) / period);; ++k) {
      double t = first + k * period;
      if (t > high + margin) break;
      if (!touching) {  // the last digits, on the function itself
        double f, df;
        Eval(t, VekEvalUpToFirst, &f, &df, nullptr);
        // A longer Newton step is refused, as it could jump to another root where the slope is
        // small.
        if (df != 0.0 && std::fabs(f / df) < 1e-6 * period) t -= f / df;
      }
      // Roots within the margin become exactly low or high, which the comparison for one period
      // below relies on.
      t = t <= low + margin ? low : t >= high - margin ? high : t;
      roots.AddPoint(&t);
    }
  }
  roots.Sort(0);
  const int n = roots.GetNumberOfPoints();
  const bool onePeriod = std::fabs(high - low - period) <= 4.0 * margin;
  // cos(t) - 1 on [0, 2 pi] yields 0 and 2 pi; the second is dropped. Needs the sorted order.
  if (n > 1 && onePeriod && roots[0][0] == low && roots[n - 1][0] == high) roots.RemovePoint(n - 1);
  return VekMathOK;
}

VekMathFunctionX* VekMathTrigonometricX::Duplicate() const { return new VekMathTrigonometricX(*this); }

VekMathFunctionX* VekMathTrigonometricX::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  auto copy = std::make_unique<VekMathTrigonometricX>(*this);
  if (tolerance) copy->tolerance_ = tolerance;
  return copy.release();
}
