/*
 * Measures how two curves join, each at one parameter: gap, angle, curvature difference, comb
 * angle and overlap, as chosen by the bits of evaluation_. ReadInputs brings both forms of input,
 * curves with limits or edges with points, into the same two sides_. Then RunNew feeds a local
 * checker with derivatives gathered by Prepare, or RunOld computes the measures directly. Both
 * fill results_, and the overlap tests reuse the points and tangents left in sides_. The getters
 * answer only after a successful run, some of them only under the new specs.
 */
#include "pelmora/comparison/VekConnectCheckerInterfaceOfCurves.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekConnectCheckerBounds.h"
#include "VekEdgeCurve.h"
#include "VekLocked.h"
#include "VekMathConstants.h"
#include "VekMathLocalConnectChecker.h"
#include "VekMathPlane.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSpreadOverArcs.h"
#include "VekTemporary.h"
#include "VekToleranceOf.h"
#include "pelmora/analysis/VekLocalAnalysis1D.h"
#include "pelmora/comparison/VekConnectCheckerCrvUtilities.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/framework/VekSwitchInteger.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/projection/VekProjectionPtCrv.h"

namespace {

// Bits of evaluation_, which can be combined. The comb is measured by RunNew alone.
enum Measure { kGap = 1, kAngle = 2, kCurvature = 4, kOverlap = 8, kComb = 32 };

// The switch is read once, on the first call; the static keeps that answer for the rest of the
// process.
bool StartsWithNewSpecs() {
  static const bool isOn = VekSwitchInteger("CCNEWSPECS") == 1;
  return isOn;
}

}  // namespace

// The limits and parameters are ready for use in this form, but ReadInputs accepts it only while
// newSpecs_ is set.
VekConnectCheckerInterfaceOfCurves::VekConnectCheckerInterfaceOfCurves(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve1,
    const VekCrvLimits& limits1, int orientation1, const VekCurve* curve2, const VekCrvLimits& limits2,
    int orientation2, const VekCrvParam& param1, const VekCrvParam& param2)
    : VekOzmOperator(factory),
      configuration_(configuration),
      isGeometric_(true),
      newSpecs_(StartsWithNewSpecs()),
      curvatureTolerances_{kLeastCurvature / VekToleranceOf(factory).Scale(),
                           kMostCurvature / VekToleranceOf(factory).Scale()} {
  sides_[0].curve = curve1, sides_[0].limits = limits1, sides_[0].param = param1;
  sides_[1].curve = curve2, sides_[1].limits = limits2, sides_[1].param = param2;
  sides_[0].orientation = orientation1, sides_[1].orientation = orientation2;
}

// Limits and parameters are not set here: ReadInputs derives them from the points at each run.
VekConnectCheckerInterfaceOfCurves::VekConnectCheckerInterfaceOfCurves(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
    const VekPointOnEdgeCurve* start1, const VekPointOnEdgeCurve* end1, int orientation1, const VekEdgeCurve* edge2,
    const VekPointOnEdgeCurve* start2, const VekPointOnEdgeCurve* end2, int orientation2,
    const VekPointOnEdgeCurve* at1, const VekPointOnEdgeCurve* at2)
    : VekOzmOperator(factory),
      configuration_(configuration),
      isGeometric_(false),
      newSpecs_(StartsWithNewSpecs()),
      curvatureTolerances_{kLeastCurvature / VekToleranceOf(factory).Scale(),
                           kMostCurvature / VekToleranceOf(factory).Scale()} {
  sides_[0].curve = edge1, sides_[0].start = start1, sides_[0].end = end1, sides_[0].at = at1;
  sides_[1].curve = edge2, sides_[1].start = start2, sides_[1].end = end2, sides_[1].at = at2;
  sides_[0].orientation = orientation1, sides_[1].orientation = orientation2;
}

// The container of a scaled replay goes with it.
VekConnectCheckerInterfaceOfCurves::~VekConnectCheckerInterfaceOfCurves() {
  VekGeoQBRScaleManager::DeleteScaleManager(this);
}

VEK_CLASS_RECORD(VekConnectCheckerInterfaceOfCurves, VekOzmOperator)

// --- Options and results

void VekConnectCheckerInterfaceOfCurves::SetTypeOfEvaluation(int bits) {
  if (bits >= 48) VekOzmnull();
  evaluation_ = bits;
  isRunOk_ = false;
}

void VekConnectCheckerInterfaceOfCurves::SetCurvatureTolerances(double low, double high) {
  curvatureTolerances_[0] = low, curvatureTolerances_[1] = high;
}

void VekConnectCheckerInterfaceOfCurves::SetNewSpecs(short isOn) {
  newSpecs_ = isOn;
  // The two ways of running do not fill the same results, so those at hand no longer count.
  isRunOk_ = false;
}

// needsNewSpecs marks the getters whose results RunOld does not fill: alpha, delta, error and
// comb.
bool VekConnectCheckerInterfaceOfCurves::Can(int bit, bool needsNewSpecs) const {
  const bool can = (evaluation_ & bit) && isRunOk_ && (newSpecs_ || !needsNewSpecs);
  if (!can) VekOzmnull();
  return can;
}

double VekConnectCheckerInterfaceOfCurves::GetDistance() const { return Can(kGap) ? results_.gap : 0; }
double VekConnectCheckerInterfaceOfCurves::GetAngle() const { return Can(kAngle) ? results_.angle : 0; }
double VekConnectCheckerInterfaceOfCurves::GetCurvature() const { return Can(kCurvature) ? results_.deviation : 0; }
int VekConnectCheckerInterfaceOfCurves::GetOverlap() const { return Can(kOverlap) ? results_.overlaps : 0; }

int VekConnectCheckerInterfaceOfCurves::GetCurvatureAndAngle(double& curvature, double& alpha) const {
  if (!Can(kCurvature, true)) return 0;
  curvature = results_.deviation, alpha = results_.alpha;
  return 1;
}

// A caller that wants only delta may pass null for error.
int VekConnectCheckerInterfaceOfCurves::GetCurvatureErrorAndDelta(double& delta, double* error) const {
  if (!Can(kCurvature, true)) return 0;
  delta = results_.delta;
  if (error) *error = results_.error;
  return 1;
}

int VekConnectCheckerInterfaceOfCurves::GetCurvatureCombAngle(double& angle) const {
  if (!Can(kComb, true)) return 0;
  angle = results_.comb;
  return 1;
}

// True when the first usable derivative has an order above 1. Prepare looks for that order only
// when more than the gap is asked for, hence the test without kGap.
bool VekConnectCheckerInterfaceOfCurves::IsSingular(int side) const {
  return (side == 0 || side == 1) && (evaluation_ & ~kGap) && isRunOk_ && newSpecs_ && results_.p[side] > 1;
}

// --- The run

int VekConnectCheckerInterfaceOfCurves::RunOperator() {
  isRunOk_ = false;
  results_ = Results();
  if (VekReportIf(!ReadInputs())) return 0;
  // Both curves stay locked until this function returns, which covers the overlap tests too. This
  // comes after ReadInputs, because that one turns away missing curves.
  const VekLocked<const VekCurve> locked[] = {sides_[0].curve, sides_[1].curve};
  isRunOk_ = newSpecs_ ? RunNew() : RunOld();
  return 0;
}

bool VekConnectCheckerInterfaceOfCurves::ReadInputs() {
  if (!GetFactory() || evaluation_ == 0 || (isGeometric_ && !newSpecs_)) return false;
  for (Side& side : sides_) {
    if (!VekIsGiven(side.curve)) return false;
    if (!isGeometric_) {
      VekCrvParam start, end;
      if (!VekIsGiven(side.start) || !VekIsGiven(side.end) || !VekIsGiven(side.at) ||
          !side.start->GetParam(side.curve, start) || !side.end->GetParam(side.curve, end) ||
          !side.at->GetParam(side.curve, side.param))
        return false;
      side.limits = VekCrvLimits(start, end, 1);
    }
    if (side.limits.IsEmpty()) return false;
    VekRequireFinite(*this, "VekCrvParam", side.param, side.limits);
    // At a knot the arc inside the limits is evaluated.
    double low, high;
    int lowArc, highArc;
    // With limits from 2 to 5 and a knot at 5, the parameter 5 also begins the arc beyond the
    // limits. The extremities name the arc that ends there, and the parameter is rebuilt on it.
    side.limits.GetLocalExtremities(low, high, lowArc, highArc);
    if (side.param == side.limits.GetHigh())
      side.param = side.curve->CreateParam(high, highArc);
    else if (side.param == side.limits.GetLow())
      side.param = side.curve->CreateParam(low, lowArc);
    side.point = side.curve->EvalPoint(side.param);
    // Nothing of an earlier run may remain; Prepare or RunOld fills these in again.
    side.tangent = side.normal = VekMathVector();
  }
  return true;
}

bool VekConnectCheckerInterfaceOfCurves::RunNew() {
  for (int i = 0; i < 2; ++i)
    if (!Prepare(i)) return false;
  const VekMathCurveGData &a = sides_[0].data, &b = sides_[1].data;
  VekMathLocalConnectChecker checker(GetModelTolerance(),
                                     GetOzmLevel(configuration_.Get(), "VekConnectCheckerInterfaceOfCurves::RunNew") >=
                                         VekOzmVersionLevel_Sweep_XScaleR32SP2);
  checker.SetCurvatureTolerances(curvatureTolerances_[0], curvatureTolerances_[1]);
  Results& r = results_;
  // The measures are independent of each other, but the first failure gives up the whole run,
  // including those already found.
  if ((evaluation_ & kGap) && !checker.G0Continuity(a, b, r.gap)) return false;
  if ((evaluation_ & kAngle) && !checker.G1Continuity(a, b, r.angle)) return false;
  if ((evaluation_ & kCurvature) && !checker.G2Continuity(a, b, r.deviation, r.alpha, r.delta, r.error)) return false;
  if ((evaluation_ & kComb) && !checker.G3Continuity(a, b, r.comb)) return false;
  if (evaluation_ & kOverlap) {
    // The switch or a recent level chooses the test by projection; lower levels keep the test by
    // section and with it their answers.
    const bool isNewer =
        StartsWithNewSpecs() || GetOzmLevel(configuration_.Get(), "VekConnectCheckerInterfaceOfCurves::RunNew") >=
                                    VekOzmVersionLevel_ConnectCheckerCrvCrv_NewOverlap;
    r.overlaps = isNewer ? OverlapsByProjection() : OverlapsBySection();
  }
  return true;
}

// Collects the data of one curve for the local checker.
bool VekConnectCheckerInterfaceOfCurves::Prepare(int index) {
  Side& side = sides_[index];
  side.data = VekMathCurveGData();
  side.data.SetPoint(side.point);
  // The highest measure decides: 15 reaches the third derivative, 7 the second, 3 the first.
  // Overlap alone still needs order 3, because its section test uses the tangents.
  const int order = evaluation_ & kComb ? 15 : evaluation_ & kCurvature ? 7 : evaluation_ & (kAngle | kOverlap) ? 3 : 1;
  side.data.SetDataOrder(order);
  if (order == 1) return true;

  VekConnectCheckerCrvUtilities utilities(GetFactory(), configuration_.Get(), side.curve, &side.limits, &side.param);
  if (!utilities.Run()) return false;
  int p, q;
  const VekMathVector dp = utilities.GetPOrderDerivative(&p), dq = utilities.GetQOrderDerivative(&q);
  const bool isLine = utilities.IsALine();
  // Two reasons to turn the tangent are multiplied, the one found at a cusp and the caller's
  // direction of the curve, so that two reversals cancel out.
  const int sign = utilities.GetOrientation() * (side.orientation < 0 ? -1 : 1);
  side.data.SetFirstDeriv(utilities.GetFirstDerivative());
  side.data.SetSecondDeriv(utilities.GetSecDerivative());
  side.data.SetThirdDeriv(utilities.GetThirdDerivative());
  side.data.SetTangentOrientation(sign);
  side.data.SetLine(isLine);
  // A line has no normal of any order: one beyond twice that of the tangent means no curvature.
  if (p > 1) side.data.SetSingularOrders(p, isLine ? 2 * p + 1 : q, dp, dq);
  // A unit vector, never divided by zero: a successful Run has found a dp that is not null.
  // FrenetBasis replaces it where a normal is wanted as well.
  side.tangent = dp * (sign / dp.Norm());
  VekMathVector binormal;
  // FrenetBasis fails for a line, so a line is kept from it and goes on without a normal.
  if (order > 3 && !isLine && !utilities.FrenetBasis(side.orientation, side.tangent, side.normal, binormal))
    return false;
  results_.p[index] = p;
  if (evaluation_ & kCurvature) results_.q[index] = q, results_.isLine[index] = isLine;
  return true;
}

bool VekConnectCheckerInterfaceOfCurves::RunOld() {
  VekMathVector d2[2];
  for (int i = 0; i < 2; ++i) {
    Side& side = sides_[i];
    side.curve->Eval(side.param, VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr, &side.tangent, &d2[i]);
    // Without a usable first derivative there is no direction, which ends a run for angle or
    // overlap. Gap and curvature do not use the tangent and go on. An undefined length also lands
    // here, because the comparison is negated.
    if (!(side.tangent.SquareNorm() >= GetModelTolerance().LengthFactor())) {
      if (evaluation_ & (kAngle | kOverlap)) return false;
    } else {
      side.tangent = side.tangent * ((side.orientation < 0 ? -1 : 1) / side.tangent.Norm());
    }
  }
  sides_[0].normal = d2[0];
  const VekMathVector &t1 = sides_[0].tangent, &t2 = sides_[1].tangent;
  if (evaluation_ & kGap) results_.gap = sides_[0].point.DistanceTo(sides_[1].point);
  // Taken from sine and cosine together, the angle runs from 0 to pi and keeps its digits near
  // both ends, where an arc cosine would lose them.
  if (evaluation_ & kAngle) results_.angle = std::atan2((t1 ^ t2).Norm(), t1 * t2);
  if (evaluation_ & kCurvature) {
    double k[2];
    for (int i = 0; i < 2; ++i)
      k[i] =
          VekWithoutRounding(VekLocalAnalysis1D(configuration_.Get(), sides_[i].curve, sides_[i].param).GetCurvature(),
                             VekToleranceOf(GetFactory()).Scale());
    const double mean = (std::fabs(k[0]) + std::fabs(k[1])) / 2;
    // The difference in percent of the mean: curvatures 0.02 and 0.03 have the mean 0.025 and give
    // 40, a straight curve against a bent one gives 200. The small term in the divisor makes two
    // straight curves give 0 instead of dividing zero by zero.
    results_.deviation = 100 * std::fabs(k[1] - k[0]) / (mean + 10 / VekMathInfinite);
  }
  if (evaluation_ & kOverlap) results_.overlaps = OverlapsBySection();
  return true;
}

// --- Overlap

// The nearest foot of a point on a curve, when it is another place than the joint. Of equally near ones: the nearest to
// the joint along the curve.
bool VekConnectCheckerInterfaceOfCurves::FindInteriorProjection(const VekMathPoint& point, const Side& on,
                                                                VekCrvParam& found) const {
  const std::unique_ptr<VekProjectionPtCrv> op(
      VekCreateProjection(GetFactory(), configuration_.Get(), point, on.curve, on.limits));
  if (!op) return false;
  op->Run();
  // A whole stretch of equally near places names no single foot, so it counts as none.
  if (op->GetNumberOfCurves() > 0 || op->GetNumberOfPoints() == 0) return false;
  // The joint itself lies on the curve: what is farther away belongs to another part of it.
  const double resolution = GetModelTolerance().Resolution();
  // The distance to the joint is the one to beat. With the joint 2 away and a resolution of 0.001,
  // a foot at 1.5 is taken; a later one at 1.5004 counts as equally near and replaces it only if
  // its parameter is closer to the joint's.
  double nearest = point.DistanceTo(on.point), least = HUGE_VAL;
  for (op->BeginningPoint(); op->NextPoint();) {
    const VekCrvParam param = op->GetParam();
    const double away = point.DistanceTo(on.curve->EvalPoint(param)), apart = std::fabs(param - on.param);
    if (away > nearest + resolution || (away > nearest - resolution && apart >= least)) continue;
    nearest = away, least = apart, found = param;
  }
  // No foot was at least as near as the joint.
  if (least == HUGE_VAL) return false;
  return !VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), found, on.param, on.curve,
                                       GetModelTolerance().Resolution(), 0);
}

// Whether the projection of curve `a` on curve `b` goes on from the pair (a's joint, `from`) as far as b's joint,
// within the limits of `a`. It ends where the curves stand almost across each other.
static bool ReachesJoint(const VekCurve* a, const VekCrvParam& start, const VekCrvLimits& within, const VekCurve* b,
                         const VekCrvParam& from, const VekCrvParam& to, const VekTolerance& tolerance) {
  constexpr int kSteps = 32, kTries = 20;
  // A cosine of 0.125 is an angle of about 83 degrees.
  constexpr double kLeastCosine = 0.125;
  // Carried on from one step to the next, so that each search starts near its answer.
  double w = start.GetParam();
  for (const double t : VekSpreadOverArcs(b, from.GetParam(), to.GetParam(), kSteps)) {
    VekMathPoint onB, onA;
    VekMathVector along, speed;
    b->Eval(b->CreateParam(t), VekCrvEvalCommand::EvalUpToFirstDerivative, &onB, &along);
    if (!(along.Norm() > 0)) return false;
    along = along / along.Norm();
    bool isMet = false;
    // Newton steps along `a` towards the plane across `b` at onB: being 0.3 ahead at a rate of 1.5
    // moves w by -0.2. Running out of tries counts as not reaching the joint.
    for (int k = 0; k < kTries && !isMet; ++k) {
      a->Eval(a->CreateParam(w), VekCrvEvalCommand::EvalUpToFirstDerivative, &onA, &speed);
      const double ahead = (onA - onB) * along, rate = speed * along;
      // This also ends the search at zero speed, so neither the division by rate nor the later one
      // by speed meets a zero. The absolute value lets the curves run in opposite directions.
      if (!(std::fabs(rate) > kLeastCosine * speed.Norm())) return false;
      // Once met, w stays put, so speed still belongs to it in the check of the limits.
      isMet = std::fabs(ahead) <= tolerance.Epsg();
      if (!isMet) w -= ahead / rate;
    }
    if (!isMet) return false;
    const VekCrvParam reached = a->CreateParam(w);
    // The resolution is a length; divided by the speed it becomes a parameter difference: 0.001 at
    // speed 4 gives 0.00025.
    if (!within.IsContaining(reached, tolerance.Resolution() / speed.Norm())) return false;
  }
  return true;
}

// A yes needs a foot away from the joint on both curves and an unbroken way from each foot to the
// joint, followed once along each curve. One curve merely passing near the end of the other is not
// enough.
bool VekConnectCheckerInterfaceOfCurves::OverlapsByProjection() const {
  const Side &a = sides_[0], &b = sides_[1];
  VekCrvParam onA, onB;
  if (!FindInteriorProjection(a.point, b, onB) || !FindInteriorProjection(b.point, a, onA)) return false;
  const VekTolerance& tolerance = GetModelTolerance();
  return ReachesJoint(a.curve, a.param, a.limits, b.curve, onB, b.param, tolerance) &&
         ReachesJoint(b.curve, b.param, b.limits, a.curve, onA, a.param, tolerance);
}

// The plane across one curve at the joint meets the other one before its end, no farther from it than the two ends are
// from each other.
bool VekConnectCheckerInterfaceOfCurves::OverlapsBySection() const {
  const double resolution = GetModelTolerance().Resolution();
  const double gap = sides_[0].point.DistanceTo(sides_[1].point);
  // Ends that touch within the resolution do not overlap.
  if (gap <= resolution) return false;
  for (int i = 0; i < 2; ++i) {
    const Side &cut = sides_[i], &other = sides_[1 - i];
    // Declared before the operator that uses it, so the operator is destroyed first.
    const VekTemporary<VekPlane> plane(GetFactory()->CreatePlane(VekMathPlane(other.point, other.tangent)));
    const std::unique_ptr<VekIntersectionCrvSur> op(
        VekCreateIntersection(GetFactory(), configuration_.Get(), cut.curve, plane.get(), VekSkillUnrun));
    if (!op) continue;
    op->SetCurveLimits(cut.limits);
    op->Run();
    for (op->BeginningPoint(); op->NextPoint();) {
      const double away = cut.curve->EvalPoint(op->GetCurveParam()).DistanceTo(cut.point);
      // Take two curves along one line, the first ending at 10. If the second starts at 8, the
      // plane there cuts the first 2 before its end, which equals the gap: overlap. If it starts
      // at 12, neither plane meets the other curve within its limits: no overlap. Cuts at the end
      // itself are left out by the resolution.
      if (away > resolution && away <= gap + resolution) return true;
    }
  }
  return false;
}
