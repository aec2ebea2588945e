#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMGeoOperator.h"

class VekCrvLimits;
class VekCurve;
class VekMathBox2D;

// The protected interface of VekBoxUVFrom3DLoop, whose header describes each operation.
class PELMORA_EXPORT VekIPGMBoxUVFrom3DLoop : public VekIPGMGeoOperator {
 public:
  virtual void AddCurve(VekCurve* curve, const VekCrvLimits& limits) = 0;
  virtual uchar GetRunned() const = 0;
  virtual uchar GetDiagnostic() const = 0;
  virtual uchar GetTypeOfCurves() const = 0;
  virtual void GetBoxUV(VekMathBox2D& box) const = 0;
  virtual void GetPatchesNumber(int, int, int, int) = 0;
  virtual void SetTolerance(double tolerance) = 0;
};

inline constexpr GUID IID_VekIPGMBoxUVFrom3DLoop = VekMakeInterfaceId("VekIPGMBoxUVFrom3DLoop");
