/*
 * Keeps stretches of body edges in a binary tree of circles and answers questions about them, such
 * as which end lies farthest in a direction or whether a place gets deep into another body once
 * the stretches are moved by a vector. The constructor builds the tree from the leaves up; node i
 * has the children 2i and 2i + 1, and stretch i sits at leaves_ + i. GetFarthest goes down the
 * tree itself, while FindInside and FindBesideInside go through Walk. These two may give up after
 * a few stretches, so an empty answer does not prove that no such place exists.
 */
#include "VekClash2DStretches.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekClash2DContext.h"

VekClash2DStretches::VekClash2DStretches(const std::vector<Stretch>& stretches) {
  // A free curve may have thousands of parts: then a stretch has a few of them.
  constexpr size_t kParts = 12;
  // Free curves are cut at every twelfth mark, but not close to the last one: 40 marks give cuts
  // at marks 12 and 24, as 36 has too few after it.
  for (const Stretch& one : stretches) {
    double low = one.low;
    if (one.edge->GetType() == VekClashEdge::General) {
      const std::vector<VekClashEdge::Mark>& marks = one.edge->GetMarks();
      for (size_t i = kParts; i + kParts < marks.size(); i += kParts)
        if (marks[i].t > low && marks[i].t < one.high)
          stretches_.push_back({one.edge, low, marks[i].t}), low = marks[i].t;
    }
    stretches_.push_back({one.edge, low, one.high, {one.isCut[0], one.isCut[1]}});
  }
  for (Stretch& one : stretches_)
    one.ends[0] = one.edge->EvalPoint2D(one.low), one.ends[1] = one.edge->EvalPoint2D(one.high);
  while (leaves_ < stretches_.size()) leaves_ *= 2;
  std::vector<VekMathBox> boxes(2 * leaves_);
  for (size_t i = 0; i < stretches_.size(); ++i) {
    const Stretch& one = stretches_[i];
    // A box round both widened ends also covers the chord between them.
    for (const VekClashEdge::Chord& chord : one.edge->GetChords(one.low, one.high))
      for (const VekMathPoint2D& end : chord.ends) {
        VekMathBox box;
        box.AddInside(VekMathPoint(end[0], end[1], 0)), box.Inflate(chord.beside);
        boxes[leaves_ + i].AddInside(box);
      }
  }
  // Runs downwards so that both children are complete before their parent joins them.
  for (size_t i = leaves_ - 1; i > 0; --i) boxes[i] = boxes[2 * i], boxes[i].AddInside(boxes[2 * i + 1]);
  circles_.resize(2 * leaves_);
  for (size_t i = 1; i < 2 * leaves_; ++i) {
    // Nodes without a stretch keep the circle they were made with; GetFarthest passes over those
    // with a radius below zero.
    if (boxes[i].IsEmpty()) continue;
    VekMathPoint low, high;
    boxes[i].GetLow(low), boxes[i].GetHigh(high);
    circles_[i] = {{0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1])},
                   0.5 * std::hypot(high[0] - low[0], high[1] - low[1])};
  }
}

// The stretches point to the body's edges, so the body has to outlive them.
std::vector<VekClash2DStretches::Stretch> VekClash2DStretches::GetAll(const VekClashBody& body) {
  std::vector<Stretch> all;
  for (const auto& edge : body.GetEdges()) all.push_back({edge.get(), edge->GetLow(), edge->GetHigh()});
  return all;
}

// Gives, in ascending order, the parameters strictly inside the stretch at which the line, moved
// by way, meets lines and circles of the other outline. Other types of edges add nothing, and a
// stretch that is not a line has no crossings here.
std::vector<double> VekClash2DStretches::GetCrossings(const Stretch& stretch, const VekMathVector2D& way,
                                                      const VekClashBody& other, double slack) {
  std::vector<double> crossings;
  const VekClashEdge& edge = *stretch.edge;
  if (edge.GetType() != VekClashEdge::Line) return crossings;
  const VekMathVector2D along = edge.GetDirection();
  const VekMathPoint2D origin = edge.GetOrigin() + way,
                       middle = origin + std::midpoint(stretch.low, stretch.high) * along;
  const double reach = 0.5 * (stretch.high - stretch.low) * edge.GetSpeed(), square = reach * reach;
  const auto add = [&](double t) {
    if (t > stretch.low && t < stretch.high) crossings.push_back(t);
  };
  other.GetEdgeBoxes().VisitNear(
      VekMathPoint(middle[0], middle[1], 0), 0, other.GetNumberOfEdges() - 1, square, [&](int i) {
        const VekClashEdge& next = *other.GetEdges()[static_cast<size_t>(i)];
        const VekMathVector2D apart = next.GetOrigin() - origin;
        if (next.GetType() == VekClashEdge::Line) {
          // Solves for both parameters at once. From the origin along (1, 0), a line through (3,
          // -2) with direction (0, 1) gives sine 1, s = 2 and t = 3. Parallel lines make s
          // infinite or NaN, which fails the range test below.
          const double sine = along ^ next.GetDirection(), s = (apart ^ along) / sine;
          // The slack is a length and becomes a parameter here. It keeps a crossing at a corner
          // from slipping between two edges, at the price that it may be found twice.
          const double beside = slack / next.GetSpeed();
          if (s >= next.GetLow() - beside && s <= next.GetHigh() + beside) add((apart ^ next.GetDirection()) / sine);
        } else if (next.GetType() == VekClashEdge::Circle) {
          // foot is the parameter nearest to the centre, half the square of half the chord. With
          // radius 5, centre 3 away and a speed of 2, half is 16 and the crossings lie at foot - 2
          // and foot + 2. Tangents are left out.
          const double foot = apart * along / along.SquareNorm(),
                       half = next.GetRadius() * next.GetRadius() - (apart - foot * along).SquareNorm();
          if (half > 0)
            for (const double t :
                 {foot - std::sqrt(half / along.SquareNorm()), foot + std::sqrt(half / along.SquareNorm())})
              if (next.IsNear(origin + t * along, edge.GetBody().GetContext().tolerance->Epsg())) add(t);
        }
        return true;
      });
  std::sort(crossings.begin(), crossings.end());
  return crossings;
}

std::vector<VekClash2DStretches::Stretch> VekClash2DStretches::GetOutside(const VekClashBody& own,
                                                                          const std::vector<int>& edges,
                                                                          const VekClashBody& other) {
  const double near = own.GetContext().tolerance->Epsg();
  std::vector<Stretch> outside;
  for (const int i : edges) {
    const auto& edge = own.GetEdges()[static_cast<size_t>(i)];
    std::vector<double> ends = GetCrossings({edge.get(), edge->GetLow(), edge->GetHigh()}, {0, 0}, other);
    ends.insert(ends.begin(), edge->GetLow()), ends.push_back(edge->GetHigh());
    for (size_t k = 0; k + 1 < ends.size(); ++k) {
      const VekMathPoint2D middle = edge->EvalPoint2D(std::midpoint(ends[k], ends[k + 1]));
      // True where a crossing made the end, false at the edge's own end: ends 0, 2, 5 give a first
      // part cut only at 2 and a second one cut only at its start.
      const bool isCut[2] = {k > 0, k + 2 < ends.size()};
      // Between crossings a line stays on one side, so its middle speaks for the part. Other edges
      // have not been cut and are kept.
      if (edge->GetType() == VekClashEdge::Line && other.IsInMatter(middle) && !other.IsNearLoop(middle, near)) {
        // A corner on the other outline may still get deeper.
        for (const size_t end : {0, 1})
          if (!isCut[end] && other.IsNearLoop(edge->EvalPoint2D(ends[k + end]), near))
            outside.push_back({edge.get(), ends[k + end], ends[k + end]});
        continue;
      }
      outside.push_back({edge.get(), ends[k], ends[k + 1], {isCut[0], isCut[1]}});
    }
  }
  return outside;
}

// Whether a place of the circle may lie so deep.
bool VekClash2DStretches::MayReach(const Circle& circle, const VekMathVector2D& way, const VekClashBody& other,
                                   double depth) {
  // With radius 3 and depth 2, an outline within 1 of the middle leaves room for 2 beyond it. With
  // radius 1 and depth 4, the middle itself must be in matter, at least 3 from the outline.
  const VekMathPoint2D middle = circle.middle + way;
  if (circle.radius > depth && other.MayBeNearLoop(middle, circle.radius - depth)) return true;
  return other.IsInMatter(middle) && (circle.radius >= depth || !other.IsNearLoop(middle, depth - circle.radius));
}

// The direction need not have length 1, since the radii are scaled by its norm. Without stretches
// the result is a default point.
VekMathPoint2D VekClash2DStretches::GetFarthest(const VekMathVector2D& direction) const {
  const double length = direction.Norm();
  const auto getHeight = [&](const VekMathPoint2D& place) { return direction[0] * place[0] + direction[1] * place[1]; };
  VekMathPoint2D farthest;
  double highest = -HUGE_VAL;
  std::vector<size_t> open = {1};
  while (!open.empty()) {
    const size_t node = open.back();
    open.pop_back();
    const auto getMost = [&](size_t i) {
      return circles_[i].radius < 0 ? -HUGE_VAL : getHeight(circles_[i].middle) + length * circles_[i].radius;
    };
    // Nothing in this circle can beat the best end so far. Empty nodes drop out here too, even
    // before any end is known.
    if (getMost(node) <= highest) continue;
    if (node < leaves_) {
      const bool isFirstHigher = getMost(2 * node) > getMost(2 * node + 1);  // it is looked at first
      // The child pushed last is taken first, so the more promising one raises the bound early and
      // more of the tree can be skipped.
      open.push_back(2 * node + isFirstHigher), open.push_back(2 * node + !isFirstHigher);
      continue;
    }
    const Stretch& one = stretches_[node - leaves_];
    for (const VekMathPoint2D& end : one.ends)
      if (getHeight(end) > highest) highest = getHeight(end), farthest = end;
  }
  return farthest;
}

// Of so many stretches one nearly always tells if any does: to cut a square of moves costs less than to ask more.
constexpr int kMost = 4;
constexpr double kSmall = 0.125;  // depths: of stretches in such a circle one tells as much as all

// The place returned is the unmoved one; the caller has to add way to get where it was tested. The
// depth must be positive, as lengths are divided by it.
std::optional<VekMathPoint2D> VekClash2DStretches::FindInside(const VekMathVector2D& way, const VekClashBody& other,
                                                              double depth) const {
  constexpr int kPlaces = 8;
  const double near = other.GetContext().tolerance->Epsg();
  std::optional<VekMathPoint2D> found;
  int visited = 0;
  Walk(1, way, other, depth, kSmall * depth, [&](const Stretch& one) {
    // Returning true ends the walk, here with nothing found. Depths within the tolerance have no
    // such limit.
    if (depth > near && ++visited > kMost) return true;
    const VekClashEdge& edge = *one.edge;
    const auto testPlace = [&](const VekMathPoint2D& place) {
      if (!other.IsInMatter(place + way) || other.IsNearLoop(place + way, depth)) return false;
      found = place;
      return true;
    };
    const auto test = [&](double t) { return testPlace(edge.EvalPoint2D(t)); };
    if (testPlace(one.ends[0]) || testPlace(one.ends[1])) return true;
    const double length = (one.high - one.low) * edge.GetSpeed();
    // A length of 3.5 at depth 1 gives three places, at 1/6, 1/2 and 5/6 of the stretch; one
    // shorter than the depth gets none.
    const int places = std::clamp(static_cast<int>(length / depth), 0, kPlaces);
    for (int i = 0; i < places; ++i)
      if (test(std::lerp(one.low, one.high, (i + 0.5) / places))) return true;
    // A place so deep is more than one depth away from the crossings on both sides, so a shorter
    // line cannot hold it between two of them.
    if (edge.GetType() != VekClashEdge::Line || length < 2 * depth) return false;
    // Middles between neighbouring crossings catch narrow matter that the evenly spaced places
    // step over.
    const std::vector<double> crossings = GetCrossings(one, way, other);
    for (size_t i = 0; i + 1 < crossings.size(); ++i)
      if (test(std::midpoint(crossings[i], crossings[i + 1]))) return true;
    return false;
  });
  return found;
}

std::optional<VekMathPoint2D> VekClash2DStretches::FindBesideInside(const VekMathVector2D& way,
                                                                    const VekClashBody& other, double depth) const {
  constexpr double kBeside = 2, kFree = 1.9;  // depths
  std::optional<VekMathPoint2D> found;
  int visited = 0;
  // The place tested lies two depths beside the stretch, so the walk has to accept circles that
  // stay up to one depth outside the other body.
  Walk(1, way, other, depth - kBeside * depth, kSmall * depth, [&](const Stretch& one) {
    if (++visited > kMost) return true;
    const double t = std::midpoint(one.low, one.high);
    const VekClashBody& own = one.edge->GetBody();
    const VekMathVector2D along = one.edge->EvalAround2D(t);
    const VekMathPoint2D place =
        one.edge->EvalPoint2D(t) + kBeside * depth / along.Norm() * VekMathVector2D(-along[1], along[0]);
    if (!other.IsInMatter(place + way) || other.IsNearLoop(place + way, depth)) return false;
    // The place must be free in its own body too. It lies 2 depths off its own edge, and asking
    // for only 1.9 leaves room for rounding and a slight bend, while a place close to another edge
    // of that body is refused.
    if (!own.IsInMatter(place) || own.IsNearLoop(place, kFree * depth)) return false;
    found = place;
    return true;
  });
  return found;
}
