#include "VekBesideLines.h"

#include <algorithm>
#include <cmath>

#include "VekFollowTrack.h"
#include "VekMathImplicitSystem.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"

namespace {

constexpr double kAside = 1.5;  // in resolutions: places on both sides are farther apart than the shortest arc is long

struct Place {
  double x[4], way[4];
};
struct Crossing {
  double share;  // of the step in which the line lies
  Place sides[2];
};

class BesideLines {
 public:
  BesideLines(const VekSurSurPair& pair, VekMathImplicitSystem& system, const VekMathIntervalND& part,
              const VekMathSetOfPointsNDWithVectors& track)
      : pair_(pair), system_(system), part_(part), track_(track) {
    for (int k = 0; k < 4; ++k) {
      if (pair.surface[k / 2]->GetContinuityAcrossPatches() >= 2) continue;
      const std::vector<double> all = pair.FindBreaks(k, part);
      lines_[k].assign(all.begin() + 1, all.end() - 1);
    }
  }

  // Those on the way to a point of the track, in their order.
  std::vector<Crossing> Find(int point) const {
    std::vector<Crossing> crossings;
    for (int k = 0; k < 4; ++k) {
      const auto [low, high] = std::minmax(track_[point - 1][k], track_[point][k]);
      const std::vector<double>& lines = lines_[k];
      for (auto line = std::ranges::upper_bound(lines, low); line != lines.end() && *line <= high; ++line)
        if (Crossing crossing; FindSides(point, k, *line, crossing)) crossings.push_back(crossing);
    }
    std::ranges::sort(crossings, {}, &Crossing::share);
    return crossings;
  }

  bool IsNear(const double* a, const double* b) const {
    return pair_.EvalPoint(a).DistanceTo(pair_.EvalPoint(b)) <= 3 * kAside * pair_.resolution;
  }
  bool IsAhead(const double* from, const Place& to) const {
    double along = 0;
    for (int k = 0; k < 4; ++k) along += (to.x[k] - from[k]) * to.way[k] * pair_.speed[k] * pair_.speed[k];
    return along > 0;
  }

 private:
  // False where the track runs along the line, or the line is nothing to it.
  bool FindSides(int point, int k, double line, Crossing& crossing) const {
    constexpr double kLeastSine = 1e-3;
    const double from = track_[point - 1][k], way = track_[point][k] - from;
    crossing.share = (line - from) / way;
    double x[4], normal[4] = {}, tangent[4];
    pair_.EvalOnTrack(track_, point - 1 + crossing.share, x);
    x[k] = line, normal[k] = 1;
    if (system_.SolveOnHyperPlane(part_, normal, -line, x) != VekMathOK ||
        system_.EvalTangent(x, tangent) != VekMathOK ||
        !(std::fabs(tangent[k]) * pair_.speed[k] > kLeastSine * pair_.ComputeLength(tangent)))
      return false;
    VekMathVector u, v;
    pair_.surface[0]->EvalFirstDeriv(pair_.surface[0]->CreateParam(x[0], x[1]), u, v);
    const double length = (u * tangent[0] + v * tangent[1]).Norm(), sense = tangent[k] * way < 0 ? -1 : 1;
    if (!(length > 0)) return false;
    for (const int side : {0, 1}) {
      Place& place = crossing.sides[side];
      const double step = (side == 0 ? -sense : sense) * kAside * pair_.resolution / length;
      for (int c = 0; c < 4; ++c) place.x[c] = x[c] + step * tangent[c];
      if (system_.SolveOnHyperPlane(part_, normal, -place.x[k], place.x) != VekMathOK ||
          system_.EvalTangent(place.x, place.way) != VekMathOK)
        return false;
      if (place.way[k] * way < 0)
        for (double& c : place.way) c = -c;
    }
    // A slight jump is none to an arc that is as long as the step.
    constexpr double kShare = 1. / 64;  // of the jump and the squared length, by which the arc is off
    const double step = pair_.EvalPoint(track_[point - 1]).DistanceTo(pair_.EvalPoint(track_[point]));
    const VekMathVector jump = EvalBend(k / 2, crossing.sides[1]) - EvalBend(k / 2, crossing.sides[0]);
    return kShare * jump.Norm() * step * step > kArcTolerance * pair_.resolution;
  }

  // How a surface bends along the track, for a way of length 1 in space.
  VekMathVector EvalBend(int side, const Place& place) const {
    const VekSurface& surface = *pair_.surface[side];
    const VekSurParam at = surface.CreateParam(place.x[2 * side], place.x[2 * side + 1]);
    const double a = place.way[2 * side], b = place.way[2 * side + 1];
    VekMathVector u, v, uu, uv, vv;
    surface.EvalFirstDeriv(at, u, v), surface.EvalSecondDeriv(at, uu, uv, vv);
    return (uu * (a * a) + uv * (2 * a * b) + vv * (b * b)) / (u * a + v * b).SquareNorm();
  }

  const VekSurSurPair& pair_;
  VekMathImplicitSystem& system_;
  const VekMathIntervalND& part_;
  const VekMathSetOfPointsNDWithVectors& track_;
  std::vector<double> lines_[4];  // inside the part, increasing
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
  for (int i = 1; i <= last; ++i) {
    for (const auto& [share, sides] : lines.Find(i)) {
      const int end = finer->GetNumberOfPoints() - 1;
      const bool isNear = lines.IsNear((*finer)[end], sides[0].x);
      if ((isNear && end == 0) || lines.IsNear(sides[1].x, track[last])) continue;
      if (isNear && !nodes.empty() && nodes.back() == end) {
        // Lines of both surfaces cross the curve in one place, or nearly: both nodes stand beside all of them.
        for (const int side : {0, 1})
          if (const int node = end - 1 + side; lines.IsAhead((*finer)[node], sides[side]) == (side == 1))
            finer->ReplacePoint(node, sides[side].x), finer->ReplaceVector(node, sides[side].way);
        continue;
      }
      if (isNear) finer->RemovePoint(end);  // a place of the track on the line gives way to those beside it
      for (const Place& side : sides)
        nodes.push_back(finer->GetNumberOfPoints()), finer->AddPointWithVector(side.x, side.way);
    }
    if (i < last && lines.IsNear((*finer)[finer->GetNumberOfPoints() - 1], track[i])) continue;
    track.GetVector(i, way), finer->AddPointWithVector(track[i], way);
  }
  return nodes.empty() ? nullptr : std::move(finer);
}
