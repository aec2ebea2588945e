#pragma once

#include <cmath>
#include <cstddef>

// The circle of least squares through points of a plane. `getPoint(i, uv)` gives them. False when they are on one line.
template <class GetPoint>
bool VekFitCircle(size_t count, const GetPoint& getPoint, double centre[2], double& radius) {
  const double n = static_cast<double>(count);
  double mean[2] = {0, 0}, uu = 0, uv = 0, vv = 0, ur = 0, vr = 0, at[2];
  for (size_t i = 0; i < count; ++i) getPoint(i, at), mean[0] += at[0] / n, mean[1] += at[1] / n;
  for (size_t i = 0; i < count; ++i) {
    getPoint(i, at);
    const double u = at[0] - mean[0], v = at[1] - mean[1], r = 0.5 * (u * u + v * v);
    uu += u * u, uv += u * v, vv += v * v, ur += u * r, vr += v * r;
  }
  const double determinant = uu * vv - uv * uv;
  constexpr double kOneLine = 1e-20;  // of the squares
  if (!(determinant > kOneLine * (uu + vv) * (uu + vv))) return false;
  const double a = (ur * vv - vr * uv) / determinant, b = (vr * uu - ur * uv) / determinant;
  centre[0] = mean[0] + a, centre[1] = mean[1] + b;
  radius = std::sqrt(a * a + b * b + (uu + vv) / n);
  return true;
}
