#pragma once

#include "VekMathPoint.h"
#include "VekMathVector.h"

// The properties of a curve at one point, for the connection checker. SetDataOrder states which of them are valid.
class PELMORA_EXPORT VekMathCurveGData {
 public:
  void SetDataOrder(int bits) { order_ = bits; }  // 1 point, 2 first, 4 second, 8 third derivative
  void SetPoint(const VekMathPoint& p) { point_ = p; }
  void SetFirstDeriv(const VekMathVector& d) { derivs_[0] = d; }
  void SetSecondDeriv(const VekMathVector& d) { derivs_[1] = d; }
  void SetThirdDeriv(const VekMathVector& d) { derivs_[2] = d; }
  void SetTangentOrientation(int sign) { orientation_ = sign; }  // -1: the curve is used against its parameter
  void SetLine(int isLine) { isLine_ = isLine; }  // a line has no curvature, whatever the derivatives say
  // For a point where the first derivative vanishes: the first two independent derivatives and their orders p < q.
  void SetSingularOrders(int p, int q, const VekMathVector& dp, const VekMathVector& dq);

 private:
  friend class VekMathLocalConnectChecker;
  int order_ = 0;
  VekMathPoint point_;
  VekMathVector derivs_[3];
  int orientation_ = 1;
  int isLine_ = 0;
  int singularOrders_[2] = {0, 0};
  VekMathVector singularDerivs_[2];
};
