/*
 * Turns ground, where a surface lies in the cutting surface itself, into faces bounded by curves
 * on both. Make sorts the region borders by whether left means the same on both surfaces, and
 * hands them as runs to VekGroundInLimits, which cuts them with the limits of the plane. Each loop
 * that comes back becomes a face: ways on a border get straight curves on the surface, ways on a
 * limit are followed by a march. On the way there, parameters of the plane are multiplied by their
 * speeds, and swapped if the angle is the second one; MakeFace and AddLimit undo this.
 */
#include "VekSectionFaces.h"

#include <algorithm>
#include <cmath>

#include "VekCurveNode.h"
#include "VekFindPeak.h"
#include "VekFollowLine.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSectionCurves.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

using Place = VekHeightPatches::Place;
using Run = VekGroundInLimits::Run;

// Just beside it, as control points in one place may let the surface stand still there.
static Place GetMiddle(const Run& run) { return VekLerp(run.from, run.to, VekHeightPatches::kUneven); }

// A place of the ground beside its border.
static Place GetInside(const Run& run, double patches = 1e-3) {
  // Ground lies on the left of its border in the surface's parameters, so the step goes to the
  // left of the run. From (2, 3) to (2, 4) the first parameter is fixed and the second grows, so
  // with 1e-3 it becomes 1.999.
  Place inside = GetMiddle(run);
  const size_t fixed = run.from[0] == run.to[0] ? 0 : 1;
  inside[fixed] += (run.to[1 - fixed] > run.from[1 - fixed]) == (fixed == 0) ? -patches : patches;
  return inside;
}

// The four unknowns are two pairs, one for each surface: for plane 1, onPlane_ is 2 and onSurface_
// is 0. The section, its heights and the curves are kept as references and must outlive this
// object.
VekSectionFaces::VekSectionFaces(const std::shared_ptr<VekSurSurPair>& pair, int plane,
                                 const VekSectionBySigns& section, const VekSectionCurves& curves)
    : pair_(pair),
      plane_(plane),
      onPlane_(2 * plane),
      onSurface_(2 - 2 * plane),
      section_(section),
      heights_(section.GetHeights()),
      curves_(curves),
      map_(*pair->surface[plane], pair->FindShape(plane)) {}

// A place of a border that lies in a pole of the cutter.
std::optional<Place> VekSectionFaces::FindPole(const Place& from, const Place& to) const {
  const auto getPlace = [&](double share) { return VekLerp(from, to, share); };
  const auto getWay = [&](double share) { return map_.GetWayToPole(heights_.EvalPoint(getPlace(share))); };
  // A pole on this side can't be farther from its middle than the side is long, which spares most
  // searches.
  if (!map_.HasPoles() || getWay(0.5) > heights_.GetLengthOfSide(from, to)) return std::nullopt;
  const double share = VekFindPeak([&](double at) { return -getWay(at); }, 0, 1);
  if (getWay(share) > pair_->resolution) return std::nullopt;
  // An end is returned exactly as it was given, because FindRuns compares the pole with the ends
  // of its run to tell whether it has to divide it.
  for (const Place& end : {from, to})
    if (heights_.GetLength(getPlace(share), end) <= pair_->resolution) return end;
  return getPlace(share);
}

// From corner to corner, but for poles. Those of the cutter divide a border.
std::vector<Run> VekSectionFaces::FindRuns(const VekSectionBySigns::Line& border) const {
  // The border is closed: its last place repeats the first, so there is one side fewer than
  // places, and indices wrap around at n.
  const std::vector<Place>& x = border.places;
  const size_t n = x.size() - 1;
  const auto getFixed = [&](size_t i) { return x[i % n][0] == x[i % n + 1][0] ? 0 : 1; };
  // Starting at a corner keeps a straight stretch whole even if the list begins in its middle.
  size_t corner = 0;
  while (getFixed(corner) == getFixed(corner + n - 1)) ++corner;
  std::vector<Run> runs;
  // Neighbouring sides with the same fixed parameter become one run: (0,0), (1,0), (2,0), (2,1)
  // gives (0,0) to (2,0), then (2,0) to (2,1). A run's rank is its index in the result, also after
  // a pole has divided it.
  for (size_t i = corner, end; i < corner + n; i = end) {
    for (end = i + 1; end < corner + n && getFixed(end) == getFixed(i);) ++end;
    Run run{x[i % n], x[end % n], static_cast<int>(runs.size())};
    // Such a run is a point in space, as where control points coincide, and gives no edge. If that
    // holds for the whole border, the result is empty, and Make adds a touch instead.
    if (heights_.GetLengthOfSide(run.from, run.to) <= pair_->resolution) continue;
    for (size_t k = i; k < end; ++k)
      if (const std::optional<Place> pole = FindPole(x[k % n], x[k % n + 1]);
          pole && *pole != run.from && *pole != run.to) {
        runs.push_back({run.from, *pole, run.rank});
        run.from = *pole, ++run.rank;
      }
    runs.push_back(run);
  }
  return runs;
}

// Where a border comes to a seam, it may have been taken for its other side.
bool VekSectionFaces::LeapsOverSeam(VekSurSurResultCurve& edge) const {
  // Neighbouring points of a track lie close together, so a great step means a change to the other
  // end of the limits: with limits 0 and 10, a step of more than 4 counts.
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
  // On a flat cutter either test is enough: with resolution 0.001, speed 1 and 10 wanted, 9.995
  // passes as more than 99.9 percent, though 0.005 is missing. On others, no more than 3
  // resolutions may be missing.
  if ((!isFlat || std::abs(found) < kWhole * std::abs(wanted)) &&
      missing * pair_->speed[along] > kNear * pair_->resolution)
    return false;
  if (!isFlat && (!edge->ComputeConstructionData() || LeapsOverSeam(*edge))) return false;
  if (!isFlat && pair_->FindShape(1 - plane_)) VekMeasureGapOfArcs(*edge);
  // Edges and senses are parallel lists, so both grow here together. The sense is -1 where the
  // curve runs against the way around the loop; the curve itself is not turned.
  face.senses.push_back((found > 0) == (wanted > 0) ? 1 : -1);
  face.edges.push_back(std::move(edge));
  return true;
}

bool VekSectionFaces::AddBorder(const Run& run, Face& face) const {
  // Nothing to add is a success here: false would make the whole of Make fail.
  if (heights_.GetLengthOfSide(run.from, run.to) <= pair_->resolution) return true;
  const size_t along = run.from[0] == run.to[0] ? 1 : 0;
  return Add(curves_.MakeStraight(run.from, run.to, GetInside(run)), onSurface_ + static_cast<int>(along),
             heights_.GetParams(run.to)[along] - heights_.GetParams(run.from)[along], face);
}

// Adds the unknowns on the surface to those on the plane.
bool VekSectionFaces::FindOnSurface(double* x) const {
  // Reads the plane's pair of x, which must be set before, and writes only the other pair. False
  // if the point has no counterpart within the limits of the surface.
  const int side = 1 - plane_;
  VekSurParam there;
  if (!pair_->surface[side]->InvertPoint(pair_->EvalPoint(plane_, x), pair_->limits[side], there)) return false;
  there.GetParams(x[onSurface_], x[onSurface_ + 1]);
  return true;
}

bool VekSectionFaces::AddLimit(const VekGroundInLimits::Way& way, Face& face) const {
  // As onPlane_ is even, flipping the lowest bit gives the other parameter of the plane. The ways
  // are in lengths, so they are divided by the speeds to get unknowns.
  const int k = onPlane_ + way.fixed, along = k ^ 1;
  const double start = way.start[static_cast<size_t>(1 - way.fixed)] / pair_->speed[along],
               end = way.end[static_cast<size_t>(1 - way.fixed)] / pair_->speed[along];
  double x[4] = {};
  x[k] = way.start[static_cast<size_t>(way.fixed)] / pair_->speed[k],
  x[along] = std::lerp(start, end, VekHeightPatches::kUneven);  // a pole may lie in the middle
  // The march needs one point known on both surfaces; from there it goes both ways, up to low and
  // high.
  if (!FindOnSurface(x)) return false;
  const auto [low, high] = std::minmax(start, end);
  constexpr double kApart = 3;  // in resolutions
  // On shared ground there are no gaps to look for, only poles.
  const bool hasPoles = std::ranges::any_of(std::array{onSurface_, onSurface_ + 1}, [&](int d) {
    return pair_->IsPole(d, pair_->domain.GetMin(d)) || pair_->IsPole(d, pair_->domain.GetMax(d));
  });
  auto edge = VekFollowLine(pair_, k, x, {low, high}, VekIntersectionSurSurGen::CurveOnBorder,
                            hasPoles ? nullptr : &pair_->domain, kApart);
  if (!edge) return false;
  double ends[2][4];
  edge->GetExtremities(ends[0], ends[1]);
  // An end that is near neither end of the way, but in a pole of the surface, means that the march
  // stopped halfway. This edge is then dropped and the way is made anew in two parts that meet in
  // the pole.
  for (const double* const at : ends) {  // a pole of the surface divides it
    const double near = kApart * pair_->resolution / pair_->speed[along];
    if (std::min(std::abs(at[along] - start), std::abs(at[along] - end)) <= near ||
        !(pair_->IsPole(onSurface_, at[onSurface_]) || pair_->IsPole(onSurface_ + 1, at[onSurface_ + 1])))
      continue;
    VekGroundInLimits::Way first = way, next = way;
    const size_t d = static_cast<size_t>(1 - way.fixed);
    const double pole = map_.GetParams(pair_->EvalPoint(1 - plane_, at))[d], period = map_.GetPeriod(d);
    // The map gives the angle of the pole in one turn only, so it is moved to the turn nearest to
    // where the march ended: with period 10, pole 1 and end 11.02, it becomes 11.
    first.end[d] = next.start[d] =
        (period > 0 ? pole + period * std::round((at[along] - pole) / period) : pole) * pair_->speed[along];
    // First before next, so that edges stay in order around the loop.
    return AddLimit(first, face) && AddLimit(next, face);
  }
  return Add(std::move(edge), along, end - start, face);
}

bool VekSectionFaces::MakeFace(const VekGroundInLimits::Loop& loop, bool isAlike, Face& face) const {
  // Edges run with the ground on their left on the surface; on the plane that holds only where
  // both are alike.
  face.isLeftInside[static_cast<size_t>(plane_)] = isAlike;
  face.isHole = loop.isHole;
  for (auto way : loop.ways)
    if (way.fixed >= 0) {
      // DescribeGround has put the angle first, so for a cutter whose angle is the second
      // parameter the fixed index and both ends are swapped back.
      if (map_.GetAround() == 1) {
        way.fixed ^= 1;
        std::swap(way.start[0], way.start[1]), std::swap(way.end[0], way.end[1]);
      }
      if (!AddLimit(way, face)) return false;
    } else {
      // The border of a hole may run along a seam with ground on both sides of it; such parts
      // bound nothing.
      for (const Run& run : loop.isHole ? LeaveSeamOut(way.run) : std::vector{way.run})
        if (!AddBorder(run, face)) return false;
    }
  return true;
}

// The parts of a border at which the ground doesn't go on behind a seam.
std::vector<Run> VekSectionFaces::LeaveSeamOut(const Run& run) const {
  const size_t fixed = run.from[0] == run.to[0] ? 0 : 1, along = 1 - fixed;
  const double end = static_cast<double>(heights_.GetPieces(static_cast<int>(fixed)).size()), at = run.from[fixed];
  // Only runs on the first or last line of a closed parameter are divided; others come back whole.
  if (!heights_.IsClosed(static_cast<int>(fixed)) || (at != 0 && at != end)) return {run};
  std::vector<Run> parts;
  const double sense = run.to[along] > run.from[along] ? 1 : -1;
  for (Place from = run.from, to = from; from[along] != run.to[along]; from = to) {
    // Goes on to the next whole number in the direction of the run, since ground can change from
    // patch to patch. From 3 to 0.5 the sense is -1, and the steps end at 2, 1 and 0.5.
    to[along] = sense * std::min(std::floor(sense * from[along]) + 1, sense * run.to[along]);
    Place behind = GetMiddle({from, to, 0});
    // Half a patch within the other end of the parameter, which is the patch that adjoins this one
    // across the seam.
    behind[fixed] = at == 0 ? end - 0.5 : 0.5;
    if (section_.IsOnGround(behind)) continue;
    if (!parts.empty() && parts.back().to == from)
      parts.back().to = to;
    else
      parts.push_back({from, to, run.rank});
  }
  return parts;
}

// Goes on with a border that ends there, on the same line.
static void AddLine(const Run& run, std::vector<VekSectionBySigns::Line>& lines) {
  // The ends grow while the list is scanned, so later borders are compared with the line as
  // lengthened so far. A run from (2,0) to (2,3) takes in a border from (2,3) to (2,5), which is
  // erased, and (2,0) to (2,5) is added.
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

// Both functions keep a pointer to this object, so it must outlive the ground that uses them.
VekGroundInLimits::Ground VekSectionFaces::DescribeGround(const Place& speed, bool isAlike) const {
  const size_t turn = map_.GetAround();
  const auto evaluate = [this, speed, turn](const Place& at, const Run& run) {
    const VekMathPoint point = heights_.EvalPoint(at);
    const double wayToPole = map_.GetWayToPole(point);
    VekGroundInLimits::Node node{at, map_.GetParams(point), wayToPole <= pair_->resolution};
    if (node.isInPole) {
      // In a pole the angle is undefined, so the one in which the run leaves it is taken, from a
      // place slightly along the run.
      constexpr double kBeside = 1e-5;  // of the run
      const Place beside = VekLerp(at, GetMiddle(run), kBeside);
      node.on[turn] = map_.DeriveInPole({point, heights_.EvalPoint(beside) - point, {}}, true).at[turn];
    } else if (map_.HasPoles()) {
      // The true length around at this distance from the pole, as a share of the scaled period: at
      // distance 2, with a scaled period of 8 pi, it is 4 pi / 8 pi = 0.5.
      node.width = Vek2PI * wayToPole / (map_.GetPeriod(turn) * speed[turn]);
    }
    for (const size_t k : {0, 1}) node.on[k] *= speed[k];
    if (turn == 1) std::swap(node.on[0], node.on[1]);
    return node;
  };
  // The reverse of evaluate: swaps back, divides by the speeds and looks up the place on the
  // surface. Ground of the other orientation doesn't count, as it is cut on its own.
  const auto holds = [this, speed, isAlike, turn](const Place& on) {
    double x[4];
    for (const size_t k : {0, 1}) x[onPlane_ + static_cast<int>(k)] = on[k ^ turn] / speed[k];
    if (!FindOnSurface(x)) return false;
    const Place at = heights_.FindPlace({x[onSurface_], x[onSurface_ + 1]});
    return section_.IsOnGround(at) && curves_.IsAlike(at) == isAlike;
  };
  return {evaluate, holds};
}

bool VekSectionFaces::Make(std::vector<Face>& faces, std::vector<VekSectionBySigns::Line>& lines,
                           std::vector<Place>& touches) const {
  // The window has the same scaling and order as the nodes of DescribeGround; the two must change
  // together.
  VekGroundInLimits::Window window;
  Place speed;
  const size_t turn = map_.GetAround();  // there, an angle is the first parameter
  for (const int d : {0, 1}) {
    const int k = onPlane_ + d;
    const size_t i = static_cast<size_t>(d), role = i ^ turn;
    speed[i] = pair_->speed[k], window.periods[role] = map_.GetPeriod(i) * speed[i];
    const double limits[] = {pair_->domain.GetMin(k), pair_->domain.GetMax(k)};
    for (const size_t end : {0, 1}) {
      window.limits[end][role] = limits[end] * speed[i];
      if (role == 1) window.arePoles[end] = pair_->IsPole(k, limits[end]);
    }
  }
  // Indexed by isAlike. Swapping the parameters mirrors the plane, so the third argument changes
  // with turn as well as with the orientation.
  VekGroundInLimits grounds[2] = {{window, pair_->resolution, turn == 1, DescribeGround(speed, false)},
                                  {window, pair_->resolution, turn == 0, DescribeGround(speed, true)}};
  bool areGiven[2] = {};
  for (const auto& line : section_.GetLines()) {
    if (line.kind != VekSectionBySigns::RegionBorder) continue;
    const std::vector<Run> runs = FindRuns(line);
    if (runs.empty()) {  // control points in one place have made a point of it
      touches.push_back(line.places[0]);
      continue;
    }
    // Slim patches at the end of ground may belong to a bend.
    Run widest{};
    // The orientation is read in the middle of the patch with the greatest area along the border,
    // measured as length times width, and then holds for the whole border.
    double most = -1;
    for (size_t i = 1; i < line.places.size(); ++i) {
      const Run side{line.places[i - 1], line.places[i], 0};
      const double area =
          heights_.GetLength(side.from, side.to) * heights_.GetLength(GetMiddle(side), GetInside(side, 1));
      if (area > most) most = area, widest = side;
    }
    const bool isAlike = curves_.IsAlike(GetInside(widest, 0.5));
    grounds[isAlike].AddBorder(runs), areGiven[isAlike] = true;
  }
  for (const bool isAlike : {false, true}) {
    VekGroundInLimits& ground = grounds[isAlike];
    if (!areGiven[isAlike]) continue;
    // On false, faces and touches that were added before stay in the lists, possibly with a face
    // that has only some of its edges.
    if (!ground.Cut()) return false;
    for (const auto& loop : ground.GetLoops())
      if (!MakeFace(loop, isAlike, faces.emplace_back())) return false;
    for (const auto& way : ground.GetAdjoining())
      for (const Run& run : LeaveSeamOut(way.run)) AddLine(run, lines);
    for (const auto& touch : ground.GetTouches()) touches.push_back(touch.at);
  }
  return true;
}
