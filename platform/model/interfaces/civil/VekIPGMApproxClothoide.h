#pragma once

#include "VekIPGMGeoOperator.h"

class VekCurve;
class VekMathPoint2D;

// The protected interface of VekApproxClothoide, whose header describes each operation.
class PELMORA_EXPORT VekIPGMApproxClothoide : public VekIPGMGeoOperator {
 public:
  virtual long GetRunStatus() const = 0;
  virtual long IsAPoint(bool& isPoint) const = 0;
  virtual long GetPoint(VekMathPoint2D& point) const = 0;
  virtual long GetCurve(VekCurve*& curve) = 0;
  virtual long GetClothoideProperties(double* a2, double* length, double* radius, double* angle,
                                      double* shifting) const = 0;
};

inline constexpr GUID IID_VekIPGMApproxClothoide = VekMakeInterfaceId("VekIPGMApproxClothoide");
