/*
 * Draws random surfaces by the name of their kind, and with them partial limits and points that
 * are awkward for projection onto a surface. All numbers come from the RandomCurves member, so
 * calls to the public drawing methods shift what later surfaces look like. Make repeats TryMake
 * until it yields a surface; TryMake draws a frame and an angular range, builds the simple shapes
 * itself and passes the frame on to Profile, MakeNurbs or MakeBlend for the rest. Lengths are
 * fractions of size_ throughout.
 */
#include "RandomSurfaces.h"

#include <cmath>
#include <stdexcept>

#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekGenericFillet.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"

RandomSurfaces::RandomSurfaces(VekGeoFactory* factory, unsigned seed, double size, const VekMathPoint& centre)
    : factory_(factory), random_(factory, seed, size, centre), size_(size) {}

// The names steer the code: what follows "turned " or "extruded " is handed to Profile, and a name
// that matches no branch of TryMake goes to MakeNurbs, which builds a plain NURBS if it doesn't
// know it either.
const std::vector<std::string>& RandomSurfaces::Kinds() {
  static const std::vector<std::string> kinds = {
      "plane",          "cylinder",      "cone",           "sphere",         "torus",
      "turned line",    "turned circle", "turned ellipse", "turned NURBS",   "extruded circle",
      "extruded NURBS", "NURBS",         "rational NURBS", "long NURBS",     "closed NURBS",
      "pointed NURBS",  "creased NURBS", "offset NURBS",   "fillet section", "ruled section"};
  return kinds;
}

// A refused set of numbers is replaced by fresh ones, up to 100 times, before the exception.
VekSurface* RandomSurfaces::Make(const std::string& kind) {
  for (int i = 0; i < 100; ++i)
    if (VekSurface* surface = TryMake(kind)) return surface;
  throw std::logic_error("no " + kind);
}

// The numbers are fractions of the whole range. The lower corner stays below 0.9 and the upper one
// is at least 0.05 beyond it, so the part covers at least a twentieth in each direction and is
// never empty.
VekSurLimits RandomSurfaces::PartOf(const VekSurface* surface) {
  const VekSurLimits whole = surface->GetLimits();
  VekSurParam low, high;
  const double u = Number(0, 0.9), v = Number(0, 0.9);
  low.SetParam(u, v, whole);
  high.SetParam(Number(u + 0.05, 1), Number(v + 0.05, 1), whole);
  return VekSurLimits(low, high, 1);
}

// Picks one of seven situations with equal chance, the last one through default. The point p on
// the surface is drawn before the choice, so it uses up numbers even where it isn't needed.
VekMathPoint RandomSurfaces::HardPoint(const VekSurface* surface, const VekSurLimits& limits) {
  VekSurParam at;
  at.SetParam(Number(0, 1), Number(0, 1), limits);
  VekMathPoint p = surface->EvalPoint(at);
  VekMathVector su, sv, suu, suv, svv, normal;
  switch (Integer(0, 6)) {
    // Somewhere about the centre, without regard to the surface.
    case 0:
      return Point(0.6);
    case 1:
      return p;
    case 2:  // a centre of curvature: two feet become one
      surface->EvalSecondDeriv(at, suu, suv, svv);
      surface->EvalFirstDeriv(at, su, sv);
      // The curvature along u is suu * normal over the square of su, and its inverse is the way to
      // the centre. On a sphere of radius 10 with outward normal, 100 / -10 = -10 leads back to
      // the middle. The test demands a radius below 1000 * size_, which also rules out a division
      // by 0 where the surface is flat. Without a normal or enough curvature, the point goes off
      // in a random direction.
      if (surface->EvalNormal(at, normal) && std::fabs(suu * normal) * size_ > 1e-3 * su.SquareNorm())
        return p + normal * (su.SquareNorm() / (suu * normal));
      return p + Direction() * size_;
    case 3: {  // beside a border
      at.SetParam(Integer(0, 1), Number(0, 1), limits);
      surface->EvalFirstDeriv(at, su, sv);
      const double length = su.Norm();
      // Dividing by the length makes the step a distance in space, up to a tenth of size_ to
      // either side of the border. At a pole su may vanish, and the point then stays on the
      // border.
      return surface->EvalPoint(at) + su * (length > 0 ? Number(-0.1, 0.1) * size_ / length : 0);
    }
    case 4:
      at.SetParam(Integer(0, 1), Integer(0, 1), limits);
      return surface->EvalPoint(at);
    case 5:
      // The reach is smaller for large models: size 100 gives coordinates up to 10000 from the
      // centre, and size 20000 up to 100000 instead of 2000000.
      return Point(size_ > 1e4 ? 5 : 100);  // inside the model space
    default:
      return p + Direction() * (Number(0, 0.1) * size_);
  }
}

// One attempt, which may return null. Half of the angular ranges are full turns, so closed and
// open surfaces are equally frequent among the kinds that use a0 and a1.
VekSurface* RandomSurfaces::TryMake(const std::string& kind) {
  const double s = size_;
  const VekMathVector x = Direction();
  VekMathVector y = x ^ Direction();
  y.Normalize();
  const VekMathAxis axis(Point(0.5), x, y, x ^ y);
  const double a0 = Number(-3, 3), a1 = a0 + (Integer(0, 1) ? Vek2PI : Number(0.1, 6));
  if (kind == "plane") {
    VekPlane* plane = factory_->CreatePlane(VekMathPlane(axis.GetOrigin(), x, y));
    // The upper bounds are drawn from at least 0.05 above the lower ones, so the patch keeps some
    // width and stays within half of s of the origin.
    const double u = Number(-0.5, 0.4), v = Number(-0.5, 0.4);
    plane->SetLimits(
        VekSurLimits(u * s, v * s, Number(u + 0.05, 0.5) * s, Number(v + 0.05, 0.5) * s, plane->GetParamReference()));
    return plane;
  }
  if (kind == "cylinder")
    return factory_->CreateCylinder(axis, Number(0.02, 0.6) * s, -Number(0, 0.5) * s, Number(0.02, 0.5) * s, a0, a1);
  if (kind == "cone") {  // from below the apex, from it, or from above
    // The radius changes by cos(slope) per unit of length, so it is 0 at -radius / cos(slope):
    // radius 10 and a slope of 60 degrees put the apex at -20. The slope stays below a right
    // angle, which keeps the cosine positive. One cone in three starts there.
    const double radius = Number(0.05, 0.5) * s, slope = Number(0.3, 1.4), apex = -radius / std::cos(slope);
    const double low = Integer(0, 2) ? Number(0, 0.3) * s : apex;
    return factory_->CreateCone(axis, radius, slope, a0, a1, low, low + Number(0.05, 0.8) * s);
  }
  // Each end is a pole in half of the cases. The lower latitude stays at or below 1.2, so low +
  // 0.05 can't pass the upper bound of 1.5.
  if (kind == "sphere") {
    const double low = Integer(0, 1) ? -VekPIBY2 : Number(-1.5, 1.2);
    return factory_->CreateSphere(axis, Number(0.02, 0.7) * s, a0, a1, low,
                                  Integer(0, 1) ? VekPIBY2 : Number(low + 0.05, 1.5));
  }
  if (kind == "torus") {
    // The tube radius is a fraction below 1 of this one, so the tube never reaches the axis.
    const double major = Number(0.05, 0.6) * s, b0 = Number(-3, 3);
    return factory_->CreateTorus(axis, major, a0, a1, Number(0.05, 0.95) * major, b0,
                                 b0 + (Integer(0, 1) ? Vek2PI : Number(0.1, 6)));
  }
  // Comparing the position with 0 accepts the word at the start of the name only. The prefix has 7
  // characters, and one profile in four touches the axis.
  if (const size_t at = kind.find("turned "); at == 0) {
    VekCurve* profile = Profile(kind.substr(7), axis, Integer(0, 3) == 0);
    return profile ? factory_->CreateRevolutionSurface(profile, profile->GetLimits(), axis, a0, a1) : nullptr;
  }
  if (const size_t at = kind.find("extruded "); at == 0) {
    VekCurve* profile = Profile(kind.substr(9), axis, false);
    // The profile lies about in the plane of x and z, so it is swept along y. The random part has
    // length 0.4 and tilts the direction by less than 24 degrees, which keeps it well out of that
    // plane.
    VekMathVector direction = y + Direction() * 0.4;
    return profile ? factory_->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(direction),
                                                       -Number(0, 0.5) * s, Number(0.02, 0.5) * s)
                   : nullptr;
  }
  if (kind == "fillet section" || kind == "ruled section") return MakeBlend(kind, axis);
  return MakeNurbs(kind, axis);
}

// A curve about in the plane of the first and third axis, at positive x. One that reaches the axis makes a pole.
VekCurve* RandomSurfaces::Profile(const std::string& kind, const VekMathAxis& axis, bool reachesAxis) {
  const double s = size_;
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  // Turns a distance from the axis and a height, both as fractions of s, into a point.
  const auto at = [&](double r, double h) { return axis.GetOrigin() + x * (r * s) + z * (h * s); };
  if (kind == "line")
    return factory_->CreateLine(at(reachesAxis ? 0 : Number(0.02, 0.5), Number(-0.4, 0)),
                                at(Number(0.05, 0.6), Number(0.02, 0.5)));
  // Off the axis, the centre is farther out than the radius, so the curve stays clear. On the
  // axis, the arc starts at its lowest point, -90 degrees, and spans less than pi, so it leaves
  // the axis and doesn't come back to it.
  const double radius = Number(0.02, 0.4), out = reachesAxis ? 0 : radius * Number(1.05, 2);
  const double t0 = reachesAxis ? -VekPIBY2 : Number(-3, 3);
  const double t1 = t0 + (reachesAxis ? Number(0.2, 3) : Integer(0, 1) ? Vek2PI : Number(0.2, 6));
  const VekMathPlane plane(at(out, 0), x, z);
  if (kind == "circle") return factory_->CreateCircle(radius * s, plane, t0, t1);
  if (kind == "ellipse") return factory_->CreateEllipse(radius * s, Number(0.2, 0.9) * radius * s, plane, t0, t1);
  const int degree = Integer(2, 5), arcs = Integer(1, 6);
  std::vector<double> knots = {0};
  std::vector<int> multiplicities = {degree + 1};
  int poles = degree + 1;
  for (int i = 1; i <= arcs; ++i) {
    knots.push_back(knots.back() + Number(0.05, 0.5) * s);
    // The degree is at least 2 here, so the range is valid, and no inner knot reaches the full
    // degree that would allow a corner.
    multiplicities.push_back(i == arcs ? degree + 1 : Integer(1, degree - 1));
    if (i < arcs) poles += multiplicities.back();
  }
  VekKnotVector vector(degree);
  vector.SetNonUniformKnotVector(degree, arcs + 1, knots.data(), multiplicities.data());
  VekMathSetOfPoints set(poles);
  const double twist = Integer(0, 2) ? 0 : 0.1;  // rarely out of the plane
  // With reachesAxis the first pole has distance 0 and no twist, which puts the start exactly on
  // the axis. The heights rise with i from -0.5 on.
  for (int i = 0; i < poles; ++i)
    set.Set(i, at(reachesAxis && i == 0 ? 0 : Number(0.1, 0.6), Number(0.8, 1.2) * i / poles - 0.5) +
                   y * (i == 0 ? 0 : Number(-twist, twist) * s));
  return factory_->CreateNurbsCurve(vector, 0, set, nullptr);
}

VekSurface* RandomSurfaces::MakeNurbs(const std::string& kind, const VekMathAxis& axis) {
  const double s = size_;
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  const bool isLong = kind == "long NURBS", isClosed = kind == "closed NURBS", isCreased = kind == "creased NURBS";
  // Offset surfaces start at degree 2, because degree 1 has creases where the normal jumps.
  // Creased ones get inner knots of full multiplicity, where neighbouring patches need share no
  // tangent. The loop also fills the last multiplicity, so the ends must be set after it.
  const auto knots = [&](int arcs) {
    const int degree = isLong ? 3 : Integer(isClosed || kind == "offset NURBS" ? 2 : 1, 5);
    std::vector<double> values(static_cast<size_t>(arcs) + 1);
    std::vector<int> multiplicities(values.size());
    for (size_t i = 1; i < values.size(); ++i) {
      values[i] = values[i - 1] + Number(0.5, 1.5) * s / arcs;
      multiplicities[i] = isCreased ? degree : isLong ? 1 : Integer(1, std::max(1, degree - 1));
    }
    multiplicities.front() = multiplicities.back() = degree + 1;
    VekKnotVector vector(degree);
    vector.SetNonUniformKnotVector(degree, arcs + 1, values.data(), multiplicities.data());
    return vector;
  };
  // Going round takes at least 3 arcs in u; v runs along the axis and may have a single one.
  const VekKnotVector u = knots(isLong ? Integer(8, 25) : Integer(isClosed ? 3 : 1, 4));
  const VekKnotVector v = knots(isLong ? Integer(8, 25) : Integer(1, 4));
  const int nu = u.GetNumberOfControlPoints(), nv = v.GetNumberOfControlPoints();
  // The shift is small against the spacing, so neighbouring poles keep their order: with 5 poles
  // they are 0.25 apart and move by at most 0.06 each, which leaves 0.13.
  const double bump = isLong ? 0.1 : 0.3, shift = 0.3 / std::max(nu, nv);
  VekMathGridOfPoints poles(nu, nv);
  std::vector<double> weights;
  for (int j = 0; j < nv; ++j)
    for (int i = 0; i < nu; ++i) {
      // The factor 1. forces floating-point division. Both counts are at least degree + 1, so the
      // divisors can't be 0.
      const double across = 1. * i / (nu - 1) + Number(-shift, shift),
                   along = 1. * j / (nv - 1) + Number(-shift, shift);
      const double height = Number(-bump, bump), radius = Number(0.2, 0.4), angle = Vek2PI * i / (nu - 1);
      poles(i, j) =
          isClosed ? axis.GetOrigin() + (x * std::cos(angle) + y * std::sin(angle)) * (radius * s) + z * (along * s)
                   : axis.GetOrigin() + x * (across * s) + y * (along * s) + z * (height * s);
      // The last pole of the ring has the angle of the first but a radius and height of its own,
      // so it must be copied to close the seam. This relies on i = 0 coming first in the inner
      // loop.
      if (isClosed && i == nu - 1) poles(i, j) = poles(0, j);
      // A whole row of poles falls on one point, so that border of the surface shrinks to it.
      if (kind == "pointed NURBS" && i == 0) poles(i, j) = axis.GetOrigin();
      // The weights follow the loops with i running fastest. Swapping the loops would give them to
      // other poles.
      weights.push_back(Number(0.3, 2));
    }
  const bool isRational = kind == "rational NURBS";
  VekNurbsSurface* surface =
      factory_->CreateNurbsSurface(u, v, isRational, poles, isRational ? weights.data() : nullptr);
  if (kind != "offset NURBS" || !surface) return surface;
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateOffsetSurface(
      Number(-0.05, 0.05) * s, surface, surface->GetLimits());
}

// A ball that rolls in a bent groove of random opening, or the rulings between its contacts.
VekSurface* RandomSurfaces::MakeBlend(const std::string& kind, const VekMathAxis& axis) {
  const double s = size_, bend = Number(-0.6, 0.6), half = Number(0.2, 1.3), radius = Number(0.05, 0.3) * s;
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  // A row holds 10 numbers: the two contacts at 0 and 3, the centre of the ball at 6 and the
  // opening angle at 9. The calls at the end pass these offsets.
  VekMathSetOfPointsND params(1), values(10), d1(10), d2(10);
  for (int i = 0; i <= 5; ++i) {  // sections across z, whose centre runs along a parabola
    const double t = 0.2 * i * s;
    double rows[3][10] = {};
    for (int k = 0; k < 3; ++k) {
      const double angle = k == 0 ? -half : half, out = k == 2 ? 0 : radius;
      const VekMathPoint p =
          axis.GetOrigin() + x * (out * std::cos(angle) + bend * t * t / s) + y * (out * std::sin(angle)) + z * t;
      // Derivatives of p by t, where the centre moves by bend * t * t / s along x. The contacts
      // keep their place relative to the centre, so all three points share them, and the angle is
      // constant, which leaves its derivatives at 0.
      const VekMathVector first = x * (2 * bend * t / s) + z, second = x * (2 * bend / s);
      for (int c = 0; c < 3; ++c)
        rows[0][3 * k + c] = p[c], rows[1][3 * k + c] = first[c], rows[2][3 * k + c] = second[c];
    }
    rows[0][9] = 2 * half;
    params.AddPoint(&t), values.AddPoint(rows[0]), d1.AddPoint(rows[1]), d2.AddPoint(rows[2]);
  }
  VekGeoFactoryProtected* inner = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_);
  if (kind == "ruled section") return inner->CreateGenericRuledSurface(params, values, d1, d2, 0, 3);
  return inner->CreateGenericFillet(params, values, d1, d2, 3, 6, 9, radius);
}
