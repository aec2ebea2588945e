/*
 * Integrates a function numerically and offers the integral as a function itself. The constructor
 * adds up the pieces between sorted bounds once, then shifts the sums to be zero at the origin.
 * Eval takes the sum at the nearest bound and integrates only from there to x.
 */
#include "VekMathFunctionXPrimitive.h"

#include <algorithm>

static constexpr int kPieces = 64;

VekMathFunctionXPrimitive::VekMathFunctionXPrimitive(const VekTolerance& tolerance, const VekMathFunctionX& integrand,
                                                     double origin, const VekMathInterval& range,
                                                     const std::vector<double>& breaks)
    : VekMathBasisFunctionX(tolerance, 1, 1), integrand_(integrand) {
  const double step = range.Length() / kPieces;
  for (int i = 0; i <= kPieces; ++i) bounds_.push_back(range.GetMin() + i * step);
  // A break that falls on a step makes a piece of length zero, which adds nothing.
  for (const double place : breaks)
    if (place > range.GetMin() && place < range.GetMax()) bounds_.push_back(place);
  std::sort(bounds_.begin(), bounds_.end());
  values_.push_back(0);
  for (size_t i = 1; i < bounds_.size(); ++i)
    values_.push_back(values_.back() + IntegratePiece(bounds_[i - 1], bounds_[i]));
  // Has to be taken before the shift, while the values still count from the start of the range.
  const double atOrigin = Eval(origin);
  for (double& value : values_) value -= atOrigin;
}

bool VekMathFunctionXPrimitive::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathFunctionXPrimitive") || SameName(name, "VekMathFunctionXIntegral") ||
         VekMathBasisFunctionX::IsAKindOf(name);
}

// Pieces are short enough for one rule of the ninth degree, halved once.
double VekMathFunctionXPrimitive::IntegratePiece(double from, double to) const {
  static constexpr double kNodes[3] = {0, 0.53846931010568309104, 0.90617984593866399280};
  static constexpr double kWeights[3] = {0.56888888888888888889, 0.47862867049936646804, 0.23692688505618908751};
  double sum = 0;
  for (int half = 0; half < 2; ++half) {
    // Here h is half the width of one half: from 0 to 8 it is 2, with middles 2 and 6. If to lies
    // before from, h and the integral turn negative, which Eval needs when the nearest bound lies
    // beyond x.
    const double h = (to - from) / 4, middle = from + (2 * half + 1) * h;
    sum += h * kWeights[0] * integrand_.Eval(middle);
    for (int i = 1; i < 3; ++i)
      sum += h * kWeights[i] * (integrand_.Eval(middle - h * kNodes[i]) + integrand_.Eval(middle + h * kNodes[i]));
  }
  return sum;
}

double VekMathFunctionXPrimitive::Eval(const double& x) const {
  // Leaving the first and last bound out of the search keeps next[-1] and *next valid for any x;
  // outside the range the integral runs on from the end bound in one piece.
  const auto next = std::lower_bound(bounds_.begin() + 1, bounds_.end() - 1, x);
  const auto nearest = x - next[-1] < *next - x ? next - 1 : next;
  return values_[static_cast<size_t>(nearest - bounds_.begin())] + IntegratePiece(*nearest, x);
}
