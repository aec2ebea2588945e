/*
 * Decides whether two points on edges can be coupled through their projections, either on one
 * surface or on the two faces beside a third edge, and supplies the curve that joins the projected
 * places. Run clears the old results, checks the input and picks one of three tests. The tests
 * with a third edge share MeetOnThird, which solves for the meeting places on each border through
 * VekSolveCoupling. A test records in isOnThird_ or isOnSurface_ whether a joining curve is
 * wanted, and GetEdgeCurve reads these flags, so Run has to come first. GetPCurve has something to
 * return once GetEdgeCurve has made a line on the surface.
 */
#include "pelmora/projection/VekCouplingProjectionOnSurface.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCouplingSolver.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekFatalError.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekLocked.h"
#include "VekMathDirection.h"
#include "VekMathInterval.h"
#include "VekMathInterval2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSimCurve.h"
#include "VekSurface.h"
#include "VekSystemProjCrvPCrv.h"
#include "VekTemporary.h"
#include "VekToleranceOf.h"
#include "pelmora/analysis/VekEdgeCurveSharpnessCut.h"
#include "pelmora/distance/VekEquaProjectionInDirectionPtSur.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/projection/VekEquationsProjectionPtSur.h"
#include "pelmora/projection/VekProjectionPtCrv.h"

namespace {

constexpr short kSmoothEdges = 2;  // the mode that couples these, too

// A direction of no length gives the same result as none at all, and the projection is then along
// the normal. Otherwise the length becomes 1: components (0, 3, 4) have norm 5 and come out as (0,
// 0.6, 0.8).
std::optional<VekMathVector> Normalised(const VekMathDirection* direction) {
  // Written as a negated comparison so that a NaN norm is turned away too.
  if (!direction || !(direction->SquareNorm() > 0)) return std::nullopt;
  return *direction * (1 / direction->Norm());
}

}  // namespace

VekCouplingProjectionOnSurface::VekCouplingProjectionOnSurface(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edge1,
    const VekPointOnEdgeCurve* point1, VekEdgeCurve* edge2, const VekPointOnEdgeCurve* point2, VekEdgeCurve* third,
    VekPointOnEdgeCurve* onThird1, VekPCurve* border1, VekPointOnEdgeCurve* onThird2, VekPCurve* border2, short mode,
    const VekMathDirection* direction)
    : factory_(factory),
      configuration_(configuration),
      edges_{edge1, edge2, third},
      points_{point1, point2},
      onThird_{onThird1, onThird2},
      borders_{border1, border2},
      mode_(mode),
      direction_(Normalised(direction)) {
  // Has to precede the next line, which reads the tolerance through the factory.
  if (!factory) VekOzmnull();
  // The larger of these two is the furthest a point may lie from the middle line in
  // TestCouplingFromTrouTrou.
  gaps_[0] = gaps_[1] = VekToleranceOf(factory).Resolution();
}

// With a surface there is no third edge, so edges_[2] stays null and Run takes the one-surface
// test. The parameters are copied, and a null one leaves its slot empty, which Run reports.
VekCouplingProjectionOnSurface::VekCouplingProjectionOnSurface(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edge1,
    const VekPointOnEdgeCurve* point1, VekEdgeCurve* edge2, const VekPointOnEdgeCurve* point2, VekSurface* surface,
    const VekSurParam* onSurface1, const VekSurParam* onSurface2, const VekMathDirection* direction)
    : factory_(factory),
      configuration_(configuration),
      edges_{edge1, edge2, nullptr},
      points_{point1, point2},
      surface_(surface),
      direction_(Normalised(direction)) {
  if (!factory) VekOzmnull();
  if (onSurface1) onSurface_[0] = *onSurface1;
  if (onSurface2) onSurface_[1] = *onSurface2;
  gaps_[0] = gaps_[1] = VekToleranceOf(factory).Resolution();
}

VekCouplingProjectionOnSurface::~VekCouplingProjectionOnSurface() = default;

// --- Settings

double VekCouplingProjectionOnSurface::GetGap(const VekPointOnEdgeCurve* onFirst,
                                              const VekPointOnEdgeCurve* onSecond) const {
  // The result is never below the resolution: points 0.03 apart with a resolution of 0.001 give
  // 0.031. A missing point, or one that is not on its edge, gives the resolution alone.
  const double resolution = VekToleranceOf(factory_).Resolution();
  VekCrvParam a, b;
  if (VekReportIf(VekIsMissing(onFirst, onSecond, edges_[0], edges_[1]) || !onFirst->GetParam(edges_[0], a) ||
                  !onSecond->GetParam(edges_[1], b)))
    return resolution;
  return resolution + edges_[0]->EvalPoint(a).DistanceTo(edges_[1]->EvalPoint(b));
}

void VekCouplingProjectionOnSurface::SetLimits(VekEdgeCurve* curve, VekPointOnEdgeCurve* low, VekPointOnEdgeCurve* high,
                                               int which) {
  // edges_[2] may be null, and a null curve would otherwise match it.
  if (!curve) return;
  // Both edges may be the same curve, and then `which` tells them apart. With edges A, A and T, a
  // call for A with 2 fills slot 1, and with 1 it fills slot 0. For T the search starts at 0 and
  // walks on to slot 2, whatever `which` is.
  int edge = which == 2 && curve == edges_[1] ? 1 : 0;
  while (edge < 3 && edges_[edge] != curve) ++edge;
  // A curve that is none of the edges changes nothing.
  if (edge < 3) limits_[edge][0] = low, limits_[edge][1] = high;
}

bool VekCouplingProjectionOnSurface::IsSame(const VekCrvParam& a, const VekCrvParam& b, const VekCurve* curve) const {
  // The parameters are compared as places on the curve within the resolution, not as plain
  // numbers.
  return VekGeoTools::VekGetConfusion(factory_, configuration_.Get(), a, b, curve, factory_->GetResolution(), 0) != 0;
}

// --- The run

int VekCouplingProjectionOnSurface::Run() {
  // Cleared before the input is checked, so that a run which stops early does not leave the answer
  // of the run before.
  isOnThird_ = isOnSurface_ = false;
  isCoupled_ = 0;
  made_ = nullptr;
  // Both edges and both points are needed in each case. On top of that comes either the surface
  // with both parameters, or the third edge with both borders and a point for each. Run returns 0
  // whether or not this holds; the outcome is in isCoupled_.
  if (VekReportIf(
          !factory_ || !edges_[0] || !edges_[1] || !points_[0] || !points_[1] ||
          (!VekIsGiven(surface_) && (!edges_[2] || !borders_[0] || !borders_[1] || !onThird_[0] || !onThird_[1])) ||
          (surface_ && (!onSurface_[0] || !onSurface_[1]))))
    return 0;
  // A surface takes precedence. Without one, the same edge given twice is projected as it is,
  // while two different edges are first replaced by their middle line.
  isCoupled_ = surface_                 ? TestCouplingFromOneSurface()
               : edges_[0] == edges_[1] ? TestCouplingFromTwoSurfaces()
                                        : TestCouplingFromTrouTrou();
  return 0;
}

VekSurParam VekCouplingProjectionOnSurface::ProjectPoint(const VekMathPoint& point, const VekSurParam& start) const {
  double low[2], high[2], u = start.GetParamU(), v = start.GetParamV();
  // The order is low u, low v, high u, high v.
  surface_->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const VekTolerance& tolerance = VekToleranceOf(surface_->GetFactory());
  std::unique_ptr<VekMathSystemXY> system;
  // Taken before the equations are fetched and held through both searches, which work on them.
  const VekLocked<const VekSurface> locked(surface_);
  const VekMathFunctionXY* s[3];
  surface_->GetEquation(s[0], s[1], s[2]);
  if (direction_) {
    auto along = std::make_unique<VekEquaProjectionInDirectionPtSur>(configuration_.Get(), *direction_, s[0], s[1],
                                                                     s[2], tolerance);
    along->SetPoint(point);
    system = std::move(along);
  } else {
    system = std::make_unique<VekEquationsProjectionPtSur>(configuration_.Get(), point, s[0], s[1], s[2], tolerance);
  }
  const VekMathInterval2D box(VekMathInterval(low[0], high[0]), VekMathInterval(low[1], high[1]));
  // u and v enter as the start and come out changed, and the box keeps the search within the
  // limits of the surface.
  bool isFound = system->SolveSafeNewton(u, v, box);
  VekMathSetOfPointsND places(2);
  // When the search fails, a single solution in the whole box is taken instead.
  if (!isFound && system->Solve(box, places) == VekMathOK && places.GetNumberOfPoints() == 1)
    u = places[0][0], v = places[0][1], isFound = true;
  // A failed search gives back the start, not the last approximation. Two failures from starts
  // further apart than the tolerance therefore disagree, and TestCouplingFromOneSurface rejects
  // them.
  return isFound ? surface_->CreateParam(u, v) : start;
}

// The place of each point must not depend on where its search starts.
bool VekCouplingProjectionOnSurface::TestCouplingFromOneSurface() {
  const VekTolerance& tolerance = VekToleranceOf(factory_);
  for (const int i : {0, 1}) {
    VekCrvParam at;
    points_[i]->GetParam(edges_[i], at);
    const VekMathPoint point = edges_[i]->EvalPoint(at);
    // Each point is projected twice, from its own parameter and from that of the other point. If
    // the first search ends at u = 0.2 and the second at u = 0.8, the surface offers more than one
    // foot and the points are not coupled.
    const VekSurParam own = ProjectPoint(point, *onSurface_[i]), other = ProjectPoint(point, *onSurface_[1 - i]);
    if (std::fabs(own.GetParamU() - other.GetParamU()) > tolerance.Epsg() ||
        std::fabs(own.GetParamV() - other.GetParamV()) > tolerance.Epsg())
      return false;
  }
  // The points can be coupled without a curve: when only the answer is asked for, or when both
  // places on the surface coincide and a line between them would have no length.
  isOnSurface_ = !asksOnly_ && !VekGeoTools::VekGetConfusion(factory_, configuration_.Get(), *onSurface_[0],
                                                             *onSurface_[1], surface_, factory_->GetResolution());
  return true;
}

// Whether the projections of both curves, started from one point each, meet the third edge in one place on either face.
// Without `epsilon` places of curves are compared, else parameters.
bool VekCouplingProjectionOnSurface::MeetOnThird(VekCurve* const curves[2], const VekCrvLimits onCurves[2],
                                                 const VekCrvParam starts[2], bool searchesAll, const double* epsilon) {
  VekCrvParam known[2][2];  // of each point, on each border
  for (const int i : {0, 1}) {
    // known[i][j] is point i on border j. Each point is given on its own border, and the third
    // edge translates it to the other one, so known[0][1] is the first point on the second border.
    onThird_[i]->GetParam(borders_[i], known[i][i]);
    edges_[2]->GetEquivalentParam(known[i][i], borders_[i], borders_[1 - i], known[i][1 - i]);
  }
  // Both faces have to agree, and the first that does not ends the test.
  for (const int face : {0, 1}) {
    VekCouplingPlace places[2];
    // A search that fails hands back its starts, so after two failures the starting places
    // themselves are compared.
    for (const int i : {0, 1})
      places[i] = VekSolveCoupling(configuration_.Get(),
                                   {curves[i], onCurves[i], borders_[face],
                                    VekGetLimitsBetween(borders_[face], limits_[2]), direction_, false, searchesAll},
                                   starts[i], known[i][face]);
    // Measuring both places on curves[0] requires both entries to be the same curve. The callers
    // keep to this: one passes an edge that is given twice, the other the middle line twice.
    const bool isSame = epsilon
                            ? std::fabs(places[0].onCurve.GetParam() - places[1].onCurve.GetParam()) <= *epsilon &&
                                  std::fabs(places[0].onBorder.GetParam() - places[1].onBorder.GetParam()) <= *epsilon
                            : IsSame(places[0].onCurve, places[1].onCurve, curves[0]) &&
                                  IsSame(places[0].onBorder, places[1].onBorder, borders_[face]);
    if (!isSame) return false;
  }
  // Points that nearly coincide on the third edge need no curve between them.
  isOnThird_ = !asksOnly_ && !IsSame(known[1][1], known[0][1], borders_[1]) &&
               (epsilon || !IsSame(known[0][0], known[1][0], borders_[0]));
  // The answer is yes even where isOnThird_ stays false. With `epsilon` the second border alone
  // decides whether the points nearly coincide; without it they must be apart on both borders.
  return true;
}

bool VekCouplingProjectionOnSurface::TestCouplingFromTwoSurfaces() {
  const short level = GetOzmLevel(configuration_.Get(), "VekCouplingProjectionOnSurface::TestCouplingFromTwoSurfaces");
  // Under a configuration of an older level only the smooth-edge mode gets this far. Without a
  // configuration the level does not matter.
  if (configuration_.Get() && level < VekOzmVersionLevel_Coupling_Projection_SmoothEdge && mode_ != kSmoothEdges)
    return false;
  VekCurve* const curves[2] = {edges_[0], edges_[1]};
  VekCrvLimits limits[2];
  VekCrvParam starts[2];
  for (const int i : {0, 1})
    limits[i] = VekGetLimitsBetween(edges_[i], limits_[i]), points_[i]->GetParam(edges_[i], starts[i]);
  // Where the curves of the third edge lie further apart than the resolution, a start carried from
  // one border to the other can be off, so a search of the whole box is allowed as well.
  const bool searchesAll = level >= VekOzmVersionLevel_Coupling_Projection_TolerantModeling &&
                           edges_[2]->GetMaxGap() > factory_->GetResolution();
  return MeetOnThird(curves, limits, starts, searchesAll, nullptr);
}

bool VekCouplingProjectionOnSurface::IsThirdSmooth() {
  // The limits count only as a pair. With one of them missing, the stretch between the two points
  // on the third edge is examined.
  const bool isLimited = limits_[2][0] && limits_[2][1];
  VekPointOnEdgeCurve* const ends[2] = {isLimited ? limits_[2][0] : onThird_[0],
                                        isLimited ? limits_[2][1] : onThird_[1]};
  const std::unique_ptr<VekEdgeCurveSharpnessCut> cut(
      VekCreateEdgeSharpnessCut(factory_, configuration_.Get(), edges_[2], ends[0], ends[1], 1, borders_[0],
                                borders_[0]->GetSurface(), 1, borders_[1], borders_[1]->GetSurface(), 1));
  if (VekReportIf(!cut)) return false;
  cut->Run();
  bool isSmooth = true;
  constexpr short kSmooth = 2;
  // The loop runs on after a zone that is not smooth, because the end points of the later zones
  // still have to be removed.
  for (cut->BeginningZone(); cut->NextZone();) {
    isSmooth = isSmooth && cut->GetSharpness() == kSmooth;
    VekPointOnEdgeCurve *start, *end;
    cut->GetExtremities(start, end);
    // The two ends belong to the input and must stay in the factory.
    if (end != ends[0] && end != ends[1]) factory_->Remove(end);  // made for the cut
  }
  return isSmooth;
}

bool VekCouplingProjectionOnSurface::TestCouplingFromTrouTrou() {
  const double resolution = factory_->GetResolution();
  const short level = GetOzmLevel(configuration_.Get(), "VekCouplingProjectionOnSurface::TestCouplingFromTrouTrou");
  VekMathPoint onThird[2], points[2];
  VekMathVector tangents[2];
  for (const int i : {0, 1}) {
    VekCrvParam at;
    onThird_[i]->GetParam(borders_[i], at);
    onThird[i] = borders_[i]->EvalPoint(at);
    points_[i]->GetParam(edges_[i], at);
    points[i] = edges_[i]->EvalPoint(at), tangents[i] = edges_[i]->EvalFirstDeriv(at);
  }
  // With the points on the third edge this close, neither its smoothness nor MeetOnThird is
  // consulted, and the distances to the middle line decide alone. isOnThird_ then keeps the false
  // that Run gave it.
  const bool isClose = onThird[0].DistanceTo(onThird[1]) < resolution;
  // A missing configuration counts as an older level here, unlike in TestCouplingFromTwoSurfaces.
  if (!configuration_.Get() || level < VekOzmVersionLevel_Coupling_Projection_SmoothEdge) {
    if (mode_ != kSmoothEdges && !asksOnly_) return false;
  } else if (!isClose && !asksOnly_ && !IsThirdSmooth()) {
    return false;
  }
  // The middle line of both edges.
  VekMathVector along = tangents[0] + (tangents[0] * tangents[1] >= 0 ? 1. : -1.) * tangents[1];
  // The second tangent is turned round when it opposes the first, so that they do not cancel: (1,
  // 0, 0) and (-1, 0, 0) add up to (2, 0, 0). The sum vanishes only if both tangents do, and then
  // any axis has to serve.
  if (!(along.Norm() > 0)) along = VekMathVector(1, 0, 0);
  const VekTemporary<VekLine> line(
      factory_->CreateLine(points[0] + 0.5 * (points[1] - points[0]), VekMathDirection(along)));
  // The projection takes a pointer to a VekMathDirection, so the stored vector is converted into a
  // local that outlives both calls.
  const std::optional<VekMathDirection> direction(direction_);
  VekCrvParam starts[2];
  bool isCoupled = true;
  for (const int i : {0, 1}) {
    const std::unique_ptr<VekProjectionPtCrv> foot(
        VekCreateProjection(factory_, configuration_.Get(), points[i], line.get(), line->GetLimits(),
                            direction ? &*direction : nullptr, VekSkillRunNow));
    // NextPoint comes first because the distance and the parameter are those of the solution it
    // moves to. Two points 0.05 apart, straight across the line, are each 0.025 from it and pass
    // with a larger gap of 0.03.
    isCoupled = isCoupled && foot->NextPoint() && foot->GetDistance() <= std::max(gaps_[0], gaps_[1]);
    if (isCoupled) starts[i] = foot->GetParam();
  }
  if (isCoupled && !isClose) {
    VekCurve* const curves[2] = {line.get(), line.get()};
    const VekCrvLimits limits[2] = {line->GetLimits(), line->GetLimits()};
    const double epsilon = VekToleranceOf(factory_).Epsg();
    // Both places lie on one line, so their parameters can be compared directly against `epsilon`.
    isCoupled = MeetOnThird(curves, limits, starts, false, &epsilon);
  }
  return isCoupled;
}

// --- Results

VekEdgeCurve* VekCouplingProjectionOnSurface::GetEdgeCurve(VekPointOnEdgeCurve*& first, VekPointOnEdgeCurve*& second) {
  // The third edge and its points already exist, so nothing is created.
  if (isOnThird_) {
    first = onThird_[0], second = onThird_[1];
    return edges_[2];
  }
  // `first` and `second` are left untouched here, so a caller should set them beforehand.
  if (!isOnSurface_) return nullptr;
  // Each call that gets here creates a new line, edge and pair of points in the factory, and made_
  // keeps the latest line.
  VekPLine* const line = factory_->CreatePLine(*onSurface_[0], *onSurface_[1], surface_);
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_);
  if (!maker) VekFatalError("AssertionFailed:pFactoryProtectedItf != NULL", __FILE__, __LINE__);
  VekSimCurve* const edge = maker->CreateSimCurve(line);
  made_ = line;
  first = factory_->CreatePointOnEdgeCurve(line, line->GetLimits().GetLow(), edge);
  second = factory_->CreatePointOnEdgeCurve(line, line->GetLimits().GetHigh(), edge);
  return edge;
}

// The surface is only tested for null and not compared with surface_. The result is null until
// GetEdgeCurve has made a line, and Run resets it.
VekPCurve* VekCouplingProjectionOnSurface::GetPCurve(VekSurface* surface) { return surface ? made_ : nullptr; }
