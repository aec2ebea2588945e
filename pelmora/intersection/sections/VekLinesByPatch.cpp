/*
 * Finds the nearest place on a line of places, measured in space, and files lines under the
 * patches they pass. The foot is first sought on straight chords between the line's known points,
 * which must already be filled in, and then refined on the surface along the best chord. Filing
 * gives a line its index in the list as rank, and lookups by patch lead back to the line through
 * that rank.
 */
#include "VekLinesByPatch.h"

VekLinesByPatch::Foot VekLinesByPatch::FindFoot(const VekHeightPatches& heights, const Line& known, const Place& x) {
  const std::vector<Place>& line = known.places;
  const VekMathPoint p = heights.EvalPoint(x);
  Foot foot;
  if (line.size() == 1) return {0, 0, p.DistanceTo(known.points[0]), line[0]};
  for (size_t i = 0; i + 1 < line.size(); ++i) {
    const VekMathPoint& a = known.points[i];
    const VekMathVector way = known.points[i + 1] - a;
    const double square = way * way, share = square > 0 ? std::clamp((p - a) * way / square, 0., 1.) : 0,
                 distance = p.DistanceTo(a + share * way);
    // Of two chords that meet at the nearest point the earlier one stays: a joint counts as share
    // 1 of the chord before it.
    if (distance < foot.distance) foot = {i, share, distance};
  }
  // The line bends between its places, unless it is a long way between them. Its speed may change there.
  const Place &from = line[foot.chord], &to = line[foot.chord + 1];
  const Place p0 = heights.GetParams(line[foot.chord > 0 ? foot.chord - 1 : 0]), p1 = heights.GetParams(from),
              p2 = heights.GetParams(to), p3 = heights.GetParams(line[std::min(foot.chord + 2, line.size() - 1)]);
  const VekMathVector way = known.points[foot.chord + 1] - known.points[foot.chord];
  const double square = way * way, share = foot.share;
  double nearest = HUGE_VAL;
  for (const double bend : {0., 1.}) {
    double s = share, away = 0;
    Place there;
    constexpr int kSteps = 3;
    for (int step = 0; step <= kSteps; ++step) {
      for (const size_t d : {0, 1}) {
        const double in = foot.chord > 0 ? 0.5 * (p2[d] - p0[d]) : p2[d] - p1[d],
                     out = foot.chord + 2 < line.size() ? 0.5 * (p3[d] - p1[d]) : p2[d] - p1[d];
        // A cubic through both ends with slopes `in` and `out`; without bend it is the straight
        // line. With parameters -3, 0, 1, 2 the slopes are 2 and 1, and s = 0.5 gives 0.625
        // instead of 0.5.
        there[d] = std::lerp(p1[d], p2[d], s) +
                   bend * s * (1 - s) * ((1 - s) * (in - p2[d] + p1[d]) - s * (out - p2[d] + p1[d]));
        // It keeps to its patch, where another one may begin at a crease.
        there[d] = std::clamp(heights.FindPlace(static_cast<int>(d), there[d]), std::floor(std::min(from[d], to[d])),
                              std::ceil(std::max(from[d], to[d])));
      }
      const VekMathVector left = p - heights.EvalPoint(there);
      away = left.Norm();
      // The last round only measures, so that `there`, `s` and `away` belong together.
      if (step < kSteps && square > 0) s = std::clamp(s + left * way / square, 0., 1.);
    }
    if (away < nearest) nearest = away, foot.x = there, foot.share = s;
  }
  foot.distance = std::min(foot.distance, nearest);
  return foot;
}

void VekLinesByPatch::Add(const std::vector<Place>& line, bool isPit) {
  const size_t rank = lines_.size();
  lines_.push_back({line, isPit, rank});
  // The rank being added is the highest so far, so if a patch has it already, it is the last
  // entry.
  const auto add = [&](const Place& x) {
    std::vector<size_t>& here = ranks_[{heights_.FindPiece(0, x[0]), heights_.FindPiece(1, x[1])}];
    if (here.empty() || here.back() != rank) here.push_back(rank);
  };
  add(line[0]);
  for (size_t i = 1; i < line.size(); ++i) {
    const Place &a = line[i - 1], &b = line[i];
    // More than two steps for each patch crossed, lest one be skipped: 1.2 patches take 1 + 2 = 3
    // steps.
    const int steps = 1 + static_cast<int>(2 * std::max(std::abs(b[0] - a[0]), std::abs(b[1] - a[1])));
    for (int k = 1; k <= steps; ++k) add(heights_.GetBetween(a, b, static_cast<double>(k) / steps));
  }
}
