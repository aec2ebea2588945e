#pragma once

#include "PelmoraExport.h"

class VekCircleTriRelations;
class VekGeoFactory;
class VekMathInterval;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;

// Makers of the operators that construct curves in the parameter plane of a surface.
//
// The caller owns what it gets. A missing factory or surface is a null fault and gives null.

// Unrun: its relations are still to be added.
PELMORA_EXPORT VekCircleTriRelations* VekCreateCircleTriRelations(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekSurface*, const VekSurLimits&,
                                                                  const VekMathInterval& radiusRange);
