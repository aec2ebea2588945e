#include "VekBesideLines.h"

#include <algorithm>
#include <cmath>

#include "VekFollowTrack.h"
#include "VekMathImplicitSystem.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekReachOverKink.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"

namespace {

struct Place {
  double x[4], way[4];  // the latter of length 1 in space
};

// What a curve does at a line, or at several that it crosses one right after the other.
struct Crossing {
  double from, to;    // of the lines, as lengths along the track
  Place sides[2];     // close to the first line, and to the last one
  double kink, jump;  // by how much its way changes there, and how it bends
  double reach = 0;   // half the length of the arc over them
  double GetMiddle() const { return 0.5 * (from + to); }
};

class BesideLines {
 public:
  BesideLines(const VekSurSurPair& pair, VekMathImplicitSystem& system, const VekMathIntervalND& part,
              const VekMathSetOfPointsNDWithVectors& track)
      : pair_(pair),
        system_(system),
        part_(part),
        track_(track),
        close_(kClose * pair.resolution),
        hair_(kHair * close_) {
    for (int k = 0; k < 4; ++k) {
      if (pair.surface[k / 2]->GetContinuityAcrossPatches() >= 2) continue;
      const std::vector<double> all = pair.FindBreaks(k, part);
      lines_[k].assign(all.begin() + 1, all.end() - 1);
    }
    for (int i = 1; i < track.GetNumberOfPoints(); ++i) positions_.push_back(positions_.back() + GetStep(i));
  }

  // In their order, without common places.
  std::vector<Crossing> Find() const {
    std::vector<Crossing> found, apart;
    for (int i = 1; i < track_.GetNumberOfPoints(); ++i)
      for (int k = 0; k < 4; ++k) {
        const auto [low, high] = std::minmax(track_[i - 1][k], track_[i][k]);
        const std::vector<double>& lines = lines_[k];
        for (auto line = std::ranges::upper_bound(lines, low); line != lines.end() && *line <= high; ++line)
          if (Crossing crossing; FindSides(i, k, *line, crossing)) found.push_back(crossing);
      }
    std::ranges::sort(found, {}, &Crossing::from);
    for (Crossing& next : found) {
      while (!apart.empty() && Join(apart.back(), next)) apart.pop_back();
      apart.push_back(next);
    }
    return apart;
  }

  double GetPosition(int point) const { return positions_[static_cast<size_t>(point)]; }
  double GetClose() const { return close_; }

  // The place of the curve where the arc over the lines begins, or ends.
  bool FindEnd(const Crossing& crossing, int side, Place& end) const {
    const Place& line = crossing.sides[side];
    const double way = side == 0 ? crossing.GetMiddle() - crossing.reach - crossing.from + hair_
                                 : crossing.GetMiddle() + crossing.reach - crossing.to - hair_;
    // In a slim patch the speed of the parameters may change so much that they lead past the next line.
    constexpr int kRounds = 8;
    constexpr double kNear = 1.1;  // times as far
    const VekMathPoint from = pair_.EvalPoint(line.x);
    double length = way;
    for (int round = 0; round < kRounds; ++round) {
      if (!FindBeside(line.x, line.way, length, end)) return false;
      const double reached = from.DistanceTo(pair_.EvalPoint(end.x));
      if (!(reached > kNear * std::fabs(way))) return true;
      length *= std::fabs(way) / reached;
    }
    return false;
  }

 private:
  static constexpr double kClose = 1.5;  // in resolutions: places on both sides are farther apart than the shortest arc
  static constexpr double kHair = 1e-2;  // of that: what a curve does at a line is seen right beside it

  double GetStep(int point) const {
    return pair_.EvalPoint(track_[point - 1]).DistanceTo(pair_.EvalPoint(track_[point]));
  }

  double GetReach(double kink, double jump) const {
    constexpr double kShare = 0.5;
    return VekGetReachOverKink(kink, jump, kShare * kArcTolerance * pair_.resolution);
  }

  // Lets one arc lead over the lines of both crossings where it may be so long, else keeps them apart.
  bool Join(Crossing& before, Crossing& next) const {
    if (before.GetMiddle() + before.reach + close_ < next.GetMiddle() - next.reach) return false;
    const double kink = before.kink + next.kink, jump = before.jump + next.jump, reach = GetReach(kink, jump),
                 gap = next.to - before.from;
    if (gap <= 2 * close_ || reach >= 0.5 * gap + close_) {
      next.from = before.from, next.to = std::max(before.to, next.to), next.sides[0] = before.sides[0];
      next.kink = kink, next.jump = jump, next.reach = std::max(reach, 0.5 * gap + close_);
      return true;
    }
    constexpr double kPart = 0.4;
    const double room = next.from - before.to;
    for (Crossing* const crossing : {&before, &next})
      crossing->reach = std::min(crossing->reach, 0.5 * (crossing->to - crossing->from) + kPart * room);
    return false;
  }

  // The place of the curve that lies so far along the way from x.
  bool FindBeside(const double* x, const double* way, double length, Place& place) const {
    double normal[4], level = 0, along = 0;
    for (int k = 0; k < 4; ++k) {
      place.x[k] = x[k] + length * way[k], normal[k] = way[k] * pair_.speed[k] * pair_.speed[k];
      level += normal[k] * place.x[k];
    }
    if (system_.SolveOnHyperPlane(part_, normal, -level, place.x) != VekMathOK ||
        system_.EvalTangent(place.x, place.way) != VekMathOK)
      return false;
    const double speed = MeasureSpeed(0, place.x, place.way);
    for (int k = 0; k < 4; ++k) along += normal[k] * place.way[k];
    for (double& c : place.way) c *= (along < 0 ? -1 : 1) / speed;
    return speed > 0;
  }

  // False where the track runs along the line, or the line is nothing to it.
  bool FindSides(int point, int k, double line, Crossing& crossing) const {
    constexpr double kLeastSine = 1e-3;
    const double from = track_[point - 1][k], way = track_[point][k] - from;
    double x[4], normal[4] = {}, tangent[4];
    pair_.EvalOnTrack(track_, point - 1 + (line - from) / way, x);
    x[k] = line, normal[k] = 1;
    if (system_.SolveOnHyperPlane(part_, normal, -line, x) != VekMathOK ||
        system_.EvalTangent(x, tangent) != VekMathOK ||
        !(std::fabs(tangent[k]) * pair_.speed[k] > kLeastSine * pair_.ComputeLength(tangent)))
      return false;
    const double speed = MeasureSpeed(0, x, tangent), sense = tangent[k] * way < 0 ? -1 : 1;
    if (!(speed > 0)) return false;
    for (double& c : tangent) c *= sense / speed;
    for (const int side : {0, 1}) {
      Place& place = crossing.sides[side];
      if (!FindBeside(x, tangent, side == 0 ? -hair_ : hair_, place) ||
          (place.x[k] - line) * way * (side == 0 ? -1 : 1) <= 0)
        return false;
    }
    double change[4];
    for (int c = 0; c < 4; ++c) change[c] = crossing.sides[1].way[c] - crossing.sides[0].way[c];
    crossing.kink = std::max(MeasureSpeed(0, x, change), MeasureSpeed(1, x, change));
    crossing.jump = (EvalBend(k / 2, crossing.sides[1]) - EvalBend(k / 2, crossing.sides[0])).Norm();
    const VekMathPoint at = pair_.EvalPoint(x);
    const double before = at.DistanceTo(pair_.EvalPoint(track_[point - 1])),
                 behind = at.DistanceTo(pair_.EvalPoint(track_[point])), step = GetStep(point);
    crossing.from = crossing.to = GetPosition(point - 1) + step * before / (before + behind);
    const double most = GetReach(crossing.kink, crossing.jump);
    if (2 * most >= step) return false;  // slight ones are none to an arc that is as long as the step
    // The shorter the arc, the more a kink bends it; and the longer it is, the more of the curve bends as parameters
    // do.
    constexpr double kOfKink = 0.75, kShare = 0.02;  // of the bend that the curve has anyway
    crossing.reach =
        std::clamp(kOfKink * crossing.kink / (kShare * EvalTurn(point) / step), close_, std::max(most, close_));
    return true;
  }

  VekMathVector EvalWay(int side, const double* x, const double* way) const {
    VekMathVector u, v;
    pair_.surface[side]->EvalFirstDeriv(pair_.CreateParam(side, x), u, v);
    return u * way[2 * side] + v * way[2 * side + 1];
  }
  double MeasureSpeed(int side, const double* x, const double* way) const { return EvalWay(side, x, way).Norm(); }

  // The angle by which the track turns on the way to a point.
  double EvalTurn(int point) const {
    double way[4];
    VekMathVector ways[2];
    for (const int end : {0, 1})
      track_.GetVector(point - 1 + end, way), ways[end] = EvalWay(0, track_[point - 1 + end], way);
    return ways[0].GetAngleTo(ways[1]);
  }

  // How a surface bends along the track, for a way of length 1 in space.
  VekMathVector EvalBend(int side, const Place& place) const {
    const VekSurface& surface = *pair_.surface[side];
    const VekSurParam at = pair_.CreateParam(side, place.x);
    const double a = place.way[2 * side], b = place.way[2 * side + 1];
    VekMathVector u, v, uu, uv, vv;
    surface.EvalFirstDeriv(at, u, v), surface.EvalSecondDeriv(at, uu, uv, vv);
    return (uu * (a * a) + uv * (2 * a * b) + vv * (b * b)) / (u * a + v * b).SquareNorm();
  }

  const VekSurSurPair& pair_;
  VekMathImplicitSystem& system_;
  const VekMathIntervalND& part_;
  const VekMathSetOfPointsNDWithVectors& track_;
  const double close_, hair_;
  std::vector<double> lines_[4];  // inside the part, increasing
  std::vector<double> positions_ = {0};
};

}  // namespace

std::unique_ptr<VekMathSetOfPointsNDWithVectors> VekAddPlacesBesideLines(const VekSurSurPair& pair,
                                                                         VekMathImplicitSystem& system,
                                                                         const VekMathIntervalND& part,
                                                                         const VekMathSetOfPointsNDWithVectors& track,
                                                                         std::vector<int>& nodes) {
  const BesideLines lines(pair, system, part, track);
  const int last = track.GetNumberOfPoints() - 1;
  auto finer = std::make_unique<VekMathSetOfPointsNDWithVectors>(4, track.GetNumberOfPoints());
  double way[4];
  track.GetVector(last, way), finer->SetLastTangent(way);
  track.GetVector(0, way), finer->SetFirstTangent(way), finer->AddPointWithVector(track[0], way);
  nodes.clear();
  int next = 1;  // point of the track
  double reached = 0;
  const auto goOn = [&](double position) {
    for (; next < last && lines.GetPosition(next) < position; ++next)
      if (lines.GetPosition(next) > reached) track.GetVector(next, way), finer->AddPointWithVector(track[next], way);
  };
  for (const Crossing& crossing : lines.Find()) {
    // An end of the track stands beside the lines, too.
    const double room = 2 * lines.GetClose(), length = lines.GetPosition(last),
                 start = crossing.GetMiddle() - crossing.reach, end = crossing.GetMiddle() + crossing.reach;
    if (crossing.from < room || crossing.to > length - room) continue;
    Place places[2];
    if (!lines.FindEnd(crossing, 0, places[0]) || !lines.FindEnd(crossing, 1, places[1])) continue;
    constexpr double kBeside = 0.25;  // of the reach
    goOn(start - kBeside * crossing.reach);
    for (const int side : {0, 1})
      if (side == 0 ? start > room : end < length - room)
        nodes.push_back(finer->GetNumberOfPoints()), finer->AddPointWithVector(places[side].x, places[side].way);
    reached = end + kBeside * crossing.reach;
  }
  goOn(lines.GetPosition(last));
  track.GetVector(last, way), finer->AddPointWithVector(track[last], way);
  return nodes.empty() ? nullptr : std::move(finer);
}
