#pragma once

#include "PelmoraExport.h"

class VekMathPoint2D;
class VekMathVector2D;

// Evaluates a planar curve. Every status is 0 for a result, 1 when there is no domain or the arguments are rejected,
// and 0x80004005 when it failed.
class PELMORA_EXPORT Vek2DCurveEvaluator {
 public:
  virtual ~Vek2DCurveEvaluator();
  virtual const char* IsA() const;
  virtual int IsAKindOf(const char* name) const;
  virtual int IsOption(int option) const = 0;
  virtual long GetCurDomain(double& low, double& high) const;  // both forward to GetDomain
  virtual long GetMaxDomain(double& low, double& high) const;
  virtual long GetDomain(double& low, double& high) const = 0;
  virtual int IsBuiltFromAccurate() const;  // 0
  virtual long Eval(double t, double xy[2]) const = 0;
  virtual long EvalFirstDeriv(double t, double xy[2]) const = 0;
  virtual long EvalSecondDeriv(double t, double xy[2]) const = 0;
  virtual long EvalThirdDeriv(double t, double xy[2]) const = 0;
  virtual long EvalPoint(double t, VekMathPoint2D& point) const = 0;
  virtual long EvalTangent(double t, VekMathVector2D& tangent) const = 0;
  virtual long EvalCurvature(double t, double& curvature) const = 0;
  virtual long EvalCurvature(double t, VekMathVector2D& curvature) const = 0;
  virtual long ComputeLength(double t0, double t1, double& length) const = 0;
};
