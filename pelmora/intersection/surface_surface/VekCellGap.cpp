#include "VekCellGap.h"

#include <algorithm>
#include <cmath>

namespace {

// A part's place in the plane is not quite a parallelogram: a way between two of its places may leave it a little.
constexpr double kSlack = 1.25;
constexpr double kRounding = 1e-12;  // of slopes

double Dot(const double* a, const double* b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
VekRange Dot(const double* a, const VekRange3& b) { return a[0] * b.c[0] + a[1] * b.c[1] + a[2] * b.c[2]; }

// The unit normal at the centre, or false.
bool GetNormal(const VekSurfaceCell& cell, double* n) {
  const VekRange *u = cell.first[0].c, *v = cell.first[1].c;
  n[0] = u[1].m * v[2].m - u[2].m * v[1].m, n[1] = u[2].m * v[0].m - u[0].m * v[2].m;
  n[2] = u[0].m * v[1].m - u[1].m * v[0].m;
  const double length = std::sqrt(Dot(n, n));
  if (!(length > 0)) return false;
  for (int k = 0; k < 3; ++k) n[k] /= length;
  return true;
}

bool Invert(const VekRange& a, VekRange& inverse) {
  constexpr double kWidest = 0.5;
  if (!(a.r < kWidest * std::fabs(a.m))) return false;
  inverse = {1 / a.m, a.r / (std::fabs(a.m) * (std::fabs(a.m) - a.r))};
  return true;
}

}  // namespace

bool VekCellGap::Set(const VekSurfaceCell& a, const VekSurfaceCell& b) {
  double normals[2][3];
  if (!a.isSmooth || !b.isSmooth || !GetNormal(a, normals[0]) || !GetNormal(b, normals[1])) return false;
  constexpr double kLeastCosine = 0.9;
  const double cosine = Dot(normals[0], normals[1]);
  if (std::fabs(cosine) < kLeastCosine) return false;
  double* const n = frame_[2];
  double length = 0;
  for (int k = 0; k < 3; ++k) n[k] = normals[0][k] + (cosine < 0 ? -1 : 1) * normals[1][k], length += n[k] * n[k];
  for (int k = 0; k < 3; ++k) n[k] /= std::sqrt(length);
  double along[3], rise = 0, square = 0;
  for (int k = 0; k < 3; ++k) along[k] = a.first[0].c[k].m, rise += along[k] * n[k];
  for (int k = 0; k < 3; ++k) along[k] -= rise * n[k], square += along[k] * along[k];
  for (int k = 0; k < 3; ++k) frame_[0][k] = along[k] / std::sqrt(square);
  for (int k = 0; k < 3; ++k)
    frame_[1][k] = n[(k + 1) % 3] * frame_[0][(k + 2) % 3] - n[(k + 2) % 3] * frame_[0][(k + 1) % 3];

  sides_[0].cell = &a, sides_[1].cell = &b;
  const double away[3] = {b.P[0] - a.P[0], b.P[1] - a.P[1], b.P[2] - a.P[2]};
  double low[2] = {-1e300, -1e300}, high[2] = {1e300, 1e300};
  for (Side& side : sides_) {
    const VekSurfaceCell& cell = *side.cell;
    for (int p = 0; p < 2; ++p) {
      side.foot[p] = &side == sides_ ? 0 : Dot(frame_[p], away);
      double reach = 0;
      for (int k = 0; k < 3; ++k) reach += std::fabs(frame_[p][k]) * cell.bend[k];
      for (int i = 0; i < 2; ++i) {
        side.along[p][i] = Dot(frame_[p], cell.first[i]);
        reach += std::fabs(side.along[p][i].m) * cell.h[i];
      }
      low[p] = std::max(low[p], side.foot[p] - reach), high[p] = std::min(high[p], side.foot[p] + reach);
    }
  }
  for (int p = 0; p < 2; ++p) centre_[p] = 0.5 * (low[p] + high[p]), half_[p] = 0.5 * (high[p] - low[p]);
  gap_ = Dot(n, away), gapError_ = 0;
  for (int p = 0; p < 2; ++p) {
    slope_[p] = slopeError_[p] = 0;
    for (int q = 0; q < 2; ++q) bend_[p][q] = {};
  }
  if (half_[0] < 0 || half_[1] < 0) return true;
  if (!Fill(sides_[0], -1) || !Fill(sides_[1], 1)) return false;
  for (int p = 0; p < 2; ++p) {
    slopeRadius_[p] = slopeError_[p];
    for (int q = 0; q < 2; ++q) slopeRadius_[p] += std::fabs(bend_[p][q].m) * half_[q];
  }
  return true;
}

// Adds the height of one part, or takes it away.
bool VekCellGap::Fill(Side& side, double sign) {
  const VekSurfaceCell& cell = *side.cell;
  const VekRange(&T)[2][2] = side.along;
  VekRange inverse;
  if (!Invert(T[0][0] * T[1][1] - T[0][1] * T[1][0], inverse)) return false;
  side.inverse[0][0] = inverse * T[1][1], side.inverse[1][1] = inverse * T[0][0];
  side.inverse[0][1] = -1. * (inverse * T[0][1]), side.inverse[1][0] = -1. * (inverse * T[1][0]);
  const double determinant = T[0][0].m * T[1][1].m - T[0][1].m * T[1][0].m;
  side.linear[0][0] = T[1][1].m / determinant, side.linear[1][1] = T[0][0].m / determinant;
  side.linear[0][1] = -T[0][1].m / determinant, side.linear[1][0] = -T[1][0].m / determinant;
  VekRange rises[2], slopes[2], seconds[3];
  double slope[2];
  for (int i = 0; i < 2; ++i) rises[i] = Dot(frame_[2], cell.first[i]);
  for (int p = 0; p < 2; ++p) {
    slopes[p] = rises[0] * side.inverse[0][p] + rises[1] * side.inverse[1][p];
    slope[p] = rises[0].m * side.linear[0][p] + rises[1].m * side.linear[1][p];
  }
  for (int n = 0; n < 3; ++n)
    seconds[n] = Dot(frame_[2], cell.second[n]) -
                 (slopes[0] * Dot(frame_[0], cell.second[n]) + slopes[1] * Dot(frame_[1], cell.second[n]));
  for (int p = 0; p < 2; ++p)
    for (int q = 0; q < 2; ++q) {
      const VekRange(&V)[2][2] = side.inverse;
      side.bend[p][q] = V[0][p] * (seconds[0] * V[0][q] + seconds[1] * V[1][q]) +
                        V[1][p] * (seconds[1] * V[0][q] + seconds[2] * V[1][q]);
    }
  double way[2], reach[2];
  for (int p = 0; p < 2; ++p) way[p] = centre_[p] - side.foot[p], reach[p] = kSlack * (std::fabs(way[p]) + half_[p]);
  for (int p = 0; p < 2; ++p) {
    double atCentre = slope[p], error = 0;
    for (int q = 0; q < 2; ++q) {
      atCentre += side.bend[p][q].m * way[q], error += side.bend[p][q].r * reach[q];
      bend_[p][q] = bend_[p][q] + sign * side.bend[p][q];
    }
    gap_ += sign * 0.5 * (slope[p] + atCentre) * way[p], gapError_ += 0.5 * error * reach[p];
    slope_[p] += sign * atCentre, slopeError_[p] += error;
  }
  return true;
}

bool VekCellGap::IsApart(double margin) const {
  if (half_[0] < -margin || half_[1] < -margin) return true;
  double radius = gapError_ + margin;
  for (int p = 0; p < 2; ++p) {
    const double half = std::max(half_[p], 0.) + margin;
    radius += std::fabs(slope_[p]) * half;
    for (int q = 0; q < 2; ++q) radius += 0.5 * half * std::fabs(bend_[p][q].m) * (std::max(half_[q], 0.) + margin);
  }
  return std::fabs(gap_) > radius;
}

VekCellGap::Slope VekCellGap::GetSlopeAlong(int number, const double weights[2]) const {
  const Side& side = sides_[number];
  const VekRange3 turns[2] = {Mix(weights[0], side.cell->second[0], weights[1], side.cell->second[1]),
                              Mix(weights[0], side.cell->second[1], weights[1], side.cell->second[2])};
  Slope slope{};
  for (int p = 0; p < 2; ++p) {
    // The tangent in the plane, at the centre up to how it turns on the way there.
    const VekRange along = weights[0] * side.along[p][0] + weights[1] * side.along[p][1];
    const VekRange turn[2] = {Dot(frame_[p], turns[0]), Dot(frame_[p], turns[1])};
    double atCentre = along.m, error = 0;
    VekRange change[2];
    for (int q = 0; q < 2; ++q) {
      change[q] = turn[0] * side.inverse[0][q] + turn[1] * side.inverse[1][q];
      const double way = centre_[q] - side.foot[q];
      atCentre += change[q].m * way, error += change[q].r * kSlack * (std::fabs(way) + half_[q]);
    }
    const VekRange here = GetSlope(p);
    slope.value = slope.value + here * along;
    slope.value.r += kRounding * std::fabs(along.m);
    slope.atCentre += slope_[p] * atCentre;
    slope.centreError += slopeError_[p] * (std::fabs(atCentre) + error) + std::fabs(slope_[p]) * error;
    for (int q = 0; q < 2; ++q) slope.change[q] = slope.change[q] + bend_[p][q] * along + here * change[q];
  }
  return slope;
}

void VekCellGap::Locate(int number, const double* t, double* uv) const {
  const Side& side = sides_[number];
  for (int i = 0; i < 2; ++i) {
    uv[i] = side.cell->c[i];
    for (int p = 0; p < 2; ++p) uv[i] += side.linear[i][p] * (centre_[p] + t[p] - side.foot[p]);
    uv[i] = std::clamp(uv[i], side.cell->c[i] - side.cell->h[i], side.cell->c[i] + side.cell->h[i]);
  }
}
