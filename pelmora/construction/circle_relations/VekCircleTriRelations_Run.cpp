// How circles by three relations are found: in closed form through points and with a radius, else by the search for
// circles that touch three things.

#include <algorithm>
#include <cmath>

#include "VekGeoFactory.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTangentCircles.h"
#include "VekTangentLineTools.h"
#include "VekTolerance.h"
#include "pelmora/construction/VekCircleTriRelations.h"
#include "pelmora/construction/VekRelationCircleByPoint.h"
#include "pelmora/construction/VekRelationCircleByTangent.h"
#include "pelmora/construction/VekRelationCircleRadius.h"
#include "pelmora/construction/VekRelationCircleTangentCurve.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"

// The places are indexed by slot, not by position in points: with a radius in slot 0, points is
// {1, 2} and the places are place[1] and place[2]. The tangent value -1 matches no slot.
struct VekCircleTriRelations::Given {
  std::vector<int> points, curves;  // slots; points are those without a direction
  int tangent = -1;                 // the slot of the direction
  VekMathPoint2D place[3];          // of each point, and of the direction
  VekMathVector2D direction;
  double radius = 0;
};

static double AngleOf(const VekMathVector2D& v) { return std::atan2(v[1], v[0]); }
static int SignOf(double x) { return (x > 0) - (x < 0); }
// Gives the unit vector a quarter turn counterclockwise: (3, 4) becomes (0.6, 0.8) and then (-0.8,
// 0.6). The argument is a copy, so the caller's vector keeps its length.
static VekMathVector2D LeftOf(VekMathVector2D v) {
  v.Normalize();
  return {-v[1], v[0]};
}

static double GetResolutionAt(const VekSurface* surface, const VekMathPoint2D& place) {
  return VekGetResolutionUV(surface, surface->CreateParam(place[0], place[1]));
}

int VekCircleTriRelations::CountKind(const char* kind) const {
  int n = 0;
  for (int i = 0; i < numberOfRelations_; ++i) n += solver_.GetRelation(i)->IsAKindOf(kind);
  return n;
}

// Chooses by the count of each kind, whatever the order of the slots. A mixture not listed, such
// as two radii and a point, ends as Generic, and so does a relation of none of these kinds.
VekCircleTriRelations::Case VekCircleTriRelations::GetCase() const {
  if (!IsSquare()) return Case::None;
  const int points = CountKind("VekRelationCircleByPoint"), tangents = CountKind("VekRelationCircleByTangent"),
            radii = CountKind("VekRelationCircleRadius"), curves = CountKind("VekRelationCircleTangentCurve");
  if (points == 3) return Case::ByThreePoints;
  if (points == 2 && curves == 1) return Case::OneCurveTwoPoints;
  if (points == 1 && curves == 2) return Case::TwoCurvesOnePoint;
  if (curves == 3) return Case::ThreeCurves;
  if (curves == 1 && tangents == 1 && points == 1) return Case::TanByTan;
  if (tangents == 1 && points == 2) return Case::ByTanByPoint;
  if (tangents == 1 && radii == 1 && points == 1) return Case::ByTanRadius;
  if (curves == 2 && radii == 1) return Case::BiTanRadius;
  if (curves == 1 && points == 1 && radii == 1) return Case::TanPointRadius;
  if (points == 2 && radii == 1) return Case::BiPointRadius;
  return Case::Generic;
}

// Reads three slots without checking the count, so it is for cases where GetCase has recognised
// all three. What is neither direction, point nor radius is then taken as a curve.
VekCircleTriRelations::Given VekCircleTriRelations::GetGiven() const {
  Given given;
  for (int i = 0; i < 3; ++i) {
    const VekMathRelation* const relation = solver_.GetRelation(i);
    if (const auto* byTangent = dynamic_cast<const VekRelationCircleByTangent*>(relation)) {
      byTangent->GetPointAndTangent(given.place[i], given.direction);
      given.tangent = i;
    } else if (const auto* byPoint = dynamic_cast<const VekRelationCircleByPoint*>(relation)) {
      given.place[i] = byPoint->GetPassingPoint();
      given.points.push_back(i);
    } else if (const auto* byRadius = dynamic_cast<const VekRelationCircleRadius*>(relation)) {
      given.radius = byRadius->GetRadius();
    } else {
      given.curves.push_back(i);
    }
  }
  return given;
}

// Returns 0 for VekMathOK and 1 for everything else. Solutions may be present along with a 1, as
// when the search for touching circles gives up midway.
int VekCircleTriRelations::RunOperator() {
  ResetSol();
  const Case kind = GetCase();
  if (!GetFactory() || !VekIsGiven(surface_)) {
    VekOzmnull();
    diagnostic_ = VekMathIllConditionnedSystem;
    return 1;
  }
  if (kind != Case::None && kind != Case::Generic) {
    const Given given = GetGiven();
    for (const VekMathPoint2D& p : given.place) VekRequireFinite(*this, "VekMathPoint2D", p[0], p[1]);
    VekRequireFinite(*this, "VekMathVector2D", given.direction[0], given.direction[1], given.radius);
  }
  switch (kind) {
    case Case::None:
      diagnostic_ = VekMathIllConditionnedSystem;
      break;
    case Case::ByThreePoints:
      diagnostic_ = RunByThreePoints();
      break;
    case Case::BiPointRadius:
      diagnostic_ = RunBiPointRadius();
      break;
    case Case::ByTanByPoint:
      diagnostic_ = RunByTanByPoint();
      break;
    case Case::ByTanRadius:
      diagnostic_ = RunByTanRadius();
      break;
    case Case::Generic:
      diagnostic_ = RunGeneric();
      break;
    default:
      diagnostic_ = RunTouchingCurves(kind);
  }
  return diagnostic_ == VekMathOK ? 0 : 1;
}

// Points on a line, or so near to one that the circle would be larger than any model, have no circle.
VekMathDiagnostic VekCircleTriRelations::RunByThreePoints() {
  const Given given = GetGiven();
  const VekMathVector2D a = given.place[1] - given.place[0], b = given.place[2] - given.place[1],
                        c = given.place[0] - given.place[2];
  const double resolution = GetResolutionAt(surface_, given.place[0]);
  // The circle's radius is the product of the sides over twice the cross product, and must stay
  // below ModelSize. For (0, 0), (4, 0) and (0, 3) the sides are 4, 5 and 3, the cross product is
  // 12 and the radius 60 / 24 = 2.5. Multiplying out avoids a division by zero for points on a
  // line, and the negated test also refuses NaN.
  if (std::min({a.Norm(), b.Norm(), c.Norm()}) < resolution ||
      !(a.Norm() * b.Norm() * c.Norm() < 2 * std::fabs(a ^ b) * GetModelTolerance().ModelSize()))
    return VekMathIllConditionnedSystem;
  AddSurParam(given.place, nullptr, nullptr);
  return VekMathOK;
}

VekMathDiagnostic VekCircleTriRelations::RunBiPointRadius() {
  const Given given = GetGiven();
  const int first = given.points[0], second = given.points[1];
  const VekMathVector2D chord = given.place[second] - given.place[first];
  const double radius = given.radius, distance = chord.Norm();
  const double resolution = GetResolutionAt(surface_, given.place[first]);
  // A chord may exceed the diameter by up to the resolution; height is then set to 0 below instead
  // of taking the root of a negative number. A chord near zero would have no direction for LeftOf.
  if (!(radius > 0) || distance < resolution || distance > 2 * radius + resolution) return VekMathIllConditionnedSystem;
  // The radius may be half the distance, rounded: then there is one circle.
  const double height =
      2 * radius - distance <= resolution ? 0 : std::sqrt(radius * radius - 0.25 * distance * distance);
  // The centres lie on the bisector of the chord. For radius 5 and points 6 apart, height is
  // sqrt(25 - 9) = 4, so they are 4 to either side of the middle. The slot of the radius keeps the
  // angle 0.
  for (const int side : {-1, 1}) {  // of the chord
    const VekMathPoint2D centre = given.place[first] + chord * 0.5 + LeftOf(chord) * (side * height);
    double angles[3] = {0, 0, 0};
    for (const int i : given.points) angles[i] = AngleOf(given.place[i] - centre);
    AddCenterRadius(centre, radius, nullptr, nullptr, angles);
  }
  return VekMathOK;
}

VekMathDiagnostic VekCircleTriRelations::RunByTanByPoint() {
  const Given given = GetGiven();
  const VekMathPoint2D& place = given.place[given.tangent];
  // One of the points is the place of the direction.
  const bool isSecond = given.place[given.points[1]].DistanceTo(place) >= GetResolutionAt(surface_, place);
  const int point = given.points[isSecond ? 1 : 0];
  const VekMathVector2D chord = given.place[point] - place, left = LeftOf(given.direction);
  const double across = left * chord;
  int sides[3] = {0, 0, 0};
  sides[given.tangent] = SignOf(across);
  // These tests come before the division by across, which is zero for a chord along the direction.
  // The product of sides is negative only when one side was asked for and the point lies on the
  // other; a side of 0 accepts either.
  if (chord.Norm() < GetResolutionAt(surface_, place) || chord.IsParallel(given.direction) ||
      sides[given.tangent] * slots_[given.tangent].side < 0)
    return VekMathIllConditionnedSystem;
  // The centre is on the normal at the place, equally far from both points. With place (0, 0),
  // direction (1, 0) and point (2, 2), across is 2 and the squared chord 8, so the centre is (0,
  // 0.5 * 8 / 2) = (0, 2) and the radius 2.
  const VekMathPoint2D centre = place + left * (0.5 * chord.SquareNorm() / across);
  double angles[3];
  std::fill(angles, angles + 3, AngleOf(place - centre));
  angles[point] = AngleOf(given.place[point] - centre);
  AddCenterRadius(centre, centre.DistanceTo(place), nullptr, sides, angles);
  return VekMathOK;
}

VekMathDiagnostic VekCircleTriRelations::RunByTanRadius() {
  const Given given = GetGiven();
  if (!(given.radius > 0)) return VekMathIllConditionnedSystem;
  const VekMathPoint2D& place = given.place[given.tangent];
  for (const int side : {1, -1}) {
    // A side of 0 gives both circles, a positive one only the circle on the left of the direction,
    // a negative one only that on the right.
    if (slots_[given.tangent].side * side < 0) continue;
    const VekMathPoint2D centre = place + LeftOf(given.direction) * (side * given.radius);
    int sides[3] = {0, 0, 0};
    double angles[3];
    sides[given.tangent] = side;
    std::fill(angles, angles + 3, AngleOf(place - centre));
    AddCenterRadius(centre, given.radius, nullptr, sides, angles);
  }
  return VekMathOK;
}

// Turns the relations into contacts for VekFindTangentCircles, then carries each circle's contacts
// back to their slots and stores it in one of the two forms.
VekMathDiagnostic VekCircleTriRelations::RunTouchingCurves(Case kind) {
  const Given given = GetGiven();
  const bool hasRadius = kind == Case::BiTanRadius || kind == Case::TanPointRadius;
  if (hasRadius && !(given.radius > 0)) return VekMathIllConditionnedSystem;
  std::vector<VekCircleContact> contacts;
  std::vector<int> slots;
  for (int i = 0; i < 3; ++i) {
    VekCircleContact contact;
    if (const auto* relation = dynamic_cast<const VekRelationCircleTangentCurve*>(solver_.GetRelation(i))) {
      if (!relation->GetPCurve()) return VekMathIllConditionnedSystem;
      VekRequireFinite(*this, "VekCrvLimits", relation->GetLimits());
      // An empty stretch of curve can't be touched, so the run succeeds with no solutions.
      if (relation->GetLimits().IsEmpty()) return VekMathOK;
      contact.curve = relation->GetPCurve();
      contact.limits = relation->GetLimits();
      contact.side = slots_[i].side;
    } else if (i == given.tangent) {
      contact.point = given.place[i];
      contact.tangent = given.direction;
      contact.side = slots_[i].side;
    } else if (std::find(given.points.begin(), given.points.end(), i) == given.points.end()) {
      contact.radius = given.radius;
    } else if (kind == Case::TanByTan) {
      // The contact of the direction already carries this place. There are then two contacts, and
      // slots tells where each belongs: with the curve in slot 0 and the direction in slot 2 it is
      // {0, 2}.
      continue;  // the place of the direction
    } else {
      contact.point = given.place[i];
    }
    contacts.push_back(contact);
    slots.push_back(i);
  }

  VekTangentCircles found = VekFindTangentCircles(GetFactory(), configuration_.Get(), contacts);
  if (found.hasContinuum) return VekMathIllConditionnedSystem;  // circles beside a family are not all found
  if (kind == Case::ThreeCurves) {                              // one choice of sides after the other
    // The sides act as bits: positive, negative, positive gives 1 + 0 + 4 = 5. The stable sort
    // keeps the order of the search among circles with the same choice.
    const auto choice = [](const VekTangentCircle& circle) {
      return (circle.contacts[0].side > 0) + 2 * (circle.contacts[1].side > 0) + 4 * (circle.contacts[2].side > 0);
    };
    std::stable_sort(found.circles.begin(), found.circles.end(),
                     [&](const auto& a, const auto& b) { return choice(a) < choice(b); });
  }
  for (const VekTangentCircle& circle : found.circles) {
    VekMathPoint2D points[3];
    double params[3] = {0, 0, 0}, angles[3] = {0, 0, 0};
    int sides[3] = {0, 0, 0};
    bool isInside = true;
    for (size_t k = 0; k < slots.size(); ++k) {
      // A radius has no place on the circle, so its slot keeps zeros.
      if (contacts[k].radius > 0) continue;
      const VekTangentCircle::Contact& contact = circle.contacts[k];
      const int i = slots[k];
      points[i] = contact.point;
      angles[i] = AngleOf(contact.point - circle.centre);
      if (contacts[k].curve) params[i] = contact.param.GetParam();
      sides[i] = contact.side;
      isInside = isInside && wideLimits_.IsContaining(surface_->CreateParam(contact.point[0], contact.point[1]),
                                                      GetModelTolerance().Epsg());
    }
    // Contacts outside wideLimits_ rule a circle out only when no radius is given and the curves
    // are fewer than three.
    if (!isInside && !hasRadius && kind != Case::ThreeCurves) continue;
    if (kind == Case::TanByTan) angles[given.points[0]] = angles[given.tangent];
    // Two curves that touch, or a point on a curve, are met at one place: three places are then too few.
    const double resolution = GetResolutionAt(surface_, points[0]);
    const bool areApart = points[0].DistanceTo(points[1]) >= resolution &&
                          points[1].DistanceTo(points[2]) >= resolution &&
                          points[2].DistanceTo(points[0]) >= resolution;
    // Three places define a circle only when they are distinct. A radius has no place, and
    // TanByTan has only two, so these are stored by centre.
    if (hasRadius || kind == Case::TanByTan || !areApart)
      AddCenterRadius(circle.centre, circle.radius, params, sides, angles);
    else
      AddSurParam(points, params, sides);
  }
  return found.gaveUp ? VekMathMaxIteration : VekMathOK;
}

// Relations of the caller's own: any solution of the equations, within the limits.
VekMathDiagnostic VekCircleTriRelations::RunGeneric() {
  double u0, v0, u1, v1;
  limits_.GetExtremities(u0, v0, u1, v1);
  // GetExtremities gives one corner and then the other, while the interval takes the low and high
  // end of each unknown in turn: u, v, radius.
  const double bounds[] = {u0, u1, v0, v1, radiusRange_.GetMin(), radiusRange_.GetMax()};
  int n = 3;
  // A solution holds the centre, the radius, then the relations' own unknowns in slot order. With
  // two curves of one parameter each, n is 5 and the parameters are x[3] and x[4].
  for (int i = 0; i < numberOfRelations_; ++i) n += solver_.GetRelation(i)->GetExteriorDimension();
  VekMathSetOfPointsND found(n);
  const VekMathDiagnostic diagnostic = solver_.Solve(VekMathIntervalND(3, bounds), found, GetModelTolerance());
  if (!VekMathHasResults(diagnostic)) return diagnostic;
  for (int k = 0; k < found.GetNumberOfPoints(); ++k) {
    const double *x = found[k], *exterior = x + 3;
    const VekMathPoint2D centre(x);
    double params[3] = {0, 0, 0}, angles[3] = {0, 0, 0};
    int sides[3] = {0, 0, 0};
    for (int i = 0; i < numberOfRelations_; ++i) {
      const VekMathRelation* const relation = solver_.GetRelation(i);
      // A relation without a place, such as a radius, leaves this at the centre, and its angle
      // becomes atan2(0, 0) = 0.
      VekMathPoint2D place = centre;
      VekMathVector2D tangent;
      if (const auto* byPoint = dynamic_cast<const VekRelationCircleByPoint*>(relation)) {
        place = byPoint->GetPassingPoint();
      } else if (const auto* byTangent = dynamic_cast<const VekRelationCircleByTangent*>(relation)) {
        byTangent->GetPointAndTangent(place, tangent);
      } else if (const auto* byCurve = dynamic_cast<const VekRelationCircleTangentCurve*>(relation)) {
        const VekPCurve* const curve = byCurve->GetPCurve();
        if (VekReportIf(!curve)) return VekMathNullFunction;
        VekSurParam at;
        params[i] = *exterior;
        curve->EvalUV(curve->CreateParam(*exterior), VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &tangent);
        place.SetCoord(at.GetParamU(), at.GetParamV());
      }
      // Advances for every kind, used or not; otherwise the next curve would read another
      // relation's unknown as its parameter.
      exterior += relation->GetExteriorDimension();
      angles[i] = AngleOf(place - centre);
      // The cross product is positive when the centre is left of the tangent: (1, 0) with the
      // centre at (0, 2) from the place gives 2, so the side is 1.
      sides[i] = SignOf(tangent ^ (centre - place));
    }
    AddCenterRadius(centre, x[2], n > 3 ? params : nullptr, sides, angles);
  }
  return diagnostic;
}
