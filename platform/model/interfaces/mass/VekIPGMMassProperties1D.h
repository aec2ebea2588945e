#pragma once

#include "VekIPGMDynMassProperties1D.h"
#include "VekMath3x3Matrix.h"
#include "VekMathPoint.h"

class VekCrvParam;

// The protected interface of VekMassProperties1D, whose header describes each operation.
class PELMORA_EXPORT VekIPGMMassProperties1D : public VekIPGMDynMassProperties1D {
 public:
  virtual void SetPrecision(double precision) = 0;
  virtual void SetRelativePrecision(double precision) = 0;
  virtual void SetOrigin(const VekMathPoint& origin) = 0;
  virtual double GetRoughLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const = 0;
  virtual VekMathPoint GetCenterOfGravity(const VekCrvParam& first, const VekCrvParam& second) = 0;
  virtual VekMath3x3Matrix GetInertiaMatrix(const VekCrvParam& first, const VekCrvParam& second) = 0;
  virtual unsigned char GetMassProperties(const VekCrvParam& first, const VekCrvParam& second, double* length,
                                          VekMathPoint* centre, VekMath3x3Matrix* inertia) const = 0;
  virtual unsigned char GetMassPropertiesNotNormalized(const VekCrvParam& first, const VekCrvParam& second,
                                                       double* length, double firstMoments[4],
                                                       double secondMoments[6]) const = 0;
  virtual int IdenticalParams(const VekCrvParam& first, const VekCrvParam& second, double length) const = 0;
};

inline constexpr GUID IID_VekIPGMMassProperties1D = VekMakeInterfaceId("VekIPGMMassProperties1D");
