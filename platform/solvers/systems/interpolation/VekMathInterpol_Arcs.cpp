#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>

#include "VekMathInterpol.h"
#include "VekMathInterruption.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSmallLinear.h"
#include "VekTolerance.h"

namespace {

constexpr double kFill = 0.985;      // part of the longest length that an arc aims at to become longer,
constexpr double kSafeFill = 0.96;   // to become shorter,
constexpr double kFirstFill = 0.95;  // and before anything was measured
constexpr double kSteady = 0.03;     // arcs differ by less than this part where the curve goes on as it was
constexpr double kSureFill = 0.98;   // the most, when former predictions were right
constexpr double kGoodEnough = 0.9;  // arcs below this part of the longest are tried again, longer
constexpr double kFirstGoodEnough = 0.92;
constexpr int kTries = 6;           // of one arc, to make it longer
constexpr int kShortenings = 40;    // until it is within the tolerance
constexpr double kMaxTurn = 1.0;    // radians that an arc may turn: the error follows its law up to there
constexpr size_t kMostChecks = 64;  // of one arc
constexpr int kTooMany = -7;        // answer of those who add arcs

constexpr double GetErrorShape(double s) {
  const double product = s * (1 - s);
  return product * product * product;
}
struct Shape {
  double ratio, error;
};
constexpr auto kShapes = [] {
  std::array<Shape, 39> shapes{};
  for (size_t k = 0; k < shapes.size(); ++k) {
    const double s = static_cast<double>(k + 1) / 40;
    shapes[k] = {s, GetErrorShape(s)};
  }
  return shapes;
}();

// Where an arc is no number, no error is larger.
double TakeLarger(double error, double other) { return std::isnan(other) ? DBL_MAX : std::max(error, other); }

// The given nodes of a section, and how far its arcs have come. Node is the interpolator's, which only its members can
// name.
template <class Node>
struct Section {
  const std::vector<Node>& nodes;
  const size_t last;
  const double sense;
  Node now;     // where the next arc starts
  size_t next;  // first given node behind `now`

  double GetWay(const Node& node) const { return sense * (node.start - now.start); }
  size_t CountGuides(double reach) const {
    size_t guides = 0;
    while (next + guides < last && GetWay(nodes[next + guides]) < reach) ++guides;
    return guides;
  }
  // The last node that the next arc may reach when arcs are merged two by two, `depth` times.
  size_t FindFarthest(int depth) const { return std::min(last, next - 1 + (size_t{1} << depth)); }
  void Advance(Node&& end) {
    now = std::move(end);
    while (next < last && GetWay(nodes[next]) <= 0) ++next;
  }
};

template <class Node>
struct AcceptedArc {
  Node end;
  double way = 0, length = 0, error = 0;
};

// What follows from former arcs for the next one.
struct Forecast {
  double wished;                         // its length
  double factor = 1, safe = kFirstFill;  // by which factor predictions were wrong, and how much of them is safe

  double CorrectReach(double reach, double predicted, bool isFirst, double straight, double left) const {
    const double expected = factor * predicted;
    // An end within the resolution of the curve, as contacts have them, makes predictions beside it far too short.
    if (!(expected > (isFirst ? 0 : 0.5 * wished))) return reach;
    const bool isSteady = std::fabs(expected - wished / kFill) < kSteady * expected;
    return std::min({isSteady ? 0.5 * (kFill * expected + wished) : safe * expected, straight, left});
  }
  void Learn(double predicted, double fits) {
    const double ratio = std::clamp(fits / predicted, 0.8, 1.25);
    safe = std::clamp(kSureFill - std::fabs(ratio - factor), 0.9, kSureFill), factor = ratio;
  }
};

// Leaves no short rest behind an arc.
double EvenOut(double reach, double left, bool guidesOnly) {
  if (reach > 0.97 * left) return left;
  return 2 * reach > left && guidesOnly ? 0.5 * left : reach;  // two arcs are left: even ones
}

// After an arc above the tolerance. Where the error follows another law, ever shorter.
double Shorten(double done, double fits, bool refused, int attempt, double shortest) {
  const double most = attempt < 2 ? 0.98 : attempt < 4 ? 0.9 : 0.7;
  return std::max(std::clamp(refused ? 0.5 * done : kSafeFill * fits, 0.1 * done, most * done), 0.5 * shortest);
}

}  // namespace

VekMathInterpol::Node VekMathInterpol::MakeNode(double start) const {
  Node node;
  node.data.assign(static_cast<size_t>(3 * dimension_), 0.0);
  node.start = start;
  return node;
}

void VekMathInterpol::Complete(Node& node) {
  if (node.complete) return;
  ComputeDataAtPoint(node.X(), First(node), Second(node));
  node.complete = true;
}

bool VekMathInterpol::IsTooShort(const Node& a, const Node& b) {
  if (minLength_ <= 0) return false;
  double *none1 = nullptr, *none2 = nullptr;
  return GetSquare3DDistance(a.X(), b.X(), none1, none2, 0, 0) < minLength_ * minLength_;
}

// Where the error is probably largest. A quintic with the curve's data at both ends leaves it by s^3 (1 - s)^3 times a
// factor that changes slowly: a parabola through three neighbouring ones. Between the places that were measured the
// error may be a third larger than at them. The measured errors are squares, without a sign. `turns`: the sign changes
// where the factor is least.
double VekMathInterpol::FindWorstRatio(bool turns, double& square) {
  const size_t n = measured_.size();
  if (n < 3) return 0.5;
  std::sort(measured_.begin(), measured_.end(), [](const Error& a, const Error& b) { return a.ratio < b.ratio; });
  std::array<double, kMostChecks> factors;
  size_t least = 0;
  for (size_t i = 0; i < n; ++i) {
    factors[i] = std::sqrt(measured_[i].square) / GetErrorShape(measured_[i].ratio);
    if (factors[i] < factors[least]) least = i;
  }
  for (size_t i = least; turns && i < n; ++i)
    if (i > least || 2 * i > n) factors[i] = -factors[i];
  double worst = 0, at = 0.5;
  size_t place = 0;
  for (size_t i = 1; i + 1 < n; ++i) {
    const double a = measured_[i - 1].ratio, b = measured_[i].ratio, c = measured_[i + 1].ratio;
    const double slope = (factors[i] - factors[i - 1]) / (b - a);
    const double bend = ((factors[i + 1] - factors[i]) / (c - b) - slope) / (c - a);
    for (; place < kShapes.size() && (kShapes[place].ratio <= c || i + 2 == n); ++place) {
      const auto& [s, shape] = kShapes[place];
      const double error = std::fabs(factors[i - 1] + (s - a) * (slope + (s - b) * bend)) * shape;
      if (error > worst) worst = error, at = s;
    }
  }
  square = worst * worst;
  return at;
}

// Squared error of the arc between two nodes. `refused` reports that its shape was rejected, whatever the error.
double VekMathInterpol::Measure(Node& a, Node& b, int guides, double& length, bool& refused) {
  VekMathInterruption::Check();
  Complete(a);
  Complete(b);
  // Long arcs over many points of the track are looked at in more places.
  const int n = std::clamp(std::max(kChecks, guides + 1), kChecks, 2 * kChecks) + controlPoints_ + controlPoints_ % 2;
  int diagnostic = 0;
  double error =
      BestInterpol(a.start, b.start, a.X(), First(a), Second(a), b.X(), First(b), Second(b), length, n, 0, diagnostic);
  refused = diagnostic != 0;
  if (refused) return DBL_MAX;
  const int answer = CheckComponent(a.X(), First(a), Second(a), b.X(), First(b), Second(b), length);
  if (answer == 10 || answer == 11) {
    // A degenerate point of a support has no second derivative of its own: the one of the cubic between the nodes.
    Node& node = answer == 10 ? a : b;
    const double sign = answer == 10 ? 1 : -1;
    for (int k = 0; k < dimension_; ++k) {
      const double chord = (b.X()[k] - a.X()[k]) / length;
      const double own = First(node)[k], other = answer == 10 ? First(b)[k] : First(a)[k];
      Second(node)[k] = sign * 2 * (3 * chord - 2 * own - other) / length;
    }
    double middle = 0;
    error = Interpol(a.start, b.start, a.X(), First(a), Second(a), b.X(), First(b), Second(b), length, n, 0, middle);
  } else if (answer != 0) {
    refused = true;
  }
  error = TakeLarger(0, error);
  for (const bool turns : {false, true}) {
    if (!(error <= squareTol_ && error > 0.1 * squareTol_) || refused) break;
    double square = 0;
    const double ratio = FindWorstRatio(turns, square);
    const auto isNear = [ratio](const Error& known) { return std::fabs(known.ratio - ratio) < 0.01; };
    if (square < 0.8 * squareTol_ || std::any_of(measured_.begin(), measured_.end(), isNear)) continue;
    unsigned char inDomain = 1;
    measured_.push_back({ratio, Quality(ratio, a.start, b.start, length, inDomain)});
    error = TakeLarger(error, measured_.back().square);
  }
  if (error <= squareTol_) {
    VekMathSetOfPointsND samples(1);
    UpdateSamplingForQualityCheck(n, a.X(), First(a), Second(a), b.X(), First(b), Second(b), length, samples);
    for (int i = 0; i < samples.GetNumberOfPoints(); ++i) {
      unsigned char inDomain = 1;
      error = TakeLarger(error, Quality(samples[i][0], a.start, b.start, length, inDomain));
    }
  }
  return error;
}

// All given nodes stay; arcs above the tolerance are halved.
int VekMathInterpol::Halve(Node& a, Node& b, int depth, Result& result) {
  if (static_cast<int>(result.nodes.size()) > mostArcs_) return kTooMany;
  double length = 0;
  bool refused = false;
  const double error = Measure(a, b, 0, length, refused);
  if ((error > squareTol_ || refused) && insertion_ && depth < maxInsertionDepth_) {
    Node middle = MakeNode(0);
    const int answer = ComputeDataAt(0.5 * (a.start + b.start), a, b, middle);
    if (answer == -6) return answer;
    if (answer == 0 && !IsTooShort(a, middle) && !IsTooShort(middle, b)) {
      if (const int failed = Halve(a, middle, depth + 1, result)) return failed;
      return Halve(middle, b, depth + 1, result);
    }
    // Halving may have left another arc's quintic behind; this one stays as it is.
    if (length <= 0) length = InitializeDeltaParam(a.X(), First(a), Second(a), b.X(), First(b), Second(b));
  }
  if (error < DBL_MAX) maxError_ = std::max(maxError_, error);
  if (!(length > 0)) return 0;  // the same point twice
  result.nodes.push_back(b);
  result.lengths.push_back(LimitLength(a.X(), b.X(), length, error));
  return 0;
}

// All nodes of the section stay, but for points of the track closer together than the least length.
int VekMathInterpol::HalveSection(std::vector<Node>& nodes, size_t first, size_t last, Result& result) {
  for (size_t i = first; i < last; ++i) {
    if (i > first && i + 1 < last && IsTooShort(nodes[i], nodes[i + 1])) {
      std::swap(nodes[i], nodes[i + 1]);  // drops the second one
      continue;
    }
    if (const int failed = Halve(nodes[i], nodes[i + 1], 0, result)) return failed;
  }
  return 0;
}

// A way is short when all of it stays near its start: a curve that comes back there is not.
bool VekMathInterpol::IsShortWay(const Node& from, const Node& to, const Node* between, size_t count) {
  if (!IsTooShort(from, to)) return false;
  for (size_t i = 0; i < count; ++i)
    if (!IsTooShort(from, between[i])) return false;
  if (count > 0) return true;
  Node middle = MakeNode(0);
  return ComputeDataAt(0.5 * (from.start + to.start), from, to, middle) != 0 || IsTooShort(from, middle);
}

// By how much the curve turns from one node to the next.
double VekMathInterpol::GetTurn(const Node& from, const Node& to) const {
  const double *before = First(from), *after = First(to), size = std::sqrt(Dot(before, before) * Dot(after, after));
  return size > 0 ? std::acos(std::clamp(Dot(before, after) / size, -1.0, 1.0)) : 0;
}

// How far the curve runs from a node on, over the given ones from `next` to `last`, without turning too much. `turns`:
// by how much it has turned up to each given node; empty when these may still change.
double VekMathInterpol::FindStraightRun(const Node& from, const std::vector<Node>& nodes, size_t next, size_t last,
                                        double sense, const std::vector<double>& turns) const {
  double turn = GetTurn(from, nodes[next]);
  size_t end = next;  // the first node behind too large a turn
  if (turns.empty()) {
    for (; turn <= kMaxTurn && end < last; ++end) turn += GetTurn(nodes[end], nodes[end + 1]);
    if (turn <= kMaxTurn) ++end;
  } else if (turn <= kMaxTurn) {
    const auto at = [&](size_t i) { return turns.begin() + static_cast<std::ptrdiff_t>(i); };
    end = static_cast<size_t>(std::upper_bound(at(next), at(last + 1), kMaxTurn - turn + turns[next]) - turns.begin());
  }
  return sense * (nodes[end > next ? end - 1 : end].start - from.start);
}

// How far an arc from a node may probably reach, or 0 where too few nodes are given. These lie on the curve: one
// between the node and another one shows the error of the arc between these, and no new place has to be found. `reach`
// is a first guess. `probes` keeps the data of the given nodes from call to call.
double VekMathInterpol::PredictLongest(const Node& from, const std::vector<Node>& nodes, size_t next, size_t last,
                                       double sense, double reach, double limit, std::vector<Node>& probes) {
  constexpr int kRounds = 3;
  constexpr double kTooFar = 1.5;              // of the limit
  constexpr double kAlike[2] = {0.6, 1.7};     // so near the law of the error holds
  constexpr double kLeastSquareError = 1e-12;  // in squared tolerances: rounding
  constexpr double kEnd = 0.1;                 // beside the ends the error says nothing
  const auto getWay = [&](size_t i) { return sense * (nodes[i].start - from.start); };
  double longest = 0;
  for (int round = 0; round < kRounds; ++round) {
    size_t end = next + 1;
    while (end < last && getWay(end + 1) <= reach) ++end;
    if (end > last || getWay(end) > kTooFar * limit || !(getWay(next) > 0)) break;
    const double way = getWay(end);
    size_t middle = next;
    while (middle + 1 < end && getWay(middle) + getWay(middle + 1) < way) ++middle;
    Node& node = probes[end];
    if (node.data.empty()) {
      node = nodes[end];
      VekMathInterpol::Complete(node);
    }
    double length = way;
    FitLength(from.X(), First(from), Second(from), node.X(), First(node), Second(node), length);
    ComputeQuintic(from.X(), First(from), Second(from), node.X(), First(node), Second(node), length);
    const double error = GetSquareDistanceTo(nodes[middle].X(), length * getWay(middle) / way);
    const double ratio = std::clamp(getWay(middle) / way, kEnd, 1 - kEnd),
                 shape = GetErrorShape(0.5) / GetErrorShape(ratio);
    const double fits =
        way * std::pow(squareTol_ / std::max(error * shape * shape, kLeastSquareError * squareTol_), 1.0 / 12);
    if (!(fits > 0)) break;
    longest = fits, reach = std::min(fits, limit);
    if ((fits > kAlike[0] * way && fits < kAlike[1] * way) || reach >= limit) break;
  }
  return longest;
}

// Squared distance in space of a place near the current arc, from about where the parameter is s.
double VekMathInterpol::GetSquareDistanceTo(const double* place, double s) {
  for (int step = 0; step < 2; ++step) {
    EvalQuintic(s, point_.data(), derivs_.data());
    double along = 0, square = 0;
    for (size_t k = 0; k < static_cast<size_t>(lengthComponents_); ++k)
      along += squares_[k] * (place[k] - point_[k]) * derivs_[k], square += squares_[k] * derivs_[k] * derivs_[k];
    s += square > 0 ? along / square : 0;
  }
  EvalQuintic(s, point_.data());
  double *none1 = nullptr, *none2 = nullptr;
  return GetSquare3DDistance(point_.data(), place, none1, none2, 0, 0);
}

// Squared distance in space between the current arc and the given nodes that it passes over: of the one that seems
// farthest. They lie on the curve, and are dense where it bends: checks at even places miss a notch.
double VekMathInterpol::MeasureGuides(const Node* guides, size_t count, double start, double perWay) {
  double most = 0, farthest = 0;
  const double* place = nullptr;
  for (size_t i = 0; i < count; ++i) {
    const double s = perWay * (guides[i].start - start);
    EvalQuintic(s, point_.data(), derivs_.data());
    double along = 0, square = 0, speed = 0;
    for (size_t k = 0; k < static_cast<size_t>(lengthComponents_); ++k) {
      const double away = guides[i].X()[k] - point_[k];
      along += squares_[k] * away * derivs_[k], square += squares_[k] * away * away;
      speed += squares_[k] * derivs_[k] * derivs_[k];
    }
    if (speed > 0) square -= along * along / speed;
    if (square > most) most = square, farthest = s, place = guides[i].X();
  }
  return place ? GetSquareDistanceTo(place, farthest) : 0;
}

// From one fixed node to the next with as few arcs as possible. The error grows with the sixth power of the length: one
// measured arc reports how long it may be.
int VekMathInterpol::FillSection(std::vector<Node>& nodes, size_t first, size_t last, Result& result) {
  if (!skipAll_ && !removal_) return HalveSection(nodes, first, last, result);
  const bool guidesOnly = skipAll_ && insertion_;
  const double whole = nodes[last].start - nodes[first].start;
  const double shortest = std::fabs(whole) * std::ldexp(1.0, -maxInsertionDepth_) / std::max<double>(1, last - first);
  Section<Node> section{nodes, last, whole < 0 ? -1.0 : 1.0, nodes[first], first + 1};
  Node& now = section.now;
  const size_t& next = section.next;
  Forecast forecast{std::fabs(whole)};
  std::vector<Node> probes(nodes.size());
  std::vector<double> turns;
  if (guidesOnly) {
    turns.resize(last + 1);
    for (size_t i = first + 1; i <= last; ++i) turns[i] = turns[i - 1] + GetTurn(nodes[i - 1], nodes[i]);
  }
  for (int arcs = 0; arcs < mostArcs_; ++arcs) {
    const double left = section.GetWay(nodes[last]);
    const size_t farthest = !skipAll_ && maxRemovalDepth_ < 20 ? section.FindFarthest(maxRemovalDepth_) : last;
    double straight = FindStraightRun(now, nodes, next, std::min(farthest + 1, last), section.sense, turns);
    if (farthest < last) straight = std::min(straight, section.GetWay(nodes[farthest]) * (1 + 1e-12));
    double reach = std::min({forecast.wished, straight, left});
    const double predicted = guidesOnly && looksAhead_ ? PredictLongest(now, nodes, next, last, section.sense, reach,
                                                                        std::min(straight, left), probes)
                                                       : 0;
    reach = forecast.CorrectReach(reach, predicted, arcs == 0, straight, left);
    AcceptedArc<Node> accepted;
    for (int attempt = 0; attempt < kShortenings; ++attempt) {
      reach = EvenOut(reach, left, guidesOnly);
      Node end;
      size_t guides = section.CountGuides(reach);
      const auto take = [&](Node& given) {
        Complete(given);  // several arcs may try it
        end = given;
      };
      if (reach == left) {
        take(nodes[last]);
      } else if (!guidesOnly) {
        // Only given nodes: the farthest one within reach, if there is any.
        if (guides == 0 && (!insertion_ || section.GetWay(nodes[next]) <= 1.5 * shortest)) guides = 1;
        if (guides > 0) take(nodes[next + guides - 1]);
      }
      if (accepted.way > 0 && !end.data.empty() && section.GetWay(end) <= accepted.way) break;  // the same again
      if (end.data.empty()) {
        end = MakeNode(0);
        const int answer = ComputeDataAt(now.start + section.sense * reach, now, nodes[last], end);
        if (answer == -6) return answer;
        if (answer != 0) end = nodes[std::min(next + guides, last)];
      }
      const double done = section.GetWay(end);
      double length = 0;
      bool refused = false;
      const double error = Measure(now, end, static_cast<int>(guides), length, refused);
      constexpr double kLoose = 4;  // they are known a little less exactly
      if (guidesOnly && error <= squareTol_ && !refused)
        refused = MeasureGuides(&nodes[next], guides, now.start, length / (section.sense * done)) > kLoose * squareTol_;
      const double fits = error > 0 ? done * std::pow(squareTol_ / error, 1.0 / 12) : 10 * done;
      const bool good = error <= squareTol_ && !refused;
      if (attempt == 0 && predicted > 0 && error > 1e-4 * squareTol_) forecast.Learn(predicted, fits);
      if (good) {
        if (done > accepted.way) accepted = {std::move(end), done, length, error};
        const double longer = std::min({kFill * fits, straight, left});
        forecast.wished = std::max(kFill * fits, 0.1 * done);
        if (accepted.way >= left || longer * (arcs == 0 ? kFirstGoodEnough : kGoodEnough) <= accepted.way ||
            (!guidesOnly && attempt > 1) || attempt + 1 >= kTries)
          break;
        if (2 * accepted.way >= left * 0.999 && longer < left) break;  // the rest is one more arc in any case
        reach = longer;
        continue;
      }
      if (accepted.way > 0) break;  // the law of the error promised too much
      if (done <= shortest || attempt + 1 == kShortenings || IsShortWay(now, end, &nodes[next], guides)) {
        accepted = {std::move(end), done, length, error};
        forecast.wished = done;
        break;
      }
      reach = Shorten(done, fits, refused, attempt, shortest);
    }
    if (accepted.end.data.empty()) return -2;
    if (accepted.error < DBL_MAX) maxError_ = std::max(maxError_, accepted.error);
    if (accepted.length > 0) {
      result.nodes.push_back(accepted.end);
      result.lengths.push_back(LimitLength(now.X(), accepted.end.X(), accepted.length, accepted.error));
    }
    section.Advance(std::move(accepted.end));
    if (section.GetWay(nodes[last]) <= 0) return 0;
  }
  return kTooMany;
}

int VekMathInterpol::BuildArcs(std::vector<Node>& nodes, VekMathSetOfPointsND& p, VekMathSetOfPointsND& x,
                               VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2, VekMathSetOfPointsND* starts) {
  for (VekMathSetOfPointsND* set : {&p, &x, &d1, &d2, starts})
    if (set) set->Reset();
  breaks_.clear();
  maxError_ = 0;
  discardedSecondDerivs_ = 0;
  if (newPositions_) std::fill_n(newPositions_, exactPoints_.size(), -1);
  if (nodes.size() < 2) return diagnostic_ = 1;
  constexpr int kMostOfNode = 20;  // long curves have many arcs
  mostArcs_ = std::max(mostArcs_, kMostOfNode * static_cast<int>(nodes.size()));
  HandleMinLength();
  Result result;
  Complete(nodes.front());
  result.nodes.push_back(nodes.front());
  result.lengths.push_back(0);
  size_t first = 0;
  for (size_t i = 1; i < nodes.size(); ++i) {
    if (nodes[i].breakBefore) {
      Complete(nodes[i]);
      result.nodes.push_back(nodes[i]);
      result.lengths.push_back(0);
      first = i;
      continue;
    }
    const bool isEnd = i + 1 == nodes.size() || nodes[i + 1].breakBefore || nodes[i].exact;
    if (!isEnd) continue;
    if (const int failed = FillSection(nodes, first, i, result))
      return diagnostic_ = failed == -6 ? 6 : failed == kTooMany ? kTooManyArcs : 1;
    first = i;
  }
  double at = 0;
  VekMathSetOfLongs exact;
  std::vector<int> exactTracks;
  for (size_t i = 0; i < result.nodes.size(); ++i) {
    const Node& node = result.nodes[i];
    const double before = at;
    at += result.lengths[i];
    if (i > 0 && !node.breakBefore && !(at > before)) return diagnostic_ = 1;  // arcs too short for their parameters
    p.AddPoint(&at);
    x.AddPoint(node.X());
    d1.AddPoint(First(node));
    d2.AddPoint(Second(node));
    if (starts) starts->AddPoint(&node.start);
    if (node.breakBefore) breaks_.push_back(static_cast<int>(i));
    if (node.exact && node.track >= 0) {
      exact.AddElement(static_cast<int>(i));
      exactTracks.push_back(node.track);
    }
  }
  if (cleanOutput_) CleanOutputData(p, x, d1, d2, starts, &exact);
  for (size_t j = 0; newPositions_ && j < exactPoints_.size(); ++j)
    for (size_t k = 0; k < exactTracks.size() && k < static_cast<size_t>(exact.GetNumberOfElements()); ++k)
      if (exactTracks[k] == exactPoints_[j]) newPositions_[j] = exact.GetElement(static_cast<int>(k));
  return diagnostic_ = p.GetNumberOfPoints() >= 2 ? 0 : 1;
}
