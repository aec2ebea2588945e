#pragma once

#include "VekBasicTypes.h"
#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekIPGMOperator.h"

class VekCartesianPoint;
class VekCurve;
class VekEdgeCurve;
class VekPointOnCurve;
class VekPointOnEdgeCurve;

// The protected interface of VekIntersectionCrvCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMIntersectionCrvCrv : public VekIPGMOperator {
 public:
  virtual int GetNumberOfPoints() const = 0;
  virtual int GetNumberOfPointSolutions() const = 0;
  virtual void BeginningPoint() = 0;
  virtual VekBoolean NextPoint() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() const = 0;
  virtual VekPointOnCurve* GetPointOnCurve(const VekCurve* curve, int side = 0) const = 0;
  virtual void GetCurveParam(const VekCurve* curve, VekCrvParam& param, int side = 0) const = 0;
  virtual VekCrvParam GetCurveParam(const VekCurve* curve, int side = 0) const = 0;
  virtual int GetNumberOfCurves() const = 0;
  virtual int GetNumberOfCurveSolutions() const = 0;
  virtual void BeginningCurve() = 0;
  virtual VekBoolean NextCurve() = 0;
  virtual VekCrvLimits GetCurveLimits(const VekCurve* curve) const = 0;
  virtual void GetCurveLimits(const VekCurve* curve, VekCrvLimits& limits) const = 0;
  virtual VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) = 0;
  virtual void SetCurve(VekCurve* second) = 0;
  virtual void SetTolerance(double length) = 0;
  virtual void UseLimits(const VekCrvLimits* first, const VekCrvLimits* second) = 0;
  virtual VekBoolean GetTangentialWarningDiagnostic() const = 0;
  virtual void GetFirstConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const = 0;
  virtual void GetSecondConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const = 0;
  virtual void GetBestConfusionParam(VekCrvParam& onFirst, VekCrvParam& onSecond) const = 0;
  virtual void Force3DCompute(VekBoolean on) = 0;
  virtual void SetReconvergence(int on) = 0;
  virtual void SetPlaneMethod(VekBoolean on) = 0;
};

inline constexpr GUID IID_VekIPGMIntersectionCrvCrv = VekMakeInterfaceId("VekIPGMIntersectionCrvCrv");
