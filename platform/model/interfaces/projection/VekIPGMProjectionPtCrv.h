/*
 * Abstract contract for projecting a point onto a curve, where solutions can be isolated points or
 * whole stretches of the curve. Points and stretches have separate cursors, so a caller interested
 * in both must walk both.
 */
#pragma once

#include "VekCrvParam.h"
#include "VekIPGMGeoOperator.h"

class VekCartesianPoint;
class VekCrvLimits;
class VekMathPoint;
class VekPointOnCurve;

// The protected interface of VekProjectionPtCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMProjectionPtCrv : public VekIPGMGeoOperator {
 public:
  virtual double GetDistance() const = 0;
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual VekCrvParam GetParam() const = 0;
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  // Has no index argument: which stretch is described depends on the position set through
  // BeginningCurve and NextCurve.
  virtual void GetCurveBoundary(VekCrvLimits& limits) const = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;
  virtual void SetTolerance(double tolerance) = 0;
};

inline constexpr GUID IID_VekIPGMProjectionPtCrv = VekMakeInterfaceId("VekIPGMProjectionPtCrv");
