#pragma once

#include <optional>

// A place in the parameters of a single cell.
struct VekLocalSurParam {
  double u = 0, v = 0;
  int iu = 0, iv = 0;
};

// A point of a curve laid down on a grid of surfaces: the global (u, v) on the grid, and w on the curve.
class VekLayDownPoint {
 public:
  VekLayDownPoint() = default;
  VekLayDownPoint(double u, double v, double w) : params_{u, v, w} {}
  virtual ~VekLayDownPoint() = default;
  VekLayDownPoint(const VekLayDownPoint&) = default;
  VekLayDownPoint& operator=(const VekLayDownPoint&) = default;

  void SetParams(double u, double v, double w) { params_[0] = u, params_[1] = v, params_[2] = w; }
  void GetParams(double& u, double& v, double& w) const { u = params_[0], v = params_[1], w = params_[2]; }
  // The value is the squared distance from the curve, the transversal value the square of its part along the surface.
  void SetValue(double square) { value_ = square; }
  double GetValue() const { return value_; }
  void SetTransversalValue(double square) { transversalValue_ = square; }
  double GetTransversalValue() const { return transversalValue_; }
  void SetOnCircle(bool on) { isOnCircle_ = on; }
  bool IsOnCircle() const { return isOnCircle_; }
  void SetLocalParam(const VekLocalSurParam& param) { local_ = param; }
  bool HasLocalParam() const { return local_.has_value(); }
  VekLocalSurParam GetLocalParam() const { return local_.value_or(VekLocalSurParam()); }

 private:
  double params_[3] = {0, 0, 0};
  double value_ = 0, transversalValue_ = 0;
  bool isOnCircle_ = false;
  std::optional<VekLocalSurParam> local_;
};
