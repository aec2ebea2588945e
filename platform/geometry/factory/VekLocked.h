#pragma once

#include "VekGeometryUse.h"

class PELMORA_EXPORT VekLockBase {
 protected:
  static void Add(const VekGeometry* target) noexcept;
  static void Release(const VekGeometry* target) noexcept;
};

// A pointer that keeps its target locked: its functions stay valid, and its removal waits. For members of operators and
// functions, and for scopes:
//
//   const VekLocked<const VekCurve> locked(curve);
template <class T>
using VekLocked = VekHeldGeometry<T, VekLockBase>;
