#pragma once

#include <memory>

#include "VekGeoFactory.h"
#include "VekGeometry.h"

struct VekRemoveFromFactory {
  void operator()(VekGeometry* object) const { object->GetFactory()->Remove(object); }
};

// Geometry that is needed only for a moment: at the end of the scope it is removed from its factory, also after an
// error or an interruption. `release()` keeps it.
template <class T>
using VekTemporary = std::unique_ptr<T, VekRemoveFromFactory>;

// The same, together with the implicit objects that it was built on and that nothing else uses.
struct VekRemoveWithParts {
  void operator()(VekGeometry* object) const { object->GetFactory()->Remove(object, 1); }
};
template <class T>
using VekTemporaryWithParts = std::unique_ptr<T, VekRemoveWithParts>;
