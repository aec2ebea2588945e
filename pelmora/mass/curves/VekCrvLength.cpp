/*
 * Measures the signed length of a curve between two parameters by integrating its speed. The
 * constructors only store their inputs; a run cuts the interval into smooth pieces, integrates
 * them one by one and gives the sum the sign of the direction. Two points on curves can stand for
 * the parameters: the first one supplies the curve, and the second is brought onto it if it lies
 * on another. The create functions return null instead of an operator when the curve or a point is
 * missing.
 */
#include "pelmora/mass/VekCrvLength.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "VekCurve.h"
#include "VekCurveCutting.h"
#include "VekFactoryTools.h"
#include "VekLocked.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekPointOnCurve.h"
#include "VekTrace.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/framework/VekRequireFinite.h"

VekCrvLength::VekCrvLength(VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvParam& start,
                           const VekCrvParam& end, double tolerance)
    : VekGeoOperator(curve ? curve->GetFactory() : nullptr),
      tolerance_(tolerance),
      start_(start),
      end_(end),
      curve_(curve),
      configuration_(configuration) {}

VekCrvLength::VekCrvLength(VekSoftwareConfiguration* configuration, const VekPointOnCurve* first,
                           const VekPointOnCurve* second, double tolerance)
    : VekCrvLength(configuration, first ? first->GetCurve() : nullptr, VekCrvParam(), VekCrvParam(), tolerance) {
  // The delegated constructor may already have taken the curve of the first point. Clearing it
  // makes a later run stop with length 0.
  if (VekReportMissing(first, second)) {
    curve_ = nullptr;
    return;
  }
  first->GetParam(start_);
  second->GetParam(end_);
  if (second->GetCurve() == curve_) return;
  static VekTrace trace("VekCrvLength", "Lengths of curves\n", 0, "STDERR", 0);
  trace.Write("Error: not same PCurve\n");
  // Only the number of the second parameter is kept and placed on the first curve, so that both
  // ends belong to `curve_`.
  end_ = curve_->CreateParam(end_.GetParam());
}

int VekCrvLength::RunOperator() {
  // Reset first, so that the early returns below leave 0 and not the length of an earlier run.
  length_ = 0;
  if (VekReportMissing(curve_)) return 0;
  VekRequireFinite(*this, "VekCrvParam", start_, end_, tolerance_);
  if (IsEqualForCrvParam(start_, end_, curve_, nullptr, configuration_.Get())) return 1;
  // Held until the run returns, because both the cutting and the integration work on the curve.
  const VekLocked<const VekCurve> lock(curve_);
  const std::unique_ptr<VekMathFunctionX> speed(VekCreateNormDerivFunction(configuration_.Get(), curve_));
  // Piece by piece: the speed may jump where two arcs meet, or two patches of the surface below.
  const auto [low, high] = std::minmax({start_.GetParam(), end_.GetParam()});
  VekCurveCutting cutting;
  cutting.Set(curve_, low, high);
  std::vector<double>& cuts = cutting.params;
  // Without cuts the interval is one piece; an empty list would also make `size() - 1` wrap
  // around.
  if (cuts.empty()) cuts = {low, high};
  // The pieces share the tolerance, so that their errors add up to no more than it: 0.03 over
  // three pieces leaves 0.01 for each.
  const double tolerance = tolerance_ / static_cast<double>(cuts.size() - 1);
  double length = 0;
  for (size_t i = 1; i < cuts.size(); ++i) length += speed->Integrate(VekMathInterval(cuts[i - 1], cuts[i]), tolerance);
  // The pieces run from low to high whatever the input order, so the direction returns here: from
  // 5 to 2 gives minus the length between 2 and 5.
  length_ = start_ < end_ ? length : -length;
  return 0;
}

VekCrvLength* VekCreateCrvLength(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                 const VekCrvParam& start, const VekCrvParam& end, double tolerance) {
  return VekReportMissing(curve) ? nullptr : new VekCrvLength(configuration, curve, start, end, tolerance);
}

VekCrvLength* VekCreateCrvLength(VekSoftwareConfiguration* configuration, const VekPointOnCurve* first,
                                 const VekPointOnCurve* second, double tolerance) {
  return VekReportMissing(first, second) ? nullptr : new VekCrvLength(configuration, first, second, tolerance);
}
