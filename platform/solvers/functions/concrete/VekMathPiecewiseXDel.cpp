/*
 * Lets the owning variant answer to its own name and the inherited ones.
 */
#include "VekMathPiecewiseXDel.h"

bool VekMathPiecewiseXDel::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathPiecewiseXDel") || VekMathPiecewiseX::IsAKindOf(name);
}
