#include "VekMathVector.h"

#include <limits>

#include "VekMathConstants.h"
#include "VekUnitNoise.h"

double VekMathVector::ExtremeNorm() const {
  const double largest = std::fmax(std::fabs(c_[0]), std::fmax(std::fabs(c_[1]), std::fabs(c_[2])));
  if (largest == 0 || !std::isfinite(largest)) return largest;
  return largest * std::sqrt((*this / largest).SquareNorm());
}

// A unit vector stays as it is, to the last bit: saved and copied geometry must not creep.
void VekMathVector::Normalize() {
  if (std::fabs(SquareNorm() - 1) <= kVekUnitNoise) return;
  const double norm = Norm();
  *this = norm == 0 ? VekMathVector(1, 0, 0) : *this / norm;
}

double VekMathVector::GetAngleTo(const VekMathVector& to) const { return std::atan2((*this ^ to).Norm(), *this * to); }

double VekMathVector::GetAngleTo(const VekMathVector& to, const VekMathVector& about) const {
  VekMathVector normal = about;
  normal.Normalize();
  const double sine = normal * (*this ^ to), cosine = *this * to;
  // The sine of parallel vectors is rounding noise; a negative one would come out as a full turn.
  constexpr double kNoise = 8 * std::numeric_limits<double>::epsilon();
  if (cosine > 0 && std::fabs(sine) <= kNoise * Norm() * to.Norm()) return 0;
  const double angle = std::atan2(sine, cosine);
  return angle < 0 ? angle + Vek2PI : angle;
}

double VekMathVector::AngleTo(const VekMathVector& to) const { return GetAngleTo(to) * VekRadianToDegree; }
