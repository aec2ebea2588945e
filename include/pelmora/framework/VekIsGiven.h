#pragma once

#include "VekCurve.h"
#include "VekSurface.h"

// Returns whether an object was given and still exists: a removed one counts as null.
inline bool VekIsGiven(const VekGeometry* object) { return object && !(object->GetState() & VekOzmObject::kRemoved); }
