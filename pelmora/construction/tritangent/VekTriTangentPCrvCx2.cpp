/*
 * Finds the circles in the parameter plane of a surface that touch three curves, each on a given
 * side. The factory function checks the curves before it makes the operator; a run gathers curves,
 * limits and sides, leaves the search to VekFindTangentCircles and keeps in circles_ what passes
 * its filters. Callers then step with NextPCircle and read the current circle through the getters,
 * which raise an error while there is none. Each run first empties the results and puts the
 * iteration back to its start.
 */
#include "VekTriTangentPCrvCx2.h"

#include <algorithm>
#include <memory>

#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekLocked.h"
#include "VekOzmVersionLevels.h"
#include "VekPCircle.h"
#include "VekPointOnCurve.h"
#include "VekReportIf.h"
#include "VekSearchedPart.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekInclusionPtPCrv.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"

using Error = VekGeoOpeInputError;

VekTriTangentPCrv* VekCreateTriTangentPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekPCurve* curve1, int side1, const VekPCurve* curve2, int side2,
                                           const VekPCurve* curve3, int side3, VekSkillValue skill) {
  if (VekIsMissing(curve1, curve2, curve3)) VekRaiseInput(Error::NULLPointer, "VekTriTangentPCrv", "VekPCurve");
  // The contacts of all three curves are points of one parameter plane, and GetPCircle builds on
  // the surface of the first. Surfaces are compared by address, so an equal copy is refused too.
  if (curve1->GetSurface() != curve3->GetSurface() || curve2->GetSurface() != curve3->GetSurface())
    VekRaiseInput(Error::IncompatibleArgument, "VekPCurve", "VekSurface");
  return VekFinishOperator<VekTriTangentPCrv>(
      new VekTriTangentPCrvCx2(factory, configuration, curve1, side1, curve2, side2, curve3, side3), skill);
}

VEK_CLASS_RECORD(VekTriTangentPCrv, VekOzmOperator)

VekTriTangentPCrvCx2::VekTriTangentPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekPCurve* curve1, int side1, const VekPCurve* curve2, int side2,
                                           const VekPCurve* curve3, int side3)
    : VekNamedOperator(configuration, factory),
      curves_{VekGeometryUse<const VekPCurve>(curve1), VekGeometryUse<const VekPCurve>(curve2),
              VekGeometryUse<const VekPCurve>(curve3)},
      sides_{side1, side2, side3} {}

int VekTriTangentPCrvCx2::FindCurve(const VekPCurve* curve) const {
  for (int i = 0; i < 3; ++i)
    if (curve && curves_[i].Get() == curve) return i;
  return -1;
}

// Sets the limits at each place where the curve was given, while FindCurve stops at the first. An
// unknown curve changes nothing.
void VekTriTangentPCrvCx2::SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) {
  for (int i = 0; i < 3; ++i)
    if (curve && curves_[i].Get() == curve) limits_[i] = limits;
}

VekCrvLimits VekTriTangentPCrvCx2::GetLimits(int i) const {
  return limits_[i] ? VekGetSearchedPart(*curves_[i].Get(), *limits_[i]) : curves_[i].Get()->GetLimits();
}

// Incomplete input, such as a side of 0 or empty limits, gives 0 and no circles. 1 means that the
// search gave up; the circles it had found are still filtered and kept.
int VekTriTangentPCrvCx2::RunOperator() {
  circles_.clear(), current_ = -1;
  if (VekReportIf(!GetFactory())) return 0;
  std::vector<VekCircleContact> contacts(3);
  for (int i = 0; i < 3; ++i) {
    if (!VekIsGiven(curves_[i].Get()) || sides_[i] == 0) return 0;
    VekCircleContact& contact = contacts[size_t(i)];
    contact.curve = curves_[i].Get(), contact.limits = GetLimits(i), contact.side = sides_[i];
    VekRequireFinite(*this, "VekCrvLimits", contact.limits);
    if (contact.limits.IsEmpty()) return 0;
  }
  const VekLocked<const VekCurve> locked[] = {contacts[0].curve, contacts[1].curve, contacts[2].curve};
  const double epsilon = GetModelTolerance().Epsg();
  // The search reaches one epsilon further than the filter below, so that it does not cut off
  // circles at the limit: with a largest radius of 10 and an epsilon of 0.001 it goes to 10.002,
  // and the filter accepts up to 10.001.
  const double largest = radii_ ? radii_->largest + 2 * epsilon : HUGE_VAL;
  const VekTangentCircles found = VekFindTangentCircles(GetFactory(), configuration_.Get(), contacts, largest);
  for (const VekTangentCircle& circle : found.circles) {
    CheckInterrupt();
    // Written as a negation so that a radius that is not a number is dropped as well.
    if (radii_ && !(circle.radius >= radii_->least - epsilon && circle.radius <= radii_->largest + epsilon)) continue;
    const VekTangentCircle::Contact* const on = circle.contacts;
    // GetPCircle needs three distinct points to make a circle. This cheap test comes first and
    // spares such circles the inclusion runs.
    if (std::min({on[0].point.DistanceTo(on[1].point), on[1].point.DistanceTo(on[2].point),
                  on[2].point.DistanceTo(on[0].point)}) >= epsilon &&
        !IsOnAnotherCurve(circle))
      circles_.push_back(circle);
  }
  return found.gaveUp ? 1 : 0;
}

// Tests each contact against the two other curves, up to six runs for a circle, and stops at the
// first hit. This drops circles that touch at a place where two of the curves meet.
bool VekTriTangentPCrvCx2::IsOnAnotherCurve(const VekTangentCircle& circle) const {
  // Below this level the whole other curve counts, even where its limits exclude it; from this
  // level on, only the part within the limits.
  const bool usesLimits = GetOzmLevel(configuration_.Get(), "VekTriTangentPCrvCx2::ManageForbiddenPoints") >=
                          VekOzmVersionLevel_TriTanPCrv_ForbidLim;
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) {
      if (i == j) continue;
      const VekPCurve* const other = curves_[j].Get();
      const VekMathPoint2D& at = circle.contacts[i].point;
      const std::unique_ptr<VekInclusionPtPCrv> inclusion(VekCreateInclusion(
          GetFactory(), configuration_.Get(), other->GetSurface()->CreateParam(at[0], at[1]), other,
          GetFactory()->GetResolution(), usesLimits ? GetLimits(j) : other->GetLimits(), VekSkillUnrun));
      inclusion->SetTolerance3D();  // parameters may run from 0 to 1
      inclusion->Run();
      inclusion->BeginningPoint();
      if (inclusion->NextPoint()) return true;
    }
  return false;
}

// The call after the last circle returns 0 and resets the iteration, so a further call starts
// over: two circles give 1, 1, 0, 1.
uchar VekTriTangentPCrvCx2::NextPCircle() {
  if (++current_ < GetNumberOfPCircles()) return 1;
  current_ = -1;
  return 0;
}

const VekTangentCircle& VekTriTangentPCrvCx2::GetCurrent(const char* getter) const {
  if (current_ < 0) VekRaiseInput(Error::InvalidGetUse, "NextPCircle", getter);
  return circles_[size_t(current_)];
}

void VekTriTangentPCrvCx2::GetSurParam(const VekPCurve* curve, VekCrvParam& param) {
  const VekTangentCircle& circle = GetCurrent("GetSurParam");
  const int i = FindCurve(curve);
  if (i < 0) VekRaiseInput(Error::InvalidGetUse, "NextPCircle", "GetSurParam");
  param = circle.contacts[i].param;
}

// A curve that is not one of the three gives null here, whereas GetSurParam raises an error.
VekPointOnCurve* VekTriTangentPCrvCx2::GetPointOnPCurve(const VekPCurve* curve) {
  const VekTangentCircle& circle = GetCurrent("GetPointOnPCurve");
  if (VekReportIf(!GetFactory())) return nullptr;
  const int i = FindCurve(curve);
  return i < 0 ? nullptr : GetFactory()->CreatePointOnCurve(circle.contacts[i].param, const_cast<VekPCurve*>(curve));
}

// Makes a new circle at each call, through the three contacts rather than from the centre and
// radius found.
VekPCurve* VekTriTangentPCrvCx2::GetPCircle() {
  const VekTangentCircle& circle = GetCurrent("GetPCircle");
  VekSurface* const surface = curves_[0].Get()->GetSurface();
  VekSurParam at[3];
  for (int i = 0; i < 3; ++i) at[i] = surface->CreateParam(circle.contacts[i].point[0], circle.contacts[i].point[1]);
  return GetFactory()->CreatePCircle(at[0], at[1], at[2], surface);
}
