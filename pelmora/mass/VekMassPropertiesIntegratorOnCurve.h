#pragma once

#include "VekCurveCutting.h"

class VekCurve;
class VekSoftwareConfiguration;

// Integrates the length and the moments of a curve over an interval of its parameter, in the interval's direction:
// reversed intervals give negative values. The last interval, its cutting and its results are remembered as long as the
// settings and the curve stay. The curve must be locked by the caller.
class VekMassPropertiesIntegratorOnCurve {
 public:
  static constexpr int kMoments = 10;  // x, y, z, 1, xx, yy, zz, yz, xz, xy

  VekMassPropertiesIntegratorOnCurve(VekSoftwareConfiguration* configuration, const VekCurve* curve, double precision);

  void SetAbsolutePrecision(double precision) { Change(absolutePrecision_, precision); }
  void SetRelativePrecision(double precision) { Change(relativePrecision_, precision); }
  void SetOrigin(const double* origin);
  void SetC1Modeler(bool isActive) { isC1Modeler_ = isActive; }  // cuts wherever the tangent breaks
  void SetIntegrationMode(int mode) { mode_ = mode; }

  double ComputeLength(double from, double to);
  const double* ComputeMoments(double from, double to);
  const VekCurveCutting& GetCutting(double from, double to);

 private:
  class Integral;
  class LengthIntegral;
  class MomentsIntegral;
  void SetInterval(double from, double to);
  void Integrate(Integral& integral, double* results);
  void Change(double& setting, double value) {
    if (setting != value) setting = value, hasLength_ = hasMoments_ = false;
  }

  const VekCurve* curve_;
  VekSoftwareConfiguration* configuration_;
  double absolutePrecision_, relativePrecision_ = 1e-3, origin_[3] = {0, 0, 0};
  bool isC1Modeler_ = false;
  int mode_ = 0;

  double from_ = 0, to_ = 0;
  unsigned changes_ = 0;  // of the curve, when the interval was set
  bool hasInterval_ = false, hasCutting_ = false, hasLength_ = false, hasMoments_ = false;
  VekCurveCutting cutting_;
  double length_ = 0, moments_[kMoments] = {};
};
