#include "VekLoopsAtSeam.h"

#include <algorithm>
#include <cmath>

#include "VekPCurve.h"
#include "VekSeamLeap.h"
#include "VekSurface.h"
#include "VekTolerance.h"

void VekLoopsAtSeam::Add(const VekPCurve& curve, const VekCrvParam& start, const VekCrvParam& end) {
  surface_ = curve.GetSurface();
  for (const int sense : {-1, 1}) {
    const VekSurParam param = curve.GetSurParam(sense > 0 ? end : start);
    ends_.push_back({param, surface_->EvalPoint(param), sense});
  }
}

// Whether a place lies where the definition of the surface ends.
static bool IsOnBorder(const VekSurface& surface, const VekSurParam& place) {
  constexpr double kBeside = 1e-6;  // of the width
  double low[2], high[2], at[2];
  surface.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  place.GetParams(at[0], at[1]);
  for (int k = 0; k < 2; ++k)
    if (std::min(at[k] - low[k], high[k] - at[k]) <= kBeside * (high[k] - low[k])) return true;
  return false;
}

void VekLoopsAtSeam::Find() {
  if (!surface_) return;
  const bool isClosed[2] = {VekFindPeriod(*surface_, 0) > 0, VekFindPeriod(*surface_, 1) > 0};
  // The borders of others may hardly part.
  if (!isClosed[0] && !isClosed[1])
    std::erase_if(ends_, [this](const End& end) { return !IsOnBorder(*surface_, end.param); });
  const double square = surface_->GetToleranceObject().SquareResolution();
  struct Side {
    int count = 0, sense = 0;     // of the loops that leave it; the sense is that of the last one
    double farthest = -HUGE_VAL;  // where that one leaves it
  };
  Side sides[2];  // those of the greatest u and v
  for (const End& end : ends_) {
    // A curve that goes on from here in the parameter plane, also one along the seam, leaves nothing open.
    bool isOpen = true, leaps[2] = {false, false};
    for (const End& other : ends_) {
      const double apart = &other == &end ? HUGE_VAL : other.place.SquareDistanceTo(end.place);
      if (apart > VekSeamGap * VekSeamGap * square) continue;
      double leap[2];
      const bool isLeap = VekFindSeamLeap(*surface_, end.param, other.param, leap);
      if (!isLeap && apart > square) continue;
      if (!isLeap) isOpen = false;
      for (int k = 0; k < 2; ++k) leaps[k] = leaps[k] || leap[k] < 0;
    }
    const double uv[] = {end.param.GetParamU(), end.param.GetParamV()};
    for (int k = 0; k < 2 && isOpen; ++k) {
      if (!leaps[k]) continue;
      ++sides[k].count;
      if (uv[1 - k] > sides[k].farthest) sides[k].farthest = uv[1 - k], sides[k].sense = end.sense;
    }
    if (isOpen && leaps[0]) leaps_.push_back(uv[1]);
  }
  // Beyond the last of an even number lies the outside, unless the surface is closed there, too. Left of a way towards
  // growing u lie the greater values of v, of one towards growing v the lesser ones of u.
  const auto hasInsideBeyond = [&](int k) { return sides[k].count % 2 != 0 || isClosed[1 - k]; };
  runRound_ = sides[0].count % 2 || sides[1].count % 2;
  isInsideBeyond_ = sides[0].count > 0 ? hasInsideBeyond(0) && sides[0].sense > 0
                                       : sides[1].count > 0 && hasInsideBeyond(1) && sides[1].sense < 0;
}

bool VekLoopsAtSeam::IsInside(double v) const {
  bool isInside = isInsideBeyond_;
  for (const double leap : leaps_)
    if (leap > v) isInside = !isInside;
  return isInside;
}
