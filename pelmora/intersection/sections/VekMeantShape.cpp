#include "pelmora/intersection/VekMeantShape.h"

#include <algorithm>
#include <cmath>

#include "VekAlignedShapes.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"

namespace {

// The power series of a function of two steps, in the order of the rows of a jet.
class Series {
 public:
  static constexpr int kOrder = 3;
  explicit Series(int order, double constant = 0) : order_(order) { c_[0] = constant; }

  static int GetRow(int sum, int j) { return sum * (sum + 1) / 2 + j; }
  double& operator[](int row) { return c_[row]; }
  double operator[](int row) const { return c_[row]; }
  Series operator+(const Series& other) const {
    Series sum = *this;
    for (int k = 0; k < GetRow(order_ + 1, 0); ++k) sum.c_[k] += other.c_[k];
    return sum;
  }
  Series operator*(double factor) const {
    Series product = *this;
    for (double& c : product.c_) c *= factor;
    return product;
  }
  Series operator*(const Series& other) const {
    Series product(order_);
    for (int n = 0; n <= order_; ++n)
      for (int i = 0; i <= n; ++i)
        for (int m = 0; m + n <= order_; ++m)
          for (int j = 0; j <= m; ++j) product.c_[GetRow(n + m, i + j)] += c_[GetRow(n, i)] * other.c_[GetRow(m, j)];
    return product;
  }
  Series GetInverseRoot() const {  // 1 / sqrt
    Series rest = *this * (1 / c_[0]);
    rest.c_[0] = 0;
    const Series square = rest * rest;
    return (Series(order_, 1) + rest * -0.5 + square * 0.375 + square * rest * -0.3125) * (1 / std::sqrt(c_[0]));
  }

 private:
  int order_;
  double c_[(kOrder + 1) * (kOrder + 2) / 2] = {};
};

}  // namespace

std::array<std::shared_ptr<const VekMeantShape>, 2> VekMeantShape::FindPair(const VekSurface* const* surfaces,
                                                                            const VekSurLimits* limits,
                                                                            double resolution) {
  const auto aligned = VekAlignedShape::FindPair(surfaces, limits, resolution);
  std::array<std::shared_ptr<const VekMeantShape>, 2> found;
  for (const size_t s : {0, 1}) found[s] = Find(*surfaces[s], limits[s], aligned[s], resolution);
  return found;
}

std::shared_ptr<const VekMeantShape> VekMeantShape::Find(const VekSurface& surface, const VekSurLimits& limits,
                                                         const VekCurve& curve, double resolution) {
  return Find(surface, limits, VekAlignedShape::Find(surface, limits, resolution, curve), resolution);
}

std::shared_ptr<const VekMeantShape> VekMeantShape::Find(const VekSurface& surface, const VekSurLimits& limits,
                                                         const std::optional<VekAlignedShape>& aligned,
                                                         double resolution) {
  // The surface must lie within the resolution of the shape, which may have been moved there by more.
  constexpr double kSure = 0.95;  // of that: between the places measured it hardly gets farther away
  const auto take = [&](const VekSimpleShape& shape) -> std::shared_ptr<const VekMeantShape> {
    auto meant = std::make_shared<VekMeantShape>();
    meant->surface_ = &surface, meant->shape_ = std::make_shared<const VekSimpleShape>(shape);
    meant->off_ = meant->MeasureOff(limits);
    return meant->off_ <= kSure * resolution ? meant : nullptr;
  };
  if (aligned) {
    auto meant = take(aligned->meant);
    return meant ? meant : take(*aligned->own);
  }
  const auto flat = VekAlignedShape::FindOwn(surface, resolution);
  return flat && flat->kind == VekSimpleShape::Flat ? take(*flat) : nullptr;
}

double VekMeantShape::MeasureOff(const VekSurLimits& limits) const {
  double most = 0;
  for (const VekSmoothCell& cell : VekFindSmoothCells(*surface_, limits))
    for (const double s : {0., 0.25, 0.5, 0.75, 1.})
      for (const double t : {0., 0.25, 0.5, 0.75, 1.}) {
        const double u = std::lerp(cell.low[0], cell.high[0], s), v = std::lerp(cell.low[1], cell.high[1], t);
        double own[3], meant[3];
        surface_->EvalJet(cell.i, cell.j, u, v, 0, own), EvalJet(cell.i, cell.j, u, v, 0, meant);
        const double off = VekMathPoint(own).DistanceTo(VekMathPoint(meant));
        if (!std::isfinite(off)) return HUGE_VAL;
        most = std::max(most, off);
      }
  return most;
}

void VekMeantShape::EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const {
  surface_->EvalJet(patchU, patchV, u, v, order, jet);
  const VekSimpleShape& shape = *shape_;
  const VekMathVector z = shape.directions[2];
  Series way[3] = {Series(order), Series(order), Series(order)}, height(order);
  const int rows = Series::GetRow(order + 1, 0);
  for (int k = 0; k < 3; ++k) {
    for (int row = 0; row < rows; ++row) way[k][row] = jet[3 * row + k];
    way[k][0] -= shape.origin[k];
    height = height + way[k] * z[k];
  }
  // The place is the origin, a part of the way from there, and what is added along the axis.
  Series part(order, 1), along(order);
  const auto getSquare = [&] { return way[0] * way[0] + way[1] * way[1] + way[2] * way[2]; };
  if (shape.kind == VekSimpleShape::Flat) {
    along = height * -1;
  } else if (shape.kind == VekSimpleShape::Ball) {
    part = getSquare().GetInverseRoot() * shape.radius;
  } else {
    for (int k = 0; k < 3; ++k) way[k] = way[k] + height * -z[k];
    const Series square = getSquare(), inverse = square.GetInverseRoot();
    if (shape.kind == VekSimpleShape::Cylinder) {
      part = inverse * shape.radius, along = height;
    } else if (shape.kind == VekSimpleShape::Cone) {
      const Series length = square * inverse * shape.sine + height * shape.cosine;
      part = inverse * length * shape.sine, along = length * shape.cosine;
    } else {
      const Series beside = square * inverse + Series(order, -shape.majorRadius),
                   share = (beside * beside + height * height).GetInverseRoot() * shape.radius;
      part = inverse * (beside * share + Series(order, shape.majorRadius)), along = height * share;
    }
  }
  for (int k = 0; k < 3; ++k) {
    const Series at = way[k] * part + along * z[k];
    for (int row = 0; row < rows; ++row) jet[3 * row + k] = at[row];
    jet[k] += shape.origin[k];
  }
}
