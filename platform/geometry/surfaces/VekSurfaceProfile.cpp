/*
 * Reads a curve into one table of arc ends, starts and kinks, and expands the curve in Taylor
 * coefficients arc by arc. Construction, refreshing and extending the range each build a complete
 * new table and then replace the shared pointer; a table in use is not changed. Continuity and
 * expansion look up their arc in the current table, while points and derivatives come from the
 * curve at each call.
 */
#include "VekSurfaceProfile.h"

#include <algorithm>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekTolerance.h"

VekSurfaceProfile::VekSurfaceProfile(VekCurve* curve) : curve_(curve) {
  if (!curve) VekGeometricObjectsInputError::Raise("A surface is given no curve to be swept from");
  arcs_ = ReadArcs(curve, curve->GetMaxLimits());
}

std::shared_ptr<const VekSurfaceProfile::Arcs> VekSurfaceProfile::ReadArcs(const VekCurve* curve, VekCrvLimits all) {
  auto arcs = std::make_shared<Arcs>();
  double localLow, localHigh;
  int first, last;
  all.GetLocalExtremities(localLow, localHigh, first, last);
  all.GetExtremities(arcs->low, arcs->high);
  std::vector<double> ends;
  for (int arc = first; arc <= last; ++arc) {
    arcs->starts.push_back(curve->CreateParam(0.0, arc).GetParam());
    // The first end is the low limit rather than local 0, which may lie before it: starts 0, 1, 2
    // over 0.25 to 3 give ends 0.25, 1, 2, 3.
    ends.push_back(arc == first ? arcs->low : arcs->starts.back());
  }
  ends.push_back(arcs->high);
  for (int arc = first; arc <= last; ++arc) {
    const size_t rank = static_cast<size_t>(arc - first);
    const double start = arcs->starts[rank];
    for (int order = 1; order <= 3; ++order) {
      std::vector<double> kinks;
      // The curve takes and returns values local to the arc, hence the shift by its start both
      // ways.
      curve->FindKinks(arc, order, ends[rank] - start, ends[rank + 1] - start, kinks);
      for (const double kink : kinks) arcs->kinks[order - 1].push_back(start + kink);
    }
  }
  arcs->axis = std::make_unique<const VekSurPatchAxis>(std::move(ends), first);
  return arcs;
}

std::shared_ptr<const void> VekSurfaceProfile::Refresh() {
  std::shared_ptr<const Arcs> fresh = ReadArcs(curve_, curve_->GetMaxLimits());
  arcs_.swap(fresh);
  // After the swap this is the former table.
  return fresh;
}

void VekSurfaceProfile::Cover(double low, double high) {
  if (low >= arcs_->low && high <= arcs_->high) return;
  arcs_ = ReadArcs(curve_,
                   VekCrvLimits(std::min(low, arcs_->low), std::max(high, arcs_->high), curve_->GetParamReference()));
}

double VekSurfaceProfile::GetPeriod() const {
  const VekCrvLimits all = curve_->GetMaxLimits();
  const VekMathPoint start = curve_->EvalPoint(all.GetLow());
  VekCrvParam middle;
  middle.SetParam(0.5, all);
  const double square = curve_->GetToleranceObject().SquareResolution();
  // The middle must lie away from the start, or a curve shrunk to a point would count as closed.
  const bool isClosed = start.SquareDistanceTo(curve_->EvalPoint(all.GetHigh())) <= square &&
                        start.SquareDistanceTo(curve_->EvalPoint(middle)) > square;
  return isClosed ? arcs_->high - arcs_->low : 0;
}

int VekSurfaceProfile::GetContinuity(int arc) const {
  const size_t rank = static_cast<size_t>(arcs_->axis->Clamp(arc) - arcs_->axis->first);
  const double low = arcs_->axis->ends[rank], high = arcs_->axis->ends[rank + 1];
  for (int order = 1; order <= 3; ++order) {
    const std::vector<double>& kinks = GetKinks(order);
    // Kinks at the ends of the arc do not count; one inside that first shows up at order 2 gives
    // 1.
    const auto next = std::upper_bound(kinks.begin(), kinks.end(), low);
    if (next != kinks.end() && *next < high) return order - 1;
  }
  return 3;
}

void VekSurfaceProfile::Expand(int arc, double t, int order, double (*out)[3]) const {
  // One bit for each derivative wanted: order 2 gives 7, the point and two derivatives.
  curve_->EvalLocal(arc, t - StartOf(arc), (2 << order) - 1, *out);
  double factor = 1;
  for (int k = 2; k <= order; ++k) {
    factor /= k;
    for (int c = 0; c < 3; ++c) out[k][c] *= factor;
  }
}

void VekSurfaceProfile::Expand(int arc, const VekMathInterval& t, int order, VekMathInterval (*out)[3]) const {
  const double start = StartOf(arc);
  curve_->EvalInterval(arc, t.GetMin() - start, t.GetMax() - start, (2 << order) - 1, *out);
  double factor = 1;
  for (int k = 2; k <= order; ++k) {
    factor /= k;
    for (int c = 0; c < 3; ++c) out[k][c] = factor * out[k][c];
  }
}
