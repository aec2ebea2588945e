/*
 * Turns a station t from 0 to 1 into the sine of the angle between two surfaces less a threshold,
 * so that a positive value tells a sharp place and zero marks the change. SetBounds gives the
 * parameters between which t moves on the two curves, and Eval reads them. With a mapping the
 * second place is taken from the first curve, otherwise both places move evenly between their
 * bounds.
 */
#include "pelmora/intersection/VekBiPCrvSmoothSharpFuncX.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "VekMathVector.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSetOfPointsMapX.h"
#include "VekSurface.h"
#include "VekTolerance.h"

VekBiPCrvSmoothSharpFuncX::VekBiPCrvSmoothSharpFuncX(VekSoftwareConfiguration* configuration,
                                                     const VekPCurve* const curves[2], const double bounds[4],
                                                     double threshold, const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance),
      configuration_(configuration),
      curves_{curves[0], curves[1]},
      threshold_(threshold) {
  if (!curves_[0] || !curves_[1]) VekOzmnull();
  SetBounds(bounds);
}

void VekBiPCrvSmoothSharpFuncX::SetBounds(const double bounds[4]) { std::copy_n(bounds, 4, &bounds_[0][0]); }

bool VekBiPCrvSmoothSharpFuncX::IsAKindOf(const char* name) const {
  return std::strcmp(name, "VekBiPCrvSmoothSharpFuncX") == 0 || VekMathBasisFunctionX::IsAKindOf(name);
}

double VekBiPCrvSmoothSharpFuncX::Eval(const double& t) const {
  VekMathVector normals[2], along(0, 0, 0);
  double params[2];
  for (int i = 0; i < 2; ++i) params[i] = std::lerp(bounds_[i][0], bounds_[i][1], t);
  for (int i = 0; i < 2; ++i) {
    if (VekReportIf(!curves_[i] || !curves_[i]->GetSurface())) return 0;
    VekCrvParam at = curves_[i]->CreateParam(params[i]);
    if (i == 1 && mapping_) mapping_->GetEquivalentParam(curves_[0], curves_[0]->CreateParam(params[0]), at, 1);
    const VekSurParam place = curves_[i]->GetSurParam(at);
    curves_[i]->GetSurface()->EvalNormal(place, normals[i]);
    // Each derivative is turned to the sense of rising t, so that curves with opposite bounds add
    // up instead of cancelling.
    along += curves_[i]->EvalFirstDeriv(at) * (bounds_[i][1] > bounds_[i][0] ? 0.5 : -0.5);
  }
  double sine = (normals[0] ^ normals[1]).Norm();
  if (const double length = along.Norm(); !mapping_ && length > 0) {
    along /= length;
    VekMathVector across[2];
    bool isKnown = true;
    for (int i = 0; i < 2; ++i) {
      across[i] = normals[i] - along * (normals[i] * along);
      // A normal that runs almost along the curves leaves nothing but rounding across them; then
      // the plain sine from above stays.
      isKnown &= across[i].Norm() > GetTolerance().RelativeEpsilon();
    }
    if (isKnown) sine = (across[0] ^ across[1]).Norm() / (across[0].Norm() * across[1].Norm());
  }
  return sine - threshold_;
}
