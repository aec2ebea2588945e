/*
 * Expresses a cylinder as a meridian of constant radius whose height equals w; the base class
 * evaluates it. Made from a radius, it gets u = radius * theta, while the other constructors keep
 * the maps they are given. Later changes of radius, origin or axis all pass through SetShape.
 */
#include "VekCylinder.h"

#include "VekCanonicalImplicitEquation.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekTolerance.h"

VekCylinder::VekCylinder(VekGeoFactory* holder, const VekMathAxis& axis, double radius, double h0, double h1, double a0,
                         double a1)
    : VekCanonicalSurface(holder, axis, {RequireRadius(radius), 0, 0, 1}, {radius, 0}, {1, 0}, a0, a1, h0, h1,
                          -ToleranceOf(holder).ModelSize(), ToleranceOf(holder).ModelSize()) {}

// With a model of radius 10 and a new radius of 12, u = 10 still means theta = 1, so u is no
// longer the arc length.
VekCylinder::VekCylinder(VekGeoFactory* holder, const VekCylinder& model, double radius)
    : VekCanonicalSurface(holder, model.axis_, {RequireRadius(radius), 0, 0, 1}, model.GetExtent()) {}

VekCylinder::VekCylinder(VekGeoFactory* holder, const VekMathAxis& axis, double radius,
                         const VekCanonicalExtent& extent)
    : VekCanonicalSurface(holder, axis, {RequireRadius(radius), 0, 0, 1}, extent) {}

// RequireRadius runs before Redefine, so a radius it refuses leaves the shape as it was.
void VekCylinder::SetShape(const VekMathAxis& axis, double radius) { Redefine(axis, {RequireRadius(radius), 0, 0, 1}); }
void VekCylinder::SetRadius(double radius) { SetShape(axis_, radius); }
void VekCylinder::SetOrigin(const VekMathPoint& origin) {
  VekMathAxis axis;
  // Handing on all three directions keeps a left-handed axis system left-handed.
  axis.Set(origin, axis_.GetFirstDirection(), axis_.GetSecondDirection(), axis_.GetThirdDirection());
  SetShape(axis, GetRadius());
}

std::unique_ptr<VekMathFunctionRN> VekCylinder::CreateImplicitEquation() const {
  return std::unique_ptr<VekMathFunctionRN>(VekCanonicalImplicitEquation::CreateCylinder(axis_, GetRadius()));
}

void VekCylinder::Write(VekGeometryWriter& out) const {
  WriteFrame(out);
  out.Number(GetRadius(), VekGeometryWriter::kLength);
}

VekGeometry* VekCylinder::Read(VekGeometryReader& in) {
  VekMathAxis axis;
  const VekCanonicalExtent extent = ReadFrame(in, axis);
  const double radius = in.Number();
  in.Require(radius > 0, "radius");
  return in.Make<VekCylinder>(axis, radius, extent);
}

static const VekGeometryKind kind(VekCylinder::kType, "VekCylinder", &VekCylinder::Read);
