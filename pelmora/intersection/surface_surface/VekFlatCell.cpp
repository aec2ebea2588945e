#include "VekFlatCell.h"

#include <algorithm>
#include <cmath>

#include "VekFlatCurve.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"

std::optional<VekFlatCell> VekFlatCell::Find(const VekSurface& surface, const VekSmoothCell& cell, double resolution) {
  const auto eval = [&](double s, double t) {
    double jet[3];
    surface.EvalJet(cell.i, cell.j, std::lerp(cell.low[0], cell.high[0], s), std::lerp(cell.low[1], cell.high[1], t), 0,
                    jet);
    return VekMathPoint(jet);
  };
  VekFlatCell flat;
  std::copy_n(cell.low, 2, flat.low_), std::copy_n(cell.high, 2, flat.high_);
  const VekMathPoint corners[4] = {eval(0, 0), eval(1, 0), eval(1, 1), eval(0, 1)};
  flat.origin_ = corners[0];
  flat.across_[0] = corners[1] - corners[0], flat.across_[1] = corners[3] - corners[0];
  flat.twist_ = (corners[2] - corners[1]) - flat.across_[1];
  flat.normal_ = (corners[2] - corners[0]) ^ (corners[3] - corners[1]);
  const double area = flat.normal_.Norm();
  if (!(area > 0)) return std::nullopt;
  flat.normal_ *= 1 / area;
  // Typed corners leave the plane by the resolution, each its own way.
  if (std::fabs(flat.twist_ * flat.normal_) > 4 * resolution) return std::nullopt;
  for (int i = 0; i < 4; ++i) {  // convex, and no side is a point
    const VekMathVector side = corners[(i + 1) % 4] - corners[i], next = corners[(i + 2) % 4] - corners[(i + 1) % 4];
    if (side.Norm() <= resolution || !((side ^ next) * flat.normal_ > 0)) return std::nullopt;
  }
  constexpr double kExact = 0.01;  // in resolutions
  constexpr double kPlaces[][2] = {{0.2913, 0.3719}, {0.5, 0}, {0, 0.5}, {0.7719, 0.5127}, {0.1283, 0.9137}};
  for (const auto& [s, t] : kPlaces) {
    const VekMathPoint even = flat.origin_ + s * flat.across_[0] + t * flat.across_[1] + s * t * flat.twist_;
    if (even.DistanceTo(eval(s, t)) > kExact * resolution) return std::nullopt;
  }
  return flat;
}

VekMathPoint VekFlatCell::EvalPoint(const double* uv) const {
  const double s = (uv[0] - low_[0]) / (high_[0] - low_[0]), t = (uv[1] - low_[1]) / (high_[1] - low_[1]);
  return origin_ + s * across_[0] + t * across_[1] + s * t * twist_;
}

void VekFlatCell::EvalDerivatives(const double* uv, VekMathVector& u, VekMathVector& v, VekMathVector& mixed) const {
  const double widths[2] = {high_[0] - low_[0], high_[1] - low_[1]}, s = (uv[0] - low_[0]) / widths[0],
               t = (uv[1] - low_[1]) / widths[1];
  u = (across_[0] + t * twist_) * (1 / widths[0]), v = (across_[1] + s * twist_) * (1 / widths[1]);
  mixed = twist_ * (1 / (widths[0] * widths[1]));
}

void VekFlatCell::Invert(const VekMathPoint& place, double* uv) const {
  double x[2] = {0.5, 0.5};
  constexpr int kSteps = 20;
  for (int n = 0; n < kSteps; ++n) {
    const VekMathVector u = across_[0] + x[1] * twist_, v = across_[1] + x[0] * twist_,
                        left = place - (origin_ + x[0] * across_[0] + x[1] * across_[1] + x[0] * x[1] * twist_);
    const double area = (u ^ v) * normal_, du = (left ^ v) * normal_ / area, dv = (u ^ left) * normal_ / area;
    x[0] += du, x[1] += dv;
    if (std::fabs(du) + std::fabs(dv) < 1e-14) break;
  }
  for (int d = 0; d < 2; ++d) uv[d] = std::lerp(low_[d], high_[d], x[d]);
}

VekMathBox VekFlatCell::GetBox() const {
  VekMathBox box(origin_, origin_ + across_[0] + across_[1] + twist_);
  box.AddInside(origin_ + across_[0]), box.AddInside(origin_ + across_[1]);
  return box;
}

std::vector<VekSharedCorner> VekFindCommonPart(const VekFlatCell& a, const VekFlatCell& b, double resolution) {
  // A common part narrower than a hundred resolutions would hide a larger angle.
  constexpr double kLeastSine = 0.01;
  if ((a.GetNormal() ^ b.GetNormal()).Norm() > kLeastSine) return {};
  const VekFlatCell* const cells[2] = {&a, &b};
  const auto getCorner = [&](int side, int i) {
    const VekFlatCell& cell = *cells[side];
    const double uv[2] = {i == 1 || i == 2 ? cell.GetHigh(0) : cell.GetLow(0), i > 1 ? cell.GetHigh(1) : cell.GetLow(1)};
    return cell.EvalPoint(uv);
  };
  const VekMathPoint origin = getCorner(0, 0);
  VekMathVector x = getCorner(0, 1) - origin;
  x -= (x * a.GetNormal()) * a.GetNormal();
  x.Normalize();
  const VekMathVector y = a.GetNormal() ^ x;
  const auto flatten = [&](const VekMathPoint& place) { return VekFlat{(place - origin) * x, (place - origin) * y}; };
  struct Corner {
    VekFlat place;
    int constant;  // the unknown that is so on the way to the next one
  };
  double low = HUGE_VAL, high = -HUGE_VAL;
  std::vector<Corner> part, rest;
  for (int i = 0; i < 4; ++i) {
    const VekMathPoint place = getCorner(1, i);
    const double height = (place - origin) * a.GetNormal();
    low = std::min(low, height), high = std::max(high, height);
    part.push_back({flatten(place), i % 2 ? 2 : 3});
  }
  if (low > resolution || high < -resolution) return {};
  if (a.GetNormal() * b.GetNormal() < 0) {
    std::reverse(part.begin(), part.end());
    for (size_t i = 0; i < 4; ++i) part[i].constant = i % 2 ? 2 : 3;
  }
  for (int i = 0; i < 4 && !part.empty(); ++i) {
    const VekFlat from = flatten(getCorner(0, i)), way = flatten(getCorner(0, (i + 1) % 4)) - from;
    const int own = i % 2 ? 0 : 1;
    rest.clear();
    for (size_t j = 0; j < part.size(); ++j) {
      const Corner &here = part[j], &next = part[(j + 1) % part.size()];
      const double before = Cross(way, here.place - from), after = Cross(way, next.place - from);
      if (before >= 0) rest.push_back(here);
      if ((before >= 0) == (after >= 0)) continue;
      const VekFlat at = here.place + (next.place - here.place) * (before / (before - after));
      rest.push_back({at, before >= 0 ? own : here.constant});
    }
    part.swap(rest);
  }
  std::vector<VekSharedCorner> corners;
  for (const Corner& corner : part) {
    const VekMathPoint place = origin + corner.place.x * x + corner.place.y * y;
    VekSharedCorner shared{{}, corner.constant};
    for (int side = 0; side < 2; ++side) {
      double* const uv = shared.x.data() + 2 * side;
      cells[side]->Invert(place, uv);
      for (int d = 0; d < 2; ++d) uv[d] = std::clamp(uv[d], cells[side]->GetLow(d), cells[side]->GetHigh(d));
    }
    corners.push_back(shared);
  }
  const size_t n = corners.size();
  for (size_t i = 0; i < n; ++i) {  // both ends of a side lie on it, without rounding
    const size_t k = static_cast<size_t>(corners[i].constant);
    const int d = corners[i].constant % 2;
    const VekFlatCell& cell = *cells[k / 2];
    const double value = corners[i].x[k];
    corners[i].x[k] = corners[(i + 1) % n].x[k] =
        value - cell.GetLow(d) < cell.GetHigh(d) - value ? cell.GetLow(d) : cell.GetHigh(d);
  }
  for (size_t i = 0; i < n; ++i) {
    const std::array<double, 4>&here = corners[i].x, &next = corners[(i + 1) % n].x;
    for (const double share : {0., 0.5}) {
      double at[4];
      for (size_t k = 0; k < 4; ++k) at[k] = std::lerp(here[k], next[k], share);
      if (share > 0) b.Invert(a.EvalPoint(at), at + 2);
      if (a.EvalPoint(at).DistanceTo(b.EvalPoint(at + 2)) > resolution) return {};
    }
  }
  return corners;
}
