// What the walks along the surface find: places, and stretches that join.

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <span>

#include "VekBisect.h"
#include "VekCrvSurSearch.h"
#include "VekHoldsBetween.h"
#include "VekNurbsShape.h"
#include "VekSurface.h"

namespace {

constexpr double kOnBorder = 1e-3;  // tolerances beside the limits that are rounding
constexpr double kLevel = 1e-6;     // sine of a slope that may be rounding
constexpr double kSlack = 10;       // flat heights that a curve which touches the surface may reach beside the place

}  // namespace

// --- The results of a walk

// A node of a walk, or a place between two of them, with what the curve does there.
struct VekCrvSurSearch::Mark {
  enum Kind { kPlain, kCrossing, kContact, kFlat, kEnd } kind;
  VekCrvSurNode node;
};

// Marks that follow each other within the tolerance, by the ranks of the first and the last one, and how the walk ended
// there.
struct VekCrvSurSearch::Passage {
  size_t first, last;
  VekCrvSurExit exits[2];
  bool GoesThrough() const { return exits[0] != VekCrvSurExit::kApart && exits[1] != VekCrvSurExit::kApart; }
};

void VekCrvSurSearch::TakeWalk(const VekCrvSurFollower::Walk& walk) {
  std::vector<Mark> marks = MarkPlaces(walk);
  MarkCorners(walk, marks);
  const auto isNear = [this](const Mark& mark) { return mark.node.distance <= tolerance_; };
  for (size_t first = 0; first < marks.size(); ++first) {
    if (!isNear(marks[first])) continue;
    size_t last = first;
    while (last + 1 < marks.size() && isNear(marks[last + 1])) ++last;
    Passage passage{first,
                    last,
                    {first == 0 ? walk.exits[0] : VekCrvSurExit::kApart,
                     last + 1 == marks.size() ? walk.exits[1] : VekCrvSurExit::kApart}};
    for (const bool end : {false, true}) EndAtFold(marks, passage, end);
    TakePassage(marks, passage);
    first = std::max(last, passage.last);
  }
}

// Heights below this are as good as none.
double VekCrvSurSearch::GetFlatHeight() const { return 20 * follower_.GetNoise(); }

// Whether the curve goes away from the surface, or comes nearer. Beside a border rounding is ignored, and where the
// curve is level, neither is told.
double VekCrvSurSearch::GetDrift(const VekCrvSurNode& node) const {
  if (node.beside > kOnBorder * tolerance_) return node.drift;
  return std::fabs(node.rise) <= kLevel * node.speed ? 0 : node.height * node.rise;
}

// Whether the heights beside a flat stretch are those of a curve that only touches the surface there. They grow with
// the square of the way, and with up to its fourth power where both bend alike. `share`: of the stretch on the way from
// its beginning to a place where the curve is apart.
bool VekCrvSurSearch::LeavesSlowly(const VekCrvSurNode& touch, const VekCrvSurNode& apart, double share) {
  const double height = std::fabs(apart.height), most = kSlack * GetFlatHeight();
  if (share * share * height <= most) return true;
  constexpr double kSame = 0.2, kMost = 4, kSteps[] = {4, 8, 16};  // times as far as the stretch
  if (touch.arc != apart.arc || kSteps[2] * share > 1) return false;
  double heights[3];
  for (const int k : {0, 1, 2}) {
    VekCrvSurNode node;
    follower_.Between(touch, apart, kSteps[k] * share, node);
    if (!follower_.Evaluate(node) || node.height == 0) return false;
    heights[k] = std::fabs(node.height);
  }
  const double powers[2] = {std::log2(heights[1] / heights[0]), std::log2(heights[2] / heights[1])};
  return std::fabs(powers[0] - powers[1]) <= kSame &&
         heights[0] * std::pow(kSteps[0], -std::min(powers[0], kMost)) <= most;
}

// Where the curve leaves the surface on which it lies at one of two nodes: mostly at a line where the surface bends,
// and steps may go over that.
bool VekCrvSurSearch::FindEndOfFlat(const VekCrvSurNode& flat, const VekCrvSurNode& apart, VekCrvSurNode& end) {
  const double height = GetFlatHeight();
  VekBisect(0, 1, [&](double share) {
    VekCrvSurNode node;
    follower_.Between(flat, apart, share, node);
    const bool isFlat = follower_.Evaluate(node) && std::fabs(node.height) <= height && node.beside == 0 &&
                        std::fabs(node.rise) <= kTangent * node.speed;
    if (isFlat) end = node;
    return isFlat;
  });
  // A curve that only touches at the node leaves at once, but rises slowly.
  const double share = (end.w - flat.w) / (apart.w - flat.w);
  return !LeavesSlowly(flat, apart, share);
}

// The same for a stretch between two places: whether its heights are no more than those of a curve that touches the
// surface at one end. Far from the origin such a stretch can be longer than the tolerance.
bool VekCrvSurSearch::IsOnlyContact(const std::vector<Mark>& marks, size_t from, size_t to) {
  const auto isFlat = [height = GetFlatHeight()](const Mark& mark) {
    return mark.kind == Mark::kFlat || (mark.kind == Mark::kContact && std::fabs(mark.node.height) <= height);
  };
  if (!std::ranges::all_of(std::span(marks).subspan(from, to - from + 1), isFlat)) return false;
  const double way = marks[to].node.w - marks[from].node.w, least = kSlack * GetFlatHeight();
  const auto leavesSlowly = [&](size_t apart, size_t end, size_t touch) {
    const double share = way / (way + std::fabs(marks[apart].node.w - marks[end].node.w));
    return std::fabs(marks[apart].node.height) > least && LeavesSlowly(marks[touch].node, marks[apart].node, share);
  };
  return (from > 0 && leavesSlowly(0, from, to)) || (to + 1 < marks.size() && leavesSlowly(marks.size() - 1, to, from));
}

double VekCrvSurSearch::GetRounding() {
  if (!rounding_) {
    constexpr double kSure = 10;  // a surface that is found keeps within a part of the resolution given
    const auto shape = VekNurbsShape::Find(*surface_->GetBasicSurface(), kSure * tolerance_);
    rounding_ = shape ? std::min(shape->rounding, tolerance_) : 0;
  }
  return *rounding_;
}

// Where the surface bends sharply under a curve that runs along it, the curve leaves it as over a border: moves the end
// of the passage there.
void VekCrvSurSearch::EndAtFold(std::vector<Mark>& marks, Passage& passage, bool end) {
  if (passage.exits[end] != VekCrvSurExit::kApart) return;
  const auto isLevel = [](const VekCrvSurNode& node) { return std::fabs(node.rise) <= kTangent * node.speed; };
  size_t& exit = end ? passage.last : passage.first;
  size_t last = exit;
  while (last != (end ? passage.first : passage.last) && !isLevel(marks[last].node)) end ? --last : ++last;
  if (!isLevel(marks[last].node)) return;
  // Outside a fold no foot follows the curve.
  if (last == (end ? marks.size() - 1 : 0)) return void(passage.exits[end] = VekCrvSurExit::kBorder);
  const size_t next = end ? last + 1 : last - 1;
  const VekCrvSurNode inside = marks[last].node, outside = marks[next].node;
  if (isLevel(outside) || inside.arc != outside.arc) return;
  VekCrvSurNode before = inside, after = outside;
  VekBisect(0, 1, [&](double share) {
    VekCrvSurNode node;
    follower_.Between(inside, outside, share, node);
    if (!follower_.Evaluate(node)) return false;  // just at the bend
    (isLevel(node) ? before : after) = node;
    return isLevel(node);
  });
  // Where the surface bends smoothly, the curve rises as much on either side.
  if (std::fabs(after.rise - before.rise) <= kTangent * before.speed || before.distance > tolerance_) return;
  marks[next] = {Mark::kPlain, before};
  exit = next, passage.exits[end] = VekCrvSurExit::kBorder;
}

std::vector<VekCrvSurSearch::Mark> VekCrvSurSearch::MarkPlaces(const VekCrvSurFollower::Walk& walk) {
  const double flat = GetFlatHeight();
  std::vector<Mark> marks;
  const auto isFlat = [&](const VekCrvSurNode& a, const VekCrvSurNode& b) {
    const double step = b.w - a.w;
    return std::fabs(a.height) <= flat && std::fabs(b.height) <= flat && step * a.speed > 0.1 * tolerance_ &&
           std::max(std::fabs(a.rise), std::fabs(b.rise)) * step <= 10 * flat;
  };
  const auto addCrossing = [&](const VekCrvSurNode& a, const VekCrvSurNode& b) {
    VekCrvSurNode zero;
    if (a.height * b.height < 0 && std::fabs(a.height) > flat && std::fabs(b.height) > flat &&
        follower_.FindZero(a, b, false, zero))
      marks.push_back({Mark::kCrossing, zero});
  };
  const size_t n = walk.nodes.size();
  // The curve can be level at several nodes on end: both arcs have one where they meet.
  double riseBefore = 0;
  size_t after = 0;
  const auto getRiseAfter = [&](size_t i) {
    for (after = std::max(after, i); after < n && walk.nodes[after].rise == 0;) ++after;
    return after < n ? walk.nodes[after].rise : 0;
  };
  // The height of the curve before, whose sign tells the side. Heights on the surface are rounding.
  const auto getHeightBefore = [&] {
    double side = 1;
    for (auto mark = marks.rbegin(); mark != marks.rend(); ++mark) {
      if (std::fabs(mark->node.height) > flat) return side * mark->node.height;
      if (mark->kind == Mark::kCrossing) side = -side;
    }
    return 0.;
  };
  // Of a node on the surface. Where the curve is level, its rise is rounding, too: then the next node tells.
  const auto crosses = [&](size_t i) {
    const VekCrvSurNode& node = walk.nodes[i];
    const double before = getHeightBefore();
    if (std::fabs(node.rise) <= kLevel * node.speed) {
      const double after = i + 1 < n ? walk.nodes[i + 1].height : 0;
      return std::fabs(after) > flat && before * after < 0;
    }
    return marks.empty() || before * node.rise < 0;
  };
  for (size_t i = 0; i < n; ++i) {
    const VekCrvSurNode& a = walk.nodes[i];
    Mark mark{Mark::kPlain, a};
    const bool flatBefore = i > 0 && isFlat(walk.nodes[i - 1], a),
               flatAfter = i + 1 < n && isFlat(a, walk.nodes[i + 1]);
    if (flatBefore || flatAfter)
      mark.kind = Mark::kFlat;
    else if (std::fabs(a.height) <= flat && a.beside <= kOnBorder * tolerance_)
      mark.kind = crosses(i) ? Mark::kCrossing : Mark::kContact;
    else if (i > 0 && walk.nodes[i - 1].arc != a.arc && walk.nodes[i - 1].height * walk.nodes[i - 1].rise < 0 &&
             a.height * a.rise > 0)
      mark.kind = Mark::kContact;  // at a corner
    else if (a.rise == 0 && a.height * riseBefore < 0 && a.height * getRiseAfter(i) > 0)
      mark.kind = Mark::kContact;  // just where the curve turns
    if (a.rise != 0) riseBefore = a.rise;
    const auto addFlatEnd = [&](const VekCrvSurNode& apart) {
      VekCrvSurNode end = a;
      if (FindEndOfFlat(a, apart, end)) marks.push_back({Mark::kFlat, end});
    };
    if (flatAfter && !flatBefore && i > 0 && walk.nodes[i - 1].arc == a.arc) addFlatEnd(walk.nodes[i - 1]);
    marks.push_back(mark);
    if (flatBefore && !flatAfter && i + 1 < n && walk.nodes[i + 1].arc == a.arc) addFlatEnd(walk.nodes[i + 1]);
    if (i + 1 == n || flatAfter || walk.nodes[i + 1].arc != a.arc) continue;
    const VekCrvSurNode& b = walk.nodes[i + 1];
    const double drifts[2] = {GetDrift(a), GetDrift(b)};
    if (std::max(a.beside, b.beside) > kOnBorder * tolerance_ && drifts[0] <= 0 && drifts[1] >= 0 &&
        drifts[0] < drifts[1]) {
      // The curve is nearest beside a border, where the height does not show it. But for rounding, that may be at one
      // of the nodes.
      VekCrvSurNode nearest = a.distance < b.distance ? a : b;
      const double slack = 1e-3 * (b.w - a.w);
      if (follower_.Descend(nearest) && follower_.Evaluate(nearest) && nearest.w >= a.w - slack &&
          nearest.w <= b.w + slack)
        marks.push_back({Mark::kContact, nearest});
      continue;
    }
    VekCrvSurNode turn;
    // Where the curve lies on the surface its rise is rounding: it turns nowhere on the way there.
    const auto isLevelOnSurface = [&](const VekCrvSurNode& node) {
      return std::fabs(node.height) <= flat && std::fabs(node.rise) <= kLevel * node.speed;
    };
    const bool turns = a.rise * b.rise < 0 && !isLevelOnSurface(a) && !isLevelOnSurface(b);
    if (turns && follower_.FindZero(a, b, true, turn)) {
      const bool touches = std::fabs(turn.height) <= flat || (turn.height > 0) == (b.rise > 0);
      addCrossing(a, turn);
      marks.push_back({touches ? Mark::kContact : Mark::kPlain, turn});
      addCrossing(turn, b);
    } else if (turns) {  // at a tip, which has no tangent plane
      turn = a.distance < b.distance ? a : b;
      if (!follower_.Descend(turn) || turn.w < a.w || turn.w > b.w) continue;
      turn.height = turn.distance, turn.rise = turn.beside = 0;
      marks.push_back({Mark::kContact, turn});
    } else {
      addCrossing(a, b);
    }
  }
  return marks;
}

// From a corner to the next one, or to an end of the curve, the curve may run along the surface without being on it:
// then both are places.
void VekCrvSurSearch::MarkCorners(const VekCrvSurFollower::Walk& walk, std::vector<Mark>& marks) const {
  const auto isAlong = [this](const Mark& mark) {
    return mark.node.distance <= tolerance_ && std::fabs(mark.node.rise) <= kTangent * mark.node.speed;
  };
  // Of the curve or of the surface: the slope is another one at once.
  constexpr double kAtOnce = 0.1;  // tolerances
  const auto isCorner = [this](const Mark& along, const Mark& beside) {
    const VekCrvSurNode &a = along.node, &b = beside.node;
    return std::fabs(b.w - a.w) * std::max(a.speed, b.speed) <= kAtOnce * tolerance_ &&
           std::fabs(a.rise * b.speed - b.rise * a.speed) > kTangent * a.speed * b.speed;
  };
  for (size_t first = 0, last = 0; first < marks.size(); first = last + 1) {
    last = first;
    if (!isAlong(marks[first])) continue;
    while (last + 1 < marks.size() && isAlong(marks[last + 1])) ++last;
    const bool startsThere =
                   first > 0 ? isCorner(marks[first], marks[first - 1]) : walk.exits[0] == VekCrvSurExit::kEnd,
               endsThere = last + 1 < marks.size() ? isCorner(marks[last], marks[last + 1])
                                                   : walk.exits[1] == VekCrvSurExit::kEnd;
    if (!startsThere || !endsThere || MeasureWay(marks, first, last) < tolerance_) continue;
    for (Mark* const end : {&marks[first], &marks[last]})
      if (end->kind == Mark::kPlain) end->kind = Mark::kContact;
  }
}

double VekCrvSurSearch::MeasureWay(const std::vector<Mark>& marks, size_t from, size_t to) {
  double length = 0;
  for (size_t i = from; i < to; ++i)
    length += (marks[i + 1].node.w - marks[i].node.w) * 0.5 * (marks[i].node.speed + marks[i + 1].node.speed);
  return length;
}

// Returns whether the curve runs beside a seam all the way. It is then nearer on the other side of the seam, and that
// side decides.
bool VekCrvSurSearch::IsBesideSeam(const std::vector<Mark>& marks, const Passage& passage) {
  const VekCrvSurNode* farthest = nullptr;
  bool isFlat = false;
  for (size_t i = passage.first; i <= passage.last; ++i) {
    const VekCrvSurNode& node = marks[i].node;
    if (!IsOnSeam(node)) return false;
    isFlat = isFlat || marks[i].kind == Mark::kFlat;
    if (node.beside > (farthest ? farthest->beside : kOnBorder * tolerance_)) farthest = &node;
  }
  if (!farthest) return false;
  if (passage.exits[0] == VekCrvSurExit::kBorder && passage.exits[1] == VekCrvSurExit::kBorder && !isFlat) return true;
  for (int k = 0; k < 2; ++k) {
    if (farthest->over[k] == 0 || !follower_.GetFeatures().IsClosed(k)) continue;
    VekCrvSurNode other = *farthest;
    // Beside a tip, the way there may be a long one.
    other.uv[k] = (farthest->over[k] > 0 ? follower_.low[k] : follower_.high[k]) + farthest->over[k];
    if (follower_.Evaluate(other) && other.beside == 0 && other.distance < farthest->distance) return true;
  }
  return false;
}

void VekCrvSurSearch::TakePassage(std::vector<Mark>& marks, const Passage& passage) {
  if (IsBesideSeam(marks, passage)) {
    // Beside a pole both sides are so near that no walk may have come by on the other one.
    for (size_t i = passage.first; i <= passage.last; ++i)
      if ((marks[i].kind == Mark::kCrossing || marks[i].kind == Mark::kContact) &&
          std::fabs(marks[i].node.rise) > kTangent * marks[i].node.speed)
        AddPoint(marks[i].node);
    return;
  }
  std::vector<size_t> places;
  for (size_t i = passage.first; i <= passage.last; ++i) {
    const bool isEnd = (i == passage.first && (passage.exits[0] == VekCrvSurExit::kEnd || passage.GoesThrough())) ||
                       (i == passage.last && (passage.exits[1] == VekCrvSurExit::kEnd || passage.GoesThrough()));
    if (marks[i].kind == Mark::kPlain && isEnd) marks[i].kind = Mark::kEnd;
    if (marks[i].kind != Mark::kPlain) places.push_back(i);
  }
  // When the curve turns just at a seam, neither of the walks that end there shows it. Rounding may leave a kink there:
  // then both have to be nearest at the seam.
  const auto isNearest = [&](const VekCrvSurNode& node) {
    const double height = std::fabs(node.height) - follower_.GetNoise();
    return height > GetFlatHeight() &&
           std::ranges::all_of(std::span(marks).subspan(passage.first, passage.last - passage.first + 1),
                               [height](const Mark& mark) { return std::fabs(mark.node.height) >= height; });
  };
  // Where the curve leaves over a border, it may have come nearer all the way. On a seam it goes on.
  for (const bool end : {false, true}) {
    const VekCrvSurNode& node = marks[end ? passage.last : passage.first].node;
    if (passage.GoesThrough() || passage.exits[end] == VekCrvSurExit::kApart ||
        passage.exits[end] == VekCrvSurExit::kEnd)
      continue;
    if (passage.exits[end] == VekCrvSurExit::kBorder && IsOnSeam(node)) {
      if (!isNearest(node)) continue;
      if (std::fabs(node.rise) <= kLevel * node.speed ||
          std::ranges::any_of(nearestAtSeams_[!end],
                              [&](const VekCrvSurNode& other) { return IsSamePlace(node, other, true); }))
        AddPoint(node);
      nearestAtSeams_[end].push_back(node);
      continue;
    }
    if (std::fabs(node.height) <= GetFlatHeight() || GetDrift(node) * (end ? -1 : 1) >= 0) AddPoint(node);
  }
  // Places belong together when the curve runs along the tangent plane between them; all of them when it keeps near the
  // surface for long, from one end to the other: beside a tip that plane turns.
  constexpr double kLong = 100;  // in tolerances
  const bool isLong = passage.GoesThrough() && MeasureWay(marks, passage.first, passage.last) >= kLong * tolerance_;
  const auto isShallow = [&](size_t from, size_t to) {
    return std::ranges::all_of(std::span(marks).subspan(from, to - from + 1), [](const Mark& mark) {
      return std::fabs(mark.node.rise) <= kTangent * mark.node.speed;
    });
  };
  for (size_t p = 0, q = 0; p < places.size(); p = ++q) {
    while (q + 1 < places.size() && (isLong || isShallow(places[q], places[q + 1]))) ++q;
    const size_t from = places[p], to = places[q];
    for (const bool end : {false, true}) {
      const size_t exit = end ? passage.last : passage.first, low = end ? from : exit, high = end ? exit : to;
      const bool isOutermost = end ? q + 1 == places.size() : p == 0;
      if (isOutermost && low < high && !passage.GoesThrough() && passage.exits[end] == VekCrvSurExit::kBorder &&
          IsOnSeam(marks[exit].node) && isShallow(low, high) && !IsOnlyContact(marks, low, high))
        waysToSeams_[end].push_back(MakeStretch(marks, passage, low, high));
    }
    if (MeasureWay(marks, from, to) >= tolerance_ && !IsOnlyContact(marks, from, to)) {
      AddStretch(MakeStretch(marks, passage, from, to));
      continue;
    }
    size_t best = from;
    for (size_t i = from; i <= to; ++i)
      if (std::fabs(marks[i].node.height) < std::fabs(marks[best].node.height)) best = i;
    // An end counts when the curve does not come nearer beside it.
    const VekCrvSurNode& node = marks[best].node;
    const double away = GetDrift(node) * (best == passage.last && passage.exits[1] != VekCrvSurExit::kApart ? -1 : 1);
    if (from < to || marks[best].kind != Mark::kEnd || away >= 0) AddPoint(node);
  }
}

VekCrvSurStretch VekCrvSurSearch::MakeStretch(const std::vector<Mark>& marks, const Passage& passage, size_t from,
                                              size_t to) const {
  VekCrvSurStretch stretch;
  for (size_t i = from; i <= to; ++i)
    if (i == from || marks[i].node.w > stretch.nodes.back().w) stretch.nodes.push_back(marks[i].node);
  for (const bool end : {false, true}) {
    const size_t at = end ? to : from;
    const bool isExit = at == (end ? passage.last : passage.first),
               isEndOfCurve = isExit && passage.exits[end] == VekCrvSurExit::kEnd;
    // Of a curve that has been on the surface up to its border rounding alone makes the last heights.
    size_t inside = at;
    while (inside != (end ? from : to) && marks[inside].kind != Mark::kFlat &&
           std::fabs(marks[inside].node.height) <= GetFlatHeight())
      end ? --inside : ++inside;
    const bool isOnSurface =
        isExit && passage.exits[end] == VekCrvSurExit::kBorder && marks[inside].kind == Mark::kFlat;
    stretch.hasCrossing[end] = marks[at].kind == Mark::kCrossing && !isEndOfCurve && !isOnSurface;
  }
  return stretch;
}

static double GetMiddle(const VekCrvSurStretch& stretch) {
  return 0.5 * (stretch.nodes.front().w + stretch.nodes.back().w);
}

// Where sheets of the surface meet, one walk can join the other. Then two walks have followed the same stretch, each
// from its own start.
void VekCrvSurSearch::AddStretch(VekCrvSurStretch stretch) {
  std::vector<size_t> near = FindStretches(stretch);
  if (std::ranges::any_of(near, [&](size_t i) { return IsPartOf(stretch, stretches[i]); })) return;
  for (size_t k = 0; k < near.size(); ++k) {
    const size_t i = near[k];
    VekCrvSurStretch& known = stretches[i];
    const double middle = GetMiddle(known);
    const bool isPart = IsPartOf(known, stretch);
    if (!isPart && !Join(known, stretch)) continue;
    stretchMiddles_.Remove(middle, i);
    known.nodes.clear();
    if (isPart) continue;
    near = FindStretches(stretch);  // it has grown
    k = static_cast<size_t>(std::ranges::upper_bound(near, i) - near.begin()) - 1;
  }
  stretchMiddles_.Add(GetMiddle(stretch), stretches.size());
  longestStretch_ = std::max(longestStretch_, GetReach(stretch).Length());
  stretches.push_back(std::move(stretch));
}

// The part of the curve in which others can have something in common with a stretch.
VekMathInterval VekCrvSurSearch::GetReach(const VekCrvSurStretch& stretch) const {
  constexpr double kAll = 1e300;
  double slowest = HUGE_VAL;
  for (const VekCrvSurNode* node :
       {&stretch.nodes.front(), &stretch.nodes[stretch.nodes.size() / 2], &stretch.nodes.back()})
    slowest = std::min(slowest, node->speed);
  const double margin = slowest > 0 ? kForRounding * tolerance_ / slowest : kAll;
  return {stretch.nodes.front().w - margin, stretch.nodes.back().w + margin};
}

// The known ones within reach, in the order in which they were found.
std::vector<size_t> VekCrvSurSearch::FindStretches(const VekCrvSurStretch& stretch) const {
  std::vector<size_t> found;
  const VekMathInterval own = GetReach(stretch);
  const double reach = 0.5 * (own.Length() + longestStretch_);
  stretchMiddles_.VisitNear(GetMiddle(stretch), kForRounding * reach, [&](size_t i) {
    const VekMathInterval other = GetReach(stretches[i]);
    if (other.GetMin() <= own.GetMax() && other.GetMax() >= own.GetMin()) found.push_back(i);
  });
  std::ranges::sort(found);
  return found;
}

// Whether the curve goes on at b as it came to a, and no pole lies between.
bool VekCrvSurSearch::IsNext(const VekCrvSurNode& a, const VekCrvSurNode& b) {
  const VekSurfaceFeatures& features = follower_.GetFeatures();
  for (int k = 0; k < 2; ++k)
    if (std::fabs(a.uv[k] - b.uv[k]) * features.GetSpeed(k) > 3 * tolerance_) return false;
  return IsSamePlace(a, b, false);
}

// Along a crease, walks from either side end at different corners, and over a crease both may end there. Where two
// stretches share a part, or the second one begins where the first ends, the second one gets the whole.
bool VekCrvSurSearch::Join(const VekCrvSurStretch& known, VekCrvSurStretch& stretch) {
  const bool isFirst = known.nodes.front().w < stretch.nodes.front().w;
  const VekCrvSurStretch &first = isFirst ? known : stretch, &second = isFirst ? stretch : known;
  const double start = second.nodes.front().w, end = first.nodes.back().w;
  const bool isNext = IsNext(first.nodes.back(), second.nodes.front());
  if ((!isNext && (end - start) * second.nodes.front().speed <= tolerance_) || end > second.nodes.back().w)
    return false;
  using Nodes = std::multiset<VekCrvSurNode, ByPlace>;  // of thousands, and each question may add one
  Nodes before(first.nodes.begin(), first.nodes.end()), after(second.nodes.begin(), second.nodes.end());
  const auto areShared = [&](const Nodes& nodes, Nodes& other) {
    const double nothing[2] = {0, 0};
    return std::ranges::all_of(nodes, [&](const VekCrvSurNode& node) {
      return node.w < start || node.w > end || ComesBy(other, node.w, node.uv, nothing);
    });
  };
  if (!areShared(before, after) || !areShared(after, before)) return false;
  const bool hasCrossing[2] = {first.hasCrossing[0], second.hasCrossing[1]};
  stretch.nodes.assign(before.begin(), before.lower_bound(start));
  stretch.nodes.insert(stretch.nodes.end(), after.begin(), after.end());
  std::copy_n(hasCrossing, 2, stretch.hasCrossing);
  return true;
}

bool VekCrvSurSearch::IsOnSeam(const VekCrvSurNode& node) {
  bool isOnSeam = false;
  for (int k = 0; k < 2; ++k) {
    const double same = node.size[k] > 0 ? 1e-3 * tolerance_ / node.size[k] : 0;
    isOnSeam = isOnSeam || (follower_.GetFeatures().IsClosed(k) &&
                            (node.uv[k] <= follower_.low[k] + same || node.uv[k] >= follower_.high[k] - same));
  }
  return isOnSeam;
}

// Both lie within the tolerance of the curve: their feet may be three of it apart. A curve that stands still in its
// corners may come back to one of them.
bool VekCrvSurSearch::IsSamePlace(const VekCrvSurNode& a, const VekCrvSurNode& b, bool acrossSeams) {
  if (std::fabs(a.w - b.w) * std::max(a.speed, b.speed) > tolerance_) return false;
  const VekSurfaceFeatures& features = follower_.GetFeatures();
  const double near = 3 * tolerance_;
  return (acrossSeams ? features.IsSamePoint(a.uv, b.uv, near) : features.IsSamePlace(a.uv, b.uv, near)) &&
         follower_.StaysAt(a, b.w, near);
}

void VekCrvSurSearch::AddPoint(const VekCrvSurNode& node) {
  size_t first = points.size();
  alongCurve_.VisitNear(node.w, node.speed > 0 ? kForRounding * tolerance_ / node.speed : HUGE_VAL, [&](size_t i) {
    if (i < first && IsSamePlace(points[i], node, true)) first = i;
  });
  if (first < points.size() && node.distance >= points[first].distance) return;
  alongCurve_.Add(node.w, first);
  first < points.size() ? void(points[first] = node) : points.push_back(node);
}

// --- All results together

void VekCrvSurSearch::JoinOverSeams() {
  const auto isLong = [this](const VekCrvSurStretch& way) {
    return (way.nodes.back().w - way.nodes.front().w) * way.nodes.front().speed >= tolerance_;
  };
  for (const VekCrvSurStretch& before : waysToSeams_[1])
    for (const VekCrvSurStretch& after : waysToSeams_[0])
      if (IsSamePlace(before.nodes.back(), after.nodes.front(), true))
        for (const VekCrvSurStretch* way : {&before, &after})
          if (isLong(*way)) AddStretch(*way);
}

// A curve that was meant to touch an imported shape may dip into it, by no more than rounding. Then the deepest place
// stands for the stretch, which may consist of parts on both sides of a seam. Beyond it the curve leaves as soon as its
// bend there tells: one that lies on the surface would stay, or sway.
void VekCrvSurSearch::TakeRoundedContacts() {
  if (stretches.empty() || GetRounding() == 0) return;
  std::ranges::stable_sort(stretches, {}, [](const VekCrvSurStretch& stretch) { return stretch.nodes.front().w; });
  const auto leaves = [&](VekCrvSurNode node, double way) {
    const double beyond = node.w + way;
    follower_.PlaceAt(node, beyond);
    return follower_.Evaluate(node) && node.beside <= kOnBorder * tolerance_ && std::fabs(node.height) > tolerance_;
  };
  std::vector<VekCrvSurStretch> kept;
  for (size_t first = 0, next; first < stretches.size(); first = next) {
    const VekCrvSurNode &start = stretches[first].nodes.front(), *deepest = &start;
    double end = start.w;
    for (next = first; next < stretches.size() && (stretches[next].nodes.front().w - end) * start.speed <= tolerance_;
         ++next) {
      end = std::max(end, stretches[next].nodes.back().w);
      for (const VekCrvSurNode& node : stretches[next].nodes)
        if (std::fabs(node.height) > std::fabs(deepest->height)) deepest = &node;
    }
    const VekCrvSurNode& last = stretches[next - 1].nodes.back();
    // A circle is as far away as the tolerance at half this way, counted from the middle.
    const double depth = std::fabs(deepest->height), way = (end - start.w) * std::sqrt(1 + tolerance_ / depth);
    const bool dips = stretches[first].hasCrossing[0] && stretches[next - 1].hasCrossing[1] && depth > 0;
    if (!(dips && depth <= GetRounding() && leaves(start, -way) && leaves(last, way))) {
      std::move(stretches.begin() + static_cast<long>(first), stretches.begin() + static_cast<long>(next),
                std::back_inserter(kept));
      continue;
    }
    std::erase_if(points, [&](const VekCrvSurNode& point) {  // at which it crosses
      const double margin = tolerance_ / start.speed;
      return point.w >= start.w - margin && point.w <= end + margin;
    });
    points.push_back(*deepest);
  }
  stretches = std::move(kept);
}

// Beside a tip the curve is followed by several walks, and each reports its own nearest place. Such a place is dropped
// when the curve stays near the surface on the way from it to a nearer place, or to a stretch. So neighbours along the
// curve are compared: between contacts that lie farther apart, samples could miss that it leaves.
void VekCrvSurSearch::JoinContacts() {
  alongCurve_.Clear();
  // Where a stretch ends at a fold, the next patch is crossed.
  VekNumberedValues ends;
  for (size_t i = 0; i < stretches.size(); ++i)
    ends.Add(stretches[i].nodes.front().w, i), ends.Add(stretches[i].nodes.back().w, i);
  std::erase_if(points, [&](const VekCrvSurNode& point) {
    bool isEnd = false;
    ends.VisitNear(point.w, point.speed > 0 ? kForRounding * tolerance_ / point.speed : HUGE_VAL, [&](size_t i) {
      isEnd = isEnd || IsSamePlace(point, stretches[i].nodes.front(), true) ||
              IsSamePlace(point, stretches[i].nodes.back(), true);
    });
    return isEnd;
  });
  const auto isContact = [&](const VekCrvSurNode& point) { return point.distance > kExact * tolerance_; };
  if (std::ranges::none_of(points, isContact)) return;
  const auto keepsNear = [&](const VekCrvSurNode& from, const VekCrvSurNode& to) {
    return VekHoldsBetween([&](double share) {
      return std::ranges::any_of(std::array{&from, &to}, [&](const VekCrvSurNode* side) {  // round the tip, or not
        VekCrvSurNode node = *side;
        follower_.PlaceAt(node, std::lerp(from.w, to.w, share));
        return follower_.Evaluate(node) && node.distance <= tolerance_;
      });
    });
  };
  struct Part {
    const VekCrvSurNode *first, *last;
    double distance;
    size_t point;
  };
  std::vector<Part> parts;
  for (size_t i = 0; i < points.size(); ++i)
    parts.push_back({&points[i], &points[i], isContact(points[i]) ? points[i].distance : 0, i});
  for (const VekCrvSurStretch& stretch : stretches)
    parts.push_back({&stretch.nodes.front(), &stretch.nodes.back(), 0, points.size()});
  std::ranges::stable_sort(parts, [](const Part& a, const Part& b) { return a.first->w < b.first->w; });
  std::vector<bool> isDropped(points.size() + 1, false);
  for (size_t from = 0, to; from < parts.size(); from = to) {
    const VekCrvSurNode* farthest = parts[from].last;
    double nearest = parts[from].distance;
    for (to = from + 1; to < parts.size(); ++to) {
      const Part& next = parts[to];
      if (!keepsNear(*parts[to - 1].last, *next.first) && !keepsNear(*farthest, *next.first)) break;
      if (next.last->w > farthest->w) farthest = next.last;
      nearest = std::min(nearest, next.distance);
    }
    for (size_t i = from; i < to; ++i) isDropped[parts[i].point] = parts[i].distance > nearest;
  }
  size_t i = 0;
  std::erase_if(points, [&](const VekCrvSurNode&) { return isDropped[i++]; });
}
