#include "VekCreasedDescent.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekBoundedDescent.h"
#include "VekMathFunctionRN.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"

VekCreasedDescent::VekCreasedDescent(const VekMathFunctionRN& function, const std::vector<Variable>& variables,
                                     bool climbs, const VekTolerance& tolerance,
                                     VekSoftwareConfiguration* configuration, Comparison isSame)
    : function_(function),
      variables_(variables),
      climbs_(climbs),
      epsilon_(tolerance.Epsg()),
      configuration_(configuration),
      isSame_(std::move(isSame)) {}

size_t VekCreasedDescent::FindStretch(size_t k, double x) const {
  const std::vector<double>& ends = variables_[k].stretches;
  return size_t(std::upper_bound(ends.begin() + 1, ends.end() - 1, x) - ends.begin()) - 1;
}

// Slopes are wrong beyond a crease, so each descent stays between two creases. On the upper one of these, the slopes
// are those of the next stretch: the descent ends a rounding error before it.
double VekCreasedDescent::Descend(const Area& area, Place& place, bool leavesSaddles) {
  std::vector<double> low, high;
  for (size_t k = 0; k < area.size(); ++k) {
    const std::vector<double>& ends = variables_[k].stretches;
    const double end = ends[area[k] + 1];
    low.push_back(ends[area[k]]);
    high.push_back(area[k] + 2 < ends.size() && low[k] < end ? std::nextafter(end, low[k]) : end);
  }
  VekBoundedDescent descent(function_, low, high, climbs_, epsilon_, configuration_);
  double value = descent.Run(place.data(), leavesSaddles);
  diagnostic_ = descent.GetDiagnostic();
  // A hair before an end it is there, too: whether it goes on beyond a seam must not depend on rounding. The stretch
  // may be no longer than that itself.
  const Place reached = place;
  for (size_t k = 0; k < area.size(); ++k) {
    if (high[k] - place[k] <= std::min(epsilon_, place[k] - low[k]))
      place[k] = variables_[k].stretches[area[k] + 1];
    else if (place[k] <= low[k] + epsilon_)
      place[k] = low[k];
  }
  if (place != reached) value = function_.Eval(place.data());
  return value;
}

double VekCreasedDescent::Run(double* x, bool goesOn) {
  const size_t count = size_t(function_.GetNumberOfVariables());
  Place place(x, x + count);
  Area area;
  for (size_t k = 0; k < count; ++k) area.push_back(FindStretch(k, x[k]));
  double value = Descend(area, place, goesOn);
  // Each time it gets on: it may cross all creases, and some of them again where others cross them.
  size_t mostBorders = 40;
  for (const Variable& variable : variables_) mostBorders += 2 * variable.stretches.size();
  for (size_t pass = 0; pass < mostBorders && goesOn; ++pass) goesOn = GoOn(area, place, value);
  std::copy(place.begin(), place.end(), x);
  return value;
}

// From the same point the descent may continue beyond the crease, on the other side of a seam, or in another direction
// out of a pole.
bool VekCreasedDescent::GoOn(Area& area, Place& place, double& value) {
  const auto tryFrom = [&](const Area& there, Place start) {
    const double reached = Descend(there, start, true), gain = std::sqrt(value) - std::sqrt(reached);
    if (!((climbs_ ? -gain : gain) > epsilon_)) return false;
    place = std::move(start), area = there, value = reached;
    return true;
  };
  // Where creases cross, the descent may have to cross several.
  Area over = area;  // the stretches next to the place
  for (size_t k = 0; k < area.size(); ++k) {
    const std::vector<double>& ends = variables_[k].stretches;
    if (place[k] <= ends[area[k]] && area[k] > 0)
      --over[k];
    else if (place[k] >= ends[area[k] + 1] && area[k] + 2 < ends.size())
      ++over[k];
  }
  for (unsigned crossed = 1; crossed < 1u << area.size(); ++crossed) {
    Area there = area;
    bool isNew = true;
    for (size_t k = 0; k < area.size(); ++k)
      if (crossed >> k & 1) there[k] = over[k], isNew = isNew && over[k] != area[k];
    if (isNew && tryFrom(there, place)) return true;
  }
  for (size_t k = 0; k < area.size(); ++k) {
    const std::vector<double>& ends = variables_[k].stretches;
    const bool isLow = place[k] <= ends.front();
    if (!isLow && place[k] < ends.back()) continue;
    const auto tryAt = [&](size_t moved, double value) {
      Place start = place;
      start[moved] = value;
      if (value == place[moved] || !isSame_(start.data(), place.data())) return false;
      Area there = area;
      there[moved] = FindStretch(moved, value);
      return tryFrom(there, start);
    };
    if (tryAt(k, isLow ? ends.back() : ends.front())) return true;
    if (variables_[k].partner < 0) continue;
    const size_t partner = size_t(variables_[k].partner);
    const std::vector<double>& along = variables_[partner].stretches;
    for (const double share : {0.0, 0.25, 0.5, 0.75, 1.0})
      if (tryAt(partner, along.front() + share * (along.back() - along.front()))) return true;
  }
  return false;
}

void VekAddVariables(const VekSurface& surface, const VekSurLimits& limits, bool cuts,
                     std::vector<VekCreasedDescent::Variable>& variables) {
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const size_t first = variables.size();
  for (int k = 0; k < 2; ++k) variables.push_back({{low[k]}, static_cast<int>(first) + 1 - k});
  if (cuts) {
    const VekSurfaceFeatures features(surface, limits);
    for (const VekCrease& crease : features.FindCreases())
      variables[first + static_cast<size_t>(crease.k)].stretches.push_back(crease.value);
    for (int k = 0; k < 2; ++k) variables[first + static_cast<size_t>(k)].isClosed = features.IsClosed(k);
  }
  for (size_t k = 0; k < 2; ++k) variables[first + k].stretches.push_back(high[k]);
}
