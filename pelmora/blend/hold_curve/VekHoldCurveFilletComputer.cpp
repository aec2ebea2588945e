#include "VekHoldCurveFilletComputer.h"

#include <algorithm>

#include "VekEnvelopeEquation.h"
#include "VekHeldBall.h"
#include "VekPlaceMemory.h"

namespace {

// (t, u, v): some ball touches both. So the segment between the contacts makes equal angles with the normals, in their
// plane.
struct AnyHeldBall {
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2];
  VekPlaceMemory<kUnknowns> memory = {};
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real>& held = memory.Get(sides[0], x[0]);
    const VekPlace<Real> other = VekPlaceOnSurface(sides[1], x + 1);
    const VekTriple<Real> way = other.P - held.P;
    f[0] = way * (held.N + other.N) * Real(0.5);
    f[1] = way * (held.N ^ other.N);
  }
  // Where the normals are opposite, as below a ball or a ring on the face, each place meets the conditions above.
  template <class Real>
  void EvalOthers(const Real* x, Real* g) const {
    const VekPlace<Real>& held = memory.Get(sides[0], x[0]);
    const VekPlace<Real> other = VekPlaceOnSurface(sides[1], x + 1);
    const VekTriple<Real> across = (other.P - held.P) ^ (held.N - other.N);
    std::copy_n(across.x, 3, g);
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
