/*
 * Keeps the inputs of a coupling between edge curves and hands out the resulting edge curve with
 * its two end points. SetLimits stores the end points for one of e1_, e2_ and e3_, and Run clears
 * the result flags before it sets isCoupled_. GetEdgeCurve then goes by those flags: isEdge_ gives
 * e3_ with p3_ and p4_, and isLine_ builds a new line on support_.
 */
#include "pelmora/curve_tools/VekCouplingRibbon.h"

#include "VekFactoryTools.h"
#include "VekGeoFactoryProtected.h"
#include "VekPLine.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSimCurve.h"
#include "VekSurface.h"

VEK_CLASS_RECORD(VekCouplingRibbon, VekOzmVirtual)

VekCouplingRibbon::VekCouplingRibbon(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* e1,
                                     const VekPointOnEdgeCurve* p1, VekEdgeCurve* e2, const VekPointOnEdgeCurve* p2,
                                     VekEdgeCurve* e3, VekPointOnEdgeCurve* p3, VekPCurve* pc1, VekPointOnEdgeCurve* p4,
                                     VekPCurve* pc2, short tag)
    : factory_(factory),
      configuration_(configuration),
      e1_(e1),
      e2_(e2),
      p1_(p1),
      p2_(p2),
      p3_(p3),
      p4_(p4),
      e3_(e3),
      pc1_(pc1),
      pc2_(pc2),
      tag_(tag) {
  if (!VekReportMissing(factory)) resolution_ = factory->GetResolution();
}

void VekCouplingRibbon::SetLimits(VekEdgeCurve* curve, VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end, int side) {
  // When e1_ and e2_ are the same curve, side decides: 2 fills limits2_, any other value limits1_.
  // When they differ, side has no effect.
  Limits* const limits = curve == e2_ && (side == 2 || curve != e1_) ? &limits2_
                         : curve == e1_                              ? &limits1_
                         : curve == e3_                              ? &limits3_
                                                                     : nullptr;
  if (limits) *limits = {start, end};
}

void VekCouplingRibbon::Run() {
  isEdge_ = isLine_ = 0;
  isCoupled_ = TestCouplingFromTwoSurfaces();
}

uchar VekCouplingRibbon::TestCouplingFromTwoSurfaces() { return 1; }

VekEdgeCurve* VekCouplingRibbon::GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) {
  if (isEdge_) {
    start = p3_, end = p4_;
    return e3_;
  }
  if (!isLine_ || VekReportMissing(factory_, support_)) return nullptr;
  if (VekReportIf(!ends_[0] || !ends_[1])) return nullptr;
  VekPLine* const line = factory_->CreatePLine(*ends_[0], *ends_[1], support_);
  if (!line) return nullptr;
  // The line must exist first: the sim curve is built around it, and both points are placed on the
  // line as parts of that sim curve.
  pline_ = line;
  simCurve_ = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSimCurve(line);
  start = factory_->CreatePointOnEdgeCurve(line, line->GetLimits().GetLow(), simCurve_);
  end = factory_->CreatePointOnEdgeCurve(line, line->GetLimits().GetHigh(), simCurve_);
  return simCurve_;
}
