/*
 * Finds where two edges meet, either at single points or along stretches where they run together,
 * and appends the results to the caller's list of crossings. Lines and circles are solved
 * directly: stretches come first, then candidate points and edge ends are tested against the
 * reach. A pair with a general curve goes to a library intersection instead, after long curves
 * have been narrowed to the arcs near the other edge. That intersection object and the arc boxes
 * are kept between calls, so one intersector carries state from pair to pair.
 */
#include "VekClash2DIntersector.h"

#include <algorithm>
#include <cmath>

#include "VekArcStretches.h"
#include "VekBoxTree.h"
#include "VekClash2DContext.h"
#include "VekClashBody.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

VekClash2DIntersector::VekClash2DIntersector(const VekClash2DContext& context) : context_(context) {}
VekClash2DIntersector::~VekClash2DIntersector() = default;

namespace {

// Room for two points is enough, since two distinct lines or circles have no more in common. Add
// does not check the bound.
struct Candidates {
  VekMathPoint2D points[2];
  int n = 0;
  void Add(const VekMathPoint2D& point) { points[n++] = point; }
};

// The limits of the edge are passed along, so the result is a parameter for the edge itself and
// not for the unlimited curve.
double GetNearest(const VekClashEdge& edge, const VekMathPoint2D& point) {
  return edge.GetType() == VekClashEdge::Line ? edge.GetNearestOnLine(point, edge.GetLow(), edge.GetHigh())
                                              : edge.GetNearestOnCircle(point, edge.GetLow(), edge.GetHigh());
}

// The common points of the unlimited curves. Circles that miss the other curve by less than `reach` touch it.
Candidates IntersectLines(const VekClashEdge& a, const VekClashEdge& b) {
  Candidates found;
  // The cross product of the directions is zero for parallel lines, which then give no candidate.
  // Lines that overlap are handled by FindStretches and by the tests of the edge ends.
  const double sine = a.GetDirection() ^ b.GetDirection();
  if (sine != 0) found.Add(a.EvalPoint2D(((b.GetOrigin() - a.GetOrigin()) ^ b.GetDirection()) / sine));
  return found;
}

Candidates IntersectLineCircle(const VekClashEdge& line, const VekClashEdge& circle, double reach) {
  Candidates found;
  const VekMathDirection2D along(line.GetDirection());
  const VekMathVector2D toCentre = circle.GetOrigin() - line.GetOrigin();
  // The foot of the perpendicular from the centre is the middle of the chord, or the point of
  // contact when the line just misses the circle.
  const VekMathPoint2D foot = line.GetOrigin() + (toCentre * along) * along;
  const double distance = std::fabs(along ^ toCentre), radius = circle.GetRadius();
  if (distance >= radius) {
    if (distance <= radius + reach) found.Add(foot);
    return found;
  }
  // Half the chord by Pythagoras, factored to lose less precision when the line is almost tangent.
  // Radius 5 and distance 3 give sqrt(2 * 8) = 4.
  const double half = std::sqrt((radius - distance) * (radius + distance));
  found.Add(foot - half * along), found.Add(foot + half * along);
  return found;
}

Candidates IntersectCircles(const VekClashEdge& a, const VekClashEdge& b, double reach) {
  Candidates found;
  const VekMathVector2D between = b.GetOrigin() - a.GetOrigin();
  const double d = between.Norm(), r = a.GetRadius(), s = b.GetRadius();
  // Concentric circles have no direction between their centres to divide by, and no isolated
  // common points either.
  if (d == 0) return found;
  const VekMathVector2D along = between / d;
  // The first term is positive when the circles lie apart, the second when one lies inside the
  // other. Radii 5 and 2 with d = 1 give max(-6, 2) = 2, a gap of 2 inside the larger circle.
  const double gap = std::max(d - (r + s), std::fabs(r - s) - d);
  if (gap >= 0) {
    const bool isInB = d + r <= s;  // then the contact lies away from the centre of b
    if (gap <= reach) found.Add(a.GetOrigin() + (isInB ? -r : r) * along);
    return found;
  }
  // Here x is the distance from the centre of a to the common chord and y half that chord. Radii 5
  // and 5 with d = 6 give x = 3 and y = 4. The max keeps rounding from producing the root of a
  // negative number.
  const double x = (d * d + (r - s) * (r + s)) / (2 * d), y = std::sqrt(std::max(0.0, (r - x) * (r + x)));
  const VekMathVector2D side(-along[1], along[0]);
  found.Add(a.GetOrigin() + x * along - y * side), found.Add(a.GetOrigin() + x * along + y * side);
  return found;
}

// Directions that differ by less may belong to edges that run together: short ones stay within the reach of each other.
constexpr double kParallelSine = 0.1;

// Returns whether two edges may stay within the reach of each other along a stretch.
bool MayRunTogether(const VekClashEdge& a, const VekClashEdge& b, double reach) {
  const bool isLine[2] = {a.GetType() == VekClashEdge::Line, b.GetType() == VekClashEdge::Line};
  if (isLine[0] && isLine[1]) return a.GetDirection().IsParallel(b.GetDirection(), kParallelSine);
  // Two arcs stay close everywhere if their centres and radii together differ by no more than the
  // reach.
  if (!isLine[0] && !isLine[1] &&
      a.GetOrigin().DistanceTo(b.GetOrigin()) + std::fabs(a.GetRadius() - b.GetRadius()) <= reach)
    return true;
  const auto isStraight = [reach](const VekClashEdge& edge) {  // almost its chord
    const double angle = edge.GetType() == VekClashEdge::Line ? 0 : edge.GetLength() / edge.GetRadius();
    // The height of an arc over its chord is about radius * angle² / 8. Radius 100 and angle 0.1
    // give 0.125, which has to be within the reach for the arc to pass as straight.
    return angle < 1 && edge.GetRadius() * angle * angle / 8 <= reach;
  };
  return isStraight(a) && isStraight(b);
}

}  // namespace

void VekClash2DIntersector::IntersectEdges(const VekClashEdge& a, const VekClashEdge& b,
                                           std::vector<VekClash2DCrossing>& found) {
  const double reach = context_.GetReach(), merge = context_.GetMergeDistance();
  const auto first = a.GetType(), second = b.GetType();
  if (first == VekClashEdge::General || second == VekClashEdge::General) return IntersectGeneric(a, b, found);
  // The list may already hold crossings of other pairs, so only entries from this index on belong
  // to a and b. An index stays valid when the vector grows, where an iterator would not.
  const auto before = static_cast<std::ptrdiff_t>(found.size());
  if (MayRunTogether(a, b, reach)) FindStretches(a, b, found);
  const bool runsTogether = static_cast<std::ptrdiff_t>(found.size()) > before;
  // Lines that share a stretch have no further meeting, whereas arcs may still cross somewhere
  // else.
  if (runsTogether && first == VekClashEdge::Line && second == VekClashEdge::Line) return;
  const Candidates candidates = first == VekClashEdge::Line && second == VekClashEdge::Line ? IntersectLines(a, b)
                                : first == VekClashEdge::Line  ? IntersectLineCircle(a, b, reach)
                                : second == VekClashEdge::Line ? IntersectLineCircle(b, a, reach)
                                                               : IntersectCircles(a, b, reach);

  // Where arcs run together, their ends are no separate meetings.
  const auto isKnown = [&](double onA) {
    // The merge distance is a length, so dividing by the speed turns it into a parameter
    // difference on a.
    const double near = merge / a.GetSpeed();
    return std::any_of(found.begin() + before, found.end(), [&](const VekClash2DCrossing& one) {
      return onA >= std::min(one.t[0], one.u[0]) - near && onA <= std::max(one.t[0], one.u[0]) + near;
    });
  };
  std::vector<Meeting> meetings;
  const auto add = [&](double onA, double onB) {
    const VekMathPoint2D pointA = a.EvalPoint2D(onA), pointB = b.EvalPoint2D(onB);
    // Snapping to the limits of the edges can pull the two points apart, so the distance is tested
    // afterwards. This rejects candidates of the unlimited curves that lie outside an edge.
    if (pointA.DistanceTo(pointB) > reach || isKnown(onA)) return;
    for (const Meeting& one : meetings)
      if (a.EvalPoint2D(one.a).DistanceTo(pointA) <= merge && b.EvalPoint2D(one.b).DistanceTo(pointB) <= merge) return;
    meetings.push_back({onA, onB});
  };
  // Computed intersections are added before the edge ends, so an end close to one of them is
  // dropped as a duplicate and the more exact point stays.
  for (int i = 0; i < candidates.n; ++i) add(GetNearest(a, candidates.points[i]), GetNearest(b, candidates.points[i]));
  for (const double end : {a.GetLow(), a.GetHigh()}) add(end, GetNearest(b, a.EvalPoint2D(end)));
  for (const double end : {b.GetLow(), b.GetHigh()}) add(GetNearest(a, b.EvalPoint2D(end)), end);
  for (const Meeting& one : meetings) found.emplace_back(a, one.a, b, one.b);
}

// The ends of both edges are the only places where they can part or join, within the resolution.
void VekClash2DIntersector::FindStretches(const VekClashEdge& a, const VekClashEdge& b,
                                          std::vector<VekClash2DCrossing>& found) const {
  // Both ends of b are projected onto a, which cuts a into at most three intervals. For a from 0
  // to 10 and b projected to 4 and 15, held at the limit 10, the intervals are 0 to 4, 4 to 10 and
  // an empty one that is skipped below.
  double ends[4] = {a.GetLow(), GetNearest(a, b.EvalPoint2D(b.GetLow())), GetNearest(a, b.EvalPoint2D(b.GetHigh())),
                    a.GetHigh()};
  std::sort(ends, ends + 4);
  const auto isNear = [&](double t) {
    const VekMathPoint2D point = a.EvalPoint2D(t);
    return point.DistanceTo(b.EvalPoint2D(GetNearest(b, point))) <= context_.GetReach();
  };
  for (int i = 0; i < 3; ++i) {
    const double middle = 0.5 * (ends[i] + ends[i + 1]), half = ends[i + 1] - middle;
    if (2 * half * a.GetSpeed() <= context_.GetMergeDistance()) continue;
    if (!isNear(middle) || !isNear(ends[i]) || !isNear(ends[i + 1])) continue;
    const double onB = GetNearest(b, a.EvalPoint2D(middle));
    const VekMathVector2D alongA = a.EvalTangent2D(middle), alongB = b.EvalTangent2D(onB);
    // Nearness alone is not enough: short edges that cross at a steep angle also stay within
    // reach, but they meet at a point.
    if (!alongA.IsParallel(alongB, kParallelSine)) continue;
    // Equal lengths on both edges are converted through their speeds. With half = 3, speed 2 on a
    // and speed 4 on b, this gives 1.5. The sign is negative when b runs the other way, so the
    // stretch on b may go from high to low.
    const double halfOnB = (alongA * alongB > 0 ? half : -half) * a.GetSpeed() / b.GetSpeed();
    found.emplace_back(a, ends[i], ends[i + 1], b, std::clamp(onB - halfOnB, b.GetLow(), b.GetHigh()),
                       std::clamp(onB + halfOnB, b.GetLow(), b.GetHigh()));
  }
}

struct VekClash2DIntersector::Arcs {
  std::vector<VekArcStretch> stretches;
  VekBoxTree boxes;
};

// Where the limits of a curve end inside the edge afterwards, it lies farther from the other edge than they can meet.
bool VekClash2DIntersector::Narrow(const VekClashEdge& edge, const VekClashEdge& other, VekCrvLimits& limits) {
  constexpr int kFew = 16;
  const VekPCurve& curve = *edge.GetTransformedPCurve();
  if (edge.GetType() != VekClashEdge::General || curve.GetNumberOfArcs() <= kFew) return true;
  // The arcs are cached under the address of the edge and built from the limits of the first call.
  // The limits passed in must therefore cover the whole edge, and the edge must stay where it is
  // while this object is used.
  std::unique_ptr<Arcs>& arcs = arcs_[&edge];
  if (!arcs) {
    std::vector<VekArcStretch> stretches = VekGetArcStretchesUV(&curve, limits);
    std::vector<VekMathBox> boxes;
    for (const VekArcStretch& one : stretches) boxes.push_back(one.box);
    arcs.reset(new Arcs{std::move(stretches), VekBoxTree(boxes)});
  }
  const int all = arcs->boxes.GetSize(), place = other.GetIndex();
  // Start values that leave first > last if no pair is found.
  int first = all, last = -1;
  for (const VekBoxTree::Pair& pair : VekBoxTree::FindNear(
           {arcs->boxes, 0, all - 1}, {other.GetBody().GetEdgeBoxes(), place, place}, 2 * context_.GetReach()))
    first = std::min(first, pair.first), last = std::max(last, pair.first);
  if (first > last) return false;
  const VekArcStretch &from = arcs->stretches[static_cast<size_t>(first)],
                      &to = arcs->stretches[static_cast<size_t>(last)];
  // An end is moved only if arcs are cut off there. If arcs 12 to 15 of 40 are near, both limits
  // change; if arcs 0 to 15 are, the low limit stays as it was.
  limits = VekCrvLimits(first > 0 ? curve.CreateParam(from.low, from.arc) : limits.GetLow(),
                        last + 1 < all ? curve.CreateParam(to.high, to.arc) : limits.GetHigh());
  return true;
}

void VekClash2DIntersector::IntersectGeneric(const VekClashEdge& a, const VekClashEdge& b,
                                             std::vector<VekClash2DCrossing>& found) {
  const VekClashEdge* const edges[2] = {&a, &b};
  const VekPCurve* curves[2];
  VekCrvLimits limits[2];
  for (int k = 0; k < 2; ++k) {
    curves[k] = edges[k]->GetTransformedPCurve();
    if (!curves[k]) return;
    const double from = edges[k]->ToPlaced(edges[k]->GetFrom()), to = edges[k]->ToPlaced(edges[k]->GetTo());
    // The placed parameters may come in descending order, so they are sorted before they become
    // limits.
    limits[k].SetExtremities(std::min(from, to), std::max(from, to), curves[k]->GetParamReference());
    if (!Narrow(*edges[k], *edges[1 - k], limits[k])) return;
  }
  // The intersection object is created once and later only given new curves and limits. The
  // tolerances are set at creation and stay the same for later pairs.
  if (!generic_) {
    generic_ = std::make_unique<VekIntersectionPCrvPCrv>(context_.copies, context_.configuration.Get(), curves[0],
                                                         limits[0], curves[1], limits[1]);
    generic_->SetTangentialTolerance(context_.GetReach());
    generic_->SetExtremityTol(context_.GetReach() / 2);
  } else {
    generic_->SetPCurves(curves[0], limits[0], curves[1], limits[1]);
  }
  generic_->Run();
  const auto convert = [&](int k, const VekCrvParam& param) {
    // Converts back to the parameter of the edge and clamps it, since the result can lie slightly
    // beyond the limits.
    return std::clamp(edges[k]->FromPlaced(param.GetParam()), edges[k]->GetLow(), edges[k]->GetHigh());
  };
  VekCrvParam at[2], end[2];
  const auto before = static_cast<std::ptrdiff_t>(found.size());
  generic_->BeginningPoint();
  while (generic_->NextPoint()) {
    for (int k = 0; k < 2; ++k) generic_->GetCurveParam(curves[k], at[k], k + 1);
    const VekClash2DCrossing next(a, convert(0, at[0]), b, convert(1, at[1]));
    // Where a closed curve starts, it meets the other one at both its ends.
    if (std::none_of(found.begin() + before, found.end(), [&](const VekClash2DCrossing& one) {
          return one.point.DistanceTo(next.point) <= context_.GetMergeDistance();
        }))
      found.push_back(next);
  }
  generic_->BeginningConfusion();
  // Stretches where the curves coincide come from a separate iteration and are added with a start
  // and an end parameter on each edge.
  while (generic_->NextConfusion()) {
    for (int k = 0; k < 2; ++k) {
      generic_->GetStartConfusionParam(curves[k], at[k], k + 1);
      generic_->GetEndConfusionParam(curves[k], end[k], k + 1);
    }
    found.emplace_back(a, convert(0, at[0]), convert(0, end[0]), b, convert(1, at[1]), convert(1, end[1]));
  }
}
