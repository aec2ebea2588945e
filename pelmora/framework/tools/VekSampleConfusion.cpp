/*
 * Measures gaps between places at the same ratio of two stretches, the cheapest tests first, and
 * stops at the first gap that is too large. The ends come first, and may settle straight curves;
 * then even steps; then uneven ones if a curve is complex. TryLinearConfusion only prepares the
 * tolerance for this and drops the largest gap.
 */
#include "VekSampleConfusion.h"

#include <algorithm>

#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoTools.h"

namespace {

// A line in the parameters of a surface is straight in the model too if that surface is a plane.
bool IsStraight(const VekCurve* curve) {
  if (curve->IsATypeOf(VekLine::kType)) return true;
  if (!curve->IsATypeOf(VekPLine::kType)) return false;
  return static_cast<const VekPLine*>(curve)->GetSurface()->GetRepresentation()->IsATypeOf(VekPlaneType);
}

}  // namespace

bool VekSampleConfusion(const VekCurve* curve1, const VekCurve* curve2, const VekCrvParam& start1,
                        const VekCrvParam& end1, const VekCrvParam& start2, const VekCrvParam& end2, double tolerance,
                        double& maxSquareGap, bool alwaysSample) {
  if (!curve1 || !curve2) return false;
  const double most = tolerance * tolerance;
  const auto gapAt = [&](const VekCrvParam& p1, const VekCrvParam& p2) {
    return curve1->EvalPoint(p1).SquareDistanceTo(curve2->EvalPoint(p2));
  };
  const double atStart = gapAt(start1, start2);
  if (atStart > most) return false;
  maxSquareGap = atStart;
  const double atEnd = gapAt(end1, end2);
  if (atEnd > most) return false;
  maxSquareGap = std::max(maxSquareGap, atEnd);
  // Between two places that move evenly along straight lines the offset changes linearly, so its
  // length is greatest at an end: gaps of 0.3 and 0.1 there allow none above 0.3 between.
  if (!alwaysSample && IsStraight(curve1) && IsStraight(curve2)) return true;

  const auto agreesAt = [&](double ratio) {
    VekCrvParam p1, p2;
    p1.SetParam(ratio, start1, end1);
    p2.SetParam(ratio, start2, end2);
    const double gap = gapAt(p1, p2);
    // Here a gap equal to the tolerance fails, while at the ends it passes. One that fails is not
    // recorded.
    if (gap >= most) return false;
    maxSquareGap = std::max(maxSquareGap, gap);
    return true;
  };
  for (int k = 1; k <= 9; ++k)
    if (!agreesAt(k / 10.)) return false;
  if (!VekGeoTools::IsComplexCurve(curve1) && !VekGeoTools::IsComplexCurve(curve2)) return true;
  for (const double ratio : {0.963642735, 0.146626706, 0.232204221, 0.688979076})
    if (!agreesAt(ratio)) return false;
  return true;
}

VekBoolean VekGeoTools::TryLinearConfusion(VekGeoFactory* factory, const VekCurve* c1, const VekCurve* c2,
                                           const VekCrvParam& start1, const VekCrvParam& end1,
                                           const VekCrvParam& start2, const VekCrvParam& end2, double length,
                                           short level) {
  if (level >= VekOzmVersionLevel_InclusionAndConfusion_AddEpsToTol)
    length += (factory ? factory->GetToleranceObject() : VekGetDefaultTolerance()).Epsg();
  double maxSquareGap = 0;
  return VekSampleConfusion(c1, c2, start1, end1, start2, end2, length, maxSquareGap, false);
}
