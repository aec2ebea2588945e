// Curves of alignment elements on a plane.

#include <memory>

#include "VekCivilCurveToNurbs.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekPointOnSurface.h"
#include "VekSurface.h"
#include "pelmora/civil/VekApproxCivilCurve.h"
#include "pelmora/civil/VekBasis2DCurveEvaluator.h"
#include "pelmora/civil/VekCivilCurveEvaluatorImp.h"
#include "pelmora/factories/CivilFactories.h"

// Makes a point on the plane when the curve is shorter than the resolution, and a curve otherwise;
// null means no plane, no factory or a failed run. Without a civil element this curve is passed as
// a cable, which the operator accepts for a catenary only.
VekGeometry* VekBasis2DCurveEvaluator::CreateGeometry(const VekCivilCurveEvaluatorImp* civil,
                                                      VekSoftwareConfiguration* configuration,
                                                      VekSurface* plane) const {
  VekGeoFactory* const factory = plane ? plane->GetFactory() : nullptr;
  if (!factory) return nullptr;
  const std::unique_ptr<VekApproxCivilCurve> op(civil ? VekCreateApproxCivilCurve(factory, configuration, civil, plane)
                                                      : VekCreateApproxCivilCurve(factory, configuration, this, plane));
  op->Run();
  bool isPoint = false;
  VekMathPoint2D point;
  if (op->IsAPoint(isPoint) == S_OK && isPoint && op->GetPoint(point) == S_OK)
    return factory->CreatePointOnSurface(plane->CreateParam(point[0], point[1]), plane);
  VekCurve* curve = nullptr;
  // Taking the curve keeps it alive when the operator is deleted at the end of this method.
  op->GetCurve(curve);
  return curve;
}
