/*
 * Builds the surface swept by straight rules that leave a curve along the normal of its support,
 * or along the mean of the normals of two curves, from start_ to end_. RunOperator takes a forced
 * plane if there is one, else may try a simple surface through FindSimpler, and falls back on a
 * ruled surface from CreateRuled, cut by CutToLengths. The setters must come before the run.
 * Queries after it bring parameters to the leading curve through Carry, and isRuled_ tells them
 * whether U is that parameter or a point must be inverted.
 */
#include "pelmora/extension/VekPCurvesOffset.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactoryProtected.h"
#include "VekIdOf.h"
#include "VekMathAxis.h"
#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathVector2D.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSpecBissectorSurfaceDef.h"
#include "VekSpecSurface.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTimerOf.h"
#include "VekToleranceOf.h"
#include "pelmora/comparison/VekEdgeCurveComputation.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRaiseIntern.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasPrevious = 3, kNewest = 3 };

}  // namespace

// Curves and limits share an index, 0 for the first and 1 for the second; later code picks them by
// leading_ and 1 - leading_.
VekPCurvesOffset::VekPCurvesOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edge,
                                   VekPCurve* first, VekPCurve* second, const VekCrvLimits& onFirst,
                                   const VekCrvLimits& onSecond, double startLength, double endLength)
    : VekGeoOperator(factory),
      configuration_(configuration),
      edge_(edge),
      curves_{first, second},
      limits_{onFirst, onSecond},
      start_(startLength),
      end_(endLength) {}

const VekString* VekPCurvesOffset::GetOperatorId() { return VekIdOf<"VekPCurvesOffset">(); }
VekGeoOpTimer* VekPCurvesOffset::GetTimer() { return VekTimerOf<"VekPCurvesOffset">(); }

void VekPCurvesOffset::SetConstraintsAtExtremities(const VekMathPoint& point, const VekMathVector& normal, short side,
                                                   const VekMathVector* dPoint, const VekMathVector* dNormal) {
  // The two derivatives come together or not at all. With one of them alone the call is reported
  // and the constraint already held for that side stays.
  if (VekReportIf(!dPoint != !dNormal)) return;
  if (side != 0 && side != 1)
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "side", "VekPCurvesOffset::SetConstraintsAtExtremities");
  Constraint constraint{point, normal, {}, {}, dPoint != nullptr};
  if (dPoint) constraint.dPoint = *dPoint, constraint.dNormal = *dNormal;
  constraints_[side] = constraint;
}

static double CheckAngle(double angle, const VekGeoFactory* factory, const char* name) {
  const double margin = VekToleranceOf(factory).AngleEpsilon();
  // Written as a negated range so that NaN is refused too. A value just below 0 by rounding
  // becomes 0, which keeps stored angles non-negative; the record depends on this, as it writes -1
  // for an unset angle.
  if (!(angle >= -margin && angle <= VekPIBY2 + margin))
    VekRaiseIntern(VekGeoOpeInternError::ImpossibleParameter, name);
  return std::max(angle, 0.0);
}
void VekPCurvesOffset::SetAlphaUserG0(double angle) {
  // Relax uses this angle as the allowed gap between the natural normal and the wanted one.
  // Setting it also keeps RunOperator from trying simple surfaces unless canonicalMode_ is 1.
  alphas_[0] = CheckAngle(angle, GetFactory(), "VekPCurvesOffset::SetAlphaUserG0   invalid angle");
}
void VekPCurvesOffset::SetAlphaUserG1(double angle) {
  // Relax loosens an end constraint only if this angle is set, and compares the tangent planes
  // against it.
  alphas_[1] = CheckAngle(angle, GetFactory(), "VekPCurvesOffset::SetAlphaUserG1   invalid angle");
}

void VekPCurvesOffset::SetChoiceOfSurface(int choice) {
  // Choices 1 and 2 ask for the rules of that one curve, 3 for the mean of both; other values fall
  // back to 0, which leaves the decision to RunOperator. chosen_ counts from 0, so choice 2 stores
  // 1.
  choice_ = choice >= 1 && choice <= 3 ? choice : 0;
  if (choice == 1 || choice == 2) chosen_ = choice - 1;
}

void VekPCurvesOffset::ForceSurface(VekSurface* plane, const VekSurLimits& limits) {
  if (VekReportMissing(plane)) return;
  if (!plane->IsATypeOf(VekPlane::kType)) return VekOzmnull();
  // The limits are set on the caller's plane itself, not on a copy.
  plane->SetLimits(limits);
  forced_ = plane;
}

void VekPCurvesOffset::AppendPointsToForceEvalOn(const VekRawColldouble& params) {
  // The collection counts from 1. Repeated calls add to the list instead of replacing it.
  for (int i = 1; i <= params.Size(); ++i) params_.push_back(params[i]);
}

// Returns 1 on each path that does not throw, so whether a surface was made has to be read from
// surface_.
int VekPCurvesOffset::RunOperator() {
  surface_ = forced_;
  isRuled_ = false;
  if (forced_ || VekReportMissing(GetFactory(), curves_[0])) return 1;
  // A null second curve or edge is allowed and means that there is none; a non-null one that fails
  // VekIsGiven ends the run.
  if (VekReportIf((curves_[1] && !VekIsGiven(curves_[1])) || (edge_ && !VekIsGiven(edge_)))) return 1;
  VekRequireFinite(*this, "VekCrvLimits", limits_[0], limits_[1], start_, end_);
  leading_ = choice_ == 2 && curves_[1] ? 1 : 0;
  if (choice_ == 0) chosen_ = leading_;
  // Without a second curve the surface follows the normals of the first, even for choice 3.
  isBisector_ = curves_[1] && (choice_ == 0 || choice_ == 3);
  // GetRule and Carry need the edge to find matching places on the two curves, so a missing one is
  // computed from them. It stays in edge_ afterwards, and a later run uses it again.
  if (isBisector_ && !edge_) {
    const std::unique_ptr<VekEdgeCurveComputation> op(
        VekCreateEdgeCurveComputation(GetFactory(), configuration_.Get(), curves_[0], curves_[1]));
    op->SetLimits(limits_[0], limits_[1]);
    op->Run();
    edge_ = op->GetEdgeCurve();
    if (!edge_) VekRaiseIntern(VekGeoOpeInternError::ImpossiblePCurve, "first");
  }
  // A simple surface cannot be bent to meet end constraints or a point, so by default it is tried
  // when none is asked for. Mode 1 tries it all the same, mode 2 never does, and a choice other
  // than 0 skips it.
  const bool isFree = !constraints_[0] && !constraints_[1] && !through_ && !alphas_[0] && !alphas_[1];
  if (choice_ == 0 && canonicalMode_ != 2 && (isFree || canonicalMode_ == 1)) surface_ = FindSimpler();
  if (VekSurParam place; surface_ && through_ && !surface_->InvertPoint(*through_, place)) {
    // FindSimpler may return one of previous_, which this run did not create; such a surface is
    // given up here but must not be removed from the factory.
    if (std::find(previous_.begin(), previous_.end(), surface_) == previous_.end()) GetFactory()->Remove(surface_);
    surface_ = nullptr;
  }
  if (!surface_) {
    surface_ = CreateRuled();
    isRuled_ = true;
    try {
      // If the cut fails, the new surface is taken out of the factory and surface_ is cleared
      // before the exception goes on.
      CutToLengths();
    } catch (...) {
      GetFactory()->Remove(std::exchange(surface_, nullptr), 1);
      throw;
    }
  }
  return 1;
}

void VekPCurvesOffset::Relax(int orders[2]) const {
  // Order 2 at both ends also guarantees that both constraints exist, which the dereference below
  // relies on.
  if (isBisector_ || !alphas_[1] || orders[0] != 2 || orders[1] != 2) return;
  for (int side = 0; side < 2; ++side) {
    const Constraint& wanted = *constraints_[side];
    const VekCrvLimits& limits = limits_[leading_];
    VekMathPoint point;
    VekMathVector normal, dPoint, dNormal;
    EvalConstraintsData(curves_[leading_], side == 0 ? limits.GetLow() : limits.GetHigh(), point, normal, &dPoint,
                        &dNormal);
    const auto getAngle = [&](double height) {  // between the tangent planes at that height
      // At a given height the rule's point moves by dPoint + dNormal * height as the curve
      // advances, and its cross product with the normal is perpendicular to the tangent plane
      // there. With dPoint (1, 0, 0) and dNormal (0.1, 0, 0), the motion at height 5 is (1.5, 0,
      // 0).
      return (wanted.normal ^ (dPoint + dNormal * height))
          .GetAngleTo(wanted.normal ^ (wanted.dPoint + wanted.dNormal * height));
    };
    if (std::max(getAngle(0), getAngle(end_ - start_)) > *alphas_[1]) continue;
    const VekTolerance& tolerance = GetModelTolerance();
    const bool isThere = point.DistanceTo(wanted.point) <= tolerance.Resolution() &&
                         normal.GetAngleTo(wanted.normal) <= alphas_[0].value_or(tolerance.AngleEpsilon());
    // If the curve already has the wanted point and normal, the constraint is dropped; if not,
    // point and normal are kept and the derivatives given up. The return below means that at most
    // one end is loosened, side 0 being tried first.
    orders[side] = isThere ? 0 : 1;
    return;
  }
}

VekSurface* VekPCurvesOffset::CreateRuled() {
  VekPCurve* first = curves_[leading_];
  // The last argument is the greatest distance from the curve in either direction: lengths -3 and
  // 10 give 10. CutToLengths later trims the surface to the real range.
  auto definition = std::make_unique<VekSpecBissectorSurfaceDef>(
      configuration_.Get(), isBisector_ ? edge_ : nullptr, first, isBisector_ ? curves_[1 - leading_] : nullptr,
      limits_[leading_], isBisector_ ? 0.5 : 0, std::max(std::fabs(start_), std::fabs(end_)));
  if (!params_.empty()) {
    VekRawColldouble params;
    for (const double t : params_) params.Append(t);
    definition->AppendMandatorySamplingPoints(params);
  }
  // When the second curve leads and runs against the first along the edge, the ends trade places,
  // and a constraint given for side 0 goes to end 1 of the definition.
  const bool isReversed = leading_ == 1 && edge_ && edge_->GetOrientation(curves_[0]) != edge_->GetOrientation(first);
  int orders[2];
  for (int side = 0; side < 2; ++side)
    orders[side] = !constraints_[side] ? 0 : constraints_[side]->hasDerivatives ? 2 : 1;
  Relax(orders);
  for (short side = 0; side < 2; ++side) {
    if (orders[side] == 0) continue;
    const Constraint& c = *constraints_[side];
    const short there = isReversed ? 1 - side : side;
    if (orders[side] == 2)
      definition->SetFirstOrderConstraints(there, c.point, c.normal, c.dPoint, c.dNormal);
    else
      definition->SetConstraintsAtExtremities(c.point, c.normal, there);
  }
  if (through_) definition->ForceThroughPoint(*through_);
  VekSurface* made =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory())->CreateSpecSurface(definition.get());
  // The definition is let go once a surface has been made from it; when none comes back, or the
  // call throws, the unique_ptr still deletes it.
  if (made) definition.release();
  return made;
}

VekPCurvesOffset::Rule VekPCurvesOffset::GetRule(double t) const {
  const VekPCurve* first = curves_[leading_];
  const VekCrvParam at = first->CreateParam(t);
  Rule rule;
  // With one curve the rule is the normal of its support. With two, the normal at the matching
  // place of the other curve is added and the sum brought to length 1: (1, 0, 0) and (0, 1, 0)
  // give about (0.707, 0.707, 0). The normals must not be opposite, since the sum is divided by
  // its norm.
  EvalConstraintsData(first, at, rule.point, rule.direction, nullptr, nullptr);
  if (!isBisector_) return rule;
  VekCrvParam there;
  VekMathPoint unused;
  VekMathVector other;
  edge_->GetEquivalentParam(at, first, curves_[1 - leading_], there);
  EvalConstraintsData(curves_[1 - leading_], there, unused, other, nullptr, nullptr);
  rule.direction = rule.direction + other;
  rule.direction = rule.direction * (1 / rule.direction.Norm());
  return rule;
}

// Places of the leading curve that miss no notch in a short arc or patch of either curve.
std::vector<double> VekPCurvesOffset::SpreadRules(double low, double high, int count) const {
  std::vector<double> places = VekSpreadOverArcs(curves_[leading_], low, high, count);
  if (!isBisector_) return places;
  const VekPCurve* const other = curves_[1 - leading_];
  const VekCrvLimits& limits = limits_[1 - leading_];
  // Places of the other curve are carried over to the leading one, and those at or beyond its ends
  // are left out.
  for (const double t : VekSpreadOverArcs(other, limits.GetLowParam(), limits.GetHighParam(), 1))
    if (const double at = Carry(other->CreateParam(t), other); at > low && at < high) places.push_back(at);
  // Carried places come in no useful order, and unique compares neighbours, so the sort must come
  // first. Over a range of 10, places closer than 1e-8 count as one.
  std::sort(places.begin(), places.end());
  const double same = 1e-9 * (high - low);
  places.erase(std::unique(places.begin(), places.end(), [&](double a, double b) { return b - a <= same; }),
               places.end());
  return places;
}

// A plane, cylinder or extruded curve that holds all rules.
VekSurface* VekPCurvesOffset::FindSimpler() const {
  // Planes are tried first, then surfaces with parallel rules; null means that neither fits and
  // the caller needs a ruled surface. The result may be a surface of previous_ instead of a new
  // one.
  constexpr int kRules = 64;
  const double resolution = GetModelTolerance().Resolution();
  double low, high;
  limits_[leading_].GetExtremities(low, high);
  std::vector<VekMathPoint> points;
  const Rule first = GetRule(low);
  double turn = 0;
  for (const double t : SpreadRules(low, high, kRules)) {
    const Rule rule = GetRule(t);
    // A rule is straight, so if both its ends are close to a plane, the whole rule is.
    points.push_back(rule.point + rule.direction * start_);
    points.push_back(rule.point + rule.direction * end_);
    turn = std::max(turn, (rule.direction - first.direction).Norm());
  }
  VekMathPoint o;
  VekMathVector d1, d2, d3;
  int kind;
  double distance;
  // Kind 2 is taken as a plane through o spanned by d1 and d2. The fit must hold to a fifth of the
  // resolution.
  if (VekMathSetOfPoints(points.data(), static_cast<int>(points.size()))
              .ComputeAffineSupport(0.2 * resolution, o, d1, d2, d3, kind, distance) == 0 &&
      kind == 2) {
    // A known plane that holds the points is returned before a new one is made. It may miss them
    // by the full resolution, five times what the fit allows.
    for (VekSurface* known : previous_) {
      if (!VekIsGiven(known) || !known->GetBasicSurface()->IsATypeOf(VekPlane::kType)) continue;
      VekMathVector normal;
      known->EvalNormal(known->CreateParam(0, 0), normal);
      const VekMathPoint origin = known->EvalPoint(known->CreateParam(0, 0));
      if (std::all_of(points.begin(), points.end(),
                      [&](const VekMathPoint& p) { return std::fabs((p - origin) * normal) <= resolution; }))
        return known;
    }
    return GetFactory()->CreatePlane(VekMathPlane(o, d1, d2));
  }
  // The change of direction times the longest length is about the shift of a rule's far end. With
  // a resolution of 0.001 the bound is 0.0002: a turn of 1e-6 over length 100 shifts by 0.0001 and
  // passes, while 1e-5 shifts by 0.001 and does not.
  if (turn * std::max(std::fabs(start_), std::fabs(end_)) > 0.2 * resolution) return nullptr;
  VekPCurve* profile = curves_[leading_];
  const std::unique_ptr<VekMathCurve> shape(profile->HasMathCurve() ? profile->CreateMathCurve() : nullptr);
  if (const auto* circle = dynamic_cast<const VekMathCircle*>(shape.get())) {
    VekMathVector x, y;
    circle->GetDirections(x, y);
    // This is the cosine between the circle's normal and the rules, positive when they point the
    // same way.
    const double side = (x ^ y) * first.direction;
    constexpr double kParallel = 1e-12;     // of the cosine to 1
    if (std::fabs(side) > 1 - kParallel) {  // a turn about the rules: the third axis runs along them
      const double a0 = circle->ConvertParamToAngle(low), a1 = circle->ConvertParamToAngle(high);
      // When the rules point against the circle's normal, y is flipped to keep the axes
      // right-handed. Angles then change sign and their bounds trade places: 0.5 to 2 becomes -2
      // to -0.5.
      return GetFactory()->CreateCylinder(VekMathAxis(circle->GetCenter(), x, side > 0 ? y : y * -1.0, first.direction),
                                          circle->GetRadius(), start_, end_, side > 0 ? a0 : -a1, side > 0 ? a1 : -a0);
    }
  }
  // The rules are parallel but the profile is no circle square to them, so the curve is extruded
  // along the first rule.
  return GetFactory()->CreateTabulatedCylinder(profile, limits_[leading_], VekMathDirection(first.direction), start_,
                                               end_);
}

void VekPCurvesOffset::CutToLengths() {
  if (!surface_) return;
  double u0, v0, u1, v1;
  surface_->GetLimits().GetExtremities(u0, v0, u1, v1);
  // U keeps its range along the leading curve, while V becomes the distance along the rules.
  const VekSurLimits limits(u0, start_, u1, end_, surface_->GetParamReference());
  surface_->GetBasicSurface()->SetLimits(limits);  // which holds rules of any length
  surface_->SetLimits(limits);
}

uchar VekPCurvesOffset::IsLengthValid(double start, double end) {
  // The new lengths are stored and a ruled surface is cut to them even when the answer is 0. The
  // other kinds of surface are neither cut nor tested.
  start_ = start, end_ = end;
  if (!isRuled_) return 1;
  CutToLengths();
  double u0, v0, u1, v1;
  surface_->GetLimits().GetExtremities(u0, v0, u1, v1);
  // Neighbouring rules are still neighbours at their far ends.
  constexpr int kRules = 100;
  // U on a ruled surface is the parameter of the leading curve, so its bounds can be passed as
  // places of that curve.
  const std::vector<double> rules = SpreadRules(u0, u1, kRules);
  const auto at = [&](size_t i, double v) { return surface_->EvalPoint(surface_->CreateParam(rules[i], v)); };
  for (size_t i = 1; i < rules.size(); ++i)
    if ((at(i, start) - at(i - 1, start)) * (at(i, end) - at(i - 1, end)) < 0) return 0;
  return 1;
}

double VekPCurvesOffset::Carry(const VekCrvParam& param, const VekPCurve* curve) const {
  const VekPCurve* const leading = curves_[leading_];
  // The leading curve's parameter needs no conversion. For the other curve the edge gives the
  // match, and without an edge the nearest point on the leading curve stands in for it.
  if (curve == leading) return param.GetParam();
  VekCrvParam there = param;
  if (edge_) {
    edge_->GetEquivalentParam(param, curve, leading, there);
    return there.GetParam();
  }
  // The search is created without being run, so that the limits can be set first and the answer
  // stays on the used part of the leading curve.
  const std::unique_ptr<VekDistanceMinPtCrv> nearest(
      VekCreateDistanceMin(GetFactory(), configuration_.Get(), curve->EvalPoint(param), leading, VekSkillUnrun));
  nearest->SetLimits(limits_[leading_]);
  nearest->Run();
  return nearest->GetParam().GetParam();
}

void VekPCurvesOffset::GetSurParamFromCrvParam(const VekCrvParam& param, const VekPCurve* curve,
                                               VekSurParam& on) const {
  if (VekReportMissing(surface_, curve)) return;
  if (isRuled_) {
    double u0, v0, u1, v1;
    surface_->GetMaxLimits().GetExtremities(u0, v0, u1, v1);
    // V = 0 lies on the curve itself. The clamp takes up small overshoots from the conversion:
    // with u1 = 10, a carried 10.0000001 becomes 10.
    on = surface_->CreateParam(std::clamp(Carry(param, curve), u0, u1), 0);
  } else if (!Invert(Carry(param, curve), on)) {
    VekRaiseIntern(VekGeoOpeInternError::ImpossiblePCurve, "first");
  }
}

// A place of the leading curve, which lies on the surface up to rounding. On the seam of a closed surface it is
// reported on the side from which the curve arrives.
bool VekPCurvesOffset::Invert(double t, VekSurParam& on) const {
  const VekPCurve& curve = *curves_[leading_];
  // False means that the point could not be found on the surface; later failures in here keep the
  // first answer and return true.
  if (!surface_->InvertPoint(curve.EvalPoint(curve.CreateParam(t)), on)) return false;
  if (!surface_->IsClosedU()) return true;
  double u0, v0, u1, v1, low, high;
  surface_->GetLimits().GetExtremities(u0, v0, u1, v1);
  limits_[leading_].GetExtremities(low, high);
  const double u = on.GetParamU(), epsg = GetModelTolerance().Epsg();
  // Farther than epsg from both U bounds the point is not on the seam, and its U is unambiguous.
  if (u - u0 > epsg && u1 - u > epsg) return true;
  constexpr double kStep = 1e-2;
  // A second point is taken one hundredth of the range further inside the curve: with limits 0 and
  // 10, t = 0 looks at 0.1 and t = 10 at 9.9. The half of the U range it falls in decides which
  // bound is reported.
  const double inside = t + (t < (low + high) / 2 ? kStep : -kStep) * (high - low);
  VekSurParam near;
  if (!surface_->InvertPoint(curve.EvalPoint(curve.CreateParam(inside)), near)) return true;
  on = surface_->CreateParam(near.GetParamU() < (u0 + u1) / 2 ? u0 : u1, on.GetParamV());
  return true;
}

void VekPCurvesOffset::GetUVBox(const VekPCurve* curve, const VekCrvLimits& limits, VekSurLimits& box) const {
  if (VekReportMissing(surface_, curve)) return;
  // The box spans the images of the two ends, not of places between them. On a ruled surface both
  // have V = 0, so ends at U 7 and 2 give a box from 2 to 7 with no height.
  VekSurParam low, high;
  GetSurParamFromCrvParam(limits.GetLow(), curve, low);
  GetSurParamFromCrvParam(limits.GetHigh(), curve, high);
  double u[2], v[2];
  low.GetParams(u[0], v[0]), high.GetParams(u[1], v[1]);
  // The curve may run against U or V, so the values are put in order first.
  box = VekSurLimits(std::min(u[0], u[1]), std::min(v[0], v[1]), std::max(u[0], u[1]), std::max(v[0], v[1]),
                     surface_->GetParamReference());
}

VekPLine* VekPCurvesOffset::CreateRuleLine(const VekCrvParam& param, const VekPCurve* curve) {
  if (VekReportMissing(surface_, curve)) return nullptr;
  const double t = Carry(param, curve);
  VekSurParam ends[2];
  if (isRuled_) {
    // On a ruled surface a rule is a line of constant U, with V running over the lengths.
    ends[0] = surface_->CreateParam(t, start_), ends[1] = surface_->CreateParam(t, end_);
  } else {
    // Other surfaces have parameters of their own, so the ends of the rule are computed in space
    // and inverted. If either end is not found, there is no line.
    const Rule rule = GetRule(t);
    if (!surface_->InvertPoint(rule.point + rule.direction * start_, ends[0]) ||
        !surface_->InvertPoint(rule.point + rule.direction * end_, ends[1]))
      return nullptr;
  }
  return GetFactory()->CreatePLine(ends[0], ends[1], surface_);
}

VekPLine* VekPCurvesOffset::CreateRuleLine(const VekCrvParam& param, const VekPCurve* curve, VekCrvParam& start,
                                           VekCrvParam& end) {
  // start and end receive the line's own parameters at its two ends; they are left unset if no
  // line can be made.
  VekPLine* const line = CreateRuleLine(param, curve);
  if (!line) return nullptr;
  VekSurParam ends[2];
  line->GetStartPoint(ends[0]), line->GetEndPoint(ends[1]);
  line->InvertSurParam(ends[0], start), line->InvertSurParam(ends[1], end);
  return line;
}

int VekPCurvesOffset::GetOrientation(const VekPCurve* curve) const {
  if (VekReportMissing(surface_, curve)) return 0;
  double low, high;
  // The comparison serves as an index: 1 for the second curve, 0 otherwise.
  limits_[curve == curves_[1]].GetExtremities(low, high);
  const VekCrvParam middle = curve->CreateParam((low + high) / 2);
  VekMathPoint point;
  VekMathVector onFace, onResult, along, unused;
  EvalConstraintsData(curve, middle, point, onFace, &along, &unused);
  VekSurParam on;
  GetSurParamFromCrvParam(middle, curve, on);
  surface_->EvalNormal(on, onResult);
  // The sign tells on which side the result's normal lies at the middle of the curve. A tangent
  // (1, 0, 0) and a face normal (0, 0, 1) give (0, -1, 0), so a result normal of (0, -1, 0) yields
  // 1. Products within 1e-12 of zero yield 0.
  const double side = (along ^ onFace) * onResult;
  return side > 1e-12 ? 1 : side < -1e-12 ? -1 : 0;
}

void VekPCurvesOffset::EvalConstraintsData(const VekPCurve* curve, const VekCrvParam& param, VekMathPoint& point,
                                           VekMathVector& normal, VekMathVector* dPoint, VekMathVector* dNormal) {
  if (VekReportMissing(curve)) return;
  const VekSurface* support = curve->GetSurface();
  VekSurParam place;
  VekMathVector2D along;
  curve->EvalUV(param, VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &along);
  // Derivatives are computed when both outputs are passed; with just one of them, it stays
  // unfilled.
  const int order = dPoint && dNormal ? 1 : 0;
  double jet[9], turn[9] = {};
  support->EvalJet(place.GetPatchU(), place.GetPatchV(), place.GetParamU(), place.GetParamV(), order, jet);
  support->EvalNormalJet(place.GetPatchU(), place.GetPatchV(), place.GetParamU(), place.GetParamV(), order, turn);
  point = VekMathPoint(jet[0], jet[1], jet[2]);
  normal = VekMathVector(turn[0], turn[1], turn[2]);
  if (order == 0) return;
  // The arrays hold the value, then the U derivative, then the V derivative, three numbers apiece.
  // The chain rule weights them by the curve's speed in UV: derivatives (1, 0, 0) and (0, 1, 0)
  // with speed (2, 3) give (2, 3, 0).
  const auto chain = [&](const double* d) {
    return VekMathVector(d[3], d[4], d[5]) * along[0] + VekMathVector(d[6], d[7], d[8]) * along[1];
  };
  *dPoint = chain(jet), *dNormal = chain(turn);
}

void VekPCurvesOffset::ComputeConstraintWeights(VekEdgeCurve* const edges[2], VekPointOnEdgeCurve* const starts[2],
                                                VekPointOnEdgeCurve* const ends[2], double weights[2]) {
  if (VekReportMissingItems(2, edges, starts, ends, weights)) return;
  double lengths[2];
  for (int i = 0; i < 2; ++i) {
    if (VekReportMissing(edges[i], starts[i], ends[i])) return;
    VekCrvParam from, to;
    starts[i]->GetParam(from);
    ends[i]->GetParam(to);
    const VekMathPoint middle = edges[i]->EvalPoint(edges[i]->CreateParam((from.GetParam() + to.GetParam()) / 2));
    // The length of an edge is estimated by two chords that meet at the middle parameter.
    lengths[i] = edges[i]->EvalPoint(from).DistanceTo(middle) + edges[i]->EvalPoint(to).DistanceTo(middle);
  }
  // Each edge gets the other's share, so the shorter weighs more: lengths 1 and 3 give 0.75 and
  // 0.25. The sum of the lengths must not be zero.
  for (int i = 0; i < 2; ++i) weights[i] = lengths[1 - i] / (lengths[0] + lengths[1]);
}

void VekPCurvesOffset::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), "") << "\n";
  for (const int i : {0, 1})
    if (curves_[i])
      out << " PCurve " << i + 1 << " = " << VekGeoOpDebug::StringForID(curves_[i]) << "\n Limits on PC" << i + 1
          << " =  ( " << limits_[i].GetLowParam() << " , " << limits_[i].GetHighParam() << " ) \n";
  if (edge_) out << " Edge Curve = " << VekGeoOpDebug::StringForID(edge_) << "\n";
  out << " StartLength = " << start_ << "\n EndLength   = " << end_ << "\n";
  if (choice_ == 3) out << " Choix impose de creer une surface bissectrice \n";
  if (choice_ == 1 || choice_ == 2)
    out << " Choix impose de creer une surface directionnelle sur la PCurve " << choice_ << "\n";
  for (size_t k = 0; k < previous_.size(); ++k)
    if (previous_[k])
      out << "Surface " << VekGeoOpDebug::StringForID(previous_[k]) << " Numero = " << static_cast<int>(k) + 1 << "\n";
  // Generic in its argument, because points and vectors are both printed by index.
  const auto tell = [&](const char* name, const auto& v) {
    out << name << " = ( " << v[0] << " , " << v[1] << " , " << v[2] << " )\n";
  };
  for (const int side : {0, 1}) {
    if (!constraints_[side]) continue;
    const Constraint& constraint = *constraints_[side];
    out << "Contraintes sur l'extremite " << side << "\n";
    tell("   Point", constraint.point);
    tell(constraint.hasDerivatives ? "   Normale" : "   Vecteur", constraint.normal);
    if (!constraint.hasDerivatives) continue;
    tell("   Derivee Point", constraint.dPoint);
    tell("   Derivee Normale", constraint.dNormal);
  }
  const char* const meanings[] = {
      " Angle max. assurant le respect de la jointivite G0 le long de la normale a la PCurve : ",
      " Angle max. assurant le respect de la jointivite G0 apres offset : "};
  for (const int k : {0, 1})
    if (alphas_[k])
      out << "\n *** Mode Alpha User G" << k << " : ON \n"
          << meanings[k] << "\n   AlphaUser G" << k << " = " << *alphas_[k]
          << " radians ( = " << *alphas_[k] * 180 / VekPI << " degres ) \n";
  if (canonicalMode_ != 0) out << "\n TryToMakeCanonicalIfPossible = " << canonicalMode_ << "\n";
  for (size_t k = 0; k < params_.size(); ++k)
    out << "\n PointsToForceEvalOn[ " << static_cast<int>(k) + 1 << "] = " << params_[k];
  out << "\n";
}
void VekPCurvesOffset::DumpOutput(VekOzmOutput& out) {
  if (!surface_) return;
  // The forced case is tested first, as a forced surface is itself a plane and would otherwise be
  // printed as one.
  const char* const kind = forced_                                            ? "ForcedSurface"
                           : surface_->IsATypeOf(VekPlane::kType)             ? "Plane"
                           : surface_->IsATypeOf(VekCylinder::kType)          ? "Cylinder"
                           : surface_->IsATypeOf(VekTabulatedCylinder::kType) ? "TabCyl"
                           : isBisector_                                      ? "BisectorSurface"
                                                                              : "DirectionalSurface";
  out << " Type de surface creee = " << kind << "\n Surface = " << VekGeoOpDebug::StringForID(surface_) << "\n";
}

// --- Record and replay

void VekPCurvesOffset::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  const bool hasSecond = curves_[1] != nullptr, hasEdge = edge_ != nullptr, isForced = forced_ != nullptr;
  stream.WriteBoolean(hasSecond, "HasSecond");
  stream.WriteBoolean(hasEdge, "HasEdge");
  stream.WriteBoolean(isForced, "IsForced");
  // Read finds the geometry by position: first curve, second curve, edge, forced plane, then the
  // previous surfaces. Absent items take no place, which is why the flags are written before.
  std::vector<VekGeometry*> inputs{curves_[0]}, previous;
  for (VekSurface* known : previous_)
    if (VekIsGiven(known)) previous.push_back(known);
  // Surfaces that are not given were dropped above, so the count agrees with what is written.
  stream.WriteLong(static_cast<int>(previous.size()), "NbPrevious");
  if (hasSecond) inputs.push_back(curves_[1]);
  if (hasEdge) inputs.push_back(edge_);
  if (isForced) inputs.push_back(forced_);
  inputs.insert(inputs.end(), previous.begin(), previous.end());
  stream.WriteGeometryZ9(inputs.data(), static_cast<int>(inputs.size()), "InputGeometry");
  // Six values are written in every case; the second pair stays 0 when there is no second curve.
  double values[6] = {0, 0, 0, 0, start_, end_};
  limits_[0].GetExtremities(values[0], values[1]);
  if (hasSecond) limits_[1].GetExtremities(values[2], values[3]);
  stream.WriteDouble(values, 6, "Limits");
  stream.WriteLong(choice_, "Choice");
  stream.WriteShort(canonicalMode_);
  for (const auto& constraint : constraints_) {
    stream.WriteShort(static_cast<short>(!constraint ? 0 : constraint->hasDerivatives ? 2 : 1));
    if (!constraint) continue;
    stream.WritePoint(constraint->point, "Point");
    // The three vectors are written for order 1 too, so the reader can take a fixed number of
    // them.
    for (const VekMathVector* vector : {&constraint->normal, &constraint->dPoint, &constraint->dNormal}) {
      const double coordinates[] = {(*vector)[0], (*vector)[1], (*vector)[2]};
      stream.WriteDouble(coordinates, 3, "Vector");
    }
  }
  // An unset angle is written as -1, a value that CheckAngle never lets through.
  for (const auto& alpha : alphas_) stream.WriteDouble(alpha.value_or(-1), "Alpha");
  stream.WriteBoolean(through_.has_value(), "HasPoint");
  if (through_) stream.WritePoint(*through_, "Point");
  stream.WriteLong(static_cast<int>(params_.size()), "Params");
  for (const double param : params_) stream.WriteDouble(param, "Param");
}
VekOzmOperator* VekPCurvesOffset::Read(VekOzmStream& stream, short version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const bool hasSecond = stream.Read<bool>();
  const bool hasEdge = stream.Read<bool>();
  const bool isForced = stream.Read<bool>();
  // Records older than version 3 have no such count, and reading one would take bytes of the next
  // item.
  const int previous = version >= kHasPrevious ? stream.ReadCount(1, "NbPrevious") : 0;
  // With a second curve and an edge but no forced plane this is 3, so the previous surfaces start
  // at index 3.
  const int others = 1 + (hasSecond != 0) + (hasEdge != 0) + (isForced != 0);
  VekScaledInput input(stream, "InputGeometry", "VekPCurvesOffset", others + previous);
  const double ratio = input.GetRatio();
  double values[6];
  stream.ReadDouble(values, 6, "Limits");
  // Lengths and curve limits are both brought to the scale of the present factory.
  for (double& value : values) value *= ratio;
  const int choice = stream.Read<int>();
  const short mode = stream.Read<short>();
  if (!input.geometry) return nullptr;
  auto* first = VekReadAs<VekPCurve>(input.all[0]);
  auto* second = hasSecond ? VekReadAs<VekPCurve>(input.all[1]) : nullptr;
  // The edge follows the second curve if there is one, so its index is 2 or 1.
  auto* edge = hasEdge ? VekReadAs<VekEdgeCurve>(input.all[1 + (hasSecond != 0)]) : nullptr;
  auto op = std::make_unique<VekPCurvesOffset>(
      input.factory, configuration, edge, first, second, VekCrvLimits(values[0], values[1], first->GetParamReference()),
      second ? VekCrvLimits(values[2], values[3], second->GetParamReference()) : VekCrvLimits(), values[4], values[5]);
  op->SetChoiceOfSurface(choice);
  op->SetTryToMakeCanonicalIfPossible(mode);
  for (short side = 0; side < 2; ++side) {
    const short order = stream.Read<short>();
    if (order == 0) continue;
    VekMathPoint point;
    stream.ReadPoint(point, "Point");
    VekMathVector vectors[3];
    for (VekMathVector& vector : vectors) {
      double coordinates[3];
      stream.ReadDouble(coordinates, 3, "Vector");
      vector = VekMathVector(coordinates);
    }
    // The normal's derivative is a change per unit of length, so it shrinks as lengths grow: a
    // ratio of 10 leaves a tenth. The normal and the point's derivative, a length per length, need
    // no scaling.
    vectors[2] = vectors[2] / ratio;  // of a direction along a length
    op->SetConstraintsAtExtremities(VekMathPoint(point[0] * ratio, point[1] * ratio, point[2] * ratio), vectors[0],
                                    side, order == 2 ? &vectors[1] : nullptr, order == 2 ? &vectors[2] : nullptr);
  }
  double alphas[2];
  for (double& alpha : alphas) stream.ReadDouble(alpha, "Alpha");
  // Negative values stand for unset angles and must not reach the setters, which refuse them.
  if (alphas[0] >= 0) op->SetAlphaUserG0(alphas[0]);
  if (alphas[1] >= 0) op->SetAlphaUserG1(alphas[1]);
  const bool hasPoint = stream.Read<bool>();
  if (hasPoint) {
    VekMathPoint point;
    stream.ReadPoint(point, "Point");
    op->ForceThroughPoint(VekMathPoint(point[0] * ratio, point[1] * ratio, point[2] * ratio));
  }
  for (int left = stream.ReadCount(sizeof(double), "Params"); left > 0; --left) {
    const double param = stream.Read<double>();
    // These are parameters of the curve, scaled like its limits above.
    op->params_.push_back(param * ratio);
  }
  if (isForced) {
    // The forced plane is the last item before the previous surfaces. It is given its own limits
    // again, so they do not change.
    auto* plane = VekReadAs<VekSurface>(input.all[others - 1]);
    op->ForceSurface(plane, plane->GetLimits());
  }
  for (int i = 0; i < previous; ++i) op->SetPreviousSurface(VekReadAs<VekSurface>(input.all[others + i]));
  return input.HandOver(std::move(op));
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekPCurvesOffset(VekOzmStream& stream, short, short version) {
  return VekPCurvesOffset::Read(stream, version);
}
// The newest version number is registered here, so a change of the record's layout has to raise
// kNewest and teach Read the difference.
static const VekReplayLoader loader("VekPCurvesOffset", &VekLoadVekPCurvesOffset, kNewest);

void VekPCurvesOffset::WriteOutput(VekOzmStream& stream) {
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.AddSurface(surface_);
  pack.Stream(stream);
}
uchar VekPCurvesOffset::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
  recorded.UnStream(stream, VekGeometryPack::XScaleReference);
  present.AddSurface(surface_);
  // Compares the recorded surface with the one made now, and returns 1 when the check is OK.
  return present.Compare(&recorded, &out) == VekCheckOK;
}

VekPCurvesOffset* CreatePCurvesOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      const VekEdgeCurve* edge, const VekPCurve* first, const VekPCurve* second,
                                      const VekCrvLimits& onFirst, const VekCrvLimits& onSecond, double startLength,
                                      double endLength) {
  // The operator is returned without having been run, which leaves the caller, who now holds it,
  // time to call the setters. Inputs that are not given are turned into null pointers, the form in
  // which RunOperator takes an absent second curve or edge.
  return new VekPCurvesOffset(factory, configuration, const_cast<VekEdgeCurve*>(VekGivenOrNull(edge)),
                              const_cast<VekPCurve*>(VekGivenOrNull(first)),
                              const_cast<VekPCurve*>(VekGivenOrNull(second)), onFirst, onSecond, startLength,
                              endLength);
}
