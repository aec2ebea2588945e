/*
 * Decides whether a place that lies in the other body after a move belongs to an overlap that was
 * there before the move. The constructor turns the inside pieces of the overlay into sorted
 * stretches for each body. From the place, the search walks along the border of the present
 * overlap, changing from one outline to the other where the first one leaves the other body, until
 * it meets a former stretch that still lies inside. What it has walked is remembered for later
 * questions about the same move and dropped when the move changes, so const calls write to shared
 * state. The bodies and the pieces of the overlay are borrowed and have to outlive the object.
 */
#include "VekClash2DFormerOverlaps.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekClash2DContext.h"
#include "VekClash2DOverlay.h"
#include "VekClash2DStretches.h"
#include "VekClashBody.h"

// The index of the edge plus the share of it that is passed. On edge 3 with parameters from 2 to
// 6, t = 3 gives 3.25. This also works when the edge runs against its parameters, as both
// differences are negative then.
static double GetPosition(const VekClashEdge& edge, double t) {
  return edge.GetIndex() + (t - edge.GetFrom()) / (edge.GetTo() - edge.GetFrom());
}

// Of a position on an edge or, beyond its ends, of the nearer one.
static double GetParam(const VekClashEdge& edge, double position) {
  // The inverse of GetPosition: 3.25 on that edge gives 3 again, while 4.7 is clamped to its end,
  // 6.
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
    // A piece that passes the start of the loop ends at a smaller position than it begins. In a
    // loop of 10 edges, 9.5 to 0.5 is stored as 9.5 to 10.5, so that `from` never lies behind
    // `to`.
    stretches_[piece.side].push_back({from, to < from ? to + static_cast<double>(edges.size()) : to, &piece});
  }
  // GetGap and GetNext search by bisection and need this order.
  for (std::vector<Stretch>& some : stretches_) std::ranges::sort(some, {}, &Stretch::from);
  for (const int k : {0, 1})
    hasFree_[k] = std::ranges::any_of(bodies_[k]->GetEdges(),
                                      [](const auto& edge) { return edge->GetType() == VekClashEdge::General; });
}

// Whether a place that was moved lies on the border of what the bodies have in common. Where both outlines run
// together, that lies beside them or not.
static bool IsOnBorder(const VekClashEdge& edge, double t, const VekMathVector2D& way, const VekClashBody& other) {
  const VekTolerance& tolerance = *other.GetContext().tolerance;
  const VekMathPoint2D place = edge.EvalPoint2D(t) + way;
  // Away from the other outline, the place itself gives the answer. On the outline it could fall
  // on either side, so a place 10 resolutions to the left of the tangent is tested instead.
  if (!other.IsNearLoop(place, tolerance.Epsg())) return other.IsInMatter(place);
  const VekMathVector2D along = edge.EvalAround2D(t);
  return other.IsInMatter(place + VekClash2DFormerOverlaps::kNarrow * tolerance.Resolution() / along.Norm() *
                                      VekMathVector2D(-along[1], along[0]));
}

// Returns the parameter where the moved edge first leaves the other body on the way from `from` to
// `to`, which may lead backwards. A line against lines and circles is cut at its crossings with
// the other outline; any other combination is halved until the pieces are small enough to be
// settled by their middle.
std::optional<double> VekClash2DFormerOverlaps::FindWayOut(const VekClashEdge& edge, double from, double to,
                                                           const VekMathVector2D& way,
                                                           const VekClashBody& other) const {
  const VekTolerance& tolerance = *other.GetContext().tolerance;
  const double near = tolerance.Epsg(), narrow = kNarrow * tolerance.Resolution();
  const bool isForward = from <= to;
  const auto isInside = [&](double t) { return IsOnBorder(edge, t, way, other); };
  // The comparison yields the index of the other body: 0 if it is the first one, else 1.
  if (edge.GetType() == VekClashEdge::Line && !hasFree_[&other != bodies_[0]]) {
    // It may cross thousands of edges, and mostly leaves the other body soon.
    constexpr double kFewEdges = 64;
    VekMathPoint corners[2];
    other.GetBox().GetLow(corners[0]), other.GetBox().GetHigh(corners[1]);
    // The first step covers the share that 64 edges have in the diagonal of the box. With 6400
    // edges and a diagonal of 1000 that is a length of 10, divided by the speed to get a
    // parameter. The step doubles each round.
    double length = kFewEdges / other.GetNumberOfEdges() * corners[0].DistanceTo(corners[1]) / edge.GetSpeed();
    for (double at = from; at != to; length *= 2) {
      const double end = isForward ? std::min(at + length, to) : std::max(at - length, to), low = std::min(at, end),
                   high = std::max(at, end);
      std::vector<double> ends = VekClash2DStretches::GetCrossings({&edge, low, high}, way, other, near);
      if (!isForward) std::ranges::reverse(ends);
      // The end has to be among the stops, as the outer loop finishes when `at` equals `to`
      // exactly. Before the last step, `at` stays at the last crossing, and the next round tests
      // the rest from there.
      if (end == to) ends.push_back(to);
      for (const double next : ends) {
        // Between neighbouring crossings the line stays on one side, so the middle speaks for the
        // whole interval. Intervals up to `narrow` are passed over, whatever their side.
        if (std::fabs(next - at) * edge.GetSpeed() > narrow && !isInside(std::midpoint(at, next))) return at;
        at = next;
      }
    }
    return std::nullopt;
  }
  std::vector<VekClashEdge::Chord> open = edge.GetChords(std::min(from, to), std::max(from, to));
  // `open` is used as a stack that is popped from its back.
  if (isForward) std::ranges::reverse(open);  // the next one stands last
  while (!open.empty()) {
    const VekClashEdge::Chord chord = open.back();
    open.pop_back();
    const VekMathVector2D half = 0.5 * (chord.ends[1] - chord.ends[0]);
    const VekMathPoint2D middle = chord.ends[0] + half + way;
    const double reach = half.Norm() + chord.beside;
    const bool isInside = other.IsInMatter(middle) || other.IsNearLoop(middle, near);
    // A piece this small is settled by its middle: outside, the walk ends where the piece begins
    // in walking direction; inside, the walk goes on.
    if (reach <= narrow) {
      if (!isInside) return chord.t[isForward ? 0 : 1];
      continue;
    }
    // A larger piece is passed at once if its middle lies inside and the other outline stays out
    // of its reach. Otherwise it is halved, even if the middle lies outside, to find the first
    // place of leaving.
    if (isInside && !other.MayBeNearLoop(middle, reach, reach / 4)) continue;
    const auto halves = chord.Halve();
    // The half that is met first goes on top.
    open.push_back(halves[isForward]), open.push_back(halves[!isForward]);
  }
  return std::nullopt;
}

// Positions may be negative or exceed the number of edges, as a walk can lead through the start of
// the loop. When `from` equals `to`, nothing is tested and `to` is returned.
double VekClash2DFormerOverlaps::Follow(int body, double from, double to, const VekMathVector2D& way) const {
  const auto& edges = bodies_[body]->GetEdges();
  const auto n = static_cast<double>(edges.size());
  const bool isForward = from <= to;
  for (double at = from, next; at != to; at = next) {
    // At a border between edges, the direction chooses the edge: from 3 it is edge 3 forwards and
    // edge 2 backwards.
    const double index = isForward ? std::floor(at) : std::ceil(at) - 1;
    next = isForward ? std::min(index + 1, to) : std::max(index, to);
    // Wraps the index into the loop: with 10 edges, -1 becomes 9. The difference of -10 is kept in
    // `before` and added to the result again, so that it stays in the caller's round.
    const VekClashEdge& edge = *edges[static_cast<size_t>(index - n * std::floor(index / n))];
    const double before = index - edge.GetIndex();  // rounds
    if (const auto out =
            FindWayOut(edge, GetParam(edge, at - before), GetParam(edge, next - before), way, *bodies_[1 - body]))
      return GetPosition(edge, *out) + before;
  }
  return to;
}

// Stricter than IsOnBorder: a place within the tolerance of the other outline does not count as
// inside.
bool VekClash2DFormerOverlaps::IsInside(int body, double position, const VekMathVector2D& way) const {
  const auto& edges = bodies_[body]->GetEdges();
  const double n = static_cast<double>(edges.size()), first = position - n * std::floor(position / n);
  // Rounding may bring the position to the number of edges itself, which is no valid index.
  const VekClashEdge& edge = *edges[std::min(static_cast<size_t>(first), edges.size() - 1)];
  const VekMathPoint2D place = edge.EvalPoint2D(GetParam(edge, first)) + way;
  const VekClashBody& other = *bodies_[1 - body];
  return other.IsInMatter(place) && !other.IsNearLoop(place, other.GetContext().tolerance->Epsg());
}

// Counts the stretches that begin at or before the place. With stretches from 1 and 4, position
// 0.5 gives 0, position 2 gives 1 and position 5 gives 2; 0 and 2 are the same gap.
size_t VekClash2DFormerOverlaps::GetGap(int body, const VekClashEdge& edge, double t) const {
  const auto next = std::ranges::upper_bound(stretches_[body], GetPosition(edge, t), {}, &Stretch::from);
  return static_cast<size_t>(next - stretches_[body].begin());
}

std::optional<double> VekClash2DFormerOverlaps::FindNear(int body, const VekMathPoint2D& place) const {
  const VekClashBody& own = *bodies_[body];
  const double narrow = kNarrow * own.GetContext().tolerance->Resolution();
  // The search radius is twice `narrow`, 20 resolutions. A part farther away is no match, and each
  // closer one lowers the bound for those after it.
  double square = 4 * narrow * narrow;
  std::optional<double> found;
  const std::vector<VekClashBody::Part>& parts = own.GetParts();
  own.GetPartBoxes().VisitNear(
      VekMathPoint(place[0], place[1], 0), 0, static_cast<int>(parts.size()) - 1, square, [&](int i) {
        const VekClashBody::Part& part = parts[static_cast<size_t>(i)];
        const VekClashEdge::Mark* const ends = &part.edge->GetMarks()[part.mark];
        const VekMathVector2D side = ends[1].place - ends[0].place;
        // Projects the place on the chord between two marks, clamped to its ends. The distance is
        // reduced by `beside`, but not below zero, and the parameter is interpolated along the
        // chord.
        const double on = std::clamp((place - ends[0].place) * side / side.SquareNorm(), 0.0, 1.0),
                     distance = std::max(0.0, place.DistanceTo(ends[0].place + on * side) - ends[0].beside);
        if (distance * distance < square)
          square = distance * distance, found = GetPosition(*part.edge, std::lerp(ends[0].t, ends[1].t, on));
        return true;
      });
  return found;
}

std::optional<VekClash2DFormerOverlaps::Stretch> VekClash2DFormerOverlaps::GetNext(int body, double from,
                                                                                   int sense) const {
  const std::vector<Stretch>& all = stretches_[body];
  if (all.empty()) return std::nullopt;
  const double n = bodies_[body]->GetNumberOfEdges();
  // The candidate is the last stretch that begins at or before `from`. If none does, the last one
  // of the previous round is taken: with 10 edges, a stretch from 9.5 to 10.5 becomes -0.5 to 0.5,
  // which contains 0.2.
  const auto behind = std::ranges::upper_bound(all, from, {}, &Stretch::from);
  Stretch last = behind == all.begin() ? all.back() : *std::prev(behind);
  if (behind == all.begin()) last.from -= n, last.to -= n;
  // Backwards, the stretch is entered at its end, so both ends are swapped.
  if (sense < 0) return Stretch{last.to, last.from, last.piece};
  if (last.to > from) return last;
  if (behind != all.end()) return *behind;
  // Nothing follows in this round, so the first stretch of the next one is returned, shifted by a
  // whole loop.
  Stretch first = all.front();
  first.from += n, first.to += n;
  return first;
}

// The border of an overlap leads along one outline until that leaves the other body, and on along the other one. It
// belongs to a former overlap if any of it lay inside before.
std::optional<std::array<double, 2>> VekClash2DFormerOverlaps::Find(int body, const VekClashEdge& edge, double t,
                                                                    const VekMathVector2D& way) const {
  // Moving the second body by (2, 0) is the same situation as moving the first by (-2, 0).
  // Expressed as a move of the first body, questions about either body share what is known.
  const VekMathVector2D firstMove = (body == 0 ? 1 : -1) * way;
  if (firstMove[0] != lastMove_[0] || firstMove[1] != lastMove_[1])
    lastMove_ = firstMove, known_[0].clear(), known_[1].clear();
  if (bodies_[body]->GetAcrossSlit(edge)) return std::array{edge.GetLow(), edge.GetHigh()};  // no border
  const double start = GetPosition(edge, t);
  const auto findKnown = [&](int side, double at) {
    return std::ranges::find_if(known_[side], [&](const Stretch& one) { return one.from <= at && at <= one.to; });
  };
  const auto getPart = [&] {
    // The known run has to contain the start: either the lookup before has found it, or `keep` has
    // just stored the first run, which contains it. GetParam cuts the run down to this edge.
    const auto known = findKnown(body, start);
    const double a = GetParam(edge, known->from), b = GetParam(edge, known->to);
    return std::array{std::min(a, b), std::max(a, b)};
  };
  if (findKnown(body, start) != known_[body].end()) return getPart();
  std::vector<Run> runs;
  // Runs may pass the place where the loop starts.
  const auto keep = [&] {
    const int sense = bodies_[body]->IsMatterLeft() ? 1 : -1;
    // The walk began at the place itself. The part of the edge before it is added as far as it
    // lies inside, so that the part returned reaches to both sides of the place.
    runs[0].from = Follow(body, start, edge.GetIndex() + (sense > 0 ? 0 : 1), way);
    for (const Run& run : runs) {
      const double n = bodies_[run.body]->GetNumberOfEdges();
      const double from = std::min(run.from, run.to), to = std::max(run.from, run.to);
      // Lookups use positions of a single round, so a run is stored in each round where it touches
      // the loop: with 10 edges, 9.5 to 10.5 is kept also as -0.5 to 0.5.
      for (const double round : {-n, 0.0, n})
        if (to + round >= 0 && from + round <= n) known_[run.body].push_back({from + round, to + round});
    }
    return getPart();
  };
  double at = start;
  int side = body;
  // Bounds the changes of outline, as a walk that keeps missing its start would not end. Two
  // stretches in all allow 20 runs; after that the answer is none.
  const size_t most = 2 * (stretches_[0].size() + stretches_[1].size()) + 16;
  while (runs.size() < most) {
    const VekClashBody& own = *bodies_[side];
    const VekClashBody& other = *bodies_[1 - side];
    const int sense = own.IsMatterLeft() ? 1 : -1;
    const double n = own.GetNumberOfEdges();
    // Seen from the other outline, the same move has the opposite sign.
    const VekMathVector2D move = (side == body ? 1 : -1) * way;
    if (findKnown(side, at) != known_[side].end()) return keep();
    // Once round, or back to the start.
    double round = at + sense * n;
    // The way left to the start, in walking direction: with 10 edges, from 8 to a start at 2 it is
    // fmod(2 - 8 + 20, 10) = 4, so the run is round at 12.
    if (side == body && !runs.empty()) round = at + sense * std::fmod(sense * (start - at) + 2 * n, n);
    Run& run = runs.emplace_back(Run{side, at, at});
    double& reached = run.to;
    const VekClashEdge* across = nullptr;  // the other side of a slit that the outline has reached
    while (reached != round && !across) {
      // GetNext works within one round, so whole turns are taken off and added again.
      const double turns = n * std::floor(reached / n);
      const auto next = GetNext(side, reached - turns, sense);
      // A stretch that begins only beyond `round` has no say; the walk then leads up to `round`.
      const bool isFormer = next && sense * (round - next->from - turns) > 0;
      const double from = isFormer ? next->from + turns : round;
      while (sense * (from - reached) > 0) {  // edge by edge: the next one may be known
        const double edgeEnd = sense > 0 ? std::floor(reached) + 1 : std::ceil(reached) - 1,
                     end = sense * (from - edgeEnd) > 0 ? edgeEnd : from;
        const double index = sense > 0 ? edgeEnd - 1 : edgeEnd;
        across = own.GetAcrossSlit(*own.GetEdges()[static_cast<size_t>(index - n * std::floor(index / n))]);
        if (across) break;
        reached = Follow(side, reached, end, move);
        if (reached != end) break;
        const double place = reached - n * std::floor(reached / n);
        if (findKnown(side, place) != known_[side].end()) return keep();
      }
      if (across || !isFormer || sense * (from - reached) > 0) break;
      const double to = next->to + turns;
      // What was parted may still touch where it began. Farther on, it borders on the overlap also where the outlines
      // have come to run together.
      for (const double end : {reached, std::midpoint(reached, to)})
        if (Follow(side, reached, end, move) == end && (end != reached || IsInside(side, end, move))) {
          reached = end;
          return keep();
        }
      reached = Follow(side, reached, to, move);
      if (reached != to) break;
      // A tiny step past the end, or GetNext could give the same stretch again.
      reached = to + sense * 1e-9;
    }
    if (across) {
      // Both sides of a slit are skipped: the walk goes on behind the partner edge in its own
      // sense, at its end forwards and at its start backwards.
      at = std::fmod(across->GetIndex() + (sense > 0 ? 1 : 0), n);
      continue;
    }
    // The whole border was walked without meeting a former stretch, so the overlap is new.
    if (reached == round) return std::nullopt;
    // On along the other outline.
    const double position = reached - n * std::floor(reached / n);
    const VekClashEdge& last = *own.GetEdges()[std::min(static_cast<size_t>(position), own.GetEdges().size() - 1)];
    // The place of leaving is moved before the nearest position on the other outline is sought.
    // Without one in reach, the border cannot be followed and the answer is none.
    const auto found = FindNear(1 - side, last.EvalPoint2D(GetParam(last, position)) + move);
    if (!found) return std::nullopt;
    const VekClashEdge& there = *other.GetEdges()[std::min(static_cast<size_t>(*found), other.GetEdges().size() - 1)];
    // `narrow` becomes a share of the edge, the unit of positions. The distances tried run from
    // 1/64 of it in fourfold steps up to 4 times it, as long as they stay below half an edge.
    const double narrow = kNarrow * other.GetContext().tolerance->Resolution() / there.GetLength();
    bool isOn = false;
    // A small overlap may end right there, and what lies farther on belongs to another one.
    for (double ahead = narrow / 64; ahead < std::min(0.5, 5 * narrow) && !isOn; ahead *= 4) {
      at = *found + (other.IsMatterLeft() ? ahead : -ahead);
      const double n = other.GetNumberOfEdges(), position = at - n * std::floor(at / n);
      const VekClashEdge& on = *other.GetEdges()[std::min(static_cast<size_t>(position), other.GetEdges().size() - 1)];
      isOn = IsOnBorder(on, GetParam(on, position), -1 * move, own);
    }
    if (!isOn) return std::nullopt;
    at -= other.GetNumberOfEdges() * std::floor(at / other.GetNumberOfEdges());
    side = 1 - side;
  }
  return std::nullopt;
}

// Each stretch gives two parts, one for either end, with equal low and high parameters.
std::vector<VekClash2DFormerOverlaps::Part> VekClash2DFormerOverlaps::GetEnds(int body) const {
  std::vector<Part> ends;
  const auto& edges = bodies_[body]->GetEdges();
  for (const Stretch& one : stretches_[body])
    for (const VekClash2DOverlay::Place& end : {one.piece->from, one.piece->to})
      ends.push_back({body, edges[static_cast<size_t>(end.edge)].get(), end.t, end.t});
  return ends;
}
