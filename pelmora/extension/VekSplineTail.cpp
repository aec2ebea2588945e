#include "VekSplineTail.h"

#include <algorithm>
#include <cmath>

#include "VekSplineData.h"

VekSplineTail::VekSplineTail(const VekSplineData& data, bool atHighEnd, double length, double closest,
                             std::optional<double> leeway)
    : coordinates_(data.coordinates), sign_(atHighEnd ? 1 : -1), isOnTangent_(leeway) {
  const int node = atHighEnd ? data.GetNumberOfNodes() - 1 : 0, at = node * coordinates_;
  param_ = data.params[node], point_ = &data.points[at], d1_ = &data.d1[at], d2_ = &data.d2[at];
  double slope = 0, bend = 0;
  for (int c = 0; c < coordinates_; ++c) slope += d1_[c] * d1_[c], bend += d2_[c] * d2_[c];
  slope = std::sqrt(slope), bend = std::sqrt(bend);
  constexpr double kStraight = 1e-9;  // of the slope: what the bend changes it by on the way is rounding
  if (bend * length <= kStraight * slope) return;
  fade_ = std::min(length, slope / (2 * bend));
  // A quintic of length 1 whose second derivative fades from 1, and which ends on its first tangent, bulges by this.
  constexpr double kBulge = 0.01728;
  if (leeway) fade_ = std::min(fade_, std::sqrt(*leeway * slope / (kBulge * bend)));
  fade_ = std::max(fade_, closest);
  if (length - fade_ < closest) fade_ = length;
}

double VekSplineTail::GetParam(double away) const { return param_ + sign_ * away; }

void VekSplineTail::Eval(double away, double* point, double* d1, double* d2) const {
  if (isOnTangent_) {
    for (int c = 0; c < coordinates_; ++c) point[c] = point_[c] + sign_ * d1_[c] * away, d1[c] = d1_[c], d2[c] = 0;
    return;
  }
  const double a = std::min(away, fade_), faded = fade_ > 0 ? a / fade_ : 1;
  for (int c = 0; c < coordinates_; ++c) {
    const double out = sign_ * d1_[c] + d2_[c] * a * (1 - faded / 2);  // by a parameter that runs outwards
    point[c] = point_[c] + sign_ * d1_[c] * a + d2_[c] * a * a * (0.5 - faded / 6) + out * (away - a);
    d1[c] = sign_ * out;
    d2[c] = d2_[c] * (1 - faded);
  }
}
