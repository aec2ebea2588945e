/*
 * Pairs a plane curve evaluator with the civil data that describes it and checks one against the
 * other. Stream and UnStream handle the evaluator before the data. The validating methods get the
 * data through GetData, evaluate the curve at its ends and compare it with the stored values, or
 * with the circle or line it should touch. Allowance sets how far values may differ. Visualise
 * draws the curve and, on request, its limits.
 */
#include "pelmora/civil/VekCivilCurveEvaluatorImp.h"

#include <cmath>

#include "VekCivilHorizCurveDataImp.h"
#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekMathComparison.h"
#include "VekMathDirection2D.h"
#include "VekMeasureWay.h"
#include "VekOzmOutput.h"
#include "VekPointOnCurve.h"
#include "pelmora/framework/VekGeoOpDebug.h"

VekCivilCurveEvaluatorImp::~VekCivilCurveEvaluatorImp() {
  if (ownsEvaluator_) delete evaluator_;
}

bool VekCivilCurveEvaluatorImp::CompareEvaluator(const VekCivilCurveEvaluatorImp* other, VekOzmOutput* out) const {
  // Null data in the other element needs no test here, as Compare answers it with false.
  return other && evaluator_ && other->evaluator_ && evaluator_->Compare(other->evaluator_, out) && data_ &&
         data_->Compare(other->data_.get(), out);
}

void VekCivilCurveEvaluatorImp::Dump(const VekCivilCurveEvaluatorImp* element, VekOzmOutput& out) {
  if (!element) {
    out << "VekCivilCurveEvaluatorImp is NULL\n";
    return;
  }
  VekBasis2DCurveEvaluator::Dump(element->evaluator_, out);
  VekCivilCurveDataImp::Dump(element->data_.get(), out);
}

void VekCivilCurveEvaluatorImp::Stream(const VekCivilCurveEvaluatorImp* element, VekOzmStream& stream) {
  if (!element) return;
  VekBasis2DCurveEvaluator::Stream(element->evaluator_, stream);
  VekCivilCurveDataImp::Stream(element->data_.get(), stream);
}

VekCivilCurveEvaluatorImp* VekCivilCurveEvaluatorImp::UnStream(VekOzmStream& stream,
                                                               VekSoftwareConfiguration* configuration,
                                                               const VekTolerance& tolerance,
                                                               VekGeoQBRScaleManager* scaleManager, int version) {
  constexpr int kHasData = 2;  // before, records held only the curve
  if (version < kHasData) {
    VekCivilCurveEvaluatorImp* older = nullptr;
    VekReadCivilCurveEvaluator(stream, scaleManager, older, tolerance, configuration);
    return older;
  }
  // Held by a unique_ptr while the data is read, so that an exception there does not leak it.
  std::unique_ptr<VekBasis2DCurveEvaluator> evaluator(
      VekBasis2DCurveEvaluator::UnStream(stream, configuration, tolerance, scaleManager));
  VekCivilCurveDataImp* const data = VekCivilCurveDataImp::UnStream(stream, configuration, tolerance, scaleManager);
  return new VekCivilCurveEvaluatorImp(evaluator.release(), data);
}

namespace {

using Data = VekCivilHorizCurveDataImp;
using Def = VekCivilCurveDef;

// A non-null answer also means that the element has an evaluator, which the validating methods
// dereference without a further test. The kind is tested by name before the cast.
const Data* GetData(const VekCivilCurveEvaluatorImp* element) {
  const VekCivilCurveDataImp* const data = element && element->GetEvaluatorImp() ? element->GetCivilDataImp() : nullptr;
  return data && data->IsAKindOf("VekCivilHorizCurveDataImp") ? static_cast<const Data*>(data) : nullptr;
}

// A curve and its derivatives at a parameter.
struct Place {
  VekMathPoint2D point;
  VekMathVector2D d1, d2;

  Place(const VekBasis2DCurveEvaluator& curve, double t) {
    double xy[2] = {0, 0};
    curve.EvalPoint(t, point);
    // A failed evaluation leaves the vector at its default instead of giving it stale coordinates.
    if (curve.EvalFirstDeriv(t, xy) == S_OK) d1.SetCoord(xy);
    if (curve.EvalSecondDeriv(t, xy) == S_OK) d2.SetCoord(xy);
  }
  // The cross product over the cube of the speed holds for any parameter. On a circle of radius 10
  // run anticlockwise, d1 = (0, 10) and d2 = (-10, 0) give 100 / 1000 = 0.1.
  double Curvature() const { return (d1 ^ d2) / std::pow(d1.SquareNorm(), 1.5); }  // positive to the left
};

// Of a polygon along the curve, whose sides are about as long as the resolution; `step` becomes their length.
double SampleCurveLength(const VekTolerance& tolerance, const VekBasis2DCurveEvaluator& curve, double from, double to,
                         double& step) {
  constexpr double kMostSides = 10000;
  step = 0;
  if (!(to > from)) return 0;
  // With a resolution of 0.001 a range of 5 gets 5000 sides of 0.001, while a range of 100 stops
  // at 10000 sides of 0.01.
  const int n = static_cast<int>(std::min(kMostSides, std::ceil((to - from) / tolerance.Resolution())));
  step = (to - from) / n;
  return VekMeasureWay(n, [&](double share) {
    VekMathPoint2D place;
    curve.EvalPoint(std::lerp(from, to, share), place);
    return place;
  });
}

// The allowed error of a value of the curve after it was solved for.
struct Allowance {
  double length, angle;
  explicit Allowance(const VekTolerance& tolerance) : length(tolerance.Epsg()), angle(tolerance.AngleEpsilon()) {}
  static bool IsSame(double value, double given, double allowed) {
    constexpr double kRelative = 1e-9;
    // The relative part allows for rounding in large values: at 1e6 it adds 0.001. A value that is
    // not a number does not pass.
    return std::fabs(value - given) <= allowed + kRelative * std::max(std::fabs(value), std::fabs(given));
  }
};

bool IsCartesian(VekCivilCurveType type) {
  return type == VekCivilCurve_Parabola_3 || type == VekCivilCurve_SineHalfWavelengthDiminishingTangent;
}

}  // namespace

// Checks the stored values against the curve itself. A missing radius fails, while a missing
// length or angle is passed over. Shifting must be absent for a curve that starts on a circle or
// lies between two, and present for the others.
bool VekCivilCurveEvaluatorImp::ValidateEvaluator(const VekTolerance& tolerance,
                                                  const VekCivilCurveEvaluatorImp* element) {
  const Data* const data = GetData(element);
  if (!data) return false;
  const VekBasis2DCurveEvaluator& curve = *element->evaluator_;
  const Allowance allowed(tolerance);
  const bool isCartesian = IsCartesian(data->GetCivilCurveType());
  double start = 0, end = 0, value, step;
  curve.GetMaxDomain(start, end);

  // The radius is that of the end; of the tighter end between two circles.
  if (!data->GetParam(Def::RADIUS, value)) return false;
  const Place first(curve, start), last(curve, end);
  // A radius of the model's size or more counts as straight and is not compared.
  if (!isCartesian && value < tolerance.ModelSize()) {
    const bool isAtStart = data->IsRadiusAtStart();
    if (!Allowance::IsSame(1 / std::fabs((isAtStart ? first : last).Curvature()), value, allowed.length)) return false;
  }
  if (data->GetParam(Def::LENGTH, value)) {
    // Some elements measure it from where the curve would be straight.
    double from = start, to = end;
    // Moves the limit nearer to 0 onto 0: a domain from 20 to 50 is measured from 0 to 50, one
    // from -50 to -20 from -50 to 0.
    if (data->CountsFromInflection()) (std::fabs(end) >= std::fabs(start) ? from : to) = 0;
    const double length = SampleCurveLength(tolerance, curve, from, to, step);
    // The polygon's chords cut the bends and come out a little short, hence a whole side is
    // allowed.
    if (std::fabs(length - value) > step) return false;
  }
  if (data->IsBetweenCircles()) return !data->GetParam(Def::SHIFTING, value);
  if (data->GetParam(Def::ANGLE, value)) {
    double angle = 0;
    curve.ComputeAngle(start, end, angle);
    if (!Allowance::IsSame(angle, value, allowed.angle)) return false;
  }
  const bool hasShifting = data->GetParam(Def::SHIFTING, value);
  if (data->StartsOnCircle()) return !hasShifting;
  if (!hasShifting) return false;
  if (isCartesian || !(last.Curvature() != 0)) return true;
  // The end circle's distance from the start tangent.
  const VekMathVector2D in = VekMathVector2D(-last.d1[1], last.d1[0]) / (last.d1.Norm() * last.Curvature());
  // The centre's distance from the start tangent, less the radius: with the tangent on the x axis,
  // a radius of 10 and a centre at (30, 10.4), the shifting is 0.4.
  const double away = std::fabs(first.d1 ^ (last.point + in - first.point)) / first.d1.Norm() - in.Norm();
  return Allowance::IsSame(away, value, allowed.length + 1e-12 * in.Norm());
}

// Checks that one end of the curve meets the given circle in place, direction and curvature. Data
// that gives no circle for that end fails.
bool VekCivilCurveEvaluatorImp::ValidateEvaluator_Circle(const VekTolerance& tolerance,
                                                         const VekCivilCurveEvaluatorImp* element, bool atStart) {
  const Data* const data = GetData(element);
  VekMathPoint2D centre;
  double radius = 0, start = 0, end = 0;
  int orientation = -1;
  if (!data || !data->GetInputData_Circle(atStart, centre, radius, orientation) || orientation < 0) return false;
  const VekBasis2DCurveEvaluator& curve = *element->evaluator_;
  curve.GetCurDomain(start, end);
  const Place place(curve, atStart ? start : end);
  const Allowance allowed(tolerance);
  const VekMathVector2D arm = place.point - centre;
  if (!Allowance::IsSame(arm.Norm(), radius, allowed.length)) return false;
  // The circle's direction of travel at this point: clockwise, an arm of (10, 0) gives (0, -10).
  const VekMathVector2D along =
      orientation == CLOCKWISE ? VekMathVector2D(arm[1], -arm[0]) : VekMathVector2D(-arm[1], arm[0]);
  if (!(std::fabs(along.GetAngleTo(place.d1)) < allowed.angle)) return false;
  if (IsCartesian(data->GetCivilCurveType())) return true;
  // Curvature is positive to the left, so a clockwise circle is compared with the negative radius.
  return Allowance::IsSame(1 / place.Curvature(), orientation == CLOCKWISE ? -radius : radius, allowed.length);
}

bool VekCivilCurveEvaluatorImp::ValidateEvaluator_Line(const VekTolerance& tolerance,
                                                       const VekCivilCurveEvaluatorImp* element, bool atStart) {
  const Data* const data = GetData(element);
  VekMathPoint2D point;
  VekMathDirection2D direction;
  if (!data || !data->GetInputData_Line(point, direction)) return false;
  const VekBasis2DCurveEvaluator& curve = *element->evaluator_;
  double start = 0, end = 0;
  curve.GetMaxDomain(start, end);
  const Place place(curve, atStart ? start : end);
  const Allowance allowed(tolerance);
  const VekMathVector2D away = place.point - point;
  // The cross products give the distance from the line and the sine of the angle to it, so a curve
  // that runs against the direction passes too. The relative term allows for rounding far from the
  // given point, and the curvature is scaled to a length before it is compared.
  return std::fabs(direction ^ away) < allowed.length + 1e-9 * away.Norm() &&
         std::fabs(direction ^ place.d1) < allowed.angle * place.d1.Norm() &&
         std::fabs(place.Curvature()) * tolerance.SquareScale() < allowed.length;
}

void VekCivilCurveEvaluatorImp::ParameterScan(const VekCivilCurveEvaluatorImp* element, VekGeoFactory* factory,
                                              Def::ParamType a, Def::ParamType b, Def::ParamType c) {
  if (element && element->evaluator_) element->evaluator_->ParameterScan(factory, a, b, c);
}

VekGeometry* VekCivilCurveEvaluatorImp::Visualise(const VekCivilCurveEvaluatorImp* element,
                                                  VekSoftwareConfiguration* configuration, VekSurface* plane,
                                                  bool withLimits) {
  if (!element || !element->evaluator_) return nullptr;
  VekGeometry* const geometry = element->evaluator_->CreateGeometry(element, configuration, plane);
  // Geometry that is not a curve is returned without being drawn.
  if (VekCurve* const curve = dynamic_cast<VekCurve*>(geometry)) {
    VekGeoOpDebug::ShowAndExplicit(curve, VekGeoOpDebug::_Colour_Yellow);
    if (withLimits) VisualiseLimits(curve);
  }
  return geometry;
}

void VekCivilCurveEvaluatorImp::VisualiseLimits(const VekCurve* curve) {
  if (!curve) return;
  const VekCrvLimits limits = curve->GetLimits();
  const auto draw = [&](double t, const char* name) {
    const VekGeometry* const point = VekGeoOpDebug::DrawPointAndTangentOnCurve(curve, curve->CreateParam(t));
    VekGeoOpDebug::CreateLabel("CIVIL", name, point);
  };
  draw(limits.GetLowParam(), "P0");
  draw(limits.GetHighParam(), "P1");
}
