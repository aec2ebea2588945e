/*
 * Builds the planar mapping wrapper on the global mapping wrapper, so that one is its base and
 * this body only inherits constructors.
 */
#pragma once

#include "VekIOzmSurTo2DGlobalMappingImpl.h"
#include "VekIOzmSurTo2DGlobalPlanarMapping.h"
#include "pelmora/blend/VekSurTo2DGlobalPlanarMapping.h"

class VekIOzmSurTo2DGlobalPlanarMappingImpl
    : public VekForwarding<VekIOzmSurTo2DGlobalPlanarMappingImpl, VekIOzmSurTo2DGlobalPlanarMapping,
                           IID_VekIOzmSurTo2DGlobalPlanarMapping, VekSurTo2DGlobalPlanarMapping,
                           VekIOzmSurTo2DGlobalMappingImpl> {
 public:
  using VekForwarding::VekForwarding;
};
