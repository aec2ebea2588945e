/*
 * Gives operators a second interface to a container. The static getter fetches it from the
 * container, and only while that is open. Basic creations go straight to the wrapped factory, so
 * its checks and null results hold here too. Only the scale and the S-type law are checked in this
 * code before anything is set or made.
 */
#include "VekGeoFactoryProtected.h"

#include "VekCreationChecks.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryContainer.h"
#include "VekMathVector.h"
#include "VekSTypeLaw.h"

VekGeoFactoryProtected* VekGeoFactoryProtected::GetFactoryProtectedInterface(VekGeoFactory* factory) {
  if (!factory || factory->GetStatus() != 0) return nullptr;
  return VekGeometryContainer::Of(factory)->GetProtected(factory);
}

void VekGeoFactoryProtected::ApplyScale(double scale, int, double resolutionRatio) {
  // Both comparisons are false for a value that is not a number, so it is refused like zero, a
  // negative or an infinite value.
  const auto sound = [](double value) { return value > 1e-12 && value < 1e12; };
  // The product becomes the resolution and needs its own test: a scale of 1e-6 with a ratio of
  // 1e-7 passes the first, but gives 1e-13 and is refused.
  if (!sound(scale) || !sound(scale * resolutionRatio))
    VekGeometricObjectsInputError::Raise("The scale of a container must be positive");
  if (VekGeometryContainer::Of(factory_)->GetIndex().After(0))
    VekGeometricObjectsInputError::Raise("A container that holds geometry keeps its scale");
  VekGeometryContainer::Of(factory_)->SetScale(scale, scale * resolutionRatio);
}

VekPlane* VekGeoFactoryProtected::CreatePlane(const VekMathPoint& o, const VekMathPoint& p1, const VekMathPoint& p2) {
  return factory_->CreatePlane(o, p1, p2);
}
VekPlane* VekGeoFactoryProtected::CreatePlane(const VekMathPoint& o, const VekMathVector& u, const VekMathVector& v) {
  // The vectors are turned into points seen from the origin, so parallel or zero vectors become
  // aligned points and give null.
  return factory_->CreatePlane(o, o + u, o + v);
}
VekPointOnSurface* VekGeoFactoryProtected::CreatePointOnSurface(const VekSurParam& param, VekSurface* surface) {
  return factory_->CreatePointOnSurface(param, surface);
}
VekNurbsCurve* VekGeoFactoryProtected::CreateNurbsCurve(const VekKnotVector& knots, int isRational,
                                                        const VekMathSetOfPoints& poles, const double* weights,
                                                        int parameterization) {
  return factory_->CreateNurbsCurve(knots, isRational, poles, weights, parameterization);
}
VekPNurbs* VekGeoFactoryProtected::CreatePNurbs(const VekKnotVector& knots, int isRational, const double* uvPoles,
                                                const double* weights, VekSurface* surface, int parameterization) {
  return factory_->CreatePNurbs(knots, isRational, uvPoles, weights, surface, parameterization);
}
VekNurbsSurface* VekGeoFactoryProtected::CreateNurbsSurface(const VekKnotVector& u, const VekKnotVector& v,
                                                            int isRational, const VekMathGridOfPoints& poles,
                                                            const double* weights, int parameterization) {
  return factory_->CreateNurbsSurface(u, v, isRational, poles, weights, parameterization);
}

VekSTypeLaw* VekGeoFactoryProtected::CreateSTypeLaw(double t0, double y0, int kind0, double t1, double y1, int kind1) {
  VekCreation::RequireFinite({t0, y0, t1, y1});
  // The finite check has to come first, since a parameter that is not a number would make this
  // comparison false and pass. Equal parameters give null, not an error.
  if (t1 <= t0) return nullptr;
  return VekMakeGeometry<VekSTypeLaw>(factory_, t0, y0, kind0, t1, y1, kind1);
}
