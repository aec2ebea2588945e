#pragma once

#include "VekIOzmOperator.h"

// The public interface of VekSurTo2DGlobalMapping, which hosts only pass on.
class PELMORA_EXPORT VekIOzmSurTo2DGlobalMapping : public VekIOzmOperator {};

inline constexpr GUID IID_VekIOzmSurTo2DGlobalMapping = VekMakeInterfaceId("VekIOzmSurTo2DGlobalMapping");
