/*
 * Turns faces given in drawing units into surfaces of the library, each stored by name with a
 * function for its signed distance. Directions and places first pass through the frame and the
 * scale; the kind then decides between the library's own planes, cylinders and cones and
 * equivalent NURBS, while lids are NURBS for every kind. Planes and round faces get their distance
 * from a closed formula, lids by a search on the surface itself. Add comes last, since it
 * evaluates both the surface and the distance to find the outer side.
 */
#include "PartFaces.h"

#include <cmath>
#include <stdexcept>

#include "MakeKnots.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"

static VekMathAxis MakeFrame(double scale, bool isTurned) {
  if (!isTurned) return VekMathAxis();
  const double a = 0.7, b = 1.1;
  // x and y are perpendicular unit vectors for any a and b, so the frame only turns the part. The
  // shift of the origin grows with the scale, as the part does.
  const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
      y(-std::sin(a), std::cos(a), 0);
  return VekMathAxis(VekMathPoint() + VekMathVector(3.7, -8.3, 5.9) * scale, x, y, x ^ y);
}

PartFaces::PartFaces(VekGeoFactory* factory, double scale, bool isTurned, Kind kind)
    : factory_(factory), scale_(scale), kind_(kind), frame_(MakeFrame(scale, isTurned)) {}

// Turns without scaling, so unit vectors stay unit vectors; At adds the scale and the origin.
VekMathVector PartFaces::To(const VekMathVector& drawn) const {
  return frame_.GetFirstDirection() * drawn[0] + frame_.GetSecondDirection() * drawn[1] +
         frame_.GetThirdDirection() * drawn[2];
}

VekKnotVector PartFaces::MakeKnots(int degree, int spans, int inner, double length) const {
  std::vector<double> values;
  // The inner knots get the multiplicity `inner`, which sets the number of poles: degree + 1 +
  // (spans - 1) * inner. Degree 2 with 4 spans and 2 gives 9, degree 3 with 5 spans and 1 gives 8.
  for (int i = 0; i <= spans; ++i) values.push_back((kind_ == kNurbsFrom0To1 ? 1 : length) * i / spans);
  return ::MakeKnots(degree, values, std::vector<int>(size_t(spans) - 1, inner));
}

void PartFaces::Add(const std::string& name, VekSurface* surface, std::function<double(const VekMathPoint&)> distance) {
  if (!surface) throw std::logic_error("no " + name);
  double u, v;
  surface->GetLimits().GetMiddle(u, v);
  const VekSurParam middle = surface->CreateParam(u, v);
  VekMathVector normal;
  surface->EvalNormal(middle, normal);
  // Tries a place 0.01 drawing units off the middle along the surface's normal. A positive
  // distance there means that the normal points outwards.
  const int out = distance(surface->EvalPoint(middle) + normal * (0.01 * scale_)) > 0 ? 1 : -1;
  // A name that is already taken keeps its first face, as emplace doesn't replace.
  faces_.emplace(name, PartFace{surface, std::move(distance), out});
}

void PartFaces::AddPlane(const std::string& name, const VekMathVector& centre, const VekMathVector& u,
                         const VekMathVector& v, double a, double b) {
  const VekMathPoint origin = At(centre);
  // u and v may have any length except 0 but must be perpendicular: the normal isn't normalized,
  // and the distance relies on its unit length.
  const VekMathVector alongU = To(u / u.Norm()), alongV = To(v / v.Norm()), normal = alongU ^ alongV;
  const double width = a * scale_, height = b * scale_;
  VekSurface* surface;
  if (kind_ == kOwn) {
    surface = factory_->CreatePlane(VekMathPlane(origin, alongU, alongV));
    surface->SetLimits(VekSurLimits(-width, -height, width, height, surface->GetParamReference()));
  } else {
    VekMathGridOfPoints poles(2, 2);
    for (const int i : {0, 1})
      for (const int j : {0, 1}) poles(i, j) = origin + alongU * (i ? width : -width) + alongV * (j ? height : -height);
    surface =
        factory_->CreateNurbsSurface(MakeKnots(1, 1, 1, 2 * width), MakeKnots(1, 1, 1, 2 * height), 0, poles, nullptr);
  }
  Add(name, surface, [=](const VekMathPoint& p) { return (p - origin) * normal; });
}

void PartFaces::AddRound(const std::string& name, const VekMathVector& from, const VekMathVector& z,
                         const VekMathVector& x, double r0, double r1, double height) {
  const VekMathPoint origin = At(from);
  // z and x have to be perpendicular unit vectors, as nothing normalizes them here.
  const VekMathVector up = To(z), first = To(x), second = up ^ first;
  const double radii[2] = {r0 * scale_, r1 * scale_}, h = height * scale_, length = std::hypot(h, radii[1] - radii[0]);
  VekSurface* surface;
  if (kind_ != kOwn) {
    constexpr int kQuarters = 4, kPoles = 2 * kQuarters + 1;
    VekMathGridOfPoints poles(kPoles, 2);
    double weights[2 * kPoles];
    for (int i = 0; i < kPoles; ++i)
      for (const int j : {0, 1}) {
        // Odd poles are corners of the square around the circle: at 45 degrees and sqrt(2) times
        // the radius, with weight 1 / sqrt(2). That makes the quarters exact arcs.
        const double angle = i * VekPI / kQuarters, far = i % 2 ? std::sqrt(2) : 1;
        poles(i, j) = origin + up * (j * h) + (first * std::cos(angle) + second * std::sin(angle)) * (radii[j] * far);
        weights[j * kPoles + i] = 1 / far;
      }
    surface = factory_->CreateNurbsSurface(MakeKnots(2, kQuarters, 2, Vek2PI * radii[0]), MakeKnots(1, 1, 1, length), 1,
                                           poles, weights);
  } else if (r0 == r1) {
    surface = factory_->CreateCylinder(VekMathAxis(origin, first, second, up), radii[0], 0, h, 0, Vek2PI);
  } else {  // cones open upwards
    // A narrowing cone gets its axis reversed, and the second direction with it, which keeps the
    // frame right-handed. The face then lies at negative lengths: radii 5 and 2 with height 4 give
    // a length of 5 and limits from -5 to 0, where -5 is the end with radius 2.
    const int sense = r1 > r0 ? 1 : -1;
    surface = factory_->CreateCone(VekMathAxis(origin, first, second * sense, up * sense), radii[0],
                                   std::atan2(h, std::fabs(radii[1] - radii[0])), 0, Vek2PI, sense > 0 ? 0 : -length,
                                   sense > 0 ? length : 0);
  }
  Add(name, surface,
      [=, r = radii[0], slope = (radii[1] - radii[0]) / length, cosine = h / length](const VekMathPoint& p) {
        // Measures across the slanted line, which goes on beyond both ends of the face. With radii
        // 5 and 2 and height 4, a place at height 4 and 2 from the axis gives (2 - 5) * 0.8 + 4 *
        // 0.6 = 0.
        const double at = (p - origin) * up;
        return (((p - origin) - up * at).Norm() - r) * cosine - at * slope;
      });
}

void PartFaces::AddLid(const std::string& name, double a, double b,
                       const std::function<double(double, double)>& height) {
  constexpr int kPoles = 8, kDegree = 3;
  VekMathGridOfPoints poles(kPoles, kPoles);
  for (int i = 0; i < kPoles; ++i)
    for (int j = 0; j < kPoles; ++j) {
      const double x = std::lerp(-a, a, i / (kPoles - 1.)), y = std::lerp(-b, b, j / (kPoles - 1.));
      poles(i, j) = At(VekMathVector(x, y, height(x, y)));
    }
  VekSurface* const surface =
      factory_->CreateNurbsSurface(MakeKnots(kDegree, kPoles - kDegree, 1, 2 * a * scale_),
                                   MakeKnots(kDegree, kPoles - kDegree, 1, 2 * b * scale_), 0, poles, nullptr);
  // The foot, by steps from the nearest of a grid of places.
  Add(name, surface, [surface](const VekMathPoint& p) {
    constexpr int kPlaces = 12, kSteps = 12;
    VekSurParam at, best;
    double least = 1e300;
    for (int k = 0; k <= kPlaces * kPlaces; ++k) {
      // The whole-number division comes first: k = 30 gives the ratios 2/12 and 6/12.
      at.SetParam(k / kPlaces / double(kPlaces), k % kPlaces / double(kPlaces), surface->GetLimits());
      if (const double square = p.SquareDistanceTo(surface->EvalPoint(at)); square < least) least = square, best = at;
    }
    double u, v;
    best.GetParams(u, v);
    VekMathVector du, dv, uu, uv, vv, normal;
    for (int step = 0; step < kSteps; ++step) {
      best = surface->CreateParam(u, v);
      surface->EvalFirstDeriv(best, du, dv), surface->EvalSecondDeriv(best, uu, uv, vv);
      const VekMathVector d = surface->EvalPoint(best) - p;
      // Newton's method for d * du = 0 and d * dv = 0, with a, b and c as the derivatives of these
      // two products. The number of steps is fixed, and u and v aren't held within the limits.
      const double a = du * du + d * uu, b = du * dv + d * uv, c = dv * dv + d * vv, det = a * c - b * b;
      u -= (c * (d * du) - b * (d * dv)) / det, v -= (a * (d * dv) - b * (d * du)) / det;
    }
    // The last step changed u and v after `best` was made, so it is made anew before the normal
    // gives the distance its sign.
    best = surface->CreateParam(u, v);
    surface->EvalNormal(best, normal);
    return (p - surface->EvalPoint(best)) * normal;
  });
}
