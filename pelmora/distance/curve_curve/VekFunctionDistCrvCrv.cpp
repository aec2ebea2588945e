/*
 * Gives the distance from a point moving along the first curve to the second curve, less a fixed
 * gap, as a function of the first parameter, with its first derivative. Each new parameter starts
 * a Newton search for the foot on the second curve, from the last foot moved on in proportion.
 * Parameter, foot and value of the last search are kept and changed even by const methods, so
 * results can depend on the order of calls, and threads must not share an object.
 */
#include "pelmora/distance/VekFunctionDistCrvCrv.h"

#include <algorithm>
#include <cmath>

#include "SolveFunctionX.h"
#include "VekCurve.h"
#include "VekMathConstants.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekEquationDistancePtCrv.h"
#include "pelmora/distance/VekEquationDistancePtCrvDeriv.h"

VekFunctionDistCrvCrv::VekFunctionDistCrvCrv(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                             const VekCurve* curve1, const VekMathInterval& interval1,
                                             const VekCurve* curve2, const VekMathInterval& interval2, double gap)
    : VekMathBasisFunctionX(tolerance, 1, 1),
      configuration_(configuration),
      gap_(gap),
      curve1_(curve1),
      curve2_(curve2),
      interval1_(interval1),
      interval2_(interval2),
      rootEpsilon_("EpsilonRoot", tolerance.MinLength()),
      attributes_(&rootEpsilon_),
      lastT_(std::nan("")),  // equal to no parameter: the first evaluation computes
      lastU_(interval2.GetMin()),
      lastValue_(-VekMathInfinite) {
  // How far the second parameter moves for a step of the first: intervals 0 to 2 and 0 to 10 give
  // 5. An interval without length gives 0, which avoids the division and leaves the start at the
  // last foot.
  const double length = interval1.GetMax() - interval1.GetMin();
  ratio_ = length > 0 ? (interval2.GetMax() - interval2.GetMin()) / length : 0;
  rootEpsilon_.SetOKReviewed();
  if (!curve2_) return;
  const VekMathFunctionX *x, *y, *z;
  curve2_->GetEquation(x, y, z);
  distance_ = std::make_unique<VekEquationDistancePtCrv>(configuration, VekMathPoint(), x, y, z, tolerance);
  derivative_ = std::make_unique<VekEquationDistancePtCrvDeriv>(configuration, tolerance, distance_.get());
}

// Builds equations of its own, because the derivative refers to the distance equation of its own
// object. The last foot is taken over, so the copy searches on from the same place.
VekFunctionDistCrvCrv::VekFunctionDistCrvCrv(const VekFunctionDistCrvCrv& other)
    : VekFunctionDistCrvCrv(other.configuration_.Get(), other.GetTolerance(), other.curve1_, other.interval1_,
                            other.curve2_, other.interval2_, other.gap_) {
  SetScaleOption(other._ScaleOption);
  lastT_ = other.lastT_, lastU_ = other.lastU_, lastValue_ = other.lastValue_;
}

VekFunctionDistCrvCrv::~VekFunctionDistCrvCrv() = default;

const char* VekFunctionDistCrvCrv::IsA() const { return "VekFunctionDistCrvCrv"; }

bool VekFunctionDistCrvCrv::IsOption(int options) const { return !(options & ~VekEvalUpToFirst); }

// Unlike the copy constructor this passes on no last foot: the new object starts afresh.
VekMathFunctionX* VekFunctionDistCrvCrv::Duplicate() const {
  return new VekFunctionDistCrvCrv(configuration_.Get(), GetTolerance(), curve1_, interval1_, curve2_, interval2_,
                                   gap_);
}

// With the last parameter equal to t the proportional step is 0, so the search starts at u,
// clamped to the interval. EvalInt is called directly because Eval would take t as known and skip
// the search.
void VekFunctionDistCrvCrv::SetInit(double t, double u) {
  lastT_ = t, lastU_ = u;
  EvalInt(t);
}

void VekFunctionDistCrvCrv::GetLastData(double& t, double& u) const { t = lastT_, u = lastU_; }

void VekFunctionDistCrvCrv::UpdateCache(double t, double u, double value) const {
  lastT_ = t, lastU_ = u, lastValue_ = value;
}

void VekFunctionDistCrvCrv::EvalInt(double t) const {
  if (!curve1_ || !curve2_) return VekOzmnull();
  const VekMathPoint point = curve1_->EvalPoint(curve1_->CreateParam(t));
  distance_->SetPoint(point);
  const double from = std::isnan(lastT_) ? interval1_.GetMin() : lastT_;
  // With the ratio 5 from above, a last parameter 0.5 and its foot 3, t = 0.7 starts at 0.2 * 5 +
  // 3 = 4.
  const double start = std::clamp((t - from) * ratio_ + lastU_, interval2_.GetMin(), interval2_.GetMax());
  double foot = start;
  const VekMathDiagnostic found =
      SolveNewtonWithInitFunctionX(*derivative_, interval2_, start, &attributes_, configuration_.Get(), foot);
  // A failed search is kept as well: asking for the same t again gives -VekMathInfinite without
  // another search.
  UpdateCache(
      t, foot,
      found == VekMathOK ? point.DistanceTo(curve2_->EvalPoint(curve2_->CreateParam(foot))) - gap_ : -VekMathInfinite);
}

double VekFunctionDistCrvCrv::Eval(const double& t) const {
  if (t != lastT_) EvalInt(t);
  return lastValue_;
}

double VekFunctionDistCrvCrv::EvalFirstDeriv(const double& t) const {
  if (VekReportIf(!curve1_ || !curve2_)) return 0;
  // Brings the foot up to date, since the chord below is drawn to it.
  if (t != lastT_) EvalInt(t);
  VekMathPoint p1;
  VekMathVector d1;
  curve1_->Eval(curve1_->CreateParam(lastT_), VekCrvEvalCommand::EvalUpToFirstDerivative, &p1, &d1);
  const VekMathVector chord = p1 - curve2_->EvalPoint(curve2_->CreateParam(lastU_));
  // At the foot the chord stands on the second curve: the speed of the foot does not count.
  const double distance = chord.Norm();
  // The part of the first curve's speed that lies along the chord: a chord (3, 4, 0) and a speed
  // (1, 0, 0) give 3 / 5 = 0.6.
  return distance > 0 ? chord * d1 / distance : 0;  // where the curves meet, the distance is least
}
