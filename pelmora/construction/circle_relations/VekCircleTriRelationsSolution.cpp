/*
 * Holds one circle either as three surface parameters or as a centre with a radius, with
 * isCenterRadius_ telling which. The constructors copy the optional arrays through Keep and the
 * getters hand them back through Give, so a null argument shows up later as a false return.
 */
#include "pelmora/construction/VekCircleTriRelationsSolution.h"

#include <algorithm>

// Takes null or an array of at least three values; the copy lets the caller pass a local array.
template <class T>
static std::optional<std::array<T, 3>> Keep(const T* values) {
  if (!values) return {};
  return std::array<T, 3>{values[0], values[1], values[2]};
}

template <class T>
static bool Give(const std::optional<std::array<T, 3>>& kept, T* values) {
  // Without kept values the caller's array stays as it was, so the returned flag must be tested
  // first.
  if (kept) std::copy(kept->begin(), kept->end(), values);
  return kept.has_value();
}

VekCircleTriRelationsSolution::VekCircleTriRelationsSolution(const VekSurParam& p1, const VekSurParam& p2,
                                                             const VekSurParam& p3, const double* crvParams,
                                                             const int* sides)
    : params_{p1, p2, p3}, isCenterRadius_(false), crvParams_(Keep(crvParams)), sides_(Keep(sides)) {}

VekCircleTriRelationsSolution::VekCircleTriRelationsSolution(const VekSurParam& centre, double radius,
                                                             const double* crvParams, const int* sides,
                                                             const double* circleParams)
    : params_{centre, {}, {}},
      radius_(radius),
      isCenterRadius_(true),
      crvParams_(Keep(crvParams)),
      circleParams_(Keep(circleParams)),
      sides_(Keep(sides)) {}

void VekCircleTriRelationsSolution::GetThreePoints(VekSurParam& p1, VekSurParam& p2, VekSurParam& p3) const {
  // In the centre form the three outputs are left unchanged.
  if (!isCenterRadius_) p1 = params_[0], p2 = params_[1], p3 = params_[2];
}

bool VekCircleTriRelationsSolution::GetCircleParams(double* angles) const { return Give(circleParams_, angles); }
bool VekCircleTriRelationsSolution::GetCrvParams(double* params) const { return Give(crvParams_, params); }
bool VekCircleTriRelationsSolution::GetSides(int* sides) const { return Give(sides_, sides); }
