/*
 * Turns the points of an edge into arcs whose tangents come from the normals of both surfaces, and
 * measures distances to them. A search over boxes of the chords picks the nearest chord, and then
 * only the arcs around it are measured. Chord k, its box and arc k all share one number, which
 * runs from place k to place k + 1. The search among many edges works alike, with one box for each
 * edge and the exact measure for those within reach.
 */
#include "VekEdgeArcs.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "VekBlendSides.h"
#include "VekMathChord.h"
#include "VekMathSetOfPointsND.h"

// The direction of the curve just inside a chord: at the chord's end a surface may have a crease. False where the
// surfaces touch, since their normals do not tell it there.
static bool FindWay(const VekBlendSides& sides, const double* end, const double* other, const VekMathVector& chord,
                    VekMathVector& way) {
  constexpr double kInside = 1e-4, kTouching = 1e-3;
  double x[4];
  // Both pairs of parameters move a ten-thousandth of the way towards the other end, so that the
  // normals are those of the patches on which this chord lies.
  for (int c = 0; c < 4; ++c) x[c] = std::lerp(end[c], other[c], kInside);
  way = sides[0].EvalNormal(x) ^ sides[1].EvalNormal(x + 2);
  if (way.Norm() <= kTouching) return false;
  // The cross product may point either way along the curve. Taking the sign from the chord makes
  // the tangents at both its ends run from the first point to the second.
  way = way * (std::copysign(1, way * chord) / way.Norm());
  return true;
}

// From the direction at one end of a chord, that at the other end of the arc of a circle.
static VekMathVector Reflect(const VekMathVector& way, const VekMathVector& chord) {
  // Keeps the part along the chord and reverses the part across it: for a chord (2, 0, 0), the way
  // (0.6, 0.8, 0) becomes (0.6, -0.8, 0).
  return chord * (2 * (way * chord) / chord.SquareNorm()) - way;
}

// Measuring to the boxes of what is searched rounds otherwise than measuring to itself.
static double SquareReach(double distance) {
  constexpr double kForRounding = 1 + 1e-9;
  return distance * distance * kForRounding;
}

static VekBoxTree MakeBoxes(const std::vector<VekMathVector>& places) {
  std::vector<VekMathBox> boxes;
  for (size_t k = 1; k < places.size(); ++k)
    boxes.emplace_back(VekMathPoint() + places[k - 1], VekMathPoint() + places[k]);
  return VekBoxTree(boxes);
}

VekEdgeArcs::VekEdgeArcs(const VekBlendSides& sides, const VekMathSetOfPointsND& edge) : chords_({}) {
  for (int k = 0; k < edge.GetNumberOfPoints(); ++k) {
    places_.push_back(sides.EvalPoint(0, edge[k]));
    if (k == 0) continue;
    const VekMathVector &from = places_[size_t(k) - 1], &to = places_[size_t(k)], chord = to - from;
    const double straight = chord.Norm();
    VekMathVector ways[2];
    const bool areKnown[] = {FindWay(sides, edge[k - 1], edge[k], chord, ways[0]),
                             FindWay(sides, edge[k], edge[k - 1], chord, ways[1])};
    for (const int i : {0, 1})
      if (!areKnown[i] && straight > 0)
        ways[i] = areKnown[1 - i] ? Reflect(ways[1 - i], chord) : chord * (1 / straight);
    // An arc that turns by a small angle t is longer than its chord by about t * t / 24, and 1 -
    // cos t is about t * t / 2, hence the 12. A quarter turn gives 1.083 where the circle has
    // 1.111.
    const double length = straight * (1 + (1 - ways[0] * ways[1]) / 12);  // the arc of a circle
    double ends[2][3], tangents[2][3];
    from.GetCoord(ends[0]), to.GetCoord(ends[1]);
    for (const int i : {0, 1}) ways[i].GetCoord(tangents[i]);
    // Points that coincide leave a length of 0, for which 1 is put.
    arcs_.emplace_back().SetHermite(3, ends[0], tangents[0], ends[1], tangents[1], length > 0 ? length : 1);
  }
  chords_ = MakeBoxes(places_);
}

// An arc may bulge beyond its chord, so its own bounds are added to the places. `VekNearestEdge`
// would otherwise pass over an edge whose arc comes nearest.
VekMathBox VekEdgeArcs::GetBox() const {
  VekMathBox box;
  for (const VekMathVector& place : places_) box.AddInside(VekMathPoint() + place);
  for (const VekMathArc& arc : arcs_) {
    double low[3], high[3];
    for (int k = 0; k < 3; ++k) arc.Surround(k, low[k], high[k]);
    box.AddInside(VekMathPoint(low)), box.AddInside(VekMathPoint(high));
  }
  return box;
}

// The first one of those that are equally near.
size_t VekEdgeArcs::FindNearestChord(const VekMathVector& place) const {
  double least = std::numeric_limits<double>::infinity(), squareReach = least;
  size_t nearest = 0;
  chords_.VisitNear(VekMathPoint() + place, 0, chords_.GetSize() - 1, squareReach, [&](int i) {
    const auto k = static_cast<size_t>(i);
    const double distance = VekDistanceToChord(place - places_[k], places_[k + 1] - places_[k]);
    // The boxes need not come in the order of the chords, so a tie is settled by the lower number.
    if (distance < least || (distance == least && k < nearest))
      least = distance, nearest = k, squareReach = SquareReach(least);
    return true;
  });
  return nearest;
}

double VekEdgeArcs::MeasureSquare(const VekMathVector& place, double behind) const {
  const size_t nearest = FindNearestChord(place);
  // The nearest place may lie beside the end of the nearest chord.
  double x[3], there[3], way[3], square = std::numeric_limits<double>::infinity();
  place.GetCoord(x);
  // The nearest chord and its neighbours are measured: 4, 5 and 6 for number 5, but only 0 and 1
  // for number 0.
  for (size_t k = std::max<size_t>(nearest, 1) - 1; k < std::min(nearest + 2, arcs_.size()); ++k) {
    const double at = arcs_[k].Nearest(x);
    arcs_[k].Point(at, there), arcs_[k].Tangent(at, way);
    const VekMathVector from = place - VekMathVector(there);
    // Only the two outer ends of the whole edge count, not the joints between arcs. With `behind`
    // = 0.5, a place 4 across and 3 behind along a unit tangent gets 25 + 1.5.
    const bool isEnd = (k == 0 && at == 0) || (k + 1 == arcs_.size() && at == arcs_[k].length);
    square = std::min(square, from * from + (isEnd ? behind * std::fabs(from * VekMathVector(way)) : 0));
  }
  return square;
}

VekNearestEdge::VekNearestEdge(const std::vector<VekEdgeArcs>& edges) : edges_(edges), boxes_({}) {
  std::vector<VekMathBox> boxes;
  for (const VekEdgeArcs& edge : edges) boxes.push_back(edge.GetBox());
  boxes_ = VekBoxTree(boxes);
}

size_t VekNearestEdge::Find(const VekMathVector& place, double slack) const {
  double least = std::numeric_limits<double>::infinity(), squareReach = least;
  std::vector<std::pair<size_t, double>> near;
  boxes_.VisitNear(VekMathPoint() + place, 0, boxes_.GetSize() - 1, squareReach, [&](int i) {
    const double distance = edges_[static_cast<size_t>(i)].Measure(place);
    near.emplace_back(i, distance);
    // The reach includes the slack, or an edge with a lower number that is slightly farther might
    // not be visited.
    if (distance < least) least = distance, squareReach = SquareReach(least + slack);
    return true;
  });
  size_t first = edges_.size() - 1;
  // The least distance may have fallen since a candidate was noted, so all are compared with the
  // final one. With a slack of 0.1, edge 3 at 2.0 wins over edge 7 at 1.95.
  for (const auto& [i, distance] : near)
    if (distance <= least + slack) first = std::min(first, i);
  return first;
}
