/*
 * Evaluates a curve extruded along a unit direction as C(u) + v D, and builds, saves and reads
 * such surfaces. The constructor without limits sets up profile, direction and the widest range in
 * v; the other one delegates to it and then narrows the limits. Both EvalJet versions take the
 * derivatives by u from profile_ and add the part linear in v, so a change to one belongs in the
 * other too.
 */
#include "VekTabulatedCylinder.h"

#include <algorithm>
#include <cmath>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekMathTransformation1D.h"
#include "VekSpreadOverArcs.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

VekTabulatedCylinder::VekTabulatedCylinder(VekGeoFactory* holder, VekCurve* profile, const VekCrvLimits& limits,
                                           const VekMathDirection& direction, double l0, double l1)
    : VekTabulatedCylinder(holder, profile, direction) {
  // The sum tests both lengths at once: an infinity or NaN in either makes it non-finite, and
  // opposite infinities add up to NaN.
  if (limits.IsEmpty() || !std::isfinite(l0 + l1))
    VekGeometricObjectsInputError::Raise("A tabulated cylinder is given no profile limits or lengths");
  // A profile along the direction sweeps no surface.
  const std::vector<double> places = VekSpreadOverArcs(profile, limits.GetLowParam(), limits.GetHighParam(), 8);
  // One sampled place where the tangent leaves the direction is enough to accept the profile, so a
  // curve that follows the direction only in part passes.
  if (std::all_of(places.begin(), places.end(),
                  [&](double t) { return profile->EvalFirstDeriv(profile->CreateParam(t)).IsParallel(direction_); }))
    VekGeometricObjectsInputError::Raise("A tabulated cylinder runs along its profile");
  double t0, t1;
  limits.GetExtremities(t0, t1);
  // The lengths may come in either order: 5 and -2 give v from -2 to 5.
  SetLimits(VekSurLimits(t0, std::min(l0, l1), t1, std::max(l0, l1), GetParamReference()));
}

VekTabulatedCylinder::VekTabulatedCylinder(VekGeoFactory* holder, VekCurve* profile, const VekMathVector& direction)
    : VekMovedProfileSurface(holder, profile), direction_(direction) {
  for (int step = 0; step < 4; ++step) direction_.Normalize();  // until nothing changes: files give back the same bits
  if (!std::isfinite(direction_[0] + direction_[1] + direction_[2]))
    VekGeometricObjectsInputError::Raise("The direction of a tabulated cylinder is not finite");
  const double size = GetToleranceObject().ModelSize();
  SetMaxRangeV(-size, size);
}

void VekTabulatedCylinder::GetHeights(double& h0, double& h1) const {
  double u0, u1;
  GetLimits().GetExtremities(u0, h0, u1, h1);
}

int VekTabulatedCylinder::GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const {
  u.SetCoef(1, 0);
  v.SetCoef(1, 0);
  return 1;
}

VekIsoParameter VekTabulatedCylinder::GetStraightIso() const {
  return GetProfile()->IsATypeOf(VekLine::kType) ? VekIsoUV : VekIsoU;
}

void VekTabulatedCylinder::EvalJet(int i, int, double u, double v, int order, double* jet) const {
  // Room for the point and five derivatives, so order must not exceed 5.
  double profile[6][3];
  profile_.Expand(i, u, order, profile);
  // The surface is linear in v, so mixed derivatives and those of second or higher order in v stay
  // zero. With order 0 the point is the only entry and is overwritten below.
  if (order > 0) std::fill(jet, jet + 3 * VekJetSize(order), 0.0);
  for (int a = 0; a <= order; ++a) std::copy(profile[a], profile[a] + 3, jet + 3 * VekJetIndex(a, 0));
  for (int c = 0; c < 3; ++c) jet[c] += v * direction_[c];
  // The derivative by v starts at 6, behind the point at 0 and the derivative by u at 3. An array
  // for order 0 has no such place.
  if (order > 0) direction_.GetCoord(jet + 6);
}

void VekTabulatedCylinder::EvalJet(int i, int, const VekMathInterval& u, const VekMathInterval& v, int order,
                                   VekMathInterval* jet) const {
  VekMathInterval profile[6][3];
  profile_.Expand(i, u, order, profile);
  if (order > 0) std::fill(jet, jet + 3 * VekJetSize(order), VekMathInterval());
  for (int a = 0; a <= order; ++a) std::copy(profile[a], profile[a] + 3, jet + 3 * VekJetIndex(a, 0));
  for (int c = 0; c < 3; ++c) {
    jet[c] = jet[c] + direction_[c] * v;
    if (order > 0) jet[6 + c] = VekMathInterval(direction_[c], direction_[c]);
  }
}

VekCurve* VekTabulatedCylinder::CreateIsoParametricCurve(int kind, const VekSurParam& param,
                                                         VekGeoFactory* factory) const {
  if (kind != VekIsoU || !factory) return VekSurface::CreateIsoParametricCurve(kind, param, factory);
  double h0, h1;
  GetHeights(h0, h1);
  VekSurParam start = param, end = param;
  start.SetParamV(h0), end.SetParamV(h1);
  return factory->CreateLine(EvalPoint(start), EvalPoint(end));
}

void VekTabulatedCylinder::Write(VekGeometryWriter& out) const {
  out.Reference(GetProfile());
  out.Vector(direction_);
  // The widest range in u is saved, not the current limits.
  out.Range(maxLimits_.GetLow().GetParamU(), maxLimits_.GetHigh().GetParamU());
}

VekGeometry* VekTabulatedCylinder::Read(VekGeometryReader& in) {
  VekCurve* const profile = in.Reference<VekCurve>();
  const VekMathVector direction = in.Vector();
  auto* const surface = in.Make<VekTabulatedCylinder>(profile, direction);
  // Version 1 has no range after the direction, so none may be read there and the surface stays as
  // constructed.
  if (in.GetVersion() > 1) {
    const auto [low, high] = in.Range();
    surface->CoverProfile(low, high);
  }
  return surface;
}

static const VekGeometryKind kind(VekTabulatedCylinder::kType, "VekTabulatedCylinder", &VekTabulatedCylinder::Read, 2);
