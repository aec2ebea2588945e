#pragma once

#include "VekFrFApproxFunctionX.h"
#include "VekMathPoint.h"

class VekFrFApproxCutting;
class VekMathFunctionXY;
class VekSurParam;
class VekSurface;
class VekTolerance;

// The input of a surface approximation: a surface, or three functions of u and v.
class VekFrFApproxSurfaceSource {
 public:
  VekFrFApproxSurfaceSource() = default;
  explicit VekFrFApproxSurfaceSource(const VekSurface* surface) : surface_(surface) {}
  VekFrFApproxSurfaceSource(const VekMathFunctionXY* x, const VekMathFunctionXY* y, const VekMathFunctionXY* z)
      : functions_{x, y, z} {}

  // At the borders of the rectangle, where the surface may leap, the patches inside it are evaluated.
  void SetRange(const double low[2], const double high[2]);
  const VekSurface* GetSurface() const { return surface_; }
  const VekMathFunctionXY* GetFunction(int coordinate) const { return functions_[coordinate]; }
  bool IsComplete() const;
  VekMathPoint EvalPoint(double u, double v) const;
  // Three numbers each; derivatives along a direction, 0 for u. At a border of patches the side counts.
  void Eval(double u, double v, int direction, VekFrFApproxFunctionX::Side side, double* value, double* first,
            double* second) const;
  // Knots, and the lines at which derivatives may jump.
  VekFrFApproxCutting CreateCutting(int direction, const VekTolerance& tolerance) const;

 private:
  VekSurParam CreateParam(double u, double v) const;

  const VekSurface* surface_ = nullptr;
  int first_[2] = {1, 1}, last_[2] = {1, 1};  // patches
  const VekMathFunctionXY* functions_[3] = {nullptr, nullptr, nullptr};
};
