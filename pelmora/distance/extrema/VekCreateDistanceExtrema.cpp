/*
 * Makes the operators that look for distance extrema between two curves, one for curves in space
 * and one for curves in a parameter plane. Nothing is computed here, and the caller receives a
 * plain pointer to the new object.
 */
#include "VekDistanceExtremaCrvCrvAbstract.h"
#include "VekFactoryTools.h"
#include "VekPCurve.h"
#include "pelmora/factories/DistanceFactories.h"

VekDistanceExtremaCrvCrv* CreateVekDistanceExtremaCrvCrv(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration,
                                                         const VekCurve* curve1, const VekCurve* curve2) {
  return new VekDistanceExtremaCrvCrvImp(factory, configuration, VekGivenOrNull(curve1), VekGivenOrNull(curve2));
}

VekDistanceExtremaCrvCrv* CreateVekDistanceExtremaPCrvPCrv(VekGeoFactory* factory,
                                                           VekSoftwareConfiguration* configuration,
                                                           const VekPCurve* curve1, const VekPCurve* curve2,
                                                           const VekMathTransformation2D* secondToFirst) {
  // A null transformation is allowed: the constructor copies a given one and otherwise keeps its
  // default.
  return new VekDistanceExtremaPCrvPCrvImp(factory, configuration, VekGivenOrNull(curve1), VekGivenOrNull(curve2),
                                           secondToFirst);
}
