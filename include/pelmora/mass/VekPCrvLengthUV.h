#pragma once

#include "VekCrvParam.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekPCurve;

// Measures the length of a stretch of a curve on a surface, in the parameter plane. It is negative from a larger
// parameter to a smaller one. The curve is borrowed.
class PELMORA_EXPORT VekPCrvLengthUV {
 public:
  VekPCrvLengthUV(VekSoftwareConfiguration* configuration, const VekCrvParam& first, const VekCrvParam& second,
                  VekPCurve* curve, double tolerance);  // `tolerance`: for the whole length, in the plane
  VekPCrvLengthUV(const VekPCrvLengthUV&) = delete;
  VekPCrvLengthUV& operator=(const VekPCrvLengthUV&) = delete;

  void Run();
  double GetLength() const { return length_; }  // 0 before the run

 private:
  double length_ = 0, tolerance_;
  VekCrvParam first_, second_;
  VekPCurve* curve_;
  VekConfigurationRef configuration_;
};
