#include "VekClash2DNewOverlaps.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "VekClash2DContext.h"
#include "VekClashBody.h"
#include "VekMathInterruption.h"
#include "VekSpreadOverArcs.h"

// How far beside an edge its body is looked at, in resolutions.
constexpr double kBeside = 10;

VekClash2DNewOverlaps::VekClash2DNewOverlaps(const VekClashBody& first, const VekClashBody& second)
    : bodies_{&first, &second} {}
VekClash2DNewOverlaps::~VekClash2DNewOverlaps() = default;

bool VekClash2DNewOverlaps::IsInside(int body, const VekMathPoint2D& place, const VekMathVector2D& move,
                                     double slack) const {
  const VekClashBody& other = *bodies_[1 - body];
  const VekMathPoint2D moved = body == 0 ? place + move : place - move;
  return other.IsInMatter(moved) && !other.IsNearLoop(moved, slack);
}

bool VekClash2DNewOverlaps::IsInside(int body, const VekClashEdge& edge, double low, double high,
                                     const VekMathVector2D& move, bool isNew) const {
  // A line reaches into the other body with a corner, or one of that body or a place of its curves reaches over the
  // line: all of them are looked at, so that more places would add nothing. On a free curve each arc has some.
  constexpr int kPlaces = 32, kOnLine = 8;
  const VekTolerance& tolerance = *bodies_[0]->GetContext().tolerance;
  const double beside = kBeside * tolerance.Resolution(), near = tolerance.Epsg();
  const VekClashBody& other = *bodies_[1 - body];
  const VekMathVector2D way = (body == 0 ? 1 : -1) * move;
  const auto isPlaceInside = [&](const VekMathPoint2D& place) {
    if (!other.IsInMatter(place + way)) return false;
    // Of the two distances from the outline, the one that nearly always decides comes first.
    if (isNew && other.IsInMatter(place) && !other.IsNearLoop(place, near)) return false;
    return !other.IsNearLoop(place + way, near);
  };
  const auto isInside = [&](double t) {
    const VekMathVector2D along = edge.EvalAround2D(t);
    const VekMathPoint2D place = edge.EvalPoint2D(t);
    return isPlaceInside(place) || isPlaceInside(place + beside / along.Norm() * VekMathVector2D(-along[1], along[0]));
  };
  // A corner may reach into a free curve by less than its sides have places.
  if (isPlaceInside(edge.EvalPoint2D(low)) || isPlaceInside(edge.EvalPoint2D(high))) return true;
  if (edge.GetType() == VekClashEdge::General) {
    const std::vector<double> places = VekSpreadOverArcs(edge.GetPCurve(), low, high, kPlaces);
    return std::any_of(places.begin() + 1, places.end() - 1, isInside);
  }
  const int places = edge.GetType() == VekClashEdge::Line ? kOnLine : kPlaces;
  for (int i = 0; i < places; ++i)
    if (isInside(std::lerp(low, high, (i + 0.5) / places))) return true;
  // Corners of the other body may reach in between.
  const VekMathPoint2D middle = edge.EvalPoint2D(std::midpoint(low, high)) + way;
  const double reach = 0.5 * (high - low) * edge.GetSpeed(), square = reach * reach;
  const double margin = near / edge.GetSpeed();  // a place at the end is none between
  bool isReached = false;
  other.GetEdgeBoxes().VisitNear(
      VekMathPoint(middle[0], middle[1], 0), 0, other.GetNumberOfEdges() - 1, square, [&](int i) {
        const VekClashEdge& next = *other.GetEdges()[static_cast<size_t>(i)];
        for (const double end : {next.GetFrom(), next.GetTo()}) {
          const VekMathPoint2D corner = next.EvalPoint2D(end) - way;
          const double t = edge.GetType() == VekClashEdge::Line ? edge.GetNearestOnLine(corner, low, high)
                                                                : edge.GetNearestOnCircle(corner, low, high);
          isReached = isReached || (t > low + margin && t < high - margin && isInside(t));
        }
        return !isReached;
      });
  return isReached;
}

// A small part may lie on a sheet of thousands of edges, and many such parts on one sheet.
void VekClash2DNewOverlaps::FindEdges(int body, double reach) {
  const VekBoxTree &own = bodies_[body]->GetEdgeBoxes(), &others = bodies_[1 - body]->GetEdgeBoxes();
  VekMathBox around;
  others.AddTo(around, 0, others.GetSize() - 1);
  VekMathPoint low, high;
  around.GetLow(low), around.GetHigh(high);
  const double half = 0.5 * low.DistanceTo(high);
  reach = std::max(2 * reach, half);  // the next questions will hardly reach farther
  const double farthest = (reach + half) * (reach + half);
  std::vector<int> numbers;
  own.VisitNear(low + 0.5 * (high - low), 0, own.GetSize() - 1, farthest, [&](int i) {
    numbers.push_back(i);
    return true;
  });
  std::ranges::sort(numbers);
  std::vector<Distance> distances;
  for (const int i : numbers) {
    own[i].GetLow(low), own[i].GetHigh(high);
    const VekMathPoint middle = low + 0.5 * (high - low);
    double square = HUGE_VAL;
    others.VisitNear(middle, 0, others.GetSize() - 1, square, [&](int k) {
      square = std::min(square, others[k].SquareDistanceTo(middle));
      return true;
    });
    distances.push_back({std::sqrt(square) - 0.5 * low.DistanceTo(high)});
  }
  near_[body] = std::make_unique<Edges>(Edges{reach, std::move(numbers), VekBoundTree<Distance>(distances)});
}

// A place that gets inside has passed the other outline on its way, or was too near to count.
bool VekClash2DNewOverlaps::Search(const VekMathVector2D& move) {
  const double reach = move.Norm() + 2 * kBeside * bodies_[0]->GetContext().tolerance->Resolution();
  const auto isTakenInside = [&](int k, int i) {
    const VekClashEdge& edge = *bodies_[k]->GetEdges()[static_cast<size_t>(i)];
    return IsInside(k, edge, edge.GetLow(), edge.GetHigh(), move, true);
  };
  Speaker& speaker = speakers_[GetWay(move)];
  if (isTakenInside(speaker.body, speaker.edge)) return true;
  bool isFound = false;
  for (const int k : {0, 1}) {
    if (!near_[k] || near_[k]->reach < reach) FindEdges(k, reach);
    near_[k]->distances.VisitWhere([&](const Distance& one) { return !isFound && one.least <= reach; },
                                   [&](size_t i) {
                                     VekMathInterruption::Check();
                                     const int edge = near_[k]->numbers[i];
                                     if (isTakenInside(k, edge)) isFound = true, speaker = {k, edge};
                                   });
  }
  return isFound;
}

size_t VekClash2DNewOverlaps::GetWay(const VekMathVector2D& move) {
  const double angle = std::atan2(move[1], move[0]);
  return static_cast<size_t>((std::lround(angle * kWays / (2 * std::numbers::pi)) + kWays) % kWays);
}

bool VekClash2DNewOverlaps::HaveAll(const VekMathVector2D& move, double radius) const {
  const Speaker& speaker = speakers_[GetWay(move)];
  const VekClashBody& other = *bodies_[1 - speaker.body];
  const VekClashEdge& edge = *bodies_[speaker.body]->GetEdges()[static_cast<size_t>(speaker.edge)];
  const double near = bodies_[0]->GetContext().tolerance->Epsg();
  for (const double t : {edge.GetLow(), edge.GetHigh()}) {
    const VekMathPoint2D place = edge.EvalPoint2D(t);
    if (IsInside(speaker.body, place, move, radius + near) &&
        (!other.IsInMatter(place) || other.IsNearLoop(place, near)))
      return true;
  }
  return false;
}

bool VekClash2DNewOverlaps::Has(const VekMathVector2D& move) {
  // Rounding moves equal ways out by less than this, and places by less than what counts.
  const double same = 0.01 * bodies_[0]->GetContext().tolerance->Epsg();
  const Known* known = nullptr;
  order_.VisitNear(move[0], same, [&](size_t i) {
    if ((known_[i].move - move).Norm() <= same) known = &known_[i];
  });
  if (known) return known->hasOverlaps;
  const bool hasOverlaps = Search(move);
  order_.Add(move[0], known_.size());
  known_.push_back({move, hasOverlaps});
  return hasOverlaps;
}
