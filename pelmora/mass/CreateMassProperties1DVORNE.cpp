/*
 * Creates a VekMassProperties1D for a curve, whose pointer first passes through VekGivenOrNull and
 * VekOzmNativeInterfaceImpl.
 */
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/mass/VekMassProperties1D.h"

VekMassProperties1D* CreateMassProperties1DVORNE(const VekCurve* curve) {
  return new VekMassProperties1D(VekGeoUtility::VekOzmNativeInterfaceImpl(VekGivenOrNull(curve)));
}
