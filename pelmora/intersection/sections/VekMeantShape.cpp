#include "pelmora/intersection/VekMeantShape.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekAlignedShapes.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"

namespace {

constexpr int kOrder = 3;

struct Series {  // coefficients of the powers of a step
  double c[kOrder + 1] = {};
};

Series Multiply(const Series& a, const Series& b) {
  Series product;
  for (int i = 0; i <= kOrder; ++i)
    for (int k = 0; k <= i; ++k) product.c[i] += a.c[k] * b.c[i - k];
  return product;
}

// Makes both coordinates those of a unit vector.
void Normalise(Series& x, Series& y) {
  const Series xx = Multiply(x, x), yy = Multiply(y, y);
  Series square, factor;
  for (int i = 0; i <= kOrder; ++i) square.c[i] = xx.c[i] + yy.c[i];
  factor.c[0] = 1 / std::sqrt(square.c[0]);
  for (int n = 1; n <= kOrder; ++n) {
    for (int k = 1; k <= n; ++k) factor.c[n] += (-0.5 * k - (n - k)) * square.c[k] * factor.c[n - k];
    factor.c[n] /= n * square.c[0];
  }
  x = Multiply(x, factor), y = Multiply(y, factor);
}

}  // namespace

std::array<std::shared_ptr<const VekMeantShape>, 2> VekMeantShape::FindPair(const VekSurface* const* surfaces,
                                                                            const VekSurLimits* limits,
                                                                            double resolution) {
  const auto shapes = VekAlignedShape::FindPair(surfaces, limits, resolution);
  std::array<std::shared_ptr<const VekMeantShape>, 2> found;
  for (const size_t s : {0, 1}) {
    if (!shapes[s]) continue;
    const VekSimpleShape& shape = shapes[s]->meant;
    auto meant = std::make_shared<VekMeantShape>();
    double low[2], high[2];
    limits[s].GetExtremities(low[0], low[1], high[0], high[1]);
    for (const int k : {0, 1}) meant->middle_[k] = std::midpoint(low[k], high[k]);
    surfaces[s]->GetParamReference()->Locate(meant->middle_[0], meant->middle_[1], meant->patch_[0], meant->patch_[1]);
    meant->surface_ = surfaces[s], meant->around_ = shape.around, meant->origin_ = shape.origin;
    meant->z_ = shape.directions[2];
    const VekMathVector way =
        surfaces[s]->EvalPoint(surfaces[s]->CreateParam(meant->middle_[0], meant->middle_[1])) - shape.origin;
    const VekMathVector away = way - meant->z_ * (way * meant->z_);
    if (!(away.Norm() > resolution)) continue;
    meant->x_ = away * (1 / away.Norm()), meant->y_ = meant->z_ ^ meant->x_;
    meant->isRound_ = shape.kind == VekSimpleShape::Ball || shape.kind == VekSimpleShape::Ring;
    meant->radius_ = shape.radius, meant->majorRadius_ = shape.majorRadius;
    if (shape.kind == VekSimpleShape::Cone) meant->sine_ = shape.sine, meant->cosine_ = shape.cosine;
    if (meant->KeepsTo(limits[s], resolution)) found[s] = std::move(meant);
  }
  return found;
}

// Whether each place lies within the resolution of that on the surface, which may have been moved there by more.
bool VekMeantShape::KeepsTo(const VekSurLimits& limits, double resolution) const {
  constexpr double kSure = 0.9;  // of that: between these places it hardly gets farther away
  for (const VekSmoothCell& cell : VekFindSmoothCells(*surface_, limits))
    for (const double s : {0., 0.25, 0.5, 0.75, 1.})
      for (const double t : {0., 0.25, 0.5, 0.75, 1.}) {
        const double u = std::lerp(cell.low[0], cell.high[0], s), v = std::lerp(cell.low[1], cell.high[1], t);
        double own[3], meant[3];
        surface_->EvalJet(cell.i, cell.j, u, v, 0, own), EvalJet(cell.i, cell.j, u, v, 0, meant);
        if (!(VekMathPoint(own).DistanceTo(VekMathPoint(meant)) <= kSure * resolution)) return false;
      }
  return true;
}

void VekMeantShape::EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const {
  const int patches[2] = {patchU, patchV};
  const double at[2] = {u, v};
  Series cosine, sine, away, height;
  // The lines through the middle tell the angle, and the place on the profile.
  for (const int k : {0, 1}) {
    double line[3 * (kOrder + 1) * (kOrder + 2) / 2], place[2] = {middle_[0], middle_[1]};
    int patch[2] = {patch_[0], patch_[1]};
    place[k] = at[k], patch[k] = patches[k];
    surface_->EvalJet(patch[0], patch[1], place[0], place[1], order, line);
    for (int n = 0; n <= order; ++n) {
      const int row = n * (n + 1) / 2 + (k == 0 ? 0 : n);
      const VekMathVector way = VekMathVector(line + 3 * row) - (n == 0 ? origin_ - VekMathPoint() : VekMathVector());
      if (k == around_)
        cosine.c[n] = way * x_, sine.c[n] = way * y_;
      else
        away.c[n] = way * x_, height.c[n] = way * z_;
    }
  }
  Normalise(cosine, sine);
  if (isRound_) {
    away.c[0] -= majorRadius_;
    Normalise(away, height);
    for (int n = 0; n <= order; ++n) away.c[n] *= radius_, height.c[n] *= radius_;
    away.c[0] += majorRadius_;
  } else {
    for (int n = 0; n <= order; ++n) {
      const double along = away.c[n] * sine_ + height.c[n] * cosine_;
      away.c[n] = along * sine_, height.c[n] = along * cosine_;
    }
    if (sine_ == 0) away.c[0] = radius_;
  }
  for (int sum = 0; sum <= order; ++sum)
    for (int j = 0; j <= sum; ++j) {
      const int turn = around_ == 0 ? sum - j : j, profile = sum - turn;
      VekMathVector row = (x_ * cosine.c[turn] + y_ * sine.c[turn]) * away.c[profile];
      if (turn == 0) row += z_ * height.c[profile];
      if (sum == 0) row += origin_ - VekMathPoint();
      row.GetCoord(jet + 3 * (sum * (sum + 1) / 2 + j));
    }
}
