// Points and bodies of the factory.
#include <vector>

#include "VekBody.h"
#include "VekCartesianPoint.h"
#include "VekCreationChecks.h"
#include "VekEdgeCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryContainer.h"
#include "VekMacroPoint.h"
#include "VekPointOnCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekSurface.h"

using namespace VekCreation;

// A body starts without any domains.
VekBody* VekGeoFactory::CreateBody() {
  return VekMakeGeometry<VekBody>(this, std::vector<VekGeometryUse<VekDomain>>());
}

VekCartesianPoint* VekGeoFactory::CreateCartesianPoint(double x, double y, double z) {
  return CreateCartesianPoint(VekMathPoint(x, y, z));
}
VekCartesianPoint* VekGeoFactory::CreateCartesianPoint(const VekMathPoint& point) {
  RequireFinite(point);
  return VekMakeGeometry<VekCartesianPoint>(this, point);
}

VekPointOnCurve* VekGeoFactory::CreatePointOnCurve(const VekCrvParam& param, VekCurve* curve) {
  if (!Belongs(this, curve)) return nullptr;
  RequireFinite({param.GetParam()});
  // A point on an edge curve is made as a VekPointOnEdgeCurve even when asked for through this
  // method. The edge curve then serves both as the curve and as the edge.
  if (curve->IsATypeOf(VekEdgeCurve::kType))
    return CreatePointOnEdgeCurve(curve, param, static_cast<VekEdgeCurve*>(curve));
  return VekMakeGeometry<VekPointOnCurve>(this, curve, param);
}

VekPointOnSurface* VekGeoFactory::CreatePointOnSurface(const VekSurParam& param, VekSurface* surface) {
  if (!Belongs(this, surface)) return nullptr;
  RequireFinite({param.GetParamU(), param.GetParamV()});
  return VekMakeGeometry<VekPointOnSurface>(this, surface, param);
}

VekPointOnEdgeCurve* VekGeoFactory::CreatePointOnEdgeCurve(VekCurve* curve, const VekCrvParam& param,
                                                           VekEdgeCurve* edge) {
  return CreatePointOnEdgeCurve(1, &curve, &param, edge);
}
VekPointOnEdgeCurve* VekGeoFactory::CreatePointOnEdgeCurve(VekCurve* curve1, const VekCrvParam& param1,
                                                           VekCurve* curve2, const VekCrvParam& param2,
                                                           VekEdgeCurve* edge) {
  VekCurve* curves[] = {curve1, curve2};
  const VekCrvParam params[] = {param1, param2};
  return CreatePointOnEdgeCurve(2, curves, params, edge);
}

// Arrays of n curves and n parameters belong together by index. Without an edge, one is searched
// for; failing that search raises an error, while a foreign curve gives null.
VekPointOnEdgeCurve* VekGeoFactory::CreatePointOnEdgeCurve(int n, VekCurve** curves, const VekCrvParam* params,
                                                           VekEdgeCurve* edge) {
  if (VekReportIf(!curves || !params || n < 1)) return nullptr;
  for (int i = 0; i < n; ++i) {
    // Comes before the search, which dereferences curves[0] and compares the others.
    if (!Belongs(this, curves[i])) return nullptr;
    RequireFinite({params[i].GetParam()});
  }
  if (!edge) {  // the newest edge curve that holds them all, or one of the curves itself
    // A candidate fits when each curve is either the candidate itself or owned by it. One curve
    // that is neither rules it out.
    const auto holdsAll = [&](const VekEdgeCurve* candidate) {
      for (int i = 0; i < n; ++i)
        if (curves[i] != candidate && !candidate->IsOwning(curves[i])) return false;
      return true;
    };
    VekGeometryContainer* const container = VekGeometryContainer::Of(this);
    // The search starts from the first curve alone; holdsAll then covers the rest, so the order of
    // the curves does not change which candidates pass.
    edge = container->GetEdgeCurves().FindNewest(*container, curves[0], holdsAll);
    if (!edge) VekGeometricObjectsInputError::Raise("No edge curve holds the curves of the point");
  }
  // An edge handed in by the caller has not been checked until here.
  if (!Belongs(this, edge)) return nullptr;
  return VekMakeGeometry<VekPointOnEdgeCurve>(this, edge, n, curves, params);
}

VekMacroPoint* VekGeoFactory::CreateMacroPoint(const VekListPtrVekPoint& points) {
  std::vector<VekPoint*> list;
  // The list counts from 1. A single point that does not belong here refuses the whole macro
  // point, and nothing is created from the others.
  for (int i = 1; i <= points.Size(); ++i) {
    if (!Belongs(this, points[i])) return nullptr;
    list.push_back(points[i]);
  }
  // An empty list gives null, so a macro point has at least one point.
  if (list.empty()) return nullptr;
  return VekMakeGeometry<VekMacroPoint>(this, list.data(), static_cast<int>(list.size()));
}
