#include "VekLoopsAtSeam.h"

#include <cmath>

#include "VekPCurve.h"
#include "VekSeamLeap.h"
#include "VekSurface.h"
#include "VekTolerance.h"

void VekLoopsAtSeam::Add(const VekPCurve& curve, const VekCrvParam& start, const VekCrvParam& end) {
  surface_ = curve.GetSurface();
  for (const int sense : {-1, 1}) {
    VekSurParam param;
    curve.GetSurParam(sense > 0 ? end : start, param);
    ends_.push_back({param, surface_->EvalPoint(param), sense});
  }
}

void VekLoopsAtSeam::Find() {
  if (!surface_ || (VekFindPeriod(*surface_, 0) == 0 && VekFindPeriod(*surface_, 1) == 0)) return;
  const double square = surface_->GetToleranceObject().SquareResolution();
  int counts[2] = {0, 0}, senses[2] = {0, 0};
  for (const End& end : ends_) {
    // A curve that goes on from here in the parameter plane, also one along the seam, leaves nothing open.
    bool isOpen = true, leaps[2] = {false, false};
    for (const End& other : ends_) {
      if (&other == &end || other.place.SquareDistanceTo(end.place) > square) continue;
      double leap[2];
      if (!VekFindSeamLeap(*surface_, end.param, other.param, leap)) isOpen = false;
      for (int k = 0; k < 2; ++k) leaps[k] = leaps[k] || leap[k] < 0;
    }
    for (int k = 0; k < 2 && isOpen; ++k)
      if (leaps[k]) ++counts[k], senses[k] += end.sense;
    if (isOpen && leaps[0]) leaps_.push_back(end.param.GetParamV());
  }
  // Left of a way towards growing u lie the greater values of v, of one towards growing v the lesser ones of u.
  isInsideAbove_ = counts[0] % 2 && senses[0] > 0;
  isInsideRight_ = counts[1] % 2 && senses[1] < 0;
  isRound_ = counts[0] % 2 || counts[1] % 2;
}

bool VekLoopsAtSeam::IsInside(double v) const {
  bool isInside = isInsideAbove_ != isInsideRight_;
  for (const double leap : leaps_)
    if (leap > v) isInside = !isInside;
  return isInside;
}
