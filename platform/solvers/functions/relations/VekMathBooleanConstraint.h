#pragma once

#include "VekOzmVirtual.h"

// A condition that accepts or rejects a solution.
class PELMORA_EXPORT VekMathBooleanConstraint : public VekOzmVirtual {
 public:
  virtual const char* IsA() const;
  virtual bool IsAKindOf(const char* name) const;
  virtual int GetInteriorDimension() const = 0;
  virtual int GetExteriorDimension() const;  // 0
  virtual bool IsSatisfied(const double* interior, const double* exterior) const = 0;
};
