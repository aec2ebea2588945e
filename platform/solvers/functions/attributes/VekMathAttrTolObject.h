#pragma once

#include "VekMathAttribute.h"

class VekTolerance;

// The tolerance of the model that a solver works in. Borrowed.
class PELMORA_EXPORT VekMathAttrTolObject : public VekMathAttribute {
 public:
  explicit VekMathAttrTolObject(const VekTolerance& tolerance)
      : VekMathAttribute("TolObject"), tolerance_(&tolerance) {}
  const VekTolerance& GetTolerance() const { return *tolerance_; }

 private:
  const VekTolerance* tolerance_;
};
