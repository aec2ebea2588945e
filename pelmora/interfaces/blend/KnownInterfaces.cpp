#include "VekIOzmSurTo2DGlobalPlanarMappingImpl.h"
#include "VekIPGMChamferToolImpl.h"
#include "VekIPGMConnectImpl.h"
#include "VekIPGMConstantFilletToolImpl.h"
#include "VekIPGMDistanceToolProtectedImpl.h"
#include "VekIPGMParallelConnectToolImpl.h"
#include "VekIPGMSurTo2DGlobalCompositionMappingImpl.h"
#include "VekIPGMSurTo2DGlobalPlanarMappingImpl.h"
#include "VekIPGMSurTo2DMappingImpl.h"
#include "pelmora/interfaces/VekIOzmDistanceToolImpl.h"
#include "pelmora/interfaces/VekIPGMEnhancedDistanceToolImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIOzmDistanceToolImpl::Record(),
    &VekIOzmSurTo2DGlobalMappingImpl::Record(),
    &VekIOzmSurTo2DGlobalPlanarMappingImpl::Record(),
    &VekIPGMChamferToolImpl::Record(),
    &VekIPGMConnectImpl::Record(),
    &VekIPGMConstantFilletToolImpl::Record(),
    &VekIPGMDistanceToolImpl::Record(),
    &VekIPGMDistanceToolProtectedImpl::Record(),
    &VekIPGMEnhancedDistanceToolImpl::Record(),
    &VekIPGMParallelConnectToolImpl::Record(),
    &VekIPGMSurTo2DGlobalCompositionMappingImpl::Record(),
    &VekIPGMSurTo2DGlobalMappingImpl::Record(),
    &VekIPGMSurTo2DGlobalPlanarMappingImpl::Record(),
    &VekIPGMSurTo2DMappingImpl::Record()};
