/*
 * Adds this class's name to those its parent answers to; a null name matches nothing added here.
 */
#include "pelmora/construction/VekBooleanConstraintCircle.h"

#include <cstring>

const char* VekBooleanConstraintCircle::IsA() const { return "VekBooleanConstraintCircle"; }

bool VekBooleanConstraintCircle::IsAKindOf(const char* name) const {
  return VekMathBooleanConstraint::IsAKindOf(name) || (name && std::strcmp(name, "VekBooleanConstraintCircle") == 0);
}
