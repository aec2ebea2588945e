#include "VekHoldCurveCircleFilletComputer.h"

#include "VekHeldEquation.h"
#include "VekPlaceMemory.h"
#include "pelmora/blend/VekHoldCurveCircleFilletTool.h"

namespace {

// (t, u, v, s, radius): the centres above both contacts, in the plane across the spine at s, are one.
struct HeldCircle {
  static constexpr int kUnknowns = 5;
  VekBlendSide sides[2], spine;
  VekUnknownRadius radius;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> held = VekPlaceOnCurve(sides[0], x[0]), other = VekPlaceOnSurface(sides[1], x + 1),
                         across = VekPlaceOnCurve(spine, x[3]);
    const Real part = radius.EvalPart(x[4]);
    VekCoincide(held.P * part + VekNormalAcross(across, held) * x[4],
                other.P * part + VekNormalAcross(across, other) * x[4], f);
    f[3] = VekLiesAcross(across, held.P);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAcross(VekPlaceOnCurve(spine, x[3]), VekPlaceOnCurve(sides[0], x[0]), radius.Eval(x[4]));
  }
  double GetRoom(const double* x) const {
    return std::min({VekStaysNear(spine, x[3], sides[0].EvalPoint(x)), VekCuts(spine, x[3], sides[0].EvalNormal(x)),
                     VekCuts(spine, x[3], sides[1].EvalNormal(x + 1))});
  }
};

// (t, u, v, s): some circle across the spine touches both.
struct AnyHeldCircle {
  static constexpr int kUnknowns = 4;
  VekBlendSide sides[2], spine;
  VekPlaceMemory<kUnknowns> memory = {};
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real>& held = memory.Get(sides[0], x[0]);
    const VekPlace<Real> other = VekPlaceOnSurface(sides[1], x + 1), across = VekPlaceOnCurve(spine, x[3]);
    f[0] = (other.P - held.P) * (VekNormalAcross(across, held) + VekNormalAcross(across, other)) * Real(0.5);
    f[1] = VekLiesAcross(across, other.P);
    f[2] = VekLiesAcross(across, held.P);
  }
};

}  // namespace

const VekBlendLayout VekHoldCurveCircleFilletComputer::kLayout = {15, 5, {{0, 5}, {1, 8}, {}}, 11, 14, 3};

VekHoldCurveCircleFilletComputer::VekHoldCurveCircleFilletComputer(const VekBlendInput& input)
    : VekHoldCurveComputer(kLayout, input) {
  AddSpine(static_cast<const VekHoldCurveCircleFilletTool*>(input.tool)->GetCircleSpine());
}

std::unique_ptr<VekConnectEquation> VekHoldCurveCircleFilletComputer::CreateEquation(double) const {
  return std::make_unique<VekHeldEquation<HeldCircle>>(configuration_, tolerance_,
                                                       HeldCircle{{sides_[0], sides_[1]}, sides_[2], radius_});
}

std::unique_ptr<VekConnectEquation> VekHoldCurveCircleFilletComputer::CreateSearchEquation() const {
  return std::make_unique<VekFormulaEquation<AnyHeldCircle>>(configuration_, tolerance_,
                                                             AnyHeldCircle{{sides_[0], sides_[1]}, sides_[2]});
}
