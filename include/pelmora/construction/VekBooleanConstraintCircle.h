#pragma once

#include "VekMathBooleanConstraint.h"
#include "VekMathInterval.h"

// Accepts the circles of a parameter plane whose centre lies on the required side of a tangent: 1 left, -1 right, 0
// either. A centre on the tangent itself lies on neither side.
class PELMORA_EXPORT VekBooleanConstraintCircle : public VekMathBooleanConstraint {
 public:
  const char* IsA() const override;
  bool IsAKindOf(const char* name) const override;
  int GetInteriorDimension() const override { return 3; }
  virtual VekMathInterval GetExteriorDomain(int) const { return {}; }
};
