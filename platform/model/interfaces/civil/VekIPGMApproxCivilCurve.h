#pragma once

#include "VekIPGMGeoOperator.h"

class VekCurve;
class VekMathPoint2D;

// The protected interface of VekApproxCivilCurve, whose header describes each operation.
class PELMORA_EXPORT VekIPGMApproxCivilCurve : public VekIPGMGeoOperator {
 public:
  virtual long GetRunStatus() const = 0;
  virtual long IsAPoint(bool& isPoint) const = 0;
  virtual long GetPoint(VekMathPoint2D& point) const = 0;
  virtual long GetCurve(VekCurve*& curve) = 0;
};

inline constexpr GUID IID_VekIPGMApproxCivilCurve = VekMakeInterfaceId("VekIPGMApproxCivilCurve");
