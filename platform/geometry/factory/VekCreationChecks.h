#pragma once

#include <cmath>
#include <cstddef>
#include <functional>
#include <initializer_list>
#include <vector>

#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathPoint.h"

class VekCrvLimits;
class VekCurve;
class VekGeometry;
class VekGeometryWriter;
class VekMathFunctionX;
class VekMathSetOfPoints;
class VekSurface;

// The checks of arguments that all creations share. Invalid data raises VekGeometricObjectsInputError. Degenerate data
// is checked by each creation itself, and gives null.
namespace VekCreation {

// Returns the null of a creation whose data is degenerate. With VekOzmDebug=1 in the environment, the reason is written
// to the standard error output.
[[gnu::cold]] std::nullptr_t Refuse(const char* why);

// False after a null fault; raises when the object is removed or lives in another container.
bool Belongs(const VekGeoFactory* factory, const VekGeometry* object);
void RequireAlive(const VekGeometry& object);  // for what is only read, and may be of any container
// For definitions and records with many fields: raises an error unless `write` writes only finite numbers and objects
// of the container.
void RequireSound(const VekGeoFactory* factory, const std::function<void(VekGeometryWriter&)>& write);
[[noreturn]] void FailOnNumber();
inline void RequireFinite(std::initializer_list<double> values) {
  double sum = 0;  // 0 times anything but a finite number is no number
  for (const double value : values) sum += 0 * value;
  if (sum != 0) [[unlikely]]
    FailOnNumber();
}
void RequireFinite(const VekMathPoint& point);
void RequireFinite(const VekMathFunctionX& function, double low, double high);  // at both ends
void RequireOption(int parameterization);  // only 0, which keeps the given knots, is offered

// Limits on a curve: finite, in increasing order, inside the maximal ones. False when they are undefined or of no
// length.
bool AreUsable(const VekCurve* curve, const VekCrvLimits& limits);

// Sets the limits given to a creation. Those outside the definition are invalid data, and the object is removed again.
template <class T, class Limits>
T* SetLimitsOrRemove(VekGeoFactory* factory, T* object, const Limits& limits) {
  try {
    object->SetLimits(limits);
  } catch (const VekError::ThrowSmartPtr&) {
    factory->Remove(object, 1);
    VekGeometricObjectsInputError::Raise("Limits outside the definition");
  }
  return object;
}

// Radians by which an angle may pass a whole turn or a pole, as people type it with few decimals: 6.2832, 1.571.
constexpr double kRounding = 1e-3;
// By which it may miss a whole turn or a pole, as 3.14159 does. A wider slit or hole may be meant.
constexpr double kRoundingDown = 1e-5;

// Angles of a part of a circle whose unit of the parameter is `radius`: a0 inside one turn of 0, a1 above it by at most
// a turn. A range that differs from a whole turn by less than the tolerance becomes one, and so does a rounded turn.
void ArrangeAngles(const VekTolerance& tolerance, double radius, double& a0, double& a1);

inline bool IsRadius(const VekGeoFactory* factory, double radius) {
  if (radius > factory->GetResolution() && radius <= factory->GetMaxRadius()) return true;
  Refuse("A radius is larger than the resolution of the model and fits into it");
  return false;
}
// Knots that make a curve with so many control points: increasing, full at the ends, of a degree up to 64.
void CheckKnots(const VekKnotVector& knots, int controlPoints);
std::vector<double> GetPoles(const VekMathSetOfPoints& points);  // three numbers a point

}  // namespace VekCreation
