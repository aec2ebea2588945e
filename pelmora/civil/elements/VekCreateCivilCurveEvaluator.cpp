// Functions that make alignment elements.

#include <cmath>

#include "Vek2DCatenaryEvaluator.h"
#include "VekCivilHorizCurveDataCircle.h"
#include "VekCivilHorizCurveDataCircleCircle.h"
#include "VekCivilHorizCurveDataLine.h"
#include "VekComputeCivilCurve.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekTolerance.h"
#include "pelmora/factories/CivilFactories.h"

using Def = VekCivilCurveDef;
using Circle = VekCivilHorizCurveDataCircle::Circle;

namespace {

// What callers get besides the element.
struct Characteristics {
  VekMathPoint2D position;
  // A is a length, the square root of the parameter A2.
  double length = 0, start = 0, end = 0, A = 0;
};

// Takes ownership of data at once, so callers pass a fresh object and must not touch it
// afterwards. S_OK with a null element is a regular outcome, that of a point, so callers must test
// the pointer as well as the status.
long Compute(VekComputeCivilCurve::Kind kind, VekCivilHorizCurveDataImp* data, VekCivilCurveEvaluator*& element,
             Characteristics* values = nullptr) {
  element = nullptr;
  VekComputeCivilCurve op(kind, std::unique_ptr<VekCivilHorizCurveDataImp>(data));
  op.Run();
  // The values have to be read here, because TakeEvaluator below takes the solved data away
  // together with the curve.
  if (values && op.GetRunStatus() == S_OK) {
    const VekCivilHorizCurveDataImp& solved = op.GetData();
    solved.GetPosition(values->position);
    solved.GetParam(Def::LENGTH, values->length);
    values->start = solved.GetMinDomain(), values->end = solved.GetMaxDomain();
    // GetParam puts the square into A first, and the root then replaces it: 2500 becomes 50. Data
    // without A2 skip the root.
    if (solved.GetParam(Def::A2, values->A)) values->A = std::sqrt(values->A);
  }
  // From here on the caller owns the element.
  element = op.TakeEvaluator().release();
  return op.GetRunStatus();
}

// The common end of the overloads that start from a circle, whether the caller gives it or it is
// measured on a previous element.
long ComputeFromCircle(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration, VekCivilCurveType type,
                       const VekCivilHorizParamSet& values, int transition, const Circle& circle,
                       const VekMathPoint2D& start, VekCivilCurveEvaluator*& element) {
  return Compute(
      VekComputeCivilCurve::CircleParams,
      new VekCivilHorizCurveDataCircleParams(configuration, tolerance, type, values, transition, circle, start),
      element);
}

// Merges two parameters into one set. One with a value goes in by type and value under the
// tolerance, and one without goes in whole, so that the set still learns of it.
VekCivilHorizParamSet MakeSet(const VekTolerance& tolerance, const VekCivilCurveParam& a, const VekCivilCurveParam& b) {
  VekCivilHorizParamSet set;
  for (const VekCivilCurveParam* param : {&a, &b}) {
    const VekCivilHorizParam value(*param);
    value.IsValueSet() ? set.Fill(tolerance, value.GetType(), value.GetValue()) : set.Fill(value);
  }
  return set;
}
// An infinite radius is a curvature of zero. The overloads with a single parameter use this as
// their second one, so their element ends straight.
const VekCivilCurveParam kStraightEnd(Def::RADIUS, VekMathInfinite);

// The circle of curvature at the end of an element.
long GetEndCircle(const VekCivilCurveEvaluator* previous, Circle& circle, VekMathPoint2D& start) {
  // A missing element gives a null curve here, which the test below turns into E_FAIL.
  const VekBasis2DCurveEvaluator* const curve =
      previous ? VekCivilCurveEvaluatorImp::GetImpl(previous)->GetEvaluatorImp() : nullptr;
  // Starts as an invalid value, so that a curve that reports success without an orientation is
  // still refused at the end.
  int orientation = -1;
  if (!curve || curve->ComputeEndCircleData(start, circle.centre, circle.radius, orientation) != S_OK) return E_FAIL;
  // The cast comes before the check, so the circle may be used only when S_OK is returned.
  circle.orientation = static_cast<VekCivilInput_ClockOrientation>(orientation);
  return orientation < 0 ? E_FAIL : S_OK;
}

}  // namespace

// Makes a cable between two points in space: it lays a vertical plane through them, brings both
// into that plane and solves the catenary there. The caller needs the plane to place the flat
// result. Without gravity there is no vertical, so the plane stays as it was and the cable is
// null.
long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint& first, const VekMathPoint& second, double length,
                                  const VekMathVector& gravity, VekMathPlane& plane, Vek2DCurveEvaluator*& cable) {
  cable = nullptr;
  if (!(gravity.Norm() > 0)) return 1;  // also for NaN
  const VekMathVector up = -gravity, chord = second - first;
  // The cross product's size is the horizontal distance times the size of up, which is not a unit
  // vector. Scaling the right side likewise leaves a plain test of the distance: for ends 3 apart
  // and 4 in height under a gravity of 9.81, 29.43 is compared with Epsg times 9.81.
  if ((chord ^ up).Norm() > tolerance.Epsg() * up.Norm()) {
    // The double cross product is the horizontal part of the chord, pointing from first to second.
    // The second point thus gets a positive abscissa, which the catenary solver requires.
    plane.Set(first, up ^ (chord ^ up), up);
  } else {  // above each other: any vertical plane
    const VekMathVector across = gravity ^ VekMathI;
    // A gravity along x has no cross product with x, so y takes its place. The test is relative to
    // the size of gravity, so the unit in which gravity is given has no influence.
    plane.Set(first, across.Norm() > tolerance.AngleEpsilon() * up.Norm() ? across : gravity ^ VekMathJ, gravity);
  }
  VekMathPoint2D ends[2];
  const VekMathPoint* const points[2] = {&first, &second};
  // The first point is the plane's origin, so its coordinates come out as zero up to rounding.
  for (int i = 0; i < 2; ++i) {
    double u = 0, v = 0;
    Projection(*points[i], plane, u, v);
    ends[i].SetCoord(u, v);
  }
  // A reference to a base class pointer cannot bind to a pointer to the derived class, hence the
  // separate variable.
  VekBasis2DCurveEvaluator* curve = nullptr;
  const long status =
      Vek2DCatenaryEvaluator::CreateCatenaryEvaluator(tolerance, configuration, ends[0], ends[1], length, curve);
  cable = curve;
  return status;
}

// Passes length and radius on as the two known values and leaves the other three null, which marks
// them as not given. The addresses are those of local copies and hold for the duration of the
// call.
long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                  const VekMathVector2D& side, double length, double radius, VekCivilCurveType type,
                                  VekCivilCurveEvaluator*& element, uchar) {
  return VekCreateCivilCurveEvaluator(tolerance, configuration, start, tangent, side, type, element, nullptr, &length,
                                      &radius, nullptr, nullptr);
}

// Finds the transition that leaves start along tangent and reaches a given end. It solves the data
// directly rather than through Compute, so no operator runs here. The three output values are
// written only when a curve is made.
long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                  const VekMathPoint2D& end, VekCivilCurveType type, VekMathPoint2D& origin,
                                  double& length, double& a, VekCivilCurveEvaluator*& element, uchar accurate) {
  element = nullptr;
  if (type != VekCivilCurve_Parabola_3 && type != VekCivilCurve_Clothoide) return E_NOTIMPL;
  // The smart pointer frees the data on each early return below.
  auto data = std::make_unique<VekCivilHorizCurveDataPtPtDir>(configuration, tolerance, type, start, tangent, end);
  const Def::CheckParamValue status = data->ComputeMainParams();
  // A point is a success without a curve: element stays null, and origin, length and a keep what
  // the caller had in them.
  if (status == Def::IsAPoint) return S_OK;
  // Issue is a failure of the computation, while any other status means that the values describe
  // no element.
  if (status != Def::IsOK) return status == Def::Issue ? E_FAIL : 1;
  VekBasis2DCurveEvaluator* curve = nullptr;
  if (const long made = data->CreateEvaluator(curve, accurate != 0); made != S_OK) return made;
  data->GetPosition(origin);
  data->GetParam(Def::LENGTH, length);
  // The data give the square of a, hence the root. A clothoid of length 100 that ends at radius
  // 400 has 40000 here and an a of 200.
  data->GetParam(Def::A2, a);
  a = std::sqrt(a);
  // The element takes over the curve and the data, so this has to follow the reads above.
  element = new VekCivilCurveEvaluatorImp(curve, data.release());
  return S_OK;
}

// Solves a transition of given length that starts on a circle, where the second circle is known by
// its radius and not by its centre. Which way the transition goes is the caller's choice.
long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint2D& centre, double radius1,
                                  VekCivilInput_ClockOrientation orientation, const VekMathPoint2D& start,
                                  double radius2, VekCivilCurve_CircleCircleTransition transition, double length,
                                  VekCivilCurveType type, VekMathPoint2D& origin, VekMathInterval& domain, double& a,
                                  VekCivilCurveEvaluator*& element, uchar) {
  Characteristics values;
  const long status =
      Compute(VekComputeCivilCurve::CircleCircleFixedLength,
              new VekCivilHorizCurveDataCircleCircleFixedLength(
                  configuration, tolerance, type, {centre, radius1, orientation}, start, radius2, transition, length),
              element, &values);
  // The commas keep the three assignments under the one condition, so a failure leaves the
  // caller's variables alone. For a point they are written too, although element is null.
  if (status == S_OK) origin = values.position, domain.Set(values.start, values.end), a = values.A;
  return status;
}

// The extra null pointer selects the overload with a helper element, which does the work.
long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint2D& centre1, double radius1,
                                  VekCivilInput_ClockOrientation orientation, const VekMathPoint2D& centre2,
                                  double radius2, VekCivilCurveType type, VekMathPoint2D& origin,
                                  VekMathInterval& domain, double& a, VekCivilCurveEvaluator*& element, uchar) {
  return VekCreateCivilCurveEvaluator(tolerance, configuration, centre1, radius1, orientation, centre2, radius2, type,
                                      nullptr, origin, domain, a, element);
}

// The search needs no helper.
long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint2D& centre1, double radius1,
                                  VekCivilInput_ClockOrientation orientation, const VekMathPoint2D& centre2,
                                  double radius2, VekCivilCurveType type, const VekCivilCurveEvaluator*,
                                  VekMathPoint2D& origin, VekMathInterval& domain, double& a,
                                  VekCivilCurveEvaluator*& element, uchar) {
  Characteristics values;
  // Only the first circle has an orientation. The second is given by centre and radius alone.
  const long status = Compute(VekComputeCivilCurve::CircleCircle,
                              new VekCivilHorizCurveDataCircleCircle(configuration, tolerance, type,
                                                                     {centre1, radius1, orientation}, centre2, radius2),
                              element, &values);
  if (status == S_OK) origin = values.position, domain.Set(values.start, values.end), a = values.A;
  return status;
}

// Continues a previous element with one known value. The element goes from the curvature at the
// previous end to a straight end, with the transition choice at zero.
long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                  const VekCivilCurveEvaluator* previous, VekCivilCurveType type,
                                  const VekCivilCurveParam& value, VekCivilCurveEvaluator*& element) {
  return VekCreateCivilCurveEvaluator(tolerance, configuration, previous, type, value, kStraightEnd,
                                      VekCivilCurve_CircleCircleTransition{0}, element);
}

long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                  const VekCivilCurveEvaluator* previous, VekCivilCurveType type,
                                  const VekCivilCurveParam& value1, const VekCivilCurveParam& value2,
                                  VekCivilCurve_CircleCircleTransition transition, VekCivilCurveEvaluator*& element) {
  // Cleared here because a failure of GetEndCircle returns before Compute could do it.
  element = nullptr;
  Circle circle;
  VekMathPoint2D start;
  // The new element starts where the previous one ends, with the circle that fits it there, so
  // position and curvature carry on across the joint.
  if (const long status = GetEndCircle(previous, circle, start); status != S_OK) return status;
  return ComputeFromCircle(tolerance, configuration, type, MakeSet(tolerance, value1, value2), transition, circle,
                           start, element);
}

// The counterpart of the overload with one value and a previous element, for callers who know the
// circle themselves.
long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint2D& centre, double radius,
                                  VekCivilInput_ClockOrientation orientation, const VekMathPoint2D& start,
                                  VekCivilCurveType type, const VekCivilCurveParam& value,
                                  VekCivilCurveEvaluator*& element) {
  return VekCreateCivilCurveEvaluator(tolerance, configuration, centre, radius, orientation, start, type, value,
                                      kStraightEnd, VekCivilCurve_CircleCircleTransition{0}, element);
}

long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint2D& centre, double radius,
                                  VekCivilInput_ClockOrientation orientation, const VekMathPoint2D& start,
                                  VekCivilCurveType type, const VekCivilCurveParam& value1,
                                  const VekCivilCurveParam& value2, VekCivilCurve_CircleCircleTransition transition,
                                  VekCivilCurveEvaluator*& element) {
  // The circle and the start are used as given. Unlike the overload with a previous element,
  // nothing is measured first that could fail.
  return ComputeFromCircle(tolerance, configuration, type, MakeSet(tolerance, value1, value2), transition,
                           {centre, radius, orientation}, start, element);
}

// Joins a line, given by a point and a direction, to a circle. Where the transition leaves the
// line is part of the solution and comes back in start.
long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint2D& onLine, const VekMathVector2D& direction,
                                  const VekMathPoint2D& centre, double radius, VekCivilCurveType type,
                                  VekMathPoint2D& start, double& length, double& a, VekCivilCurveEvaluator*& element,
                                  uchar) {
  Characteristics values;
  const long status =
      Compute(VekComputeCivilCurve::LineCircle,
              new VekCivilHorizCurveDataLineCircle(configuration, tolerance, type, onLine, direction, centre, radius),
              element, &values);
  // On failure start, length and a keep their old values, so callers must look at the status
  // before they use them.
  if (status == S_OK) start = values.position, length = values.length, a = values.A;
  return status;
}

// Makes an element that leaves start along tangent and bends towards side. A null pointer means
// that the value is not known. Note that a2 is the square: for an A of 200, pass 40000.
long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                  const VekMathVector2D& side, VekCivilCurveType type, VekCivilCurveEvaluator*& element,
                                  const double* a2, const double* length, const double* radius, const double* angle,
                                  const double* shifting, uchar) {
  return Compute(
      VekComputeCivilCurve::LineParams,
      new VekCivilHorizCurveDataLineParams(configuration, tolerance, type,
                                           {tolerance, a2, length, radius, angle, shifting}, start, tangent, side),
      element);
}

// Works backwards from the end: a first solution finds where the element begins and how it points
// there, and the ordinary overload then builds it forwards from that start. The result is thus the
// same kind of element as one made from its start.
long VekCreateCivilCurveEvaluatorFromEnd(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                         const VekMathPoint2D& end, const VekMathVector2D& tangent,
                                         const VekMathVector2D& side, double length, double radius,
                                         VekCivilCurveType type, VekCivilCurveEvaluator*& element, uchar) {
  element = nullptr;
  // Serves for the start alone and is dropped on return, so it can live on the stack.
  VekCivilHorizCurveDataPtDirEnd data(configuration, tolerance, type,
                                      {tolerance, nullptr, &length, &radius, nullptr, nullptr}, end, tangent, side);
  const Def::CheckParamValue status = data.ComputeMainParams();
  // A point goes on to the forward construction, which reports it in its own way. The other
  // statuses map to 1 and E_FAIL as elsewhere here.
  if (status != Def::IsOK && status != Def::IsAPoint) return status == Def::Issue ? E_FAIL : 1;
  VekMathPoint2D start;
  VekMathDirection2D direction, normal;
  // Gives the frame at the start. Length and radius are the same seen from either side, so the
  // caller's values are passed on unchanged.
  data.GetPosition(start, direction, normal);
  return VekCreateCivilCurveEvaluator(tolerance, configuration, start, direction, normal, length, radius, type,
                                      element);
}
