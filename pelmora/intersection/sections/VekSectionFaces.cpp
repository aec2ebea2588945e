#include "VekSectionFaces.h"

#include <algorithm>
#include <cmath>

#include "VekCutterMap.h"
#include "VekFollowLine.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSectionCurves.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

using Place = VekHeightPatches::Place;
using Run = VekGroundInLimits::Run;

static Place GetMiddle(const Run& run) {
  return {std::lerp(run.from[0], run.to[0], 0.5), std::lerp(run.from[1], run.to[1], 0.5)};
}

// A place of the ground beside its border.
static Place GetInside(const Run& run) {
  constexpr double kBeside = 1e-3;
  Place inside = GetMiddle(run);
  const size_t fixed = run.from[0] == run.to[0] ? 0 : 1;
  inside[fixed] += (run.to[1 - fixed] > run.from[1 - fixed]) == (fixed == 0) ? -kBeside : kBeside;
  return inside;
}

VekSectionFaces::VekSectionFaces(const std::shared_ptr<VekSurSurPair>& pair, int plane,
                                 const VekSectionBySigns& section, const VekSectionCurves& curves)
    : pair_(pair),
      plane_(plane),
      onPlane_(2 * plane),
      onSurface_(2 - 2 * plane),
      section_(section),
      heights_(section.GetHeights()),
      curves_(curves) {}

// From corner to corner, but for poles.
std::vector<Run> VekSectionFaces::FindRuns(const VekSectionBySigns::Line& border) const {
  const std::vector<Place>& x = border.places;
  const size_t n = x.size() - 1;
  const auto getFixed = [&](size_t i) { return x[i % n][0] == x[i % n + 1][0] ? 0 : 1; };
  size_t corner = 0;
  while (getFixed(corner) == getFixed(corner + n - 1)) ++corner;
  std::vector<Run> runs;
  for (size_t i = corner, end; i < corner + n; i = end) {
    for (end = i + 1; end < corner + n && getFixed(end) == getFixed(i);) ++end;
    const Run run{x[i % n], x[end % n], static_cast<int>(i)};
    const Place middle = GetMiddle(run);
    if (heights_.GetLength(run.from, middle) + heights_.GetLength(middle, run.to) > pair_->resolution)
      runs.push_back(run);
  }
  return runs;
}

// Where a border comes to a seam, it may have been taken for its other side.
bool VekSectionFaces::LeapsOverSeam(VekSurSurResultCurve& edge) const {
  constexpr double kLeap = 0.4;  // of the limits
  const VekMathSetOfPointsND& track = *edge.GetDefinitionPoints();
  for (int i = 1; i < track.GetNumberOfPoints(); ++i)
    for (const int k : {onPlane_, onPlane_ + 1})
      if (std::abs(track[i][k] - track[i - 1][k]) > kLeap * (pair_->domain.GetMax(k) - pair_->domain.GetMin(k)))
        return true;
  return false;
}

bool VekSectionFaces::Add(std::unique_ptr<VekSurSurResultCurve> edge, int along, double wanted, Face& face) const {
  if (!edge) return false;
  constexpr double kWhole = 0.999, kNear = 3;  // the latter in resolutions
  double ends[2][4];
  edge->GetExtremities(ends[0], ends[1]);
  const double found = ends[1][along] - ends[0][along], missing = std::abs(wanted) - std::abs(found);
  const bool isFlat = heights_.GetCutter().GetKind() == VekCuttingSurface::Flat;
  if ((!isFlat || std::abs(found) < kWhole * std::abs(wanted)) &&
      missing * pair_->speed[along] > kNear * pair_->resolution)
    return false;
  if (!isFlat && (!edge->ComputeConstructionData() || LeapsOverSeam(*edge))) return false;
  face.senses.push_back((found > 0) == (wanted > 0) ? 1 : -1);
  face.edges.push_back(std::move(edge));
  return true;
}

bool VekSectionFaces::AddBorder(const Run& run, Face& face) const {
  if (heights_.GetLength(run.from, run.to) <= pair_->resolution &&
      heights_.GetLength(run.from, GetMiddle(run)) <= pair_->resolution)
    return true;
  const size_t along = run.from[0] == run.to[0] ? 1 : 0;
  return Add(curves_.MakeStraight(run.from, run.to, GetInside(run)), onSurface_ + static_cast<int>(along),
             heights_.GetParams(run.to)[along] - heights_.GetParams(run.from)[along], face);
}

bool VekSectionFaces::AddLimit(const VekGroundInLimits::Way& way, Face& face) const {
  const int k = onPlane_ + way.fixed, along = k ^ 1;
  double x[4] = {};
  if (!face.edges.empty()) face.edges.back()->GetExtremity(face.senses.back() < 0, x);
  for (const int d : {0, 1}) x[onPlane_ + d] = way.start[static_cast<size_t>(d)] / pair_->speed[onPlane_ + d];
  if (face.edges.empty()) {
    const int side = 1 - plane_;
    VekSurParam there;
    if (!pair_->surface[side]->InvertPoint(pair_->EvalPoint(plane_, x), pair_->limits[side], there)) return false;
    there.GetParams(x[onSurface_], x[onSurface_ + 1]);
  }
  const double end = way.end[static_cast<size_t>(1 - way.fixed)] / pair_->speed[along];
  const auto [low, high] = std::minmax(x[along], end);
  constexpr double kApart = 3;  // in resolutions
  return Add(VekFollowLine(pair_, k, x, {low, high}, VekIntersectionSurSurGen::CurveOnBorder, nullptr, kApart), along,
             end - x[along], face);
}

bool VekSectionFaces::MakeFace(const VekGroundInLimits::Loop& loop, bool isAlike, Face& face) const {
  face.isLeftInside[static_cast<size_t>(plane_)] = isAlike;
  double area = 0;
  Place last = loop.ways.back().run.to;
  for (const auto& way : loop.ways) {
    if (!(way.fixed < 0 ? AddBorder(way.run, face) : AddLimit(way, face))) return false;
    for (const Place& next : {way.run.from, way.run.to}) area += last[0] * next[1] - next[0] * last[1], last = next;
  }
  face.isHole = loop.isBorder && area < 0;
  return true;
}

// Goes on with a border that ends there, on the same line.
static void AddLine(const Run& run, std::vector<VekSectionBySigns::Line>& lines) {
  const size_t fixed = run.from[0] == run.to[0] ? 0 : 1;
  std::array<Place, 2> ends = {run.from, run.to};
  std::erase_if(lines, [&](const VekSectionBySigns::Line& line) {
    if (line.kind != VekSectionBySigns::Border) return false;
    const std::array<Place, 2> others = {line.places[0], line.places[1]};
    if (others[0][fixed] != ends[0][fixed] || others[1][fixed] != ends[0][fixed]) return false;
    for (const size_t i : {0, 1})
      for (const size_t k : {0, 1})
        if (ends[i] == others[k]) {
          ends[i] = others[1 - k];
          return true;
        }
    return false;
  });
  lines.push_back({VekSectionBySigns::Border, false, {ends[0], ends[1]}});
}

// Balls, pipes, cones and rings close, and the ground may go on behind their seams: there another face begins. False
// for ground with holes, and where it only adjoins the limits.
bool VekSectionFaces::MakeCurved(const std::vector<Run>& runs, std::vector<Face>& faces) const {
  const VekCutterMap map(*pair_->surface[plane_]);
  const bool isAlike = curves_.IsAlike(GetInside(runs[0]));
  std::array<Place, 2> limits;
  Place speed, last;
  for (const size_t k : {0, 1}) {
    const int i = onPlane_ + static_cast<int>(k);
    limits[0][k] = pair_->domain.GetMin(i), limits[1][k] = pair_->domain.GetMax(i), speed[k] = pair_->speed[i];
    last[k] = 0.5 * (limits[0][k] + limits[1][k]);
  }
  const auto evaluate = [&](const Place& at) {  // without leaps from one place to the next
    const Place on = map.GetParams(heights_.EvalPoint(at));
    for (const size_t k : {0, 1}) {
      const double period = map.GetPeriod(k);
      last[k] = period > 0 ? on[k] + period * std::round((last[k] - on[k]) / period) : on[k];
    }
    return last;
  };
  const Place start = evaluate(runs[0].from);
  Place low = start, high = start;
  double area = 0;
  for (const Run& run : runs) {
    area += run.from[0] * run.to[1] - run.to[0] * run.from[1];
    const size_t along = run.from[0] == run.to[0] ? 1 : 0;
    const double way = run.to[along] - run.from[along];
    constexpr int kInPatch = 4;
    const int steps = kInPatch * static_cast<int>(std::ceil(std::abs(way)));
    for (int i = 1; i <= steps; ++i) {
      Place at = run.from;
      at[along] += way * i / steps;
      const Place on = evaluate(at);
      for (const size_t k : {0, 1}) low[k] = std::min(low[k], on[k]), high[k] = std::max(high[k], on[k]);
    }
  }
  if (area < 0) return false;
  int turns[2][2] = {};  // of the limits that the ground comes into, for both parameters
  for (const size_t k : {0, 1})
    if (const double period = map.GetPeriod(k), near = pair_->resolution / speed[k]; period > 0) {
      const bool isClosed = std::abs(period - (limits[1][k] - limits[0][k])) <= near;
      const double beside = isClosed ? near : -near;  // what ends on a seam does not adjoin the next turn
      turns[k][0] = static_cast<int>(std::floor((low[k] + beside - limits[1][k]) / period)) + 1;
      turns[k][1] = static_cast<int>(std::ceil((high[k] - beside - limits[0][k]) / period)) - 1;
    }
  for (int i = turns[0][0]; i <= turns[0][1]; ++i)
    for (int j = turns[1][0]; j <= turns[1][1]; ++j) {
      const Place shift{i * map.GetPeriod(0), j * map.GetPeriod(1)};
      std::array<Place, 2> window;
      for (const size_t k : {0, 1})
        for (const size_t end : {0, 1}) window[end][k] = limits[end][k] * speed[k];
      last = start;
      VekGroundInLimits ground(window, pair_->resolution, isAlike, [&](const Place& at) {
        const Place on = evaluate(at);
        return Place{(on[0] - shift[0]) * speed[0], (on[1] - shift[1]) * speed[1]};
      });
      ground.AddBorder(runs);
      if (!ground.Cut() || !ground.GetAdjoining().empty() || !ground.GetTouches().empty()) return false;
      for (const auto& loop : ground.GetLoops())
        if (!MakeFace(loop, isAlike, faces.emplace_back())) return false;
    }
  return true;
}

bool VekSectionFaces::Make(std::vector<Face>& faces, std::vector<VekSectionBySigns::Line>& lines,
                           std::vector<Place>& touches) const {
  const VekCuttingSurface::Kind kind = heights_.GetCutter().GetKind();
  if (kind != VekCuttingSurface::Flat)
    return std::ranges::all_of(section_.GetLines(), [&](const VekSectionBySigns::Line& line) {
      return line.kind != VekSectionBySigns::RegionBorder ||
             (kind != VekCuttingSurface::Ball && MakeCurved(FindRuns(line), faces));
    });
  std::array<Place, 2> limits;
  for (const int d : {0, 1}) {
    const int k = onPlane_ + d;
    limits[0][static_cast<size_t>(d)] = pair_->domain.GetMin(k) * pair_->speed[k];
    limits[1][static_cast<size_t>(d)] = pair_->domain.GetMax(k) * pair_->speed[k];
  }
  const auto evaluate = [&](const Place& at) {
    double x[4];
    curves_.GetUnknowns(at, x);
    return Place{x[onPlane_] * pair_->speed[onPlane_], x[onPlane_ + 1] * pair_->speed[onPlane_ + 1]};
  };
  VekGroundInLimits grounds[2] = {{limits, pair_->resolution, false, evaluate},
                                  {limits, pair_->resolution, true, evaluate}};
  for (const auto& line : section_.GetLines()) {
    if (line.kind != VekSectionBySigns::RegionBorder) continue;
    const std::vector<Run> runs = FindRuns(line);
    grounds[curves_.IsAlike(GetInside(runs[0]))].AddBorder(runs);
  }
  for (const bool isAlike : {false, true}) {
    VekGroundInLimits& ground = grounds[isAlike];
    if (!ground.Cut()) return false;
    for (const auto& loop : ground.GetLoops())
      if (!MakeFace(loop, isAlike, faces.emplace_back())) return false;
    for (const auto& way : ground.GetAdjoining()) AddLine(way.run, lines);
    std::ranges::copy(ground.GetTouches(), std::back_inserter(touches));
  }
  return true;
}
