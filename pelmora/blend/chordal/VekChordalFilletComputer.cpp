/*
 * Sets up the march of a fillet whose chord is fixed and whose radius follows from the two
 * contacts. Both systems of equations share the same four unknowns, two surface parameters for
 * each support. The march solves the one with the radius, while the place search takes its bounds
 * from the one without it.
 */
#include "VekChordalFilletComputer.h"

#include "VekArcInterpol.h"
#include "VekPlaceSearch.h"
#include "VekSurSurEquation.h"
#include "pelmora/blend/VekChordalFilletTool.h"

namespace {

// The ball touches both surfaces.
struct BallOnChord {
  static constexpr int kUnknowns = 4;
  VekBlendSide sides[2];
  double chord;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    const Real radius = VekRadiusOnChord(a, b, Real(chord));
    // Where VekIsOneNormal gives 1, the second centre is shifted by a whole chord, so centres that
    // coincide there do not count as a solution.
    VekCoincide(VekCentreAbove(a, radius), VekCentreAbove(b, radius) + b.N * (VekIsOneNormal(a.N, b.N) * Real(chord)),
                f);
  }
  // Measured from the first contact alone, which is enough because both centres agree at a
  // solution.
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    return VekCentreAbove(a, VekRadiusOnChord(a, b, Real(chord)));
  }
  double GetRoom(const double* x) const { return VekRoomOnChord(sides, x); }
};

// The same places without the radius, which has no bounds where the surfaces are parallel.
struct AnyBallOnChord {
  static constexpr int kUnknowns = 4;
  VekBlendSide sides[2];
  double chord;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    VekHoldsBall(a, b, f);
    // The chord enters the system only through this row.
    f[2] = VekReaches(a.P, Real(chord), b.P);
  }
  template <class Real>
  void EvalOthers(const Real* x, Real* g) const {
    VekHoldsNoOther(VekPlaceOnSurface(sides[0], x), VekPlaceOnSurface(sides[1], x + 2), g);
  }
};

}  // namespace

// The cast is unchecked, so the input must carry a chordal tool.
VekChordalFilletComputer::VekChordalFilletComputer(const VekBlendInput& input)
    : VekConnectComputer(VekArcInterpol::kSurSur, input),
      chord_(static_cast<const VekChordalFilletTool*>(input.tool)->GetChord()) {
  CheckBall(chord_);
}

// The chord is scaled by part: with a chord of 8, a part of 0.5 solves for 4. The place search
// keeps the full chord.
std::unique_ptr<VekConnectEquation> VekChordalFilletComputer::CreateEquation(double part) const {
  return std::make_unique<VekSurSurEquation<BallOnChord>>(configuration_, tolerance_,
                                                          BallOnChord{{sides_[0], sides_[1]}, part * chord_});
}

std::unique_ptr<VekPlaceSearch> VekChordalFilletComputer::CreatePlaceSearch() const {
  return std::make_unique<VekPlaceSearch>(configuration_, *system_, sides_,
                                          VekMakeBounds(sides_, AnyBallOnChord{{sides_[0], sides_[1]}, chord_}),
                                          tolerance_);
}

// The test holds this computer by pointer and must not outlive it.
VekSectionTest VekChordalFilletComputer::TellSections() const {
  return [this](const VekSectionCells& cells) { return cells.CanMeetOnChord(chord_, chord_); };
}
