#include "pelmora/mass/VekDiscretizationIntegrationFunction.h"

#include <algorithm>
#include <cmath>

#include "VekMathFunctionX.h"
#include "VekMathIntegrationFunctionX.h"
#include "VekMathInterval.h"
#include "VekOzmnull.h"

using Node = VekDiscretizationIntegrationParam;

bool Node::IsType(ParamType type) const { return std::find(types_.begin(), types_.end(), type) != types_.end(); }

void Node::AddType(ParamType type) {
  if (type == kNone || IsType(type)) return;
  if (types_.size() == 1 && types_[0] == kPlain)
    types_[0] = type;
  else if (type != kPlain || types_.empty())
    types_.push_back(type);
}

void Node::Merge(const VekDiscretizationIntegrationParam& other) {
  if (!hasEval_ && other.hasEval_) SetEval(other.eval_);
  if (!hasIntegral_ && other.hasIntegral_) SetIntegral(other.integral_);
  for (const ParamType type : other.types_) AddType(type);
}

void VekDiscretizationIntegrationFunction::Insert(const Node& node) {
  const auto next = std::lower_bound(nodes_.begin(), nodes_.end(), node,
                                     [](const Node& a, const Node& b) { return a.GetParameter() < b.GetParameter(); });
  const auto isSame = [&](const Node& other) {
    return std::fabs(other.GetParameter() - node.GetParameter()) <= tolerance_;
  };
  if (next != nodes_.end() && isSame(*next))
    next->Merge(node);
  else if (next != nodes_.begin() && isSame(*(next - 1)))
    (next - 1)->Merge(node);
  else
    nodes_.insert(next, node);
}

void VekDiscretizationIntegrationFunction::Remove(int i) {
  if (i < 0 || i >= Size())
    VekOzmnull();
  else
    nodes_.erase(nodes_.begin() + i);
}

// Where a function changes its sign, and into which one.
template <class F>
static std::vector<std::pair<double, bool>> FindSignChanges(const F& function, double low, double high) {
  constexpr int kSamples = 200;
  std::vector<std::pair<double, bool>> changes;
  double before = low, valueBefore = function(low);
  for (int k = 1; k <= kSamples; ++k) {
    const double here = low + (high - low) * k / kSamples, value = function(here);
    if (value == 0) continue;
    if (value * valueBefore < 0) {
      double a = before, b = here;
      for (int i = 0; i < 60; ++i) {
        const double middle = 0.5 * (a + b);
        (function(middle) * valueBefore > 0 ? a : b) = middle;
      }
      changes.emplace_back(0.5 * (a + b), value > 0);
    }
    before = here, valueBefore = value;
  }
  return changes;
}

// Places between two others, dense where the function bends: that spreads the error of straight lines evenly.
static std::vector<double> Spread(const VekMathFunctionX& function, double low, double high, int count) {
  constexpr int kSteps = 100;
  std::vector<double> weights{0};
  for (int k = 0; k < kSteps; ++k) {
    const double bend = std::fabs(function.EvalSecondDeriv(low + (high - low) * (k + 0.5) / kSteps));
    weights.push_back(weights.back() + std::cbrt(bend) + 1e-12);
  }
  std::vector<double> places{low};
  int step = 0;
  for (int i = 1; i <= count; ++i) {
    const double wanted = weights.back() * i / (count + 1);
    while (weights[step + 1] < wanted) ++step;
    const double ratio = (wanted - weights[step]) / (weights[step + 1] - weights[step]);
    places.push_back(low + (high - low) * (step + ratio) / kSteps);
  }
  places.push_back(high);
  return places;
}

void ComputePreOptimizeDiscretizationFunction(VekSoftwareConfiguration* configuration, const VekMathFunctionX& function,
                                              double accuracy, int maxNodes, const VekMathInterval& interval,
                                              VekDiscretizationIntegrationFunction& nodes) {
  const double low = interval.GetMin(), high = interval.GetMax();
  nodes.Reset();
  nodes.Insert({low, Node::kBound});
  nodes.Insert({high, Node::kBound});
  for (const auto& [place, isConvex] :
       FindSignChanges([&](double t) { return function.EvalSecondDeriv(t); }, low, high))
    nodes.Insert({place, isConvex ? Node::kConcaveToConvex : Node::kConvexToConcave});
  const auto extrema = FindSignChanges([&](double t) { return function.EvalFirstDeriv(t); }, low, high);
  for (size_t i = 0; i < extrema.size(); ++i) {
    const bool isMinimum = extrema[i].second;
    const bool isOuter = (i == 0 && !isMinimum) || (i > 0 && i + 1 == extrema.size());
    nodes.Insert({extrema[i].first, isOuter     ? Node::kOuterExtremum
                                    : i == 0    ? Node::kFirstMinimum
                                    : isMinimum ? Node::kMinimum
                                                : Node::kMaximum});
  }

  std::vector<double> bounds;
  for (int i = 0; i < nodes.Size(); ++i) bounds.push_back(nodes[i].GetParameter());
  VekMathIntegrationFunctionX integration(configuration, function);
  const auto integrate = [&](double a, double b) {
    double result = 0;
    integration.Integration(a, b, 0.1 * accuracy, result);
    return result;
  };
  double total = 0;
  for (size_t i = 1; i < bounds.size(); ++i) {
    std::vector<double> places;
    for (int count = 0; count <= maxNodes; count = 2 * count + 1) {
      places = Spread(function, bounds[i - 1], bounds[i], count);
      double error = 0;
      for (size_t k = 1; k < places.size(); ++k) {
        const double a = places[k - 1], b = places[k];
        error = std::max(error, std::fabs(0.5 * (b - a) * (function.Eval(a) + function.Eval(b)) - integrate(a, b)));
      }
      if (error <= accuracy) break;
    }
    for (size_t k = 1; k < places.size(); ++k) {
      nodes.Insert({places[k - 1], function.Eval(places[k - 1]), total, Node::kPlain});
      total += integrate(places[k - 1], places[k]);
    }
  }
  nodes.Insert({high, function.Eval(high), total, Node::kPlain});
}
