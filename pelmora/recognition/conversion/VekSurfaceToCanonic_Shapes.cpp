// From a fitted shape to a surface over the same part of space, and to the map between both parametrisations.

#include <algorithm>
#include <array>
#include <cmath>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathVector2D.h"
#include "VekNurbsSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekSpreadOverArcs.h"
#include "VekSurfaceToCanonic_Samples.h"
#include "VekTolerance.h"
#include "VekTorus.h"

VekSurfaceToCanonic::Samples::Samples(const VekSurface& surface, std::vector<double> columns, std::vector<double> rows)
    : nU(static_cast<int>(columns.size())),
      nV(static_cast<int>(rows.size())),
      u(std::move(columns)),
      v(std::move(rows)),
      points(u.size() * v.size()) {
  for (int j = 0; j < nV; ++j)
    for (int i = 0; i < nU; ++i) {
      const VekSurParam place = surface.CreateParam(u[i], v[j]);
      VekShapePoint& point = points[At(i, j)];
      surface.EvalPoint(place, point.place);
      surface.EvalNormal(place, point.normal);
    }
}

VekSurfaceToCanonic::Samples VekSurfaceToCanonic::Samples::MakeCoarse(const VekSurface& surface,
                                                                      const VekSurLimits& limits) {
  constexpr int kSteps = 12;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  std::vector<double> places[2];
  for (const int k : {0, 1})
    for (int i = 0; i <= kSteps; ++i) places[k].push_back(std::lerp(low[k], high[k], i / double{kSteps}));
  return Samples(surface, std::move(places[0]), std::move(places[1]));
}

VekSurfaceToCanonic::Samples VekSurfaceToCanonic::Samples::MakeFine(const VekSurface& surface,
                                                                    const VekSurLimits& limits) {
  constexpr int kSteps = 16;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  return Samples(surface, VekSpreadOverArcs(&surface, 0, low[0], high[0], kSteps),
                 VekSpreadOverArcs(&surface, 1, low[1], high[1], kSteps));
}

// The natural coordinates of a sample: an angle round the axis and a second one, which is a length or an angle.
namespace {
struct Natural {
  double angle = 0, second = 0;
  double distance = 0;   // from the axis
  bool hasAngle = true;  // farther from it than the tolerance
};
}  // namespace

static Natural Locate(const VekCanonicShape& shape, const VekMathVector& first, const VekMathVector& second,
                      const VekMathPoint& point, double tolerance) {
  const VekMathVector x(shape.origin, point);
  double distance, height;
  shape.Locate(point, distance, height);
  Natural natural;
  natural.angle = std::atan2(x * second, x * first), natural.distance = distance;
  switch (shape.kind) {
    case VekCanonicShape::kCylinder:
      natural.second = height;
      break;
    case VekCanonicShape::kCone:
      natural.second = height * std::cos(shape.opening) + distance * std::sin(shape.opening);  // along the ruling
      natural.hasAngle = distance > tolerance;
      break;
    case VekCanonicShape::kSphere:
      natural.second = std::atan2(height, distance);
      natural.hasAngle = distance > tolerance;
      break;
    default:
      natural.second = std::atan2(height, distance - shape.radius);
  }
  return natural;
}

// Lets a value follow its neighbour over the jumps of an angle.
static double Follow(double value, double neighbour) {
  return value + Vek2PI * std::round((neighbour - value) / Vek2PI);
}

// The parameters of the input at its samples, and those of the shape there.
using Rows = std::vector<std::array<double, 4>>;

// The affine map that takes one parameter pair to the other at all samples, by least squares. Straight: lines of one
// parameter go to such lines.
static bool FitMap(const Rows& rows, bool isStraight, double coefs[6]) {
  double mean[4] = {0, 0, 0, 0}, uu = 0, uv = 0, vv = 0, ux[2] = {0, 0}, vx[2] = {0, 0};
  for (const auto& row : rows)
    for (int k = 0; k < 4; ++k) mean[k] += row[k] / static_cast<double>(rows.size());
  for (const auto& row : rows) {
    const double u = row[0] - mean[0], v = row[1] - mean[1];
    uu += u * u, uv += u * v, vv += v * v;
    for (const int k : {0, 1}) ux[k] += u * (row[2 + k] - mean[2 + k]), vx[k] += v * (row[2 + k] - mean[2 + k]);
  }
  const double determinant = uu * vv - uv * uv;
  constexpr double kOneLine = 1e-20;  // of the squares: the samples are on one line of the parameters
  if (!(determinant > kOneLine * uu * vv)) return false;
  for (const int k : {0, 1}) {
    double &ofU = coefs[k], &ofV = coefs[2 + k];
    ofU = (ux[k] * vv - vx[k] * uv) / determinant;
    ofV = (vx[k] * uu - ux[k] * uv) / determinant;
    if (isStraight) {
      const bool isAlongU = std::fabs(ofU) * std::sqrt(uu) >= std::fabs(ofV) * std::sqrt(vv);
      ofU = isAlongU ? ux[k] / uu : 0, ofV = isAlongU ? 0 : vx[k] / vv;
    }
    coefs[4 + k] = mean[2 + k] - ofU * mean[0] - ofV * mean[1];
  }
  return true;
}

// A sphere has every axis: the one through a place in which lines of the input run together, the one round which they
// run, or one that keeps the poles far away.
static VekMathVector FindAxisOfSphere(const VekMathPoint& centre, const std::vector<VekShapePoint>& points, int nU,
                                      double tolerance) {
  VekMathVector best, mean;
  double least = 1e-3;
  for (const VekShapePoint& point : points) mean += VekMathVector(centre, point.place);
  const int count = static_cast<int>(points.size());
  for (const auto& [first, last, step] :
       {std::array{0, nU - 1, 1}, {count - nU, count - 1, 1}, {0, count - nU, nU}, {nU - 1, count - 1, nU}}) {
    bool isPole = true;
    for (int k = first; k <= last; k += step) isPole &= points[k].place.DistanceTo(points[first].place) <= tolerance;
    if (!isPole) continue;
    best = VekMathVector(centre, points[first].place), best.Normalize();
    return best;
  }
  for (const int step : {1, nU}) {
    std::vector<VekMathVector> steps;
    for (int k = step; k < count; ++k)
      if (step != 1 || k % nU != 0) steps.emplace_back(points[k - step].place, points[k].place);
    double flatness;
    const VekMathVector across = VekFindFlatDirection(steps, flatness);
    if (flatness < least) least = flatness, best = across;
  }
  if (best.SquareNorm() > 0) return best;
  VekMathVector first, second;
  VekMathFrameOf(mean, first, second);
  return first;
}

// How far the parameter lines are from being lines of the shape, at whatever speed they run: rulings, meridians and
// circles about its axis. Of a torus only the meridians and the circles at the borders count.
static double GetLineError(const std::vector<VekShapePoint>& points, size_t nU, const VekCanonicShape& shape,
                           const std::vector<Natural>& naturals) {
  const size_t count = naturals.size();
  const double unit = shape.kind == VekCanonicShape::kTorus    ? shape.tube
                      : shape.kind == VekCanonicShape::kSphere ? shape.radius
                                                               : 1;
  const auto getRadius = [&](size_t k) {
    const VekMathVector from(shape.origin, points[k].place);
    return (from - shape.axis * (from * shape.axis)).Norm();
  };
  double least = VekMathInfinite;
  for (const bool turnsAlongU : {true, false}) {
    const size_t lastCircle = (turnsAlongU ? count / nU : nU) - 1;
    const auto getMeridian = [&](size_t k) { return turnsAlongU ? k % nU : k / nU; };
    const auto getCircle = [&](size_t k) { return turnsAlongU ? k / nU : k % nU; };
    // The angle of a meridian is most exact where it is farthest from the axis.
    std::vector<size_t> best(std::max(nU, count / nU), count);
    for (size_t k = 0; k < count; ++k)
      if (size_t& own = best[getMeridian(k)]; naturals[k].hasAngle && (own == count || getRadius(k) > getRadius(own)))
        own = k;
    double error = 0;
    for (size_t k = 0; k < count; ++k) {
      if (const size_t own = best[getMeridian(k)]; naturals[k].hasAngle)
        error = std::max(error, std::fabs(naturals[k].angle - naturals[own].angle) * getRadius(k));
      const size_t circle = getCircle(k), first = turnsAlongU ? circle * nU : circle;
      if (shape.kind == VekCanonicShape::kTorus && circle != 0 && circle != lastCircle) continue;
      error = std::max(error, std::fabs(naturals[k].second - naturals[first].second) * unit);
    }
    least = std::min(least, error);
  }
  return least;
}

// The frame begins where the input does and follows its first line.
static VekMathPlane FindFrame(const VekSurfaceToCanonic::Samples& samples, const VekCanonicShape& shape,
                              double tolerance) {
  const VekMathPoint start = samples.points[0].place;
  VekMathVector along(start, samples.points[samples.At(samples.nU - 1, 0)].place);
  VekMathVector across(start, samples.points[samples.At(0, samples.nV - 1)].place);
  along -= shape.axis * (along * shape.axis), across -= shape.axis * (across * shape.axis);
  if (along.Norm() < tolerance || across.Norm() < tolerance || along.IsParallel(across)) {
    along = VekMathVector(start, samples.points.back().place);
    across = shape.axis ^ along;
  }
  return VekMathPlane(start - shape.axis * shape.DistanceTo(start), along, across);
}

// Gives the rows, and the ranges of both coordinates of the plane.
static void LocateInPlane(const VekSurfaceToCanonic::Samples& samples, const VekMathPlane& plane, Rows& rows,
                          double low[2], double high[2]) {
  std::fill_n(low, 2, 0), std::fill_n(high, 2, 0);
  for (size_t k = 0; k < samples.points.size(); ++k) {
    double x, y;
    plane.Project(samples.points[k].place, x, y);
    low[0] = std::min(low[0], x), high[0] = std::max(high[0], x);
    low[1] = std::min(low[1], y), high[1] = std::max(high[1], y);
    rows.push_back({samples.u[k % samples.nU], samples.v[k / samples.nU], x, y});
  }
}

static VekSurface* MakePlane(VekGeoFactory& factory, const VekSurfaceToCanonic::Samples& samples,
                             const VekCanonicShape& shape, double tolerance, Rows& rows) {
  double low[2], high[2];
  const VekMathPlane plane = FindFrame(samples, shape, tolerance);
  LocateInPlane(samples, plane, rows, low, high);
  VekSurface* const made = factory.CreatePlane(plane);
  made->SetLimits(VekSurLimits(made->CreateParam(low[0], low[1]), made->CreateParam(high[0], high[1])));
  return made;
}

// Whether a few places of a flat NURBS surface tell as much as places on each of its patches, of which there may be
// thousands. That follows from the control points.
static bool TellAll(const VekSurfaceToCanonic::Samples& few, const VekSurface& surface, const VekSurLimits& limits,
                    const VekCanonicShape& shape, double tolerance) {
  constexpr double kSame = 1e-3, kUneven = 10;  // tolerances
  if (shape.kind != VekCanonicShape::kPlane || !surface.GetBasicSurface()->IsATypeOf(VekNurbsSurfaceType)) return false;
  const auto& basic = static_cast<const VekNurbsSurface&>(*surface.GetBasicSurface());
  const VekSurParam &from = limits.GetLow(), &to = limits.GetHigh();
  const int first[2] = {from.GetPatchU(), from.GetPatchV()}, last[2] = {to.GetPatchU(), to.GetPatchV()};

  // It moves evenly with its parameters.
  VekMathInterval tangents[6], extents[3];
  if (basic.GetTangentHull(first[0], first[1], last[0], last[1], tangents)) {
    double away = 0;
    for (int k = 0; k < 6; ++k)
      away += tangents[k].Length() * (k < 3 ? to.GetParamU() - from.GetParamU() : to.GetParamV() - from.GetParamV());
    if (away <= kSame * tolerance) return true;
  }

  // It stays in the plane, and between the places. No affine map leads from its parameters to the plane's: the best one
  // misses these places by far.
  const VekMathPlane plane = FindFrame(few, shape, tolerance);
  const VekMathVector axes[3] = {plane.GetFirstDirection(), plane.GetSecondDirection(), shape.axis};
  basic.GetHullExtents(first[0], first[1], last[0], last[1], 3, axes, extents);
  Rows rows;
  double low[3], high[3], coefs[6], squares = 0;
  LocateInPlane(few, plane, rows, low, high);
  low[2] = -tolerance, high[2] = tolerance;
  for (int k = 0; k < 3; ++k) {
    const double start = axes[k] * VekMathVector(VekMathPoint(), k < 2 ? plane.GetOrigin() : shape.origin),
                 slack = k < 2 ? kSame * tolerance : 0;
    if (extents[k].GetMin() - start < low[k] - slack || extents[k].GetMax() - start > high[k] + slack) return false;
  }
  if (!FitMap(rows, false, coefs)) return false;
  for (const auto& row : rows)
    for (const int k : {0, 1}) {
      const double miss = coefs[k] * row[0] + coefs[2 + k] * row[1] + coefs[4 + k] - row[2 + k];
      squares += miss * miss;
    }
  return squares > kUneven * kUneven * tolerance * tolerance * static_cast<double>(rows.size());
}

// Gives the samples their natural coordinates, which follow each other over the jumps of an angle. Returns by how much
// the angles grow as the input goes on.
static double LocateAll(const VekSurfaceToCanonic::Samples& samples, const VekCanonicShape& shape,
                        const VekMathVector& first, const VekMathVector& second, double tolerance,
                        std::vector<Natural>& naturals) {
  double turn = 0;
  for (int j = 0; j < samples.nV; ++j)
    for (int i = 0; i < samples.nU; ++i) {
      const size_t k = samples.At(i, j);
      naturals[k] = Locate(shape, first, second, samples.points[k].place, tolerance);
      // Neighbours on the axis have no angle to be followed.
      for (const size_t n : {i > 0 ? k - 1 : k, j > 0 ? k - samples.nU : k}) {
        if (n == k || !naturals[n].hasAngle) continue;
        if (naturals[k].hasAngle) {
          naturals[k].angle = Follow(naturals[k].angle, naturals[n].angle);
          turn += naturals[k].angle - naturals[n].angle;
        }
        if (shape.kind == VekCanonicShape::kTorus) naturals[k].second = Follow(naturals[k].second, naturals[n].second);
        break;
      }
    }
  return turn;
}

// The ranges of the natural coordinates. Whole turns come out exactly; false for more than one, which is no piece of
// the shape.
static bool FindRanges(const VekCanonicShape& shape, const std::vector<Natural>& naturals, double tolerance,
                       double low[2], double high[2]) {
  std::fill_n(low, 2, VekMathInfinite), std::fill_n(high, 2, -VekMathInfinite);
  double reach = 0;
  for (const Natural& natural : naturals) {
    reach = std::max(reach, natural.distance);
    low[1] = std::min(low[1], natural.second), high[1] = std::max(high[1], natural.second);
  }
  // Near the axis angles are uncertain: there a place counts only when it lies outside by more than the tolerance.
  constexpr double kFar = 0.5;  // of the reach
  for (const bool isFar : {true, false})
    for (const Natural& natural : naturals) {
      if (!natural.hasAngle || (natural.distance >= kFar * reach) != isFar) continue;
      const double slack = isFar ? 0 : tolerance / natural.distance;
      if (natural.angle < low[0] - slack) low[0] = natural.angle;
      if (natural.angle > high[0] + slack) high[0] = natural.angle;
    }
  const auto close = [&](int k, double radius) {
    const double slack = tolerance / radius;
    if (high[k] - low[k] > Vek2PI + slack) return false;
    if (high[k] - low[k] > Vek2PI - slack) high[k] = low[k] + Vek2PI;
    return true;
  };
  return close(0, reach) && (shape.kind != VekCanonicShape::kTorus || close(1, shape.tube));
}

// A surface that turns about an axis. Angles count from the place where the input starts, and grow as it goes on. Null
// when the shape has no such piece.
static VekSurface* MakeTurned(VekGeoFactory& factory, const VekSurfaceToCanonic::Samples& samples,
                              VekCanonicShape shape, double tolerance, Rows& rows, double& lineError) {
  if (shape.kind == VekCanonicShape::kSphere)
    shape.axis = FindAxisOfSphere(shape.origin, samples.points, samples.nU, tolerance);
  std::vector<Natural> naturals(samples.points.size());
  VekMathVector first, second;
  for (const int attempt : {0, 1}) {
    for (const VekShapePoint& point : samples.points) {
      first = VekMathVector(shape.origin, point.place);
      first -= shape.axis * (first * shape.axis);
      if (first.Norm() > tolerance) break;
    }
    first.Normalize();
    second = shape.axis ^ first;
    const double turn = LocateAll(samples, shape, first, second, tolerance, naturals);
    if (turn >= 0 || attempt == 1 || shape.kind == VekCanonicShape::kCone) break;
    shape.axis = -shape.axis;
  }
  lineError = GetLineError(samples.points, samples.nU, shape, naturals);
  double low[2], high[2];
  if (!FindRanges(shape, naturals, tolerance, low, high)) return nullptr;
  const VekMathAxis axis(shape.origin, first, second, shape.axis);
  VekSurface* made = nullptr;
  switch (shape.kind) {
    case VekCanonicShape::kCylinder:
      made = factory.CreateCylinder(axis, shape.radius, low[1], high[1], low[0], high[0]);
      break;
    case VekCanonicShape::kSphere:
      made = factory.CreateSphere(axis, shape.radius, low[0], high[0], std::max(low[1], -VekPIBY2),
                                  std::min(high[1], VekPIBY2));
      break;
    case VekCanonicShape::kTorus:
      made = factory.CreateTorus(axis, shape.radius, low[0], high[0], shape.tube, low[1], high[1]);
      break;
    default: {
      // The reference circle is the larger end; rulings run from below up to it.
      const double radius = high[1] * std::sin(shape.opening);
      const VekMathPoint centre = shape.origin + shape.axis * (high[1] * std::cos(shape.opening));
      made = factory.CreateCone(VekMathAxis(centre, first, second, shape.axis), radius, VekPIBY2 - shape.opening,
                                low[0], high[0], std::max(low[1], 0.) - high[1], 0);
      for (Natural& natural : naturals) natural.second -= high[1];
    }
  }
  if (!made) return nullptr;
  const auto* canonic = static_cast<const VekCanonicalSurface*>(made);
  for (size_t k = 0; k < naturals.size(); ++k)
    if (naturals[k].hasAngle)
      rows.push_back({samples.u[k % samples.nU], samples.v[k / samples.nU],
                      canonic->GetMap(1).ToParameter(naturals[k].angle),
                      canonic->GetMap(2).ToParameter(naturals[k].second)});
  return made;
}

VekSurface* VekSurfaceToCanonic::Make(const Samples& samples, const VekCanonicShape& shape,
                                      VekMathTransformation2D& map, double& mapError, double& lineError) {
  const bool isPlane = shape.kind == VekCanonicShape::kPlane;
  Rows rows;
  VekSurface* const made = isPlane ? MakePlane(*GetFactory(), samples, shape, tolerance_, rows)
                                   : MakeTurned(*GetFactory(), samples, shape, tolerance_, rows, lineError);
  if (!made) return nullptr;
  // Planes may also be sheared.
  for (const bool isStraight : {true, false}) {
    double coefs[6];
    mapError = VekMathInfinite;
    if (!FitMap(rows, isStraight, coefs)) break;
    map.SetCoef(coefs);
    mapError = 0;
    for (size_t k = 0; k < samples.points.size(); ++k) {
      const VekMathPoint2D image = map * VekMathPoint2D(samples.u[k % samples.nU], samples.v[k / samples.nU]);
      mapError = std::max(mapError,
                          made->EvalPoint(made->CreateParam(image[0], image[1])).DistanceTo(samples.points[k].place));
    }
    if (mapError <= tolerance_ || !isPlane) break;
  }
  if (isPlane) lineError = mapError;
  return made;
}

// Whether the samples have the shape, and no simpler one that explains them as well: a cylinder so wide that it is a
// plane, a cone so steep that it is a cylinder, a torus so wide that it is a cone.
static bool IsShape(const VekCanonicShape& shape, const std::vector<VekShapePoint>& points, double tolerance,
                    double maxRadius) {
  if (shape.kind == VekCanonicShape::kNone || shape.deviation > tolerance) return false;
  if (std::max(shape.radius, shape.tube) > maxRadius || shape.IsByAccident(points, tolerance)) return false;
  using Shape = VekCanonicShape;
  static constexpr Shape::Kind kSimpler[][4] = {{},
                                                {},
                                                {Shape::kPlane},
                                                {Shape::kPlane},
                                                {Shape::kPlane, Shape::kCylinder},
                                                {Shape::kPlane, Shape::kSphere, Shape::kCylinder, Shape::kCone}};
  for (const Shape::Kind simpler : kSimpler[shape.kind])
    if (simpler != Shape::kNone) {
      const Shape other = Shape::Fit(simpler, points);
      if (other.kind != Shape::kNone && other.deviation <= tolerance && other.radius <= maxRadius &&
          !other.IsByAccident(points, tolerance))
        return false;
    }
  return true;
}

bool VekSurfaceToCanonic::TryShape(const Input& input, const Samples& coarse, const VekCanonicShape& known, int kind,
                                   int requests, bool wantsLimits) {
  const double maxRadius = GetFactory()->GetMaxRadius();
  VekCanonicShape shape = known;
  if (known.kind == VekCanonicShape::kNone || kind == VekCanonicShape::kPlane) {
    shape = VekCanonicShape::Fit(static_cast<VekCanonicShape::Kind>(kind), coarse.points);
    if (!IsShape(shape, coarse.points, tolerance_, maxRadius)) return false;
  } else {
    if (kind != known.kind || std::max(shape.radius, shape.tube) > maxRadius) return false;
    const VekCanonicShape plane = VekCanonicShape::Fit(VekCanonicShape::kPlane, coarse.points);  // so is a slim strip
    if (plane.kind != VekCanonicShape::kNone && plane.deviation <= tolerance_) return false;
  }
  const Samples fine = TellAll(coarse, *input.surface, input.limits, shape, tolerance_)
                           ? coarse
                           : Samples::MakeFine(*input.surface, input.limits);
  if (shape.Measure(fine.points) > tolerance_) return false;
  // Radii next to a whole number of units become that number, as long as the surface stays within the tolerance.
  VekCanonicShape snapped = shape;
  const double unit = input.surface->GetToleranceObject().Scale();
  for (double* const radius : {&snapped.radius, &snapped.tube}) {
    const double whole = std::round(*radius / unit) * unit;
    if (std::fabs(*radius - whole) < 0.5 * tolerance_) *radius = whole;
  }
  if (snapped.Measure(fine.points) <= tolerance_) shape = snapped;

  VekMathTransformation2D map;
  double mapError = 0, lineError = 0;
  VekSurface* const made = Make(fine, shape, map, mapError, lineError);
  if (!made) return false;
  const bool wantsLines = kind == VekCanonicShape::kTorus
                              ? torusControl_ > 0
                              : requests != 0 && (requests & ~(kIsoPlane | kIsoCylinder | kIsoCone | kIsoSphere)) == 0;
  // Lines that are where they should be but for a few tolerances are lines of the shape, too.
  if (wantsLines && lineError > 5 * tolerance_) {
    GetFactory()->Remove(made);
    return false;
  }
  if (kind == VekCanonicShape::kPlane && !wantsLimits) made->SetLimits(made->GetMaxLimits());
  result_ = made;
  ownsResult_ = true;
  // Older levels report no mapping to a plane when the lines of the input are not at right angles.
  const VekMathVector2D alongU = map * VekMathVector2D(1, 0), alongV = map * VekMathVector2D(0, 1);
  constexpr double kSquare = 1e-6;  // cosine between the lines of the net
  const bool isSlanting = std::fabs(alongU * alongV) > kSquare * alongU.Norm() * alongV.Norm();
  isMapped_ = mapError <= tolerance_ &&
              !(kind == VekCanonicShape::kPlane && isSlanting &&
                GetOzmLevel(configuration_.Get(), "") < VekOzmVersionLevel_SurfToCanonic_NonRectangularPlane);
  map_ = map;
  return true;
}
