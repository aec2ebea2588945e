/*
 * Reduces a sphere to an axis, a radius and an extent that the canonical base class keeps, with
 * latitudes held between the poles, and reads back the frame and the radius in the order they are
 * written.
 */
#include "VekSphere.h"

#include <cmath>

#include "VekCanonicalImplicitEquation.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathConstants.h"

namespace {
// Rounding may carry a latitude past a pole by 1e-12 of itself, and such a value is then set on
// the pole exactly. The negated comparison also turns away NaN.
double CheckedLatitude(double latitude) {
  if (!(std::fabs(latitude) <= VekPIBY2 * (1 + 1e-12)))
    VekGeometricObjectsInputError::Raise("A latitude lies beyond a pole");
  return std::min(std::max(latitude, -VekPIBY2), VekPIBY2);
}
}  // namespace

VekSphere::VekSphere(VekGeoFactory* holder, const VekMathAxis& axis, double radius, double lon0, double lon1,
                     double lat0, double lat1)
    : VekCanonicalSurface(holder, axis, {0, 0, RequireRadius(radius), 0}, {radius, 0}, {radius, 0}, lon0, lon1,
                          CheckedLatitude(lat0), CheckedLatitude(lat1), -VekPIBY2, VekPIBY2) {}

VekSphere::VekSphere(VekGeoFactory* holder, const VekSphere& model, double radius)
    : VekSphere(holder, model.axis_, radius, model.GetExtent()) {}

VekSphere::VekSphere(VekGeoFactory* holder, const VekMathAxis& axis, double radius, const VekCanonicalExtent& extent)
    : VekCanonicalSurface(holder, axis, {0, 0, RequireRadius(radius), 0}, extent) {}

std::unique_ptr<VekMathFunctionRN> VekSphere::CreateImplicitEquation() const {
  return std::unique_ptr<VekMathFunctionRN>(VekCanonicalImplicitEquation::CreateSphere(axis_, GetRadius()));
}

void VekSphere::Write(VekGeometryWriter& out) const {
  WriteFrame(out);
  out.Number(GetRadius(), VekGeometryWriter::kLength);
}

VekGeometry* VekSphere::Read(VekGeometryReader& in) {
  VekMathAxis axis;
  const VekCanonicalExtent extent = ReadFrame(in, axis);
  const double radius = in.Number();
  // Checked here so that a bad stream is reported as such, before the constructor sees the radius.
  in.Require(radius > 0, "radius");
  return in.Make<VekSphere>(axis, radius, extent);
}

static const VekGeometryKind kind(VekSphere::kType, "VekSphere", &VekSphere::Read);
