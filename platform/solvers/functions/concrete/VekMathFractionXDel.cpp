/*
 * Lets the owning fraction answer to its own name and, through VekMathFractionX, to the inherited
 * ones.
 */
#include "VekMathFractionXDel.h"

bool VekMathFractionXDel::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathFractionXDel") || VekMathFractionX::IsAKindOf(name);
}
