/*
 * Sets up circles that touch a surface and pass through a curve, with a fixed radius or one that
 * follows a law. A computer reads its tool in the constructor, checks the ball, and wraps a
 * SweptCircle into an equation on request. A piece passes the finished rows to the factory, with
 * the positions from its layout. The variable case adds a fifth unknown, the place on the spine of
 * the radius, and an equation for it.
 */
#include "VekSweepCircle.h"

#include "VekBlendArc.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekFilletSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathFunctionX.h"
#include "VekSpinePlaces.h"
#include "VekSweepEquation.h"
#include "pelmora/blend/VekSweepCircleTool.h"
#include "pelmora/blend/VekVariableSweepCircleTool.h"
#include "pelmora/framework/VekRaiseInput.h"

namespace {

// (u, v, t, s), and the place that the radius has on its own spine.
template <int N>
struct SweptCircle {
  // There is one unknown more than equations, 4 to 3 or 5 to 4, so that solutions form a curve to
  // march along.
  static constexpr int kUnknowns = N;
  VekBlendSides sides;
  double radius;  // or the part of the law that counts
  const VekMathFunctionX* law = nullptr;
  template <class Real>
  Real GetRadius(const Real* x) const {
    // With a law, radius is only a factor: a law value of 8 and a part of 0.5 give 4.
    if constexpr (N > 4) return VekEvalLaw(*law, sides[3], x[4]) * Real(radius);
    return Real(radius);
  }
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> surface = VekPlaceOnSurface(sides[0], x), guide = VekPlaceOnCurve(sides[1], x[2]),
                         spine = VekPlaceOnCurve(sides[2], x[3]);
    const Real own = GetRadius(x);
    // The centre is built from the surface and the radius, which leaves only the guide to be
    // compared with it.
    f[0] = VekReaches(VekCentreAcross(spine, surface, own), own, guide.P);
    f[1] = VekLiesAcross(spine, surface.P);
    f[2] = VekLiesAcross(sides, 1, x, spine, guide.P);
    if constexpr (N > 4) f[3] = VekLiesAcross(sides, 3, x, spine, VekPlaceOnCurve(sides[3], x[4]).P);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    // Must stay the same construction as in the first equation, or the centre would not fit the
    // solved circle.
    return VekCentreAcross(VekPlaceOnCurve(sides[2], x[3]), VekPlaceOnSurface(sides[0], x), GetRadius(x));
  }
};

}  // namespace

const VekBlendLayout VekSweepCircleComputer::kLayout = {14, 4, {{0, 4}, {2, 7, true}, {3}}, 10, 13};
// The fifth unknown moves the later positions up by one: 4, 7, 10 and 13 become 5, 8, 11 and 14. A
// change to the unknowns of SweptCircle has to be matched in these layouts.
const VekBlendLayout VekSweepCircleComputer::kVariableLayout = {15, 5, {{0, 5}, {2, 8, true}, {3}}, 11, 14, 4};

// The cast is unchecked, so the tool of the input must be a VekSweepCircleTool.
VekSweepCircleComputer::VekSweepCircleComputer(const VekBlendInput& input)
    : VekSweepComputer(kLayout, input), radius_(static_cast<const VekSweepCircleTool*>(input.tool)->GetRadius()) {
  CheckBall(radius_);
}

std::unique_ptr<VekConnectEquation> VekSweepCircleComputer::CreateEquation(double part) const {
  // The radius is scaled here, and the law stays null: with four unknowns GetRadius does not read
  // it.
  return std::make_unique<VekSweepEquation<SweptCircle<4>>>(configuration_, tolerance_,
                                                            SweptCircle<4>{sides_, part * radius_});
}

VekVariableSweepCircleComputer::VekVariableSweepCircleComputer(const VekBlendInput& input)
    : VekSweepComputer(VekSweepCircleComputer::kVariableLayout, input),
      law_(static_cast<const VekVariableSweepCircleTool*>(input.tool)->GetRadiusFunction()) {
  const auto& tool = static_cast<const VekVariableSweepCircleTool&>(*input.tool);
  // The law and its spine are both required, and this has to come before they are added below.
  if (!law_ || !tool.GetRadiusSpine())
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekVariableSweepCircleTool", "CreateConnect", "VekConnect");
  AddSpine(tool.GetRadiusSpine());
  AddLaw(tool.GetRadius(), tool.GetMapping());
  // Comes after AddLaw, because it reads the law. The largest radius then serves for both
  // CheckBall and GetReach.
  reach_ = VekFindLargest(GetLaw(0), spineLimits_);
  CheckBall(reach_);
}

std::unique_ptr<VekConnectEquation> VekVariableSweepCircleComputer::CreateEquation(double part) const {
  // Passes the bare part, since the law brings the radius itself.
  return std::make_unique<VekSweepEquation<SweptCircle<5>>>(configuration_, tolerance_,
                                                            SweptCircle<5>{sides_, part, law_});
}

// --- The surface

VekSurface* VekSweepCirclePiece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  // The positions describe the columns of the rows, so both must come from the same layout.
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSweepCircleSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(rest_), static_cast<const VekSweepCircleTool*>(tool_)->GetRadius(),
      supports_[2]->curve, GetSupportGeometry(0), GetSupportGeometry(1), supports_[0]->orientation, 0, GetGuide(0),
      GetGuide(1), orientation);
}

// The computer adds the same curve of its tool as a spine, so the fifth unknown is a parameter of
// this one.
VekCurve* VekVariableSweepCirclePiece::GetSpine() const {
  return static_cast<const VekVariableSweepCircleTool*>(tool_)->GetRadiusSpine();
}

// Replaces the inherited version, which passes a single number as radius. Here the factory gets
// the spine of the radius, the law and its mapping instead, and layout_.spine as well.
VekSurface* VekVariableSweepCirclePiece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  const auto* const tool = static_cast<const VekVariableSweepCircleTool*>(tool_);
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSweepCircleSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(rest_), supports_[2]->curve, tool->GetRadiusSpine(), tool->GetRadius(),
      tool->GetMapping(), GetSupportGeometry(0), GetSupportGeometry(1), supports_[0]->orientation, 0, GetGuide(0),
      GetGuide(1), orientation, layout_.spine);
}
