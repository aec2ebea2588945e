/*
 * Makes the implementation of the bend operator from the given points and radius and hands the new
 * object to the caller.
 */
#include "VekBendOperatorImpl.h"
#include "pelmora/factories/CurveToolsFactories.h"

VekBendOperator* VekCreateBendOperator(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekMathSetOfPointsNDWithVectors* points, double radius) {
  return new VekBendOperatorImpl(factory, configuration, points, radius);
}
