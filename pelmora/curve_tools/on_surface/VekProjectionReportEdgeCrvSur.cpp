/*
 * Carries points between two edge curves that a map links, and checks whether two given points
 * correspond. The map's reference curve must belong to edges_[0] and its other curve to edges_[1];
 * the side arguments are indices into these arrays. GetEquivalentPoint maps the parameter, lets
 * AdjustParamOnPCrv snap it to a known end, and has ComputePointOnEdgeCurve reuse or create the
 * point. CheckEquivalentPoint works by projection instead, on the curves it is given.
 */
#include "pelmora/curve_tools/VekProjectionReportEdgeCrvSur.h"

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/projection/VekProjectionPtCrv.h"

VekProjectionReportEdgeCrvSur::VekProjectionReportEdgeCrvSur(VekGeoFactory* factory, VekMapX* map, VekEdgeCurve* first,
                                                             const VekPointOnEdgeCurve* firstStart,
                                                             const VekPointOnEdgeCurve* firstEnd, VekEdgeCurve* second,
                                                             const VekPointOnEdgeCurve* secondStart,
                                                             const VekPointOnEdgeCurve* secondEnd,
                                                             const VekPCurve* pcurve)
    : VekProjectionReportEdgeCrvSur(factory, nullptr, map, first, firstStart, firstEnd, second, secondStart, secondEnd,
                                    pcurve) {}

VekProjectionReportEdgeCrvSur::VekProjectionReportEdgeCrvSur(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMapX* map, VekEdgeCurve* first,
    const VekPointOnEdgeCurve* firstStart, const VekPointOnEdgeCurve* firstEnd, VekEdgeCurve* second,
    const VekPointOnEdgeCurve* secondStart, const VekPointOnEdgeCurve* secondEnd, const VekPCurve* pcurve)
    : factory_(factory),
      edges_{first, second},
      map_(map),
      starts_{firstStart, secondStart},
      ends_{firstEnd, secondEnd},
      pcurve_(pcurve),
      configuration_(configuration) {}

// confusion_ and confusionCurve_ are left out: the cached operator stays with its owner, and the
// copy makes its own when first needed.
VekProjectionReportEdgeCrvSur::VekProjectionReportEdgeCrvSur(const VekProjectionReportEdgeCrvSur& other)
    : VekOzmVirtual(),
      factory_(other.factory_),
      edges_{other.edges_[0], other.edges_[1]},
      map_(other.map_),
      starts_{other.starts_[0], other.starts_[1]},
      ends_{other.ends_[0], other.ends_[1]},
      pcurve_(other.pcurve_),
      configuration_(other.configuration_),
      isCheckDue_(other.isCheckDue_) {}

VekProjectionReportEdgeCrvSur& VekProjectionReportEdgeCrvSur::operator=(const VekProjectionReportEdgeCrvSur& other) {
  // Must come before the reset, or assigning an object to itself would drop its cache.
  if (this == &other) return *this;
  // The cached operator was built with the old factory and configuration, so it cannot serve the
  // new ones.
  confusion_.reset();
  confusionCurve_ = nullptr;
  factory_ = other.factory_;
  map_ = other.map_;
  std::copy_n(other.edges_, 2, edges_);
  std::copy_n(other.starts_, 2, starts_);
  std::copy_n(other.ends_, 2, ends_);
  pcurve_ = other.pcurve_;
  configuration_ = other.configuration_;
  isCheckDue_ = other.isCheckDue_;
  return *this;
}

// Defaulted here, where the type that confusion_ points to is complete, as its deletion requires.
VekProjectionReportEdgeCrvSur::~VekProjectionReportEdgeCrvSur() = default;

void VekProjectionReportEdgeCrvSur::CheckGeometry() {
  // Once the geometry has passed, later calls return here. The methods that rely on the map or the
  // sides call this first.
  if (!isCheckDue_) return;
  if (!map_ || VekIsMissing(edges_[0], edges_[1]) || !edges_[0]->IsOwning(map_->GetRefCurve()) ||
      !edges_[1]->IsOwning(map_->GetCurve()))
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekMapX", "VekEdgeCurve");
  isCheckDue_ = 0;  // only now: wrong geometry is refused every time
}

// Tells whether two parameters of a curve give the same point within the resolution. The operator
// is kept for the last curve: the same curve needs new parameters only, another one a new
// operator. Either way it has not yet run with these values, hence the Run below.
bool VekProjectionReportEdgeCrvSur::IsConfused(const VekCrvParam& w, const VekCrvParam& end, const VekCurve* curve) {
  if (confusion_ && confusionCurve_ == curve) {
    confusion_->SetParams(w, end);
  } else {
    confusion_.reset(
        VekCreateConfusion(factory_, configuration_.Get(), w, end, curve, factory_->GetResolution(), VekSkillUnrun));
    confusionCurve_ = curve;
  }
  if (!confusion_) return false;
  confusion_->Run();
  return confusion_->GetConfusion();
}

// Replaces w by the parameter of the start or end point of that side if it is confused with it,
// and returns how many of the two matched. With 0, w is unchanged. If both match, as when start
// and end lie at one place, w gets the start and *second the end; when second is null, w gets the
// end. For a start at 0 and an end at 10 in one place, a w next to 0 gives w = 0, *second = 10 and
// a return of 2.
int VekProjectionReportEdgeCrvSur::AdjustParamOnPCrv(VekCrvParam& w, int side, const VekCurve* curve,
                                                     VekCrvParam* second) {
  CheckGeometry();
  if (VekReportMissing(factory_)) return 0;
  int count = 0;
  VekCrvParam end;
  if (starts_[side] && starts_[side]->GetParam(curve, end) && IsConfused(w, end, curve)) {
    w = end;
    count = 1;
  }
  // If the start matched, w is already its exact parameter, so this compares the two ends with
  // each other.
  if (!ends_[side] || !ends_[side]->GetParam(curve, end) || !IsConfused(w, end, curve)) return count;
  (count == 1 && second ? *second : w) = end;
  return count + 1;
}

VekPointOnEdgeCurve* VekProjectionReportEdgeCrvSur::ComputePointOnEdgeCurve(const VekCrvParam& w, const VekCurve* curve,
                                                                            int side) {
  CheckGeometry();
  if (VekReportMissing(factory_)) return nullptr;
  // The start comes first, so it wins if both points lie within the tolerance of w.
  VekPointOnEdgeCurve* known[] = {const_cast<VekPointOnEdgeCurve*>(starts_[side]),
                                  const_cast<VekPointOnEdgeCurve*>(ends_[side])};
  // The leading :: is needed, because the member of the same name hides the free function.
  return ::ComputePointOnEdgeCurve(factory_, w, curve, edges_[side], 2, known);
}

// Returns the first of the given points whose parameter on the curve agrees with w, or else a new
// point. Null entries and points without a parameter on this curve are passed over.
VekPointOnEdgeCurve* ComputePointOnEdgeCurve(VekGeoFactory* factory, const VekCrvParam& w, const VekCurve* curve,
                                             const VekEdgeCurve* edgeCurve, int count, VekPointOnEdgeCurve** points) {
  const VekTolerance& tolerance = factory ? factory->GetToleranceObject() : VekGetDefaultTolerance();
  // The allowed difference grows with w, and the added scale keeps it above zero at w = 0. With a
  // scale of 1 and a relative epsilon of 1e-12, w = 100 would allow 1.01e-10.
  const double same = (std::abs(w.GetParam()) + tolerance.Scale()) * tolerance.RelativeEpsilon();
  for (int i = 0; i < count; ++i) {
    VekCrvParam at;
    if (points[i] && points[i]->GetParam(curve, at) && std::abs(at - w) <= same) return points[i];
  }
  // A known point can be found without a factory, but a new one cannot be made.
  if (!factory) return nullptr;
  return factory->CreatePointOnEdgeCurve(const_cast<VekCurve*>(curve), w, const_cast<VekEdgeCurve*>(edgeCurve));
}

void VekProjectionReportEdgeCrvSur::GetEquivalentPoint(const VekPointOnEdgeCurve* point, VekEdgeCurve* from,
                                                       VekEdgeCurve*, VekPointOnEdgeCurve*& equivalent,
                                                       const VekPCurve*) {
  // Cleared first, so that each early return leaves the caller with null.
  equivalent = nullptr;
  if (VekReportMissing(point)) return;
  if (!map_) return VekOzmnull();
  CheckGeometry();
  // This is the side of the result, not of the input: a point from edges_[0] gives 1 and goes from
  // the map's reference curve to its other curve. Any other from is taken as the second edge
  // curve.
  const int side = from == edges_[0] ? 1 : 0;
  const VekCurve* const source = side ? map_->GetRefCurve() : map_->GetCurve();
  const VekCurve* const target = side ? map_->GetCurve() : map_->GetRefCurve();
  VekCrvParam onSource, onTarget, second;
  if (!point->GetParam(source, onSource) || map_->GetEquivalentParam(source, onSource, onTarget) != 0)
    return VekOzmnull();
  // If both ends match, the parameter of the end point is chosen over that of the start.
  if (AdjustParamOnPCrv(onTarget, side, target, &second) > 1) onTarget = second;
  equivalent = ComputePointOnEdgeCurve(onTarget, target, side);
}

// Projects the position of point onto second and measures how far the nearest solution lies from
// other. Here other is an input and must already be set. The answer is true if that distance is
// within the resolution.
bool VekProjectionReportEdgeCrvSur::CheckEquivalentPoint(VekPointOnEdgeCurve* point, VekEdgeCurve* first,
                                                         VekEdgeCurve* second, VekPointOnEdgeCurve*& other,
                                                         double& distance, VekMathDirection* direction, VekPCurve*) {
  if (VekReportMissing(factory_, point, other, first, second)) return false;
  CheckGeometry();
  // A start value for the minimum below, which also stays as the distance if a parameter or the
  // projection cannot be had, or there are no solutions.
  distance = factory_->GetToleranceObject().ModelSize();
  VekCrvParam onFirst, onSecond;
  if (VekReportIf(!point->GetParam(first, onFirst) || !other->GetParam(second, onSecond))) return false;
  const VekMathPoint expected = second->EvalPoint(onSecond);
  const std::unique_ptr<VekProjectionPtCrv> projection(
      VekCreateProjection(factory_, configuration_.Get(), first->EvalPoint(onFirst), second, second->GetLimits(),
                          direction, VekSkillRunNow));
  if (!projection) return false;
  // Puts the iteration before the first solution, so that the loop sees each one.
  projection->BeginningPoint();
  while (projection->NextPoint())
    distance = std::min(distance, second->EvalPoint(projection->GetParam()).DistanceTo(expected));
  return distance <= factory_->GetResolution();
}
