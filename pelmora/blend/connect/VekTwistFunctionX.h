#pragma once

#include "VekBlendSide.h"
#include "VekMathBasisFunctionX.h"

// How one place of a section moves across the section's plane, between two rows of an arc: a root is where it turns
// back. The variable starts at 0 in the first row.
class VekTwistFunctionX : public VekMathBasisFunctionX {
 public:
  enum Mode { kFirstContact, kSecondContact, kCentre, kSlowest };
  using VekMathBasisFunctionX::VekMathBasisFunctionX;
  void SetEvaluationMode(Mode mode) { mode_ = mode; }
  virtual bool HasCentre() const { return true; }  // false: the two modes of contacts are all
  // The true speeds; false where the section has no plane.
  virtual bool EvalSpeeds(double x, VekSectionSpeeds& speeds) const = 0;

 protected:
  Mode mode_ = kFirstContact;
};
