#pragma once

#include "VekIPGMOperator.h"

class VekIPGMSurTo2DMapping;
class VekOzmStream;
class VekSurLimits;
class VekSurface;

// The protected interface of VekSurTo2DGlobalMapping, whose header describes each operation.
class PELMORA_EXPORT VekIPGMSurTo2DGlobalMapping : public VekIPGMOperator {
 public:
  // Returns the local mapping with its first reference. The mapping exists as long as the returned object.
  virtual VekIPGMSurTo2DMapping* CreateLocalMapping(VekSurface* surface, const double& unused,
                                                    const VekSurLimits& limits) const = 0;
  // Deletes the mapping at once. The caller still has to release the reference.
  virtual void RemoveLocalMapping(VekIPGMSurTo2DMapping* local) const = 0;
  virtual void Stream(VekOzmStream& stream, const char* label) const = 0;
};

inline constexpr GUID IID_VekIPGMSurTo2DGlobalMapping = VekMakeInterfaceId("VekIPGMSurTo2DGlobalMapping");
