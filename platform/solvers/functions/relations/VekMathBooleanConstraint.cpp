/*
 * Gives constraints their defaults: a type test by name that rejects null, and no exterior
 * unknowns to read.
 */
#include "VekMathBooleanConstraint.h"

#include <cstring>

const char* VekMathBooleanConstraint::IsA() const { return "VekMathBooleanConstraint"; }

bool VekMathBooleanConstraint::IsAKindOf(const char* name) const {
  return name && (std::strcmp(name, IsA()) == 0 || std::strcmp(name, "VekMathBooleanConstraint") == 0);
}

int VekMathBooleanConstraint::GetExteriorDimension() const { return 0; }
