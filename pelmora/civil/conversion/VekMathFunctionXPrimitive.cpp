#include "VekMathFunctionXPrimitive.h"

#include <algorithm>
#include <cmath>

static constexpr int kPieces = 64;

VekMathFunctionXPrimitive::VekMathFunctionXPrimitive(const VekTolerance& tolerance, const VekMathFunctionX& integrand,
                                                     double origin, const VekMathInterval& range)
    : VekMathBasisFunctionX(tolerance, 1, 1), integrand_(integrand), range_(range), values_(kPieces + 1, 0.0) {
  const double step = range_.Length() / kPieces;
  for (int i = 0; i < kPieces; ++i)
    values_[i + 1] = values_[i] + Integrate(range_.GetMin() + i * step, range_.GetMin() + (i + 1) * step);
  const double atOrigin = Eval(origin);
  for (double& value : values_) value -= atOrigin;
}

bool VekMathFunctionXPrimitive::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathFunctionXPrimitive") || SameName(name, "VekMathFunctionXIntegral") ||
         VekMathBasisFunctionX::IsAKindOf(name);
}

// Pieces are short enough for one rule of the ninth degree, halved once.
double VekMathFunctionXPrimitive::Integrate(double from, double to) const {
  static constexpr double kNodes[3] = {0, 0.53846931010568309104, 0.90617984593866399280};
  static constexpr double kWeights[3] = {0.56888888888888888889, 0.47862867049936646804, 0.23692688505618908751};
  double sum = 0;
  for (int half = 0; half < 2; ++half) {
    const double h = (to - from) / 4, middle = from + (2 * half + 1) * h;
    sum += h * kWeights[0] * integrand_.Eval(middle);
    for (int i = 1; i < 3; ++i)
      sum += h * kWeights[i] * (integrand_.Eval(middle - h * kNodes[i]) + integrand_.Eval(middle + h * kNodes[i]));
  }
  return sum;
}

double VekMathFunctionXPrimitive::Eval(const double& x) const {
  const double step = range_.Length() / kPieces;
  const int i = static_cast<int>(std::clamp(std::round((x - range_.GetMin()) / step), 0.0, double{kPieces}));
  return values_[i] + Integrate(range_.GetMin() + i * step, x);
}
