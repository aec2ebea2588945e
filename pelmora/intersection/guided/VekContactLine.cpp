/*
 * Finds for a station of the guides the one place, in the parameters of both surfaces, where these
 * meet, and strings such places into arcs. Find is the core: it cuts both surfaces with the plane
 * across the guides, compares the two sections, and extrapolates where the guides end at a tip.
 * FindRuns samples it to get the stretches inside the domain, and AddArcs turns a stretch into
 * nodes by halving until the arcs are close enough. The constructor measures noise_ first, since
 * later searches weigh by it.
 */
#include "VekContactLine.h"

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekLeastJerk.h"
#include "VekMathInterruption.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "VekTolerance.h"

// One surface in the plane of a station: its height above the common tangent plane as a function of the way across.
struct VekContactLine::Section {
  // The slope and the bend are the first and second derivative of the height by the way across.
  double height, slope, bend;
  Section operator-(const Section& other) const {
    return {height - other.height, slope - other.slope, bend - other.bend};
  }
};

struct VekContactLine::Frame {
  VekMathPoint origin;
  VekMathVector along, across, up;
};

namespace {

// Arcs follow the line as closely as those of other intersections do, in resolutions. Less than that is no distance
// between root and ridge, either.
constexpr double kArcTolerance = 0.01;
// Curvatures that differ by less, for a model of scale 1, do not determine a place across.
constexpr double kLeastBend = 1e-5;
constexpr int kMostSteps = 40;

}  // namespace

VekContactLine::VekContactLine(const VekSurSurPair& pair, const VekGuidePair& guides, double threshold,
                               double tolerance)
    : pair_(pair), guides_(guides), threshold_(threshold), tolerance_(tolerance) {
  constexpr double kMore = 3;  // between the samples
  // While these calls run, noise_ is still 0. Only positive heights, where the surfaces stay apart
  // on the ridge, raise the maximum: if 2e-6 is the largest, a crossing must be deeper than 6e-6
  // to draw the place off the ridge later.
  double highest = 0;
  for (int i = 0; i <= VekGuidePair::kSamples; ++i) {
    double x[4], height = 0;
    if (Find(double(i) / VekGuidePair::kSamples, x, &height)) highest = std::max(highest, height);
  }
  noise_ = kMore * highest;
}

// Newton's method for the two parameters whose point lies in the plane of the station, `across`
// from its origin. uv is both start and result, so the cut before gives a close start for the next
// one; after a failure it holds some place on the way.
bool VekContactLine::Cut(int side, const Frame& frame, double across, double* uv, Section& section) const {
  const VekSurface* const surface = pair_.surface[side];
  const double rounding = 1e-15 * ((frame.origin - VekMathPoint()).Norm() + pair_.tolerance.Scale());
  double last = 1e300;
  for (int i = 0; i < kMostSteps; ++i) {
    VekSurEvalLocal local;
    surface->Eval(surface->CreateParam(uv[0], uv[1]),
                  VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv | VekSurEvalCommand::EvalSecondDeriv,
                  local);
    VekMathPoint point;
    VekMathVector u, v;
    local.GetPoint(point), local.GetFirstDeriv(u, v);
    const VekMathVector away = point - frame.origin;
    const double f[2] = {across - away * frame.across, -(away * frame.along)};
    const double ua = u * frame.across, va = v * frame.across, ul = u * frame.along, vl = v * frame.along;
    const double det = ua * vl - va * ul, norm = std::hypot(f[0], f[1]);
    // Tangents that look parallel along `up` give the step no direction. The negated form also
    // refuses null vectors and values that are not numbers.
    if (!(std::fabs(det) > 1e-12 * u.Norm() * v.Norm())) return false;
    // Near the limit of rounding the distance no longer halves; the second condition ends the
    // search there instead of using up the steps.
    if (norm <= rounding || (norm >= 0.5 * last && norm <= 1e3 * rounding)) {
      VekMathVector uu, w, vv;
      local.GetSecondDeriv(uu, w, vv);
      const VekMathVector normal = u ^ v;
      const double up = normal * frame.up;
      if (up == 0) return false;
      const double a = vl / det, b = -ul / det;  // the step that leads one unit across
      section.height = away * frame.up;
      // The tangent of the section is square to the normal, so slope * up + normal * across = 0.
      section.slope = -(normal * frame.across) / up;
      // Second derivatives of the parameters along the section drop out, as they only shift the
      // point within the tangent plane.
      section.bend = (uu * (a * a) + w * (2 * a * b) + vv * (b * b)) * normal / up;
      return true;
    }
    last = norm;
    uv[0] += (f[0] * vl - f[1] * va) / det, uv[1] += (f[1] * ua - f[0] * ul) / det;
    if (!std::isfinite(uv[0]) || !std::isfinite(uv[1])) return false;
  }
  return false;
}

// At a tip `height` stays as the caller set it.
bool VekContactLine::Find(double station, double* x, double* height) const {
  return IsAtTip(station) ? FindTip(station, x) : FindPlace(station, x, height);
}

// Whether the guides end there at the tip of a surface, where planes across them do not cut it.
bool VekContactLine::IsAtTip(double station) const {
  constexpr double kAtEnd = 1e-9, kStill = 1e-6;
  VekGuidePair::Station at;
  if (std::min(std::fabs(station), std::fabs(station - 1)) > kAtEnd || !guides_.GetStation(station, at)) return false;
  for (int i = 0; i < 2; ++i) {
    VekMathVector u, v;
    pair_.surface[i]->EvalFirstDeriv(pair_.CreateParam(i, at.x), u, v);
    if (u.Norm() <= kStill * pair_.speed[2 * i] || v.Norm() <= kStill * pair_.speed[2 * i + 1]) return true;
  }
  return false;
}

// The places beside the tip lead on to it.
bool VekContactLine::FindTip(double station, double* x) const {
  // These weights carry a cubic through four places on to the next one: for the squares 1, 4, 9,
  // 16 they give 4 - 24 + 36 - 16 = 0, the value at the tip. The places lie inward from the end,
  // where planes do cut the surface.
  constexpr double kStep = 1e-3, kShares[] = {4, -6, 4, -1};
  double tip[4] = {}, y[4];
  for (int i = 0; i < 4; ++i) {
    if (!FindPlace(station + (station < 0.5 ? kStep : -kStep) * (i + 1), y, nullptr)) return false;
    for (int k = 0; k < 4; ++k) tip[k] += kShares[i] * y[k];
  }
  std::copy_n(tip, 4, x);
  return pair_.ComputeGap(tip) <= tolerance_;
}

// Looks for the ridge first, and for the root from the guides when the angle is clear or no ridge
// is found within reach. x is the running start of all cuts, so the last evalGap has to be the one
// at the final place.
bool VekContactLine::FindPlace(double station, double* x, double* height) const {
  VekGuidePair::Station at;
  if (!guides_.GetStation(station, at)) return false;
  VekMathVector normals[2];
  for (int i = 0; i < 2; ++i)
    if (!pair_.surface[i]->EvalNormal(pair_.CreateParam(i, at.x), normals[i])) return false;
  Frame frame{at.middle, at.along, {}, {}};
  // The surfaces may be oriented against each other; turning one normal keeps the sum from
  // vanishing.
  VekMathVector up = normals[0] + normals[1] * (normals[0] * normals[1] < 0 ? -1 : 1);
  frame.across = up ^ frame.along;
  if (!(frame.across.Norm() > 0)) return false;
  frame.across.Normalize();
  frame.up = frame.along ^ frame.across;

  std::copy_n(at.x, 4, x);
  const auto evalGap = [&](double across, Section& gap) {
    Section sections[2];
    for (int i = 0; i < 2; ++i)
      if (!Cut(i, frame, across, x + 2 * i, sections[i])) return false;
    gap = sections[0] - sections[1];
    return true;
  };
  // From a start to the root, which lies within reach.
  const double reach = 0.25 * guides_.GetLength() + 100 * pair_.resolution;
  const double rounding = 1e-15 * ((at.middle - VekMathPoint()).Norm() + pair_.tolerance.Scale());
  // Newton's method on the height. `most` limits the way from the start, so that the search cannot
  // run off to a distant root.
  const auto findRoot = [&](double& across, double most) {
    const double start = across;
    Section gap;
    for (int i = 0; i < kMostSteps; ++i) {
      if (!evalGap(across, gap)) return false;
      if (std::fabs(gap.height) <= 4 * rounding) return true;
      if (gap.slope == 0) return false;
      const double step = -gap.height / gap.slope;
      across += step;
      if (!(std::fabs(across - start) <= most)) return false;
      if (std::fabs(step) <= 1e-12 * pair_.tolerance.Scale()) return true;
    }
    return false;
  };

  // The ridge. It is moved towards the guides as far as the surfaces bend alike. Inexact guides meet a contact at an
  // angle, too, so only a clear angle means that there is no contact.
  constexpr double kClear = 10;      // thresholds
  constexpr double kSettled = 1e-3;  // resolutions
  Section gap;
  if (!evalGap(0, gap)) return false;
  const double sharpness = std::fabs(gap.slope) / threshold_;
  const double least = kLeastBend / pair_.tolerance.Scale();
  double root = 0, ridge = 0, last = HUGE_VAL;
  bool hasRidge = false;
  for (int i = 0; i < kMostSteps && !hasRidge && sharpness < kClear; ++i) {
    // A damped Newton step towards slope 0. With bend far above least it is about -slope / bend,
    // so slope 0.002 and bend 0.1 give -0.02; with bend 0 it is -ridge, which leads back to the
    // guides.
    const double step = -(gap.slope * gap.bend + least * least * ridge) / (gap.bend * gap.bend + least * least);
    ridge += step;
    if (!(std::fabs(ridge) <= reach) || !evalGap(ridge, gap)) break;
    // Far from the origin, rounding decides the last steps.
    const double size = std::fabs(step);
    hasRidge = size <= 1e-9 * pair_.resolution || (size >= 0.5 * last && size <= kSettled * pair_.resolution);
    last = size;
  }
  double place = ridge;
  if (!hasRidge) {
    // The search for the ridge has moved x, and the root is sought from the guides again.
    std::copy_n(at.x, 4, x);
    if (!findRoot(root, reach)) return false;
    place = root;
  } else {
    // Beside it the height is a parabola.
    const double square = -2 * gap.height / gap.bend, near = kArcTolerance * pair_.resolution;
    // The square is that of the distance from the ridge to the roots: height -1e-4 and bend 2 give
    // 1e-4, so the roots lie 0.01 to either side. A negative one means that there are no roots.
    const double above = std::fabs(gap.height);
    if (height) *height = square > 0 ? -above : above;
    if (square > near * near && std::isfinite(square) && above > noise_) {
      const double apart = std::sqrt(square), free = std::max(1 - sharpness * sharpness, 0.);
      // The root on the side of the guides, which are at 0: ridge 0.3 and apart 0.2 give 0.1.
      root = ridge - std::copysign(apart, ridge);
      const double weight = ridge * ridge, other = free * (root * root + near * near);
      // Falls to 0 at the limits of the condition above, so the place does not jump where the
      // blending sets in.
      const double clear = (1 - near * near / square) * (1 - noise_ * noise_ / (above * above));
      // The limit of half the distance keeps the search away from the ridge and the other root.
      // With ridge 0.3, root 0.1 and free 0.75 the share is 0.09 / (0.09 + 0.0075) = 0.92, so the
      // place is close to the root.
      if (findRoot(root, 0.5 * apart)) place = std::lerp(ridge, root, clear * weight / (weight + other));
    }
  }
  return evalGap(place, gap) && std::fabs(gap.height) <= tolerance_;
}

// Walks over sorted stations and refines a change between inside and not inside by bisection. A
// run is opened with `to` as its end, which stays when no change follows.
std::vector<VekContactLine::Run> VekContactLine::FindRuns(double from, double to, double allowed) const {
  enum State { Inside, Outside, Apart };
  const auto judge = [&](double station) {
    double x[4];
    return !Find(station, x) ? Apart : pair_.IsInside(x, allowed) ? Inside : Outside;
  };
  constexpr int kFewest = 100;
  std::vector<Run> runs;
  double before = from;
  State last = judge(from);
  if (last == Inside) runs.push_back({from, to, {}, {}});
  std::vector<double> stations = guides_.FindInArcs();
  std::erase_if(stations, [&](double station) { return !(station > from && station < to); });
  const int samples = std::max(kFewest, guides_.GetStraightParts());
  for (int i = 1; i <= samples; ++i) stations.push_back(i == samples ? to : std::lerp(from, to, double(i) / samples));
  std::ranges::sort(stations);
  for (const double station : stations) {
    const State state = judge(station);
    if ((state == Inside) != (last == Inside)) {
      const bool isEnd = last == Inside;
      // Holds the state last met on the far side during the bisection, next to the end. It decides
      // between isCut and isOpen, since the coarse sample may lie past a further change.
      State beyond = isEnd ? state : last;
      const auto isInside = [&](double middle) {
        const State there = judge(middle);
        if (there != Inside) beyond = there;
        return there == Inside;
      };
      const double in = VekBisect(isEnd ? before : station, isEnd ? station : before, isInside).inside;
      if (!isEnd) runs.push_back({in, to, {}, {}});
      if (isEnd) runs.back().to = in;
      (beyond == Outside ? runs.back().isCut : runs.back().isOpen)[isEnd] = true;
    }
    before = station, last = state;
  }
  // A curve may run along a border, now on one side and now on the other, as blends do. One that crosses it ends there.
  constexpr double kAcross = 10;  // times what is allowed
  for (Run& run : runs)
    for (const bool isEnd : {false, true}) {
      if (!run.isCut[isEnd]) continue;
      double& end = isEnd ? run.to : run.from;
      // With 0.01 allowed and guides of length 10, the probe lies 0.01 of a station inward. If it
      // is not inside without any allowance, the run follows the border and its end stays.
      const double in = end + (isEnd ? -1 : 1) * kAcross * allowed / guides_.GetLength();
      const auto isInside = [&](double station) {
        double x[4];
        return Find(station, x) && pair_.IsInside(x, 0);
      };
      if (in > run.from && in < run.to && isInside(in)) end = VekBisect(in, end, isInside).inside;
    }
  std::erase_if(runs, [&](const Run& run) { return (run.to - run.from) * guides_.GetLength() <= pair_.resolution; });
  return runs;
}

// Derivatives by differences, from places between the two stations only: beyond them the guides may end.
bool VekContactLine::MakeNode(double station, double from, double to, VekContactNode& node) const {
  // Of a straight part. Rounding and neglected terms are both far below the tolerance.
  constexpr double kStep = 0.064;
  constexpr double kFirst[3][5] = {{1, -8, 0, 8, -1}, {-25, 48, -36, 16, -3}, {3, -16, 36, -48, 25}};
  constexpr double kSecond[3][5] = {{-1, 16, -30, 16, -1}, {35, -104, 114, -56, 11}, {11, -56, 114, -104, 35}};
  const double step = kStep * (to - from) / guides_.GetStraightParts();
  // Near an end the five places are taken to one side. From 0 to 1 with 8 parts the step is 0.008,
  // so station 0.01 is less than two steps from 0 and uses places from 0.01 to 0.042.
  const int place = station - 2 * step < from ? 1 : station + 2 * step > to ? 2 : 0;
  const int begin = place == 0 ? -2 : place == 1 ? 0 : -4;
  double first[4] = {}, second[4] = {};
  for (int i = 0; i < 5; ++i) {
    double x[4];
    if (!Find(station + (begin + i) * step, x)) return false;
    if (begin + i == 0) std::copy_n(x, 4, node.x);
    for (int k = 0; k < 4; ++k) first[k] += kFirst[place][i] * x[k], second[k] += kSecond[place][i] * x[k];
  }
  double square = 0, dot = 0;
  for (int k = 0; k < 4; ++k) {
    first[k] /= 12 * step, second[k] /= 12 * step * step;
    square += first[k] * first[k], dot += first[k] * second[k];
  }
  if (!(square > 0)) return false;
  // From derivatives by station to derivatives by length: (2, 0) and (6, 4) have square 4 and dot
  // 12, which gives (1, 0) and (0, 1). The length itself is set by AddArcs.
  for (int k = 0; k < 4; ++k) {
    node.first[k] = first[k] / std::sqrt(square);
    node.second[k] = (second[k] - dot / square * first[k]) / square;
  }
  node.station = station;
  return true;
}

namespace {

// Joins two nodes by their places and two derivatives, at parameters 0 and length. As the
// derivatives are by length, the shape depends on the length given.
struct Arc {
  Arc(const VekContactNode& a, const VekContactNode& b, double length) : params{0, length} {
    for (int k = 0; k < 4; ++k) {
      points[k] = a.x[k], points[4 + k] = b.x[k];
      first[k] = a.first[k], first[4 + k] = b.first[k];
      second[k] = a.second[k], second[4 + k] = b.second[k];
    }
  }
  void Eval(double ratio, double* x, double* speed = nullptr) {
    VekEvalTrack({params, 2, 4, points, first, second}, 0, ratio * params[1], x, speed);
  }
  double params[2], points[8], first[8], second[8];
};

// Of the arc between two nodes that runs through its length evenly.
double ComputeLength(const VekContactNode& a, const VekContactNode& b) {
  double length = 0;
  for (int k = 0; k < 4; ++k) length += (b.x[k] - a.x[k]) * (b.x[k] - a.x[k]);
  length = std::sqrt(length);
  // Gauss's rule; the arc depends on its length a little, so the sum is taken again.
  constexpr double kPlaces[] = {0.04691007703066802, 0.23076534494715845, 0.5, 0.76923465505284155,
                                0.95308992296933198};
  constexpr double kWeights[] = {0.11846344252809454, 0.23931433524968324, 0.28444444444444444, 0.23931433524968324,
                                 0.11846344252809454};
  // The weights add up to 1, so the sum is the mean speed, which is 1 once the length fits: a mean
  // of 1.02 turns 5 into 5.1. Nodes at the same place give 0.
  for (int round = 0; round < 4 && length > 0; ++round) {
    Arc arc(a, b, length);
    double sum = 0;
    for (int i = 0; i < 5; ++i) {
      double x[4], speed[4], square = 0;
      arc.Eval(kPlaces[i], x, speed);
      for (const double value : speed) square += value * value;
      sum += kWeights[i] * std::sqrt(square);
    }
    length *= sum;
  }
  return length;
}

}  // namespace

// The largest distance of the arc between two nodes from the line, on either surface.
double VekContactLine::ComputeError(const VekContactNode& a, const VekContactNode& b) const {
  Arc arc(a, b, ComputeLength(a, b));
  double error = 0;
  for (const double ratio : {0.25, 0.5, 0.75}) {
    double x[4], y[4];
    arc.Eval(ratio, x);
    // The arc need not pass the stations evenly, so the station of its point is searched from an
    // even guess. Where no place is found, the huge error forces a division.
    if (!Find(guides_.FindStation(pair_.EvalPoint(x), std::lerp(a.station, b.station, ratio)), y)) return 1e300;
    for (int i = 0; i < 2; ++i) error = std::max(error, pair_.EvalPoint(i, x).DistanceTo(pair_.EvalPoint(i, y)));
  }
  return error;
}

// On failure `nodes` is left as it was, because it is touched only after all divisions are done.
bool VekContactLine::AddArcs(double from, double to, std::vector<VekContactNode>& nodes) const {
  constexpr int kFirstArcs = 4;
  std::vector<double> stations{from};
  const double apart = pair_.resolution / guides_.GetLength();
  for (const double inner : guides_.FindBreaks())
    if (inner > stations.back() + apart && inner < to - apart) stations.push_back(inner);
  stations.push_back(to);
  for (size_t i = stations.size() - 1; i > 0 && stations.size() <= kFirstArcs; --i)
    for (int k = kFirstArcs - 1; k > 0; --k)
      stations.insert(stations.begin() + static_cast<long>(i),
                      std::lerp(stations[i - 1], stations[i], double(k) / kFirstArcs));
  const double accurate = kArcTolerance * pair_.resolution;
  std::vector<VekContactNode> found(1), ahead;
  if (!MakeNode(from, from, to, found[0])) return false;
  // Filled backwards, so that back() is the next node and a middle one can be put before it at the
  // end of the list.
  for (size_t i = stations.size() - 1; i > 0; --i)
    if (!MakeNode(stations[i], from, to, ahead.emplace_back())) return false;
  while (!ahead.empty()) {
    VekMathInterruption::Check();
    const VekContactNode &a = found.back(), &b = ahead.back();
    const double error = ComputeError(a, b);
    // At a corner smaller than the resolution, arcs are not divided any further.
    const bool isShort = (b.station - a.station) * guides_.GetLength() < pair_.resolution;
    if (error <= accurate || (isShort && error <= pair_.resolution)) {
      found.push_back(b);
      ahead.pop_back();
      continue;
    }
    // Read before emplace_back, which may move the node that b refers to.
    const double middle = 0.5 * (a.station + b.station);
    if (isShort || !MakeNode(middle, from, to, ahead.emplace_back())) return false;
  }
  // Lengths run on through what is there already: after a last length of 7, an arc of 2 ends at 9.
  for (size_t i = 0; i < found.size(); ++i) {
    if (i > 0)
      found[i].length = nodes.back().length + ComputeLength(found[i - 1], found[i]);
    else if (nodes.empty())
      found[i].length = 0;
    else
      continue;  // the joint is there already
    nodes.push_back(found[i]);
  }
  return true;
}

// The lists are filled in step, so that one index means the same node in all four.
VekContactArcs::VekContactArcs(const std::vector<VekContactNode>& nodes) {
  const int n = static_cast<int>(nodes.size());
  params = std::make_unique<VekMathSetOfPointsND>(1, n);
  for (auto* set : {&points, &first, &second}) *set = std::make_unique<VekMathSetOfPointsND>(4, n);
  for (const VekContactNode& node : nodes)
    params->AddPoint(&node.length), points->AddPoint(node.x), first->AddPoint(node.first),
        second->AddPoint(node.second);
}
