#include "VekClash2DSuspects.h"

#include <algorithm>
#include <cmath>

#include "VekClashBody.h"

// A square of moves is cut into quarters for the second move from it, down to a part of their length.
const std::vector<VekClashEdge::Chord>* VekClash2DSuspects::Narrow(const VekMathVector2D& way) {
  constexpr size_t kFew = 8, kMostKept = 1000000;
  constexpr double kSmallest = 1. / 64;
  const std::vector<VekClashEdge::Chord>* few = nullptr;
  const double longest = std::max(std::fabs(way[0]), std::fabs(way[1]));
  if (!(longest > 0) || stretches_.GetStretches().size() <= kFew) return few;
  if (kept_ > kMostKept) squares_.clear(), kept_ = 0;
  VekMathVector2D middle;
  for (double half = std::exp2(std::ceil(std::log2(longest))) / 2; half > kSmallest * longest; half /= 2) {
    middle += VekMathVector2D(way[0] < middle[0] ? -half : half, way[1] < middle[1] ? -half : half);
    const auto [found, isNew] = squares_.try_emplace({middle[0], middle[1], half});
    if (isNew) break;
    std::optional<std::vector<VekClashEdge::Chord>>& here = found->second;
    if (!here) {
      here.emplace();
      const double radius = std::hypot(half, half);
      if (few)
        for (const VekClashEdge::Chord& part : *few) Keep(part, middle, radius, *here);
      else
        for (const VekClash2DStretches::Stretch& one : stretches_.GetStretches()) {
          const bool isLine = one.edge->GetType() == VekClashEdge::Line;
          for (const VekClashEdge::Chord& part :
               one.edge->GetChords(isLine ? one.edge->GetLow() : one.low, isLine ? one.edge->GetHigh() : one.high))
            Keep(part, middle, radius, *here);
        }
      kept_ += here->size();
    }
    few = &*here;
    if (few->size() <= kFew) break;
  }
  return few;
}

void VekClash2DSuspects::Keep(const VekClashEdge::Chord& part, const VekMathVector2D& way, double radius,
                              std::vector<VekClashEdge::Chord>& kept) const {
  constexpr double kSlack = 0.25;
  const VekMathVector2D half = 0.5 * (part.ends[1] - part.ends[0]);
  const VekMathPoint2D middle = part.ends[0] + half;
  const double size = half.Norm() + part.beside, reach = std::max(0.0, size - depth_);
  if (!other_.MayBeNearLoop(middle + way, reach + radius, kSlack * radius) && !other_.IsInMatter(middle + way)) return;
  if (!other_.MayBeNearLoop(middle, reach, kSlack * radius) && other_.IsInMatter(middle)) return;
  if (size < radius) return kept.push_back(part);
  const size_t before = kept.size();
  for (const VekClashEdge::Chord& one : part.Halve()) Keep(one, way, radius, kept);
  if (part.edge->GetType() == VekClashEdge::Line && kept.size() > before) kept.resize(before), kept.push_back(part);
}
