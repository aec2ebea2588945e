#pragma once

#include "VekIOzmOperator.h"

// The public interface of a geometric operator.
class PELMORA_EXPORT VekIOzmGeoOperator : public VekIOzmOperator {};

inline constexpr GUID IID_VekIOzmGeoOperator = VekMakeInterfaceId("VekIOzmGeoOperator");
