/*
 * Answers type queries by class name, asking the base first; strcmp is never given a null name.
 */
#include "pelmora/construction/VekRelationCircle.h"

#include <cstring>

const char* VekRelationCircle::IsA() const { return "VekRelationCircle"; }

bool VekRelationCircle::IsAKindOf(const char* name) const {
  return VekMathRelation::IsAKindOf(name) || (name && std::strcmp(name, "VekRelationCircle") == 0);
}
