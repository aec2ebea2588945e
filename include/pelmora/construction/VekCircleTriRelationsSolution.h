#pragma once

#include <array>
#include <optional>

#include "PelmoraExport.h"
#include "VekSurParam.h"

// A circle that fulfils three relations, given by its centre and radius or by the three places where it meets them.
// Contacts are listed in the order of the relations.
class PELMORA_EXPORT VekCircleTriRelationsSolution {
 public:
  // Pass null for an array whose values are unknown.
  VekCircleTriRelationsSolution(const VekSurParam& p1, const VekSurParam& p2, const VekSurParam& p3,
                                const double* crvParams, const int* sides);
  VekCircleTriRelationsSolution(const VekSurParam& centre, double radius, const double* crvParams, const int* sides,
                                const double* circleParams);

  bool IsCenterRadius() const { return isCenterRadius_; }
  const VekSurParam* GetCenter() const { return isCenterRadius_ ? params_ : nullptr; }
  double GetRadius() const { return radius_; }  // 0 for three places
  void GetThreePoints(VekSurParam& p1, VekSurParam& p2, VekSurParam& p3) const;
  // Each writes three values; when they are unknown, it returns false and writes nothing.
  bool GetCircleParams(double* angles) const;  // of the contacts, seen from the centre
  bool GetCrvParams(double* params) const;     // on the curves
  bool GetSides(int* sides) const;             // of the centre: 1 left of the tangent, -1 right, 0 without tangent
  // Whether all contacts lie on half of the circle, from one end of a diameter to the other.
  bool IsHalfCircle() const { return isHalfCircle_; }
  void SetHalfCircle() { isHalfCircle_ = true; }

 private:
  VekSurParam params_[3];
  double radius_ = 0;
  bool isCenterRadius_, isHalfCircle_ = false;
  std::optional<std::array<double, 3>> crvParams_, circleParams_;
  std::optional<std::array<int, 3>> sides_;
};
