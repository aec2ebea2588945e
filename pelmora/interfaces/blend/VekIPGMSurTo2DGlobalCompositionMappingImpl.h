/*
 * Gives VekSurTo2DGlobalCompositionMapping an interface class with its own ID; it adds no methods,
 * so the mapping calls are those inherited from VekIPGMSurTo2DGlobalMappingImpl.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMSurTo2DGlobalCompositionMapping.h"
#include "pelmora/blend/VekSurTo2DGlobalCompositionMapping.h"
#include "pelmora/interfaces/VekIPGMSurTo2DGlobalMappingImpl.h"

class VekIPGMSurTo2DGlobalCompositionMappingImpl
    : public VekForwarding<VekIPGMSurTo2DGlobalCompositionMappingImpl, VekIPGMSurTo2DGlobalCompositionMapping,
                           IID_VekIPGMSurTo2DGlobalCompositionMapping, VekSurTo2DGlobalCompositionMapping,
                           VekIPGMSurTo2DGlobalMappingImpl> {
 public:
  using VekForwarding::VekForwarding;
};
