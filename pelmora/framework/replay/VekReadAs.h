#pragma once

#include "VekGeometricObjectsInputError.h"
#include "VekGeometry.h"

// Geometry of a record as the kind that stands at its place; a missing one stays null. Another kind raises the input
// error: the record is damaged.
template <class Kind>
Kind* VekReadAs(VekGeometry* geometry) {
  if (geometry && !geometry->IsATypeOf(Kind::kType))
    VekGeometricObjectsInputError::Raise("A record names an object of another kind than its operator takes");
  return static_cast<Kind*>(geometry);
}
