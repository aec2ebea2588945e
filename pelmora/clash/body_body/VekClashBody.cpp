#include "VekClashBody.h"

#include <algorithm>
#include <cmath>
#include <numeric>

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
  if (edges_.empty())
    for (const VekClashBodyGeometry::Edge& one : geometry_.edges)
      edges_.push_back(std::make_unique<VekClashEdge>(*this, one.input, one.curve, one.from, one.to,
                                                      static_cast<int>(edges_.size())));
  box_.SetEmpty(), vertices_.clear(), curved_.clear(), bandStarts_.clear();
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
    if (chords > 1) curved_.push_back(edge->GetIndex());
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

void VekClashBody::BuildBands() const {
  const size_t n = vertices_.size();
  double high = -HUGE_VAL;
  bandLow_ = HUGE_VAL;
  for (const VekMathPoint2D& vertex : vertices_)
    bandLow_ = std::min(bandLow_, vertex[1]), high = std::max(high, vertex[1]);
  constexpr size_t kSidesForABand = 4, kMostBands = 1000;
  const size_t bands = std::min(n / kSidesForABand + 1, kMostBands);
  bandHeight_ = std::max((high - bandLow_) / static_cast<double>(bands), context_.tolerance->MinLength());
  const auto visit = [&](const auto& add) {
    for (size_t i = 0; i < n; ++i) {
      const double a = vertices_[i][1], b = vertices_[i + 1 < n ? i + 1 : 0][1];
      const size_t last = GetBand(std::max(a, b));
      for (size_t band = GetBand(std::min(a, b)); band <= last; ++band) add(band, static_cast<int>(i));
    }
  };
  bandStarts_.assign(bands + 1, 0);
  visit([this](size_t band, int) { ++bandStarts_[band + 1]; });
  std::partial_sum(bandStarts_.begin(), bandStarts_.end(), bandStarts_.begin());
  bandSides_.resize(static_cast<size_t>(bandStarts_.back()));
  std::vector<int> next = bandStarts_;
  visit([&](size_t band, int side) { bandSides_[static_cast<size_t>(next[band]++)] = side; });
}

// A height beyond the loop belongs to the band next to it.
size_t VekClashBody::GetBand(double y) const {
  const double band = (y - bandLow_) / bandHeight_, last = static_cast<double>(bandStarts_.size()) - 2;
  return static_cast<size_t>(std::clamp(band, 0.0, last));
}

// Whether a chord of a free curve passes here: the polygon and the area beside the chord might both count the place, or
// neither.
bool VekClashBody::IsOnChord(const VekMathPoint2D& point) const {
  const size_t n = vertices_.size();
  return std::any_of(curved_.begin(), curved_.end(), [&](int i) {
    const auto at = static_cast<size_t>(i);
    const VekMathPoint2D &from = vertices_[at], &to = vertices_[at + 1 < n ? at + 1 : 0];
    return edges_[at]->GetType() == VekClashEdge::General &&
           std::fabs(VekMathDirection2D(to - from) ^ (point - from)) < context_.tolerance->Epsg() / 2;
  });
}

// The polygon of the vertices, with the areas between its sides and the edges taken off or added.
bool VekClashBody::IsInLoop(const VekMathPoint2D& place) const {
  GetEdges();
  VekMathPoint2D point = place;
  constexpr int kMostTries = 20;
  for (int i = 1; i <= kMostTries && IsOnChord(point); ++i)  // a place beside it is as good
    point = place + i * context_.tolerance->Epsg() * VekMathVector2D(std::cos(i), std::sin(i));
  const double x = point[0], y = point[1];
  const size_t n = vertices_.size();
  if (n == 0) return false;
  if (bandStarts_.empty()) BuildBands();
  bool isInside = false;
  const size_t band = GetBand(y);
  for (int k = bandStarts_[band]; k < bandStarts_[band + 1]; ++k) {
    const auto i = static_cast<size_t>(bandSides_[static_cast<size_t>(k)]);
    const VekMathPoint2D &a = vertices_[i], &b = vertices_[i + 1 < n ? i + 1 : 0];
    if ((a[1] > y) == (b[1] > y)) continue;
    const double side = (b[0] - a[0]) * (y - a[1]) - (b[1] - a[1]) * (x - a[0]);
    if ((side > 0) == (b[1] > a[1])) isInside = !isInside;
  }
  for (const int i : curved_) {
    const auto at = static_cast<size_t>(i);
    if (edges_[at]->IsBesideChord(point, vertices_[at], vertices_[at + 1 < n ? at + 1 : 0])) isInside = !isInside;
  }
  return isInside;
}

bool VekClashBody::IsNearLoop(const VekMathPoint2D& point, double distance) const {
  bool isNear = false;
  const double square = distance * distance;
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
