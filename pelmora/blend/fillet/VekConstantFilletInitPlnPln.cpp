/*
 * Finds by plain geometry where a ball touches two planes that meet. The constructor computes one
 * centre and stores its contacts as a point and a direction in four parameters, on which Clip,
 * Eval and ComputeInit work with the length t. IsPossible has to hold first, since the formula
 * divides by the squared sine of the angle between the planes.
 */
#include "VekConstantFilletInitPlnPln.h"

#include <algorithm>
#include <cmath>

#include "VekMathSetOfPointsND.h"
#include "VekPlane.h"
#include "VekPlaneSide.h"
#include "VekTolerance.h"

bool VekConstantFilletInitPlnPln::IsPossible(const VekSurface& first, const VekSurface& second) {
  VekMathPlane planes[2];
  const VekSurface* const surfaces[2] = {first.GetBasicSurface(), second.GetBasicSurface()};
  for (int i = 0; i < 2; ++i) {
    if (!surfaces[i] || !surfaces[i]->IsATypeOf(VekPlane::kType)) return false;
    static_cast<const VekPlane*>(surfaces[i])->GetPlane(planes[i]);
  }
  return !planes[0].GetNormal().IsParallel(planes[1].GetNormal());
}

VekConstantFilletInitPlnPln::VekConstantFilletInitPlnPln(const VekBlendSide& first, const VekBlendSide& second,
                                                         double radius1, double radius2)
    : surface_(first.GetSurface()) {
  const VekPlaneSide planes[2] = {VekPlaneSide(first), VekPlaneSide(second)};
  const VekMathVector &n1 = planes[0].normal, &n2 = planes[1].normal;
  line_ = n1 ^ n2;
  // A centre above both planes, from the first one's origin.
  const double square = line_.SquareNorm(), cosine = n1 * n2;
  // The centre has to lie radius1 above one plane and radius2 above the other. With a common
  // origin, a cosine of 0.5 and both radii 3, both factors are (3 - 1.5) / 0.75 = 2, and the
  // height is 2 + 0.5 * 2 = 3.
  const double above = radius2 - (planes[0].origin - planes[1].origin) * n2;
  const VekMathVector centre =
      planes[0].origin + n1 * ((radius1 - cosine * above) / square) + n2 * ((above - cosine * radius1) / square);
  // Made unit after its square has been used, so that t is a length.
  line_.Normalize();
  for (int i = 0; i < 2; ++i) planes[i].Locate(centre, point_ + 2 * i), planes[i].Project(line_, direction_ + 2 * i);
}

void VekConstantFilletInitPlnPln::Eval(double t, double* x) const {
  for (int k = 0; k < 4; ++k) x[k] = point_[k] + t * direction_[k];
}

VekConstantFilletInitPlnPln::Stretch VekConstantFilletInitPlnPln::Clip(int plane, const VekSurLimits& limits) const {
  const double modelSize = surface_->GetToleranceObject().ModelSize(), slack = surface_->GetToleranceObject().Epsg();
  Stretch inside{-HUGE_VAL, HUGE_VAL};
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int k = 0; k < 2; ++k) {
    const double from = point_[2 * plane + k], speed = direction_[2 * plane + k];
    // A contact that moves by no more than the slack over the whole model counts as still: it
    // leaves the stretch as it is or empties it, and the division by its speed is avoided.
    if (std::fabs(speed) * modelSize <= slack) {
      if (from < low[k] - slack || from > high[k] + slack) inside.high = -HUGE_VAL;
      continue;
    }
    // A negative speed swaps the ends: from 1 at speed -0.5, limits of 0 and 4 give a = 2 and b =
    // -6, a stretch of -6 to 2.
    const double a = (low[k] - from) / speed, b = (high[k] - from) / speed;
    inside.low = std::max(inside.low, std::min(a, b)), inside.high = std::min(inside.high, std::max(a, b));
    inside.isBounded = inside.isBounded && low[k] > -modelSize && high[k] < modelSize;
  }
  return inside;
}

bool VekConstantFilletInitPlnPln::ComputeInit(const VekSurLimits* limits, VekMathSetOfPointsND& starts) const {
  const Stretch first = Clip(0, limits[0]), second = Clip(1, limits[1]);
  const double low = std::max(first.low, second.low), high = std::min(first.high, second.high);
  // Stretches of -2 to 6 and 1 to 9 share 1 to 6, which puts the start at t = 3.5; a single shared
  // value is not enough.
  if (!(low < high)) return false;
  double x[4];
  Eval(0.5 * (low + high), x);
  starts.AddPoint(x);
  return true;
}
