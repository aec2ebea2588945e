#pragma once

#include "VekIPGMGeoOperator.h"

class VekCrvLimits;
class VekCurve;
class VekMathLine;
class VekMathPlane;
class VekMathPoint;

// The protected interface of VekCurveAffineSupport, whose header describes each operation.
class PELMORA_EXPORT VekIPGMCurveAffineSupport : public VekIPGMGeoOperator {
 public:
  virtual void SetCurve(VekCurve* curve) = 0;
  virtual void SetCurves(VekCurve** curves, int count) = 0;
  virtual void SetLimits(VekCurve* curve, const VekCrvLimits& limits) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetTolerance(double tolerance) = 0;
  virtual void SetStabilizePlaneOrientation(const short* orientations) = 0;
  virtual int GetDimension() const = 0;
  virtual void GetPoint(VekMathPoint& point) const = 0;
  virtual void GetLine(VekMathLine& line) const = 0;
  virtual void GetPlane(VekMathPlane& plane) const = 0;
  virtual double GetDistance() const = 0;
};

inline constexpr GUID IID_VekIPGMCurveAffineSupport = VekMakeInterfaceId("VekIPGMCurveAffineSupport");
