/*
 * Collects the parameters where a curve may break, from its knots and from the kinks it reports,
 * then compares the derivatives on both sides of each. The order must be set before Initialize,
 * since it decides which knots and kinks become candidates; the tolerance matters only when Run
 * measures. An edge curve is not measured itself: each member is analysed over the matching limits
 * and its breaks are carried back. The curve is held by address and must outlive the analysis.
 */
#include "VekCrvContAnalysis.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekKnotVector.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

namespace {
constexpr int kHighestOrder = 5;  // jumps of the fourth derivative

// Point and derivatives to the fourth order beside a parameter, on its low (-1) or high side (+1). Curves that cross
// patches are evaluated a little aside, on the right patch, and extrapolated back by their own derivatives.
void EvalSide(const VekCurve& curve, double t, int side, double length, VekMathVector derivatives[kHighestOrder]) {
  // The length is the distance to the neighbouring candidate or limit, so the step to the side
  // cannot pass beyond it.
  const double aside = curve.GetContinuityInArcs() < VekCurve::kSmooth ? 1e-7 * length * side : 0;
  VekCrvParam param = curve.CreateParam(t + aside);
  const VekKnotVector* knots = curve.GetKnotVector();
  // At a knot the parameter can stand at the start of the later arc. The low side needs the end of
  // the arc before, or both sides would give the same derivatives and no jump.
  if (side < 0 && knots && param.GetLocalParam() == 0 && param.GetArc() > knots->GetFirstArc()) {
    double low, span;
    knots->GetInternalExtremities(param.GetArc() - 1, low, span);
    param = curve.CreateParam(span, param.GetArc() - 1);
  }
  double rows[3 * (kHighestOrder + 1)];
  // The mask is 63: the point and derivatives 1 to 5. The fifth serves only the extrapolation.
  curve.EvalLocal(param.GetArc(), param.GetLocalParam(), (2 << kHighestOrder) - 1, rows);
  for (int k = 0; k < kHighestOrder; ++k) {
    derivatives[k] = VekMathVector();
    double factor = 1;
    // Taylor series back to t: the factors are 1, -aside, aside^2 / 2 and so on. With aside = 0
    // only the derivative itself counts.
    for (int n = k; n <= kHighestOrder; factor *= -aside / (++n - k))
      derivatives[k] += factor * VekMathVector(rows + 3 * n);
  }
}
}  // namespace

// A null curve is accepted here; Run reports it by returning 1.
VekCrvContAnalysis::VekCrvContAnalysis(const VekCurve* curve, const VekCrvLimits& limits)
    : curve_(curve), limits_(limits), tolerance_(curve ? curve->GetToleranceObject().Resolution() : 0) {}

void VekCrvContAnalysis::SetOrder(int maxOrder) { maxOrder_ = std::clamp(maxOrder, 1, kHighestOrder); }
void VekCrvContAnalysis::SetTolerance(double length) { tolerance_ = length; }

void VekCrvContAnalysis::FindKnots() {
  const VekKnotVector* knots = curve_->GetKnotVector();
  if (!knots) return;
  const int lost = curve_->GetContinuityAcrossArcs() < knots->GetContinuity();  // by a curve that follows normals
  // A knot of multiplicity m leaves degree - m continuous derivatives. For degree 3 and order 3
  // the bound is 1, so double knots are candidates and simple ones are not, unless a derivative is
  // lost.
  for (int i = 1; i < knots->GetNumberOfArcs(); ++i)
    if (knots->GetKnotMultiplicity(i + 1) > knots->GetDegree() - (maxOrder_ - 1) - lost)
      candidates_.push_back(knots->GetKnots()[i]);
}

void VekCrvContAnalysis::FindKinks() {
  double low, high;
  int first, last;
  limits_.GetLocalExtremities(low, high, first, last);
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits span;
    if (arc != last) curve_->GetInternalArcLimits(arc, span);
    std::vector<double> kinks;
    // The first and last arcs are searched only within the limits, arcs between them over their
    // whole span.
    curve_->FindKinks(arc, maxOrder_ - 1, arc == first ? low : 0, arc == last ? high : span.GetHigh().GetLocalParam(),
                      kinks);
    for (const double kink : kinks) candidates_.push_back(curve_->CreateParam(kink, arc).GetParam());
  }
}

void VekCrvContAnalysis::Initialize() {
  initialized_ = true;
  candidates_.clear();
  if (!curve_ || limits_.IsEmpty()) return;
  FindKnots();
  FindKinks();
  const double low = limits_.GetLowParam(), high = limits_.GetHighParam(), near = 1e-9 * (high - low);
  // Breaks at the ends do not count. For limits 0 and 10, candidates within 1e-8 of either end are
  // dropped.
  std::erase_if(candidates_, [&](double t) { return t <= low + near || t >= high - near; });
  std::sort(candidates_.begin(), candidates_.end());
  // Needs the sorted order: a knot that is also reported as a kink would otherwise be measured
  // twice, with almost no distance between the two.
  candidates_.erase(
      std::unique(candidates_.begin(), candidates_.end(), [&](double a, double b) { return b - a <= near; }),
      candidates_.end());
}

int VekCrvContAnalysis::Run() {
  // Run can be repeated, for example with another tolerance; the candidates are kept.
  breaks_.clear();
  if (VekReportIf(!curve_)) return 1;
  if (const auto* edgeCurve = dynamic_cast<const VekEdgeCurve*>(curve_)) {
    TakeFromMembers(*edgeCurve);
    return 0;
  }
  if (!initialized_) Initialize();
  const double low = limits_.GetLowParam(), high = limits_.GetHighParam(), scale = curve_->GetToleranceObject().Scale();
  for (size_t i = 0; i < candidates_.size(); ++i) {
    const double t = candidates_[i], before = t - (i > 0 ? candidates_[i - 1] : low);
    const double after = (i + 1 < candidates_.size() ? candidates_[i + 1] : high) - t;
    VekMathVector left[kHighestOrder], right[kHighestOrder];
    EvalSide(*curve_, t, -1, before, left);
    EvalSide(*curve_, t, 1, after, right);
    double unit = 1;
    // The unit is the scale to the power order - 1, which turns a jump into a length. With a scale
    // of 1000, a tangent jump of 0.002 counts as 2.
    for (int order = 1; order <= maxOrder_; ++order, unit *= scale) {
      const double jump = (right[order - 1] - left[order - 1]).Norm();
      const double size = std::max(right[order - 1].Norm(), left[order - 1].Norm());
      // A jump that is small compared with the derivative itself is rounding.
      if (jump * unit <= tolerance_ || jump <= 1e-9 * size) continue;
      breaks_.push_back({curve_->CreateParam(t), order, jump});
      break;
    }
  }
  return 0;
}

void VekCrvContAnalysis::TakeFromMembers(const VekEdgeCurve& edgeCurve) {
  for (const VekCurve* member = edgeCurve.GetNextCurve(nullptr); member; member = edgeCurve.GetNextCurve(member)) {
    VekCrvParam a, b;
    // A member on which either end has no equivalent is left out.
    if (edgeCurve.GetEquivalentParam(limits_.GetLow(), &edgeCurve, member, a) != 0 ||
        edgeCurve.GetEquivalentParam(limits_.GetHigh(), &edgeCurve, member, b) != 0)
      continue;
    // The last argument puts the ends in order, as a member may run against the edge curve.
    VekCrvContAnalysis analysis(member, VekCrvLimits(a, b, 1));
    analysis.SetOrder(maxOrder_);
    analysis.SetTolerance(tolerance_);
    analysis.Run();
    for (const Break& found : analysis.breaks_) {
      VekCrvParam param;
      edgeCurve.GetEquivalentParam(found.param, member, &edgeCurve, param);
      const double near = curve_->GetToleranceObject().Epsg();
      // Members can break at the same place. Breaks within Epsg become one, with the lowest order
      // and the jump that belongs to it.
      const auto same = std::find_if(breaks_.begin(), breaks_.end(),
                                     [&](const Break& known) { return std::fabs(known.param - param) <= near; });
      if (same == breaks_.end())
        breaks_.push_back({param, found.order, found.value});
      else if (found.order < same->order)
        same->order = found.order, same->value = found.value;
    }
  }
  // Each member adds its breaks in turn, so only sorting gives increasing parameters.
  std::sort(breaks_.begin(), breaks_.end(), [](const Break& a, const Break& b) { return a.param < b.param; });
}

void VekCrvContAnalysis::GetDiscontinuity(int i, VekCrvParam& param) const {
  int order;
  double value;
  GetDiscontinuity(i, order, param, value);
}

void VekCrvContAnalysis::GetDiscontinuity(int i, int& order, VekCrvParam& param, double& value) const {
  if (i < 0 || i >= GetNumberOfDiscontinuities())
    VekGeometricObjectsInputError::Raise("There is no discontinuity of that rank");
  order = breaks_[i].order, param = breaks_[i].param, value = breaks_[i].value;
}

VekCrvContAnalysis* VekCreateCrvContAnalysis(VekSoftwareConfiguration*, const VekCurve* curve,
                                             const VekCrvLimits& limits) {
  return new VekCrvContAnalysis(curve, limits);
}
