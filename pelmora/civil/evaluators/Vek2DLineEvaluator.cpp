/*
 * Evaluates a straight line as origin plus direction times length, and builds its geometry on a
 * plane. The derivatives follow directly: the first is the direction, the higher ones are zero.
 * CreateGeometry cuts the line to the limits of the domain, or to a long finite piece when there
 * are none. StreamData and Read must agree on the order, origin before direction.
 */
#include "Vek2DLineEvaluator.h"

#include "VekCivilComparison.h"
#include "VekGeoFactory.h"
#include "VekOzmStream.h"
#include "VekPLine.h"
#include "VekPointOnSurface.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

Vek2DLineEvaluator::Vek2DLineEvaluator(const Data& data, const VekMathPoint2D& origin,
                                       const VekMathDirection2D& direction)
    : VekBasis2DCurveEvaluator(data), origin_(origin), direction_(direction) {}

Vek2DLineEvaluator::Vek2DLineEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                       const VekMathPoint2D& origin, const VekMathDirection2D& direction)
    : VekBasis2DCurveEvaluator(configuration, tolerance), origin_(origin), direction_(direction) {}

// From origin (1, 2) in direction (0, 1), t = 3 gives (1, 5); a negative t lies behind the origin.
long Vek2DLineEvaluator::Eval(double t, double xy[2]) const {
  (origin_ + direction_ * t).GetCoord(xy);
  return S_OK;
}

// The difference is a length because the direction has length 1. It is negative when to lies
// before from.
long Vek2DLineEvaluator::ComputeLength(double from, double to, double& length) const {
  length = to - from;
  return S_OK;
}

// The same at each parameter, so t is not used.
long Vek2DLineEvaluator::EvalFirstDerivInt(double, double xy[2]) const {
  direction_.GetCoord(xy);
  return S_OK;
}

long Vek2DLineEvaluator::EvalSecondDerivInt(double, double xy[2]) const {
  xy[0] = xy[1] = 0;
  return S_OK;
}

long Vek2DLineEvaluator::EvalThirdDerivInt(double t, double xy[2]) const { return EvalSecondDerivInt(t, xy); }

// A straight line does not turn, whatever the range.
long Vek2DLineEvaluator::ComputeAngle(double, double, double& angle) const {
  angle = 0;
  return S_OK;
}

// Null without a plane or its factory.
VekGeometry* Vek2DLineEvaluator::CreateGeometry(const VekCivilCurveEvaluatorImp*, VekSoftwareConfiguration*,
                                                VekSurface* plane) const {
  VekGeoFactory* const factory = plane ? plane->GetFactory() : nullptr;
  if (!factory) return nullptr;
  VekSurParam params[3];
  bool isPoint;
  // isPoint is set by this call and may be read just after it succeeds, so the case without limits
  // is handled first.
  if (!ComputeLimitParams(plane, params, isPoint)) {
    // A line on a plane needs two ends, so an unlimited one reaches 1000 times the scale to either
    // side: with scale 1, origin (0, 0) and direction (1, 0) it runs from (-1000, 0) to (1000, 0).
    const VekMathVector2D reach = direction_ * (1000 * factory->GetToleranceObject().Scale());
    const VekMathPoint2D ends[2] = {origin_ - reach, origin_ + reach};
    return factory->CreatePLine(plane->CreateParam(ends[0][0], ends[0][1]), plane->CreateParam(ends[1][0], ends[1][1]),
                                plane);
  }
  // Has to precede the line, whose two ends would fall together here.
  if (isPoint) return factory->CreatePointOnSurface(params[1], plane);
  return factory->CreatePLine(params[0], params[2], plane);
}

// The cast is unchecked: other must be a line evaluator. The origin counts as well as the
// direction, since it fixes where the parameter is 0.
bool Vek2DLineEvaluator::CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D*,
                                     const VekMathTransformation2D*, VekOzmOutput* out) const {
  const auto& recorded = static_cast<const Vek2DLineEvaluator&>(other);
  const VekCivilComparison compare{GetTolerance(), "Line", out};
  return compare.Place("origin", origin_, recorded.origin_) &&
         compare.Direction("direction", direction_, recorded.direction_);
}

void Vek2DLineEvaluator::DumpData(VekOzmOutput& out) const {
  out << "  from: " << VekGeoOpDebug::StringFromMathPoint2D(origin_)
      << "\n  in direction: " << VekGeoOpDebug::StringFromDirection2D(direction_) << "\n";
}

void Vek2DLineEvaluator::StreamData(VekOzmStream& stream) const {
  stream.WriteVector2D({origin_[0], origin_[1]});
  stream.WriteVector2D(direction_);
}

// The origin is scaled to the model, the direction is not. The caller gets a new object.
VekBasis2DCurveEvaluator* Vek2DLineEvaluator::Read(VekOzmStream& stream, int, const Data& data) {
  VekMathVector2D direction;
  const VekMathPoint2D origin = VekGeoQBRScaleManager::ReadPoint2D(data.scaleManager, stream);
  stream.ReadVector2D(direction);
  return new Vek2DLineEvaluator(data, origin, VekMathDirection2D(direction));
}
