#pragma once

#include "VekIPGMOperator.h"

class VekIPGMSurTo2DMapping;
class VekOzmStream;
class VekSurLimits;
class VekSurface;

// The protected interface of VekSurTo2DGlobalMapping, whose header says what each operation does.
class PELMORA_EXPORT VekIPGMSurTo2DGlobalMapping : public VekIPGMOperator {
 public:
  // The local mapping lives as long as the answer, which comes with its first reference.
  virtual VekIPGMSurTo2DMapping* CreateLocalMapping(VekSurface* surface, const double& unused,
                                                    const VekSurLimits& limits) const = 0;
  // Deletes it at once. The reference stays the caller's, to be released.
  virtual void RemoveLocalMapping(VekIPGMSurTo2DMapping* local) const = 0;
  virtual void Stream(VekOzmStream& stream, const char* label) const = 0;
};

inline constexpr GUID IID_VekIPGMSurTo2DGlobalMapping = VekMakeInterfaceId("VekIPGMSurTo2DGlobalMapping");
