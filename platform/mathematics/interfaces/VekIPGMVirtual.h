#pragma once

#include "VekOzmVirtualItf.h"

// Base of the protected interfaces of objects that are no operators, and root of all protected interfaces.
class PELMORA_EXPORT VekIPGMVirtual : public VekOzmVirtualItf {};

inline constexpr GUID IID_VekIPGMVirtual = VekMakeInterfaceId("VekIPGMVirtual");
