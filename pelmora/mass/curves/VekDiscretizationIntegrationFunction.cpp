/*
 * Samples a one-variable function into nodes sorted by parameter, which can carry a value, a
 * running integral and several types. The list starts with the interval ends, then gains the
 * places where the second derivative or the slope changes sign. The pieces between these are
 * filled with plain nodes, denser where the function bends, until the trapezoid error of each step
 * meets the target or the node limit is reached. Insert merges or refuses newcomers too close to a
 * node, so the special nodes have to go in before the plain ones.
 */
#include "pelmora/mass/VekDiscretizationIntegrationFunction.h"

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathFunctionX.h"
#include "VekMathIntegrationFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmnull.h"
#include "pelmora/framework/VekRaiseInput.h"

using Node = VekDiscretizationIntegrationParam;

bool Node::IsType(ParamType type) const { return std::find(types_.begin(), types_.end(), type) != types_.end(); }

// Plain is a placeholder: it gives way to the first real type and is not added beside one, while
// real types pile up, as on a bound that is also an extremum.
void Node::AddType(ParamType type) {
  if (type == kNone || IsType(type)) return;
  if (types_.size() == 1 && types_[0] == kPlain)
    types_[0] = type;
  else if (type != kPlain || types_.empty())
    types_.push_back(type);
}

// Within the default tolerance two nodes become one with the types of both, and a value or
// integral already held here wins. Farther apart, a plain node yields entirely, parameter
// included, to a non-plain one; otherwise false comes back and this node is unchanged.
bool Node::Merge(const VekDiscretizationIntegrationParam& other) {
  const VekTolerance& tolerance = VekGetDefaultTolerance();
  const double farther = std::max(std::fabs(parameter_), std::fabs(other.parameter_));
  if (std::fabs(parameter_ - other.parameter_) > tolerance.RelativeEpsilon() * farther + tolerance.MinLength()) {
    if (!IsType(kPlain) || other.IsType(kPlain)) return false;
    *this = other;
    return true;
  }
  if (!hasEval_ && other.hasEval_) SetEval(other.eval_);
  if (!hasIntegral_ && other.hasIntegral_) SetIntegral(other.integral_);
  for (const ParamType type : other.types_) AddType(type);
  return true;
}

VekDiscretizationIntegrationFunction::VekDiscretizationIntegrationFunction(VekSoftwareConfiguration*,
                                                                           double insertionTolerance,
                                                                           const VekTolerance& tolerance)
    : tolerance_(std::max(insertionTolerance, tolerance.MinLength())) {}

const Node& VekDiscretizationIntegrationFunction::Get() const {
  if (current_ < 0 || current_ >= Size()) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Next", "Get");
  return nodes_[current_];
}

// Returns -1 when the node was added or merged, otherwise the index of the node in its way. With a
// tolerance of 0.01 and a plain node at 1.0, an extremum at 1.005 takes that node over; a bound at
// 1.0 would stay, and its index come back if the default tolerance tells the two apart.
int VekDiscretizationIntegrationFunction::Insert(const Node& node) {
  auto place = std::lower_bound(nodes_.begin(), nodes_.end(), node,
                                [](const Node& a, const Node& b) { return a.GetParameter() < b.GetParameter(); });
  const auto isSame = [&](const Node& other) {
    return std::fabs(other.GetParameter() - node.GetParameter()) <= tolerance_;
  };
  if (place == nodes_.end() || !isSame(*place)) {
    if (place == nodes_.begin() || !isSame(*(place - 1))) {
      nodes_.insert(place, node);
      return -1;
    }
    --place;
  }
  return place->Merge(node) ? -1 : static_cast<int>(place - nodes_.begin());
}

void VekDiscretizationIntegrationFunction::Remove(int i) {
  if (i < 0 || i >= Size())
    VekOzmnull();
  else
    nodes_.erase(nodes_.begin() + i);
}

// The number of steps in which a function is sampled: a tenth of the unit, within reason.
static int CountSteps(const VekTolerance& tolerance, const VekMathAttrScaleOption& scale,
                      const VekMathInterval& interval) {
  // With a unit of 1, a span of 50 gives 500 steps, while a span of 1 would give 10 and is raised
  // to 200.
  const double unit = std::pow(tolerance.Scale(), scale.GetCoordPowerScaleX(0));
  return static_cast<int>(std::clamp((interval.GetMax() - interval.GetMin()) / (0.1 * unit), 200.0, 20000.0));
}

// Where a function changes its sign, and whether into the positive one.
template <class F>
static std::vector<std::pair<double, bool>> FindSignChanges(const F& function, const VekMathInterval& interval,
                                                            int steps) {
  const double low = interval.GetMin(), high = interval.GetMax();
  std::vector<std::pair<double, bool>> changes;
  double before = low, valueBefore = function(low);
  for (int k = 1; k <= steps; ++k) {
    const double here = low + (high - low) * k / steps, value = function(here);
    // An exact zero leaves the last nonzero sample in place, so -1, 0, 2 still gives one change,
    // bracketed from the -1 to the 2, and 1, 0, 2 gives none.
    if (value == 0) continue;
    if (value * valueBefore < 0) {
      const auto isBefore = [&](double x) { return function(x) * valueBefore > 0; };
      changes.emplace_back(VekBisect(before, here, isBefore).inside, value > 0);
    }
    before = here, valueBefore = value;
  }
  return changes;
}

static constexpr double kBeside = 1e-6;  // of the interval: how far from a place its sides are looked at

bool SplitParamConnexe(VekSoftwareConfiguration*, const VekTolerance& tolerance, const VekMathFunctionX& function,
                       const VekMathAttrScaleOption& scale, const VekMathInterval& interval, VekMathSetOfPointsND& rows,
                       short* sign) {
  const auto bend = [&](double t) { return function.EvalSecondDeriv(t); };
  const double beside = kBeside * (interval.GetMax() - interval.GetMin());
  rows.Reset();
  for (const auto& change : FindSignChanges(bend, interval, CountSteps(tolerance, scale, interval))) {
    // At the change itself the second derivative is about zero, so it is read a little to both
    // sides to show the direction.
    const double row[] = {change.first, bend(change.first - beside), bend(change.first + beside)};
    rows.AddPoint(row);
  }
  if (sign) *sign = bend(interval.GetMin() + beside) < 0 ? -1 : 1;
  return true;
}

bool SplitParamConnexe(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                       const VekMathFunctionX& function, const VekMathAttrScaleOption& scale,
                       const VekMathInterval& interval, VekDiscretizationIntegrationFunction& nodes, short* sign) {
  VekMathSetOfPointsND rows(3);
  if (!SplitParamConnexe(configuration, tolerance, function, scale, interval, rows, sign)) return false;
  // For the sine from 1 to 4 the second derivative turns from negative to positive at pi, so the
  // third column exceeds the second: concave to convex.
  for (int i = 0; i < rows.GetNumberOfPoints(); ++i)
    nodes.Insert({rows[i][0], rows[i][2] > rows[i][1] ? Node::kConcaveToConvex : Node::kConvexToConcave});
  return true;
}

bool SplitParamExtremum(VekSoftwareConfiguration*, const VekTolerance& tolerance, const VekMathFunctionX& function,
                        const VekMathAttrScaleOption& scale, const VekMathInterval& interval,
                        VekMathSetOfPointsND& rows) {
  const auto slope = [&](double t) { return function.EvalFirstDeriv(t); };
  rows.Reset();
  for (const auto& [place, isMinimum] : FindSignChanges(slope, interval, CountSteps(tolerance, scale, interval))) {
    const double row[] = {place, function.Eval(place), isMinimum ? -1. : 1.};
    rows.AddPoint(row);
  }
  return true;
}

bool SplitParamExtremum(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                        const VekMathFunctionX& function, const VekMathAttrScaleOption& scale,
                        const VekMathInterval& interval, VekDiscretizationIntegrationFunction& nodes) {
  VekMathSetOfPointsND rows(3);
  if (!SplitParamExtremum(configuration, tolerance, function, scale, interval, rows)) return false;
  const int count = rows.GetNumberOfPoints();
  for (int i = 0; i < count; ++i) {
    // Maximum, minimum, maximum become outer, minimum, outer. A lone minimum is a first minimum,
    // not an outer one.
    const bool isMinimum = rows[i][2] < 0, isOuter = (i == 0 && !isMinimum) || (i > 0 && i + 1 == count);
    nodes.Insert({rows[i][0], isOuter     ? Node::kOuterExtremum
                              : i == 0    ? Node::kFirstMinimum
                              : isMinimum ? Node::kMinimum
                                          : Node::kMaximum});
  }
  return true;
}

// Places between two others, dense where the function bends: that spreads the error of straight lines evenly.
static std::vector<double> Spread(const VekMathFunctionX& function, double low, double high, int count) {
  constexpr int kSteps = 100;
  std::vector<double> weights{0};
  for (int k = 0; k < kSteps; ++k) {
    const double bend = std::fabs(function.EvalSecondDeriv(low + (high - low) * (k + 0.5) / kSteps));
    // The trapezoid error grows with the bend times the cube of the step width, hence the cube
    // root. The tiny addend keeps the sums strictly rising, which prevents a division by zero
    // below and spaces a straight function evenly.
    weights.push_back(weights.back() + std::cbrt(bend) + 1e-12);
  }
  std::vector<double> places{low};
  int step = 0;
  for (int i = 1; i <= count; ++i) {
    // Inverts the summed weights. With an even bend and one place wanted, half the total is
    // reached at the end of cell 49, and (49 + 1) / 100 is the middle.
    const double wanted = weights.back() * i / (count + 1);
    while (weights[step + 1] < wanted) ++step;
    const double ratio = (wanted - weights[step]) / (weights[step + 1] - weights[step]);
    places.push_back(low + (high - low) * (step + ratio) / kSteps);
  }
  places.push_back(high);
  return places;
}

void ComputePreOptimizationDiscretizationConvexe(VekSoftwareConfiguration* configuration, const VekTolerance&,
                                                 const VekMathFunctionX& function, const VekMathAttrScaleOption&, short,
                                                 const VekMathInterval& interval, int maxNodes, double targetError, int,
                                                 double& integral, double& compensation,
                                                 VekDiscretizationIntegrationFunction& nodes) {
  VekMathIntegrationFunctionX integration(configuration, function);
  const auto integrate = [&](double a, double b) {
    double result = 0;
    integration.Integration(a, b, 0.1 * targetError, result);
    return result;
  };
  std::vector<double> places;
  const auto isEnough = [&](int count) {
    places = Spread(function, interval.GetMin(), interval.GetMax(), count);
    double error = 0;
    for (size_t k = 1; k < places.size(); ++k) {
      const double a = places[k - 1], b = places[k];
      error = std::max(error, std::fabs(0.5 * (b - a) * (function.Eval(a) + function.Eval(b)) - integrate(a, b)));
    }
    return error <= targetError;
  };
  // Tries 0, 1, 3, 7 and so on up to maxNodes, then halves the gap. If 5 are needed, 3 fails and 7
  // holds, then 5 holds and 4 fails, leaving 5. If maxNodes fails too, the search still ends with
  // a count within that limit.
  int tooFew = -1, count = 0;
  while (!isEnough(count) && count < maxNodes) tooFew = count, count = std::min(2 * count + 1, maxNodes);
  while (count - tooFew > 1) {
    const int middle = (tooFew + count) / 2;
    (isEnough(middle) ? count : tooFew) = middle;
  }
  // The last probe may have left the places of a rejected count behind.
  places = Spread(function, interval.GetMin(), interval.GetMax(), count);
  nodes.Insert({places[0], function.Eval(places[0]), integral, Node::kPlain});
  for (size_t k = 1; k < places.size(); ++k) {
    // Compensated summation: what rounding loses in one addition is made up for in the next,
    // across pieces too. The compensation has to be computed while integral still holds the old
    // sum.
    const double added = integrate(places[k - 1], places[k]) - compensation, sum = integral + added;
    compensation = (sum - integral) - added;
    integral = sum;
    nodes.Insert({places[k], function.Eval(places[k]), integral, Node::kPlain});
  }
}

void ComputePreOptimizeDiscretizationFunction(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                              const VekMathFunctionX& function, const VekMathAttrScaleOption& scale,
                                              int maxNodes, const VekMathInterval& interval,
                                              VekDiscretizationIntegrationFunction& nodes) {
  nodes.Reset();
  // With the bounds in first, a split too close to one is merged into it or refused, so the ends
  // stay exactly on the interval limits.
  nodes.Insert({interval.GetMin(), Node::kBound});
  nodes.Insert({interval.GetMax(), Node::kBound});
  short sign = 0;
  SplitParamConnexe(configuration, tolerance, function, scale, interval, nodes, &sign);
  SplitParamExtremum(configuration, tolerance, function, scale, interval, nodes);
  // A copy, because the loop inserts into nodes and would shift the indices it walks over.
  const VekDiscretizationIntegrationFunction split = nodes;
  double integral = 0, compensation = 0;
  for (int i = 1; i < split.Size(); ++i) {
    // Only a change of convexity sets the sign anew; a piece starting at an extremum alone keeps
    // the previous one. The node limit applies to each piece, not to the whole interval.
    if (split[i - 1].IsType(Node::kConvexToConcave)) sign = -1;
    if (split[i - 1].IsType(Node::kConcaveToConvex)) sign = 1;
    ComputePreOptimizationDiscretizationConvexe(configuration, tolerance, function, scale, sign,
                                                VekMathInterval(split[i - 1].GetParameter(), split[i].GetParameter()),
                                                maxNodes, tolerance.Resolution(), 1, integral, compensation, nodes);
  }
}
