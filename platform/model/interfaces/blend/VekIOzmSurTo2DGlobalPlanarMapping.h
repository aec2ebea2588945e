/*
 * Adds no function; its own id lets callers ask for the planar mapping.
 */
#pragma once

#include "VekIOzmSurTo2DGlobalMapping.h"

class PELMORA_EXPORT VekIOzmSurTo2DGlobalPlanarMapping : public VekIOzmSurTo2DGlobalMapping {};

inline constexpr GUID IID_VekIOzmSurTo2DGlobalPlanarMapping = VekMakeInterfaceId("VekIOzmSurTo2DGlobalPlanarMapping");
