#pragma once

#include "VekIPGMGeoOperator.h"

class VekCurve;
class VekLaw;

// The protected interface of VekCrvLengths, whose header describes each operation.
class PELMORA_EXPORT VekIPGMCrvLengths : public VekIPGMGeoOperator {
 public:
  virtual void SetTolerance(double tolerance) = 0;
  virtual void SetOtherCurve(const VekCurve* curve) = 0;
  virtual void SetCurveInterval(double start, double end) = 0;
  virtual double GetLengthFromCurveParam(double param, int order) const = 0;
  virtual double GetCurveParamFromLength(double length, int order) const = 0;
  virtual void GetCurveParamFromLength(double length, int maxOrder, double* values) const = 0;
  virtual double GetCurveLength() const = 0;
  virtual void Compress() = 0;
  virtual VekLaw* GetLawMapping(const double bounds[2]) const = 0;
};

inline constexpr GUID IID_VekIPGMCrvLengths = VekMakeInterfaceId("VekIPGMCrvLengths");
