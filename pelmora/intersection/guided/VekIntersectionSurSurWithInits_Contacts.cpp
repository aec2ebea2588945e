// Starting points on a curve along which the surfaces touch.

#include <algorithm>

#include "VekContactLine.h"
#include "VekPCurve.h"
#include "VekSurSurInits.h"
#include "VekSurSurState.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"
#include "pelmora/intersection/VekSurSurTgResultCurve.h"

namespace {

constexpr double kSharp = 0.005;  // the sine from which on surfaces cross, as for guides that a caller gives

// A starting point on a curve of contact, or an end of that.
struct Stop {
  double station;
  int rank;   // of the starting point; -1: there is none
  bool ends;  // curves go no farther
};
using Stops = std::vector<Stop>;

// The stops on the curve, in its order.
Stops FindStops(const VekSurSurPair& pair, const VekSurSurInits& in, const VekContactLine& line) {
  const VekGuidePair& along = line.GetGuides();
  const double near = pair.resolution / along.GetLength();
  Stops stops{{0, -1, true}, {1, -1, true}};
  for (size_t i = 0; i < in.starts.size(); ++i) {
    const VekSurSurInits::Start& start = in.starts[i];
    double y[4];
    if (!start.isUsable) continue;
    const VekMathPoint place = pair.EvalPoint(start.x);
    const double station = std::clamp(along.FindStation(place), 0., 1.);
    if (!line.Find(station, y) || pair.EvalPoint(y).DistanceTo(place) > pair.resolution) continue;
    const bool ends = !in.isNonCutting || start.sign == VekIntersectionSignExit;
    if (station <= near || station >= 1 - near)
      stops[station > 0.5] = {station > 0.5 ? 1. : 0., static_cast<int>(i), true};
    else
      stops.push_back({station, static_cast<int>(i), ends});
  }
  std::ranges::sort(stops, [](const Stop& a, const Stop& b) { return a.station < b.station; });
  return stops;
}

// Whether a tangent at the place x of a station leads along the curve: 1, or -1 against it; 0 where the line has no
// place beside it.
int FindSense(const VekSurSurPair& pair, const VekContactLine& line, double station, const double* x,
              const double* tangent) {
  const double near = pair.resolution / line.GetGuides().GetLength(), step = station < 0.5 ? near : -near;
  double ahead[4], dot = 0;
  if (!line.Find(station + step, ahead)) return 0;
  for (int k = 0; k < 4; ++k)
    dot += (ahead[k] - x[k]) * tangent[k] * pair.speed[k] * pair.speed[k] * (step > 0 ? 1 : -1);
  return dot > 0 ? 1 : -1;
}

// The curve from stop to stop; null when no arcs follow it.
std::unique_ptr<VekSurSurTgResultCurve> MakeCurve(const std::shared_ptr<VekSurSurPair>& pair,
                                                  const VekContactLine& line, Stops::const_iterator begin,
                                                  Stops::const_iterator end, bool isAlwaysArcs) {
  std::vector<VekContactNode> nodes;
  if (!line.AddArcs(begin->station, end->station, nodes)) return nullptr;
  std::vector<VekSurSurTgResultCurve::Init> met;
  for (auto stop = begin; stop <= end; ++stop) {
    double y[4];
    line.Find(stop->station, y);
    met.push_back({stop->rank, {y[0], y[1], y[2], y[3]}});
  }
  return std::make_unique<VekSurSurTgResultCurve>(pair, nodes, std::move(met), VekIntersectionSurSurTg::MainEdge,
                                                  isAlwaysArcs);
}

}  // namespace

// Marches along crossings cannot follow a contact. The engine finds the contact as a whole, and it is then cut at the
// starting points, where a march would end.
bool VekIntersectionSurSurWithInits::MarchContactFrom(size_t init, const double* tangent, bool bothWays) {
  const VekSurSurPair& pair = *RequireWidePair();
  const VekSurSurInits& in = *inits_;
  const double* const x = in.starts[init].x;
  auto* const point = new VekSurSurResultPoint(GetFactory(), state_->configuration.Get(), state_->surfaces[0],
                                               state_->surfaces[1], x, PtBothWays);
  StorePointSolution(point);
  point->SetTangent(tangent);
  const size_t before = state_->curves.size();
  if (!MarchContact(point)) {
    state_->points.pop_back();
    return false;
  }
  std::vector<VekSurSurCurveRef> contacts;
  std::move(state_->curves.begin() + static_cast<long>(before), state_->curves.end(), std::back_inserter(contacts));
  state_->curves.erase(state_->curves.begin() + static_cast<long>(before), state_->curves.end());
  state_->numberOfIndexes = std::max(state_->numberOfIndexes, in.GetNumberOfInits());
  VekMathSetOfLongs ranks;
  for (int i = 0; i < in.GetNumberOfInits(); ++i) ranks.AddElement(i);

  for (VekSurSurCurveRef& contact : contacts) {
    const VekPCurve* const guides[2] = {contact->GetPCurve(0, 0), contact->GetPCurve(1, 0)};
    if (!guides[0] || !guides[1]) continue;
    double bounds[4];
    for (int i = 0; i < 2; ++i) guides[i]->GetLimits().GetExtremities(bounds[2 * i], bounds[2 * i + 1]);
    const VekGuidePair along(guides, bounds);
    const VekContactLine line(pair, along, kSharp, pair.resolution);
    if (!along.RunSideBySide()) continue;
    const Stops stops = FindStops(pair, in, line);
    const auto own = std::ranges::find_if(stops, [&](const Stop& stop) { return stop.rank == static_cast<int>(init); });
    if (own == stops.end()) continue;
    const int sense = FindSense(pair, line, own->station, x, tangent);
    if (sense == 0) continue;
    // To the next stop on either side, as far as the caller wants.
    const bool isForwards = sense > 0;
    auto first = own, last = own;
    if (bothWays || !isForwards)
      while (first != stops.begin() && (first == own || !first->ends)) --first;
    if (bothWays || isForwards)
      while (last + 1 != stops.end() && (last == own || !last->ends)) ++last;
    if (in.isOnlyBetweenInits) {
      while (first != own && first->rank < 0) ++first;
      while (last != own && last->rank < 0) --last;
    }
    const auto isKnown = [&](const auto& begin, const auto& end) {
      double middle[4];
      return begin == end || (line.Find(0.5 * (begin->station + end->station), middle) &&
                              std::ranges::any_of(state_->curves, [&](VekSurSurCurveRef& curve) {
                                return curve->IsContaining(middle) == 2;
                              }));
    };
    if (isKnown(first, own)) first = own;
    if (isKnown(own, last)) last = own;
    std::vector<std::pair<decltype(first), decltype(last)>> pieces{{first, last}};
    if (in.FollowsFirst()) pieces = {{first, own}, {own, last}};  // each by itself
    for (const auto& [begin, end] : pieces) {
      if (begin == end) continue;
      std::unique_ptr<VekSurSurTgResultCurve> curve =
          MakeCurve(RequireWidePair(), line, begin, end, in.spec == SpecExtrapol);
      if (!curve) continue;
      // It runs from the starting point, along the tangent when it has both ways.
      if (end == own || (begin != own && !isForwards)) curve->Reverse();
      curve->RenumberInits(ranks, state_->numberOfIndexes);
      StoreCurveSolution(curve.release());
    }
  }
  return true;
}

// Surfaces that were approximated touch along a curve within their error only: exactly, they meet there in single
// points, or cross again and again. Surfaces that touch in one point part as soon as a march leaves it.
bool VekIntersectionSurSurWithInits::MarchInexactContactFrom(size_t init) {
  const VekSurSurPair& pair = *RequireWidePair();
  const size_t curves = state_->curves.size(), points = state_->points.size();
  const double* const x = inits_->starts[init].x;
  double tangent[4];
  const auto isMet = [&](VekSurSurCurveRef& curve) { return curve->IsContaining(x) != 0; };
  if (VekFunctionContactSurSur(pair).EvalTangent(x, tangent) != VekMathOK || !MarchContactFrom(init, tangent, true))
    return false;
  constexpr double kParting = 0.5;  // in resolutions
  const auto parts = [&](VekSurSurCurveRef& curve) {
    double ends[2][4];
    curve->GetExtremities(ends[0], ends[1]);
    return std::max(pair.ComputeGap(ends[0]), pair.ComputeGap(ends[1])) > kParting * pair.resolution;
  };
  const auto begin = state_->curves.begin() + static_cast<long>(curves);
  if (std::none_of(begin, state_->curves.end(), parts) && std::ranges::any_of(state_->curves, isMet)) return true;
  state_->curves.erase(begin, state_->curves.end());
  state_->points.resize(points);
  return false;
}
