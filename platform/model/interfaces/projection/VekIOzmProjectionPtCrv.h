/*
 * Abstract contract for an operator that projects a point onto a curve and offers its solutions
 * through a cursor. SetPoint and SetLimits change the input; BeginningPoint and NextPoint move the
 * cursor, and the parameterless getters have no index to choose a solution by.
 */
#pragma once

#include "VekCrvParam.h"
#include "VekIOzmGeoOperator.h"

class VekCartesianPoint;
class VekCrvLimits;
class VekMathPoint;
class VekPointOnCurve;

// The public interface of VekProjectionPtCrv, whose header describes each operation.
class PELMORA_EXPORT VekIOzmProjectionPtCrv : public VekIOzmGeoOperator {
 public:
  virtual double GetDistance() const = 0;
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  // Returned by value, so a caller needs the complete VekCrvParam; the other classes named here
  // are handled by pointer or reference.
  virtual VekCrvParam GetParam() const = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetPoint(const VekMathPoint& point) = 0;
};

inline constexpr GUID IID_VekIOzmProjectionPtCrv = VekMakeInterfaceId("VekIOzmProjectionPtCrv");
