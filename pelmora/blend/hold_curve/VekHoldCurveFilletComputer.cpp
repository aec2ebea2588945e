#include "VekHoldCurveFilletComputer.h"

#include <algorithm>

#include "VekEnvelopeEquation.h"
#include "VekHeldBall.h"
#include "VekPlaceMemory.h"

namespace {

// (t, u, v): some ball touches both.
struct AnyHeldBall {
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2];
  VekPlaceMemory<kUnknowns> memory = {};
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    VekHoldsBall(memory.Get(sides[0], x[0]), VekPlaceOnSurface(sides[1], x + 1), f);
  }
  template <class Real>
  void EvalOthers(const Real* x, Real* g) const {
    VekHoldsNoOther(memory.Get(sides[0], x[0]), VekPlaceOnSurface(sides[1], x + 1), g);
  }
};

// A held ball touches what all of them sweep in a circle through both contacts, also where it stands almost still.
class HeldBallEquation : public VekEnvelopeEquation<VekHeldEquation<VekHeldBall>> {
 public:
  using VekEnvelopeEquation::VekEnvelopeEquation;
  void PrepareSections(const VekMathSetOfPointsNDWithVectors&) override {}
};

}  // namespace

const VekBlendLayout VekHoldCurveFilletComputer::kLayout = {
    .size = 14, .unknowns = 4, .contacts = {{0, 4}, {1, 7}, {}}, .centre = 10, .angle = 13, .isEnvelope = true};

std::unique_ptr<VekConnectEquation> VekHoldCurveFilletComputer::CreateEquation(double) const {
  return std::make_unique<HeldBallEquation>(configuration_, tolerance_, VekHeldBall{{sides_[0], sides_[1]}, radius_});
}

std::unique_ptr<VekConnectEquation> VekHoldCurveFilletComputer::CreateSearchEquation() const {
  return std::make_unique<VekFormulaEquation<AnyHeldBall>>(configuration_, tolerance_,
                                                           AnyHeldBall{{sides_[0], sides_[1]}});
}

VekBoundConditions VekHoldCurveFilletComputer::BoundSearchConditions() const {
  return VekMakeBounds(sides_, AnyHeldBall{{sides_[0], sides_[1]}});
}
