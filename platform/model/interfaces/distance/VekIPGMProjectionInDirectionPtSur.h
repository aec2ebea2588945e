#pragma once

#include "VekIPGMOperator.h"

class VekMathSetOfPoints;
class VekMathVector;
class VekSurLimits;

// The protected interface of VekProjectionInDirectionPtSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMProjectionInDirectionPtSur : public VekIPGMOperator {
 public:
  virtual void SetDirection(const VekMathVector& direction) = 0;
  virtual void SetPoints(const VekMathSetOfPoints& points) = 0;
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual int GetNumberOfPoints(int point) = 0;
  virtual void GetPointOnLocalAxis(double& u, double& v, double& w, int point, int projection) = 0;
};

inline constexpr GUID IID_VekIPGMProjectionInDirectionPtSur = VekMakeInterfaceId("VekIPGMProjectionInDirectionPtSur");
