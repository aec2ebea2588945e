#include "VekHoldCurveFilletComputer.h"

#include "VekHeldEquation.h"

namespace {

// (t, u, v, radius): the centres above both contacts are one.
struct HeldBall {
  static constexpr int kUnknowns = 4;
  VekBlendSide sides[2];
  VekUnknownRadius radius;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> held = VekPlaceOnCurve(sides[0], x[0]), other = VekPlaceOnSurface(sides[1], x + 1);
    const Real part = radius.EvalPart(x[3]);
    VekCoincide(held.P * part + held.N * x[3], other.P * part + other.N * x[3], f);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAbove(VekPlaceOnCurve(sides[0], x[0]), radius.Eval(x[3]));
  }
};

}  // namespace

const VekBlendLayout VekHoldCurveFilletComputer::kLayout = {14, 4, {{0, 4}, {1, 7}, {}}, 10, 13};

std::unique_ptr<VekConnectEquation> VekHoldCurveFilletComputer::CreateEquation(double) const {
  return std::make_unique<VekHeldEquation<HeldBall>>(configuration_, tolerance_,
                                                     HeldBall{{sides_[0], sides_[1]}, radius_});
}
