#include "VekVariableRollingEdgeComputer.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekBlendStartSystem.h"
#include "VekCurve.h"
#include "VekEnvelopeEquation.h"
#include "VekFindNear.h"
#include "VekMathFunctionX.h"
#include "VekMathNxNFullMatrix.h"
#include "VekPlaceMemory.h"
#include "VekRollingEquation.h"
#include "VekSpinePlaces.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekVariableFilletTool.h"

namespace {

// The sine of the spine's angle with a section: it changes its sign where the section holds the spine.
double EvalCrossing(const VekBlendSide& edge, const VekBlendSide& surface, const VekBlendSide& spine, const double* x) {
  VekMathVector way[2];
  spine.EvalCurve(x[3], way, 1);
  const VekMathVector axis = (surface.EvalPoint(x + 1) - edge.EvalPoint(x)) ^ surface.EvalNormalToBlend(x + 1);
  const double product = axis.Norm() * way[1].Norm();
  return product > 0 ? axis * way[1] / product : 0;
}

// (t, u, v, s): the ball above the contact on the surface touches the edge. Its radius belongs to the place of the
// spine in the plane of its section, or to the place whose normal plane holds its centre.
struct VaryingBallOnEdge {
  static constexpr int kUnknowns = 4;
  VekBlendSide sides[2], spine;
  const VekMathFunctionX* law;
  double part;
  bool isAcross;
  VekPlaceMemory<kUnknowns> memory = {};
  template <class Real>
  Real EvalRadius(const Real* x) const {
    return VekEvalLaw(*law, spine, x[3]) * Real(part);
  }
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real>& edge = memory.Get(sides[0], x[0]);
    const VekPlace<Real> surface = VekPlaceOnSurface(sides[1], x + 1), along = VekPlaceOnCurve(spine, x[3]);
    const Real radius = EvalRadius(x);
    const VekTriple<Real> centre = VekCentreAbove(surface, radius);
    VekTouches(centre, radius, edge, f);
    f[2] = isAcross ? VekLiesAcross(along, centre) : VekLiesInSection({edge.P, centre - edge.P, {}}, surface, along.P);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAbove(VekPlaceOnSurface(sides[1], x + 1), EvalRadius(x));
  }
  double GetRoom(const double* x) const {
    return std::min(EvalRadius(x), VekStaysNear(spine, x[3], sides[0].EvalPoint(x)));
  }
  // In a section that holds the spine any radius is a solution, and balls of all sizes begin there.
  double GetSide(const double* x) const { return isAcross ? 1 : EvalCrossing(sides[0], sides[1], spine, x); }
  static constexpr double kLeastSide = 1e-6;
};

}  // namespace

static bool IsSmooth(const VekConnectTool& tool) {
  return static_cast<const VekVariableFilletTool&>(tool).GetContinuityMode() == VekVariableFilletTool::G1;
}

const VekBlendLayout VekVariableRollingEdgeComputer::kLayout = {14, 4, {{0, 4}, {1, 7}, {}}, 10, 13, 3};
const VekBlendLayout VekVariableRollingEdgeComputer::kSmoothLayout = {14, 4, {{0, 4, true}, {1, 7}, {}}, 10, 13, 3};

VekVariableRollingEdgeComputer::VekVariableRollingEdgeComputer(const VekBlendInput& input)
    : VekConnectComputer(IsSmooth(*input.tool) ? kSmoothLayout : kLayout, input),
      edge_(input.edges),
      fillet_(static_cast<const VekVariableFilletTool&>(*input.tool)) {
  AddSpine(fillet_.GetSpine());
  AddLaw(fillet_.GetRadius(), fillet_.GetMapping());
  reach_ = VekFindLargest(*fillet_.GetRadiusFunction(), spineLimits_);
  CheckBall(reach_);
  isAcross_ = IsSmooth(fillet_) && !IsOnSharpEdge();
}

// Whether the spine is the edge, and bends nearly as sharply as the ball. Beyond the centre of a bend its normal planes
// come back: there, and so all along the edge, the place follows from the plane of the section.
bool VekVariableRollingEdgeComputer::IsOnSharpEdge() const {
  constexpr int kPlaces = 32;
  constexpr double kSharp = 0.5;  // of the ball's own bend
  for (int k = 0; k <= kPlaces; ++k) {
    const double t = std::lerp(spineLimits_.GetLowParam(), spineLimits_.GetHighParam(), double(k) / kPlaces);
    VekMathVector c[3];
    VekCrvParam there;
    sides_[2].EvalCurve(t * sides_[2].GetParamScale(), c, 2);
    const double speed = c[1].Norm();
    if ((c[1] ^ c[2]).Norm() * fillet_.GetRadiusFunction()->Eval(t) > kSharp * speed * speed * speed &&
        sides_[0].GetCurve()->InvertPoint(VekMathPoint() + c[0], there))
      return true;
  }
  return false;
}

std::unique_ptr<VekConnectEquation> VekVariableRollingEdgeComputer::CreateEquation(double part) const {
  using Equation = VekRollingEquation<VaryingBallOnEdge>;
  const VaryingBallOnEdge ball{{sides_[0], sides_[1]}, sides_[2], fillet_.GetRadiusFunction(), part, isAcross_};
  if (IsSmooth(fillet_))
    return std::make_unique<VekEnvelopeEquation<Equation>>(configuration_, tolerance_, ball, edge_);
  return std::make_unique<Equation>(configuration_, tolerance_, ball, edge_);
}

// The last equation determines it from the others.
void VekVariableRollingEdgeComputer::FindOnSpines(double* x) const {
  constexpr int kSteps = 10, kPlace = VaryingBallOnEdge::kUnknowns - 1, kTie = kPlace - 1;
  VekConnectComputer::FindOnSpines(x);
  VekMathNxNFullMatrix J(dimension_);
  const VekMathInterval spine = domain_.GetInterval(kPlace);
  for (int step = 0; step < kSteps; ++step) {
    double f[VaryingBallOnEdge::kUnknowns];
    system_->Eval(x, f, &J);
    const double next = std::clamp(x[kPlace] - f[kTie] / J.GetCoef(kTie, kPlace), spine.GetMin(), spine.GetMax());
    if (!std::isfinite(next)) return;
    const double move = std::fabs(next - x[kPlace]);
    x[kPlace] = next;
    if (move <= tolerance_.Epsg()) return;
  }
}

void VekVariableRollingEdgeComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  VekMathIntervalND near = domain;
  if (VekFindNear(sides_[0], sides_[1], 2 * reach_, near)) VekConnectComputer::FindStarts(near, starts);
  RemoveAlongSpine(starts);
}

void VekVariableRollingEdgeComputer::FindInnerStarts(const VekMathIntervalND& domain,
                                                     VekMathSetOfPointsND& places) const {
  constexpr int kAlong = 16, kAcross = 4;  // short ones may be long on the surface
  VekMathIntervalND near = domain;
  if (!VekFindNear(sides_[0], sides_[1], 2 * reach_, near)) return;
  for (int unknown = 0; unknown < 3; ++unknown) {
    const VekMathInterval whole = near.GetInterval(unknown);
    const int number = unknown == 0 ? kAlong : kAcross;
    for (int k = 0; k < number; ++k) {
      const double value = whole.GetMin() + (k + 0.5) / number * whole.Length();
      VekMathIntervalND there = near;
      there.SetInterval(unknown, {value, value});
      if (!VekFindNear(sides_[0], sides_[1], 2 * reach_, there)) continue;
      VekBlendStartSystem system(configuration_, *system_, unknown, value, tolerance_);
      system.SetEasySolver(1);  // what is lost at one place is found at the next
      system.FindStarts(there, CountSamples(there), places);
    }
  }
  RemoveAlongSpine(places);
}

bool VekVariableRollingEdgeComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  bool isAcross = false;
  for (int k = 0; k < track.GetNumberOfPoints() && !isAcross; ++k) isAcross = IsAcrossSpine(track[k]);
  return isAcross && VekConnectComputer::CheckLength(track);
}

bool VekVariableRollingEdgeComputer::IsAcrossSpine(const double* x) const {
  constexpr double kLeastSine = 1e-4, kFarther = 2;
  constexpr int kPlaces = 64;
  if (isAcross_) return true;
  if (std::fabs(EvalCrossing(sides_[0], sides_[1], sides_[2], x)) <= kLeastSine) return false;
  // A bent spine passes the section again. The place beside the edge counts.
  const VekMathVector edge = sides_.EvalPoint(0, x),
                      axis = (sides_.EvalPoint(1, x) - edge) ^ sides_[1].EvalNormal(x + 1);
  double nearest = std::numeric_limits<double>::infinity();
  VekMathVector last;
  for (int k = 0; k <= kPlaces; ++k) {
    const double s = std::lerp(domain_.GetMin(3), domain_.GetMax(3), double(k) / kPlaces);
    const VekMathVector now = sides_[2].EvalPoint(&s) - edge;
    const double before = axis * last, behind = axis * now;
    if (k > 0 && before * behind <= 0 && before != behind)
      nearest = std::min(nearest, (last + (now - last) * (before / (before - behind))).Norm());
    last = now;
  }
  return (sides_[2].EvalPoint(x + 3) - edge).Norm() <= kFarther * nearest + tolerance_.Resolution();
}

void VekVariableRollingEdgeComputer::RemoveAlongSpine(VekMathSetOfPointsND& places) const {
  for (int k = places.GetNumberOfPoints() - 1; k >= 0; --k)
    if (!IsAcrossSpine(places[k])) places.RemovePoint(k);
}
