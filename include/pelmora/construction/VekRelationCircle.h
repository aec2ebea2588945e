#pragma once

#include "VekMathRelation.h"

// A condition on a circle of a parameter plane. The unknowns are its centre (u, v) and its radius.
class PELMORA_EXPORT VekRelationCircle : public VekMathRelation {
 public:
  using VekMathRelation::Eval;
  const char* IsA() const override;
  bool IsAKindOf(const char* name) const override;
  int GetInteriorDimension() const override { return 3; }
};
