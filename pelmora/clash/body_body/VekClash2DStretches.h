#pragma once

#include <algorithm>
#include <numeric>
#include <optional>
#include <vector>

#include "VekClash2DContext.h"
#include "VekClashBody.h"

// Stretches of the outline of a body, and above them a tree of the circles around them. It finds those that reach into
// another body after a move without looking at all of them.
class VekClash2DStretches {
 public:
  struct Stretch {
    const VekClashEdge* edge;
    double low, high;
    bool isCut[2] = {false, false};  // whether the other outline crosses the low and the high end
    VekMathPoint2D ends[2] = {};     // known to stretches with a tree
  };
  static constexpr double kSlack = 0.25;  // of a reach: a rough answer comes sooner
  explicit VekClash2DStretches(const std::vector<Stretch>& stretches);
  static std::vector<Stretch> GetAll(const VekClashBody& body);
  // Those of some edges that do not lie inside the other body.
  static std::vector<Stretch> GetOutside(const VekClashBody& own, const std::vector<int>& edges,
                                         const VekClashBody& other);
  // Where a stretch that was moved crosses the other outline, in order. Only lines know, and only of lines and circles.
  // `slack`: how far beside the end of a line it may be.
  static std::vector<double> GetCrossings(const Stretch& stretch, const VekMathVector2D& way, const VekClashBody& other,
                                          double slack = 0);

  const std::vector<Stretch>& GetStretches() const { return stretches_; }
  // Whether the next function would visit the one with this number.
  bool MayReach(size_t number, const VekMathVector2D& way, const VekClashBody& other, double depth) const {
    return MayReach(circles_[leaves_ + number], way, other, depth);
  }

  // Calls visit(stretch) for those that may have a place deeper than this in the other body after they moved. Returns
  // whether `visit` returned true, which ends the walk.
  template <class Visit>
  bool FindWhere(const VekMathVector2D& way, const VekClashBody& other, double depth, const Visit& visit) const {
    return Walk(1, way, other, depth, 0, visit);
  }
  // Looks along a curve that was moved for a place that passes `test(t)`: ever closer where it may lie deeper than this
  // in the other body, until it is straight in between. Then `testStraight(low, high)` decides. `isNew`: leaves out
  // what lay inside before.
  template <class Test, class TestStraight>
  static bool FindOnCurve(const Stretch& stretch, const VekMathVector2D& way, const VekClashBody& other, double depth,
                          bool isNew, const Test& test, const TestStraight& testStraight);
  // The end of a stretch that lies farthest in a direction.
  VekMathPoint2D GetFarthest(const VekMathVector2D& direction) const;
  // A place that lies deeper. Not each one is found, fewest when it must lie deeper than the tolerance.
  std::optional<VekMathPoint2D> FindInside(const VekMathVector2D& way, const VekClashBody& other, double depth) const;
  // The same for a place beside the stretches, as deep in their own body. Only such places refute moves that lay
  // outlines upon each other: gears take half as long again without them.
  std::optional<VekMathPoint2D> FindBesideInside(const VekMathVector2D& way, const VekClashBody& other,
                                                 double depth) const;

 private:
  struct Circle {
    VekMathPoint2D middle;
    double radius = -1;  // around nothing
  };
  static bool MayReach(const Circle& circle, const VekMathVector2D& way, const VekClashBody& other, double depth);
  // Of stretches in a circle smaller than `small`, one is visited.
  template <class Visit>
  bool Walk(size_t node, const VekMathVector2D& way, const VekClashBody& other, double depth, double small,
            const Visit& visit) const {
    if (circles_[node].radius < 0 || !MayReach(circles_[node], way, other, depth)) return false;
    if (circles_[node].radius < small)
      while (node < leaves_) node *= 2;
    if (node >= leaves_) return visit(stretches_[node - leaves_]);
    return Walk(2 * node, way, other, depth, small, visit) || Walk(2 * node + 1, way, other, depth, small, visit);
  }

  std::vector<Stretch> stretches_;
  size_t leaves_ = 1;
  std::vector<Circle> circles_;  // node 1 is the root, node i has the children 2i and 2i + 1
};

template <class Test, class TestStraight>
bool VekClash2DStretches::FindOnCurve(const Stretch& stretch, const VekMathVector2D& way, const VekClashBody& other,
                                      double depth, bool isNew, const Test& test, const TestStraight& testStraight) {
  const double straight = other.GetContext().GetReach();
  std::vector<VekClashEdge::Chord> open = stretch.edge->GetChords(stretch.low, stretch.high);
  while (!open.empty()) {
    const VekClashEdge::Chord chord = open.back();
    open.pop_back();
    const VekMathVector2D half = 0.5 * (chord.ends[1] - chord.ends[0]);
    const VekMathPoint2D middle = chord.ends[0] + half;
    const double reach = std::max(0.0, half.Norm() + chord.beside - depth);
    if (!other.MayBeNearLoop(middle + way, reach, kSlack * reach) && !other.IsInMatter(middle + way)) continue;
    if (isNew && !other.MayBeNearLoop(middle, reach, kSlack * reach) && other.IsInMatter(middle)) continue;
    if (test(std::midpoint(chord.t[0], chord.t[1]))) return true;
    if (chord.beside > straight) {
      const auto halves = chord.Halve();
      open.insert(open.end(), halves.begin(), halves.end());
    } else if (testStraight(chord.t[0], chord.t[1])) {
      return true;
    }
  }
  return false;
}
