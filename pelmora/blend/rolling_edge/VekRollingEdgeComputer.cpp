/*
 * Finds the balls of one radius that touch an edge and a surface, and sifts the tracks they leave.
 * Three unknowns, one on the edge and two on the surface, fix a ball through its centre above the
 * surface contact. Both searches first cut the domain to parts where the supports come within a
 * diameter, then sample each part by itself. Starts whose contacts nearly coincide are refused, as
 * are tracks that touch a face at the edge throughout or stay too narrow.
 */
#include "VekRollingEdgeComputer.h"

#include <cmath>

#include "VekArcInterpol.h"
#include "VekBlendTurnSystem.h"
#include "VekFindAcross.h"
#include "VekFindNear.h"
#include "VekHoldsBetween.h"
#include "VekOzmVersionLevels.h"
#include "VekPlaceMemory.h"
#include "VekPlane.h"
#include "VekRollingEquation.h"
#include "VekSoftwareConfiguration.h"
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

// The cast is unchecked: the tool must be a VekConstantFilletTool. The edge is kept as a bare
// pointer and has to outlive this object.
VekRollingEdgeComputer::VekRollingEdgeComputer(const VekBlendInput& input)
    : VekConnectComputer(VekArcInterpol::kCrvSur, input),
      edge_(input.edges),
      radius_(static_cast<const VekConstantFilletTool*>(input.tool)->GetRadius()) {
  CheckBall(radius_);
}

std::unique_ptr<VekConnectEquation> VekRollingEdgeComputer::CreateEquation(double part) const {
  // `part` scales the radius of the ball in the equation; `radius_` itself stays whole for the
  // searches and checks.
  return std::make_unique<VekRollingEquation<BallOnEdge>>(configuration_, tolerance_,
                                                          BallOnEdge{{sides_[0], sides_[1]}, part * radius_}, edge_);
}

bool VekRollingEdgeComputer::IsSearchAllowed() const {
  return !VekHoldsAllOver([&](double s, double t) {
    const double uv[] = {std::lerp(domain_.GetMin(1), domain_.GetMax(1), s),
                         std::lerp(domain_.GetMin(2), domain_.GetMax(2), t)};
    const VekBlendContact contact = sides_[1].Eval(uv, true);
    // An irregular contact counts as a place where a ball may roll, so it speaks for the search.
    return contact.isRegular && std::fabs(VekMeasureAreaAbove(contact, radius_ * sides_[1].GetSide())) <= kVekLeastRoll;
  });
}

std::vector<VekMathIntervalND> VekRollingEdgeComputer::FindNear(const VekMathIntervalND& domain) const {
  // Two points of one ball are at most its diameter apart, hence twice the radius.
  return CutForSamples(
      domain, [this](VekMathIntervalND& part) { return VekFindNear(sides_[0], sides_[1], 2 * radius_, part); });
}

void VekRollingEdgeComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  for (const VekMathIntervalND& near : FindNear(domain)) VekConnectComputer::FindStarts(near, starts);
}

// On the edge a ball may stand still, so only its places on the surface turn back.
void VekRollingEdgeComputer::FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  for (const VekMathIntervalND& near : FindNear(domain)) {
    const std::vector<int> samples = CountSamples(near);
    VekBlendTurnSystem(configuration_, *system_, 1, tolerance_).FindTurns(near, samples, places);
    VekFindAcross(configuration_, *system_, sides_, 2 * radius_, near, samples, tolerance_, places);
  }
}

bool VekRollingEdgeComputer::IsGoodStart(const double* x) const {
  constexpr double kOff = 100;  // times what a place may be off: as far from the surface the ball is beside its contact
  const Contacts contacts = GetContacts(x);
  // A ball leaves its tangent plane by about d * d / (2 * radius) at distance d from the contact.
  // With radius 5 and Epsg 1e-6 the square must exceed 0.001, so contacts closer than about 0.032
  // are refused.
  return contacts[0].SquareDistanceTo(contacts[1]) > 2 * radius_ * kOff * tolerance_.Epsg() &&
         VekConnectComputer::IsGoodStart(x);
}

bool VekRollingEdgeComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  int touched = ~0;
  // Starts with all bits set, so that a bit survives if each place of the track has it; a face
  // touched at some places clears away.
  for (int k = 0; k < track.GetNumberOfPoints(); ++k) touched &= system_->GetEndCode(track[k]);
  const bool isPlane = sides_[1].GetSurface()->GetBasicSurface()->IsATypeOf(VekPlane::kType);
  const int first = isPlane ? VekOzmVersionLevel_RollingEdgeCrvPln_LimitConfiguration
                            : VekOzmVersionLevel_RollingEdge_MultiConstraints;
  // Below the level chosen for the surface, tracks that touch a face throughout are still kept.
  const bool isMeant = touched == 0 || GetOzmLevel(configuration_, "VekConnectCrvSurCx2::RunOperator") < first;
  return isMeant && VekConnectComputer::CheckLength(track);
}

// The arc over a chord w rises by about w * w / (8 * radius): radius 5 and resolution 0.001 give a
// width of 0.2. One wider place is enough to keep a track.
void VekRollingEdgeComputer::FinishTracks() {
  // Narrower sections stray from the surface by less than the resolution.
  const double width = std::sqrt(8 * radius_ * tolerance_.Resolution());
  std::vector<bool> areUnwanted;
  for (const VekBlendTrack& track : tracks_) {
    bool isNarrow = track.startCode == 0 && track.endCode == 0;  // else another piece goes on there
    for (int k = 0; k < track.points->GetNumberOfPoints() && isNarrow; ++k) {
      const Contacts contacts = GetContacts((*track.points)[k]);
      isNarrow = contacts[0].DistanceTo(contacts[1]) <= width;
    }
    // One entry for each track, in their order, as RemoveTracks takes them.
    areUnwanted.push_back(isNarrow);
  }
  RemoveTracks(areUnwanted);
}
