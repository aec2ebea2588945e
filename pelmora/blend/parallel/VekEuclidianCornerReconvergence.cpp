/*
 * Improves a start by Newton steps to a place on a surface from which two curves are touched by
 * balls of given radii. Normally u, v and both curve parameters are solved together. Where the
 * first radius is practically 0, the place lies on the first curve, so just the two curve
 * parameters are solved and u, v are read from that curve's representation on the surface.
 * RunOperator stores a solution once it is complete, and GetSolution hands it out.
 */
#include "pelmora/blend/VekEuclidianCornerReconvergence.h"

#include "VekDebugTrace.h"
#include "VekEdgeCurve.h"
#include "VekFormulaSystem.h"
#include "VekMathIntervalND.h"
#include "VekOzmOutput.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

// (u, v, t1, t2): a ball of each size about the place touches its curve.
struct BetweenCurves {
  // Each contact fills two equations, f[0] and f[1] for the first curve, f[2] and f[3] for the
  // second, which makes four for four unknowns.
  static constexpr int kUnknowns = 4;
  VekBlendSide surface, curves[2];
  double radii[2];
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekTriple<Real> place = VekPlaceOnSurface(surface, x).P;
    for (int i = 0; i < 2; ++i) VekTouches(place, Real(radii[i]), VekPlaceOnCurve(curves[i], x[2 + i]), f + 2 * i);
  }
};

// (t1, t2): the place lies on the first curve.
struct OnCurve {
  static constexpr int kUnknowns = 2;
  VekBlendSide curves[2];
  double radius;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    VekTouches(VekPlaceOnCurve(curves[0], x[0]).P, Real(radius), VekPlaceOnCurve(curves[1], x[1]), f);
  }
};

template <class Formula>
bool Solve(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const Formula& formula,
           const VekMathIntervalND& domain, double* x) {
  // On entry x holds the start, on success the solution; the domain has to list its intervals in
  // the order of the formula's unknowns.
  return VekFormulaSystem<Formula>(configuration, tolerance, formula).SolveSafeNewton(domain, x);
}

}  // namespace

VekEuclidianCornerReconvergence::VekEuclidianCornerReconvergence(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface, VekCurve* curve1,
    VekCurve* curve2, double radius1, double radius2, VekSurLimits& surfaceLimits, VekCrvLimits& limits1,
    VekCrvLimits& limits2, VekSurParam& init, VekCrvParam& init1, VekCrvParam& init2)
    : VekOzmOperator(factory),
      configuration_(configuration),
      surface_(surface),
      curves_{curve1, curve2},
      radii_{radius1, radius2},
      surfaceLimits_(surfaceLimits),
      limits_{limits1, limits2},
      start_{init, {init1, init2}} {}

// Returns 1 for input that cannot be used and 0 otherwise, also where no solution is found; that
// case shows in solution_ staying empty.
int VekEuclidianCornerReconvergence::RunOperator() {
  // Comes first, so that no early return leaves the result of a former run behind.
  solution_.reset();
  if (!surface_ || !curves_[0] || !curves_[1]) return VekOzmnull(), 1;
  const VekTolerance& tolerance = surface_->GetToleranceObject();
  const auto refuse = [](const char* why) {
    VekGetDebugTrace() << "** ERROR - VekEuclidianCornerReconvergence : " << why << "\n";
    return 1;
  };
  // The first radius may be 0, the second may not: 0 and 5 pass, 5 and 0 are refused. Written as a
  // negation, the test also refuses values that are not numbers.
  if (!(radii_[0] >= 0 && radii_[1] > tolerance.Epsg())) return refuse("Rayons incorrects");
  double low[2], high[2];
  surfaceLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
  const VekMathInterval onCurves[2] = {{limits_[0].GetLowParam(), limits_[0].GetHighParam()},
                                       {limits_[1].GetLowParam(), limits_[1].GetHighParam()}};
  const VekBlendSide curves[2] = {VekBlendSide(curves_[0]), VekBlendSide(curves_[1])};
  double x[4] = {start_.place.GetParamU(), start_.place.GetParamV(), start_.onCurves[0].GetParam(),
                 start_.onCurves[1].GetParam()};
  Places found;
  if (radii_[0] > tolerance.Epsg()) {
    VekMathIntervalND domain(4);
    for (int k = 0; k < 2; ++k) domain.SetInterval(k, {low[k], high[k]}), domain.SetInterval(2 + k, onCurves[k]);
    const BetweenCurves formula{VekBlendSide(surface_, 1), {curves[0], curves[1]}, {radii_[0], radii_[1]}};
    if (!Solve(configuration_.Get(), tolerance, formula, domain, x)) return 0;
    found.place = surface_->CreateParam(x[0], x[1]);
  } else {
    // An edge may have a curve on several surfaces, so the one on this surface is asked for; any
    // other curve must be a curve on a surface itself.
    const auto* const edge = dynamic_cast<const VekEdgeCurve*>(curves_[0]);
    const auto* const onSurface = edge ? edge->GetCurveOn(surface_) : dynamic_cast<const VekPCurve*>(curves_[0]);
    if (!onSurface || onSurface->GetSurface() != surface_) return refuse("Support Incorrect");
    VekMathIntervalND domain(2);
    for (int k = 0; k < 2; ++k) domain.SetInterval(k, onCurves[k]);
    const OnCurve formula{{curves[0], curves[1]}, radii_[1]};
    // Starting at x + 2, the solver writes both curve parameters where the other branch has them,
    // so the loop at the end serves both.
    if (!Solve(configuration_.Get(), tolerance, formula, domain, x + 2)) return 0;
    VekCrvParam at = curves_[0]->CreateParam(x[2]);
    // The edge and its curve on the surface may be parametrized differently, so the parameter is
    // translated before u and v are read from it.
    if (edge && edge->GetEquivalentParam(at, edge, onSurface, at) != 0) return 0;
    onSurface->GetSurParam(at, found.place);
  }
  for (int k = 0; k < 2; ++k) found.onCurves[k] = curves_[k]->CreateParam(x[2 + k]);
  solution_ = found;
  return 0;
}

void VekEuclidianCornerReconvergence::GetSolution(VekSurParam& place, VekCrvParam& on1, VekCrvParam& on2) const {
  // Without a solution, or when another one than the first is current, the arguments stay
  // untouched.
  if (solution_ && current_ == 0) place = solution_->place, on1 = solution_->onCurves[0], on2 = solution_->onCurves[1];
}
