// Curves that cross themselves or turn back at their ends, boxes that are too small, and how surfaces meet along an
// edge.

#include <algorithm>
#include <memory>
#include <optional>

#include "VekEdgeCurve.h"
#include "VekEdgeCurveIterator.h"
#include "VekGeoFactory.h"
#include "VekGuard.h"
#include "VekIntCurve.h"
#include "VekMathBox.h"
#include "VekMathInterval.h"
#include "VekOzmOutput.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekCheckCurve.h"
#include "pelmora/analysis/VekEdgeCurveQuality.h"
#include "pelmora/distance/VekInclusionPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekAutoIntersectionPCrv.h"

void VekCheckCurve::RunAdvanced() {
  if (!curve_ || !GetFactory()) return VekOzmnull();
  CheckEnds();
  if (isThorough_) CheckBoxes();
}

// Projects each end point back onto the curve within the resolution. A sound end is found once; a
// second point means that the curve comes back to its own end.
void VekCheckCurve::CheckEnds() {
  const double resolution = GetFactory()->GetResolution();
  const VekMathPoint ends[2] = {curve_->EvalPoint(limits_.GetLow()), curve_->EvalPoint(limits_.GetHigh())};
  // On a closed curve both ends are the same place and each could be found twice, so such a curve
  // is left out.
  if (ends[0].DistanceTo(ends[1]) <= resolution) return;
  for (const int i : {0, 1}) {
    const std::unique_ptr<VekInclusionPtCrv> inclusion(
        VekCreateInclusion(GetFactory(), configuration_.Get(), ends[i], curve_, resolution));
    inclusion->SetLimits(limits_);
    inclusion->Run();
    if (inclusion->GetNumberOfPoints() <= 1) continue;
    found_.hasBadGeometry = true;
    // Tell is a template with its body in VekCheckCurve.cpp, so out_ is written to directly here
    // and has to be tested first.
    if (out_) *out_ << "ERROR : + CURVE INVALID > Zigzag on the extremity " << (i == 0 ? "Start" : "End") << "\n";
  }
}

// Samples the curve against the box of the whole range, then against that of each arc, in space
// and, for a curve on a surface, in the parameter plane too. Arcs whose box is empty are not
// compared.
void VekCheckCurve::CheckBoxes() {
  const double resolution = GetFactory()->GetResolution(), epsilon = curve_->GetToleranceObject().Epsg();
  const VekPCurve* const pcurve = curve_->IsATypeOf(VekPCurve::kType) ? static_cast<const VekPCurve*>(curve_) : nullptr;
  // One sample outside the box is enough for an error. `where` names the range, `kind` the box.
  const auto check = [&](const VekCrvLimits& limits, const char* where, std::optional<int> arc, const char* kind,
                         const auto& isInside) {
    // The resolution is tried first, for errors; only when all ten samples pass does Epsg look for
    // warnings. The first miss ends the whole check, so one range and box give one message at
    // most.
    for (const bool isError : {true, false})
      for (int i = 0; i < 10; ++i) {
        VekCrvParam param;
        param.SetParam(0.1 * i, limits.GetLow(), limits.GetHigh());
        if (isInside(param, isError ? resolution : epsilon)) continue;
        found_.hasBadGeometry |= isError;
        if (!out_) return;
        const char* const limit = isError ? "Resolution" : "VekEpsg";
        if (arc)
          *out_ << (isError ? "ERROR : Arc number =" : "WARNING : Arc number ") << *arc << " BoundingBox" << kind
                << "TooSmall at " << limit << "\n";
        else
          *out_ << (isError ? "\nERROR : + " : "\nWARNING: + ") << where << " INVALID > BoundingBox" << kind
                << "TooSmall at " << limit << "\n\nParameter W=" << param.GetParam() << " is not  in BoundingBox"
                << kind << " at " << limit << "\n";
        return;
      }
  };
  const auto checkSpace = [&](const VekCrvLimits& limits, std::optional<int> arc, const VekMathBox& box) {
    // This is compared with a square distance: for a model size of 1000 it is about 1.41 million,
    // so points some 1189 or more away from VekMathPoint() count as inside whatever the box.
    const double reach = 1.4142135623730951 * GetFactory()->GetModelSize() * GetFactory()->GetModelSize();
    check(limits, "CURVE", arc, "3D", [&](const VekCrvParam& param, double tolerance) {
      const VekMathPoint point = curve_->EvalPoint(param);
      return point.SquareDistanceTo(VekMathPoint()) >= reach || box.IsContaining(point, tolerance);
    });
  };
  const auto checkPlane = [&](const VekCrvLimits& limits, std::optional<int> arc, const VekSurLimits& box) {
    check(limits, "PCURVE", arc, "UV", [&](const VekCrvParam& param, double tolerance) {
      const VekSurParam place = pcurve->GetSurParam(param);
      return box.IsContaining(place, tolerance) != 0;
    });
  };
  VekMathBox box = curve_->GetBoundingBox(limits_);
  checkSpace(limits_, {}, box);
  VekSurLimits boxUV;
  if (pcurve) {
    pcurve->GetBoxUV(limits_, boxUV);
    checkPlane(limits_, {}, boxUV);
  }
  double low, high;
  int first, last;
  limits_.GetLocalExtremities(low, high, first, last);
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits limits = curve_->GetArcLimits(arc);
    // The samples are cut to the range, whereas the box below is asked for by arc number alone and
    // may cover more than the part sampled.
    if (limits.IsEmpty() || limits.SetToIntersection(limits_) != 0) continue;
    curve_->GetArcBox(arc, box);
    if (!box.IsEmpty()) checkSpace(limits, arc, box);
    if (!pcurve) continue;
    pcurve->GetArcBoxUV(arc, boxUV);
    if (!boxUV.IsEmpty()) checkPlane(limits, arc, boxUV);
  }
}

// Returns 1 when, along the curve or one of its members of type VekIntCurve, the two surfaces meet
// at a small angle that varies. surface1 and surface2 are written only then, by the last one that
// qualifies. gapDiagnostic starts at 0, and a gap is measured only when measuresGap_ is set.
int VekCheckCurve::GetTangentDiagnostic(int* gapDiagnostic, VekSurface** surface1, VekSurface** surface2) {
  if (gapDiagnostic) *gapDiagnostic = 0;
  if (VekReportIf(!curve_ || !GetFactory() || !curve_->IsATypeOf(VekEdgeCurve::kType))) return 0;
  const double resolution = GetFactory()->GetResolution();
  const VekTolerance& tolerance = curve_->GetToleranceObject();
  int answer = 0;
  const auto diagnose = [&](VekEdgeCurve* edgeCurve) {
    VekPCurve* pcurves[2] = {nullptr, nullptr};
    int count = 0;
    for (VekCurve* member = edgeCurve->GetNextCurve(nullptr); member && count < 2;
         member = edgeCurve->GetNextCurve(member))
      if (member->IsATypeOf(VekPCurve::kType)) pcurves[count++] = static_cast<VekPCurve*>(member);
    // With fewer than two curves on surfaces there is no angle to measure; for a member, false
    // makes the method return 0.
    if (VekReportIf(count < 2)) return false;
    VekSurface* const supports[2] = {pcurves[0]->GetSurface(), pcurves[1]->GetSurface()};
    // Two planes meet at one angle all along, which the test on the spread below would reject
    // anyway.
    if (supports[0]->IsATypeOf(VekPlaneType) && supports[1]->IsATypeOf(VekPlaneType)) return true;
    VekPointOnEdgeCurve* ends[2] = {start_, end_};
    // Points made here for lack of given ones are removed below, before an error is passed on;
    // those from SetEdgeCurveLimits are left alone.
    const bool makesEnds = !start_ || !end_;
    if (makesEnds) {
      const VekCrvLimits limits = edgeCurve->GetLimits();
      ends[0] = GetFactory()->CreatePointOnEdgeCurve(edgeCurve, limits.GetLow(), edgeCurve);
      ends[1] = GetFactory()->CreatePointOnEdgeCurve(edgeCurve, limits.GetHigh(), edgeCurve);
    }
    double gap = 0;
    VekMathInterval angles;
    VekError* const error = VekGuard([&] {
      VekEdgeCurveQuality quality(GetFactory(), edgeCurve, ends[0], ends[1], pcurves[0], pcurves[1]);
      quality.SetNumberOfPoints(50);
      if (measuresGap_) gap = quality.ComputeMaxGap(nullptr, nullptr, 0);
      angles = quality.ComputeMinMaxAngle();
    });
    if (makesEnds)
      for (VekPointOnEdgeCurve* end : ends) GetFactory()->Remove(end);
    if (error) error->raise();
    // Angles from -0.01 to 0.03 give a largest of 0.03 and a spread of 0.04, well over the 0.0015
    // required. From 0.0300 to 0.0305 the spread is too small, and the angle counts as constant.
    const double low = angles.GetMin(), high = angles.GetMax(), largest = std::max(high, -low);
    if (largest > tolerance.AngularTolerance() && largest < tolerance.UpperAngle() && high - low > 0.05 * largest) {
      answer = 1;
      if (surface1) *surface1 = supports[0];
      if (surface2) *surface2 = supports[1];
    }
    // With a resolution of 0.001, a gap of 0.002 gives 1, one of 0.0005 gives 2, and one of
    // 0.00005 leaves the value as it was.
    if (gapDiagnostic && gap > 0.1 * resolution) *gapDiagnostic = gap > resolution ? 1 : 2;
    return true;
  };
  if (curve_->IsATypeOf(VekIntCurve::kType)) diagnose(static_cast<VekEdgeCurve*>(curve_));
  VekEdgeCurveIterator iterator(static_cast<VekEdgeCurve*>(curve_));
  iterator.SetType(VekIntCurve::kType);
  iterator.SetRepetitions(0);
  while (VekCurve* const member = iterator.Next())
    if (!diagnose(static_cast<VekEdgeCurve*>(member))) return 0;
  return answer;
}

void VekCheckCurve::CheckCrossings() {
  const std::unique_ptr<VekAutoIntersectionPCrv> search(VekCreateAutoIntersectionPCrv(
      GetFactory(), configuration_.Get(), static_cast<const VekPCurve*>(curve_), limits_));
  search->Run();
  const int count = search->GetNumberOfSelfIntersection();
  if (count == 0) return;
  found_.hasBadGeometry = true;
  if (!out_) return;
  double first[2];
  // The first pair can be read only after the walk has been set to its beginning and moved on
  // once.
  search->BeginningSelfIntersection();
  search->NextSelfIntersection();
  search->GetSelfIntersection(first);
  *out_ << "ERROR : AutoIntersecting Curve. Nb Of SelfIntersection = " << count
        << "\n                First SelfIntersection near parameters " << first[0] << " and " << first[1] << "\n";
}
