#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekRawColl.h"

// The protected interface of VekTwistAnalysis, whose header describes each operation.
class PELMORA_EXPORT VekIPGMTwistAnalysis : public VekIPGMGeoOperator {
 public:
  virtual void SetCurvatureThreshold(double curvature) = 0;
  virtual void SetRecordMaxCurvature() = 0;
  virtual bool IsTwisted() = 0;
  virtual bool GetMaxCurvature(double& curvature) = 0;
  virtual void GetTwistUV(double& u, double& v) = 0;
  virtual void SetSearchAllTwist(bool all) = 0;
  virtual void GetTwistUVs(bool& filled, VekRawColldouble& uv) = 0;
  virtual void SetActiveOptimizedGridEval(int) = 0;
  virtual void SetDirectMode(int) = 0;
  virtual void SetTipsProcess(int) = 0;
  virtual int RunOperator() = 0;
};

inline constexpr GUID IID_VekIPGMTwistAnalysis = VekMakeInterfaceId("VekIPGMTwistAnalysis");
