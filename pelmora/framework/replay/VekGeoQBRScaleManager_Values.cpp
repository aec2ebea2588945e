// Reads recorded values that belong to the inputs, and moves them onto the scaled copies.

#include <cmath>

#include "VekGeoFactory.h"
#include "VekMathBox.h"
#include "VekMathPoint.h"
#include "VekMathPoint2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekOzmStream.h"
#include "VekReportIf.h"
#include "VekScaledParameters.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

// --- Parameters and limits

template <class Value, class Geometry>
static bool Compute(bool applied, double ratio, const Value& value, const Geometry* scaled, Value& result) {
  // On either early return the result keeps what it held, so callers have to look at the returned
  // flag before they use it.
  if (!applied) return false;
  if (VekReportIf(!scaled)) return false;
  result = VekScaledOnto(value, ratio, scaled);
  return true;
}

bool VekGeoQBRScaleManager::ComputeScaledCrvParam(const VekCrvParam& param, const VekCurve* scaled,
                                                  VekCrvParam& result) const {
  return Compute(ScaleAppliedOK(), ratio_, param, scaled, result);
}

bool VekGeoQBRScaleManager::ComputeScaledCrvLimits(const VekCrvLimits& limits, const VekCurve* scaled,
                                                   VekCrvLimits& result) const {
  return Compute(ScaleAppliedOK(), ratio_, limits, scaled, result);
}

bool VekGeoQBRScaleManager::ComputeScaledSurParam(const VekSurParam& param, const VekSurface* scaled,
                                                  VekSurParam& result) const {
  return Compute(ScaleAppliedOK(), ratio_, param, scaled, result);
}

bool VekGeoQBRScaleManager::ComputeScaledSurLimits(const VekSurLimits& limits, const VekSurface* scaled,
                                                   VekSurLimits& result) const {
  return Compute(ScaleAppliedOK(), ratio_, limits, scaled, result);
}

// --- Numbers

bool VekGeoQBRScaleManager::ScaleDouble(double& value, double exponent) const {
  if (!ScaleAppliedOK()) return false;
  // The exponent is the power of length in the value. With ratio 10, a 3 becomes 30 as a length,
  // 300 as an area with exponent 2, and 0.3 with exponent -1. Exponent 0 changes nothing but still
  // reports success.
  if (exponent == 1)
    value *= ratio_;
  else if (exponent != 0)
    value *= std::pow(ratio_, exponent);
  return true;
}

bool VekGeoQBRScaleManager::ScaleDoubleArray(double* values, int count) const {
  if (!ScaleAppliedOK()) return false;
  // Every number is taken as a length, with exponent 1. A count of zero leaves the array untouched
  // and still gives true.
  for (int i = 0; i < count; ++i) values[i] *= ratio_;
  return true;
}

template <int N, class Coordinates>
static bool ScaleCoordinates(bool applied, double ratio, Coordinates& x) {
  // Returns whether the scale was applied, which the four callers pass on. They also give the
  // number of coordinates, 3 in space and 2 in the plane.
  if (applied)
    for (int i = 0; i < N; ++i) x[i] *= ratio;
  return applied;
}

bool VekGeoQBRScaleManager::ScalePoint(VekMathPoint& point) const {
  return ScaleCoordinates<3>(ScaleAppliedOK(), ratio_, point);
}

bool VekGeoQBRScaleManager::ScaleVector(VekMathVector& vector) const {
  // The vector is treated as a length, not as a direction: with ratio 10 the unit vector (0, 0, 1)
  // becomes (0, 0, 10). Directions that must keep their norm should not come through here.
  return ScaleCoordinates<3>(ScaleAppliedOK(), ratio_, vector);
}

bool VekGeoQBRScaleManager::ScalePoint2D(VekMathPoint2D& point) const {
  return ScaleCoordinates<2>(ScaleAppliedOK(), ratio_, point);
}

bool VekGeoQBRScaleManager::ScaleVector2D(VekMathVector2D& vector) const {
  return ScaleCoordinates<2>(ScaleAppliedOK(), ratio_, vector);
}

bool VekGeoQBRScaleManager::ScaleBox(VekMathBox& box) const {
  if (!ScaleAppliedOK()) return false;
  // An empty box has no limits worth multiplying, so it stays empty, and this counts as success.
  if (box.IsEmpty()) return true;
  double ends[6];
  box.GetLimits(ends);
  for (double& end : ends) end *= ratio_;
  // The six limits go back in the order in which GetLimits gave them. A positive ratio keeps each
  // lower limit below its upper one.
  box.SetExtremities(ends[0], ends[1], ends[2], ends[3], ends[4], ends[5]);
  return true;
}

bool VekGeoQBRScaleManager::ScaleSetOfPointsND(VekMathSetOfPointsND* points) const {
  // A missing or empty set gives false even when the scale is applied, unlike an array of count
  // zero.
  if (!points || points->GetNumberOfPoints() == 0) return false;
  // The coordinates lie one after the other in a single array, so 4 points of dimension 3 are
  // scaled as 12 numbers.
  return ScaleDoubleArray(points->GetData(), points->GetNumberOfPoints() * points->GetDimension());
}

// --- Readers

static const char* Text(const char* label) { return label ? label : ""; }

bool VekGeoQBRScaleManager::ReadDouble(Sca manager, VekOzmStream& stream, double exponent, double& value,
                                       const char* label) {
  // The value is read before the manager is looked at, so the stream moves on in every case. If
  // scaling then fails, the value stays as recorded and the result is false. No manager means a
  // replay at the recorded scale, which is a success.
  stream.ReadDouble(value, Text(label));
  return !manager || manager->ScaleDouble(value, exponent);
}

bool VekGeoQBRScaleManager::ReadPoint(Sca manager, VekOzmStream& stream, VekMathPoint& point, const char* label) {
  stream.ReadPoint(point, Text(label));
  return !manager || manager->ScalePoint(point);
}

bool VekGeoQBRScaleManager::ReadPoint2D(Sca manager, VekOzmStream& stream, VekMathPoint2D& point, const char* label) {
  VekMathVector2D read;  // streams have no points of the plane
  // Going through the vector is right for a point as well, because the scaling has no translation.
  // The point is set even when the result is false, and then holds the recorded coordinates.
  const bool done = ReadVector2D(manager, stream, read, label);
  point = VekMathPoint2D(read[0], read[1]);
  return done;
}

bool VekGeoQBRScaleManager::ReadVector2D(Sca manager, VekOzmStream& stream, VekMathVector2D& vector,
                                         const char* label) {
  stream.ReadVector2D(vector, Text(label));
  return !manager || manager->ScaleVector2D(vector);
}

bool VekGeoQBRScaleManager::ReadBox(Sca manager, VekOzmStream& stream, VekMathBox& box, const char* label) {
  stream.ReadBox(box, Text(label));
  return !manager || manager->ScaleBox(box);
}

// Reads a value onto the input that it was recorded on, and maps it onto the scaled copy. The value is read in every
// case, so that the stream stands behind it.
template <class Geometry, class Value>
static bool ReadOn(const VekGeoQBRScaleManager* manager, VekOzmStream& stream, const Geometry* scaled, Value& value,
                   const Geometry* unscaled, const char* label,
                   void (VekOzmStream::*read)(Value&, const Geometry*, const char*),
                   bool (VekGeoQBRScaleManager::*compute)(const Value&, const Geometry*, Value&) const) {
  // Without a manager there is only one geometry, the one the value was recorded on, so the value
  // is read straight onto it.
  if (!manager) {
    (stream.*read)(value, scaled, Text(label));
    return true;
  }
  // The caller may name the recorded geometry itself. Otherwise it is looked up from the scaled
  // copy, and the type is checked because the lookup returns a plain geometry that the cast below
  // would accept blindly.
  if (!unscaled && manager->ScaleAppliedOK()) {
    const VekGeometry* original = manager->GetOriginalGeometry(scaled);
    if (original && original->IsATypeOf(Geometry::kType)) unscaled = static_cast<const Geometry*>(original);
  }
  // Read into a separate value, so that the caller's one changes only when the mapping succeeds.
  Value recorded;
  (stream.*read)(recorded, unscaled, Text(label));  // reports a missing geometry
  return unscaled && (manager->*compute)(recorded, scaled, value);
}

bool VekGeoQBRScaleManager::ReadCrvParam(Sca manager, VekOzmStream& stream, const VekCurve* scaled, VekCrvParam& param,
                                         const VekCurve* unscaled, const char* label) {
  // The stream's reader and the manager's mapping have to be for the same kind of value. The
  // shared template deduces that kind from both pointers, so a mismatched pair does not compile.
  return ReadOn(manager, stream, scaled, param, unscaled, label, &VekOzmStream::ReadCrvParam,
                &VekGeoQBRScaleManager::ComputeScaledCrvParam);
}

bool VekGeoQBRScaleManager::ReadCrvLimits(Sca manager, VekOzmStream& stream, const VekCurve* scaled,
                                          VekCrvLimits& limits, const VekCurve* unscaled, const char* label) {
  return ReadOn(manager, stream, scaled, limits, unscaled, label, &VekOzmStream::ReadCrvLimits,
                &VekGeoQBRScaleManager::ComputeScaledCrvLimits);
}

bool VekGeoQBRScaleManager::ReadSurParam(Sca manager, VekOzmStream& stream, const VekSurface* scaled,
                                         VekSurParam& param, const VekSurface* unscaled, const char* label) {
  return ReadOn(manager, stream, scaled, param, unscaled, label, &VekOzmStream::ReadSurParam,
                &VekGeoQBRScaleManager::ComputeScaledSurParam);
}

bool VekGeoQBRScaleManager::ReadSurLimits(Sca manager, VekOzmStream& stream, const VekSurface* scaled,
                                          VekSurLimits& limits, const VekSurface* unscaled, const char* label) {
  return ReadOn(manager, stream, scaled, limits, unscaled, label, &VekOzmStream::ReadSurLimits,
                &VekGeoQBRScaleManager::ComputeScaledSurLimits);
}

// Returns the value that a reader would store.
template <class Value>
static Value Read(auto read) {
  // The success flag of the longer form is dropped. After a failure, numbers and points come back
  // as recorded, without scaling, while parameters and limits come back value-initialised.
  Value value{};
  read(value);
  return value;
}

double VekGeoQBRScaleManager::ReadDouble(Sca manager, VekOzmStream& stream, double exponent) {
  // The lambda calls the longer overload, so both forms take the same data from the stream.
  return Read<double>([&](double& value) { ReadDouble(manager, stream, exponent, value); });
}

VekMathPoint VekGeoQBRScaleManager::ReadPoint(Sca manager, VekOzmStream& stream) {
  return Read<VekMathPoint>([&](VekMathPoint& value) { ReadPoint(manager, stream, value); });
}

VekMathPoint2D VekGeoQBRScaleManager::ReadPoint2D(Sca manager, VekOzmStream& stream) {
  return Read<VekMathPoint2D>([&](VekMathPoint2D& value) { ReadPoint2D(manager, stream, value); });
}

// A caller that has to notice a failure, or already holds the recorded curve, needs the longer
// form. This one relies on the lookup of the original.
VekCrvParam VekGeoQBRScaleManager::ReadCrvParam(Sca manager, VekOzmStream& stream, const VekCurve* scaled) {
  return Read<VekCrvParam>([&](VekCrvParam& value) { ReadCrvParam(manager, stream, scaled, value); });
}

VekCrvLimits VekGeoQBRScaleManager::ReadCrvLimits(Sca manager, VekOzmStream& stream, const VekCurve* scaled) {
  return Read<VekCrvLimits>([&](VekCrvLimits& value) { ReadCrvLimits(manager, stream, scaled, value); });
}

VekSurParam VekGeoQBRScaleManager::ReadSurParam(Sca manager, VekOzmStream& stream, const VekSurface* scaled) {
  return Read<VekSurParam>([&](VekSurParam& value) { ReadSurParam(manager, stream, scaled, value); });
}

VekSurLimits VekGeoQBRScaleManager::ReadSurLimits(Sca manager, VekOzmStream& stream, const VekSurface* scaled) {
  return Read<VekSurLimits>([&](VekSurLimits& value) { ReadSurLimits(manager, stream, scaled, value); });
}
