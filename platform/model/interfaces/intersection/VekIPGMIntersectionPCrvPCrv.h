#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekIntersectionPCrvPCrvSign.h"
#include "VekPointPositionOnCurve.h"

class VekCrvLimits;
class VekCrvParam;
class VekEdgeCurve;
class VekMathSetOfPointsND;
class VekPCurve;
class VekPointOnCurve;
class VekPointOnEdgeCurve;

// The protected interface of VekIntersectionPCrvPCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMIntersectionPCrvPCrv : public VekIPGMGeoOperator {
 public:
  virtual void SetExtremityTol(double length) = 0;
  virtual void SetConfusionTol(double length) = 0;
  virtual void SetNoTangentialExtremitySolution(unsigned char on = 1) = 0;
  virtual void SetTangentialTolerance(double length) = 0;
  virtual void SetStabilizeConfusions(unsigned char on) = 0;
  virtual void SetPCurve(const VekPCurve* first, const VekCrvLimits& limits) = 0;
  virtual void SetPCurve(const VekPCurve* first, const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end) = 0;
  virtual void SetPCurves(const VekPCurve* curve1, const VekCrvLimits& limits1, const VekPCurve* curve2,
                          const VekCrvLimits& limits2, unsigned char useLimits = 1) = 0;
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual unsigned char NextPoint() = 0;
  virtual void GetCurveParam(const VekPCurve* curve, VekCrvParam& param, int side = -1) const = 0;
  virtual void GetStartConfusionParam(const VekPCurve* curve, VekCrvParam& param, int side = -1) const = 0;
  virtual void GetEndConfusionParam(const VekPCurve* curve, VekCrvParam& param, int side = -1) const = 0;
  virtual VekPointOnCurve* GetPointOnCurve(const VekPCurve* curve) const = 0;
  virtual VekPointPositionOnCurve GetPointPositionOnCurve(const VekPCurve* curve) const = 0;
  virtual VekPointPositionOnCurve GetPointPositionOnCurve(const VekEdgeCurve* edge) const = 0;
  virtual VekIntersectionPCrvPCrvSign GetPointSignature(const VekPCurve* curve) const = 0;
  virtual VekIntersectionPCrvPCrvSign GetPointSignature(const VekEdgeCurve* edge) const = 0;
  virtual VekIntersectionPCrvPCrvCrossing GetPointCrossing(const VekPCurve* curve) const = 0;
  virtual VekIntersectionPCrvPCrvCrossing GetPointCrossing(const VekEdgeCurve* edge) const = 0;
  virtual VekIntersectionPCrvPCrvSign GetPointSignatureOnEdgeCurve(const VekEdgeCurve* edge) const = 0;
  virtual VekIntersectionPCrvPCrvCrossing GetPointCrossingOnEdgeCurve(const VekEdgeCurve* edge) const = 0;
  virtual int GetNumberOfMixedPoints() const = 0;
  virtual void BeginningMixedPoint() = 0;
  virtual unsigned char NextMixedPoint() = 0;
  virtual void GetStartMixedSolution(const VekPCurve* curve, VekCrvParam& param) const = 0;
  virtual void GetEndMixedSolution(const VekPCurve* curve, VekCrvParam& param) const = 0;
  virtual void GetMixedLimits(const VekPCurve* curve, VekCrvLimits& limits) const = 0;
  virtual int GetNumberOfConfusions() const = 0;
  virtual void BeginningConfusion() = 0;
  virtual unsigned char NextConfusion() = 0;
  virtual VekEdgeCurve* GetEdgeCurve() = 0;
  virtual void GetConfusionLimits(const VekPCurve* curve, VekCrvLimits& limits) const = 0;
  virtual void GetCurrentConfusionExtremityParam(const VekPCurve* curve, int extremity, VekCrvParam& param) const = 0;
  virtual VekPointOnEdgeCurve* GetConfusionStartPoint(const VekEdgeCurve* edge, const VekPCurve* curve, int side) = 0;
  virtual VekPointOnCurve* GetConfusionStartPoint(const VekPCurve* curve) = 0;
  virtual VekPointOnEdgeCurve* GetConfusionEndPoint(const VekEdgeCurve* edge, const VekPCurve* curve, int side) = 0;
  virtual VekPointOnCurve* GetConfusionEndPoint(const VekPCurve* curve) = 0;
  virtual VekPointPositionOnCurve GetConfusionStartPositionOnCurve(const VekPCurve* curve) const = 0;
  virtual VekPointPositionOnCurve GetConfusionStartPositionOnCurve(const VekEdgeCurve* edge) const = 0;
  virtual VekPointPositionOnCurve GetConfusionEndPositionOnCurve(const VekPCurve* curve) const = 0;
  virtual VekPointPositionOnCurve GetConfusionEndPositionOnCurve(const VekEdgeCurve* edge) const = 0;
  virtual VekPointOnEdgeCurve* GetPointOnEdgeCurve(const VekEdgeCurve* edge) const = 0;
  virtual int GetPointSolutionType() const = 0;
  virtual void GetParamMapping(VekMathSetOfPointsND*& pairs) const = 0;
  virtual int IsConfusionDegenerated(int) const = 0;
};

inline constexpr GUID IID_VekIPGMIntersectionPCrvPCrv = VekMakeInterfaceId("VekIPGMIntersectionPCrvPCrv");
