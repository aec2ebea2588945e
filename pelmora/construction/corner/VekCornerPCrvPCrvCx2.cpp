/*
 * Finds the circles of a given radius that touch two curves of a parameter plane, each on a chosen
 * side, by posing both curves and the radius as three conditions of a tangent circle search. A run
 * stores only the two contact parameters of a corner; points and arcs are built from them on
 * request. These later calls also read the sides and limits held by the operator, so they need a
 * finished run and a current corner, and changed limits need a new run.
 */
#include "VekCornerPCrvPCrvCx2.h"

#include "VekDebugTrace.h"
#include "VekGeoFactory.h"
#include "VekMeasureWay.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekSearchedPart.h"
#include "VekSurface.h"
#include "VekTangentCircles.h"
#include "VekTangentLineTools.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekRequireFinite.h"

VekCornerPCrvPCrvCx2::VekCornerPCrvPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekPCurve* first, int firstSide, const VekPCurve* second,
                                           int secondSide, double radius)
    : VekNamedOperator(configuration, factory),
      curves_{first, second},
      givenSides_{firstSide, secondSide},
      radius_(radius) {}

VekCornerPCrvPCrvCx2::VekCornerPCrvPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekPCurve* first, const VekPCurve* second,
                                           const VekPointOnSurface* indication, double radius)
    : VekCornerPCrvPCrvCx2(factory, configuration, first, 0, second, 0, radius) {
  // Both sides are 0 here, so without an indication a run has nothing to choose them by and
  // returns 1.
  if (!indication) return;
  const VekSurParam at = indication->GetSurParam();
  // Only the two coordinates are kept, so the indicated point need not outlive this call.
  indication_.emplace(at.GetParamU(), at.GetParamV());
}

VekCornerPCrvPCrvCx2::~VekCornerPCrvPCrvCx2() {
  // Members would be destroyed only after this body, thus after the container is closed. What
  // hangs on the curves is therefore let go by hand, the smooth curves before the curves they come
  // from.
  smooth_.Clear();
  curves_[0] = curves_[1] = nullptr;
  VekGeoQBRScaleManager::DeleteScaleManager(this);  // closes the container of the curves
}

VekCrvLimits VekCornerPCrvPCrvCx2::GetLimits(int i) const {
  return limits_[i] ? VekGetSearchedPart(*curves_[i], *limits_[i]) : curves_[i]->GetLimits();
}

void VekCornerPCrvPCrvCx2::SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) {
  // If both curves are the same object, this sets the first limits only; the overload with two
  // limits reaches both. A foreign curve is ignored.
  if (curve == curves_[0])
    limits_[0] = limits;
  else if (curve == curves_[1])
    limits_[1] = limits;
}

void VekCornerPCrvPCrvCx2::SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) {
  limits_[0] = first, limits_[1] = second;
}

// Whether all centres are one: the curve is an arc of the radius around it.
bool VekCornerPCrvPCrvCx2::IsOffsetDegenerated(int i) const {
  const double resolution = VekGetResolutionUV(curves_[i]);
  // Needs the sides of the current run, since the centre lies at the radius from the contact on
  // that side.
  const auto findCentre = [&, limits = GetLimits(i)](double share) {
    VekCrvParam param;
    param.SetParam(share, limits);
    return VekCornerContact(curves_[i], param).GetCentre(radius_, sides_[i]);
  };
  // An arc of radius 5 with its centre on the chosen side gives a way of 0 for radius 5. For
  // radius 4 the centres run on a circle of radius 1, about 3.14 for a half arc.
  return VekMeasureWay(32, findCentre, resolution) < resolution;
}

int VekCornerPCrvPCrvCx2::RunOperator() {
  corners_.Clear(), smooth_.Clear();
  if (VekReportIf(!GetFactory())) return 1;
  VekRequireFinite(*this, "Radius", radius_);
  if (indication_) VekRequireFinite(*this, "VekPointOnSurface", (*indication_)[0], (*indication_)[1]);
  for (int i = 0; i < 2; ++i) {
    VekRequireFinite(*this, "VekCrvLimits", GetLimits(i));
    // Empty limits, like a radius of 0 or less below, are no failure: the run ends with 0 and
    // without corners.
    if (GetLimits(i).IsEmpty()) return 0;
  }
  // One given side is not enough: with 1 and 0, both sides are taken from the indication.
  const bool hasSides = givenSides_[0] != 0 && givenSides_[1] != 0;
  if (VekReportIf(!hasSides && !indication_)) return 1;
  if (!(radius_ > 0)) return 0;
  VekSoftwareConfiguration* const configuration = configuration_.Get();
  // The order matters: contacts 0 and 1 of a found circle are read back as those of the first and
  // second curve. The third entry has no curve and only carries the radius.
  std::vector<VekCircleContact> contacts(3);
  for (int i = 0; i < 2; ++i) {
    sides_[i] = hasSides ? (givenSides_[i] > 0 ? 1 : -1)
                         : VekFindCornerSide(GetFactory(), configuration, curves_[i], GetLimits(i), *indication_);
    if (sides_[i] == 0) return 1;  // the place is beyond any model
    contacts[i].curve = curves_[i], contacts[i].limits = GetLimits(i), contacts[i].side = sides_[i];
  }
  contacts[2].radius = radius_;
  // This has to follow the loop, which sets the sides. When all centres of a curve fall together,
  // the contact on it is not determined, so there are no corners from this level on.
  if (GetOzmLevel(configuration, "VekCornerPCrvPCrvCx2::RunOperator") >=
          VekOzmVersionLevel_CornerPlan_OffsetsStabilization_R21SP1 &&
      (IsOffsetDegenerated(0) || IsOffsetDegenerated(1))) {
    VekGetDebugTrace() << " !!! Offset(s) degenerated !!! \n";
    return 0;
  }
  const VekTangentCircles found = VekFindTangentCircles(GetFactory(), configuration, contacts);
  hasConfusion_ = hasConfusion_ || found.hasContinuum;
  for (const VekTangentCircle& circle : found.circles) corners_.Add(circle.contacts[0].param, circle.contacts[1].param);
  // The wider search is only a fallback: it must not add corners to those found properly, nor pick
  // single circles out of a family.
  if (found.circles.empty() && !found.hasContinuum) AddBesideEnds(contacts);
  // Corners found before the search gave up are kept, though the result is 1.
  return found.gaveUp ? 1 : 0;
}

// Length in the parameter plane per unit of curve parameter, by which a distance there is turned
// into a step of the parameter.
static double GetSpeed(const VekPCurve* curve, double at) {
  VekSurParam unused;
  VekMathVector2D tangent;
  curve->EvalUV(curve->CreateParam(at), VekCrvEvalCommand::EvalUpToFirstDerivative, &unused, &tangent);
  return tangent.Norm();
}

// Curves of a drawing may end before the corner by less than its tolerance. The corner then touches them at these ends.
void VekCornerPCrvPCrvCx2::AddBesideEnds(std::vector<VekCircleContact> contacts) {
  const double resolution = VekGetResolutionUV(curves_[0]);
  for (int i = 0; i < 2; ++i) {
    constexpr double kReach = 4;  // centres may move less than their contacts
    VekCrvLimits& limits = contacts[static_cast<size_t>(i)].limits;
    double range[2] = {limits.GetLowParam(), limits.GetHighParam()};
    for (const int end : {0, 1}) {
      // With a resolution of 0.001 and a speed of 2, the end moves out by 4 * 0.001 / 2 = 0.002.
      // At speed 0 the division has no meaning, and the end stays.
      const double speed = GetSpeed(curves_[i], range[end]);
      if (speed > 0) range[end] += (end ? 1 : -1) * kReach * resolution / speed;
    }
    limits = VekCrvLimits(range[0], range[1], limits.GetReference());
    // Widening must not lead beyond the range that the curve itself allows.
    limits.SetToIntersection(curves_[i]->GetMaxLimits());
  }
  for (const VekTangentCircle& circle : VekFindTangentCircles(GetFactory(), configuration_.Get(), contacts).circles) {
    VekCrvParam params[2];
    bool isBeside = true;
    for (int i = 0; i < 2; ++i) {
      const VekCrvLimits limits = GetLimits(i);
      params[i] = circle.contacts[i].param;
      // A contact in the widened part is put back to the end, and the circle counts only if
      // neither centre moves by more than the resolution. On a straight curve with the numbers
      // above and a high end of 10, a contact at 10.0004 moves the centre by 0.0008 and is kept;
      // one at 10.0015 moves it by 0.003 and is dropped.
      if (params[i] < limits.GetLow()) params[i] = limits.GetLow();
      if (params[i] > limits.GetHigh()) params[i] = limits.GetHigh();
      const VekMathPoint2D centre = VekCornerContact(smooth_.Get(curves_[i]), params[i]).GetCentre(radius_, sides_[i]);
      isBeside = isBeside && centre.DistanceTo(circle.centre) <= resolution;
    }
    if (isBeside) corners_.Add(params[0], params[1]);
  }
}

VekPointOnCurve* VekCornerPCrvPCrvCx2::GetPointOnPCurve(const VekPCurve* curve) {
  const VekCornerResult& corner = corners_.Require("GetPointOnPCurve");
  if (!curve || (curve != curves_[0] && curve != curves_[1])) return nullptr;
  VekCrvParam param;
  // Corners number their curves from 1. If both curves are the same object, this is the first
  // contact.
  corner.GetParam(param, curve == curves_[0] ? 1 : 2);
  return GetFactory()->CreatePointOnCurve(param, const_cast<VekPCurve*>(curve));
}

VekPCurve* VekCornerPCrvPCrvCx2::GetCircle() {
  VekCornerResult& corner = corners_.Require("GetCircle");
  const int level = GetOzmLevel(configuration_.Get(), "VekCornerPCrvPCrvCx2::GetCircle");
  const double resolution = VekGetResolutionUV(curves_[0]);
  VekCrvParam params[2];
  bool isAtEnd[2] = {false, false};
  for (int i = 0; i < 2; ++i) {
    corner.GetParam(params[i], i + 1);
    const VekCrvLimits limits = GetLimits(i);
    // Below this level both flags stay false, so the centre is always that of the first contact.
    if (level >= VekOzmVersionLevel_CornerPCrvPCrv_NonTangent_Circle)
      isAtEnd[i] = VekIsNear(curves_[i], params[i], limits.GetLow(), resolution) ||
                   VekIsNear(curves_[i], params[i], limits.GetHigh(), resolution);
  }
  const VekCornerContact first(smooth_.Get(curves_[0]), params[0]), second(smooth_.Get(curves_[1]), params[1]);
  // A contact at an end may be slightly wrong. Then the centre follows from the other one.
  const VekMathPoint2D centres[2] = {first.GetCentre(radius_, sides_[0]), second.GetCentre(radius_, sides_[1])};
  // With both contacts at ends neither is preferred: centres (0, 0) and (0.002, 0) give (0.001,
  // 0).
  const VekMathPoint2D centre = !isAtEnd[0]   ? centres[0]
                                : !isAtEnd[1] ? centres[1]
                                              : centres[0] + (centres[1] - centres[0]) * 0.5;
  VekCornerArc arc(centre, radius_, first.point, second.point, indication_ ? &*indication_ : nullptr, first.tangent,
                   resolution);
  // From this level on, contacts that nearly coincide give null, unless short circles are to be
  // kept; then the end is moved on so that an arc can be made.
  if (level >= VekOzmVersionLevel_Corner_Unified_Algorithm && arc.GetLength() < resolution) {
    if (!keepsTooShort_) return nullptr;
    arc.end += 1;
  }
  // The mark goes to the stored corner, so it is there only after its circle has been asked for.
  if (arc.isHalfCircle) corner.SetHalfCircle();
  return arc.Create(GetFactory(), curves_[0]->GetSurface());
}
