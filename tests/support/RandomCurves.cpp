/*
 * Draws random curves and surfaces by the name of their kind, with one seeded generator as the
 * source of all numbers, so the order of the calls decides the result as much as the seed does. A
 * request goes through Insist, which repeats a single attempt until it yields an object. An
 * attempt draws a random frame, scales its lengths by size_ and hands them to the factory. A name
 * such as "p-line on cone" takes two steps: a random surface first, then a curve laid out in its
 * parameter rectangle.
 */
#include "RandomCurves.h"

#include <cmath>
#include <stdexcept>

#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathAxis2D.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPCurveEquation.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSimCurve.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"

namespace {

// Surface compares against these names, and one that it doesn't know ends in its NURBS code. A new
// name therefore needs a branch there as well.
const std::vector<std::string> kSurfaces = {"plane", "cylinder", "cone",   "sphere",
                                            "torus", "NURBS",    "offset", "revolution"};
// MakeOnSurface tests for all but the last of these, which is what remains when no other name
// matches.
const std::vector<std::string> kOnSurface = {"p-line", "p-circle", "p-ellipse", "p-spline", "p-NURBS", "p-equation"};

}  // namespace

RandomCurves::RandomCurves(VekGeoFactory* factory, unsigned seed, double size, const VekMathPoint& centre)
    : factory_(factory), random_(seed), size_(size), centre_(centre) {}

// The list is built on the first call and then shared. It holds 12 free kinds, 8 * 6 = 48 pairs of
// curve and surface, and 2 composed kinds, 62 in all.
const std::vector<std::string>& RandomCurves::Kinds() {
  static const std::vector<std::string> kinds = [] {
    std::vector<std::string> all = {"line",  "circle",         "ellipse",    "parabola",     "hyperbola", "helix",
                                    "NURBS", "rational NURBS", "long NURBS", "closed NURBS", "spline",    "sim curve"};
    // The " on " between the names is what TryMake searches for to take them apart again, so both
    // places must agree.
    for (const std::string& surface : kSurfaces)
      for (const std::string& curve : kOnSurface) all.push_back(curve + " on " + surface);
    all.push_back("merged curve"), all.push_back("int curve");
    return all;
  }();
  return kinds;
}

const std::vector<std::string>& RandomCurves::SurfaceKinds() { return kSurfaces; }
const std::vector<std::string>& RandomCurves::OnSurfaceKinds() { return kOnSurface; }

// Each coordinate is drawn on its own, so the points fill a box with half side r, not a ball. With
// isFlat_ the third offset is 0 and the point stays at the height of the centre.
VekMathPoint RandomCurves::Point(double reach) {
  const double r = reach * size_;
  const VekMathVector way(Number(-r, r), Number(-r, r), isFlat_ ? 0 : Number(-r, r));
  return centre_ + way;
}

// Normally distributed components favour no direction, whereas uniform ones would crowd towards
// the corners of a cube. The distribution is local, so no state but that of random_ passes from
// one call to the next.
VekMathVector RandomCurves::Direction() {
  std::normal_distribution<double> normal;
  VekMathVector v(normal(random_), normal(random_), isFlat_ ? 0 : normal(random_));
  v.Normalize();
  return v;
}

// Gives a right-handed frame of unit vectors. The cross product of two random directions is as
// long as the sine of their angle, hence the second Normalize. With isFlat_, x = (1, 0, 0) gives y
// = (0, 1, 0), so x and y stay in the horizontal plane and the third axis points straight up.
VekMathAxis RandomCurves::Axis() {
  const VekMathVector x = Direction();
  VekMathVector y = isFlat_ ? VekMathVector(0, 0, 1) ^ x : x ^ Direction();
  y.Normalize();
  return VekMathAxis(Point(0.5), x, y, x ^ y);
}

// The factory may refuse a set of numbers and return null. Each new try draws fresh numbers, since
// random_ has moved on, and after 100 failures the caller gets an exception instead of a null
// pointer.
template <class Try>
auto RandomCurves::Insist(const std::string& kind, Try once) {
  for (int i = 0; i < 100; ++i)
    if (auto* made = once()) return made;
  throw std::logic_error("no " + kind);
}

// For a curve on a surface a retry draws a new surface as well, unlike MakeOn, which keeps the one
// it was given.
VekCurve* RandomCurves::Make(const std::string& kind) {
  return Insist(kind, [&] { return TryMake(kind); });
}

VekSurface* RandomCurves::MakeSurface(const std::string& kind) {
  return Insist(kind, [&] { return Surface(kind); });
}

VekCurve* RandomCurves::MakeOn(const std::string& kind, VekSurface* surface) {
  return Insist(kind, [&] { return MakeOnSurface(kind, surface); });
}

// One attempt, which may return null. The frame and the angles are drawn before the kind is looked
// at, so moving those draws changes what a seed gives for the free kinds. A name without a branch
// ends in the NURBS code at the bottom.
VekCurve* RandomCurves::TryMake(const std::string& kind) {
  if (const size_t on = kind.find(" on "); on != std::string::npos) {
    // The separator has 4 characters: in "p-line on plane" it is found at 6, so the surface is the
    // text from 10 and the curve the first 6 characters.
    VekSurface* surface = Surface(kind.substr(on + 4));
    return surface ? MakeOnSurface(kind.substr(0, on), surface) : nullptr;
  }
  const double s = size_;
  const VekMathAxis axis = Axis();
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  const VekMathPlane plane(axis.GetOrigin(), x, y);
  // One in three arcs is a full turn. The start lies on either side of 0, so arcs may run across
  // the angle 0 or beyond a full turn.
  const double a0 = Number(-4, 4), turn = Integer(0, 2) == 0 ? Vek2PI : Number(0.1, Vek2PI);
  if (kind == "line") return factory_->CreateLine(Point(), Point());
  if (kind == "circle") return factory_->CreateCircle(Number(0.02, 1) * s, plane, a0, a0 + turn);
  if (kind == "ellipse") return factory_->CreateEllipse(s, Number(0.02, 1) * s, plane, a0, a0 + turn);
  if (kind == "parabola")
    return factory_->CreateParabola(Number(0.02, 1) * s, plane, -Number(0, 1) * s, Number(0.05, 1) * s);
  // As with the parabola, the lower bound is not above 0 and the upper one is positive, so the
  // range can't be empty or reversed.
  if (kind == "hyperbola")
    return factory_->CreateHyperbola(Number(0.05, 0.5) * s, Number(0.05, 0.5) * s, plane, -Number(0, 2),
                                     Number(0.1, 2));
  if (kind == "helix")
    return factory_->CreateHelix(axis, axis.GetOrigin() + x * (Number(0.05, 0.5) * s), Number(0.02, 0.5) * s, a0,
                                 a0 + Number(0.5, 40), Integer(0, 1) ? Number(0, 0.3) : 0);
  // The base curve comes from a second call with a frame of its own. It is an ellipse or a NURBS,
  // so the recursion goes one level deep.
  if (kind == "sim curve") {
    VekCurve* line = TryMake(Integer(0, 1) ? "ellipse" : "NURBS");
    return line ? VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSimCurve(line) : nullptr;
  }
  if (kind == "merged curve") {  // a line in space, and on a plane
    // Both lines share this length and start at the origin of the frame, so that they describe the
    // same segment: x * length in space is the parameter (length, 0) on the plane.
    const double length = Number(0.2, 1) * s;
    VekPlane* support = factory_->CreatePlane(plane);
    VekCurve* lines[2] = {factory_->CreateLine(axis.GetOrigin(), axis.GetOrigin() + x * length),
                          factory_->CreatePLine(support->CreateParam(0, 0), support->CreateParam(length, 0), support)};
    // Either line may come first, so both orders of the arguments occur.
    const int first = Integer(0, 1);
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateMergedCurve(lines[first],
                                                                                             lines[1 - first]);
  }
  if (kind == "int curve") {  // a section square to the axis of a cylinder
    // The circle on the plane is bounded by angles, but the first parameter of the cylinder is a
    // length along its girth. With radius 10 and end 2 the line must run to 20 to finish where the
    // circle does.
    const double radius = Number(0.05, 0.7) * s, end = Number(0.5, Vek2PI);
    VekCylinder* cylinder = factory_->CreateCylinder(axis, radius, -s, s, 0, Vek2PI);
    VekPlane* section = factory_->CreatePlane(plane);
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateIntCurve(
        factory_->CreatePCircle(radius, section->CreateParam(0, 0), 0, end, section),
        factory_->CreatePLine(cylinder->CreateParam(0, 0), cylinder->CreateParam(radius * end, 0), cylinder));
  }
  // The points form a random walk of 4 to 16 steps' ends. A step is at least 0.05 * s long, so two
  // points in a row don't coincide.
  if (kind == "spline") {
    VekMathSetOfPointsND points(3);
    VekMathPoint p = Point(0.5);
    for (int i = Integer(3, 15); i >= 0; --i, p = p + Direction() * (Number(0.05, 0.4) * s)) {
      const double row[] = {p[0], p[1], p[2]};
      points.AddPoint(row);
    }
    return factory_->CreateSpline(points);
  }
  const bool isLong = kind == "long NURBS", isClosed = kind == "closed NURBS";
  // A long curve is a cubic of 50 to 200 arcs. A closed one gets at least 3 arcs, so that it has
  // enough poles to go round.
  const int degree = isLong ? 3 : Integer(1, 6), arcs = isLong ? Integer(50, 200) : Integer(isClosed ? 3 : 1, 8);
  std::vector<double> knots = {0}, weights;
  // Both end knots have multiplicity degree + 1, which makes the curve start and end on its outer
  // poles. The number of poles is degree + 1 plus the inner multiplicities: degree 3 with inner
  // knots of 1 and 2 needs 4 + 3 = 7.
  std::vector<int> multiplicities = {degree + 1};
  int poles = degree + 1;
  for (int i = 1; i <= arcs; ++i) {
    knots.push_back(knots.back() + Number(0.05, 0.5) * s);
    // About one inner knot in five gets the full degree, where the curve may have a corner. The
    // max keeps the range valid for degree 1, where degree - 1 would be below the lower bound.
    multiplicities.push_back(i == arcs            ? degree + 1
                             : Integer(0, 4) == 0 ? degree
                                                  : Integer(1, std::max(1, degree - 1)));
    if (i < arcs) poles += multiplicities.back();
  }
  VekKnotVector vector(degree);
  vector.SetNonUniformKnotVector(degree, arcs + 1, knots.data(), multiplicities.data());
  VekMathSetOfPoints set(poles);
  // A long curve has far more steps in which to wander off, so it starts closer to the centre.
  VekMathPoint p = Point(isLong ? 0.1 : 0.5);
  for (int i = 0; i < poles; ++i) {
    // Repeating the first pole at the end closes the curve, because the end knots tie it to its
    // outer poles.
    set.Set(i, isClosed && i == poles - 1 ? set[0] : p);
    p = p + Direction() * (Number(0.02, 0.4) * s);
    weights.push_back(kind == "rational NURBS" ? Number(0.2, 3) : 1);
  }
  if (kind == "rational NURBS") return factory_->CreateNurbsCurve(vector, 1, set, weights.data());
  return factory_->CreateNurbsCurve(vector, 0, set, nullptr);
}

// One attempt, which may return null. "NURBS" and "offset" share the code at the end.
VekSurface* RandomCurves::Surface(const std::string& kind) {
  const double s = size_;
  const VekMathAxis axis = Axis();
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  if (kind == "plane") return factory_->CreatePlane(VekMathPlane(axis.GetOrigin(), x, y));
  if (kind == "cylinder") return factory_->CreateCylinder(axis, Number(0.1, 0.6) * s, -0.5 * s, 0.5 * s, 0, Vek2PI);
  if (kind == "cone") return factory_->CreateCone(axis, Number(0.2, 0.5) * s, Number(0.3, 1.4), 0, Vek2PI, 0, 0.8 * s);
  if (kind == "sphere") return factory_->CreateSphere(axis, Number(0.1, 0.7) * s);
  // The tube is at most 0.25 * s thick and its centre at least 0.3 * s from the axis, so the torus
  // doesn't cut itself.
  if (kind == "torus")
    return factory_->CreateTorus(axis, Number(0.3, 0.6) * s, 0, Vek2PI, Number(0.05, 0.25) * s, 0, Vek2PI);
  // The profile runs from 0.3 * s to 0.6 * s away from the axis and so makes no pole. A turn of 4
  // radians leaves the surface open.
  if (kind == "revolution") {
    VekCurve* profile =
        factory_->CreateLine(axis.GetOrigin() + x * (0.3 * s), axis.GetOrigin() + x * (0.6 * s) + z * s);
    return profile ? factory_->CreateRevolutionSurface(profile, profile->GetLimits(), axis, 0, 4) : nullptr;
  }
  // Equal arcs that add up to s: with s = 100 and 4 arcs the knots are 0, 25, 50, 75, 100. The
  // degree must be at least 2, or the range for the inner multiplicity would be empty.
  const auto knots = [&](int degree, int arcs) {
    std::vector<double> values(static_cast<size_t>(arcs) + 1);
    std::vector<int> multiplicities(values.size(), Integer(1, degree - 1));
    for (size_t i = 1; i < values.size(); ++i) values[i] = values[i - 1] + s / arcs;
    multiplicities.front() = multiplicities.back() = degree + 1;
    VekKnotVector vector(degree);
    vector.SetNonUniformKnotVector(degree, arcs + 1, values.data(), multiplicities.data());
    return vector;
  };
  const VekKnotVector u = knots(3, Integer(1, 4)), v = knots(Integer(2, 3), Integer(1, 4));
  const int nu = u.GetNumberOfControlPoints(), nv = v.GetNumberOfControlPoints();
  VekMathGridOfPoints poles(nu, nv);
  // Poles sit near the parameters that the knot vectors associate with them, whose ranks count
  // from 1. Parameters thus grow roughly like lengths along x and y, with small shifts and a
  // height of up to 0.2 * s either way.
  for (int i = 0; i < nu; ++i)
    for (int j = 0; j < nv; ++j)
      poles(i, j) = axis.GetOrigin() + x * (u.ParameterAssociatedToVertexRank(i + 1) + Number(-0.05, 0.05) * s) +
                    y * (v.ParameterAssociatedToVertexRank(j + 1) + Number(-0.05, 0.05) * s) +
                    z * (Number(-0.2, 0.2) * s);
  VekNurbsSurface* surface = factory_->CreateNurbsSurface(u, v, 0, poles, nullptr);
  if (kind == "NURBS" || !surface) return surface;
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateOffsetSurface(
      Number(-0.05, 0.05) * s, surface, surface->GetLimits());
}

// Works in the rectangle from (u0, v0) to (u1, v1) of the surface's parameters. One attempt, which
// may return null; the surface itself must not be null.
VekCurve* RandomCurves::MakeOnSurface(const std::string& kind, VekSurface* surface) {
  const double s = size_;
  const VekSurLimits limits = surface->GetLimits();
  double u0, v0, u1, v1;
  limits.GetLow().GetParams(u0, v0);
  limits.GetHigh().GetParams(u1, v1);
  // A plane gets a square of side s about its origin instead of its own limits, which keeps its
  // curves to the size of the others.
  if (surface->IsATypeOf(VekPlane::kType)) u0 = v0 = -0.5 * s, u1 = v1 = 0.5 * s;
  // The margin is the share left free on each side: 0.02 on a range from 0 to 200 gives values
  // from 4 to 196.
  const auto place = [&](double margin, double& u, double& v) {
    u = u0 + (u1 - u0) * Number(margin, 1 - margin), v = v0 + (v1 - v0) * Number(margin, 1 - margin);
  };
  const auto on = [&](double u, double v) { return surface->CreateParam(u, v); };
  double u, v, w, h;
  place(0.02, u, v), place(0.02, w, h);
  if (kind == "p-line") return factory_->CreatePLine(on(u, v), on(w, h), surface);
  // Round a centre anywhere, as far as the surface reaches.
  const double round = std::min({w - u0, u1 - w, h - v0, v1 - h});
  // With both ranges from 0 to 100 and a centre at (30, 60), round is 30 and the radius at most
  // 29.4. The margin of the centre keeps round above 0.
  if (kind == "p-circle") {
    const double a0 = Number(0, 6);
    return factory_->CreatePCircle(Number(0.05, 0.98) * round, on(w, h), a0,
                                   a0 + (Integer(0, 1) ? Vek2PI : Number(0.2, 6)), surface);
  }
  // The first radius is at least 0.3 and the second at most 0.3 of round, so their order holds,
  // and no rotation carries the ellipse over a border.
  if (kind == "p-ellipse")
    return factory_->CreatePEllipse(Number(0.3, 0.98) * round, Number(0.05, 0.3) * round, Number(0, 3), on(w, h), 0,
                                    Number(1, Vek2PI), surface);
  // Takes 3 to 9 points. The wider margin leaves room for the spline to swing out between them.
  if (kind == "p-spline") {
    VekMathSetOfPointsND points(2);
    for (int i = Integer(2, 8); i >= 0; --i) {
      double row[2];
      place(0.2, row[0], row[1]);
      points.AddPoint(row);
    }
    return factory_->CreatePSpline(points, 0, 1, surface);
  }
  if (kind == "p-NURBS") {
    // Inner knots are single here, so there are degree + 1 + (arcs - 1) poles. Positive weights
    // keep the curve within the hull of its poles, and so within the rectangle.
    const int degree = Integer(1, 4), arcs = Integer(1, 5), n = degree + arcs;
    std::vector<double> knots(static_cast<size_t>(arcs) + 1), poles, weights;
    std::vector<int> multiplicities(knots.size(), 1);
    for (size_t i = 1; i < knots.size(); ++i) knots[i] = knots[i - 1] + Number(0.1, 0.5) * s;
    multiplicities.front() = multiplicities.back() = degree + 1;
    VekKnotVector vector(degree);
    vector.SetNonUniformKnotVector(degree, arcs + 1, knots.data(), multiplicities.data());
    for (int i = 0; i < n; ++i) {
      place(0.02, u, v);
      poles.push_back(u), poles.push_back(v);
      weights.push_back(Number(0.3, 2));
    }
    return factory_->CreatePNurbs(vector, 1, poles.data(), weights.data(), surface);
  }
  // An arc of a parabola in the parameter plane.
  const double length = Number(0.3, 1) * s, along[] = {u, (w - u) / length},
               across[] = {v, 4 * (h - v) / length, -4 * (h - v) / (length * length)};
  // The coefficients go by rising powers. The first coordinate runs evenly from u to w; the second
  // starts at v, reaches h at half the length, since 4 * (1/2 - 1/4) = 1, and returns to v. The
  // arc therefore stays inside the limits.
  const VekMathPolynomX fu(1, along), fv(2, across);
  return factory_->CreatePCurveEquation(&fu, &fv, 0, length, 0, length, surface);
}
