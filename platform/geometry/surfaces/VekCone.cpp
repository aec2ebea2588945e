/*
 * Expresses a cone as the turned meridian of its base class, with radius r0 + w cos(slope) and
 * height w sin(slope), and leaves evaluation to that base. A cone made from ranges derives its
 * unit of u and its maximal heights here, while copies and cones read back take over a finished
 * extent, so that parameters correspond. angle_ repeats the slope that the meridian holds as
 * cosine and sine, and the two must stay in step.
 */
#include "VekCone.h"

#include <algorithm>
#include <cmath>

#include "VekCanonicalImplicitEquation.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathConstants.h"
#include "VekTolerance.h"

namespace {

void Check(double refRadius, double slope) {
  // The negated comparisons also turn away NaN. A slope strictly below pi/2 keeps the cosine above
  // 0, by which the apex formulas divide.
  if (!(refRadius >= 0) || !std::isfinite(refRadius) || !(slope > 0) || !(slope < VekPIBY2))
    VekGeometricObjectsInputError::Raise("A cone needs a radius of at least 0 and a slope between 0 and pi/2");
}

// The unit of u: the reference radius, or the larger radius at the ends when that one is null.
double UnitOf(double refRadius, double slope, double l0, double l1, const VekTolerance& tolerance) {
  // Runs while the arguments of the base constructor are formed, so bad input is raised before the
  // base is built.
  Check(refRadius, slope);
  if (refRadius > tolerance.Resolution()) return refRadius;
  const double cosine = std::cos(slope);
  // For a null radius, cosine 0.5 and heights 0 to 10 the unit is 5. Heights below the apex give
  // negative radii, hence fabs; the resolution keeps the unit above 0.
  return std::max({std::fabs(refRadius + l0 * cosine), std::fabs(refRadius + l1 * cosine), tolerance.Resolution()});
}

// One nappe from the apex, or both when the created range lies across it.
double LowestHeight(double refRadius, double slope, double l0, const VekTolerance& tolerance) {
  const double apex = -refRadius / std::cos(slope);
  // With radius 5 and cosine 0.5 the apex is at -10: a range from -4 may extend down to -10, one
  // from -12 down to the model size. The slack lets a start at the apex count as the upper nappe.
  return l0 >= apex - tolerance.Epsg() ? apex : -tolerance.ModelSize();
}
double HighestHeight(double refRadius, double slope, double l0, double l1, const VekTolerance& tolerance) {
  const double apex = -refRadius / std::cos(slope);
  // Only a range that starts below the apex and ends at or before it is capped there, as -20 to
  // -10 in the same example; -20 to -4 gets both nappes.
  return l0 < apex - tolerance.Epsg() && l1 <= apex + tolerance.Epsg() ? apex : tolerance.ModelSize();
}

}  // namespace

VekCone::VekCone(VekGeoFactory* holder, const VekMathAxis& axis, double refRadius, double slope, double a0, double a1,
                 double l0, double l1)
    : VekCanonicalSurface(holder, axis, {refRadius, std::cos(slope), 0, std::sin(slope)},
                          {UnitOf(refRadius, slope, l0, l1, ToleranceOf(holder)), 0}, {1, 0}, a0, a1, l0, l1,
                          LowestHeight(refRadius, slope, l0, ToleranceOf(holder)),
                          HighestHeight(refRadius, slope, l0, l1, ToleranceOf(holder))),
      angle_(slope) {}

VekCone::VekCone(VekGeoFactory* holder, const VekCone& model, const VekMathAxis& axis, double refRadius)
    : VekCone(holder, axis, refRadius, model.angle_, model.GetExtent()) {}

VekCone::VekCone(VekGeoFactory* holder, const VekMathAxis& axis, double refRadius, double slope,
                 const VekCanonicalExtent& extent)
    : VekCanonicalSurface(holder, axis, {refRadius, std::cos(slope), 0, std::sin(slope)}, extent), angle_(slope) {
  // No argument of the base constructor checks these values here, unlike UnitOf for a cone made
  // from ranges.
  Check(refRadius, slope);
}

void VekCone::SetRadius(double radius) {
  if (!(radius > 0) || !std::isfinite(radius))
    VekGeometricObjectsInputError::Raise("The parameter unit of a cone is not above 0");
  // The meridian is untouched, so GetRadius still returns the reference radius afterwards.
  SetUnitU(radius);
}

// The radius r0 + r1 w vanishes at w = -r0 / r1, which the map then turns into v.
double VekCone::GetApexParam() const { return GetMap(2).ToParameter(-meridian_.r0 / meridian_.r1); }

void VekCone::GetApex(VekMathPoint& apex) const {
  apex = axis_.GetOrigin() - axis_.GetThirdDirection() * (meridian_.r0 * meridian_.z1 / meridian_.r1);
}

// Beyond the apex the signed radius is negative: 5 + 0.5 * -14 = -2 gives 2. GetDistanceToApex
// divides this by the cosine and gets 4.
double VekCone::GetRadiusAt(double v) const { return std::fabs(meridian_.r0 + GetMap(2).ToNatural(v) * meridian_.r1); }

double VekCone::GetDistanceToApex(double v) const { return GetRadiusAt(v) / meridian_.r1; }

std::unique_ptr<VekMathFunctionRN> VekCone::CreateImplicitEquation() const {
  return std::unique_ptr<VekMathFunctionRN>(
      VekCanonicalImplicitEquation::CreateCone(axis_, GetRadius(), angle_, GetParamUnit(1)));
}

void VekCone::Write(VekGeometryWriter& out) const {
  WriteFrame(out);
  out.Number(meridian_.r0, VekGeometryWriter::kLength);
  out.Number(angle_);
}

VekGeometry* VekCone::Read(VekGeometryReader& in) {
  VekMathAxis axis;
  const VekCanonicalExtent extent = ReadFrame(in, axis);
  const double radius = in.Number(), slope = in.Number();
  // The same ranges as in Check, tested before the cone is made.
  in.Require(radius >= 0 && slope > 0 && slope < VekPIBY2, "radius or slope");
  return in.Make<VekCone>(axis, radius, slope, extent);
}

static const VekGeometryKind kind(VekCone::kType, "VekCone", &VekCone::Read);
