#include "VekClash2DFormerOverlaps.h"

#include <algorithm>
#include <cmath>

#include "VekClash2DContext.h"
#include "VekClash2DOverlay.h"
#include "VekClashBody.h"

static double GetPosition(const VekClashEdge& edge, double t) {
  return edge.GetIndex() + (t - edge.GetFrom()) / (edge.GetTo() - edge.GetFrom());
}

// Of a position on an edge or, beyond its ends, of the nearer one.
static double GetParam(const VekClashEdge& edge, double position) {
  return std::lerp(edge.GetFrom(), edge.GetTo(), std::clamp(position - edge.GetIndex(), 0.0, 1.0));
}

VekClash2DFormerOverlaps::VekClash2DFormerOverlaps(const VekClashBody& first, const VekClashBody& second,
                                                   const VekClash2DOverlay& overlay)
    : bodies_{&first, &second} {
  for (const VekClash2DOverlay::Piece& piece : overlay.GetPieces()) {
    if (piece.state != VekClash2DOverlay::Inside || piece.isThin) continue;
    const auto& edges = bodies_[piece.side]->GetEdges();
    const double from = GetPosition(*edges[static_cast<size_t>(piece.from.edge)], piece.from.t),
                 to = GetPosition(*edges[static_cast<size_t>(piece.to.edge)], piece.to.t);
    stretches_[piece.side].push_back({from, to < from ? to + static_cast<double>(edges.size()) : to});
  }
  for (std::vector<Stretch>& some : stretches_) std::ranges::sort(some, {}, &Stretch::from);
}

// Whether both places lie along one straight part of a body: then so does all between them.
static bool AreAlong(const VekClashBody& body, const VekMathPoint2D& from, const VekMathPoint2D& to, double near) {
  const std::vector<VekClashBody::Part>& parts = body.GetParts();
  bool isFound = false;
  body.GetPartBoxes().VisitNear(
      VekMathPoint(from[0], from[1], 0), 0, static_cast<int>(parts.size()) - 1, near * near, [&](int i) {
        const VekClashBody::Part& part = parts[static_cast<size_t>(i)];
        const VekClashEdge::Mark* const ends = &part.edge->GetMarks()[part.mark];
        const VekClashEdge::Chord chord{part.edge, {ends[0].t, ends[1].t}, {ends[0].place, ends[1].place}, 0};
        isFound = ends[0].beside <= near && chord.GetDistanceTo(from) <= near && chord.GetDistanceTo(to) <= near;
        return !isFound;
      });
  return isFound;
}

bool VekClash2DFormerOverlaps::LeadsInside(const VekClashEdge& edge, double from, double to, const VekMathVector2D& way,
                                           const VekClashBody& other) const {
  constexpr double kNarrow = 10;  // resolutions: slits in a body that are no wider part nothing
  const VekTolerance& tolerance = *other.GetContext().tolerance;
  const double near = tolerance.Epsg(), narrow = kNarrow * tolerance.Resolution();
  std::vector<VekClashEdge::Chord> open = edge.GetChords(std::min(from, to), std::max(from, to));
  while (!open.empty()) {
    const VekClashEdge::Chord chord = open.back();
    open.pop_back();
    const VekMathVector2D half = 0.5 * (chord.ends[1] - chord.ends[0]);
    const VekMathPoint2D middle = chord.ends[0] + half + way;
    const double reach = half.Norm() + chord.beside;
    if (!other.IsInMatter(middle) && !other.IsNearLoop(middle, near)) return false;
    if (reach <= narrow || !other.MayBeNearLoop(middle, reach, reach / 4)) continue;
    if (chord.beside <= near && AreAlong(other, chord.ends[0] + way, chord.ends[1] + way, near)) continue;
    const auto halves = chord.Halve();
    open.insert(open.end(), halves.begin(), halves.end());
  }
  return true;
}

bool VekClash2DFormerOverlaps::LeadsInside(int body, double from, double to, const VekMathVector2D& way) const {
  const auto& edges = bodies_[body]->GetEdges();
  const double round = static_cast<double>(edges.size()) * std::floor(from / static_cast<double>(edges.size()));
  from -= round, to -= round;
  for (double at = from, next; at < to; at = next) {
    const double index = std::floor(at);
    next = std::min(index + 1, to);
    const VekClashEdge& edge = *edges[static_cast<size_t>(index) % edges.size()];
    const double before = index - edge.GetIndex();  // a round
    if (!LeadsInside(edge, GetParam(edge, at - before), GetParam(edge, next - before), way, *bodies_[1 - body]))
      return false;
  }
  return true;
}

bool VekClash2DFormerOverlaps::IsInside(int body, double position, const VekMathVector2D& way) const {
  const auto& edges = bodies_[body]->GetEdges();
  const double n = static_cast<double>(edges.size()), first = position - n * std::floor(position / n);
  const VekClashEdge& edge = *edges[std::min(static_cast<size_t>(first), edges.size() - 1)];
  const VekMathPoint2D place = edge.EvalPoint2D(GetParam(edge, first)) + way;
  const VekClashBody& other = *bodies_[1 - body];
  return other.IsInMatter(place) && !other.IsNearLoop(place, other.GetContext().tolerance->Epsg());
}

std::optional<std::array<double, 2>> VekClash2DFormerOverlaps::Find(int body, const VekClashEdge& edge, double t,
                                                                    const VekMathVector2D& way) const {
  const std::vector<Stretch>& all = stretches_[body];
  if (all.empty()) return std::nullopt;
  const double n = bodies_[body]->GetNumberOfEdges(), at = GetPosition(edge, t);
  const auto getPart = [&](double from, double to) {
    const double a = GetParam(edge, from), b = GetParam(edge, to);
    return std::array{std::min(a, b), std::max(a, b)};
  };
  // The nearest ones on both sides.
  const auto next = std::ranges::lower_bound(all, at, {}, &Stretch::from);
  Stretch before = next == all.begin() ? all.back() : *std::prev(next),
          behind = next == all.end() ? all.front() : *next;
  if (next == all.begin()) before.from -= n, before.to -= n;
  if (next == all.end()) behind.from += n, behind.to += n;
  if (before.to >= at) return getPart(before.from, before.to);
  // What was parted may still touch where it began: of the others that or the middle lies inside.
  for (const double part : {0.0, 0.5}) {
    const double ahead = std::lerp(behind.from, behind.to, part), back = std::lerp(before.to, before.from, part);
    if (IsInside(body, ahead, way) && LeadsInside(body, at, ahead, way)) return getPart(at, behind.to);
    if (IsInside(body, back, way) && LeadsInside(body, back, at, way)) return getPart(before.from, at);
  }
  return std::nullopt;
}
