/*
 * Finds which border curves lie near a place in space, using one box per track and, for long
 * tracks, a second tree of boxes around single chords. AreBeside walks the candidates through
 * VisitNear, which asks FindFoot for the distance and nearest place on each. The tracks are kept
 * as plain pointers and the pair as a reference, so both must outlive the object.
 */
#include "VekBordersInSpace.h"

#include <algorithm>
#include <cmath>

#include "VekCommonNormal.h"
#include "VekMathSetOfPointsND.h"
#include "VekRegionPolygon.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

std::vector<const VekMathSetOfPointsND*> GetTracks(const std::vector<VekSurSurResultCurve*>& curves) {
  std::vector<const VekMathSetOfPointsND*> tracks;
  for (VekSurSurResultCurve* const curve : curves) tracks.push_back(curve->GetDefinitionPoints());
  return tracks;
}

// A box around the part of the first surface over which the chords between two points of a track lead.
VekMathBox MeasureBox(const VekSurSurPair& pair, const VekMathSetOfPointsND& track, int first, int last) {
  // The chords are straight in the parameters, so the rectangle around their end points holds them
  // whole.
  double low[2] = {HUGE_VAL, HUGE_VAL}, high[2] = {-HUGE_VAL, -HUGE_VAL};
  for (int i = first; i <= last; ++i)
    for (const int k : {0, 1}) low[k] = std::min(low[k], track[i][k]), high[k] = std::max(high[k], track[i][k]);
  VekMathBox box;
  pair.surface[0]->GetRoughBox(VekSurLimits(low[0], low[1], high[0], high[1], pair.surface[0]->GetParamReference()),
                               box);
  box.Inflate(pair.resolution);  // for rounding
  return box;
}

std::vector<VekMathBox> MeasureBoxes(const VekSurSurPair& pair,
                                     const std::vector<const VekMathSetOfPointsND*>& tracks) {
  std::vector<VekMathBox> boxes;
  for (const VekMathSetOfPointsND* const track : tracks)
    boxes.push_back(MeasureBox(pair, *track, 0, track->GetNumberOfPoints() - 1));
  return boxes;
}

}  // namespace

// Members are initialised in the order they are declared, so tracks_ must stay before boxes_. Box
// i belongs to track i, as VisitNear uses the index of a box as the rank of its border.
VekBordersInSpace::VekBordersInSpace(const VekSurSurPair& pair, const std::vector<VekSurSurResultCurve*>& borders)
    : pair_(pair), tracks_(GetTracks(borders)), boxes_(MeasureBoxes(pair, tracks_)), chords_(tracks_.size()) {}

bool VekBordersInSpace::AreBeside(const double* x) const {
  bool isBeside = false;
  // The second round has no limit, so a far border can still decide; it runs only if the first
  // found nothing.
  for (const double reach : {kBesideRegion * pair_.resolution, HUGE_VAL})  // mostly the nearest border tells
    if (!isBeside)
      VisitNear(x, reach, [&](double away, const double* foot, size_t) {
        return !(isBeside = VekIsBesideBorder(pair_, x, away, foot));
      });
  return isBeside;
}

double VekBordersInSpace::FindFoot(size_t border, const double* x, double* foot) const {
  constexpr int kMany = 64;
  const VekMathSetOfPointsND& track = *tracks_[border];
  const int n = track.GetNumberOfPoints() - 1;
  if (n < kMany) return pair_.FindFoot(track, x, foot);
  std::unique_ptr<const VekBoxTree>& chords = chords_[border];
  if (!chords) {
    std::vector<VekMathBox> boxes;
    for (int i = 0; i < n; ++i) boxes.push_back(MeasureBox(pair_, track, i, i + 1));
    chords = std::make_unique<const VekBoxTree>(boxes);
  }
  const VekMathPoint place = pair_.EvalPoint(0, x);
  double least = HUGE_VAL, squareReach = HUGE_VAL;
  // Starts above every chord index. On equal distances the lower index wins, so the foot doesn't
  // depend on the order in which the tree visits the chords.
  int nearest = n;
  chords->VisitNear(place, 0, n - 1, squareReach, [&](int i) {
    double there[4];
    const double away = pair_.FindFootOnChord(track, i, x, place, there);
    if (away < least || (away == least && i < nearest))
      least = away, nearest = i, squareReach = away * away, std::copy_n(there, 4, foot);
    return true;
  });
  return least;
}
