/*
 * Sets up a torus from two radii and two ranges of angles, or from an extent taken over whole, and
 * leaves frame, limits and maps to the canonical base class.
 */
#include "VekTorus.h"

#include "VekCanonicalImplicitEquation.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathConstants.h"

namespace {
// Adds full turns until high lies above low: 3 and 1 give 3 and about 7.28, and equal angles give
// one whole turn.
double OneTurnUp(double low, double high) {
  while (high <= low) high += Vek2PI;
  return high;
}
}  // namespace

// The last two arguments widen the tube range to at least a full turn centred on the given one.
// For 0 to pi/2 the middle is pi/4, which gives -3pi/4 to 5pi/4; a range longer than a turn is
// kept as it is.
VekTorus::VekTorus(VekGeoFactory* holder, const VekMathAxis& axis, double majorRadius, double a0, double a1,
                   double minorRadius, double b0, double b1)
    : VekCanonicalSurface(holder, axis, {RequireRadius(majorRadius), 0, RequireRadius(minorRadius), 0},
                          {majorRadius, 0}, {minorRadius, 0}, a0, a1, b0, OneTurnUp(b0, b1),
                          std::min(b0, 0.5 * (b0 + OneTurnUp(b0, b1)) - VekPI),
                          std::max(OneTurnUp(b0, b1), 0.5 * (b0 + OneTurnUp(b0, b1)) + VekPI)) {}

VekTorus::VekTorus(VekGeoFactory* holder, const VekTorus& model, double minorRadius)
    : VekTorus(holder, model.axis_, model.GetMajorRadius(), minorRadius, model.GetExtent()) {}

VekTorus::VekTorus(VekGeoFactory* holder, const VekMathAxis& axis, double majorRadius, double minorRadius,
                   const VekCanonicalExtent& extent)
    : VekCanonicalSurface(holder, axis, {RequireRadius(majorRadius), 0, RequireRadius(minorRadius), 0}, extent) {}

// Taken from the map, not from the minor radius, as the two can differ: a tube of 3 made after a
// model with unit 2 keeps that unit, and its period stays 4 pi.
double VekTorus::GetPeriodV() const { return Vek2PI * GetMap(2).unit; }

std::unique_ptr<VekMathFunctionRN> VekTorus::CreateImplicitEquation() const {
  return std::unique_ptr<VekMathFunctionRN>(
      VekCanonicalImplicitEquation::CreateTorus(axis_, GetMajorRadius(), GetMinorRadius()));
}

void VekTorus::Write(VekGeometryWriter& out) const {
  WriteFrame(out);
  out.Number(GetMajorRadius(), VekGeometryWriter::kLength);
  out.Number(GetMinorRadius(), VekGeometryWriter::kLength);
}

VekGeometry* VekTorus::Read(VekGeometryReader& in) {
  VekMathAxis axis;
  const VekCanonicalExtent extent = ReadFrame(in, axis);
  const double major = in.Number(), minor = in.Number();
  in.Require(major > 0 && minor > 0, "radius");
  return in.Make<VekTorus>(axis, major, minor, extent);
}

static const VekGeometryKind kind(VekTorus::kType, "VekTorus", &VekTorus::Read);
