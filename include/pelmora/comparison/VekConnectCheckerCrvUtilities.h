#pragma once

#include "VekCrvLimits.h"
#include "VekMathVector.h"
#include "VekOzmVirtual.h"

class VekCurve;
class VekGeoFactory;
class VekSoftwareConfiguration;

// Computes the derivatives of a curve at one place, and its tangent and normal even where the first derivative
// vanishes. The lowest derivative that does not vanish, of order p, gives the tangent; the lowest one that is not
// parallel to it, of order q, gives the normal.
//
// Results that the run could not compute are null vectors, with the order -1. All inputs are borrowed.
class PELMORA_EXPORT VekConnectCheckerCrvUtilities : public VekOzmVirtual {
 public:
  static constexpr int kMaxOrder = 4;

  VekConnectCheckerCrvUtilities(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                const VekCrvLimits* limits, const VekCrvParam* param);
  void SetParam(const VekCrvParam* param);
  void SetComputationOption(int bits);  // 1, 2, 4: first, second, third derivative; 8 and more count as 7, the default
  int Run();  // 1 when all requested derivatives were computed; null inputs are reported, and the result is 0

  VekMathVector GetFirstDerivative() const { return Get(1, derivs_[0]); }
  VekMathVector GetSecDerivative() const { return Get(2, derivs_[1]); }
  VekMathVector GetThirdDerivative() const { return Get(4, derivs_[2]); }
  VekMathVector GetPOrderDerivative(int* p) const;
  VekMathVector GetQOrderDerivative(int* q) const;     // for a line, a null vector and the highest order
  int GetOrientation() const { return orientation_; }  // 1 when the tangent points along the p-th derivative, else -1
  bool IsSingular() const { return (valid_ & 1) && p_ > 1; }
  bool IsALine() const { return (valid_ & 2) && isLine_; }
  // Tangent, main normal and binormal. T is reversed for a sign below 1. Returns 0 without a second derivative.
  int FrenetBasis(int sign, VekMathVector& T, VekMathVector& N, VekMathVector& B) const;

 private:
  VekMathVector Get(int bit, const VekMathVector& value) const { return valid_ & bit ? value : VekMathVector(); }

  const VekGeoFactory* factory_;
  const VekCurve* curve_;
  const VekCrvLimits* limits_;
  const VekCrvParam* param_;
  int option_ = 7;
  int valid_ = 0;  // bits of the derivatives that are there
  VekMathVector derivs_[kMaxOrder];
  int p_ = -1, q_ = -1, orientation_ = 0;
  bool isLine_ = false;
};
