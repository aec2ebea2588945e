// Where a projection leaves its surface.

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekMathConstants.h"
#include "VekMathIntervalND.h"
#include "VekOzmnull.h"
#include "VekProjectionCrvSurResultCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/projection/VekProjectionCrvSurCx2.h"

// Besides storing sameWithin_, this switches on searchesRest_, and only with that flag set does
// GetTolerance return the value given here instead of the model resolution. A caller that wants
// another canonical mode than 0 has to set it afterwards.
void VekProjectionCrvSurCx2::SetTolerance(double tolerance) {
  sameWithin_ = tolerance, searchesRest_ = true;
  SetCanonicalMode(0);
}

// Tells on which border of the domain the point (u, v, w) lies. A side is 0 for none, 1 for the
// low and 2 for the high bound; isoKind 1 means a border of constant u, 2 one of constant v.
void VekProjectionCrvSurCx2::FindIsoParameter(const double point[3], VekCurve* curve, VekSurface* surface,
                                              const VekMathIntervalND& domain, int& isoKind, int& sideU,
                                              int& sideV) const {
  if (!point || !curve || !surface)
    VekRaiseInput(VekGeoOpeInputError::NULLPointer, "ProjectionCrvSur", "FindIsoParameter");
  const double resolution = GetModelTolerance().Resolution();
  const VekMathPoint here = surface->EvalPoint(surface->CreateParam(point[0], point[1]));
  int sides[2] = {0, 0};
  isoKind = 0;
  for (const int k : {0, 1}) {
    for (const int side : {1, 2}) {
      double uv[2] = {point[0], point[1]};
      uv[k] = side == 1 ? domain.GetMin(k) : domain.GetMax(k);
      if (std::fabs(uv[k] - point[k]) >= resolution ||
          surface->EvalPoint(surface->CreateParam(uv[0], uv[1])).DistanceTo(here) >= resolution)
        continue;
      // Near both bounds the sum is 1 + 2 = 3, which the test after the loop turns back into no
      // side.
      sides[k] += side;
      isoKind = k + 1;
    }
    if (sides[k] == 3) sides[k] = 0;  // too narrow to decide
  }
  // At a corner both directions have a side, and the tangent of the curve at w decides which
  // border is kept.
  if (sides[0] && sides[1]) {
    constexpr double kAlong = 1e-5;
    VekMathVector along[2];
    surface->EvalFirstDeriv(surface->CreateParam(sides[0] == 1 ? domain.GetMin(0) : domain.GetMax(0),
                                                 sides[1] == 1 ? domain.GetMin(1) : domain.GetMax(1)),
                            along[0], along[1]);
    const VekMathVector tangent = curve->EvalFirstDeriv(curve->CreateParam(point[2]));
    const double angles[2] = {tangent.GetAngleTo(along[0]), tangent.GetAngleTo(along[1])};
    // The sense in which the curve runs does not matter: an angle of 3.1 counts as about 0.04.
    const double acute[2] = {std::min(angles[0], VekPI - angles[0]), std::min(angles[1], VekPI - angles[1])};
    // Along u runs a border of constant v.
    const bool isAlongU = acute[0] < kAlong      ? true
                          : acute[1] < kAlong    ? false
                          : acute[0] != acute[1] ? acute[0] < acute[1]
                                                 : !(angles[0] <= VekPIBY2 && VekPIBY2 < angles[1]);
    sides[isAlongU ? 0 : 1] = 0;
    isoKind = isAlongU ? 2 : 1;
  }
  sideU = sides[0], sideV = sides[1];
}

void VekProjectionCrvSurCx2::GetExitBorder(VekSurParam& start, VekSurParam& end, int& sideU, int& sideV) {
  sideU = sideV = 0;
  if (!surface_) return VekOzmnull();
  double ends[2][3], last[3] = {0, 0, -HUGE_VAL}, low[2], high[2];
  for (const Curve& curve : curves_) {
    curve->GetUVWExtremities(ends[0], ends[1]);
    if (ends[1][2] > last[2]) std::copy_n(ends[1], 3, last);
  }
  onSurface_.GetExtremities(low[0], low[1], high[0], high[1]);
  // Where the image that reaches furthest along the curve ends with the curve itself, no border is
  // left and both sides stay 0.
  if (!curves_.empty() && !IsEnd(last[2], onCurve_.GetHighParam())) {
    VekMathIntervalND domain(2);
    for (const int k : {0, 1}) domain.SetMin(k, low[k]), domain.SetMax(k, high[k]);
    int kind;
    FindIsoParameter(last, curve_, surface_, domain, kind, sideU, sideV);
  }
  // The limits shrink to the border. For [0, 10] x [0, 5] and sideU 2, low u becomes 10, so the
  // result runs from (10, 0) to (10, 5).
  if (sideU) (sideU == 1 ? high : low)[0] = (sideU == 1 ? low : high)[0];
  if (sideV) (sideV == 1 ? high : low)[1] = (sideV == 1 ? low : high)[1];
  start = surface_->CreateParam(low[0], low[1]), end = surface_->CreateParam(high[0], high[1]);
}
