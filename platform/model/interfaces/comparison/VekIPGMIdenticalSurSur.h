#pragma once

#include "VekIPGMGeoOperator.h"

class VekMathTransformation2D;
class VekSurLimits;
class VekSurface;

// The protected interface of VekIdenticalSurSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMIdenticalSurSur : public VekIPGMGeoOperator {
 public:
  virtual void SetSurfaces(const VekSurface* first, const VekSurface* second) = 0;
  virtual void SetLimits(const VekSurLimits* onFirst, const VekSurLimits* onSecond) = 0;
  virtual bool IsIdentical() = 0;
  virtual int GetOrientation() = 0;
  // GetTransformation2D and GetInverseTransformation2D there.
  virtual VekMathTransformation2D* GetTransformation(VekMathTransformation2D*& map) = 0;
  virtual VekMathTransformation2D* GetInverseTransformation(VekMathTransformation2D*& map) = 0;
};

inline constexpr GUID IID_VekIPGMIdenticalSurSur = VekMakeInterfaceId("VekIPGMIdenticalSurSur");
