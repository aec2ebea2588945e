/*
 * Finds where a curve in the parameter plane of a surface meets a line of constant u or v.
 * CrossingFinder walks the arcs of the curve and gathers candidates from arc ends, roots and
 * extremes, and each has to pass the same distance test. IntersectIsoCurveWithPCurve then drops
 * those outside the caller's limits and returns sorted, distinct values. Places on the line and
 * parameters on the curve are thinned out separately, so entries with the same index need not
 * belong together.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathCombinationX.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSurLimits.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoUtility.h"

namespace {

// curveParam is the global parameter on the curve, and onLine is the coordinate that varies along
// the line.
struct Crossing {
  double curveParam, onLine;
};

// Sorts and keeps the first of any values closer than the tolerance: an end that two arcs share is met twice.
void KeepDistinct(std::vector<double>& values, double tolerance) {
  std::sort(values.begin(), values.end());
  // Each value is compared with the last one kept, not with its neighbour. With a tolerance of
  // 0.01, the values 1, 1.006 and 1.012 leave 1 and 1.012. Writing in place works because kept
  // never overtakes the reading position.
  size_t kept = 0;
  for (const double value : values)
    if (kept == 0 || value - values[kept - 1] >= tolerance) values[kept++] = value;
  values.resize(kept);
}

// Collects crossings in the order they are found, with duplicates. The curve is held by reference
// and has to outlive the finder.
class CrossingFinder {
 public:
  // `across` is the index of the coordinate that is constant on the line.
  CrossingFinder(const VekPCurve& pcurve, VekSoftwareConfiguration* configuration, double value, int across,
                 double tolerance)
      : pcurve_(pcurve), configuration_(configuration), value_(value), across_(across), tolerance_(tolerance) {}

  void Search() {
    // The search covers the largest limits of the curve; the caller's limits are applied to the
    // results afterwards. Only the arc numbers are needed from the extremities.
    const VekCrvLimits limits = pcurve_.GetMaxLimits();
    if (limits.IsEmpty()) return;
    int first, last;
    double low, high;
    limits.GetLocalExtremities(low, high, first, last);
    for (int arc = first; arc <= last; ++arc) SearchArc(arc);
  }

  const std::vector<Crossing>& GetCrossings() const { return crossings_; }

 private:
  void SearchArc(int arc) {
    const VekCrvLimits limits = pcurve_.GetArcLimits(arc);
    if (limits.IsEmpty()) return;
    VekSurLimits box;
    pcurve_.GetArcBoxUV(arc, box);
    double range[4];
    box.GetExtremities(range[0], range[1], range[2], range[3]);
    // The range holds low u, low v, high u, high v, so the upper bound of a coordinate is two
    // places after its lower one. Arcs whose box misses the line are skipped before any solving.
    if (value_ < range[across_] - tolerance_ || value_ > range[across_ + 2] + tolerance_) return;
    // The ends are tested on their own, so a crossing there does not depend on the solver. If the
    // solver finds it too, KeepDistinct removes the repetition.
    Test(limits.GetLow());
    Test(limits.GetHigh());
    const VekMathFunctionX* uv[2];
    pcurve_.GetArcEquationUV(arc, uv[0], uv[1]);
    if (!uv[across_]) return;
    // Coordinate minus line value: with a line at 2 and a coordinate of 2.5 this is 0.5, and it is
    // zero on the line.
    const VekMathCombinationX offset(uv[across_], 1, -value_);
    VekMathSetOfPointsND roots(1);
    const VekMathInterval whole(limits.GetLow().GetLocalParam(), limits.GetHigh().GetLocalParam());
    const auto testAll = [&] {
      for (int i = 0; i < roots.GetNumberOfPoints(); ++i) Test(pcurve_.CreateParam(roots[i][0], arc));
    };
    offset.Solve(whole, roots, nullptr, configuration_);
    if (roots.GetNumberOfPoints() > 0) return testAll();
    // A curve that only touches the line may miss it by rounding.
    offset.Minimize(whole, roots, nullptr, configuration_), testAll();
    offset.Maximize(whole, roots, nullptr, configuration_), testAll();
  }

  void Test(const VekCrvParam& param) {
    const VekSurParam place = pcurve_.GetSurParam(param);
    const double uv[2] = {place.GetParamU(), place.GetParamV()};
    if (std::fabs(uv[across_] - value_) < tolerance_) crossings_.push_back({param.GetParam(), uv[1 - across_]});
  }

  const VekPCurve& pcurve_;
  VekSoftwareConfiguration* configuration_;
  double value_;
  int across_;
  double tolerance_;
  std::vector<Crossing> crossings_;
};

}  // namespace

VekBoolean VekGeoUtility::IntersectIsoCurveWithPCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      VekPCurve* pcurve, const VekCrvLimits& limits, double value,
                                                      VekIsoParameter kind, VekRawColldouble& crossings,
                                                      VekMathSetOfPointsND* curveParams) {
  // Emptied before the arguments are checked, so a failed call leaves no old crossings behind.
  crossings.RemoveAll();
  if (VekReportIf(!factory || !configuration || !pcurve || (kind != VekIsoU && kind != VekIsoV))) return 0;
  const double tolerance = pcurve->GetToleranceObject().Epsg();
  CrossingFinder finder(*pcurve, configuration, value, kind == VekIsoU ? 0 : 1, tolerance);
  finder.Search();
  std::vector<double> onLine, onCurve;
  // The limits are widened by the tolerance, so a crossing right at an end is not lost to
  // rounding.
  for (const Crossing& crossing : finder.GetCrossings())
    if (crossing.curveParam >= limits.GetLowParam() - tolerance &&
        crossing.curveParam <= limits.GetHighParam() + tolerance) {
      onLine.push_back(crossing.onLine);
      onCurve.push_back(crossing.curveParam);
    }
  // A curve that passes the same place of the line twice yields one place but two parameters.
  KeepDistinct(onLine, tolerance);
  KeepDistinct(onCurve, tolerance);
  for (const double crossing : onLine) crossings.Append(crossing);
  // A set of another dimension is left untouched, since the parameters are added as single
  // numbers.
  if (curveParams && curveParams->GetDimension() == 1) {
    curveParams->Reset();
    for (const double param : onCurve) curveParams->AddPoint(&param);
  }
  return !onLine.empty();
}

VekBoolean VekGeoUtility::IntersectIsoCurveWithPCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      VekPCurve* pcurve, double value, VekIsoParameter kind,
                                                      VekRawColldouble& crossings) {
  // Checked here as well, because the curve is asked for its limits before the longer overload can
  // test it.
  if (VekReportIf(!pcurve)) return 0;
  return IntersectIsoCurveWithPCurve(factory, configuration, pcurve, pcurve->GetMaxLimits(), value, kind, crossings,
                                     nullptr);
}
