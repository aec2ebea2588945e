/*
 * Keeps, for squares of moves, the parts of an outline that may newly lie in the other body, so
 * that similar moves share the work. Narrow goes down from a large square to ever smaller ones
 * around a move and lets Keep thin out the list of the square above. Keep judges a line as a whole
 * through OverlapsAsBefore and halves the chords of a curve until they are small enough. The lists
 * stay in squares_ for later moves, and kept_ counts their parts to bound the memory.
 */
#include "VekClash2DSuspects.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>

#include "VekClash2DContext.h"
#include "VekClashBody.h"

// Squares of moves, of about the length of this one, are cut into quarters down to a part of it, as long as this rules
// out much.
const std::vector<VekClash2DSuspects::Part>* VekClash2DSuspects::Narrow(const VekMathVector2D& way) {
  constexpr size_t kFew = 8, kMostKept = 1000000;
  constexpr double kSmallest = 1. / 256, kMuch = 0.75;
  const std::vector<Part>* few = nullptr;
  const double longest = std::max(std::fabs(way[0]), std::fabs(way[1]));
  if (!(longest > 0) || stretches_.GetStretches().size() <= kFew) return few;
  // This has to come before any list is taken from the map, as it would leave few pointing to
  // nothing. Adding squares later does not move the lists.
  if (kept_ > kMostKept) squares_.clear(), kept_ = 0;
  const double smallest = std::max(kSmallest * longest, -depth_);
  VekMathVector2D middle;
  // Sizes are powers of two, so that moves close to each other arrive at exactly the same keys.
  // For a longest part of 3 the halves are 2, 1, 0.5 and so on.
  for (double half = std::exp2(std::ceil(std::log2(longest))) / 2; half > smallest; half /= 2) {
    middle += VekMathVector2D(way[0] < middle[0] ? -half : half, way[1] < middle[1] ? -half : half);
    const std::array<double, 3> key = {middle[0], middle[1], half};
    const auto [found, isNew] = squares_.try_emplace(key);
    // A first move in a large square only leaves an empty entry, and the caller walks the whole
    // tree. The list is made when a second move asks for it.
    if (isNew && !few) break;
    const size_t before = few ? few->size() : SIZE_MAX;
    const bool isMade = !found->second;
    // A square lies within the one above it, so the list of that one holds all that matters here.
    // The radius is half the diagonal.
    if (isMade) found->second = Keep(few, middle, std::hypot(half, half)), kept_ += found->second->size();
    few = &*found->second;
    const bool isMuch = static_cast<double>(few->size()) <= kMuch * static_cast<double>(before);
    // From 100 parts, 80 left are too many to go on and 70 are few enough. This stops only the
    // call that made the list: the next one goes a square deeper.
    if (few->size() <= kFew || (isMade && !isMuch)) break;
  }
  return few;
}

// What may lie there after any move within a radius. `parts`: of which; null: all.
std::vector<VekClash2DSuspects::Part> VekClash2DSuspects::Keep(const std::vector<Part>* parts,
                                                               const VekMathVector2D& way, double radius) const {
  std::vector<Part> kept;
  // A line is looked at as a whole, and may have thousands of stretches, which follow each other.
  const VekClashEdge* line = nullptr;
  bool isLineKept = false;
  const auto keep = [&](const Part& part) {
    const VekClashEdge* const edge = part.chord.edge;
    if (edge->GetType() != VekClashEdge::Line) return Keep(part, way, radius, kept);
    // Another move of the square may take a place deeper by up to the radius, so the depth asked
    // for shrinks by it.
    if (!stretches_.MayReach(part.stretch, way, other_, depth_ - radius)) return;
    // The answer for a line holds for all its stretches and is worked out once, as long as they
    // follow each other in the list.
    if (line != edge) line = edge, isLineKept = !OverlapsAsBefore(*edge, way, radius);
    if (isLineKept) kept.push_back(part);
  };
  if (parts) {
    for (const Part& part : *parts) keep(part);
    return kept;
  }
  for (size_t i = 0; i < stretches_.GetStretches().size(); ++i) {
    const Stretch& one = stretches_.GetStretches()[i];
    for (const VekClashEdge::Chord& chord : one.edge->GetChords(one.low, one.high)) keep({i, chord});
  }
  return kept;
}

// As long as no end of the line and no corner meets the other outline, both cross each other as they do after this
// move.
bool VekClash2DSuspects::OverlapsAsBefore(const VekClashEdge& line, const VekMathVector2D& way, double radius) const {
  const double near = other_.GetContext().tolerance->Epsg(), reach = radius - depth_, low = line.GetLow(),
               high = line.GetHigh();
  const auto lies = [&](const VekMathPoint2D& place) {
    return other_.IsInMatter(place) && !other_.IsNearLoop(place, near);
  };
  // An end that lay well inside before may stay there. Any other must keep clear of the other body
  // after all these moves.
  for (const double end : {low, high}) {
    const VekMathPoint2D place = line.EvalPoint2D(end);
    if (!lies(place) && (other_.IsInMatter(place + way) || other_.MayBeNearLoop(place + way, reach))) return false;
  }
  const std::vector<double> before = VekClash2DStretches::GetCrossings({&line, low, high}, {0, 0}, other_);
  // Where the line crossed the outline before, it must not come near it again, or a crossing could
  // pass over that place within the radius.
  for (const double t : before)
    if (other_.MayBeNearLoop(line.EvalPoint2D(t) + way, reach)) return false;
  const VekMathPoint2D middle = line.EvalPoint2D(std::midpoint(low, high)) + way;
  const double around = 0.5 * line.GetLength() + reach, square = around * around;
  bool isMet = false;
  other_.GetEdgeBoxes().VisitNear(
      VekMathPoint(middle[0], middle[1], 0), 0, other_.GetNumberOfEdges() - 1, square, [&](int i) {
        const VekClashEdge& next = *other_.GetEdges()[static_cast<size_t>(i)];
        const VekMathPoint2D corner = next.EvalPoint2D(next.GetFrom()) - way;
        // The corner is moved back instead of the line moved forward. Curves count as met at once,
        // since only corners between lines are measured here.
        isMet = next.GetType() != VekClashEdge::Line ||
                corner.DistanceTo(line.EvalPoint2D(line.GetNearestOnLine(corner, low, high))) <= reach;
        return !isMet;
      });
  if (isMet) return false;
  std::vector<double> ends = VekClash2DStretches::GetCrossings({&line, low, high}, way, other_);
  ends.insert(ends.begin(), low), ends.push_back(high);
  for (size_t i = 0; i + 1 < ends.size(); ++i) {
    const VekMathPoint2D place = line.EvalPoint2D(std::midpoint(ends[i], ends[i + 1]));
    const auto next = std::ranges::upper_bound(before, ends[i]);
    // A piece inside after the move is nothing new if it holds a former crossing or if its middle
    // lay inside before. A piece from 2 to 5 passes with a former crossing at 3.
    if (other_.IsInMatter(place + way) && !(next != before.end() && *next < ends[i + 1]) && !lies(place)) return false;
  }
  return true;
}

void VekClash2DSuspects::Keep(const Part& part, const VekMathVector2D& way, double radius,
                              std::vector<Part>& kept) const {
  const VekClashEdge::Chord& chord = part.chord;
  const VekMathVector2D half = 0.5 * (chord.ends[1] - chord.ends[0]);
  const VekMathPoint2D middle = chord.ends[0] + half;
  const double size = half.Norm() + chord.beside, reach = std::max(0.0, size - depth_);
  if (!other_.MayBeNearLoop(middle + way, reach + radius, VekClash2DStretches::kSlack * radius) &&
      !other_.IsInMatter(middle + way))
    return;
  // What lay wholly inside before is no news and drops out.
  if (!other_.MayBeNearLoop(middle, reach, VekClash2DStretches::kSlack * radius) && other_.IsInMatter(middle)) return;
  // Parts much smaller than the square would not rule out more, so halving ends here.
  if (size < std::max(radius, -depth_)) return kept.push_back(part);
  // Both halves keep the number of their stretch and stay next to each other, which VisitStretches
  // needs to visit each stretch once.
  for (const VekClashEdge::Chord& one : chord.Halve()) Keep({part.stretch, one}, way, radius, kept);
}
