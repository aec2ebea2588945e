#pragma once

#include "VekLiteral.h"
#include "VekString.h"

// The identifier of a kind of operator, for its GetOperatorId.
template <VekLiteral kName>
const VekString* VekIdOf() {
  static const VekString id(kName.text);
  return &id;
}
