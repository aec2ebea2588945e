/*
 * Gathers small services for geometry: locks on curves and surfaces are forwarded to common
 * functions for several kinds of owner, geometry is resolved to its live implementation, and
 * p-curves are checked for being the track and the contact of one fillet. The services do not
 * depend on each other and keep no state here.
 */
#include "pelmora/framework/VekGeoUtility.h"

#include "VekCurve.h"
#include "VekFilletSurface.h"
#include "VekLockCurve.h"
#include "VekLockSurface.h"
#include "VekMathSetOfLongs.h"
#include "VekPCurve.h"

namespace {

// The live implementation behind a geometry as that kind of geometry.
template <class T>
T* GetNative(const T* geometry) {
  if (!geometry) return nullptr;
  const VekOzmObject* const native = geometry->GetImpl();
  // A geometry without a separate implementation stands for itself. One whose implementation is
  // removed or has no uses left gives null, so callers must expect null even for a geometry that
  // is not null.
  if (!native) return const_cast<T*>(geometry);
  if ((native->GetState() & VekOzmObject::kRemoved) != 0 || native->GetUseCount() <= 0) return nullptr;
  return static_cast<T*>(native->GetFace());
}

}  // namespace

void VekGeoUtility::Lock(const VekCurve* curve, const VekOzmOperator* owner) { VekLockCurve(curve, owner); }
void VekGeoUtility::Lock(const VekCurve* curve, const VekMathFunctionGeneral* owner) { VekLockCurve(curve, owner); }
void VekGeoUtility::Lock(const VekSurface* surface, const VekOzmOperator* owner) { VekLockSurface(surface, owner); }
void VekGeoUtility::Lock(const VekSurface* surface, const VekMathFunctionGeneral* owner) {
  VekLockSurface(surface, owner);
}
void VekGeoUtility::Lock(const VekSurface* surface, const VekConnectInit* owner) { VekLockSurface(surface, owner); }
void VekGeoUtility::UnLock(const VekCurve* curve, const VekOzmOperator* owner) { VekUnlockCurve(curve, owner); }
void VekGeoUtility::UnLock(const VekCurve* curve, const VekMathFunctionGeneral* owner) { VekUnlockCurve(curve, owner); }
void VekGeoUtility::UnLock(const VekSurface* surface, const VekOzmOperator* owner) { VekUnlockSurface(surface, owner); }
void VekGeoUtility::UnLock(const VekSurface* surface, const VekMathFunctionGeneral* owner) {
  VekUnlockSurface(surface, owner);
}
void VekGeoUtility::UnLock(const VekSurface* surface, const VekConnectInit* owner) { VekUnlockSurface(surface, owner); }

VekGeoFactory* VekGeoUtility::GetFactory(const VekGeometry* geometry) {
  return geometry ? geometry->GetContainer(1, VekOzmExplicit) : nullptr;
}

VekCurve* VekGeoUtility::VekOzmNativeInterfaceImpl(const VekCurve* curve) { return GetNative(curve); }
VekSurface* VekGeoUtility::VekOzmNativeInterfaceImpl(const VekSurface* surface) { return GetNative(surface); }

// Positions count from 0: the values 5, 3, 5 and the value 5 give 0 and 2. The two sets must be
// different objects, since the result is emptied before the values are read.
void VekGeoUtility::FindIndices(const VekMathSetOfLongs& values, VekMathSetOfLongs& indices, int value) {
  indices.Reset();
  for (int i = 0; i < values.GetNumberOfElements(); ++i)
    if (values.GetElement(i) == value) indices.AddElement(i);
}

// Either p-curve may be the one on the fillet, so both orders are tried.
VekBoolean VekGeoUtility::IsFilletTrackAndContact(const VekPCurve* a, const VekPCurve* b) {
  return IsFilletTrackAndContact_Order(a, b) || IsFilletTrackAndContact_Order(b, a);
}

VekBoolean VekGeoUtility::IsFilletTrackAndContact_Order(const VekPCurve* onFillet, const VekPCurve* named) {
  if (!onFillet || !named) return 0;
  const VekSurface* const support = onFillet->GetSurface();
  if (!support || !support->IsATypeOf(VekFilletSurfaceType)) return 0;
  const auto* fillet = static_cast<const VekFilletSurface*>(support);
  // Contacts are compared by address: a separate p-curve of the same shape does not count.
  for (int k = 0; k < 3; ++k)
    if (fillet->GetContact(k) == named) return 1;
  return 0;
}
