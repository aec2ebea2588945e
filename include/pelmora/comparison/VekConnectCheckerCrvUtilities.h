#pragma once

#include "VekCrvLimits.h"
#include "VekMathVector.h"
#include "VekOzmVirtual.h"

class VekCurve;
class VekGeoFactory;
class VekSoftwareConfiguration;

// Computes the derivatives of a curve at one place, and its tangent and normal even where the first derivative
// vanishes. The first derivative that does not vanish, of order p, gives the tangent; the first one not parallel to it,
// of order q, the normal.
//
// Results that the run did not give are null vectors, orders -1. Curve, limits and parameter are borrowed.
class PELMORA_EXPORT VekConnectCheckerCrvUtilities : public VekOzmVirtual {
 public:
  static constexpr int kMaxOrder = 4;

  VekConnectCheckerCrvUtilities(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                const VekCrvLimits* limits, const VekCrvParam* param);
  void SetParam(const VekCrvParam* param);
  void SetComputationOption(int bits);  // 1, 2, 4: first, second, third derivative; 8 and more count as 7, the default
  int Run();                            // 1 when all that was asked for is there; inputs missing: a null fault and 0

  VekMathVector GetFirstDerivative() const { return Get(1, derivs_[0]); }
  VekMathVector GetSecDerivative() const { return Get(2, derivs_[1]); }
  VekMathVector GetThirdDerivative() const { return Get(4, derivs_[2]); }
  VekMathVector GetPOrderDerivative(int* p) const;
  VekMathVector GetQOrderDerivative(int* q) const;     // null for a line, with the highest order
  int GetOrientation() const { return orientation_; }  // of the tangent against the p-th derivative
  bool IsSingular() const { return (valid_ & 1) && p_ > 1; }
  bool IsALine() const { return (valid_ & 2) && isLine_; }
  // Tangent, turned round by a sign below 1, main normal and binormal. 0 without a second derivative, and on lines.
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
