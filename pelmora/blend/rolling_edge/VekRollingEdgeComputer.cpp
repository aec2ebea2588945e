#include "VekRollingEdgeComputer.h"

#include "VekArcInterpol.h"
#include "VekBlendTurnSystem.h"
#include "VekFindNear.h"
#include "VekRollingEquation.h"
#include "pelmora/blend/VekConstantFilletTool.h"

namespace {

// (t, u, v): the ball above the contact on the surface touches the edge.
struct BallOnEdge {
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2];
  double radius;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    VekTouches(LocateCentre(x), Real(radius), VekPlaceOnCurve(sides[0], x[0]), f);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAbove(VekPlaceOnSurface(sides[1], x + 1), Real(radius));
  }
};

}  // namespace

VekRollingEdgeComputer::VekRollingEdgeComputer(const VekBlendInput& input)
    : VekConnectComputer(VekArcInterpol::kCrvSur, input),
      edge_(input.edges),
      radius_(static_cast<const VekConstantFilletTool*>(input.tool)->GetRadius()) {
  CheckBall(radius_);
}

std::unique_ptr<VekConnectEquation> VekRollingEdgeComputer::CreateEquation(double part) const {
  return std::make_unique<VekRollingEquation<BallOnEdge>>(configuration_, tolerance_,
                                                          BallOnEdge{{sides_[0], sides_[1]}, part * radius_}, edge_);
}

void VekRollingEdgeComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  VekMathIntervalND near = domain;
  if (VekFindNear(sides_[0], sides_[1], 2 * radius_, near)) VekConnectComputer::FindStarts(near, starts);
}

// On the edge a ball may rest: its places on the surface turn back.
void VekRollingEdgeComputer::FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  VekMathIntervalND near = domain;
  if (VekFindNear(sides_[0], sides_[1], 2 * radius_, near))
    VekBlendTurnSystem(configuration_, *system_, 1, tolerance_).FindTurns(near, CountSamples(near), places);
}

bool VekRollingEdgeComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  int touched = ~0;
  for (int k = 0; k < track.GetNumberOfPoints(); ++k) touched &= system_->GetEndCode(track[k]);
  return touched == 0 && VekConnectComputer::CheckLength(track);
}
