#include "VekClashBody.h"

#include <algorithm>
#include <cmath>

#include "VekBody.h"
#include "VekClash2DContext.h"
#include "VekMathDirection2D.h"

VekClashBody::VekClashBody(const VekClash2DContext& context, const VekClashBodyGeometry& geometry, int tag,
                           short orientation, bool isActive)
    : context_(context), geometry_(geometry), tag_(tag), orientation_(orientation), isActive_(isActive) {}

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
  if (edges_.empty()) {
    const VekClashEdge* first = nullptr;
    for (const VekClashBodyGeometry::Edge& one : geometry_.edges) {
      if (first && first->GetPCurve() != one.curve) first = nullptr;
      edges_.push_back(std::make_unique<VekClashEdge>(*this, one.input, one.curve, one.from, one.to,
                                                      static_cast<int>(edges_.size()), first));
      if (!first) first = edges_.back().get();
    }
  }
  box_.SetEmpty(), vertices_.clear(), chains_.clear(), isCurved_ = false;
  std::vector<VekMathBox> boxes;
  boxes.reserve(edges_.size()), vertices_.reserve(edges_.size());
  double area = 0;
  VekMathPoint2D first, last;
  for (const auto& edge : edges_) {
    edge->Place(toCommon * geometry_.edges[static_cast<size_t>(edge->GetIndex())].toBody);
    boxes.push_back(edge->GetBox());
    box_.AddInside(edge->GetBox());
    vertices_.push_back(edge->EvalPoint2D(edge->GetFrom()));
    if (vertices_.size() == 1) first = last = vertices_[0];
    const int chords = edge->GetType() == VekClashEdge::Line ? 1 : 16;  // enough to find the sense of a loop
    isCurved_ = isCurved_ || chords > 1;
    for (int i = 1; i <= chords; ++i) {
      const VekMathPoint2D next = edge->EvalPoint2D(edge->GetFrom() + i * (edge->GetTo() - edge->GetFrom()) / chords);
      area += (last - first) ^ (next - first);
      last = next;
    }
  }
  boxes_ = std::make_unique<VekBoxTree>(boxes);
  const bool isMatterInside = orientation_ == 1 || orientation_ == -1 ? (orientation_ == 1) == (area > 0) : true;
  isMatterLeft_ = isMatterInside == (area > 0);
  isOutside_ = !isMatterInside;
  isPlaced_ = true;
}

void VekClashBody::BuildChains() const {
  const size_t n = vertices_.size();
  size_t leaves = 1;
  while (leaves < n) leaves *= 2;
  chains_.assign(2 * leaves, {{HUGE_VAL, HUGE_VAL}, {-HUGE_VAL, -HUGE_VAL}});
  for (size_t i = 0; i < n; ++i) {
    const VekMathPoint2D &a = vertices_[i], &b = vertices_[i + 1 < n ? i + 1 : 0];
    chains_[leaves + i] = {{std::min(a[0], b[0]), std::min(a[1], b[1])}, {std::max(a[0], b[0]), std::max(a[1], b[1])}};
  }
  for (size_t i = leaves - 1; i > 0; --i)
    for (int k = 0; k < 2; ++k) {
      const Chain &first = chains_[2 * i], &second = chains_[2 * i + 1];
      chains_[i].low[k] = std::min(first.low[k], second.low[k]);
      chains_[i].high[k] = std::max(first.high[k], second.high[k]);
    }
}

// Whether an odd number of sides pass a place on its right, at its height. Of a chain that lies on the right as a
// whole, the ends tell.
bool VekClashBody::IsPassed(size_t chain, size_t first, size_t count, double x, double y) const {
  const Chain& box = chains_[chain];
  if (box.high[0] < x || box.high[1] <= y || box.low[1] > y) return false;
  const size_t n = vertices_.size(), last = std::min(first + count, n);
  const VekMathPoint2D &a = vertices_[first], &b = vertices_[last < n ? last : 0];
  if (box.low[0] > x) return (a[1] > y) != (b[1] > y);
  if (count > 1)
    return IsPassed(2 * chain, first, count / 2, x, y) != IsPassed(2 * chain + 1, first + count / 2, count / 2, x, y);
  const double side = (b[0] - a[0]) * (y - a[1]) - (b[1] - a[1]) * (x - a[0]);
  return (a[1] > y) != (b[1] > y) && (side > 0) == (b[1] > a[1]);
}

// Visits the curved edges whose boxes reach a place: the chord and the area beside it lie in the box.
template <class Visit>
void VekClashBody::VisitCurved(const VekMathPoint2D& point, const Visit& visit) const {
  if (!isCurved_) return;
  const double near = context_.tolerance->Epsg(), square = near * near;
  boxes_->VisitNear(VekMathPoint(point[0], point[1], 0), 0, GetNumberOfEdges() - 1, square, [&](int i) {
    const auto at = static_cast<size_t>(i);
    if (edges_[at]->GetType() != VekClashEdge::Line)
      visit(*edges_[at], vertices_[at], vertices_[at + 1 < vertices_.size() ? at + 1 : 0]);
    return true;
  });
}

// Whether a chord of a free curve passes here: the polygon and the area beside the chord might both count the place, or
// neither.
bool VekClashBody::IsOnChord(const VekMathPoint2D& point) const {
  bool isOn = false;
  VisitCurved(point, [&](const VekClashEdge& edge, const VekMathPoint2D& from, const VekMathPoint2D& to) {
    isOn = isOn || (edge.GetType() == VekClashEdge::General &&
                    std::fabs(VekMathDirection2D(to - from) ^ (point - from)) < context_.tolerance->Epsg() / 2);
  });
  return isOn;
}

// The polygon of the vertices, with the areas between its sides and the edges taken off or added.
bool VekClashBody::IsInLoop(const VekMathPoint2D& place) const {
  GetEdges();
  VekMathPoint2D point = place;
  constexpr int kMostTries = 20;
  for (int i = 1; i <= kMostTries && IsOnChord(point); ++i)  // a place beside it is as good
    point = place + i * context_.tolerance->Epsg() * VekMathVector2D(std::cos(i), std::sin(i));
  if (vertices_.empty()) return false;
  if (chains_.empty()) BuildChains();
  bool isInside = IsPassed(1, 0, chains_.size() / 2, point[0], point[1]);
  VisitCurved(point, [&](const VekClashEdge& edge, const VekMathPoint2D& from, const VekMathPoint2D& to) {
    if (edge.IsBesideChord(point, from, to)) isInside = !isInside;
  });
  return isInside;
}

// Whether a side comes as near as the root of `square`.
bool VekClashBody::IsNearChain(size_t chain, size_t first, size_t count, const VekMathPoint2D& point,
                               double square) const {
  const size_t n = vertices_.size();
  const Chain& box = chains_[chain];
  const double x = std::max({0.0, box.low[0] - point[0], point[0] - box.high[0]}),
               y = std::max({0.0, box.low[1] - point[1], point[1] - box.high[1]});
  if (first >= n || x * x + y * y > square) return false;
  const VekMathPoint2D& from = vertices_[first];
  if (point.SquareDistanceTo(from) <= square) return true;
  if (count > 1)
    return IsNearChain(2 * chain, first, count / 2, point, square) ||
           IsNearChain(2 * chain + 1, first + count / 2, count / 2, point, square);
  const VekMathVector2D side = vertices_[first + 1 < n ? first + 1 : 0] - from, way = point - from;
  const double length = side.SquareNorm(), part = length > 0 ? std::clamp(way * side / length, 0.0, 1.0) : 0;
  return (way - part * side).SquareNorm() <= square;
}

bool VekClashBody::IsNearLoop(const VekMathPoint2D& point, double distance) const {
  GetEdges();
  bool isNear = false;
  const double square = distance * distance;
  if (!isCurved_) {
    if (chains_.empty()) BuildChains();
    return IsNearChain(1, 0, chains_.size() / 2, point, square);
  }
  GetEdgeBoxes().VisitNear(VekMathPoint(point[0], point[1], 0), 0, GetNumberOfEdges() - 1, square, [&](int i) {
    isNear = edges_[static_cast<size_t>(i)]->IsNear(point, distance);
    return !isNear;
  });
  return isNear;
}

double VekClashBody::GetLeastDistance(const VekMathPoint2D& point) const {
  double square = HUGE_VAL;
  GetEdgeBoxes().VisitNear(VekMathPoint(point[0], point[1], 0), 0, GetNumberOfEdges() - 1, square, [&](int i) {
    const VekClashEdge& edge = *edges_[static_cast<size_t>(i)];
    if (edge.GetType() == VekClashEdge::General) return square = 0, false;
    const double t = edge.GetType() == VekClashEdge::Line
                         ? edge.GetNearestOnLine(point, edge.GetLow(), edge.GetHigh())
                         : edge.GetNearestOnCircle(point, edge.GetLow(), edge.GetHigh());
    square = std::min(square, point.SquareDistanceTo(edge.EvalPoint2D(t)));
    return true;
  });
  return square < HUGE_VAL ? std::sqrt(square) : 0;
}
