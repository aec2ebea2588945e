/*
 * Finds where an edge meets a plane by moving a parallel plane from the start point on the edge to
 * the plane itself. RunOperator measures the height of the start point, computes a matching first
 * solution for three unknowns, one on the edge and two on the plane, and lets Follow shrink the
 * height to zero. The results are the ratio, the two parameters and a flag that tells whether the
 * root lies outside the edge's own limits.
 */
#include "pelmora/intersection/VekHomotopyCrvPlnCx2.h"

#include <cmath>

#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekLocked.h"
#include "VekMathIntervalND.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekSystem3x3sCrvPln.h"

VekHomotopyCrvPlnCx2::VekHomotopyCrvPlnCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekSurface* plane, VekEdgeCurve* edge, const VekCrvParam& start, short side)
    : VekHomotopyCrvSur(factory, configuration), plane_(plane), edge_(edge), start_(start), side_(side) {}

int VekHomotopyCrvPlnCx2::RunOperator() {
  ratio_ = -1, extended_ = false;
  if (VekReportIf(!VekIsGiven(plane_) || !VekIsGiven(edge_) || !plane_->GetBasicSurface()->IsATypeOf(VekPlane::kType)))
    return 1;
  const VekLocked<const VekCurve> lock(edge_);
  const VekTolerance& tolerance = edge_->GetToleranceObject();
  VekSystem3x3sCrvPln system(configuration_.Get(), plane_, edge_, 0., tolerance);
  const VekSurParam corner = plane_->CreateParam(0, 0);
  const VekMathPoint origin = plane_->EvalPoint(corner), from = edge_->EvalPoint(start_);
  VekMathVector first, second;
  plane_->EvalFirstDeriv(corner, first, second);
  const VekMathVector way = from - origin;
  const double height = way * system.GetNormal();

  const VekCrvLimits limits = edge_->GetLimits();
  VekCrvLimits most;
  edge_->GetMaxLimits(most);
  // A negative side opens the range below the edge's limits, a positive one opens it above, and 0
  // keeps to the limits. ExtendsSupports opens both ends.
  const double low = side_ < 0 || ExtendsSupports() ? most.GetLowParam() : limits.GetLowParam(),
               high = side_ > 0 || ExtendsSupports() ? most.GetHighParam() : limits.GetHighParam(),
               far = tolerance.ModelSize();
  const double bounds[] = {low, high, -far, far, -far, far};
  // The start on the plane follows from its two directions, which are at right angles.
  double x[] = {start_.GetParam(), way * first / first.SquareNorm(), way * second / second.SquareNorm()};
  // For a start on the plane the height is 0 and this quotient is 100, so the call below caps it
  // at 1.
  const double smallest = 100 * tolerance.Epsg() / std::max(std::fabs(height), tolerance.Epsg());
  VekMathIntervalND box(3, bounds);
  // At ratio 0 the shifted plane goes through the start point, so x already solves the system. A
  // height of 5 leaves 3 at ratio 0.4 and 0 at ratio 1.
  ratio_ = Follow(
      system, [&](double ratio) { system.SetRadius((1 - ratio) * height); }, box, std::min(smallest, 1.), {}, x);
  curveParam_ = edge_->CreateParam(x[0]);
  surParam_ = plane_->CreateParam(x[1], x[2]);
  extended_ = !limits.IsContaining(curveParam_, tolerance.Epsg());
  return 0;
}

VekHomotopyCrvSur* VekCreateHomotopyCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekSurface* plane, const VekEdgeCurve* edge, const VekCrvParam& start,
                                           short side, VekSkillValue skill) {
  return VekFinishOperator(
      new VekHomotopyCrvPlnCx2(factory, configuration, const_cast<VekSurface*>(VekGivenOrNull(plane)),
                               const_cast<VekEdgeCurve*>(VekGivenOrNull(edge)), start, side),
      skill);
}

const VekString* VekHomotopyCrvPlnCx2::GetOperatorId() { return VekIdOf<"VekHomotopyCrvPln">(); }
VekGeoOpTimer* VekHomotopyCrvPlnCx2::GetTimer() { return VekTimerOf<"VekHomotopyCrvPln">(); }
