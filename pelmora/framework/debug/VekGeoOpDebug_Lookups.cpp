/*
 * Finds objects in a factory by a property they hold, and reads surface parameters from points.
 * The searches go through FindFirst, which walks the objects of one kind and stops at the first
 * that passes a test; the overloads for limits and parameters first reduce their argument to its
 * reference. Nothing is cached, so each search walks the factory afresh. The swap helpers at the
 * end exchange two values of one type.
 */
#include <utility>

#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathBox.h"
#include "VekPCurve.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "VekSetOfSurParams.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoUtility.h"

namespace {

// The first object of a kind for which the test holds, in the order of creation.
template <class T, class F>
T* FindFirst(const VekGeoFactory* factory, F&& test) {
  // A null factory counts as an empty one, so the callers needn't test it themselves.
  if (!factory) return nullptr;
  // The kind is given to Next on every step, which is what makes the static casts to T valid.
  for (VekGeometry* object = factory->Next(nullptr, T::kType); object; object = factory->Next(object, T::kType))
    if (test(static_cast<T*>(object))) return static_cast<T*>(object);
  return nullptr;
}

}  // namespace

VekCurve* VekGeoOpDebug::FindCurveFromParamReference(const VekCrvParamReference* reference, VekGeoFactory* factory) {
  // References are compared by address, not by content. A null reference isn't filtered out, so it
  // would match a curve that has none.
  return FindFirst<VekCurve>(factory, [&](const VekCurve* curve) { return curve->GetParamReference() == reference; });
}
VekCurve* VekGeoOpDebug::FindCurveFromParamReference(const VekCrvLimits& limits, VekGeoFactory* factory) {
  return FindCurveFromParamReference(limits.GetReference(), factory);
}
VekCurve* VekGeoOpDebug::FindCurveFromParamReference(const VekCrvParam& param, VekGeoFactory* factory) {
  return FindCurveFromParamReference(param.GetReference(), factory);
}

VekSurface* VekGeoOpDebug::FindSupportSurface(VekGeoFactory* factory, const VekSurParamReference* reference) {
  return FindFirst<VekSurface>(factory,
                               [&](const VekSurface* surface) { return surface->GetParamReference() == reference; });
}
VekSurface* VekGeoOpDebug::FindSupportSurface(VekGeoFactory* factory, const VekSurLimits& limits) {
  return FindSupportSurface(factory, limits.GetReference());
}
VekSurface* VekGeoOpDebug::FindSupportSurface(VekGeoFactory* factory, const VekSurParam& param) {
  return FindSupportSurface(factory, param.GetReference());
}

void VekGeoOpDebug::GetAllSurfaces(VekGeoFactory* factory, VekListPtrVekSurface& surfaces) {
  // The test collects each surface and then answers false, so the walk never stops early and
  // reaches the end of the factory. Surfaces are appended to the list, and what it held before
  // stays.
  FindFirst<VekSurface>(factory, [&](VekSurface* surface) {
    surfaces.Append(surface);
    return false;
  });
}

VekEdgeCurve* VekGeoOpDebug::HasParent(VekGeometry* geometry) {
  // Only a VekPCurve is looked up; for null or another kind the answer is null.
  return geometry && geometry->IsATypeOf(VekPCurve::kType) ? HasParent_PCurve(static_cast<VekPCurve*>(geometry))
                                                           : nullptr;
}

VekEdgeCurve* VekGeoOpDebug::HasParent_PCurve(VekPCurve* pcurve) {
  // The search is limited to the factory of the curve itself. If several edge curves own it, the
  // first one met is returned.
  return FindFirst<VekEdgeCurve>(VekGeoUtility::GetFactory(pcurve),
                                 [&](const VekEdgeCurve* edge) { return edge->IsOwning(pcurve) != 0; });
}

bool VekGeoOpDebug::SurParamFromPointOnPCurve(const VekPointOnCurve* point, VekSurParam& param,
                                              const VekSurface* surface) {
  const VekCurve* const curve = point ? point->GetCurve() : nullptr;
  // On each false return the caller's param is left untouched, so it must not be read without
  // checking the result.
  if (!curve || !curve->IsATypeOf(VekPCurve::kType)) return false;
  const auto* pcurve = static_cast<const VekPCurve*>(curve);
  // A null surface means that any support is accepted. Otherwise the support must be the very same
  // object.
  if (surface && pcurve->GetSurface() != surface) return false;
  VekCrvParam place;
  // The conversion takes two steps: the point gives its place along the curve, and the curve turns
  // that place into a surface parameter.
  point->GetParam(place);
  pcurve->GetSurParam(place, param);
  return true;
}

bool VekGeoOpDebug::SurParamFromPointOnSurface(const VekPointOnSurface* point, VekSurParam& param,
                                               const VekSurface* surface) {
  if (!point || (surface && point->GetSurface() != surface)) return false;
  point->GetSurParam(param);
  return true;
}

void VekGeoOpDebug::SwapBooleans(VekBoolean& a, VekBoolean& b) { std::swap(a, b); }
// Exchanges the pointers alone; the surfaces they point to are not touched.
void VekGeoOpDebug::SwapSurfacePointers(VekSurface*& a, VekSurface*& b) { std::swap(a, b); }
void VekGeoOpDebug::SwapMathBoxes(VekMathBox& a, VekMathBox& b) { std::swap(a, b); }
void VekGeoOpDebug::SwapSurfaceLimits(VekSurLimits& a, VekSurLimits& b) { std::swap(a, b); }
void VekGeoOpDebug::SwapSetOfSurParams(VekSetOfSurParams& a, VekSetOfSurParams& b) { std::swap(a, b); }
