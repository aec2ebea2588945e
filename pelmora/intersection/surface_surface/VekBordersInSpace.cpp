#include "VekBordersInSpace.h"

#include <algorithm>
#include <cmath>

#include "VekMathSetOfPointsND.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

std::vector<const VekMathSetOfPointsND*> GetTracks(const std::vector<VekSurSurResultCurve*>& curves) {
  std::vector<const VekMathSetOfPointsND*> tracks;
  for (VekSurSurResultCurve* const curve : curves) tracks.push_back(curve->GetDefinitionPoints());
  return tracks;
}

// Boxes around the parts of the first surface over which the chords of the tracks lead.
std::vector<VekMathBox> MeasureBoxes(const VekSurSurPair& pair,
                                     const std::vector<const VekMathSetOfPointsND*>& tracks) {
  std::vector<VekMathBox> boxes;
  for (const VekMathSetOfPointsND* const track : tracks) {
    double low[2] = {HUGE_VAL, HUGE_VAL}, high[2] = {-HUGE_VAL, -HUGE_VAL};
    for (int i = 0; i < track->GetNumberOfPoints(); ++i)
      for (const int k : {0, 1}) low[k] = std::min(low[k], (*track)[i][k]), high[k] = std::max(high[k], (*track)[i][k]);
    VekMathBox& box = boxes.emplace_back();
    pair.surface[0]->GetRoughBox(VekSurLimits(low[0], low[1], high[0], high[1], pair.surface[0]->GetParamReference()),
                                 box);
    box.Inflate(pair.resolution);  // for rounding
  }
  return boxes;
}

}  // namespace

VekBordersInSpace::VekBordersInSpace(const VekSurSurPair& pair, const std::vector<VekSurSurResultCurve*>& borders)
    : pair_(pair), tracks_(GetTracks(borders)), boxes_(MeasureBoxes(pair, tracks_)) {}
