/*
 * Ties VekSurTo2DGlobalPlanarMapping to its own interface and ID, and leaves the mapping calls to
 * VekIPGMSurTo2DGlobalMappingImpl, since it declares no methods itself.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMSurTo2DGlobalPlanarMapping.h"
#include "pelmora/blend/VekSurTo2DGlobalPlanarMapping.h"
#include "pelmora/interfaces/VekIPGMSurTo2DGlobalMappingImpl.h"

class VekIPGMSurTo2DGlobalPlanarMappingImpl
    : public VekForwarding<VekIPGMSurTo2DGlobalPlanarMappingImpl, VekIPGMSurTo2DGlobalPlanarMapping,
                           IID_VekIPGMSurTo2DGlobalPlanarMapping, VekSurTo2DGlobalPlanarMapping,
                           VekIPGMSurTo2DGlobalMappingImpl> {
 public:
  using VekForwarding::VekForwarding;
};
