#include "VekCuspTips.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSurSurPair.h"

namespace {

struct Tip {
  double x[4], tangent[4];
};

// The way from the second place to the first one.
struct Way {
  Way(const VekSurSurPair& pair, const double* x)
      : u((x[0] - x[2]) * pair.speed[0]), v((x[1] - x[3]) * pair.speed[1]) {}
  double u, v;
  double Dot(const Way& other) const { return u * other.u + v * other.v; }
  double GetLength() const { return std::hypot(u, v); }
};

constexpr double kClose = 30;  // in resolutions: there a tip follows from the middle of both places

// Goes towards the tip by halves, where the two places approach each other, and ends close to it: there the middle of
// both hardly moves any more.
bool FindTip(const VekSurSurPair& pair, const double* start, Tip& tip) {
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

// A part of a track, from its point `first` to `last`, and the tips at its ends.
struct Piece {
  int first = 0, last = 0;
  std::optional<Tip> start = {}, end = {};
};

// Looks for the tip between a point of the track and its neighbour on the other side, `step` away from it. Moves the
// point back to where both places are clearly apart: what lies between says nothing more.
std::optional<Tip> FindTip(const VekSurSurPair& pair, const VekMathSetOfPointsND& track, int step, int& point) {
  constexpr double kApart = 2;  // times as far as the last step to the tip
  int from = point;
  while (Way(pair, track[from]).GetLength() <= kApart * kClose * pair.resolution) {
    from -= step;
    if (from < 0 || from == track.GetNumberOfPoints()) return {};
  }
  Tip tip;
  if (!FindTip(pair, track[from], tip)) return {};
  if (step < 0)
    for (double& value : tip.tangent) value = -value;
  point = from;
  return tip;
}

// Cuts a track at its tips. A march may also leave the curve there, and go on with each place and itself.
std::vector<Piece> CutAtTips(const VekSurSurPair& pair, const VekMathSetOfPointsND& track) {
  std::vector<Piece> pieces;
  Piece piece;
  const int last = track.GetNumberOfPoints() - 1;
  const auto isTrivial = [&](const Way& way) { return way.GetLength() <= pair.resolution; };
  for (int i = 0; i < last; ++i) {
    const Way here(pair, track[i]), next(pair, track[i + 1]);
    if (isTrivial(here) == isTrivial(next) && !(here.Dot(next) < 0)) continue;
    int before = i, after = i + 1;
    std::optional<Tip> end, start;
    if (!isTrivial(here)) end = FindTip(pair, track, 1, before);
    if (!isTrivial(next)) start = FindTip(pair, track, -1, after);
    if (!end && !start) continue;
    if (!isTrivial(here)) pieces.push_back({piece.first, before, piece.start, end});
    piece = {after, after, start, {}};
  }
  piece.last = last;
  if (!isTrivial(Way(pair, track[last]))) pieces.push_back(piece);
  std::erase_if(pieces, [](const Piece& one) { return one.last < one.first; });
  return pieces;
}

}  // namespace

std::unique_ptr<VekMathSetOfPointsNDWithVectors> VekCutAtCuspTips(const VekSurSurPair& pair,
                                                                  const VekMathSetOfPointsND& points) {
  const auto* const track = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(&points);
  const int n = points.GetNumberOfPoints();
  if (!track || n < 3) return nullptr;
  const bool isClosed = pair.IsSamePlace(points[0], points[n - 1]);
  const std::vector<Piece> pieces = CutAtTips(pair, points);
  const double mirrored[4] = {points[0][2], points[0][3], points[0][0], points[0][1]};
  auto part = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  const auto add = [&](int first, int last) {
    for (int i = first; i <= last; ++i) {
      double x[4], vector[4];
      track->GetPointWithVector(i, x, vector);
      part->AddPointWithVector(x, vector);
    }
  };
  if (pieces.size() == 1 && !pieces[0].start && !pieces[0].end) {
    double position = 0;
    if (!isClosed || !pair.IsOnTrack(points, mirrored, &position) || position < 1) return nullptr;
    add(0, static_cast<int>(std::ceil(position)) - 1);
    double x[4], vector[4], end[4];
    track->GetPointWithVector(0, x, vector);
    for (int k = 0; k < 4; ++k) end[k] = vector[k ^ 2];
    part->AddPointWithVector(mirrored, end);
    return part;
  }
  // Two pieces are images of each other, and one of them may have ended early. A closed track begins anywhere, so that
  // only what lies between two tips is whole.
  const auto getLength = [&](const Piece& piece) {
    double length = 0;
    for (int i = piece.first; i < piece.last; ++i)
      length += pair.EvalPoint(points[i]).DistanceTo(pair.EvalPoint(points[i + 1]));
    return isClosed && piece.start && piece.end ? HUGE_VAL : length;
  };
  const auto whole = std::ranges::max_element(pieces, {}, getLength);
  if (whole == pieces.end()) return nullptr;
  if (whole->start) part->AddPointWithVector(whole->start->x, whole->start->tangent);
  add(whole->first, whole->last);
  if (whole->end) part->AddPointWithVector(whole->end->x, whole->end->tangent);
  return part;
}
