#pragma once

#include "VekCurve.h"
#include "VekSurface.h"

// Whether an object that a caller has named is there: a removed one is as good as none.
inline bool VekIsGiven(const VekGeometry* object) { return object && !(object->GetState() & VekOzmObject::kRemoved); }
