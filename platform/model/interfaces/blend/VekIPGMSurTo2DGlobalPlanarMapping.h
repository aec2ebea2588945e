/*
 * Adds only a separate type and interface id to the global mapping.
 */
#pragma once

#include "VekIPGMSurTo2DGlobalMapping.h"

class PELMORA_EXPORT VekIPGMSurTo2DGlobalPlanarMapping : public VekIPGMSurTo2DGlobalMapping {};

inline constexpr GUID IID_VekIPGMSurTo2DGlobalPlanarMapping = VekMakeInterfaceId("VekIPGMSurTo2DGlobalPlanarMapping");
