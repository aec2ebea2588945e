/*
 * Evaluates a circle by arc length and builds its geometry on a plane. A parameter s becomes the
 * angle s / radius_, whose cosine and sine weigh the two directions in Combine; points and
 * derivatives share that path, and just the points add the centre. The radius is a divisor nearly
 * throughout, so it must not be 0. StreamData and Read have to keep the same order of fields:
 * centre, first direction, second direction, radius.
 */
#include "Vek2DCircleEvaluator.h"

#include <cmath>

#include "VekCivilComparison.h"
#include "VekGeoFactory.h"
#include "VekMathCircle.h"
#include "VekOzmStream.h"
#include "VekPCircle.h"
#include "VekPointOnSurface.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

Vek2DCircleEvaluator::Vek2DCircleEvaluator(const Data& data, const VekMathPoint2D& centre,
                                           const VekMathDirection2D& first, const VekMathDirection2D& second,
                                           double radius)
    : VekBasis2DCurveEvaluator(data), centre_(centre), first_(first), second_(second), radius_(radius) {}

Vek2DCircleEvaluator::Vek2DCircleEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                           const VekMathPoint2D& centre, const VekMathDirection2D& first,
                                           const VekMathDirection2D& second, double radius)
    : VekBasis2DCurveEvaluator(configuration, tolerance),
      centre_(centre),
      first_(first),
      second_(second),
      radius_(radius) {}

// Gives a vector relative to the centre. The derivatives use it as it is; Eval has to add the
// centre itself.
void Vek2DCircleEvaluator::Combine(double alongFirst, double alongSecond, double xy[2]) const {
  (first_ * alongFirst + second_ * alongSecond).GetCoord(xy);
}

// With radius 2 and s = pi the angle is pi / 2, so the point lies 2 along the second direction
// from the centre. A negative s runs the other way, and an s beyond one turn comes round again.
long Vek2DCircleEvaluator::Eval(double s, double xy[2]) const {
  Combine(radius_ * std::cos(s / radius_), radius_ * std::sin(s / radius_), xy);
  xy[0] += centre_[0], xy[1] += centre_[1];
  return S_OK;
}

// Signed: from 5 to 2 gives -3.
long Vek2DCircleEvaluator::ComputeLength(double from, double to, double& length) const {
  length = to - from;
  return S_OK;
}

// The factor radius_ of the point cancels against the 1 / radius_ from deriving the angle, so the
// tangent has length 1 when the directions are perpendicular.
long Vek2DCircleEvaluator::EvalFirstDerivInt(double s, double xy[2]) const {
  Combine(-std::sin(s / radius_), std::cos(s / radius_), xy);
  return S_OK;
}

// Points from the curve to the centre with length 1 / radius_, the curvature: 0.5 for radius 2.
long Vek2DCircleEvaluator::EvalSecondDerivInt(double s, double xy[2]) const {
  Combine(-std::cos(s / radius_) / radius_, -std::sin(s / radius_) / radius_, xy);
  return S_OK;
}

long Vek2DCircleEvaluator::EvalThirdDerivInt(double s, double xy[2]) const {
  const double square = radius_ * radius_;
  Combine(std::sin(s / radius_) / square, -std::cos(s / radius_) / square, xy);
  return S_OK;
}

// The tangent turns as much as the radius does. Signed like the length: radius 2 from 0 to pi
// gives pi / 2.
long Vek2DCircleEvaluator::ComputeAngle(double from, double to, double& angle) const {
  angle = (to - from) / radius_;
  return S_OK;
}

VekMathCircle Vek2DCircleEvaluator::GetMathCircle() const {
  return {{centre_[0], centre_[1], 0}, {first_[0], first_[1], 0}, {second_[0], second_[1], 0}, radius_};
}

// Projects in space on the circle lifted to z = 0, then turns the angle into a length, so that
// Eval(s) gives the projected point.
void Vek2DCircleEvaluator::ParamOfPoint(const VekMathPoint2D& point, double& s) const {
  double angle = 0;
  GetMathCircle().Project({point[0], point[1], 0}, angle);
  s = angle * radius_;
}

// Null without a plane or its factory. The civil evaluator and the configuration play no part.
VekGeometry* Vek2DCircleEvaluator::CreateGeometry(const VekCivilCurveEvaluatorImp*, VekSoftwareConfiguration*,
                                                  VekSurface* plane) const {
  VekGeoFactory* const factory = plane ? plane->GetFactory() : nullptr;
  if (!factory) return nullptr;
  VekSurParam params[3];
  bool isPoint;
  // This test must come first: isPoint has no value of its own and is read after a successful
  // call. Without limits the whole circle is made from its radius and centre.
  if (!ComputeLimitParams(plane, params, isPoint))
    return factory->CreatePCircle(radius_, plane->CreateParam(centre_[0], centre_[1]), plane);
  // A range that shrinks to one place can not fix an arc by three points, so it becomes a point.
  if (isPoint) return factory->CreatePointOnSurface(params[1], plane);
  return factory->CreatePCircle(params[0], params[1], params[2], plane);
}

// The cast is unchecked, so the caller must pass another circle evaluator. The comparison stops at
// the first field that differs; the placements are ignored.
bool Vek2DCircleEvaluator::CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D*,
                                       const VekMathTransformation2D*, VekOzmOutput* out) const {
  const auto& recorded = static_cast<const Vek2DCircleEvaluator&>(other);
  const VekCivilComparison compare{GetTolerance(), "Circle", out};
  return compare.Place("center", centre_, recorded.centre_) &&
         compare.Direction("direction (1)", first_, recorded.first_) &&
         compare.Direction("direction (2)", second_, recorded.second_) &&
         compare.Length("radius", radius_, recorded.radius_);
}

void Vek2DCircleEvaluator::DumpData(VekOzmOutput& out) const {
  out << "  centre: " << VekGeoOpDebug::StringFromMathPoint2D(centre_)
      << "\n   dir-X: " << VekGeoOpDebug::StringFromDirection2D(first_)
      << "\n   dir-Y: " << VekGeoOpDebug::StringFromDirection2D(second_)
      << "\n  radius: " << VekGeoOpDebug::StringFromDouble(radius_) << "\n";
}

void Vek2DCircleEvaluator::StreamData(VekOzmStream& stream) const {
  stream.WriteVector2D({centre_[0], centre_[1]});
  stream.WriteVector2D(first_);
  stream.WriteVector2D(second_);
  stream.WriteDouble(radius_);
}

// The centre and the radius are lengths and go through the scale manager; the directions carry no
// length and are read as they stand. The caller gets a new object.
VekBasis2DCurveEvaluator* Vek2DCircleEvaluator::Read(VekOzmStream& stream, int, const Data& data) {
  VekMathVector2D first, second;
  const VekMathPoint2D centre = VekGeoQBRScaleManager::ReadPoint2D(data.scaleManager, stream);
  stream.ReadVector2D(first);
  stream.ReadVector2D(second);
  const double radius = VekGeoQBRScaleManager::ReadDouble(data.scaleManager, stream, 1);
  return new Vek2DCircleEvaluator(data, centre, VekMathDirection2D(first), VekMathDirection2D(second), radius);
}
