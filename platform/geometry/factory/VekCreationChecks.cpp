/*
 * Tests what a caller hands over before geometry is built from it. Input that merely yields
 * nothing is refused with a null or false result; input that contradicts the rules raises an input
 * error. RequireSound combines the single checks by letting an object's own write routine run into
 * a sink that stores nothing.
 */
#include "VekCreationChecks.h"

#include <cstdio>

#include "VekCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryContainer.h"
#include "VekGeometrySink.h"
#include "VekGeometryWriter.h"
#include "VekKnotVector.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathSetOfPoints.h"
#include "VekOzmDebugAvailable.h"
#include "VekReportIf.h"

namespace VekCreation {

std::nullptr_t Refuse(const char* why) {
  if (VekOzmDebugAvailable()) std::fprintf(stderr, "Nothing was created. %s.\n", why);
  return nullptr;
}

// Returns false only for null; a removed object or one of another container raises an error.
bool Belongs(const VekGeoFactory* factory, const VekGeometry* object) {
  if (VekReportIf(!object)) return false;
  RequireAlive(*object);
  if (VekGeometryContainer::Holding(object) != VekGeometryContainer::Of(factory))
    VekGeometricObjectsInputError::Raise("An object of another container cannot be built upon");
  return true;
}

void RequireAlive(const VekGeometry& object) {
  if (object.GetState() != 0) VekGeometricObjectsInputError::Raise("An object that was removed cannot be built upon");
}

// `write` must pass on all data that matter, since only what reaches the sink is checked. Null
// references and functions are let through.
void RequireSound(const VekGeoFactory* factory, const std::function<void(VekGeometryWriter&)>& write) {
  struct Checker final : VekGeometrySink {
    explicit Checker(const VekGeoFactory* holder) : factory(holder) {}
    void Ints(const int*, int) override {}
    void Numbers(const double* values, int count, int, Sense) override {
      for (int i = 0; i < count; ++i) RequireFinite({values[i]});
    }
    void Points(const double* xyz, int count) override { Numbers(xyz, 3 * count, 0, kPlain); }
    void Vectors(const double* xyz, int count, int) override { Numbers(xyz, 3 * count, 0, kPlain); }
    void Reference(const VekGeometry* object) override {
      if (object) Belongs(factory, object);
    }
    void Function(const VekMathFunctionX* function, int, int, double low, double high) override {
      if (function) RequireFinite(*function, low, high);
    }
    const VekGeoFactory* factory;
  } checker(factory);
  VekGeometryWriter out(checker);
  write(out);
}

// Evaluates the two ends of the range only, not the values between.
void RequireFinite(const VekMathFunctionX& function, double low, double high) {
  RequireFinite({function.Eval(low), function.Eval(high)});
}

void FailOnNumber() { VekGeometricObjectsInputError::Raise("A value given is not a finite number"); }
void RequireFinite(const VekMathPoint& point) { RequireFinite({point[0], point[1], point[2]}); }
void RequireOption(int parameterization) {
  if (parameterization != 0)
    VekGeometricObjectsInputError::Raise("Only the parametrisation of the given knots is offered");
}

bool AreUsable(const VekCurve* curve, const VekCrvLimits& limits) {
  constexpr char kNoLength[] = "The limits are not defined, or have no length";
  if (limits.IsEmpty()) return Refuse(kNoLength), false;
  const double low = limits.GetLowParam(), high = limits.GetHighParam();
  // Must come first: a NaN makes each comparison below false and would pass as usable.
  RequireFinite({low, high});
  const double epsilon = curve->GetToleranceObject().Epsg();
  if (high - low <= epsilon) return Refuse(kNoLength), false;
  const VekCrvLimits whole = curve->GetMaxLimits();
  // An overrun up to the tolerance is accepted, and the limits are not trimmed.
  if (low < whole.GetLowParam() - epsilon || high > whole.GetHighParam() + epsilon)
    VekGeometricObjectsInputError::Raise("Limits outside the definition of the curve");
  return true;
}

// Leaves a1 above a0 by at most one turn. From 1 and 0.5 the width is -0.5 + 2 pi, about 5.78, so
// a1 becomes about 6.78. Equal angles give a full turn.
void ArrangeAngles(const VekTolerance& tolerance, double radius, double& a0, double& a1) {
  RequireFinite({a0, a1});
  if (std::fabs(a0) > Vek2PI) {  // digits would be lost far from the first turn
    // Both angles move by the same whole turns, which keeps their difference: an a0 of 7 becomes
    // about 0.72.
    const double turns = Vek2PI * std::floor(a0 / Vek2PI);
    a0 -= turns, a1 -= turns;
  }
  // Turns the length tolerance into an angle on this circle; the radius must be above zero.
  const double epsilon = tolerance.Epsg() / radius;
  double width = std::fmod(a1 - a0, Vek2PI);
  if (width < 0) width += Vek2PI;
  const bool isRoundedTurn = a1 - a0 > Vek2PI ? width <= kRounding : Vek2PI - width <= kRoundingDown;
  if (isRoundedTurn || width <= epsilon || Vek2PI - width <= epsilon)
    a1 = a0 + Vek2PI;
  else if (a1 <= a0 || a1 - a0 > Vek2PI)
    a1 = a0 + width;
}

// Ranks count from 1, the array from 0. Both end knots need the multiplicity degree + 1, which is
// 4 for a cubic; inner ones may have 1 up to that.
void CheckKnots(const VekKnotVector& knots, int controlPoints) {
  const int degree = knots.GetDegree(), count = knots.GetNumberOfKnots();
  if (degree < 1 || degree > 64 || count < 2)
    VekGeometricObjectsInputError::Raise("A knot vector needs two knots and a degree from 1 to 64");
  for (int rank = 1; rank <= count; ++rank) {
    const double knot = knots.GetKnots()[rank - 1];
    // Before the comparison, which a NaN would pass.
    RequireFinite({knot});
    if (rank > 1 && knot <= knots.GetKnots()[rank - 2]) VekGeometricObjectsInputError::Raise("Knots must increase");
    const int multiplicity = knots.GetKnotMultiplicity(rank), most = degree + 1;
    if (multiplicity < 1 || multiplicity > most || ((rank == 1 || rank == count) && multiplicity != most))
      VekGeometricObjectsInputError::Raise("A knot has a wrong multiplicity");
  }
  if (controlPoints != knots.GetNumberOfControlPoints())
    VekGeometricObjectsInputError::Raise("The number of control points does not fit the knots");
}

// Lays the points out flat as x, y, z, so point i starts at 3 * i.
std::vector<double> GetPoles(const VekMathSetOfPoints& points) {
  std::vector<double> poles;
  poles.reserve(3 * static_cast<size_t>(points.GetSize()));
  for (int i = 0; i < points.GetSize(); ++i)
    for (int k = 0; k < 3; ++k) poles.push_back(points[i][k]);
  return poles;
}

}  // namespace VekCreation
