/*
 * Numbers the ends of the curves in the state. Renew first takes in the edges of regions stored
 * since its last call, then numbers the curves anew: an end at a known place gets the number of
 * that place, another one the next free number. Ends of regions are looked up before those of
 * other curves, so that borders keep their numbers.
 */
#include "VekEndNumbers.h"

#include "VekSurSurState.h"

const VekEndNumbers::End* VekEndNumbers::Find(const Table& table, const double* x, const VekMathPoint& place) const {
  const double near = 10 * pair_.resolution;  // what is farther off is surely another point
  size_t first = table.ends.size();
  table.places.VisitNear(place, near, [&](size_t i) {
    // The lowest rank wins, so the result doesn't depend on the order of visiting.
    if (i < first && table.ends[i].place.DistanceTo(place) <= near && pair_.IsSamePoint(table.ends[i].x, x)) first = i;
  });
  return first < table.ends.size() ? &table.ends[first] : nullptr;
}

void VekEndNumbers::Renew() {
  for (; known_ < state_.regions.size(); ++known_) {
    VekSurSurResultLoop& region = *state_.regions[known_];
    for (int i = 0; i < region.GetNumberOfEdges(); ++i) {
      End start, end;
      region.GetEdge(i)->GetExtremities(start.x, end.x);
      region.GetEdge(i)->GetIndexes(start.index, end.index);
      start.place = pair_.EvalPoint(start.x), end.place = pair_.EvalPoint(end.x);
      ofRegions_.Add(start), ofRegions_.Add(end);
    }
  }
  if (ofRegions_.ends.empty()) state_.numberOfIndexes = 0;
  Table others;
  const auto number = [&](const double* x) {
    const VekMathPoint place = pair_.EvalPoint(x);
    const End* known = Find(ofRegions_, x, place);
    if (!known) known = Find(others, x, place);
    if (known) return known->index;
    others.Add({{x[0], x[1], x[2], x[3]}, state_.numberOfIndexes, place});
    return state_.numberOfIndexes++;
  };
  for (VekSurSurCurveRef& curve : state_.curves) {
    double start[4], end[4];
    curve->GetExtremities(start, end);
    const int first = number(start);
    // The start is numbered beforehand, since the order in which arguments are evaluated isn't
    // fixed.
    curve->SetIndexes(first, number(end));
  }
}
