// Circles that both surfaces hold, in closed form.

#include "VekCoaxialSections.h"
#include "VekMeantRings.h"
#include "VekMeantSection.h"
#include "VekRingCurve.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

// Stores sections known in closed form as curve and point solutions. Coaxial rings come first:
// StoreRing splits each into arcs and single places. Without coaxial sections, the meant rings are
// stored whole. ComputeMeantSection is a separate entry that stores a section found complete. Both
// turn curves to circles before they set or compute the end numbers, and return false if they have
// no section to offer.
bool VekIntersectionSurSurGen::ComputeCoaxialSections() {
  const VekSurSurPair& pair = RequirePair();
  const std::optional<VekCoaxialSections> sections = VekFindCoaxialSections(pair);
  if (!sections) {
    std::vector<std::unique_ptr<VekSurSurResultCurve>> meant = VekFindMeantRings(state_->pair);
    if (meant.empty()) return false;
    for (auto& curve : meant) StoreCurveSolution(curve.release());
    TurnCurvesToCircles();
    // Two numbers per stored curve: three curves give 6.
    state_->numberOfIndexes = 2 * static_cast<int>(state_->curves.size());
    return true;
  }
  for (const VekRing& ring : sections->rings)
    if (!StoreRing(ring)) {
      // Earlier rings may have stored their parts already. This empties both lists entirely,
      // including anything stored before the call.
      state_->points.clear(), state_->curves.clear();
      return false;
    }
  for (const VekMathPoint& place : sections->points) {
    VekSurParam on[2];
    double x[4];
    bool isShared = true;
    // Stops at the first surface that misses the place, so x is complete only if isShared stays
    // true.
    for (int i = 0; i < 2 && isShared; ++i) {
      isShared = pair.surface[i]->InvertPoint(place, pair.limits[i], on[i]) != 0;
      on[i].GetParams(x[2 * i], x[2 * i + 1]);
    }
    if (isShared) StorePointSolution(x, PtPlain, InitPole);
  }
  TurnCurvesToCircles();
  ComputeIndexes();
  return true;
}

bool VekIntersectionSurSurGen::ComputeMeantSection() {
  RequirePair();
  std::optional<VekMeantSection> section = VekMeantSection::Find(state_->pair);
  if (!section) return false;
  for (auto& curve : section->curves) StoreCurveSolution(curve.release());
  for (const auto& place : section->places) StorePointSolution(place.data(), PtPlain, InitLoop);
  TurnCurvesToCircles();
  state_->numberOfIndexes = section->numbers;
  if (!section->hasDoubles) return true;
  // Cleaning may drop solutions, so the numbers taken from the section are computed again, and
  // only afterwards.
  CleanCurveSolutions(false), CleanPointSolutions();
  ComputeIndexes();
  return true;
}

bool VekIntersectionSurSurGen::StoreRing(const VekRing& ring) {
  const VekSurSurPair& pair = RequirePair();
  const std::optional<VekRingOnSurface> found[2] = {VekRingOnSurface::Find(pair, 0, ring),
                                                    VekRingOnSurface::Find(pair, 1, ring)};
  // Checked before anything is stored. A ring without arcs or places still counts as success.
  if (!found[0] || !found[1]) return false;
  const VekRingOnSurface sides[2] = {*found[0], *found[1]};
  const VekRingParts parts = VekFindRingParts(pair, ring, sides);
  for (const auto& place : parts.places) StorePointSolution(place.data(), PtPlain, InitBorderBorder);
  for (const VekRingParts::Arc& arc : parts.arcs)
    StoreCurveSolution(VekMakeRingCurve(state_->pair, sides, arc.start, arc.end).release());
  return true;
}
