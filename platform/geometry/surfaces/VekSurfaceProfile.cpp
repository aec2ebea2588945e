#include "VekSurfaceProfile.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekTolerance.h"

VekSurfaceProfile::VekSurfaceProfile(VekCurve* curve) : curve_(curve) {
  if (!curve) VekGeometricObjectsInputError::Raise("A surface is given no curve to be swept from");
  arcs_ = ReadArcs(curve);
}

std::shared_ptr<const VekSurfaceProfile::Arcs> VekSurfaceProfile::ReadArcs(const VekCurve* curve) {
  auto arcs = std::make_shared<Arcs>();
  const VekCrvLimits all = curve->GetMaxLimits();
  double localLow, localHigh;
  int first, last;
  all.GetLocalExtremities(localLow, localHigh, first, last);
  all.GetExtremities(arcs->low, arcs->high);
  std::vector<double> ends;
  for (int arc = first; arc <= last; ++arc) {
    arcs->starts.push_back(curve->CreateParam(0.0, arc).GetParam());
    ends.push_back(arc == first ? arcs->low : arcs->starts.back());
  }
  ends.push_back(arcs->high);
  arcs->axis = std::make_unique<const VekSurPatchAxis>(std::move(ends), first);
  return arcs;
}

std::shared_ptr<const void> VekSurfaceProfile::Refresh() {
  std::shared_ptr<const Arcs> fresh = ReadArcs(curve_);
  arcs_.swap(fresh);
  return fresh;
}

double VekSurfaceProfile::GetPeriod() const {
  const VekCrvLimits all = curve_->GetMaxLimits();
  const VekMathPoint start = curve_->EvalPoint(all.GetLow());
  VekCrvParam middle;
  middle.SetParam(0.5, all);
  const double square = curve_->GetToleranceObject().SquareResolution();
  const bool isClosed = start.SquareDistanceTo(curve_->EvalPoint(all.GetHigh())) <= square &&
                        start.SquareDistanceTo(curve_->EvalPoint(middle)) > square;
  return isClosed ? arcs_->high - arcs_->low : 0;
}

void VekSurfaceProfile::Expand(int arc, double t, int order, double (*out)[3]) const {
  const size_t rank = size_t(arcs_->axis->Clamp(arc) - arcs_->axis->first);
  const double span = arcs_->axis->ends[rank + 1] - arcs_->axis->ends[rank];
  curve_->Expand(arc, t - arcs_->starts[rank], span, order, out);
}

void VekSurfaceProfile::Expand(int arc, const VekMathInterval& t, int order, VekMathInterval (*out)[3]) const {
  const VekMathFunctionX* xyz[3];
  curve_->GetArcEquation(arc, xyz[0], xyz[1], xyz[2]);
  const VekMathInterval local = t - StartOf(arc);
  for (int c = 0; c < 3; ++c) {
    VekMathInterval images[3];
    const int options = order == 0 ? 16 : order == 1 ? 48 : 112;
    xyz[c]->Eval(local, options, images, images + 1, images + 2);
    for (int k = 0; k <= std::min(order, 2); ++k) out[k][c] = (k == 2 ? 0.5 : 1.0) * images[k];
    if (order > 2) out[3][c] = (1.0 / 6) * xyz[c]->EvalThirdDeriv(local);
    for (int k = 4; k <= order; ++k) out[k][c] = VekMathInterval(-VekMathInfinite, VekMathInfinite);
  }
}
