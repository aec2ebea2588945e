#include "VekCuspTips.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSurSurPair.h"

namespace {

struct Tip {
  int before;  // the track's point before it
  double x[4], tangent[4];
};

// The way from the second place to the first one.
struct Way {
  Way(const VekSurSurPair& pair, const double* x)
      : u((x[0] - x[2]) * pair.speed[0]), v((x[1] - x[3]) * pair.speed[1]) {}
  double u, v;
  double Dot(const Way& other) const { return u * other.u + v * other.v; }
};

// Goes towards the tip by halves, where the two places approach each other, and ends close to it: there the middle of
// both hardly moves any more.
bool FindTip(const VekSurSurPair& pair, const double* start, Tip& tip) {
  constexpr double kClose = 30;  // in resolutions
  double x[4], middles[2][2];
  std::copy_n(start, 4, x);
  const Way first(pair, x);
  const double square = first.Dot(first);
  // The level along the first way; 1 at the start.
  const double normal[4] = {first.u * pair.speed[0] / square, first.v * pair.speed[1] / square,
                            -first.u * pair.speed[0] / square, -first.v * pair.speed[1] / square};
  const double last = kClose * pair.resolution / std::sqrt(square);
  if (!(last < 0.5)) return false;
  double level = 1;
  for (bool isDone = false; !isDone;) {
    const double next = level > 4 * last ? 0.5 * level : level > 2 * last ? 2 * last : last;
    isDone = next == last;
    for (int d = 0; d < 2; ++d) {
      const double middle = 0.5 * (x[d] + x[2 + d]), half = 0.5 * (x[d] - x[2 + d]) * next / level;
      x[d] = middle + half, x[2 + d] = middle - half;
    }
    if (pair.system->SolveOnHyperPlane(pair.domain, normal, -next, x) != 0) return false;
    for (int d = 0; d < 2; ++d) middles[0][d] = middles[1][d], middles[1][d] = 0.5 * (x[d] + x[2 + d]);
    level = next;
  }
  double length = 0;
  for (int d = 0; d < 2; ++d) {
    tip.x[d] = tip.x[2 + d] = (4 * middles[1][d] - middles[0][d]) / 3;
    tip.tangent[d] = x[2 + d] - x[d], tip.tangent[2 + d] = x[d] - x[2 + d];
    length += 2 * tip.tangent[d] * tip.tangent[d];
  }
  for (double& value : tip.tangent) value /= std::sqrt(length);
  return pair.ComputeGap(tip.x) <= pair.resolution;
}

}  // namespace

std::unique_ptr<VekMathSetOfPointsNDWithVectors> VekCutAtCuspTips(const VekSurSurPair& pair,
                                                                  const VekMathSetOfPointsND& points) {
  const auto* const track = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(&points);
  const int n = points.GetNumberOfPoints();
  if (!track || n < 3) return nullptr;
  std::vector<Tip> tips;
  for (int i = 0; i + 1 < n && tips.size() < 2; ++i) {
    Tip tip{i, {}, {}};
    const Way a(pair, points[i]), b(pair, points[i + 1]);
    if (a.Dot(b) < 0 && FindTip(pair, a.Dot(a) > b.Dot(b) ? points[i] : points[i + 1], tip)) {
      if (a.Dot(a) <= b.Dot(b))
        for (double& value : tip.tangent) value = -value;
      tips.push_back(tip);
    }
  }
  const bool isClosed = pair.IsSamePlace(points[0], points[n - 1]);
  const double mirrored[4] = {points[0][2], points[0][3], points[0][0], points[0][1]};
  double position = 0;
  if (tips.empty() && (!isClosed || !pair.IsOnTrack(points, mirrored, &position) || position < 1)) return nullptr;

  auto part = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  int from = 0, to = n - 1;
  if (isClosed && tips.size() == 2) {
    part->AddPointWithVector(tips[0].x, tips[0].tangent);
    from = tips[0].before + 1;
  }
  if (!tips.empty())
    to = tips.back().before;
  else
    to = static_cast<int>(std::ceil(position)) - 1;
  for (int i = from; i <= to; ++i) {
    double x[4], vector[4];
    track->GetPointWithVector(i, x, vector);
    part->AddPointWithVector(x, vector);
  }
  if (!tips.empty()) {
    part->AddPointWithVector(tips.back().x, tips.back().tangent);
  } else {
    double x[4], vector[4], end[4];
    track->GetPointWithVector(0, x, vector);
    for (int k = 0; k < 4; ++k) end[k] = vector[k ^ 2];
    part->AddPointWithVector(mirrored, end);
  }
  return part;
}
