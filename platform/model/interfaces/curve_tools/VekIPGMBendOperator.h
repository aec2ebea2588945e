#pragma once

#include "VekIPGMGeoOperator.h"

class VekCrvLimits;
class VekCurve;

// The protected interface of the operator that joins points with directions by arcs and segments.
class PELMORA_EXPORT VekIPGMBendOperator : public VekIPGMGeoOperator {
 public:
  virtual int GetStatus() const = 0;
  virtual int GetFailureIndex(int* diagnostic = nullptr) const = 0;
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  virtual VekCurve* GetCurve() = 0;
  virtual void GetCurveLimits(VekCrvLimits& limits) const = 0;
};

inline constexpr GUID IID_VekIPGMBendOperator = VekMakeInterfaceId("VekIPGMBendOperator");
