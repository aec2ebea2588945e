#include "VekClash2DNewOverlaps.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "VekClash2DContext.h"
#include "VekClash2DStretches.h"
#include "VekClash2DSuspects.h"
#include "VekClashBody.h"
#include "VekMathInterruption.h"

VekClash2DNewOverlaps::VekClash2DNewOverlaps(const VekClashBody& first, const VekClashBody& second,
                                             const VekClash2DOverlay& overlay)
    : bodies_{&first, &second}, former_(first, second, overlay) {}
VekClash2DNewOverlaps::~VekClash2DNewOverlaps() = default;

// Outlines that overlap by no more than the resolution touch, and a way along one of them is free: flanks with rounded
// coordinates never fit exactly. `place`: of the edge at t, or beside it, after the way.
static bool SlidesAlong(const VekClashEdge& edge, double t, const VekMathPoint2D& place, const VekMathVector2D& way,
                        const VekClashBody& other) {
  const double reach = other.GetContext().GetReach(), square = reach * reach;
  if (!other.IsNearLoop(place, reach)) return false;
  const auto getAcross = [&](const VekMathVector2D& along) { return (along ^ way) / along.Norm(); };
  if (std::fabs(getAcross(edge.EvalAround2D(t))) <= reach) return true;
  const std::vector<VekClashBody::Part>& parts = other.GetParts();
  bool isAlong = false;
  other.GetPartBoxes().VisitNear(
      VekMathPoint(place[0], place[1], 0), 0, static_cast<int>(parts.size()) - 1, square, [&](int i) {
        const VekClashEdge& next = *parts[static_cast<size_t>(i)].edge;
        const VekClashEdge::Mark* const ends = &next.GetMarks()[parts[static_cast<size_t>(i)].mark];
        // It turns to one side. To find the nearest place of a free curve takes long.
        const double across[2] = {getAcross(ends[0].around), getAcross(ends[1].around)};
        if (std::min(across[0], across[1]) > reach || std::max(across[0], across[1]) < -reach) return true;
        const double at = next.GetNearest(place, ends[0].t, ends[1].t);
        isAlong =
            next.EvalPoint2D(at).DistanceTo(place) <= reach && std::fabs(getAcross(next.EvalAround2D(at))) <= reach;
        return !isAlong;
      });
  return isAlong;
}

bool VekClash2DNewOverlaps::IsInside(int body, const VekClashEdge& edge, double low, double high,
                                     const VekMathVector2D& move, bool isNew) const {
  const VekTolerance& tolerance = *bodies_[0]->GetContext().tolerance;
  const double beside = VekClash2DFormerOverlaps::kNarrow * tolerance.Resolution(), near = tolerance.Epsg();
  const VekClashBody& other = *bodies_[1 - body];
  const VekMathVector2D way = (body == 0 ? 1 : -1) * move;
  const auto isOnOutline = [&](const VekMathPoint2D& place, double t) {
    return other.IsNearLoop(place + way, near) || SlidesAlong(edge, t, place + way, way, other);
  };
  const auto isPlaceInside = [&](const VekMathPoint2D& place, double t) {
    if (!other.IsInMatter(place + way)) return false;
    // Of the two distances from the outline, the one that nearly always decides comes first.
    if (isNew && other.IsInMatter(place) && !other.IsNearLoop(place, near)) return false;
    return !isOnOutline(place, t);
  };
  const auto isInside = [&](double t) {
    const VekMathPoint2D place = edge.EvalPoint2D(t);
    if (isPlaceInside(place, t)) return true;
    // Only on the other outline the place beside it tells: elsewhere it may lie in an overlap that ends here.
    if (!isOnOutline(place, t)) return false;
    const VekMathVector2D along = edge.EvalAround2D(t);
    const VekMathPoint2D inner = place + beside / along.Norm() * VekMathVector2D(-along[1], along[0]);
    // Near a sharp corner the place beside the edge lies outside its own body.
    return isPlaceInside(inner, t) && bodies_[body]->IsInMatter(inner);
  };
  // An overlap that only grows is not new.
  std::vector<std::array<double, 2>> old;
  const auto isKnownOld = [&](double t) {
    return std::ranges::any_of(old, [&](const auto& part) { return part[0] <= t && t <= part[1]; });
  };
  const auto isOld = [&](double t) {
    if (!isNew) return false;
    if (isKnownOld(t)) return true;
    const auto part = former_.Find(body, edge, t, way);
    if (part) old.push_back(*part);
    return part.has_value();
  };
  for (const double end : {low, high})
    if (isPlaceInside(edge.EvalPoint2D(end), end) && !isOld(end)) return true;
  const std::vector<double> crossings = VekClash2DStretches::GetCrossings({&edge, low, high}, way, other);
  const auto isInsideAnew = [&](double t) { return !isKnownOld(t) && isInside(t) && !isOld(t); };
  // Whether a corner of the other body reaches in between.
  const double margin = near / edge.GetSpeed();  // a place at the end is none between
  const auto hasCorner = [&](double from, double to, const auto& test) {
    const VekMathPoint2D start = edge.EvalPoint2D(from);
    const VekMathVector2D chord = edge.EvalPoint2D(to) - start;
    const VekMathPoint2D middle = start + 0.5 * chord + way;
    const double length = chord.SquareNorm(), square = length / 4;
    bool isReached = false;
    other.GetEdgeBoxes().VisitNear(
        VekMathPoint(middle[0], middle[1], 0), 0, other.GetNumberOfEdges() - 1, square, [&](int i) {
          const VekClashEdge& next = *other.GetEdges()[static_cast<size_t>(i)];
          for (const double end : {next.GetFrom(), next.GetTo()}) {
            const double part = (next.EvalPoint2D(end) - way - start) * chord / length, t = std::lerp(from, to, part);
            isReached = isReached || (part >= 0 && part <= 1 && t > low + margin && t < high - margin && test(t));
          }
          return !isReached;
        });
    return isReached;
  };
  const auto searchCurve = [&](double from, double to, const auto& test) {
    return VekClash2DStretches::FindOnCurve({&edge, from, to}, way, other, GetLeastDepth(), isNew, test,
                                            [&](double start, double end) { return hasCorner(start, end, test); });
  };
  if (edge.GetType() != VekClashEdge::Line) {
    if (!isNew) return searchCurve(low, high, isInside);
    std::vector<std::array<double, 2>> open = {{low, high}};  // what is not known to be of a former overlap
    while (!open.empty()) {
      const auto [from, to] = open.back();
      open.pop_back();
      double found = 0;
      const auto test = [&](double t) { return t > from + margin && t < to - margin && isInside(found = t); };
      if ((to - from) * edge.GetSpeed() <= beside || !searchCurve(from, to, test)) continue;
      const auto former = former_.Find(body, edge, found, way);
      if (!former) return true;
      open.push_back({from, std::min((*former)[0], found)}), open.push_back({std::max((*former)[1], found), to});
    }
    return false;
  }
  // A line reaches into the other body with a corner, or one of that body or a place of its curves reaches over the
  // line: all of them are looked at, so that more places would add nothing.
  constexpr int kPlaces = 8;
  for (int i = 0; i < kPlaces; ++i)
    if (isInsideAnew(std::lerp(low, high, (i + 0.5) / kPlaces))) return true;
  // The other body may be narrow where it reaches across.
  for (size_t i = 0; i + 1 < crossings.size(); ++i)
    if (isInsideAnew(std::midpoint(crossings[i], crossings[i + 1]))) return true;
  // So may it be beside an end that came to lie on its outline.
  const auto isBetween = [&](double from, double to) {
    const double middle = std::midpoint(from, to);
    return isPlaceInside(edge.EvalPoint2D(middle), middle);
  };
  if (!isNew && !crossings.empty() && (isBetween(low, crossings.front()) || isBetween(crossings.back(), high)))
    return true;
  return hasCorner(low, high, isInsideAnew);
}

// A small part may lie on a sheet of thousands of edges, and many such parts on one sheet.
VekClash2DStretches& VekClash2DNewOverlaps::GetOutside(int body, double longest) {
  const VekClashBody &own = *bodies_[body], &other = *bodies_[1 - body];
  const double reach = longest + 2 * VekClash2DFormerOverlaps::kNarrow * own.GetContext().tolerance->Resolution();
  if (outside_[body] && reach_[body] >= reach) return *outside_[body];
  VekMathPoint low, high;
  other.GetBox().GetLow(low), other.GetBox().GetHigh(high);
  const double half = 0.5 * low.DistanceTo(high);
  reach_[body] = std::max(2 * reach, half);  // the next questions will hardly reach farther
  const double farthest = (reach_[body] + half) * (reach_[body] + half);
  std::vector<int> edges;
  own.GetEdgeBoxes().VisitNear(low + 0.5 * (high - low), 0, own.GetNumberOfEdges() - 1, farthest, [&](int i) {
    edges.push_back(i);
    return true;
  });
  std::ranges::sort(edges);
  outside_[body] = std::make_unique<VekClash2DStretches>(VekClash2DStretches::GetOutside(own, edges, other));
  suspects_[body] = std::make_unique<VekClash2DSuspects>(*outside_[body], other, GetLeastDepth());
  return *outside_[body];
}

bool VekClash2DNewOverlaps::IsCornerOutside(const VekClashEdge& edge) {
  const int body = &edge.GetBody() == bodies_[0] ? 0 : 1;
  isOutside_[body].resize(static_cast<size_t>(bodies_[body]->GetNumberOfEdges()));
  std::optional<bool>& isOutside = isOutside_[body][static_cast<size_t>(edge.GetIndex())];
  const VekMathPoint2D corner = edge.EvalPoint2D(edge.GetFrom());
  if (!isOutside)
    isOutside = !bodies_[1 - body]->IsInMatter(corner) ||
                bodies_[1 - body]->IsNearLoop(corner, bodies_[0]->GetContext().tolerance->Epsg());
  return *isOutside;
}

double VekClash2DNewOverlaps::GetLeastDepth() const {
  const VekTolerance& tolerance = *bodies_[0]->GetContext().tolerance;
  return tolerance.Epsg() - VekClash2DFormerOverlaps::kNarrow * tolerance.Resolution();
}

VekClash2DNewOverlaps::Openings& VekClash2DNewOverlaps::GetOpenings(double longest) {
  constexpr double kParallel = 1e-6;                                     // sine
  const double most = std::exp2(std::ceil(2 * std::log2(longest)) / 2);  // few lengths serve all moves
  const auto [found, isNew] = openings_.try_emplace(most);
  Openings& openings = found->second;
  if (!isNew) return openings;
  const VekTolerance& tolerance = *bodies_[0]->GetContext().tolerance;
  const double reach = most + 2 * VekClash2DFormerOverlaps::kNarrow * tolerance.Resolution(), near = tolerance.Epsg();
  std::vector<bool> isOpen[2];
  size_t closed = 0;
  for (const int k : {0, 1}) isOpen[k].resize(former_.GetNumberOfGaps(k)), closed += isOpen[k].size();
  const auto open = [&](int body, const VekClashEdge& edge, double low, double high) {
    const size_t ends[2] = {former_.GetGap(body, edge, low), former_.GetGap(body, edge, high)};
    for (size_t i = std::min(ends[0], ends[1]); i <= std::max(ends[0], ends[1]); ++i) {
      const size_t gap = i % isOpen[body].size();
      closed -= !isOpen[body][gap], isOpen[body][gap] = true;
    }
  };
  const auto openWithin = [&](double radius) {
    for (const int k : {0, 1}) {
      const auto& edges = bodies_[k]->GetEdges();
      const VekClashBody& other = *bodies_[1 - k];
      for (size_t i = 0; i < edges.size() && closed > 0; ++i) {
        const VekClashEdge &edge = *edges[i], &before = *edges[i > 0 ? i - 1 : edges.size() - 1];
        if (edge.GetType() != VekClashEdge::Line) open(k, edge, edge.GetLow(), edge.GetHigh());
        const VekMathPoint2D corner = edge.EvalPoint2D(edge.GetFrom());
        const VekMathVector2D to = before.EvalAround2D(before.GetTo()), from = edge.EvalAround2D(edge.GetFrom());
        const double turn = (bodies_[k]->IsMatterLeft() ? to ^ from : from ^ to) / (to.Norm() * from.Norm());
        if (turn < -kParallel || (turn < kParallel && to * from > 0)) continue;
        if (!other.MayBeNearLoop(corner, radius) || !IsCornerOutside(edge)) continue;
        open(k, edge, edge.GetFrom(), edge.GetFrom());
        const double square = radius * radius;
        other.GetEdgeBoxes().VisitNear(
            VekMathPoint(corner[0], corner[1], 0), 0, other.GetNumberOfEdges() - 1, square, [&](int next) {
              const VekClashEdge& there = *other.GetEdges()[static_cast<size_t>(next)];
              if (there.GetType() != VekClashEdge::Line) return true;
              const double foot = there.GetNearestOnLine(corner, there.GetLow(), there.GetHigh()),
                           aside = radius / there.GetSpeed();
              if (there.EvalPoint2D(foot).DistanceTo(corner) <= radius)
                open(1 - k, there, std::max(foot - aside, there.GetLow()), std::min(foot + aside, there.GetHigh()));
              return closed > 0;
            });
      }
    }
  };
  // A longer reach leaves no more of them closed. Between bodies of many sides, what lies near mostly opens them all.
  constexpr size_t kManySides = 1000;
  constexpr double kNearPart = 1.0 / 64;
  const auto sides = static_cast<size_t>(bodies_[0]->GetNumberOfEdges() + bodies_[1]->GetNumberOfEdges());
  if (sides > kManySides) openWithin(kNearPart * reach);
  openWithin(reach);
  // Where bars cross, the overlap slides along both, until it has left its former place: there a corner of it came to
  // lie in each body, and left it again across another edge. Large gratings have more crossings than sides. Their ways
  // out would take minutes, and may leave such overlaps.
  const auto mayPassThrough = [&](const VekClashBody& body, const VekMathPoint2D& place) {
    const double square = reach * reach;
    bool isFound = false;
    body.GetEdgeBoxes().VisitNear(
        VekMathPoint(place[0], place[1], 0), 0, body.GetNumberOfEdges() - 1, square, [&](int next) {
          const VekClashEdge& edge = *body.GetEdges()[static_cast<size_t>(next)];
          isFound = edge.GetType() != VekClashEdge::Line;
          if (isFound) return false;
          const double foot = edge.GetNearestOnLine(place, edge.GetLow(), edge.GetHigh());
          const VekMathVector2D way = place - edge.EvalPoint2D(foot), along = edge.EvalAround2D(foot);
          isFound = way.Norm() <= reach && (along ^ way) > near * along.Norm();
          return !isFound;
        });
    return isFound;
  };
  for (const int k : {0, 1}) {
    if (areas_ > sides) break;
    const std::vector<Edge> ends = former_.GetEnds(k);
    for (size_t i = 0; i < ends.size() && closed > 0; ++i) {
      const size_t gap = (i + 1) / 2 % isOpen[k].size();
      if (isOpen[k][gap]) continue;
      const VekMathPoint2D end = ends[i].edge->EvalPoint2D(ends[i].low);
      if (mayPassThrough(*bodies_[0], end) && mayPassThrough(*bodies_[1], end)) isOpen[k][gap] = true, --closed;
    }
  }
  for (const int k : {0, 1}) {
    if (closed == 0) break;  // all of them
    std::vector<VekClash2DStretches::Stretch> stretches;
    for (const VekClash2DStretches::Stretch& one : GetOutside(k, most).GetStretches())
      if (isOpen[k][former_.GetGap(k, *one.edge, std::midpoint(one.low, one.high)) % isOpen[k].size()])
        stretches.push_back(one);
    openings.stretches[k] = std::make_unique<VekClash2DStretches>(stretches);
    openings.suspects[k] =
        std::make_unique<VekClash2DSuspects>(*openings.stretches[k], *bodies_[1 - k], GetLeastDepth());
  }
  return openings;
}

bool VekClash2DNewOverlaps::Search(const VekMathVector2D& move) {
  constexpr size_t kMostKept = 12;
  const auto overlapsAnew = [&](const Edge& one) {
    return IsInside(one.body, *one.edge, one.low, one.high, move, true);
  };
  if (const auto known = std::ranges::find_if(offenders_, overlapsAnew); known != offenders_.end()) {
    std::rotate(offenders_.begin(), known, known + 1);
    return true;
  }
  GetOutside(0, move.Norm()), GetOutside(1, move.Norm());
  const Openings& openings = GetOpenings(move.Norm());
  const auto& suspects = openings.suspects[0] ? openings.suspects : suspects_;
  for (const int k : {0, 1}) {
    const VekClashEdge* line = nullptr;
    if (suspects[k]->FindWhere((k ? -1 : 1) * move, [&](const VekClash2DStretches::Stretch& one) {
          VekMathInterruption::Check();
          // A line is looked at as a whole, and may have thousands of stretches, which follow each other.
          const bool isLine = one.edge->GetType() == VekClashEdge::Line;
          if (isLine && one.edge == std::exchange(line, one.edge)) return false;
          const Edge edge{k, one.edge, isLine ? one.edge->GetLow() : one.low, isLine ? one.edge->GetHigh() : one.high};
          if (!overlapsAnew(edge)) return false;
          if (offenders_.size() >= kMostKept) offenders_.pop_back();
          offenders_.insert(offenders_.begin(), edge);
          return true;
        }))
      return true;
  }
  return false;
}

// Moves are kept by their height above a line aslant: thousands may differ in one coordinate only.
static double GetHeight(const VekMathVector2D& move) { return 0.6 * move[0] + 0.8 * move[1]; }

bool VekClash2DNewOverlaps::Has(const VekMathVector2D& move) {
  const double same = 0.01 * bodies_[0]->GetContext().tolerance->Epsg();  // no more than rounding
  std::optional<bool> known;
  order_.VisitNear(GetHeight(move), same, [&](size_t i) {
    if ((known_[i].move - move).Norm() <= same) known = known_[i].hasOverlaps;
  });
  if (known) return *known;
  order_.Add(GetHeight(move), known_.size());
  known_.push_back({move, Search(move)});
  return known_.back().hasOverlaps;
}

void VekClash2DNewOverlaps::StartWork() {
  // A move takes about as many steps as the outlines have sides; the parts of free curves take four times as long.
  constexpr size_t kSteps = 30000000, kOfArea = 1500000, kFew = 30, kOfFew = 2500000, kOfFree = 4;
  size_t sides = 0;
  for (const VekClashBody* const body : bodies_)
    for (const VekClashBody::Part& part : body->GetParts())
      sides += part.edge->GetType() == VekClashEdge::General ? kOfFree : 1;
  const size_t all = (kSteps + kOfArea * areas_ + kOfFew * std::min(areas_, kFew)) / sides, done = looks_;
  mostLooks_ = done + std::max(kOfArea / sides, done < all ? (all - done) / 2 : 0);
}

void VekClash2DNewOverlaps::AddWay(const VekClash2DWay& way) {
  const double near = bodies_[0]->GetContext().tolerance->Epsg();
  const auto getLength = [](const VekClash2DWay& one) { return one.move.Norm(); };
  if (std::ranges::none_of(ways_, [&](const auto& one) { return (one.move - way.move).Norm() <= near; }))
    ways_.insert(std::ranges::upper_bound(ways_, getLength(way), {}, getLength), way);
}

// Leaves out corners and repeated places, and makes the boxes.
void VekClash2DNewOverlaps::Places::Sort() {
  std::erase_if(all, [](const Edge& one) { return one.low == one.edge->GetFrom() || one.low == one.edge->GetTo(); });
  const auto getKey = [](const Edge& one) { return std::pair(one.edge->GetIndex(), one.low); };
  std::ranges::sort(all, {}, getKey);
  const auto repeated = std::ranges::unique(all, {}, getKey);
  all.erase(repeated.begin(), repeated.end());
  std::vector<VekMathBox> around;
  for (const Edge& one : all) {
    const VekMathPoint2D place = one.edge->EvalPoint2D(one.low);
    around.emplace_back().AddInside(VekMathPoint(place[0], place[1], 0));
  }
  boxes = std::make_unique<VekBoxTree>(around);
}

const VekClash2DNewOverlaps::Places& VekClash2DNewOverlaps::GetEnds(int body) {
  Places& ends = ends_[body];
  if (!ends.boxes) ends.all = former_.GetEnds(body), ends.Sort();
  return ends;
}
