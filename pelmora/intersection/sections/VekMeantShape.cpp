/*
 * Finds the plane or turned shape that a surface stands for within a resolution, and evaluates the
 * surface as if each of its places were moved onto that shape. Candidates come from the aligned
 * shapes or, where there are none, from a plane laid through the control points. A candidate is
 * kept only if the moved places stay close to the surface's own. Derivatives are moved along with
 * the places, by calculating with truncated power series instead of numbers.
 */
#include "pelmora/intersection/VekMeantShape.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

#include "VekAlignedShapes.h"
#include "VekNurbsNet.h"
#include "VekNurbsSurface.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"

namespace {

// The power series of a function of two steps, in the order of the rows of a jet.
class Series {
 public:
  static constexpr int kOrder = 3;
  explicit Series(int order, double constant = 0) : order_(order) { c_[0] = constant; }

  // Rows are sorted by total degree, and then by the degree in the second step: the mixed term of
  // degree 2 is row 3 + 1 = 4. The first row of degree order + 1 is also the number of rows in
  // use, 10 for order 3.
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
  // Terms beyond the order are dropped, as they cannot affect the lower ones.
  Series operator*(const Series& other) const {
    Series product(order_);
    for (int n = 0; n <= order_; ++n)
      for (int i = 0; i <= n; ++i)
        for (int m = 0; m + n <= order_; ++m)
          for (int j = 0; j <= m; ++j) product.c_[GetRow(n + m, i + j)] += c_[GetRow(n, i)] * other.c_[GetRow(m, j)];
    return product;
  }
  // The constant must be positive. It is divided out, and the rest r goes into 1 - r/2 + 3r²/8 -
  // 5r³/16. As r has no constant, its fourth power starts at degree 4, so this is exact up to
  // kOrder; a higher order would need more terms.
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

// That of a NURBS surface, whatever its outline.
std::optional<VekSimpleShape> FindPlane(const VekSurface& surface, double resolution) {
  if (!surface.IsATypeOf(VekNurbsSurface::kType)) return std::nullopt;
  const VekNurbsNet net(static_cast<const VekNurbsSurface&>(surface).GetDefinition(), 0);
  const size_t n = net.GetLength(), m = net.GetLines();
  // The area that so many control points each way span.
  const auto getArea = [&](size_t steps) {
    // Spreads the steps evenly over the net, whose last index is always reached: of 5 points, 2
    // steps take 0, 2 and 4.
    const auto get = [&](size_t i, size_t j) {
      return net.GetPoint(i * (n - 1) / std::min(steps, n - 1), j * (m - 1) / std::min(steps, m - 1));
    };
    VekMathVector area;
    // The cross product of the diagonals is twice the area of a cell, as a vector. Summed up, it
    // gives a mean normal even where single cells are bent or have no area.
    for (size_t i = 0; i < std::min(steps, n - 1); ++i)
      for (size_t j = 0; j < std::min(steps, m - 1); ++j)
        area += (get(i + 1, j + 1) - get(i, j)) ^ (get(i, j + 1) - get(i + 1, j));
    return area;
  };
  VekSimpleShape plane;
  const auto isNear = [&](const VekMathVector& area, double most) {
    // Without a notable area there is no normal to divide out. Written this way, the test turns
    // down NaN as well.
    if (!(area.Norm() > resolution * resolution)) return false;
    const VekMathVector normal = area * (1 / area.Norm());
    const VekMathPoint start = net.GetPoint(0, 0);
    double low = 0, high = 0;
    for (size_t i = 0; i < n; ++i)
      for (size_t j = 0; j < m; ++j) {
        const double height = (net.GetPoint(i, j) - start) * normal;
        low = std::min(low, height), high = std::max(high, height);
        // The plane is laid midway between the extremes, so a band of twice `most` keeps all
        // control points within `most` of it: heights from -1 to 3 give a plane at 1, at most 2
        // away.
        if (!(high - low <= 2 * most)) return false;
      }
    plane.origin = start + normal * std::midpoint(low, high);
    plane.directions[0] = std::abs(normal[0]) < 0.9 ? VekMathVector(1, 0, 0) : VekMathVector(0, 1, 0);
    plane.SetAxis(normal);
    return true;
  };
  constexpr size_t kFew = 2;
  constexpr double kRough = 4;  // resolutions: most free forms are farther from the plane of a few places
  // The rough test from at most nine control points comes first, as it spares most surfaces the
  // full sum. The second call overwrites `plane`, so the finer normal is the one returned.
  return isNear(getArea(kFew), kRough * resolution) && isNear(getArea(std::max(n, m)), resolution)
             ? std::optional(plane)
             : std::nullopt;
}

}  // namespace

std::array<std::shared_ptr<const VekMeantShape>, 2> VekMeantShape::FindPair(const VekSurface* const* surfaces,
                                                                            const VekSurLimits* limits,
                                                                            double resolution) {
  const auto aligned = VekAlignedShape::FindPair(surfaces, limits, resolution);
  std::array<std::shared_ptr<const VekMeantShape>, 2> found;
  for (const size_t s : {0, 1})
    found[s] = Make(*surfaces[s], limits[s], aligned[s] ? &*aligned[s] : nullptr, resolution);
  return found;
}

std::shared_ptr<const VekMeantShape> VekMeantShape::Find(const VekSurface& surface, const VekSurLimits& limits,
                                                         const VekCurve& curve, double resolution) {
  const auto aligned = VekAlignedShape::Find(surface, limits, resolution, curve);
  return Make(surface, limits, aligned ? &*aligned : nullptr, resolution);
}

// `aligned`: null where the surface is no turned shape.
std::shared_ptr<const VekMeantShape> VekMeantShape::Make(const VekSurface& surface, const VekSurLimits& limits,
                                                         const VekAlignedShape* aligned, double resolution) {
  // The surface must lie within the resolution of the shape, which may have been moved there by more.
  constexpr double kSure = 0.95;  // of that: between the places measured it hardly gets farther away
  // Surface and shape are set before measuring, since MeasureOff evaluates through them. Only the
  // address of the surface is kept, so it must outlive the result.
  const auto take = [&](const VekSimpleShape& shape) -> std::shared_ptr<const VekMeantShape> {
    auto meant = std::make_shared<VekMeantShape>();
    meant->surface_ = &surface, meant->shape_ = std::make_shared<const VekSimpleShape>(shape);
    meant->off_ = meant->MeasureOff(limits);
    return meant->off_ <= kSure * resolution ? meant : nullptr;
  };
  // The aligned shape is preferred, and the surface's own one is the fallback. If both are too far
  // away, no plane is tried.
  if (aligned) {
    auto meant = take(aligned->meant);
    return meant ? meant : take(*aligned->own);
  }
  const std::optional<VekSimpleShape> plane = FindPlane(surface, resolution);
  return plane ? take(*plane) : nullptr;
}

// The greatest distance between a place and its moved one, on 5 by 5 places of each smooth cell,
// borders included.
double VekMeantShape::MeasureOff(const VekSurLimits& limits) const {
  double most = 0;
  for (const VekSmoothCell& cell : VekFindSmoothCells(*surface_, limits))
    for (const double s : {0., 0.25, 0.5, 0.75, 1.})
      for (const double t : {0., 0.25, 0.5, 0.75, 1.}) {
        const double u = std::lerp(cell.low[0], cell.high[0], s), v = std::lerp(cell.low[1], cell.high[1], t);
        double own[3], meant[3];
        surface_->EvalJet(cell.i, cell.j, u, v, 0, own), EvalJet(cell.i, cell.j, u, v, 0, meant);
        const double off = VekMathPoint(own).DistanceTo(VekMathPoint(meant));
        // A place on the axis or at the centre has no direction to be moved in and may give NaN,
        // which std::max would pass over. The shape is refused instead.
        if (!std::isfinite(off)) return HUGE_VAL;
        most = std::max(most, off);
      }
  return most;
}

// The order may be at most Series::kOrder. `jet` first receives the surface's own jet, which is
// then replaced row by row.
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
  // Reads `way` when called: below, that is after the part along the axis has been taken out,
  // which makes it the squared distance from the axis.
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
      // The place is projected onto its ruling, measured from the origin as apex. With sine 0.6
      // and cosine 0.8, a place 7 from the axis at height 6 has length 4.2 + 4.8 = 9 and moves to
      // 5.4 from the axis at height 7.2.
      const Series length = square * inverse * shape.sine + height * shape.cosine;
      part = inverse * length * shape.sine, along = length * shape.cosine;
    } else {
      // Within the half plane through the axis, the place is drawn towards the centre of the tube
      // or away from it. With radii 10 and 1, a place 11.2 from the axis at height 1.6 is 2 from
      // that centre, so `share` is 0.5 and it moves to 10.6 and 0.8.
      const Series beside = square * inverse + Series(order, -shape.majorRadius),
                   share = (beside * beside + height * height).GetInverseRoot() * shape.radius;
      part = inverse * (beside * share + Series(order, shape.majorRadius)), along = height * share;
    }
  }
  // The origin is a constant, so it is added back to the first row only, just as it was taken off
  // there.
  for (int k = 0; k < 3; ++k) {
    const Series at = way[k] * part + along * z[k];
    for (int row = 0; row < rows; ++row) jet[3 * row + k] = at[row];
    jet[k] += shape.origin[k];
  }
}
