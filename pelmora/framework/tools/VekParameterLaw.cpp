#include "VekParameterLaw.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekBSpline.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathConstants.h"
#include "VekMathHermite.h"
#include "VekMathJets.h"

VekParameterLaw::Number VekParameterLaw::GetAngle(const Number& x, const Number& y) {
  const double square = x.x * x.x + y.x * y.x, first = (x.x * y.first - y.x * x.first) / square;
  return {std::atan2(y.x, x.x), first,
          (x.x * y.second - y.x * x.second - 2 * first * (x.x * x.first + y.x * y.first)) / square};
}

// An arc of the line, over which it has one formula.
class VekParameterLaw::Arc {
 public:
  Arc(const double* rows, int degree, double low, double high, bool isAngle)
      : degree_(degree), low_(low), width_(high - low), isAngle_(isAngle) {
    for (size_t c = 0; c < 3; ++c)
      for (size_t i = 0; i <= static_cast<size_t>(degree); ++i) b_[c][i] = rows[3 * i + c];
  }
  // `near`: an angle less than half a turn away.
  Node Eval(double param, double near) const {
    double jets[3][3];  // by the share
    for (const size_t c : {2, 0, 1}) {
      EvalJet(b_[c].data(), (param - low_) / width_, jets[c]);
      if (c != 2) VekMathJet::Quotient(jets[c], jets[2], 1 / jets[2][0], 2, jets[c]);
    }
    const auto toNumber = [&](const double* jet) {
      return Number{jet[0], jet[1] / width_, jet[2] / (width_ * width_)};
    };
    Number at = toNumber(jets[0]);
    if (isAngle_) {
      at = GetAngle(at, toNumber(jets[1]));
      at.x += Vek2PI * std::round((near - at.x) / Vek2PI);
    }
    const double speed = 1 / at.first;
    return {at.x, {param, speed, -at.second * speed * speed * speed}};
  }
  // The height or angle alone, where the line is the sum of its control points by these shares.
  double Measure(const double* shares, double near) const {
    const double *const first = b_[0].data(), *const second = b_[isAngle_ ? 1 : 2].data();
    double x = 0, y = 0;
    for (int i = 0; i <= degree_; ++i) x += shares[i] * first[i], y += shares[i] * second[i];
    if (!isAngle_) return x / y;
    const double angle = std::atan2(y, x);
    return angle + Vek2PI * std::round((near - angle) / Vek2PI);
  }
  double Measure(double param, double near) const {
    double shares[VekBernstein::kMostCoefficients];
    VekBernstein::GetShares(degree_, (param - low_) / width_, shares);
    return Measure(shares, near);
  }

 private:
  // Nearly all places lie at ends.
  void EvalJet(const double* b, double share, double* jet) const {
    if (degree_ < 2 || (share != 0 && share != 1)) {
      VekBernstein::EvalTwoDerivatives(b, degree_, share, jet);
      return;
    }
    const int end = share == 0 ? 0 : degree_, step = share == 0 ? 1 : -1;
    const double first = b[end + step] - b[end], second = b[end + 2 * step] - b[end + step];
    jet[0] = b[end], jet[1] = step * degree_ * first, jet[2] = degree_ * (degree_ - 1) * (second - first);
  }

  const int degree_;
  const double low_, width_;
  const bool isAngle_;
  std::array<std::array<double, VekBernstein::kMostCoefficients>, 3> b_;
};

// Adds the law between two places, parted until it is as exact as wanted. `between`: the measures at even steps from a
// to b, three for each part that may be tried before it is halved. `least`: a length that counts, by the measure.
bool VekParameterLaw::Add(const Arc& arc, const Node& a, const Node& b, std::span<const double> between, double least,
                          int halvings) {
  const auto& [first, last] = std::minmax(a, b, [](const Node& x, const Node& y) { return x.at < y.at; });
  if (!((b.at - a.at) * a.param.first > 0 && (b.at - a.at) * b.param.first > 0)) return false;
  Span span{first.at, last.at, {}};
  VekMathHermiteQuintic(first.param.x, first.param.first, first.param.second, last.param.x, last.param.first,
                        last.param.second, last.at - first.at, span.c);
  const size_t parts = (between.size() + 1) / 3;
  // Lines are followed by the derivatives, too. Those of a long span leave the law by more than its places tell.
  constexpr double kOfLong = 0.01;
  const double most = parts > 1 ? kOfLong * least : least;
  const auto getParam = [&](size_t step) {
    return std::lerp(a.param.x, b.param.x, static_cast<double>(step) / static_cast<double>(3 * parts));
  };
  bool isMet = true;
  for (size_t i = 0; i < between.size() && isMet; ++i) {
    const double s = between[i] - span.from;
    isMet = std::abs(VekMathEvalQuintic(span.c, s) - getParam(i + 1)) <= most * std::abs(span.GetSlope(s));
  }
  if (isMet) {
    spans_.push_back(span);
    return true;
  }
  if (parts > 1) {
    const size_t half = 3 * (parts / 2);
    const Node middle = arc.Eval(getParam(half), between[half - 1]);
    return Add(arc, a, middle, between.first(half - 1), least, halvings) &&
           Add(arc, middle, b, between.subspan(half), least, halvings);
  }
  if (halvings == 0) return false;
  const Node middle = arc.Eval(0.5 * (a.param.x + b.param.x), 0.5 * (a.at + b.at));
  const auto addHalf = [&](const Node& from, const Node& to) {
    double thirds[2];
    for (const size_t i : {0, 1}) {
      const double share = static_cast<double>(i + 1) / 3;
      thirds[i] = arc.Measure(std::lerp(from.param.x, to.param.x, share), std::lerp(from.at, to.at, share));
    }
    return Add(arc, from, to, thirds, least, halvings - 1);
  };
  return addHalf(a, middle) && addHalf(middle, b);
}

bool VekParameterLaw::Follow(const VekBSpline& line, std::span<const double> rows, Measure measure, double unit,
                             double resolution) {
  constexpr double kExact = 0.01;  // in resolutions
  constexpr int kHalvings = 8;
  std::vector<double> knots = line.knots;
  knots.erase(std::unique(knots.begin(), knots.end()), knots.end());
  // A formula of this degree cannot sway between twice as many places, or a few more: there are three in each part.
  const size_t count = static_cast<size_t>(line.degree + 1), steps = 3 * ((2 * count) / 3);
  std::vector<double> shares(steps * count), between(steps);
  for (size_t k = 1; k <= steps; ++k)
    VekBernstein::GetShares(line.degree, static_cast<double>(k) / static_cast<double>(steps), &shares[(k - 1) * count]);
  Node first{}, last{};
  for (size_t i = 0; i + 1 < knots.size(); ++i) {
    const Arc arc(&rows[i * 3 * count], line.degree, knots[i], knots[i + 1], measure != Height);
    const Node from = arc.Eval(knots[i], last.at);
    if (i == 0) first = from;
    double at = from.at;
    for (size_t k = 0; k < steps; ++k) between[k] = at = arc.Measure(&shares[k * count], at);
    last = arc.Eval(knots[i + 1], at);
    if (!Add(arc, from, last, std::span(between).first(steps - 1), kExact * resolution / unit, kHalvings)) return false;
  }
  if (first.at > last.at) std::ranges::reverse(spans_);
  if (measure != Turn) return true;
  turn_ = Vek2PI;
  const double gap = turn_ - std::abs(last.at - first.at), closed = resolution / unit;
  period_ = last.param.x - first.param.x;
  if (std::abs(gap) > closed) period_ += 0.5 * gap * (std::abs(first.param.first) + std::abs(last.param.first));
  return gap >= -closed;
}

void VekParameterLaw::SetEvenTurn(double from, double to, double first, double last) {
  const double slope = (last - first) / (to - from);
  turn_ = Vek2PI, period_ = Vek2PI * std::abs(slope);
  spans_ = {{std::min(from, to), std::max(from, to), {from < to ? first : last, slope}}};
}

void VekParameterLaw::Shift(double by) {
  for (Span& span : spans_) span.from += by, span.to += by;
}

VekParameterLaw::Number VekParameterLaw::Eval(double at, double side) const {
  const double low = spans_.front().from, high = spans_.back().to;
  if (turn_ > 0) at += turn_ * std::round((0.5 * (low + high) - at) / turn_);
  constexpr double kBeside = 1e-9;  // of the whole: so exactly a place is known to lie on a border
  const double near = at + (side == 0 ? 0 : std::copysign(kBeside * (high - low), side));
  const auto next = std::upper_bound(spans_.begin() + 1, spans_.end(), near,
                                     [](double x, const Span& span) { return x < span.from; });
  const auto& [from, to, c] = *(next - 1);
  const double s = std::clamp(at, low, high) - from, beyond = at - from - s, first = (next - 1)->GetSlope(s);
  return {VekMathEvalQuintic(c, s) + beyond * first, first,
          beyond == 0 ? 2 * c[2] + s * (6 * c[3] + s * (12 * c[4] + s * 20 * c[5])) : 0};
}
