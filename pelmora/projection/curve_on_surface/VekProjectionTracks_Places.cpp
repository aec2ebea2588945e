// Places between those of a track, and parts of it.

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBisect.h"
#include "VekProjectionTracks.h"

namespace {

using Track = VekMathSetOfPointsNDWithVectors;

// Returns whether the distance falls below `length` between two neighbours of a track. It changes no faster than the
// two ends of the distance move, and has a single minimum there.
bool ComesWithin(const VekProjectionPair& pair, const double* a, const double* b, double length) {
  constexpr int kThirds = 50;
  const double way = pair.EvalCurve(a).DistanceTo(pair.EvalCurve(b)) + pair.EvalFoot(a).DistanceTo(pair.EvalFoot(b));
  if (std::min(pair.GetDistance(a), pair.GetDistance(b)) - way > length) return false;
  double low = 0, high = 1;
  for (int i = 0; i < kThirds && (high - low) * way > 1e-3 * pair.resolution; ++i) {
    const double shares[2] = {low + (high - low) / 3, high - (high - low) / 3};
    double distances[2];
    for (const int k : {0, 1}) {
      double x[3];
      if (!pair.SolveBetween(a, b, shares[k], x)) return false;
      distances[k] = pair.GetDistance(x);
      if (distances[k] <= length) return true;
    }
    (distances[0] < distances[1] ? high : low) = distances[0] < distances[1] ? shares[1] : shares[0];
  }
  return false;
}

}  // namespace

int VekFindBefore(const Track& track, double w) {
  int low = 0, high = track.GetNumberOfPoints() - 1;
  while (high - low > 1) {
    const int middle = (low + high) / 2;
    (track[middle][2] < w ? low : high) = middle;
  }
  return low;
}

bool VekComesWithin(const VekProjectionPair& pair, const Track& track, double length) {
  const int n = track.GetNumberOfPoints();
  for (int i = 0; i < n; ++i)
    if (pair.GetDistance(track[i]) <= length) return true;
  for (int i = 0; i + 1 < n; ++i)
    if (ComesWithin(pair, track[i], track[i + 1], length)) return true;
  return false;
}

bool VekEvalTrack(const VekProjectionPair& pair, const Track& track, double w, double* x) {
  const int i = VekFindBefore(track, w);
  const double *a = track[i], *b = track[i + 1];
  for (const double* end : {a, b})
    if (end[2] == w) return std::copy_n(end, 3, x), true;
  const double step = b[2] - a[2], share = step > 0 ? std::clamp((w - a[2]) / step, 0., 1.) : 0;
  for (int k = 0; k < 3; ++k) x[k] = std::lerp(a[k], b[k], share);
  // Where the surface folds, a search leaves even the place that it looks for.
  constexpr double kExact = 1e-6;  // resolutions
  if (pair.GetMiss(x) <= kExact * pair.resolution) return true;
  // The solution may lie on another branch. This branch stays close to its chords.
  const double near = 2 * kProjectionSag * pair.resolution;
  if (pair.SolveAt(w, x) && pair.GetGapToChord(a, b, x).square <= near * near) return true;
  // Where branches cross, the equations cannot be solved. This branch leads straight through the crossing.
  const double beside = pair.resolution / pair.speed[2];
  double sides[2][3];
  const auto solveBeside = [&](int side) {
    const double at = w + (side ? beside : -beside);
    if (at < a[2] - beside || at > b[2] + beside || !pair.domain.GetInterval(2).Contains(at)) return false;
    for (int k = 0; k < 3; ++k) sides[side][k] = std::lerp(a[k], b[k], share);
    return pair.SolveAt(at, sides[side]) && pair.GetGapToChord(a, b, sides[side]).square <= near * near;
  };
  if (solveBeside(0) && solveBeside(1)) {
    for (int k = 0; k < 2; ++k) x[k] = std::midpoint(sides[0][k], sides[1][k]);
    x[2] = w;
    if (pair.IsFoot(x)) return true;
  }
  // Beside a fold the way along the chord is the safe one.
  bool isSolved = true;
  VekBisect(0, 1, [&](double at) {
    isSolved = isSolved && pair.SolveBetween(a, b, at, x);
    return isSolved && x[2] < w;
  });
  return isSolved;
}

void VekEvalChord(const Track& track, double w, double* x) {
  const int i = VekFindBefore(track, w);
  const double *a = track[i], *b = track[i + 1], share = b[2] > a[2] ? (w - a[2]) / (b[2] - a[2]) : 0;
  for (int k = 0; k < 2; ++k) x[k] = std::lerp(a[k], b[k], share);
  x[2] = w;
}

VekProjectionTrack VekCutTrack(const VekProjectionPair& pair, const VekProjectionTrack& track, double low,
                               double high) {
  const int n = track->GetNumberOfPoints();
  auto piece = std::make_unique<Track>(3);
  const auto addCut = [&](double w) {
    double x[3], tangent[3];
    if (!VekEvalTrack(pair, *track, w, x)) return;
    // Where the branch crosses others it has none of its own: the one of the place before is used.
    if (!pair.GetTangent(x, (*track)[0], (*track)[n - 1], tangent)) track->GetVector(VekFindBefore(*track, w), tangent);
    if (tangent[2] < 0)
      for (double& value : tangent) value = -value;
    piece->AddPointWithVector(x, tangent);
  };
  if (low > (*track)[0][2]) addCut(low);
  for (int i = 0; i < n; ++i) {
    const double w = (*track)[i][2], beside = pair.resolution / pair.speed[2];  // of a cut
    if (w < (low > (*track)[0][2] ? low + beside : low) || w > (high < (*track)[n - 1][2] ? high - beside : high))
      continue;
    double vector[3];
    track->GetVector(i, vector);
    piece->AddPointWithVector((*track)[i], vector);
  }
  if (high < (*track)[n - 1][2]) addCut(high);
  if (piece->GetNumberOfPoints() > 1) VekSetEndTangents(pair, *piece);
  return piece->GetNumberOfPoints() > 1 ? std::move(piece) : nullptr;
}
