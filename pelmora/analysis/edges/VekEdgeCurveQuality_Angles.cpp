// At which angle the surfaces on both sides of an edge meet.

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekMathConstants.h"
#include "VekMathVector2D.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPlacesInArcs.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekEdgeCurveQuality.h"
#include "pelmora/framework/VekRaiseInput.h"

struct VekEdgeCurveQuality::Frame {
  VekMathVector tangent, normal1, normal2;
};

// The check for p-curves comes first and holds even without end points, because GetFrame casts
// both curves without a test of its own.
void VekEdgeCurveQuality::InitializeDataForAngles(VekCrvParam starts[2], VekCrvParam ends[2]) {
  for (const int i : {0, 1}) {
    if (!pair_[i] || !pair_[i]->IsATypeOf(VekPCurve::kType)) VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument);
    if (VekReportMissing(start_, end_)) continue;
    start_->GetParam(pair_[i], starts[i]);
    end_->GetParam(pair_[i], ends[i]);
  }
}

// Gives the edge direction and both surface normals at corresponding places. It returns false
// where the direction or a normal cannot be determined, and the callers leave that place out.
bool VekEdgeCurveQuality::GetFrame(const VekCrvParam& on1, const VekCrvParam& on2, bool usesOwnNormal,
                                   Frame& frame) const {
  const auto *pcurve1 = static_cast<const VekPCurve*>(pair_[0]), *pcurve2 = static_cast<const VekPCurve*>(pair_[1]);
  const double least = edgeCurve_->GetToleranceObject().SquareEpsg();
  VekSurParam place1, place2;
  VekMathVector2D d;
  pcurve1->EvalUV(on1, VekCrvEvalCommand::EvalUpToFirstDerivative, &place1, &d);
  VekMathVector Su, Sv;
  pcurve1->GetSurface()->EvalFirstDeriv(place1, Su, Sv);
  // The chain rule turns the direction in the parameter plane into one in space: d = (1, 2) gives
  // Su + 2 Sv.
  frame.tangent = Su * d[0] + Sv * d[1];
  if (frame.tangent.SquareNorm() < least) return false;
  const VekMathVector cross = Su ^ Sv;
  // Where Su and Sv are nearly parallel or vanish, as at a pole, their product has no usable
  // direction, and the surface is asked for its normal instead.
  if (!usesOwnNormal && cross.SquareNorm() >= least)
    frame.normal1 = cross / cross.Norm();
  else if (!pcurve1->GetSurface()->EvalNormal(place1, frame.normal1))
    return false;
  pcurve2->GetSurParam(on2, place2);
  return pcurve2->GetSurface()->EvalNormal(place2, frame.normal2) != 0;
}

// The sine is positive when the turn from the first normal to the second follows the edge
// direction. It cannot tell an angle from its supplement: 30 and 150 degrees both give 0.5.
bool VekEdgeCurveQuality::ComputeSinAngle(const VekCrvParam& on1, const VekCrvParam& on2, double& sine) const {
  const int level = GetOzmLevel(configuration_.Get(), "VekEdgeCurveQuality::ComputeSinAngle");
  Frame frame;
  if (!GetFrame(on1, on2, level >= VekOzmVersionLevel_ECrvQuality_MinMaxAngleSampling, frame)) return false;
  const VekMathVector cross = frame.normal1 ^ frame.normal2;
  sine = cross.Norm();
  // A sine within the angular tolerance keeps its plus sign, so rounding does not make a smooth
  // edge flip between signs.
  if (frame.tangent * cross < 0 && sine >= edgeCurve_->GetToleranceObject().AngleEpsilon()) sine = -sine;
  return true;
}

// Unlike the sine, this covers the full turn. An orientation of -1 reverses its vector and any
// other value keeps it; reversing the tangent reverses the sense in which the angle is counted.
bool VekEdgeCurveQuality::ComputeAngle(const VekCrvParam& on1, const VekCrvParam& on2, int orientation1,
                                       int orientation2, int orientation3, double& angle) const {
  Frame frame;
  if (!GetFrame(on1, on2, false, frame)) return false;
  const auto orient = [](const VekMathVector& v, int orientation) { return orientation == -1 ? -v : v; };
  angle = orient(frame.normal1, orientation1)
              .GetAngleTo(orient(frame.normal2, orientation2), orient(frame.tangent, orientation3));
  // Larger angles are counted the other way round: 3/2 pi becomes -1/2 pi.
  if (angle > VekPI) angle -= Vek2PI;
  return true;
}

// Goes over the edge in tenths of the first curve, then over places within the arcs of either
// curve, where a short arc could hide an extreme. With last = 9 the end itself is left out, with
// 10 it is measured.
template <class Measure>
void VekEdgeCurveQuality::MeasureAlongEdge(int last, const Measure& measure) {
  VekCrvParam starts[2], ends[2];
  InitializeDataForAngles(starts, ends);
  if (VekIsMissing(start_, end_)) return;  // reported: there is no stretch to measure
  for (int i = 0; i <= last; ++i) {
    VekCrvParam on1, on2;
    on1.SetParam(0.1 * i, starts[0], ends[0]);
    edgeCurve_->GetEquivalentParam(on1, pair_[0], pair_[1], on2);
    measure(on1, on2);
  }
  for (const int i : {0, 1})
    for (const double place : VekFindPlacesInArcs(pair_[i], starts[i].GetParam(), ends[i].GetParam())) {
      VekCrvParam on[2];
      on[i] = pair_[i]->CreateParam(place);
      // A place that cannot be carried to the other curve is passed over, as it has no partner to
      // compare with.
      if (edgeCurve_->GetEquivalentParam(on[i], pair_[i], pair_[1 - i], on[1 - i]) == 0) measure(on[0], on[1]);
    }
}

VekMathInterval VekEdgeCurveQuality::ComputeMinMaxAngle() {
  if (VekReportIf(!edgeCurve_)) return VekMathInterval();
  const int level = GetOzmLevel(configuration_.Get(), "VekEdgeCurveQuality::ComputeMinMaxAngle");
  // Both lie outside the range of a sine, so the first measured value replaces both.
  double low = 2, high = -2;  // no sines
  MeasureAlongEdge(level >= VekOzmVersionLevel_ECrvQuality_MinMaxAngleSampling ? 10 : 9,
                   [&](const VekCrvParam& on1, const VekCrvParam& on2) {
                     double sine;
                     if (ComputeSinAngle(on1, on2, sine)) low = std::min(low, sine), high = std::max(high, sine);
                   });
  // Rounding can push the length of a cross product slightly above 1, where asin would give no
  // number. The clamp prevents that, and the results lie between -pi/2 and pi/2.
  return VekMathInterval(std::asin(std::clamp(low, -1., 1.)), std::asin(std::clamp(high, -1., 1.)));
}

VekMathInterval VekEdgeCurveQuality::ComputeOrientedMinMaxAngle(int orientation1, int orientation2, int orientation3) {
  if (VekReportIf(!edgeCurve_)) return VekMathInterval();
  double low = VekPI, high = -VekPI;
  bool isMeasured = false;
  MeasureAlongEdge(9, [&](const VekCrvParam& on1, const VekCrvParam& on2) {
    double angle;
    if (!ComputeAngle(on1, on2, orientation1, orientation2, orientation3, angle)) return;
    low = std::min(low, angle), high = std::max(high, angle);
    isMeasured = true;
  });
  // Without a single angle, low and high would still be the reversed starting values, so the call
  // raises an error. Missing end points lead here too.
  if (!isMeasured) VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument);
  return VekMathInterval(low, high);
}
