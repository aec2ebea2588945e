#pragma once

#include <memory>

#include "VekGeoFactory.h"
#include "VekGeometry.h"

struct VekRemoveFromFactory {
  void operator()(VekGeometry* object) const { object->GetFactory()->Remove(object); }
};

// Geometry that is needed for a moment only: it leaves its factory at the end of the scope, also when an error or an
// interruption ends it. `release()` keeps it.
template <class T>
using VekTemporary = std::unique_ptr<T, VekRemoveFromFactory>;
