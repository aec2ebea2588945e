#include "VekRollingEdgeComputer.h"

#include "VekArcInterpol.h"
#include "VekPlaceMemory.h"
#include "VekRollingEquation.h"
#include "pelmora/blend/VekConstantFilletTool.h"

namespace {

// (t, u, v): the ball above the contact on the surface touches the edge.
struct BallOnEdge {
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2];
  double radius;
  VekPlaceMemory<kUnknowns> memory = {};
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    VekTouches(LocateCentre(x), Real(radius), memory.Get(sides[0], x[0]), f);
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

bool VekRollingEdgeComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  int touched = ~0;
  for (int k = 0; k < track.GetNumberOfPoints(); ++k) touched &= system_->GetEndCode(track[k]);
  return touched == 0 && VekConnectComputer::CheckLength(track);
}
