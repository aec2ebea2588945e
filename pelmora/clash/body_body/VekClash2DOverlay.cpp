/*
 * Cuts the outlines of two bodies at their crossings into pieces, decides for each piece how it
 * lies to the other body, and chains those that bound the common area into closed loops. Positions
 * are compared as lengths along a loop and turned back into an edge and a parameter where a point
 * is needed. The constructor does all the cutting, merges crossing ends into nodes on the way and
 * writes the codes into the caller's crossings. FindBorders then walks from node to node over the
 * pieces that FindBorderPieces picked; its loops point into this object and must not outlive it.
 */
#include "VekClash2DOverlay.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <unordered_map>

#include "VekClash2DContext.h"
#include "VekClashBody.h"

VekClash2DOverlay::VekClash2DOverlay(const VekClashBody& first, const VekClashBody& second,
                                     std::vector<VekClash2DCrossing>& crossings)
    : bodies_{&first, &second}, crossings_(crossings), nodes_(2 * crossings.size()) {
  // A crossing that is no stretch has one place but still owns two events, so both must share a
  // node: crossing 3 owns events 6 and 7, and these are joined.
  for (size_t i = 0; i < crossings.size(); ++i)
    if (!crossings[i].isStretch) nodes_.Join(2 * i + 1, 2 * i);
  for (int k = 0; k < 2; ++k) {
    starts_[k].push_back(0);
    for (const auto& edge : bodies_[k]->GetEdges()) starts_[k].push_back(starts_[k].back() + edge->GetLength());
  }
  for (int k = 0; k < 2; ++k) stretches_[k].resize(bodies_[k]->GetEdges().size());
  // These lists must be complete before the outlines are cut, because Judge looks up the stretches
  // of an edge there.
  for (size_t i = 0; i < crossings.size(); ++i)
    for (int k = 0; k < 2 && crossings[i].isStretch; ++k)
      stretches_[k][static_cast<size_t>(crossings[i].edge[k]->GetIndex())].push_back(i);
  for (int k = 0; k < 2; ++k) CutOutline(k);
  // Cutting the second outline can still merge nodes of the first, so events are replaced by their
  // roots only after both are cut. A later join would leave outdated numbers in the pieces.
  for (Piece& piece : pieces_) piece.start = GetRoot(piece.start), piece.end = GetRoot(piece.end);
  atNodes_.resize(nodes_.GetSize());
  for (size_t i = 0; i < crossings.size(); ++i)
    if (!crossings[i].isStretch) atNodes_[static_cast<size_t>(GetNode(i))].push_back(i);
}

bool VekClash2DOverlay::RunsWithLoop(int side) const { return bodies_[side]->IsMatterLeft(); }

// The length counts from where the loop enters the edge, hence the absolute value: the parameter
// may fall along the loop.
double VekClash2DOverlay::GetAbscissa(int side, const Place& place) const {
  const VekClashEdge& edge = *bodies_[side]->GetEdges()[static_cast<size_t>(place.edge)];
  return starts_[side][static_cast<size_t>(place.edge)] + std::fabs(place.t - edge.GetFrom()) * edge.GetSpeed();
}

VekClash2DOverlay::Place VekClash2DOverlay::GetPlace(int side, double abscissa) const {
  const std::vector<double>& starts = starts_[side];
  if (abscissa >= starts.back()) abscissa -= starts.back();
  // Leaving out the first and last entries keeps the index valid at both ends. With starts 0, 3,
  // 7, 12 the search covers 3 and 7: abscissa 7 gives edge 2, which begins there, and 12 has
  // become 0 and gives edge 0.
  const auto next = std::upper_bound(starts.begin() + 1, starts.end() - 1, abscissa);
  const auto i = next - starts.begin() - 1;
  const VekClashEdge& edge = *bodies_[side]->GetEdges()[static_cast<size_t>(i)];
  const double along = (abscissa - starts[static_cast<size_t>(i)]) / edge.GetSpeed();
  return {static_cast<int>(i), edge.GetFrom() + edge.GetSense() * along};
}

VekMathPoint2D VekClash2DOverlay::EvalAt(int side, double abscissa) const {
  const Place place = GetPlace(side, abscissa);
  return bodies_[side]->GetEdges()[static_cast<size_t>(place.edge)]->EvalPoint2D(place.t);
}

VekClash2DOverlay::State VekClash2DOverlay::Judge(int side, const Place& place) const {
  const VekClashEdge* const edge = bodies_[side]->GetEdges()[static_cast<size_t>(place.edge)].get();
  // Stretches come first: where the outlines run together, the question whether a point lies in
  // the matter has no useful answer.
  for (const size_t i : GetStretches(side, place.edge)) {
    const VekClash2DCrossing& one = crossings_[i];
    if (place.t < std::min(one.t[side], one.u[side]) || place.t > std::max(one.t[side], one.u[side])) continue;
    // Each round tells whether one body has its matter on the left when going from t to u, and
    // compares that with the result so far. Starting from true, the outcome is true when both
    // bodies agree.
    bool isLeft = true;  // of the way from t to u, the same for both
    for (int k = 0; k < 2; ++k)
      isLeft = isLeft == (((one.u[k] >= one.t[k]) == (one.edge[k]->GetSense() > 0)) == bodies_[k]->IsMatterLeft());
    return isLeft ? Same : Opposite;
  }
  return bodies_[1 - side]->IsInMatter(edge->EvalPoint2D(place.t)) ? Inside : Outside;
}

// The code of a place, from the pieces before and behind it.
static int GetCode(int before, int behind) {
  enum { Out = VekClash2DOverlay::Outside, In = VekClash2DOverlay::Inside, Coi = VekClash2DOverlay::Same, On = -1 };
  const auto is = [&](int one, int other) { return before == one && behind == other; };
  const auto pair = [&](int one, int other, int code) { return is(one, other) ? code : 0; };
  // The pairs all differ, so at most one term is not zero and the sum is its code. Pairs that are
  // not listed, such as Coi on both sides, give 0.
  return pair(In, In, InIn) + pair(In, On, InOn) + pair(On, In, OnIn) + pair(In, Out, InOut) + pair(Out, In, OutIn) +
         pair(On, Out, OnOut) + pair(Out, On, OutOn) + pair(Out, Out, OutOut) + pair(Coi, On, CoiOn) +
         pair(On, Coi, OnCoi) + pair(Coi, In, CoiIn) + pair(In, Coi, InCoi) + pair(Coi, Out, CoiOut) +
         pair(Out, Coi, OutCoi);
}

void VekClash2DOverlay::CutOutline(int side) {
  struct Event {
    int event;
    Place place;
    double abscissa;
  };
  std::vector<Event> events;
  for (size_t i = 0; i < crossings_.size(); ++i) {
    const VekClash2DCrossing& one = crossings_[i];
    for (int end = 0; end <= one.isStretch; ++end) {
      const Place place{one.edge[side]->GetIndex(), end ? one.u[side] : one.t[side]};
      events.push_back({static_cast<int>(2 * i) + end, place, GetAbscissa(side, place)});
    }
  }
  std::stable_sort(events.begin(), events.end(),
                   [](const Event& a, const Event& b) { return a.abscissa < b.abscissa; });

  const double total = starts_[side].back(), merge = bodies_[side]->GetContext().GetMergeDistance();
  const size_t n = events.size();
  std::vector<int> states(n, -1);  // behind each event; -1: nothing until the next one
  for (size_t i = 0; i < n; ++i) {
    const Event &from = events[i], &to = events[i + 1 < n ? i + 1 : 0];
    // The last piece runs over the beginning of the loop: with a total of 12, from 10 to 1 makes 1
    // - 10 + 12 = 3. A single event gives a piece of the whole length that ends where it starts.
    const double length = to.abscissa - from.abscissa + (i + 1 < n ? 0 : total);
    const VekMathPoint2D start = EvalAt(side, from.abscissa);
    // Close ends alone do not make one node, since a whole loop may lie between them. So the
    // middle must be close to the start, too.
    if (start.DistanceTo(EvalAt(side, to.abscissa)) <= merge &&
        start.DistanceTo(EvalAt(side, from.abscissa + length / 2)) <= merge) {
      nodes_.Join(static_cast<size_t>(to.event), static_cast<size_t>(from.event));
      continue;
    }
    const State state = Judge(side, GetPlace(side, from.abscissa + length / 2));
    const bool isThin = state <= Inside && IsThin(side, from.abscissa, length);
    pieces_.push_back({side, from.place, to.place, from.event, to.event, state, isThin});
    states[i] = state;
  }

  // The codes: an edge that ends at a crossing is followed by "On".
  const auto find = [&](size_t i, size_t step) {
    // Merged events have no piece behind them, so the search steps on to the next one that has. A
    // step of n - 1 goes backwards modulo n, and the count ends the search when no event has a
    // piece.
    for (size_t k = 0; k < n && states[i] < 0; ++k) i = (i + step) % n;
    return states[i] == Opposite ? static_cast<int>(Same) : states[i];
  };
  for (size_t i = 0; i < n; ++i) {
    VekClash2DCrossing& crossing = crossings_[static_cast<size_t>(events[i].event / 2)];
    if (crossing.isStretch) {
      crossing.code[side] = side ? CoiSame : CoiOpp;
      continue;
    }
    const VekClashEdge& edge = *crossing.edge[side];
    // The tolerance is a length; divided by the speed it can be compared with parameters.
    const double near = bodies_[side]->GetContext().tolerance->Epsg() / edge.GetSpeed();
    const int raw = find(i, 1), before = find((i + n - 1) % n, n - 1);
    const bool begins = std::fabs(crossing.t[side] - edge.GetFrom()) <= near;
    const bool ends = std::fabs(crossing.t[side] - edge.GetTo()) <= near;
    crossing.code[side] = GetCode(begins ? -1 : before, ends ? -1 : raw);
    // GetCode knows no pair for an outline that coincides before and behind, so this case is
    // settled here. Opposite counts as Same by now.
    if (crossing.code[side] == 0 && before == Same && raw == Same) crossing.code[side] = CoiSame;
  }
}

bool VekClash2DOverlay::IsThin(int side, double from, double length) const {
  // A few places are enough, however long the piece is: where outlines stay within the reach for more than a point, the
  // crossings have a stretch, and the piece ends there. The middle comes first, because it nearly always decides.
  constexpr int kPlaces = 16;
  const double total = starts_[side].back();
  for (int i = 0; i < kPlaces - 1; ++i) {
    const double at = from + length * ((i + kPlaces / 2) % kPlaces) / kPlaces;
    if (!bodies_[1 - side]->IsNearLoop(EvalAt(side, at < total ? at : at - total),
                                       bodies_[side]->GetContext().GetReach()))
      return false;
  }
  return true;
}

bool VekClash2DOverlay::IsThin(const Loop& border) const {
  if (std::any_of(border.begin(), border.end(), [](const Piece* one) { return !IsThin(*one); })) return false;
  // Many pieces that both outlines share can enclose anything.
  double area = 0, length = 0;
  std::optional<VekMathPoint2D> first, last;
  // The cross products add up twice the area of a fan of triangles around the first place. Pieces
  // must follow each other without jumps for this, so those of a body that borders pass against
  // its loop are sampled from their end.
  for (const Piece* piece : border) {
    const double total = starts_[piece->side].back(), from = GetAbscissa(piece->side, piece->from);
    double own = GetAbscissa(piece->side, piece->to) - from;
    // A piece across the beginning of the loop, or one of its whole length, would come out
    // negative or zero.
    if (own <= 0) own += total;
    length += own;
    constexpr int kPlaces = 64;
    for (int i = 0; i <= kPlaces; ++i) {
      const double ratio = static_cast<double>(RunsWithLoop(piece->side) ? i : kPlaces - i) / kPlaces;
      const double at = from + ratio * own;
      const VekMathPoint2D next = EvalAt(piece->side, at < total ? at : at - total);
      if (!first) first = last = next;
      area += (*last - *first) ^ (next - *first);
      last = next;
    }
  }
  // A strip has two long sides, so its area is about its width times half its border. One 10 long
  // and 0.1 wide has area 1 and a border of about 20; with a reach of 0.1 the limit is 1 as well.
  return std::fabs(area / 2) <= bodies_[0]->GetContext().GetReach() * length / 2;
}

int VekClash2DOverlay::GetContained() const {
  struct {
    bool isIn = true, isThere = false, hasInside = false;
  } sides[2];
  // A body is contained when at least one piece lies in or on the other one, no piece is really
  // outside, and the other body has none really inside. Thin pieces speak neither for nor against
  // it. If both qualify, as with equal outlines, the answer is 0.
  for (const Piece& piece : pieces_) {
    auto& side = sides[piece.side];
    const bool isInside = piece.state == Inside && !piece.isThin;
    side.isIn = side.isIn && (piece.state == Inside || piece.state == Same || piece.isThin);
    side.isThere = side.isThere || piece.state == Inside || piece.state == Same;
    side.hasInside = side.hasInside || isInside;
  }
  for (int k = 0; k < 2; ++k)
    if (sides[k].isThere && sides[k].isIn && !sides[1 - k].hasInside) return k;
  return -1;
}

// The direction from an end of a piece to a place on it.
double VekClash2DOverlay::GetAngle(const Piece& piece, bool atEnd, double distance) const {
  const double total = starts_[piece.side].back();
  double at = GetAbscissa(piece.side, atEnd ? piece.to : piece.from);
  const VekMathPoint2D end = EvalAt(piece.side, at);
  at += atEnd ? -distance : distance;
  const VekMathVector2D way = EvalAt(piece.side, at < 0 ? at + total : at) - end;
  return std::atan2(way[1], way[0]);
}

// At every node as many pieces should arrive as leave. But a stretch stands for all places within the reach, so beside
// a sharp corner it can swallow the meeting that belongs to one with the next edge: then the border ends where nothing
// goes on. Thin pieces are as good on the border as off it, and some of them lead from one such end to another.
std::vector<bool> VekClash2DOverlay::FindBorderPieces() const {
  std::vector<bool> isOn;
  std::vector<int> open(nodes_.GetSize());  // how many more pieces arrive than leave
  const auto getNode = [this](size_t i, bool atEnd) {
    const Piece& piece = pieces_[i];
    return static_cast<size_t>(RunsWithLoop(piece.side) == atEnd ? piece.end : piece.start);
  };
  for (size_t i = 0; i < pieces_.size(); ++i) {
    isOn.push_back(IsOnBorder(pieces_[i]));
    // Each piece takes one from a node and gives one to another, so the sum over all nodes stays
    // 0: a surplus at one node means a deficit elsewhere.
    if (isOn[i]) --open[getNode(i, false)], ++open[getNode(i, true)];
  }
  if (std::all_of(open.begin(), open.end(), [](int n) { return n == 0; })) return isOn;

  std::vector<std::vector<size_t>> thin(open.size());
  for (size_t i = 0; i < pieces_.size(); ++i)
    for (int end = 0; end < 2 && IsThin(pieces_[i]); ++end) thin[getNode(i, end)].push_back(i);
  // Searches breadth first from a node with a surplus to one with a deficit, and switches every
  // thin piece on the path. The nodes between keep their balance, and both ends come one step
  // closer to 0.
  const auto closeFrom = [&](size_t node) {
    // The start is entered as reached so that no path leads back through it. Its 0 is no piece and
    // is not read.
    std::unordered_map<size_t, size_t> reachedBy{{node, 0}};
    std::vector<size_t> next{node};
    for (size_t k = 0; k < next.size(); ++k) {
      size_t at = next[k];
      if (open[at] < 0) {
        for (++open[at], --open[node]; at != node;) {
          const size_t piece = reachedBy[at];
          isOn[piece] = !isOn[piece];
          // The piece has just been switched, so the negation gives its former state, and with it
          // the node from which the search had entered it.
          at = getNode(piece, !isOn[piece]);
        }
        return true;
      }
      // One that is left out can leave here, or one that arrives can be left out.
      for (const size_t i : thin[at])
        if (getNode(i, isOn[i]) == at && reachedBy.emplace(getNode(i, !isOn[i]), i).second)
          next.push_back(getNode(i, !isOn[i]));
    }
    return false;
  };
  // Each success lowers the surplus by one, so this ends. What cannot be balanced stays open, and
  // FindBorders may then fail.
  for (size_t node = 0; node < open.size(); ++node)
    while (open[node] > 0 && closeFrom(node)) {
    }
  return isOn;
}

bool VekClash2DOverlay::FindBorders(std::vector<Loop>& borders) const {
  const std::vector<bool> isOn = FindBorderPieces();
  std::vector<std::vector<const Piece*>> leaving(nodes_.GetSize());
  for (size_t i = 0; i < pieces_.size(); ++i)
    if (const Piece& piece = pieces_[i]; isOn[i])
      leaving[static_cast<size_t>(RunsWithLoop(piece.side) ? piece.start : piece.end)].push_back(&piece);
  const auto getLength = [this](const Piece& piece) {
    const double length = GetAbscissa(piece.side, piece.to) - GetAbscissa(piece.side, piece.from);
    return length > 0 ? length : length + starts_[piece.side].back();
  };
  // Where several pieces leave, the border of an area continues with the next one clockwise from where it came. So
  // areas that touch in a point stay separate.
  const auto takeNext = [&](const Piece& arrived, std::vector<const Piece*>& from) {
    size_t best = 0;
    if (from.size() > 1) {
      // A quarter of the shortest piece keeps the places that give the directions well within all
      // the pieces compared.
      double distance = getLength(arrived);
      for (const Piece* one : from) distance = std::min(distance, getLength(*one));
      const double back = GetAngle(arrived, RunsWithLoop(arrived.side), distance / 4);
      double least = HUGE_VAL;
      for (size_t i = 0; i < from.size(); ++i) {
        // Turns lie above 0 and up to a full circle, so going straight back comes last. If the
        // border came from 180 degrees and pieces leave at 90 and -90, the turns are 90 and 270,
        // and the first one is taken.
        double turn = back - GetAngle(*from[i], !RunsWithLoop(from[i]->side), distance / 4);
        if (turn <= 0) turn += 2 * std::numbers::pi;
        if (turn < least) least = turn, best = i;
      }
    }
    const Piece* const next = from[best];
    from.erase(from.begin() + static_cast<std::ptrdiff_t>(best));
    return next;
  };
  for (size_t node = 0; node < leaving.size(); ++node)
    while (!leaving[node].empty()) {
      Loop loop{leaving[node].front()};
      leaving[node].erase(leaving[node].begin());
      for (;;) {
        const Piece& last = *loop.back();
        const auto end = static_cast<size_t>(RunsWithLoop(last.side) ? last.end : last.start);
        // Back at the start, the border is closed, unless another one passes here that must be finished first.
        if (end == node) {
          if (leaving[end].empty()) break;
          // The first piece competes again in a copy, so that asking does not use up any piece. If
          // it wins, the border closes here; otherwise the walk takes one of the others.
          std::vector<const Piece*> all = leaving[end];
          all.push_back(loop.front());
          if (takeNext(last, all) == loop.front()) break;
        }
        // Borders found before stay in the list, so a caller must heed the result and not just
        // look at what it got.
        if (leaving[end].empty()) return false;
        loop.push_back(takeNext(last, leaving[end]));
      }
      if (!IsThin(loop)) borders.push_back(std::move(loop));
    }
  return true;
}
