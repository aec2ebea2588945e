#pragma once

#include "VekBasicTypes.h"
#include "VekCrvLimits.h"
#include "VekIOzmOperator.h"

class VekCartesianPoint;
class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekPointOnCurve;
class VekPointOnEdgeCurve;

// The public interface of VekIntersectionCrvCrv, whose header describes each operation.
class PELMORA_EXPORT VekIOzmIntersectionCrvCrv : public VekIOzmOperator {
 public:
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual VekBoolean NextPoint() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() const = 0;
  virtual VekPointOnCurve* GetPointOnCurve(const VekCurve* curve, int side = 0) const = 0;
  virtual void GetCurveParam(const VekCurve* curve, VekCrvParam& param, int side = 0) const = 0;
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual VekBoolean NextCurve() = 0;
  virtual VekCrvLimits GetCurveLimits(const VekCurve* curve) const = 0;
  virtual VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) = 0;
  virtual void SetCurve(VekCurve* second) = 0;
  virtual void UseLimits(const VekCrvLimits* first, const VekCrvLimits* second) = 0;
};

inline constexpr GUID IID_VekIOzmIntersectionCrvCrv = VekMakeInterfaceId("VekIOzmIntersectionCrvCrv");
