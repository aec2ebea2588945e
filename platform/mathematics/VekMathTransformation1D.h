#pragma once

#include "PelmoraExport.h"
#include "VekPooled.h"

// An affine change of one parameter, w = a x + b; the identity by default.
class PELMORA_EXPORT VekMathTransformation1D : public VekPooled {
 public:
  constexpr VekMathTransformation1D() : a_(1), b_(0) {}
  constexpr VekMathTransformation1D(double a, double b) : a_(a), b_(b) {}
  void GetCoef(double& a, double& b) const { a = a_, b = b_; }
  void SetCoef(double a, double b) { a_ = a, b_ = b; }
  constexpr double Apply(double x) const { return a_ * x + b_; }
  int Inverse(VekMathTransformation1D& out) const {  // 1; 0 when a is 0, the output untouched
    if (a_ == 0) return 0;
    out = VekMathTransformation1D(1 / a_, -b_ / a_);
    return 1;
  }
  // (f * g)(x) = f(g(x))
  constexpr VekMathTransformation1D operator*(const VekMathTransformation1D& g) const {
    return {a_ * g.a_, a_ * g.b_ + b_};
  }

 private:
  double a_, b_;
};
