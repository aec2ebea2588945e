#pragma once

#include "VekOzmVirtualItf.h"

// Base of the public interfaces of objects that are no operators, and root of all public interfaces.
class PELMORA_EXPORT VekIOzmVirtual : public VekOzmVirtualItf {};

inline constexpr GUID IID_VekIOzmVirtual = VekMakeInterfaceId("VekIOzmVirtual");
