/*
 * Finds the curves and points that look like one given geometry along the normal of its plane and
 * like another along the normal of a second plane, and puts them on a support plane. Each view
 * holds a curve or a point, which is swept along its normal into a surface or a line. The Combine
 * methods intersect the two sweeps and gather what they share in Common, as geometry in space.
 * ProjectCurve and ProjectPoint then turn this into the results on the support. Limits have to be
 * set before the run, which reads them when it builds the sweeps.
 */
#include "pelmora/curve_tools/VekCombiViewPCrv.h"

#include <algorithm>
#include <memory>

#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekLine.h"
#include "VekLocked.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathCircle.h"
#include "VekMathDirection.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekWorkGeometry.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/projection/VekProjectionCrvSur.h"
#include "pelmora/recognition/VekCurveToCanonic.h"

static VekCombiViewPCrv* Make(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                              const VekGeometry* geometry1, const VekGeometry* geometry2, const VekPlane* plane1,
                              const VekPlane* plane2, const VekPlane* support, VekSkillValue skill) {
  return VekFinishOperator(new VekCombiViewPCrv(factory, configuration, const_cast<VekGeometry*>(geometry1),
                                                const_cast<VekGeometry*>(geometry2), const_cast<VekPlane*>(plane1),
                                                const_cast<VekPlane*>(plane2), const_cast<VekPlane*>(support)),
                           skill);
}
VekCombiViewPCrv* VekCreateCombiViewPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekGeometry* geometry1, const VekGeometry* geometry2,
                                         const VekPlane* plane1, const VekPlane* plane2, const VekPlane* resultSupport,
                                         VekSkillValue skill) {
  if (VekReportMissing(factory, geometry1, geometry2, plane1, plane2, resultSupport)) return nullptr;
  return Make(factory, configuration, geometry1, geometry2, plane1, plane2, resultSupport, skill);
}
// Missing arguments are not turned away here as they are in the other creator. The constructor
// reports missing views, and RunOperator checks again, together with the factory and the support,
// before using them.
VekCombiViewPCrv* CreateCombiViewPCrv(VekGeoFactory* factory, const VekGeometry* geometry1,
                                      const VekGeometry* geometry2, const VekPlane* plane1, const VekPlane* plane2,
                                      const VekPlane* resultSupport, VekSkillValue skill) {
  return Make(factory, nullptr, geometry1, geometry2, plane1, plane2, resultSupport, skill);
}

VEK_CLASS_RECORD(VekCombiViewPCrv, VekOzmOperator)

// --- Views

VekPCurve* VekCombiViewPCrv::View::GetCurve() const {
  return geometry && geometry->IsATypeOf(VekPCurve::kType) ? static_cast<VekPCurve*>(geometry) : nullptr;
}
VekPoint* VekCombiViewPCrv::View::GetPoint() const {
  return geometry && geometry->IsATypeOf(VekPoint::kType) ? static_cast<VekPoint*>(geometry) : nullptr;
}
VekMathVector VekCombiViewPCrv::View::GetNormal() const {
  VekMathPlane at;
  plane->GetPlane(at);
  return at.GetNormal();
}

VekCombiViewPCrv::VekCombiViewPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   VekGeometry* geometry1, VekGeometry* geometry2, VekPlane* plane1, VekPlane* plane2,
                                   VekPlane* resultSupport)
    : VekOzmOperator(factory),
      configuration_(configuration),
      views_{{geometry1, plane1, {}}, {geometry2, plane2, {}}},
      support_(resultSupport) {
  // Each curve starts with its own full limits, which SetLimits can narrow later. For a point the
  // limits stay at their default and are not read.
  VekReportMissing(geometry1, geometry2, plane1, plane2);
  for (View& view : views_)
    if (const VekPCurve* const curve = view.GetCurve()) view.limits = curve->GetLimits();
}

// The curve is recognised by its pointer. The search stops at the first view that holds it, and a
// null or unknown curve changes nothing.
void VekCombiViewPCrv::SetLimits(const VekPCurve* pcurve, const VekCrvLimits& limits) {
  for (View& view : views_)
    if (pcurve && view.geometry == pcurve) {
      view.limits = limits;
      return;
    }
}

// --- The run

int VekCombiViewPCrv::RunOperator() {
  curves_.clear(), points_.clear();
  // The value -1 stands before the first result.
  curve_ = point_ = -1;
  if (VekReportMissing(GetFactory(), support_)) return 0;
  for (const View& view : views_)
    if (VekReportMissing(view.geometry, view.plane)) return 0;
  // Locals are destroyed in reverse order, so the locks must be declared before work to outlast
  // it. The entry of a point view is null.
  const VekLocked<const VekCurve> locked[] = {views_[0].GetCurve(),
                                              views_[1].GetCurve()};  // the work geometry is built on them
  VekWorkGeometry work(GetFactory());
  // The curves in common are kept by work, so they must be projected before this method ends.
  Common common;
  const View &first = views_[0], &second = views_[1];
  if (first.GetCurve() && second.GetCurve())
    CombineCurves(work, common);
  else if (first.GetCurve() && second.GetPoint())
    CombinePointAndCurve(second, first, work, common);
  else if (first.GetPoint() && second.GetCurve())
    CombinePointAndCurve(first, second, work, common);
  else if (first.GetPoint() && second.GetPoint())
    CombinePoints(common);
  for (const VekEdgeCurve* const curve : common.curves) ProjectCurve(curve);
  for (const VekMathPoint& point : common.points) ProjectPoint(point);
  return 1;
}

// Each point is seen as a line along its view's normal, and the common point is where these two
// lines come together.
void VekCombiViewPCrv::CombinePoints(Common& common) const {
  const VekMathLine first(views_[0].GetPoint()->GetMathPoint(), VekMathDirection(views_[0].GetNormal())),
      second(views_[1].GetPoint()->GetMathPoint(), VekMathDirection(views_[1].GetNormal()));
  double onFirst, onSecond;
  int diagnostic;
  // The parameter on the second line is asked for first, in the order of the outputs. It has to be
  // multiplied by the line's scale to become a length along the direction.
  first.DistanceTo(second, onSecond, onFirst, diagnostic);
  if (diagnostic == 1)
    common.points.push_back(second.GetOrigin() + second.GetDirection() * (onSecond * second.GetScale()));
}

// The sum of the three sides is never less than the diagonal, so it bounds the distance between
// any two points in the box without a root. Sides of 3, 4 and 12 give 19, where the diagonal is
// 13.
static double GetExtent(const VekMathBox& box) {
  double x0, x1, y0, y1, z0, z1;
  box.GetExtremities(x0, x1, y0, y1, z0, z1);
  return (x1 - x0) + (y1 - y0) + (z1 - z0);
}

// Sweeps the curve into a surface and the point into a line, both to either side by the same
// reach, and intersects them.
void VekCombiViewPCrv::CombinePointAndCurve(const View& point, const View& curve, VekWorkGeometry& work,
                                            Common& common) const {
  const VekMathPoint at = point.GetPoint()->GetMathPoint();
  VekMathBox box = curve.GetCurve()->GetBoundingBox(curve.limits);
  box.AddInside(at);  // the view of the point may lie far from that of the curve
  const double reach = GetExtent(box);
  VekSurface* const surface = work.Keep(GetFactory()->CreateTabulatedCylinder(
      curve.GetCurve(), curve.limits, VekMathDirection(curve.GetNormal()), -reach, reach));
  const VekMathVector across = point.GetNormal() * reach;
  VekCurve* const line = work.Keep(GetFactory()->CreateLine(at - across, at + across));
  const std::unique_ptr<VekIntersectionCrvSur> op(
      VekCreateIntersection(GetFactory(), configuration_.Get(), line, surface, VekSkillUnrun));
  // Curves arise where the line runs within the surface, for example along a straight part seen
  // end on. They are kept in work, as they are needed only until they are projected.
  op->Run();
  while (op->NextCurve()) common.curves.push_back(work.Keep(op->GetEdgeCurve()));
  for (op->BeginningPoint(); op->NextPoint();) {
    VekCrvParam param;
    op->GetCurveParam(param);
    // The place is computed on the line rather than on the surface, so it lies exactly where the
    // point's view sees it.
    const VekMathPoint place = line->EvalPoint(param);
    // Where a closed curve begins the surface has it twice.
    if (std::none_of(common.points.begin(), common.points.end(), [&](const VekMathPoint& known) {
          // Places no farther apart than the factory's resolution count as one. Without this, a
          // hit on the seam of a closed curve would give two points in the result.
          return known.DistanceTo(place) <= GetFactory()->GetResolution();
        }))
      common.points.push_back(place);
  }
}

// One reach is computed from the box around both curves and used for both sweeps. If each had a
// reach of its own, two curves lying far apart could have sweeps too short to meet.
void VekCombiViewPCrv::CombineCurves(VekWorkGeometry& work, Common& common) const {
  VekMathBox box;
  for (const View& view : views_) {
    const VekMathBox own = view.GetCurve()->GetBoundingBox(view.limits);
    box.AddInside(own);
  }
  const double reach = GetExtent(box);
  VekSurface* const first = Extrude(views_[0], reach, work);
  VekSurface* const second = Extrude(views_[1], reach, work);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(GetFactory(), configuration_.Get(), first, second, VekSkillUnrun));
  op->Run();
  while (op->NextCurve()) common.curves.push_back(work.Keep(op->GetEdgeCurve()));
}

// All places within reach that are seen as the curve. The result is a part of a plane or cylinder where it has that
// shape.
VekSurface* VekCombiViewPCrv::Extrude(const View& view, double reach, VekWorkGeometry& work) const {
  VekPCurve* const curve = view.GetCurve();
  const VekMathVector normal = view.GetNormal();
  const std::unique_ptr<VekMathCurve> shape(curve->HasMathCurve() ? curve->CreateMathCurve() : nullptr);
  if (dynamic_cast<const VekMathLine*>(shape.get())) {
    const VekMathPoint ends[] = {curve->EvalPoint(view.limits.GetLow()), curve->EvalPoint(view.limits.GetHigh())};
    // The plane has the line as its first direction and the normal as its second, so the sweep is
    // a part of it.
    VekPlane* const plane = work.Keep(GetFactory()->CreatePlane(VekMathPlane(ends[0], ends[1] - ends[0], normal)));
    VekSurLimits limits;
    bool isInside = plane != nullptr;
    // The limits are grown from the four corners, both ends at both heights. If the plane is null
    // or one corner cannot be inverted, the swept surface at the end of the method is used
    // instead.
    for (const VekMathPoint& end : ends)
      for (const double height : {-reach, reach}) {
        VekSurParam corner;
        isInside = isInside && plane->InvertPoint(end + normal * height, corner);
        if (isInside) limits.AddInside(corner);
      }
    if (isInside) return plane->SetLimits(limits), plane;
  }
  if (const auto* const circle = dynamic_cast<const VekMathCircle*>(shape.get())) {
    VekMathVector x, y;
    circle->GetDirections(x, y);
    const VekMathVector axis = x ^ y;
    // For unit vectors the cross product is the sine of the tilt, so times reach it is how far a
    // cylinder's wall would drift from the true sweep. With a reach of 100 and a resolution of
    // 0.001 it must stay under 0.000001. An axis opposite to the normal passes too, which is fine
    // because the sweep is the same to both sides.
    if ((axis ^ normal).Norm() * reach < 0.1 * GetFactory()->GetResolution())
      return work.Keep(GetFactory()->CreateCylinder(VekMathAxis(circle->GetCenter(), x, y, axis), circle->GetRadius(),
                                                    -reach, reach,
                                                    circle->ConvertParamToAngle(view.limits.GetLowParam()),
                                                    circle->ConvertParamToAngle(view.limits.GetHighParam())));
  }
  return work.Keep(GetFactory()->CreateTabulatedCylinder(curve, view.limits, VekMathDirection(normal), -reach, reach));
}

// Projects a common curve within the limits of the support, then tries to turn all the pieces into
// one simple curve.
void VekCombiViewPCrv::ProjectCurve(const VekEdgeCurve* curve) {
  const VekCrvLimits limits = curve->GetLimits();
  const VekSurLimits onSupport = support_->GetLimits();
  const std::unique_ptr<VekProjectionCrvSur> op(VekCreateProjection(GetFactory(), configuration_.Get(), curve, &limits,
                                                                    support_, &onSupport, nullptr, VekSkillUnrun));
  op->Run();
  std::vector<VekCurve*> pieces;
  std::vector<VekCrvParam> starts, ends;
  while (op->NextCurve()) {
    VekPCurve* const piece = op->GetPCurve();
    // Skipped pieces must leave no gap, as pieces, starts and ends are handed on as parallel
    // arrays.
    if (!piece) continue;
    pieces.push_back(piece);
    starts.push_back(piece->GetStartLimit()), ends.push_back(piece->GetEndLimit());
  }
  // A curve that the support sees end on shrinks to a point. Then the first projected point is the
  // result, if there is one.
  if (pieces.empty()) {
    if (op->NextPoint())
      if (VekPointOnSurface* const point = op->GetPointOnSurface()) points_.push_back(point);
    return;
  }
  const std::unique_ptr<VekCurveToCanonic> canonic(
      VekCreateCurveToCanonic(GetFactory(), configuration_.Get(), static_cast<int>(pieces.size()), pieces.data(),
                              starts.data(), ends.data(), support_));
  // The tolerance must be set before Run. It is a hundredth of the resolution, so that only pieces
  // that practically have the simple shape already are replaced.
  canonic->SetTolerance(0.01 * GetFactory()->GetResolution());
  canonic->Run();
  int orientation;
  VekCrvLimits unused;
  if (VekPCurve* const whole = canonic->GetPResult(orientation, unused)) {
    // The single curve takes the place of the pieces, which are removed from the factory.
    // Otherwise the pieces become results themselves, and the cast back is valid because each of
    // them was stored as a p-curve.
    for (VekCurve* const piece : pieces) GetFactory()->Remove(piece);
    curves_.push_back(whole);
  } else {
    for (VekCurve* const piece : pieces) curves_.push_back(static_cast<VekPCurve*>(piece));
  }
}

void VekCombiViewPCrv::ProjectPoint(const VekMathPoint& point) {
  VekMathPlane plane;
  support_->GetPlane(plane);
  double u, v;
  plane.Project(point, u, v);
  VekSurParam place;
  // The foot of the point is computed on the mathematical plane, then inverted to get a parameter
  // of the support itself. This uses the largest limits of the support, while curves are cut at
  // its present ones. A point that cannot be inverted gives no result.
  if (!support_->InvertPoint(plane.EvalPoint(u, v), support_->GetMaxLimits(), place)) return;
  points_.push_back(GetFactory()->CreatePointOnSurface(place, support_));
}

// --- Results

VekPCurve* VekCombiViewPCrv::GetPCurve(VekCrvLimits& limits) const {
  if (curve_ < 0 || curve_ >= GetNumberOfCurves()) return nullptr;
  VekPCurve* const curve = curves_[static_cast<size_t>(curve_)];
  limits = curve->GetLimits();
  return curve;
}
VekPointOnSurface* VekCombiViewPCrv::GetPoint() {
  // Asking before any step selects the first point, so this getter changes the position and cannot
  // be const. With no points the result is null.
  if (point_ < 0) point_ = 0;
  return point_ < GetNumberOfPoints() ? points_[static_cast<size_t>(point_)] : nullptr;
}
