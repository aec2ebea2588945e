#include "VekHoldCurveFilletComputer.h"

#include <algorithm>
#include <cmath>

#include "VekEnvelopeEquation.h"
#include "VekFindSignChange.h"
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

// The ball lies above the face, which is not parallel to the surface.
struct HeldBallSections : AnyHeldBall {
  template <class Real>
  void EvalRooms(const Real* x, Real* g) const {
    const VekPlace<Real> held = VekPlaceOnCurve(sides[0], x[0]), other = VekPlaceOnSurface(sides[1], x + 1);
    const VekTriple<Real> line = held.N ^ other.N;
    g[0] = (other.P - held.P) * held.N;
    g[1] = (line * line - Real(kVekLeastOpening * kVekLeastOpening)) * Real(sides[0].GetModelScale());
    g[2] = g[3] = Real(1);
  }
};

// A held ball touches what all of them sweep in a circle through both contacts, also where it stands almost still.
class HeldBallEquation : public VekEnvelopeEquation<VekHeldEquation<VekHeldBall>> {
 public:
  using VekEnvelopeEquation::VekEnvelopeEquation;
  void PrepareSections(const VekMathSetOfPointsNDWithVectors&) override {}
  // The sine of the section's angle as the ball sees it on its way along the face, on which that may run askew of the
  // curve. Its sign changes where the section is half a turn; and leaps where the ball turns back.
  double EvalOpening(const double* x) const {
    constexpr double kOnward = 1;
    const VekBlendSide &held = formula_.sides[0], &other = formula_.sides[1];
    VekBlendMotion place, normal;
    held.EvalAlong(x, &kOnward, place, normal);
    const VekMathVector way = place.first * formula_.radius.EvalPart(x[3]) + normal.first * (held.GetSide() * x[3]);
    return (normal.value ^ other.EvalNormal(x + 1)) * way / way.Norm();
  }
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

VekBoundConditions VekHoldCurveFilletComputer::BoundSections() const {
  return VekMakeBounds(sides_, HeldBallSections{{{sides_[0], sides_[1]}}});
}

void VekHoldCurveFilletComputer::CutAtTurns() {
  VekHoldCurveComputer::CutAtTurns();
  const auto eval = [this](const double* x) { return static_cast<const HeldBallEquation&>(*system_).EvalOpening(x); };
  const auto evalRoom = [&](const double* x) { return std::fabs(eval(x)) - kVekLeastOpening; };
  double x[kLayout.unknowns], tangent[kLayout.unknowns];
  const auto findHalfTurn = [&](const double* from, const double* to) {
    const double before = eval(from), behind = eval(to);
    if (!(before * behind < 0)) return false;
    const double part = VekFindSignChange({0, before}, {1, behind}, [&](double at, double& value) {
      if (!EvalBetween(from, to, at, x, tangent)) return false;
      value = eval(x);
      return true;
    });
    return EvalBetween(from, to, part, x, tangent) && evalRoom(x) < 0;
  };
  bool isAny = false;
  for (VekBlendTrack& track : tracks_)
    for (int k = 0; k < track.points->GetNumberOfPoints(); ++k) {
      isAny = isAny || evalRoom((*track.points)[k]) < 0;
      if (k > 0 && findHalfTurn((*track.points)[k - 1], (*track.points)[k]))
        track.Insert(x, tangent, k++), isAny = true;
    }
  if (!isAny) return;
  CutWhere(evalRoom);
  std::erase_if(tracks_, [&](const VekBlendTrack& track) {
    return EvalBetween((*track.points)[0], (*track.points)[1], 0.5, x, tangent) && evalRoom(x) < 0;
  });
}
