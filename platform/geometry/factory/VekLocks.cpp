/*
 * Forwards every overload for curves and surfaces to one of two helpers, which call Lock or Unlock
 * on the common base class. The owner is dropped on the way, so only the object itself knows of
 * the lock, and not who asked for it.
 */
#include "VekCurve.h"
#include "VekLockCurve.h"
#include "VekLockSurface.h"
#include "VekSurface.h"

// The owner is only a hint for readers of the code who holds the lock.
namespace {

// Null is filtered here and in Unlock, so no overload has to test for it.
void Lock(const VekGeometry* object) {
  if (object) object->Lock();
}
void Unlock(const VekGeometry* object) {
  if (object) object->Unlock();
}

}  // namespace

// The conversion to VekGeometry needs the complete class, hence the includes of the curve and the
// surface.
void VekLockCurve(const VekCurve* curve, const VekOzmOperator*) { Lock(curve); }
void VekLockCurve(const VekCurve* curve, const VekMathFunctionGeneral*) { Lock(curve); }
void VekUnlockCurve(const VekCurve* curve, const VekOzmOperator*) { Unlock(curve); }
void VekUnlockCurve(const VekCurve* curve, const VekMathFunctionGeneral*) { Unlock(curve); }
void VekLockSurface(const VekSurface* surface, const VekOzmOperator*) { Lock(surface); }
void VekLockSurface(const VekSurface* surface, const VekMathFunctionGeneral*) { Lock(surface); }
void VekLockSurface(const VekSurface* surface, const VekConnectInit*) { Lock(surface); }
void VekUnlockSurface(const VekSurface* surface, const VekOzmOperator*) { Unlock(surface); }
void VekUnlockSurface(const VekSurface* surface, const VekMathFunctionGeneral*) { Unlock(surface); }
void VekUnlockSurface(const VekSurface* surface, const VekConnectInit*) { Unlock(surface); }
