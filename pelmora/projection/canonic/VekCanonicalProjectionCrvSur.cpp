// The image of a conic in a plane.

#include "pelmora/projection/VekCanonicalProjectionCrvSur.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCircle.h"
#include "VekCurve.h"
#include "VekEllipse.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekLine.h"
#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekOzmVersionLevels.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/factories/ProjectionFactories.h"

VEK_CLASS_RECORD(VekCanonicalProjectionCrvSur, VekGeoOperator)

VekCanonicalProjectionCrvSur::VekCanonicalProjectionCrvSur(VekGeoFactory* factory,
                                                           VekSoftwareConfiguration* configuration, VekCurve* curve)
    : VekGeoOperator(factory), _BaseCurve(curve), _Configuration(configuration), configuration_(configuration) {
  // Decides later whether two radii count as equal, and whether an image is flat enough to be a
  // segment.
  _CircleTolerance = factory ? 0.01 * factory->GetResolution() : 0;
  if (curve && factory)
    curve->GetLimits(_BaseLimits);
  else
    VekOzmnull();
}

VekCanonicalProjectionCrvSur::VekCanonicalProjectionCrvSur(VekGeoFactory* factory,
                                                           VekSoftwareConfiguration* configuration, VekCurve* curve,
                                                           const VekMathPlane& plane)
    : VekCanonicalProjectionCrvSur(factory, configuration, curve) {
  _WorkPlane = plane;
}

VekCanonicalProjectionCrvSur::VekCanonicalProjectionCrvSur(VekGeoFactory* factory,
                                                           VekSoftwareConfiguration* configuration, VekCurve* curve,
                                                           VekSurface* target)
    : VekCanonicalProjectionCrvSur(factory, configuration, curve) {
  _TargetSurface = target;
  // Needs _TargetSurface, so it comes after the assignment. For a target that is not planar
  // _WorkPlane is left as it was, and HasPlanarTarget tells.
  ComputeMathPlaneFromSurface();
}

VekCanonicalProjectionCrvSur::~VekCanonicalProjectionCrvSur() = default;

const VekString* VekCanonicalProjectionCrvSur::GetOperatorId() { return VekIdOf<"VekCanonicalProjectionCrvSur">(); }

// Judges the basic surface, not the given one. The answer is nullptr both without a surface and
// when it is no plane.
static const VekPlane* AsPlane(const VekSurface* surface) {
  const VekSurface* const basic = surface ? surface->GetBasicSurface() : nullptr;
  return basic && basic->IsATypeOf(VekPlaneType) ? static_cast<const VekPlane*>(basic) : nullptr;
}

// Its directions are those in which the parameters grow, so that an arc runs on the surface as it does in space.
void VekCanonicalProjectionCrvSur::ComputeMathPlaneFromSurface() {
  const VekPlane* const plane = AsPlane(_TargetSurface);
  if (!plane) return;
  plane->GetPlane(_WorkPlane);
  // Only the signs matter here. With units of -1 and 1 the first direction is turned and the
  // normal turns with it; when both are negative the normal stays. Angles measured in _WorkPlane
  // therefore grow in the same sense as angles in the parameters.
  const double senses[2] = {std::copysign(1, plane->GetMap(1).unit), std::copysign(1, plane->GetMap(2).unit)};
  if (senses[0] < 0 || senses[1] < 0)
    _WorkPlane.Set(_WorkPlane.GetOrigin(), _WorkPlane.GetFirstDirection() * senses[0],
                   _WorkPlane.GetSecondDirection() * senses[1]);
}

bool VekCanonicalProjectionCrvSur::HasPlanarTarget() const { return AsPlane(_TargetSurface) != nullptr; }

// The target must be planar, as GetPCurve checks first. Coordinates are taken in the plane's own
// frame, not in _WorkPlane, whose directions may be turned, because GetMap belongs to that frame.
VekSurParam VekCanonicalProjectionCrvSur::LocateOnTarget(const VekMathPoint& point) const {
  const VekPlane* const target = AsPlane(_TargetSurface);
  VekMathPlane plane;
  target->GetPlane(plane);
  double x, y;
  plane.Project(point, x, y);
  return _TargetSurface->CreateParam(target->GetMap(1).ToParameter(x), target->GetMap(2).ToParameter(y));
}

VekMathPoint VekCanonicalProjectionCrvSur::EvalRatio(double ratio) const {
  VekCrvParam param;
  param.SetParam(ratio, _BaseLimits);
  return _BaseCurve->EvalPoint(param);
}

// The second radius comes before the first in this list, the other way round than in
// ProjectCanonical. The first belongs to the first direction of conicPlane. The results count only
// when the answer is true, since a conic of parameters that is turned down has already written its
// radii.
bool VekCanonicalProjectionCrvSur::IsLogicalConic(VekCurve* curve, double& second, double& first,
                                                  VekMathPlane& conicPlane, int withoutPCurves) {
  if (VekReportIf(!curve || !GetFactory())) return false;
  if (curve->IsATypeOf(VekCircle::kType) || curve->IsATypeOf(VekEllipse::kType)) {
    static_cast<const VekConic*>(curve)->GetPlane(conicPlane);
    if (curve->IsATypeOf(VekCircle::kType))
      first = second = static_cast<const VekCircle*>(curve)->GetRadius();
    else
      static_cast<const VekEllipse*>(curve)->GetRadii(first, second);
    return true;
  }
  const bool isPCircle = curve->IsATypeOf(VekPCircle::kType);
  if (!withoutPCurves && (isPCircle || curve->IsATypeOf(VekPEllipse::kType)))
    if (const VekPlane* const plane = AsPlane(static_cast<const VekPCurve*>(curve)->GetSurface())) {
      const VekPConicFrame frame = static_cast<const VekPConic*>(curve)->GetFrame();
      if (isPCircle)
        first = second = static_cast<const VekPCircle*>(curve)->GetRadius();
      else
        static_cast<const VekPEllipse*>(curve)->GetRadii(first, second);
      VekMathVector Su, Sv;
      const VekSurParam centre = plane->CreateParam(frame.center[0], frame.center[1]);
      // On a plane the derivatives are the same everywhere, so those at the centre carry the whole
      // frame into space.
      plane->EvalFirstDeriv(centre, Su, Sv);
      const VekMathVector u = Su * frame.first[0] + Sv * frame.first[1],
                          v = Su * frame.second[0] + Sv * frame.second[1];
      // Parameters of unequal units make another ellipse of it.
      if (u.IsOrthogonal(v)) {
        // The radii so far are lengths in the parameters. With |Su| = 2 and |Sv| = 3, orthogonal,
        // a circle of radius 1 whose frame follows the parameters is an ellipse of 2 by 3. With
        // its frame turned by 45 degrees, u * v = 2.5 and it is not taken here.
        first *= u.Norm(), second *= v.Norm();
        conicPlane.Set(plane->EvalPoint(centre), u, v);
        return true;
      }
    }
  // The last resort for other kinds of curves: the mathematical form, of which only a circle is
  // accepted.
  const std::unique_ptr<VekMathCurve> form(curve->CreateMathCurve());
  if (!form || !form->IsATypeOf(VekMathCurve::kCircle)) return false;
  const auto& circle = static_cast<const VekMathCircle&>(*form);
  first = second = circle.GetRadius();
  conicPlane = circle.GetPlane();
  return true;
}

void VekCanonicalProjectionCrvSur::ProjectCanonical(double first, double second, const VekMathPlane& conicPlane) {
  VekMathPoint ends[2];
  VekMathVector tangents[2];
  // The tangent at the start gives the sense in which the curve runs, and the ends limit the arc.
  // The overload called below replaces the former results, so the small ones can only be removed
  // after it.
  _BaseCurve->Eval(_BaseLimits.GetLow(), VekCrvEvalCommand::EvalUpToFirstDerivative, &ends[0], &tangents[0]);
  _BaseCurve->Eval(_BaseLimits.GetHigh(), VekCrvEvalCommand::EvalUpToFirstDerivative, &ends[1], &tangents[1]);
  ProjectCanonical(first, second, conicPlane, ends, tangents);
  RemoveSmallCurves();
}

// The angle through which the curve runs on its own conic, negative against the sense of the conic's plane, and the
// angle at which it starts.
double VekCanonicalProjectionCrvSur::GetArcAngle(const VekMathPlane& conicPlane, double first, double second,
                                                 const VekMathPoint ends[2], const VekMathVector& tangent,
                                                 double& start) const {
  const VekMathPoint centre = conicPlane.GetOrigin();
  const VekMathVector along = conicPlane.GetFirstDirection(), across = conicPlane.GetSecondDirection();
  const auto angle = [&](const VekMathPoint& point) {
    const double x = VekMathVector(centre, point) * along, y = VekMathVector(centre, point) * across;
    // The angle is that of the equation (first cos x, second sin x), not the one seen from the
    // centre. With radii 4 and 2 the point (2.83, 1.41) has x = 45 degrees, though it is seen at
    // about 27.
    double found = std::atan2(y / second, x / first);
    // For a point beside a flat ellipse, moves to the nearest place on it.
    for (int step = 0; step < 3 && first != second; ++step) {
      const double a = first * std::cos(found), b = second * std::sin(found);
      const double slopeX = -first * std::sin(found), slopeY = second * std::cos(found);
      // Half the second derivative of the squared distance from the point to the ellipse. Where it
      // is not positive a Newton step could lead to the farthest place, so the search stops.
      const double bend = slopeX * slopeX + slopeY * slopeY + (x - a) * a + (y - b) * b;
      if (bend <= 0) break;
      found += ((x - a) * slopeX + (y - b) * slopeY) / bend;
    }
    return found;
  };
  start = angle(ends[0]);
  const int sense = (along * (-first * std::sin(start)) + across * (second * std::cos(start))) * tangent < 0 ? -1 : 1;
  // Measured in the sense of the curve, then brought up to zero or more. From 170 to -170 degrees
  // with sense 1 the difference is -340, which becomes 20.
  double arc = (angle(ends[1]) - start) * sense;
  while (arc < 0) arc += Vek2PI;
  const VekTolerance& tolerance = _BaseCurve->GetToleranceObject();
  const int level = GetOzmLevel(_Configuration, "");
  const double size = std::max(first, second);
  double closed = tolerance.AngleEpsilon();
  if (level >= VekOzmVersionLevel_CanonicalProj_CircleLimits && size > tolerance.Resolution())
    closed = std::max(tolerance.Epsg() / size, closed);
  if (arc >= closed && arc <= Vek2PI - closed) return arc * sense;
  // Both ends are one place: a whole turn, unless the middle of the curve is there, too.
  const VekMathVector toEnds(centre, ends[0] + VekMathVector(ends[0], ends[1]) * 0.5), toMiddle(centre, EvalRatio(0.5));
  // Seen from the centre, the middle of a whole turn lies opposite its ends, which makes the
  // product negative. A tiny arc has it on the same side.
  const bool isWhole =
      level < VekOzmVersionLevel_CanonicalProjectionCrvSur_IsCrvClosed || _NbInputCurves > 1 || toEnds * toMiddle < 0;
  // For a tiny arc, a value just below a whole turn stands for a small step backwards, hence arc -
  // Vek2PI.
  return isWhole ? Vek2PI * sense : (arc > VekPI ? arc - Vek2PI : arc) * sense;
}

void VekCanonicalProjectionCrvSur::ProjectCanonical(double first, double second, const VekMathPlane& conicPlane,
                                                    const VekMathPoint ends[2], const VekMathVector tangents[2]) {
  results_.clear();
  const VekMathVector normal = _WorkPlane.GetNormal();
  // Takes away the part along the normal of the work plane, so the projection is orthogonal. As it
  // is linear, the image is centre + u cos x + v sin x with the same x as on the conic.
  const auto flatten = [&](const VekMathVector& v) { return v - normal * (v * normal); };
  const VekMathVector u = flatten(conicPlane.GetFirstDirection() * first);
  const VekMathVector v = flatten(conicPlane.GetSecondDirection() * second);
  double start;
  const double arc = GetArcAngle(conicPlane, first, second, ends, tangents[0], start);

  // The axes of the image, which is centre + u cos x + v sin x: with another start of x they are orthogonal.
  const double p = u * v, q = 0.5 * (u.SquareNorm() - v.SquareNorm());
  // The shift makes the two axes orthogonal, as tan(2 shift) = p / q. For u = (3, 1) and v = (1,
  // 3), p = 6 and q = 0 give 45 degrees, and the axes (2.83, 2.83) and (-1.41, 1.41). When both
  // are null the image is a circle, and any start will do.
  const double shift = p == 0 && q == 0 ? 0 : 0.5 * std::atan2(p, q);
  VekMathVector major = u * std::cos(shift) + v * std::sin(shift), minor = v * std::cos(shift) - u * std::sin(shift);
  if (minor.SquareNorm() > major.SquareNorm()) std::swap(major, minor);
  // Keeps the axes anticlockwise about the normal of the work plane, on which the angles below
  // rely.
  if ((major ^ minor) * normal < 0) minor = -minor;
  centre_ = Projection(conicPlane.GetOrigin(), _WorkPlane);
  a_ = major.Norm(), b_ = minor.Norm();
  VekGeoFactory& factory = *GetFactory();
  // An image larger than the model gives no result at all, and results_ stays empty.
  if (a_ > factory.GetModelSize()) return;

  if (b_ < _CircleTolerance) {
    // The conic's plane stands on edge: the image turns back where the curve reaches the ends of the long axis.
    const double turn = std::atan2(v * major, u * major);  // u cos x + v sin x is longest along the axis
    const auto place = [&](double x) { return centre_ + major * std::cos(x - turn); };
    const double low = std::min(start, start + arc), high = std::max(start, start + arc);
    std::vector<double> places{low};
    // Starts at or below low and goes from one end of the axis to the next, every half turn,
    // keeping those strictly inside. With turn = 0, a whole turn from 1.57 to 7.85 turns back at
    // 3.14 and 6.28 and gives three segments.
    for (double x = turn + VekPI * std::floor((low - turn) / VekPI); x < high; x += VekPI)
      if (x > low) places.push_back(x);
    places.push_back(high);
    // The segments then follow the curve in its own sense, which is why GetOrientation answers 1
    // for them.
    if (arc < 0) std::reverse(places.begin(), places.end());
    const double least = _BaseCurve->GetToleranceObject().Epsg();
    for (size_t i = 1; i < places.size(); ++i) {
      const VekMathPoint from = place(places[i - 1]), to = place(places[i]);
      if (from.DistanceTo(to) > least) results_.push_back({true, from, to});
    }
    return;
  }
  const int level = GetOzmLevel(_Configuration, "Ozm_Versionning_CanonicalProjectionrCvSur_DegeneratedPEllipse");
  // The newer rule compares b^2 / a, the radius of curvature at the ends of the long axis, with
  // Epsg. For a = 100, b = 0.2 and an Epsg of 0.001 it is 0.0004, so the ellipse is flat, while
  // the older rule keeps it as 200 is not below 100.
  const bool isFlat = level < VekOzmVersionLevel_CanonicalProjectionrCvSur_DegeneratedPEllipse
                          ? b_ * 1000 < a_
                          : b_ * b_ <= a_ * _BaseCurve->GetToleranceObject().Epsg();
  if (isFlat || a_ > factory.GetMaxRadius()) return;

  const bool isCircle = a_ - b_ < _CircleTolerance;
  const VekMathVector fromCentre = u * std::cos(start) + v * std::sin(start);
  // A circle is later built on the directions of the work plane, so its angle starts at the first
  // of them. An ellipse is built on its own axes: dividing by the squares of the lengths leaves
  // the cosine and sine of its equation.
  const double angle =
      isCircle ? std::atan2(fromCentre * _WorkPlane.GetSecondDirection(), fromCentre * _WorkPlane.GetFirstDirection())
               : std::atan2(fromCentre * minor / (b_ * b_), fromCentre * major / (a_ * a_));
  // Equal steps on the conic are equal steps on its image, perhaps in the other sense.
  const double imageArc = (u ^ v) * normal < 0 ? -arc : arc;
  // Limits are stored in growing order, whatever way the curve runs. An angle of 1 with an arc of
  // -0.5 gives 0.5 and 1, and GetOrientation tells the sense.
  start_ = std::min(angle, angle + imageArc), end_ = std::max(angle, angle + imageArc);
  axisAngle_ = std::atan2(major * _WorkPlane.GetSecondDirection(), major * _WorkPlane.GetFirstDirection());
  if (axisAngle_ < 0) axisAngle_ += Vek2PI;
  // Adding a whole turn to a tiny negative angle can round to exactly Vek2PI, which has to be 0
  // again for the range to exclude its upper end.
  if (axisAngle_ >= Vek2PI) axisAngle_ = 0;
  // The points stay empty, because an arc is described by the members a_, b_, centre_, axisAngle_,
  // start_ and end_. There can be only one such result at a time.
  results_.push_back({false, {}, {}});
}

void VekCanonicalProjectionCrvSur::RemoveSmallCurves() {
  const double least = GetFactory()->GetResolution();
  const bool looksAtArcs = GetOzmLevel(_Configuration, "VekCanonicalProjectionCrvSur::RemoveSmallCurves") >=
                           VekOzmVersionLevel_ProjCrvSur_RemoveSmallCrv_EllipseCircle;
  std::erase_if(results_, [&](const Result& result) {
    if (result.isSegment) return result.start.DistanceTo(result.end) < least;
    if (!looksAtArcs) return false;
    // A circle is judged by the length of its arc. An ellipse goes only if it is thinner than the
    // resolution and its ends lie that close together, which includes a closed one.
    if (a_ - b_ < _CircleTolerance) return (end_ - start_) * a_ < least;
    return b_ < least && a_ > least &&
           std::hypot(a_ * (std::cos(end_) - std::cos(start_)), b_ * (std::sin(end_) - std::sin(start_))) < least;
  });
}

VekCurve* VekCanonicalProjectionCrvSur::GetCurve() {
  if (_CurrentIndex < 0 || _CurrentIndex >= static_cast<int>(results_.size())) return nullptr;
  VekGeoFactory& factory = *GetFactory();
  const Result& result = results_[_CurrentIndex];
  if (result.isSegment) return factory.CreateLine(result.start, result.end);
  const VekMathVector first = _WorkPlane.GetFirstDirection(), second = _WorkPlane.GetSecondDirection();
  // The same test as in ProjectCanonical, and it must remain so: start_ and end_ are counted from
  // the work plane's first direction for a circle and from the long axis for an ellipse.
  if (a_ - b_ < _CircleTolerance)
    return factory.CreateCircle(0.5 * (a_ + b_), VekMathPlane(centre_, first, second), start_, end_);
  const double c = std::cos(axisAngle_), s = std::sin(axisAngle_);
  return factory.CreateEllipse(a_, b_, VekMathPlane(centre_, first * c + second * s, second * c - first * s), start_,
                               end_);
}

VekPCurve* VekCanonicalProjectionCrvSur::GetPCurve() {
  const VekPlane* const plane = AsPlane(_TargetSurface);
  if (VekReportIf(!plane)) return nullptr;
  if (_CurrentIndex < 0 || _CurrentIndex >= static_cast<int>(results_.size())) return nullptr;
  VekGeoFactory& factory = *GetFactory();
  const Result& result = results_[_CurrentIndex];
  if (result.isSegment)
    return factory.CreatePLine(LocateOnTarget(result.start), LocateOnTarget(result.end), _TargetSurface);
  const double unit = std::fabs(plane->GetMap(1).unit);
  // With units of 1 and 2, a circle of radius 3 would be 3 by 6 in the parameters. The conic in
  // space is therefore built for a moment, converted, and removed from the factory again.
  if (std::fabs(plane->GetMap(2).unit) != unit) {  // another conic in the parameters
    VekCurve* const conic = GetCurve();
    if (!conic) return nullptr;
    VekPCurve* image = nullptr;
    VekCrvParam low, high;
    conic->CreatePlaneImage(&factory, _TargetSurface, conic->GetStartLimit(), conic->GetEndLimit(), image, low, high);
    factory.Remove(conic);
    return image;
  }
  // The limits can be used as they are, since _WorkPlane follows the growth of the parameters.
  if (a_ - b_ < _CircleTolerance)
    return factory.CreatePCircle(0.5 * (a_ + b_) * unit, LocateOnTarget(centre_), start_, end_, _TargetSurface);
  return factory.CreatePEllipse(a_ * unit, b_ * unit, axisAngle_, LocateOnTarget(centre_), start_, end_,
                                _TargetSurface);
}

int VekCanonicalProjectionCrvSur::GetOrientation() {
  // Zero means that there is no current result.
  if (_CurrentIndex < 0 || _CurrentIndex >= static_cast<int>(results_.size())) return 0;
  if (results_[_CurrentIndex].isSegment) return 1;
  VekMathPoint start;
  VekMathVector tangent;
  _BaseCurve->Eval(_BaseLimits.GetLow(), VekCrvEvalCommand::EvalUpToFirstDerivative, &start, &tangent);
  // Results run anticlockwise, so the sign tells whether the curve does so at its start. The
  // tangent need not be flattened: its part along the normal adds nothing to the product with the
  // normal.
  return (VekMathVector(centre_, Projection(start, _WorkPlane)) ^ tangent) * _WorkPlane.GetNormal() > 0 ? 1 : -1;
}

VekCanonicalProjectionCrvSur* VekCreateCanonicalProjection(VekGeoFactory* factory,
                                                           VekSoftwareConfiguration* configuration,
                                                           const VekCurve* curve, const VekMathPlane& plane) {
  if (VekReportMissing(factory, curve)) return nullptr;
  // The constructor takes a pointer that is not const, hence the cast.
  return new VekCanonicalProjectionCrvSur(factory, configuration, const_cast<VekCurve*>(curve), plane);
}

VekCanonicalProjectionCrvSur* VekCreateCanonicalProjection(VekGeoFactory* factory,
                                                           VekSoftwareConfiguration* configuration,
                                                           const VekCurve* curve, const VekSurface* target) {
  if (VekReportMissing(factory, curve, target)) return nullptr;
  return new VekCanonicalProjectionCrvSur(factory, configuration, const_cast<VekCurve*>(curve),
                                          const_cast<VekSurface*>(target));
}
