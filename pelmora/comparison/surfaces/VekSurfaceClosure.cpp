/*
 * Tells whether a surface closes on itself across one parameter direction, first in position, then
 * in the direction of its normals. HoldsAlongBorders samples both borders at facing places and
 * applies the test it is given; Run and ComputeG1Closure supply the tests. The answers are cached
 * in g0_ and g1_, which the setters for limits and type put back to kUnknown. IsClosedG1 settles
 * g0_ first, since ComputeG1Closure reads it.
 */
#include "pelmora/comparison/VekSurfaceClosure.h"

#include <algorithm>

#include "VekFactoryTools.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekSurParamTrivialReport.h"
#include "pelmora/factories/ComparisonFactories.h"

VekSurfaceClosure* VekCreateSurfaceClosure(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekSurface* surface) {
  return new VekSurfaceClosure(factory, configuration, surface);
}

VekSurfaceClosure::VekSurfaceClosure(VekGeoFactory* factory, const VekSurface* surface)
    : VekSurfaceClosure(factory, nullptr, surface) {}

VekSurfaceClosure::VekSurfaceClosure(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekSurface* surface)
    : VekOzmOperator(factory), configuration_(configuration), surface_(surface) {
  // The surface's own limits serve until SetLimits replaces them.
  if (!VekReportMissing(surface)) surface->GetLimits(limits_);
}

VEK_CLASS_RECORD(VekSurfaceClosure, VekOzmOperator)

void VekSurfaceClosure::SetLimits(const VekSurLimits& limits) {
  limits_ = limits;
  g0_ = g1_ = kUnknown;
}

void VekSurfaceClosure::SetIsoparType(VekIsoParameter type) {
  type_ = type;
  g0_ = g1_ = kUnknown;
}

// Whether `test` holds for each pair of facing places on the two borders.
template <class Test>
bool VekSurfaceClosure::HoldsAlongBorders(const Test& test) const {
  constexpr int kSteps = 10;
  double u0, v0, u1, v1;
  limits_.GetExtremities(u0, v0, u1, v1);
  // With VekIsoU the borders are u0 and u1 and the places run along v; otherwise the roles swap.
  const bool isAcrossU = type_ == VekIsoU;
  const std::vector<double> places =
      isAcrossU ? VekSpreadOverArcs(surface_, 1, v0, v1, kSteps) : VekSpreadOverArcs(surface_, 0, u0, u1, kSteps);
  return std::all_of(places.begin(), places.end(), [&](double at) {
    return test(isAcrossU ? surface_->CreateParam(u0, at) : surface_->CreateParam(at, v0),
                isAcrossU ? surface_->CreateParam(u1, at) : surface_->CreateParam(at, v1));
  });
}

int VekSurfaceClosure::Run() {
  // Set before the check, so that missing input answers not closed instead of staying unknown.
  g0_ = 0;
  g1_ = kUnknown;
  if (VekReportMissing(GetFactory(), surface_)) return 0;
  const double resolution = GetModelTolerance().Resolution();
  return g0_ = HoldsAlongBorders([&](const VekSurParam& low, const VekSurParam& high) {
           return surface_->EvalPoint(low).DistanceTo(surface_->EvalPoint(high)) <= resolution;
         });
}

bool VekSurfaceClosure::IsClosedG0() { return (g0_ == kUnknown ? Run() : g0_) != 0; }
bool VekSurfaceClosure::IsClosedG1() {
  IsClosedG0();
  return (g1_ == kUnknown ? g1_ = ComputeG1Closure() : g1_) != 0;
}

bool VekSurfaceClosure::ComputeG1Closure() {
  // Without closure in position the normals are not evaluated.
  if (VekReportMissing(GetFactory(), surface_) || g0_ != 1) return false;
  const double tolerance = GetModelTolerance().AngularTolerance();
  return HoldsAlongBorders([&](const VekSurParam& low, const VekSurParam& high) {
    VekMathVector a, b;  // a place without a normal contradicts nothing
    // The norm follows the sine of the angle, so opposed normals pass as well as equal ones.
    return !surface_->EvalNormal(low, a) || !surface_->EvalNormal(high, b) || (a ^ b).Norm() <= tolerance;
  });
}

// Creates a new report at each call, pairing the surface with itself; the two values are the
// borders being compared.
VekSurParamTrivialReport* VekSurfaceClosure::GetParamReport() {
  double u0, v0, u1, v1;
  limits_.GetExtremities(u0, v0, u1, v1);
  return type_ == VekIsoU ? new VekSurParamTrivialReport(surface_, surface_, type_, u0, u1)
                          : new VekSurParamTrivialReport(surface_, surface_, type_, v0, v1);
}
