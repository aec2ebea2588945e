/*
 * Places the loop of a body's edges in the common plane and tells whether places lie inside it or
 * near it. A new transformation only marks the edges as out of date; the next question goes
 * through GetEdges, where Place moves them and clears what was derived from the former placement.
 * Parts, chains, outline and slits are then built again by the first question that needs them. The
 * tests for inside and near descend a binary tree of boxes around the sides, while the search for
 * the nearest edge and for slits uses the box tree of whole edges.
 */
#include "VekClashBody.h"

#include <algorithm>
#include <cmath>

#include "VekBody.h"
#include "VekClash2DContext.h"
#include "VekClash2DFormerOverlaps.h"
#include "VekClash2DStretches.h"
#include "VekMathDirection2D.h"

VekClashBody::VekClashBody(const VekClash2DContext& context, const VekClashBodyGeometry& geometry, int tag,
                           short orientation, bool isActive)
    : context_(context), geometry_(geometry), tag_(tag), orientation_(orientation), isActive_(isActive) {}

// Compares without a tolerance, so a difference by rounding alone counts as another placement.
static bool AreEqual(const VekMathTransformation2D& a, const VekMathTransformation2D& b) {
  double first[6], second[6];
  a.GetCoef(first), b.GetCoef(second);
  return std::equal(first, first + 6, second);
}

bool VekClashBody::HasIdentityTransformation() const { return AreEqual(placement_, VekMathTransformation2D()); }

bool VekClashBody::SetTransformation(const VekMathTransformation2D& placement, int mode) {
  if (mode != 0 && mode != 1) return true;
  const VekMathTransformation2D next = mode == 0 ? placement : placement_ * placement;
  double coefficients[6];
  next.GetCoef(coefficients);
  VekMathTransformation2D back;
  if (!std::all_of(coefficients, coefficients + 6, [](double c) { return std::isfinite(c); }) || !next.Inverse(back))
    return false;
  // The same placement again keeps all that was built, and the change count.
  if (AreEqual(next, placement_)) return true;
  placement_ = next;
  ++changes_;
  isPlaced_ = false;
  return true;
}

const std::vector<std::unique_ptr<VekClashEdge>>& VekClashBody::GetEdges() const {
  if (!isPlaced_) Place();
  return edges_;
}

void VekClashBody::Place() const {
  const VekMathTransformation2D toCommon = context_.isInModel ? geometry_.toModel * placement_ : placement_;
  edges_.reserve(geometry_.edges.size());
  // The edges are made once and only moved later, so pointers to them stay valid when the
  // placement changes.
  if (edges_.empty()) {
    const VekClashEdge* first = nullptr;
    for (const VekClashBodyGeometry::Edge& one : geometry_.edges) {
      // Neighbours on one curve are given the first edge of their run. With curves A, A, B the
      // second edge gets the first one, and the third gets null and begins a run of its own.
      if (first && first->GetPCurve() != one.curve) first = nullptr;
      edges_.push_back(std::make_unique<VekClashEdge>(*this, one.input, one.curve, one.from, one.to,
                                                      static_cast<int>(edges_.size()), first));
      if (!first) first = edges_.back().get();
    }
  }
  // Empty containers and a null outline are what tells the later questions to build anew, so each
  // one that depends on the placement has to be cleared here.
  box_.SetEmpty(), vertices_.clear(), sides_.clear(), chains_.clear(), parts_.clear(), outline_.reset(),
      acrossSlits_.clear(), isCurved_ = false;
  std::vector<VekMathBox> boxes;
  boxes.reserve(edges_.size());
  double area = 0;
  VekMathPoint2D first, last;
  for (const auto& edge : edges_) {
    edge->Place(toCommon * geometry_.edges[static_cast<size_t>(edge->GetIndex())].toBody);
    boxes.push_back(edge->GetBox());
    box_.AddInside(edge->GetBox());
    if (boxes.size() == 1) first = last = edge->EvalPoint2D(edge->GetFrom());
    // Enough to find the sense of a loop, also of a long waved strip that is one free curve.
    constexpr int kChords = 16, kOfArc = 8;
    // A free curve of 5 arcs gets 40 chords, one of a single arc 16.
    const int chords = edge->GetType() == VekClashEdge::Line     ? 1
                       : edge->GetType() == VekClashEdge::Circle ? kChords
                                                                 : std::max(kChords, kOfArc * edge->GetNumberOfArcs());
    isCurved_ = isCurved_ || chords > 1;
    for (int i = 1; i <= chords; ++i) {
      const VekMathPoint2D next = edge->EvalPoint2D(edge->GetFrom() + i * (edge->GetTo() - edge->GetFrom()) / chords);
      // Sums twice the signed area of triangles that fan out from the first point, positive for a
      // loop that runs counterclockwise. The unit square gives 1 + 1 = 2.
      area += (last - first) ^ (next - first);
      last = next;
    }
  }
  boxes_ = std::make_unique<VekBoxTree>(boxes);
  // With orientation 1 the matter lies left of the loop, with -1 right of it, whichever way it
  // runs; a clockwise loop with 1 is therefore a hole. With other values the matter is inside, and
  // its side follows from the sign of the area.
  const bool isMatterInside = orientation_ == 1 || orientation_ == -1 ? (orientation_ == 1) == (area > 0) : true;
  isMatterLeft_ = isMatterInside == (area > 0);
  isOutside_ = !isMatterInside;
  isPlaced_ = true;
}

const std::vector<VekClashBody::Part>& VekClashBody::GetParts() const {
  // Has to come first: after a change it empties parts_, which would else be returned as they
  // were.
  GetEdges();
  if (!parts_.empty()) return parts_;
  std::vector<VekMathBox> boxes;
  for (const auto& edge : edges_) {
    const std::vector<VekClashEdge::Mark>& marks = edge->GetMarks();
    for (size_t i = 0; i + 1 < marks.size(); ++i) {
      parts_.push_back({edge.get(), i});
      VekMathBox& box = boxes.emplace_back();
      for (const VekClashEdge::Mark& end : {marks[i], marks[i + 1]})
        box.AddInside(VekMathPoint(end.place[0], end.place[1], 0));
      // The box around two marks holds only the chord, so it grows by as much as the curve may lie
      // beside it.
      box.Inflate(marks[i].beside);
    }
  }
  partBoxes_ = std::make_unique<VekBoxTree>(boxes);
  return parts_;
}

const VekClashEdge* VekClashBody::GetAcrossSlit(const VekClashEdge& edge) const {
  const auto& edges = GetEdges();
  if (acrossSlits_.empty()) {
    const double narrow = VekClash2DFormerOverlaps::kNarrow * context_.tolerance->Resolution();
    acrossSlits_.resize(edges.size());
    for (const auto& one : edges) {
      // A line no longer than this would find itself, since its own end lies near enough to its
      // start.
      if (one->GetType() != VekClashEdge::Line || one->GetLength() <= narrow) continue;
      const VekMathPoint2D start = one->EvalPoint2D(one->GetFrom()), end = one->EvalPoint2D(one->GetTo());
      double square = narrow * narrow;
      boxes_->VisitNear(VekMathPoint(start[0], start[1], 0), 0, GetNumberOfEdges() - 1, square, [&](int i) {
        const VekClashEdge& other = *edges[static_cast<size_t>(i)];
        // The other side runs back: for a line from (0, 0) to (10, 0) it begins near (10, 0) and
        // ends near (0, 0).
        if (other.GetType() == VekClashEdge::Line && other.EvalPoint2D(other.GetTo()).DistanceTo(start) <= narrow &&
            other.EvalPoint2D(other.GetFrom()).DistanceTo(end) <= narrow)
          acrossSlits_[static_cast<size_t>(one->GetIndex())] = &other;
        return true;
      });
    }
  }
  return acrossSlits_[static_cast<size_t>(edge.GetIndex())];
}

const VekClash2DStretches& VekClashBody::GetOutline() const {
  GetEdges();
  if (!outline_) outline_ = std::make_shared<VekClash2DStretches>(VekClash2DStretches::GetAll(*this));
  return *outline_;
}

void VekClashBody::BuildChains() const {
  vertices_.reserve(edges_.size());
  const auto add = [this](VekClashEdge::Chord side) {
    // Turns each side into the direction of the loop, so that vertices_[i] is where side i begins
    // and the next vertex is where it ends.
    if (side.edge->GetSense() < 0) std::swap(side.t[0], side.t[1]);
    vertices_.push_back(side.edge->EvalPoint2D(side.t[0]));
    if (isCurved_) sides_.push_back(side);
  };
  for (const auto& edge : edges_) {
    if (edge->GetType() != VekClashEdge::General) {
      // A circle is one side with nothing noted beside its chord; its arc is allowed for by the
      // box below and by IsSidePassed.
      add({edge.get(), {edge->GetLow(), edge->GetHigh()}, {}, 0});
      continue;
    }
    std::vector<VekClashEdge::Chord> chords = edge->GetChords(edge->GetLow(), edge->GetHigh());
    if (edge->GetSense() < 0) std::ranges::reverse(chords);
    std::ranges::for_each(chords, add);
  }
  const size_t n = vertices_.size();
  for (size_t i = 0; i < sides_.size(); ++i)
    sides_[i].ends[0] = vertices_[i], sides_[i].ends[1] = vertices_[i + 1 < n ? i + 1 : 0];
  // Rounded up to a power of two, so that the halves of chain i are found by number: 5 sides take
  // 8 leaves, chains 8 to 15, and chain 1 is around all.
  size_t leaves = 1;
  while (leaves < n) leaves *= 2;
  // Boxes turned inside out leave their parents unchanged and meet no place, which suits the
  // leaves without a side.
  chains_.assign(2 * leaves, {{HUGE_VAL, HUGE_VAL}, {-HUGE_VAL, -HUGE_VAL}});
  for (size_t i = 0; i < n; ++i) {
    const VekMathPoint2D &a = vertices_[i], &b = vertices_[i + 1 < n ? i + 1 : 0];
    Chain& box = chains_[leaves + i];
    box = {{std::min(a[0], b[0]), std::min(a[1], b[1])}, {std::max(a[0], b[0]), std::max(a[1], b[1])}};
    if (!isCurved_) continue;
    for (int k = 0; k < 2; ++k) box.low[k] -= sides_[i].beside, box.high[k] += sides_[i].beside;
    if (sides_[i].edge->GetType() != VekClashEdge::Circle) continue;
    VekMathPoint low, high;
    sides_[i].edge->GetBox().GetLow(low), sides_[i].edge->GetBox().GetHigh(high);
    for (int k = 0; k < 2; ++k) box.low[k] = std::min(box.low[k], low[k]), box.high[k] = std::max(box.high[k], high[k]);
  }
  // Runs downwards, because both halves of a chain have to be ready before it.
  for (size_t i = leaves - 1; i > 0; --i)
    for (int k = 0; k < 2; ++k) {
      const Chain &first = chains_[2 * i], &second = chains_[2 * i + 1];
      chains_[i].low[k] = std::min(first.low[k], second.low[k]);
      chains_[i].high[k] = std::max(first.high[k], second.high[k]);
    }
}

// Whether a chord passes a place on its right.
static bool IsChordPassed(const VekMathPoint2D& a, const VekMathPoint2D& b, double x, double y) {
  const double side = (b[0] - a[0]) * (y - a[1]) - (b[1] - a[1]) * (x - a[0]);
  // A height equal to that of an end counts as below it for neither neighbour twice: a corner
  // where the loop goes on upwards is passed once, and a level chord not at all. For the chord
  // from (0, 0) to (0, 2) and the place (-1, 1), side is 2 and the answer is true.
  return (a[1] > y) != (b[1] > y) && (side > 0) == (b[1] > a[1]);
}

// The same for what lies beside a chord: farther away the chord tells, else its halves do.
bool VekClashBody::IsSidePassed(const VekClashEdge::Chord& side, const VekMathPoint2D& point) const {
  const VekMathPoint2D &a = side.ends[0], &b = side.ends[1];
  if (side.beside > GetStraight() && side.GetDistanceTo(point) <= side.beside) {
    const auto halves = side.Halve();
    // Two passes cancel out, so the halves are combined by whether they differ.
    return IsSidePassed(halves[0], point) != IsSidePassed(halves[1], point);
  }
  // Between an arc and its chord the answer of the chord is the wrong way round for the arc.
  const bool isBeside = side.edge->GetType() == VekClashEdge::Circle && side.edge->IsBesideChord(point, a, b);
  return IsChordPassed(a, b, point[0], point[1]) != isBeside;
}

// Whether an odd number of sides pass a place on its right, at its height. Of a chain that lies on the right as a
// whole, the ends tell.
bool VekClashBody::IsPassed(size_t chain, size_t first, size_t count, double x, double y) const {
  const Chain& box = chains_[chain];
  // The bounds treat equal heights as IsChordPassed does. Leaves without a side end here too,
  // before their number is used for a vertex.
  if (box.high[0] < x || box.high[1] <= y || box.low[1] > y) return false;
  const size_t n = vertices_.size(), last = std::min(first + count, n);
  const VekMathPoint2D &a = vertices_[first], &b = vertices_[last < n ? last : 0];
  // However a chain on the right winds, it passes the height an odd number of times just when its
  // ends lie on different sides of it.
  if (box.low[0] > x) return (a[1] > y) != (b[1] > y);
  if (count > 1)
    return IsPassed(2 * chain, first, count / 2, x, y) != IsPassed(2 * chain + 1, first + count / 2, count / 2, x, y);
  return isCurved_ ? IsSidePassed(sides_[first], {x, y}) : IsChordPassed(a, b, x, y);
}

bool VekClashBody::IsInLoop(const VekMathPoint2D& place) const {
  // Asking for the edges first empties chains_ after a change, which the next line relies on.
  if (GetEdges().empty()) return false;
  if (chains_.empty()) BuildChains();
  return IsPassed(1, 0, chains_.size() / 2, place[0], place[1]);
}

// What lies less beside its chord is straight.
double VekClashBody::GetStraight() const {
  constexpr double kStraight = 0.01;
  return kStraight * context_.tolerance->Epsg();
}

static bool IsSideNear(const VekClashEdge::Chord& side, const VekMathPoint2D& point, double distance, double slack) {
  const double apart = side.GetDistanceTo(point);
  // With a distance of 5 and a curve up to 1 beside its chord, a chord at 4 or nearer is a yes,
  // one beyond 6 a no. In between the halves decide, unless the slack allows a yes at once.
  if (apart + side.beside <= distance) return true;
  if (apart - side.beside > distance) return false;
  if (side.beside <= slack) return true;
  const auto halves = side.Halve();
  return IsSideNear(halves[0], point, distance, slack) || IsSideNear(halves[1], point, distance, slack);
}

// Whether a side comes as near as this, or may do so when it lies no more than `slack` beside a chord.
bool VekClashBody::IsNearChain(size_t chain, size_t first, size_t count, const VekMathPoint2D& point, double distance,
                               double slack) const {
  const size_t n = vertices_.size();
  const Chain& box = chains_[chain];
  // The distance to the box along each axis, 0 between its bounds.
  const double x = std::max({0.0, box.low[0] - point[0], point[0] - box.high[0]}),
               y = std::max({0.0, box.low[1] - point[1], point[1] - box.high[1]}), square = distance * distance;
  if (first >= n || x * x + y * y > square) return false;
  const VekMathPoint2D& from = vertices_[first];
  // A vertex that is near enough settles the answer for the whole chain without going further
  // down.
  if (point.SquareDistanceTo(from) <= square) return true;
  if (count > 1)
    return IsNearChain(2 * chain, first, count / 2, point, distance, slack) ||
           IsNearChain(2 * chain + 1, first + count / 2, count / 2, point, distance, slack);
  if (isCurved_) {
    const VekClashEdge::Chord& side = sides_[first];
    return side.edge->GetType() == VekClashEdge::General ? IsSideNear(side, point, distance, slack)
                                                         : side.edge->IsNear(point, distance);
  }
  const VekMathVector2D side = vertices_[first + 1 < n ? first + 1 : 0] - from, way = point - from;
  // A side of length 0 is measured from its first vertex.
  const double length = side.SquareNorm(), part = length > 0 ? std::clamp(way * side / length, 0.0, 1.0) : 0;
  return (way - part * side).SquareNorm() <= square;
}

bool VekClashBody::IsNearLoop(const VekMathPoint2D& point, double distance) const {
  if (GetEdges().empty()) return false;
  if (chains_.empty()) BuildChains();
  return IsNearChain(1, 0, chains_.size() / 2, point, distance, GetStraight());
}

bool VekClashBody::MayBeNearLoop(const VekMathPoint2D& point, double distance, double slack) const {
  if (GetEdges().empty()) return false;
  if (chains_.empty()) BuildChains();
  // With the default slack no side is halved: a free curve counts as near as soon as its chord
  // comes within the distance plus what lies beside it.
  return IsNearChain(1, 0, chains_.size() / 2, point, distance, slack);
}

VekClashBody::Nearest VekClashBody::FindNearest(const VekMathPoint2D& point) const {
  double square = HUGE_VAL;
  Nearest nearest{0, nullptr, 0};
  GetEdgeBoxes().VisitNear(VekMathPoint(point[0], point[1], 0), 0, GetNumberOfEdges() - 1, square, [&](int i) {
    const VekClashEdge& edge = *edges_[static_cast<size_t>(i)];
    // There is no exact distance for a free curve, so meeting one ends the search with 0 and no
    // edge, also when a nearer line was already found.
    if (edge.GetType() == VekClashEdge::General) return nearest = {0, nullptr, 0}, false;
    const double t = edge.GetNearest(point), apart = point.SquareDistanceTo(edge.EvalPoint2D(t));
    if (apart < square) square = apart, nearest = {std::sqrt(apart), &edge, t};
    return true;
  });
  return nearest;
}
