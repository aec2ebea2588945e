#pragma once

#include "VekMathPoint.h"
#include "VekMathVector.h"

// A surface's properties at one point of an edge, for the connection checker. SetDataOrder states which are valid.
class PELMORA_EXPORT VekMathSurfaceGData {
 public:
  void SetDataOrder(int bits) { order_ = bits; }  // 1 point, 2 first, 4 second, 8 third derivatives
  void SetPoint(const VekMathPoint& p) { point_ = p; }
  void SetFirstDerivs(const VekMathVector& Su, const VekMathVector& Sv);
  void SetSecondDerivs(const VekMathVector& Suu, const VekMathVector& Suv, const VekMathVector& Svv);
  void SetThirdDerivs(const VekMathVector& Suuu, const VekMathVector& Suuv, const VekMathVector& Suvv,
                      const VekMathVector& Svvv);
  void SetNormal(const VekMathVector& N) { normal_ = N; }  // on the side that the caller means
  void SetEdgeTangent(const VekMathVector& t) { edge_ = t; }

 private:
  friend class VekMathLocalConnectChecker;
  int order_ = 0;
  VekMathPoint point_;
  VekMathVector first_[2], second_[3], third_[4];
  VekMathVector normal_, edge_;
};
