#pragma once

#include "VekIPGMVirtual.h"

class VekSurParam;
class VekSurface;

// The protected interface of VekLocalComparison2D, whose header describes each operation.
class PELMORA_EXPORT VekIPGMLocalComparison2D : public VekIPGMVirtual {
 public:
  virtual void SetParam(const VekSurParam& param) = 0;
  virtual void SetReferenceSurface(VekSurface* reference) = 0;
  virtual double GetDeformation() const = 0;
};

inline constexpr GUID IID_VekIPGMLocalComparison2D = VekMakeInterfaceId("VekIPGMLocalComparison2D");
