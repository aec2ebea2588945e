#pragma once

#include <optional>

struct VekSplineData;

// How an interpolating spline goes on beyond an end: its second derivative fades to zero, then it runs straight. Joins
// are continuous up to the second derivative. Any number of coordinates.
class VekSplineTail {
 public:
  // `closest` is the least distance between nodes. The data must live as long as this. With `leeway` the tail runs on
  // the end tangent, and its second derivative fades so soon that the nodes describe a curve that stays beside it by no
  // more than that. Lengths are differences of the parameter.
  VekSplineTail(const VekSplineData& data, bool atHighEnd, double length, double closest,
                std::optional<double> leeway = std::nullopt);
  double GetFade() const { return fade_; }  // where the second derivative is gone; 0 for a straight end
  double GetParam(double away) const;
  // At a distance of the parameter from the end; derivatives by the parameter of the spline.
  void Eval(double away, double* point, double* d1, double* d2) const;

 private:
  int coordinates_;
  double sign_, param_;
  const double *point_, *d1_, *d2_;  // of the end
  double fade_ = 0;
  bool isOnTangent_;
};
