/*
 * Allocates the circle relation object for a surface, its limits and a radius range, or returns
 * null when VekReportMissing finds no factory or surface; the configuration is passed on
 * unchecked.
 */
#include "VekFactoryTools.h"
#include "pelmora/construction/VekCircleTriRelations.h"
#include "pelmora/factories/ConstructionFactories.h"

VekCircleTriRelations* VekCreateCircleTriRelations(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekSurface* surface, const VekSurLimits& limits,
                                                   const VekMathInterval& radiusRange) {
  if (VekReportMissing(factory, surface)) return nullptr;
  return new VekCircleTriRelations(configuration, factory, surface, limits, radiusRange);
}
