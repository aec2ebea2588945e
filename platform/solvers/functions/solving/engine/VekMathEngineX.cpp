#include "VekMathEngineX.h"

#include <cmath>

#include "VekMathAttrList.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathPolish.h"
#include "VekMathUnits.h"
#include "VekTolerance.h"

// Closes in on the least value of f between a and b by golden sections, from x with the value fx, until it is down to
// what is enough.
template <class F>
static void SearchLeast(const F& f, double a, double b, double accuracy, double enough, double& x, double& fx) {
  constexpr double kGolden = 0.38196601125010515;
  for (int i = 0; i < 90 && b - a > accuracy && fx > enough; ++i) {
    const double t = x - a > b - x ? x - kGolden * (x - a) : x + kGolden * (b - x), ft = f(t);
    if (ft <= fx) {
      (t < x ? b : a) = x;
      x = t, fx = ft;
    } else {
      (t < x ? a : b) = t;
    }
  }
}

bool VekEngineX::GetDomain(const VekMathInterval& domain, double& low, double& high) {
  low = domain.GetMin(), high = domain.GetMax();
  if (low > high) std::swap(low, high);
  return std::isfinite(low) && std::isfinite(high);
}

VekEngineX::Accuracy::Accuracy(double low, double high, double valueUnit, double variableUnit)
    : valueUnit_(valueUnit), variableUnit_(variableUnit) {
  root_ = 0x1p-50 * std::max(std::fabs(low), std::fabs(high)) + 1e-13 * variableUnit_;
}

VekEngineX::Accuracy::Accuracy(const VekMathFunctionX& f, double low, double high, const VekMathAttrList* attributes) {
  if (attributes && attributes->GetSize() > 0) {
    const VekMathUnits units = VekMathUnits::Of(f, attributes);
    valueUnit_ = units.value, variableUnit_ = units.variable;
    absolute_ = std::fabs(attributes->GetDouble("AbsoluteTolerance", 0.0));
  }
  root_ = 0x1p-50 * std::max(std::fabs(low), std::fabs(high)) + 1e-13 * variableUnit_;
  if (attributes)
    if (const double asked = attributes->GetDouble("EpsilonRoot", 0.0); asked > 0.0)
      root_ = std::min(root_, std::max(asked, 0x1p-52 * std::max(std::fabs(low), std::fabs(high))));
}

VekEngineX::VekEngineX(const VekMathFunctionX& f, double low, double high, const VekMathAttrList* attributes,
                       bool extrema)
    : f_(f), low_(low), high_(high), attributes_(attributes), extrema_(extrema), accuracy_(f, low, high, attributes) {
  if (attributes) samples_ = std::clamp(attributes->GetInteger("SamplingPoints", samples_), 2, 100000);
  if (attributes && extrema && attributes->IsOn("BrentMethod"))
    native_ = VekEvalValue;  // the slopes are poor: values only
}

void VekEngineX::EvalTarget(double x, double& value, double& slope) const {
  value = slope = NAN;
  --polishBudget_;
  if (extrema_) {
    f_.Eval(x, native_ & VekEvalSecond ? VekEvalFirst | VekEvalSecond : VekEvalFirst, nullptr, &value, &slope);
    if (!(native_ & VekEvalSecond)) slope = NAN;
  } else if (native_ & VekEvalFirst) {
    f_.Eval(x, VekEvalUpToFirst, &value, &slope, nullptr);
  } else {
    value = f_.Eval(x);
  }
  if (!VekMathUnits::IsDefined(value, accuracy_.ValueUnit())) value = NAN;
}

void VekEngineX::SettleNodes() {
  if (!native_) native_ = VekMathNativeOptions(f_);
  targetSize_ = extrema_ ? targetSize_ : size_;
  noise_ = Accuracy::Noise(targetSize_);
  if (!HasTarget()) return;
  const double zero = extrema_ ? 0.0 : accuracy_.Zero(size_);
  const int n = nodes_.Size();
  // An extremum that comes near zero, from either side: only the function itself shows how near. The polynomials show
  // which nodes are extrema, so these are marked before any value is replaced by a true one.
  struct Mark {
    int at, direction;  // 1 a maximum, -1 a minimum, 0 neither
  };
  VekMathSmallArray<Mark, 32> marks;
  for (int i = 0; i < n; ++i) {
    const Node& node = nodes_[i];
    const double v = node.value;
    if (!(std::fabs(v) <= std::max({10.0 * node.doubt, zero, noise_}))) continue;
    const bool inner = i > 0 && i + 1 < n;
    const double left = inner ? nodes_[i - 1].value : v, right = inner ? nodes_[i + 1].value : v;
    const bool peak = v >= left && v >= right && (v > left || v > right);
    const bool pit = v <= left && v <= right && (v < left || v < right);
    if (peak || pit || node.error > 0.0) marks.Add({i, peak ? 1 : pit ? -1 : 0});
  }
  for (const Mark& mark : marks) {
    Node& node = nodes_[mark.at];
    double slope;
    if (mark.direction == 0) EvalTarget(node.x, node.value, slope), node.error = 0.0;
  }
  for (int k = 0; k < marks.Size(); ++k) {
    const Mark mark = marks[k];
    if (mark.direction == 0) continue;
    if (nodes_[mark.at].isRough || nodes_[mark.at - 1].isRough) {
      SearchKink(mark.at);
      continue;
    }
    const int to = PolishExtremum(mark.at, mark.direction);
    for (int later = k + 1; later < marks.Size(); ++later) {  // the nodes that it passed moved by one place
      int& at = marks[later].at;
      at += at >= to && at < mark.at ? 1 : at <= to && at > mark.at ? -1 : 0;
    }
  }
  if (extrema_) return;
  for (int i = 1; i + 1 < n; ++i) {  // a kink between samples may reach zero although no sample comes near it
    const double v = nodes_[i].value, left = nodes_[i - 1].value, right = nodes_[i + 1].value;
    if (!(nodes_[i].isRough || nodes_[i - 1].isRough) || !(v * left > 0.0 && v * right > 0.0)) continue;
    const double a = std::fabs(v), reach = std::max(std::fabs(left), std::fabs(right)) - a;
    if (a > zero && std::fabs(left) >= a && std::fabs(right) >= a && a <= 2.0 * reach) SearchKink(i);
  }
}

int VekEngineX::PolishExtremum(int i, double direction) {
  // The bracket ends where the target has surely turned: the extremum may lie beyond the end of its polynomial's part.
  // Where the target turns back, another extremum begins.
  const auto isOpen = [&](int k, int next) {
    return next >= 0 && next < nodes_.Size() && !nodes_[k].isExtremum && !nodes_[std::min(k, next)].isRough &&
           direction * (nodes_[i].value - nodes_[k].value) <= 10.0 * std::max(nodes_[i].error, nodes_[k].error) &&
           direction * (nodes_[next].value - nodes_[k].value) <= 10.0 * std::max(nodes_[k].error, nodes_[next].error);
  };
  int from = i - 1, to = i + 1;
  while (isOpen(from, from - 1)) --from;
  while (isOpen(to, to + 1)) ++to;
  Node node = nodes_[i];
  const double a = nodes_[from].x, b = nodes_[to].x;
  double x = node.x, slope = NAN;
  if (native_ & (extrema_ ? VekEvalSecond : VekEvalFirst)) {
    const auto slopeAt = [this](double t, double& value, double& second) {
      second = NAN;
      if (extrema_)
        f_.Eval(t, VekEvalSecond, nullptr, nullptr, &value);
      else if (native_ & VekEvalSecond)
        f_.Eval(t, VekEvalFirst | VekEvalSecond, nullptr, &value, &second);
      else
        f_.Eval(t, VekEvalFirst, nullptr, &value, nullptr);
    };
    // From the node on towards the extremum, until the slope turns: between far ends there may be others.
    double value, second, low = a, high = b;
    slopeAt(x, value, second);
    const double way = direction * value > 0.0 ? 1.0 : -1.0, wished = value / second;
    double step = std::clamp(1.5 * std::fabs(wished), 1e-4 * (b - a), 0.02 * (b - a)), guess = x - wished;
    if (second != second) step = 1e-3 * std::min(x - a, b - x), guess = NAN;
    for (double at = x, next; value != 0.0; step *= 2.0, at = next) {
      (way > 0.0 ? low : high) = at, next = at + way * step;
      if (!(next > a && next < b)) break;
      double slopeThere;
      slopeAt(next, slopeThere, second);
      if (way * direction * slopeThere > 0.0) continue;
      (way > 0.0 ? high : low) = next;
      if (guess != guess) guess = at + (next - at) * value / (value - slopeThere);
      break;
    }
    const double noise = 16.0 * 0x1p-53 * targetSize_ / std::max(b - a, accuracy_.Root());
    if (value != 0.0)
      x = VekPolishZero(slopeAt, low, direction, high, -direction, guess, NAN, accuracy_.Root(), noise, true);
  } else if (!extrema_) {
    x = PolishByValues(a, x, b, -direction);
  }
  if (!(x >= a && x <= b)) x = node.x;
  double value;
  EvalTarget(x, value, slope);
  if (direction * (node.value - value) > 10.0 * node.error + noise_) {  // another one: the node itself says more
    if (node.error > 0.0) EvalTarget(node.x, nodes_[i].value, slope), nodes_[i].error = 0.0;
    return i;
  }
  node.x = x, node.value = value, node.error = 0.0, node.isExtremum = true;
  for (; i > from + 1 && x < nodes_[i - 1].x; --i) nodes_[i] = nodes_[i - 1], nodes_[i].guess = NAN;
  for (; i + 1 < to && x > nodes_[i + 1].x; ++i) nodes_[i] = nodes_[i + 1], nodes_[i].guess = NAN;
  if (x != nodes_[i].x) node.guess = nodes_[i - 1].guess = NAN;
  nodes_[i] = node;
  return i;
}

// The minimum of sign * f near the guess, from values alone: that of an interpolation so local that its error is
// rounding. It may lie beyond `from` or `to`, whose place came from a polynomial. Where no interpolation holds, a
// search between them by golden sections.
double VekEngineX::PolishByValues(double from, double guess, double to, double sign) const {
  constexpr int n = 9;
  constexpr double kSame = 1e-9;
  double width = 0.1 * std::max(std::min(guess - from, to - guess), 1e-2 * (to - from));
  for (int pass = 0; pass < 10; ++pass) {
    if (!MayPolish()) return guess;
    polishBudget_ -= n + 1;
    const double a = std::max(low_, guess - width), b = std::min(high_, guess + width);
    double values[n], coefficients[n], least = HUGE_VAL, most = -HUGE_VAL;
    bool defined = b > a;
    for (int i = 0; i < n && defined; ++i) {
      values[i] = sign * f_.Eval(a + (b - a) * VekBernstein::LobattoPoint(n, i));
      defined = VekMathUnits::IsDefined(values[i], accuracy_.ValueUnit());
      least = std::min(least, values[i]), most = std::max(most, values[i]);
    }
    if (!defined) break;
    const double noise = Accuracy::Noise(std::max(std::fabs(least), std::fabs(most)));
    if (most - least <= noise) return guess;
    VekBernstein::Interpolate(values, nullptr, n, coefficients);
    double slopes[n];
    VekBernstein::Derivative(coefficients, n - 1, slopes);
    if (slopes[0] * slopes[n - 2] > 0.0) {  // it lies outside: go on downhill
      guess = slopes[0] > 0.0 ? a : b;
      if (guess <= low_ || guess >= high_) return guess;
      width *= 2.0;
      continue;
    }
    if (slopes[0] > 0.0) {  // a maximum is in the way
      width *= 0.25;
      continue;
    }
    const double s = VekBernstein::FindZero(slopes, n - 2, 0.0, 1.0, 0.0);
    guess = a + s * (b - a);
    // The error vanishes at the samples: between two of them it reports what the slope may be off, and so the zero.
    const double gap = 0.5 * (VekBernstein::LobattoPoint(n, 5) - 0.5), between = 0.5 + (s < 0.5 ? -gap : gap);
    const double error =
        std::fabs(sign * f_.Eval(a + between * (b - a)) - VekBernstein::Eval(coefficients, n - 1, between));
    // Two samples may agree by chance; at a kink the two last Chebyshev coefficients don't both vanish.
    double tail[2] = {0.0, 0.0};
    for (int k = 0; k + 1 < n; ++k) {
      const double weight = (k % 2 ? -1.0 : 1.0) * VekBernstein::Binomials(n - 2)[k];
      tail[0] += weight * coefficients[k], tail[1] += weight * coefficients[k + 1];
    }
    const double rest = std::ldexp(std::fabs(tail[0]) + std::fabs(tail[1]), 4 - 2 * n);
    double jet[3];
    VekBernstein::EvalTwoDerivatives(coefficients, n - 1, s, jet);
    const double shift = 2.0 * std::max(error - noise, 0.0) / (gap * std::fabs(jet[2])) * (b - a);
    if (shift <= kSame * (high_ - low_) && std::max(rest, error) <= 1e-3 * (most - least) + noise) return guess;
    width *= 0.25;
  }
  const double a = std::min(from, std::max(low_, guess - width)), b = std::max(to, std::min(high_, guess + width));
  polishBudget_ -= 50;
  double x = std::clamp(guess, a + 0.01 * (b - a), b - 0.01 * (b - a)), fx = sign * f_.Eval(x);
  SearchLeast([&](double t) { return sign * f_.Eval(t); }, a, b, accuracy_.Root(), -HUGE_VAL, x, fx);
  return x;
}

// Between rough nodes only values can be trusted: closes in on the least |target| around node i, and stops as soon as
// the sign changes, which gives the node a neighbour of the other sign on each side. Where a polynomial holds on one
// side of it the kink lies on the other.
void VekEngineX::SearchKink(int i) {
  if (!MayPolish()) return;
  Node& node = nodes_[i];
  if (nodes_[i - 1].value != nodes_[i - 1].value || nodes_[i + 1].value != nodes_[i + 1].value) return;
  const double sign = node.value < 0.0 ? -1.0 : 1.0;
  const double a = nodes_[i - 1].isRough ? nodes_[i - 1].x : node.x, b = node.isRough ? nodes_[i + 1].x : node.x;
  double x = node.x, fx = sign * node.value;
  bool isDefined = true;
  const auto target = [&](double at) {
    double value, slope;
    EvalTarget(at, value, slope);
    isDefined = isDefined && value == value;
    return sign * value;
  };
  SearchLeast(target, a, b, accuracy_.Root(), 0, x, fx);
  if (!isDefined) return;
  node.x = x, node.value = sign * fx, node.error = 0.0;
}
