/*
 * Finds the curves that may run through a place without comparing it with all of them. Each curve
 * gets a box in the four unknowns, wide enough for its later parts, and the boxes are kept in a
 * few trees that AddNew brings up to date at each question. FindThrough adds curves with an end
 * near by in space. VekPassesThrough decides for a single curve.
 */
#include "VekCurvesByPlace.h"

#include "VekMathSetOfPointsND.h"
#include "VekSurSurPair.h"

void VekCurvesByPlace::Reach::Join(const Reach& other) {
  for (int k = 0; k < 4; ++k) low[k] = std::min(low[k], other.low[k]), high[k] = std::max(high[k], other.high[k]);
}

bool VekCurvesByPlace::Reach::Holds(const double* uvrs) const {
  for (int k = 0; k < 4; ++k)
    if (uvrs[k] < low[k] || uvrs[k] > high[k]) return false;
  return true;
}

VekCurvesByPlace::Reach VekCurvesByPlace::Measure(VekSurSurResultCurve& curve) {
  constexpr double kForParts = 4;  // a cut may lie beside the chords, and the parts reach as far from there again
  const VekMathSetOfPointsND& track = *curve.GetDefinitionPoints();
  const VekSurSurPair& pair = curve.GetPair();
  const double margin = kForParts * pair.GetReachOfTrack(track);
  Reach reach;
  for (int k = 0; k < 4; ++k) {
    reach.low[k] = 1e300, reach.high[k] = -1e300;
    for (int i = 0; i < track.GetNumberOfPoints(); ++i)
      reach.low[k] = std::min(reach.low[k], track[i][k]), reach.high[k] = std::max(reach.high[k], track[i][k]);
    // The margin is a length; divided by the speed it becomes a step of the parameter: 0.2 at
    // speed 10 widens the box by 0.02.
    reach.low[k] -= margin / pair.speed[k], reach.high[k] += margin / pair.speed[k];
  }
  return reach;
}

std::vector<size_t> VekCurvesByPlace::FindThrough(const double* uvrs, const VekMathPoint& point) {
  std::vector<size_t> found = Find([&](const Reach& reach) { return reach.Holds(uvrs); });
  if (curves_.empty()) return found;
  // Ends are stored in pairs, so that end / 2 is the rank of the curve: ends 6 and 7 belong to
  // curve 3.
  for (; ends_.GetSize() < 2 * curves_.size();) {
    VekMathPoint start, end;
    curves_[ends_.GetSize() / 2]->GetExtremityPoints3D(start, end);
    ends_.Add(start), ends_.Add(end);
  }
  constexpr double kNear = 10;  // in resolutions: surely another place
  ends_.VisitNear(point, kNear * curves_[0]->GetPair().resolution, [&](size_t end) { found.push_back(end / 2); });
  // A curve may have come in by its box and by both ends.
  std::ranges::sort(found);
  found.erase(std::unique(found.begin(), found.end()), found.end());
  return found;
}

void VekCurvesByPlace::AddNew() {
  while (reaches_.size() < curves_.size()) {
    // This works like binary counting: one tree of 1 after the first curve, then 2, then 2 and 1,
    // then 4, then 4 and 1.
    size_t first = reaches_.size();
    reaches_.push_back(Measure(*curves_[first].Get()));
    // Trees are joined when they are about equally large, so that there are few, and a curve changes its tree seldom.
    while (!trees_.empty() && trees_.back().tree.GetSize() <= reaches_.size() - first)
      first = trees_.back().first, trees_.pop_back();
    trees_.push_back(
        {first, VekBoundTree<Reach>({reaches_.begin() + static_cast<std::ptrdiff_t>(first), reaches_.end()})});
  }
}

bool VekPassesThrough(VekSurSurResultCurve& curve, const double* x, int firstSeam) {
  if (curve.IsContaining(x) == 2) return true;
  for (int k = firstSeam; k < 4; ++k) {
    double other[4];
    std::copy_n(x, 4, other);
    // Going on with k + 1 tries each combination of seams once, so there are at most 16 places.
    if (curve.GetPair().CrossSeam(k, other) && VekPassesThrough(curve, other, k + 1)) return true;
  }
  return false;
}
