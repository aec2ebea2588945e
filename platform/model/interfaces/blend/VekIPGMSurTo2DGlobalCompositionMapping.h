/*
 * Adds no operations to the global mapping interface, just a type and an id.
 */
#pragma once

#include "VekIPGMSurTo2DGlobalMapping.h"

class PELMORA_EXPORT VekIPGMSurTo2DGlobalCompositionMapping : public VekIPGMSurTo2DGlobalMapping {};

inline constexpr GUID IID_VekIPGMSurTo2DGlobalCompositionMapping =
    VekMakeInterfaceId("VekIPGMSurTo2DGlobalCompositionMapping");
