#include "VekSectionCurves.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>

#include "VekBisect.h"
#include "VekCurveNode.h"
#include "VekFollowLine.h"
#include "VekMarchToPoles.h"
#include "VekMathHermite.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekPlane.h"
#include "VekSurSurPair.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

using Place = VekHeightPatches::Place;

// The parameter that is constant along a chord on a line between patches; -1 elsewhere.
static int GetLine(const std::vector<Place>& places, size_t i) {
  for (const size_t d : {0, 1})
    if (places[i][d] == places[i + 1][d] && places[i][d] == std::floor(places[i][d])) return static_cast<int>(d);
  return -1;
}

VekSectionCurves::VekSectionCurves(const std::shared_ptr<VekSurSurPair>& pair, int cutter,
                                   const VekSectionBySigns& section)
    : pair_(pair),
      cutter_(cutter),
      onCutter_(2 * cutter),
      onSurface_(2 - 2 * cutter),
      surface_(*pair->surface[1 - cutter]),
      heights_(section.GetHeights()),
      creases_{&section.GetCreases(0), &section.GetCreases(1)},
      limits_(*pair, cutter, heights_) {
  for (int k = 0; k < 4 && !section.GetLines().empty(); ++k) {
    const auto& pieces = heights_.GetPieces(k / 2);
    if (pair->IsPole(onSurface_ + k / 2, k % 2 == 0 ? pieces.front().low : pieces.back().high))
      poles_.push_back({k / 2, k % 2 == 0 ? 0 : static_cast<double>(pieces.size())});
  }
}

// What lies a hair outside of a NURBS surface that cuts is brought to its border. `touches`: a line that touches the
// border there stays where it is, up to the resolution, as it would turn sharply if it kept to that.
Place VekSectionCurves::KeepOnCutter(Place params, const std::array<bool, 2>& touches) const {
  if (pair_->FindShape(cutter_))
    for (const int d : {0, 1}) {
      const double low = pair_->domain.GetMin(onCutter_ + d), high = pair_->domain.GetMax(onCutter_ + d),
                   near = 3 * pair_->resolution / pair_->speed[onCutter_ + d];
      double& x = params[static_cast<size_t>(d)];
      const double room = touches[static_cast<size_t>(d)] ? near / 3 : 0;
      if (x > low - near && x < high + near) x = std::clamp(x, low - room, high + room);
      for (const VekCrease& crease : pair_->creases)  // where a curve ends
        if (crease.k == onCutter_ + d && std::abs(x - crease.value) * pair_->speed[crease.k] <= pair_->exact)
          x = crease.value;
    }
  return params;
}

std::vector<std::array<double, 4>> VekSectionCurves::GetUnknownsAlong(const std::vector<Place>& places) const {
  const std::vector<Place> params = limits_.GetParams(places);
  std::vector<std::array<double, 4>> unknowns(places.size());
  // The last place may lie on a seam. There a border ends the line only if that crosses it.
  const auto touches = [&](size_t i, size_t d) {
    constexpr double kMostSine = 0.1;
    if (i > 0 && i + 1 < places.size()) return true;
    const Place &end = params[i], &next = params[i > 0 ? i - 1 : std::min(i + 1, places.size() - 1)];
    const double* const speed = pair_->speed + onCutter_;
    return std::abs(next[d] - end[d]) * speed[d] < kMostSine * std::abs(next[1 - d] - end[1 - d]) * speed[1 - d];
  };
  for (size_t i = 0; i < places.size(); ++i) {
    std::ranges::copy(heights_.GetParams(places[i]), &unknowns[i][static_cast<size_t>(onSurface_)]);
    std::ranges::copy(KeepOnCutter(params[i], {touches(i, 0), touches(i, 1)}),
                      &unknowns[i][static_cast<size_t>(onCutter_)]);
  }
  return unknowns;
}

// Whether what lies on the left in the parameters of the surface lies there on the cutter, too.
bool VekSectionCurves::IsAlike(const Place& at) const {
  const std::array<double, 4> x = GetUnknowns(at);
  VekMathVector d[2][2];
  for (const int side : {0, 1})
    pair_->surface[side]->EvalFirstDeriv(pair_->CreateParam(side, x.data()), d[side][0], d[side][1]);
  return (d[0][0] ^ d[0][1]) * (d[1][0] ^ d[1][1]) > 0;
}

// --- Parts of lines

// Leads a line from its last place into a pole. There any longitude is a place of the line, so it ends with the one
// with which it arrives.
void VekSectionCurves::Arrive(const Pole& at, bool isContact, std::vector<Place>& part) const {
  const size_t pole = static_cast<size_t>(at.parameter);
  const auto getLength = [&](const Place& x) { return heights_.GetLength(x, at.GetFoot(x)); };
  Place way{};
  way[pole] = 1;
  constexpr double kBeside = 0.05, kFar = 200, kMost = 0.1;  // of the way; in resolutions; of that of a short line
  const double far =
      std::min(kFar * pair_->resolution, kMost * getLength(*std::ranges::max_element(part, {}, getLength)));
  while (part.size() > 1 && getLength(part.back()) < far) part.pop_back();
  const Place from = part.back();
  const double length = getLength(from), beside = std::min(std::max(kBeside, far / length), 0.5);
  Place near[2], end = at.GetFoot(from);
  for (const size_t i : {1, 0}) {
    near[i] = VekLerp(end, i == 1 ? from : near[1], i == 1 ? 2 * beside : 0.5);
    if (isContact || !heights_.MoveToPlane(near[i], way, length)) return part.push_back(end);  // sides show no contact
  }
  const double share = (at.value - near[0][pole]) / (near[0][pole] - near[1][pole]);
  end[1 - pole] = std::clamp(std::lerp(near[0][1 - pole], near[1][1 - pole], -share), 0.,
                             static_cast<double>(heights_.GetPieces(static_cast<int>(1 - pole)).size()));
  if (near[0] != from) part.push_back(near[0]);
  part.push_back(end);
}

VekSectionCurves::Pole VekSectionCurves::FindPole(const Place& x, double near) const {
  const auto at = std::ranges::find_if(poles_, [&](const Pole& pole) {
    const size_t size = heights_.GetPieces(pole.parameter).size();
    return 2 * std::abs(x[static_cast<size_t>(pole.parameter)] - pole.value) <= static_cast<double>(size) &&
           heights_.GetLength(x, pole.GetFoot(x)) <= near;
  });
  return at == poles_.end() ? Pole() : *at;
}

VekSectionCurves::Parts VekSectionCurves::CutAtPoles(const std::vector<Place>& places, bool isContact) const {
  Parts parts;
  std::vector<Place> part;
  Pole before;
  const auto finish = [&](const Pole& behind) {
    // Past a pole that the line misses by less than can be seen, it may sway.
    const bool sways = before.parameter >= 0 && before == behind && std::ranges::all_of(part, [&](const Place& x) {
                         return heights_.GetLength(x, part[0]) <= heights_.GetNarrow();
                       });
    if (!part.empty() && !sways) {
      if (behind.parameter >= 0) Arrive(behind, isContact, part);
      std::reverse(part.begin(), part.end());
      if (before.parameter >= 0) Arrive(before, isContact, part);
      parts.emplace_back(part.rbegin(), part.rend());
    }
    part.clear(), before = behind;
  };
  for (size_t i = 0; i < places.size(); ++i) {
    const Pole pole = FindPole(places[i], 0.5 * pair_->resolution);
    const bool isAcross = pole.parameter >= 0 && i > 0 && part.empty() && pole != before;  // from pole to pole
    if (pole.parameter < 0 || isAcross) part.push_back(VekLerp(places[i], places[i - isAcross], 0.5));
    if (pole.parameter >= 0) finish(pole);
  }
  finish({});
  if (parts.empty()) parts = {{places[0]}};  // all of it lies in one
  return parts;
}

// What runs along a border or a crease is not cut by those that it crosses.
VekSectionCurves::Parts VekSectionCurves::CutAtCreases(const std::vector<Place>& places) const {
  if (places.size() < 2 || (creases_[0]->empty() && creases_[1]->empty())) return {places};
  Parts parts;
  std::array<long, 2> last{-1, -1};
  for (size_t i = 0; i + 1 < places.size(); ++i) {
    const Place middle = VekLerp(places[i], places[i + 1], 0.5);
    std::array<long, 2> sheet;  // between two creases, or along one
    Place ends[2] = {places[i], places[i + 1]};
    const int line = GetLine(places, i);
    const bool runsAlong =
        line >= 0 &&
        (heights_.IsOnBorder(middle) || std::ranges::binary_search(*creases_[line], middle[static_cast<size_t>(line)]));
    for (const size_t d : {0, 1}) {
      const std::vector<double>& creases = *creases_[d];
      const auto [first, next] = std::equal_range(creases.begin(), creases.end(), middle[d]);
      sheet[d] = (first - creases.begin()) + (next - creases.begin());
      if (runsAlong && d != static_cast<size_t>(line)) {
        sheet[d] = -1;
        continue;
      }
      for (Place& end : ends)
        if (first == next && next != creases.end() && end[d] >= *next) end[d] = std::nextafter(*next, 0);
    }
    if (sheet != last) parts.push_back({ends[0]}), last = sheet;
    parts.back().push_back(ends[1]);
  }
  return parts;
}

// Where the cutter is a wall of a folded surface, its limits are creases, too: a line that touches one is cut there.
VekSectionCurves::Parts VekSectionCurves::CutAtFolds(const std::vector<Place>& places, bool isContact) const {
  Parts parts = CutAtCreases(places);
  if (isContact || !pair_->CutsAtFolds()) return parts;
  Parts divided;
  for (const std::vector<Place>& part : parts)
    std::ranges::move(part.size() > 1 ? limits_.DivideAtTouches(part) : Parts{part}, std::back_inserter(divided));
  return divided;
}

// Whether a line begins where it only touches such a fold. There it may lie a hair behind that, where a track finds
// nothing.
bool VekSectionCurves::TouchesFold(const Place& end, const Place& next) const {
  constexpr double kAlong = 0.1;  // a sine
  if (!pair_->CutsAtFolds()) return false;
  const std::vector<Place> on = limits_.GetParams({end, next});
  const double length = heights_.GetLength(end, next);
  return std::ranges::any_of(std::array{0, 1}, [&](int d) {
    const size_t k = static_cast<size_t>(d);
    const double low = pair_->domain.GetMin(onCutter_ + d), high = pair_->domain.GetMax(onCutter_ + d),
                 speed = pair_->speed[onCutter_ + d];
    return std::min(on[0][k] - low, high - on[0][k]) * speed <= heights_.GetHair() &&
           std::abs(on[1][k] - on[0][k]) * speed <= kAlong * length;
  });
}

// Leaves out places that lie close together, as on the sides of small cells, unless the line turns there.
std::vector<Place> VekSectionCurves::Thin(const std::vector<Place>& places) const {
  std::vector<double> ways = {0};
  std::vector<VekMathPoint> points = {heights_.EvalPoint(places[0])};
  for (size_t i = 1; i < places.size(); ++i) {
    points.push_back(heights_.EvalPoint(places[i]));
    ways.push_back(ways.back() + MeasureStep(points[i - 1].DistanceTo(points[i]), heights_.GetParams(places[i - 1]),
                                             heights_.GetParams(places[i])));
  }
  constexpr double kLeast = 0.02, kNear = 100;  // of the length; in resolutions
  const double least = std::min(kLeast * ways.back(), kNear * pair_->resolution);
  const bool hasPoles = limits_.GetMap().HasPoles();
  const std::vector<Place> onCutter = hasPoles ? limits_.GetParams(places) : places;
  std::vector<Place> kept = {places[0]};
  size_t last = 0;
  const auto turns = [&](size_t i) {
    constexpr double kShort = 5, kStraight = 0.98;  // in resolutions; a cosine
    const VekMathVector before = points[i] - points[last], after = points[i + 1] - points[i];
    return std::min(ways[i] - ways[last], ways[i + 1] - ways[i]) >= kShort * pair_->resolution &&
           before * after < kStraight * before.Norm() * after.Norm();
  };
  const auto turnsAroundPole = [&](size_t i) {
    constexpr double kFar = 0.02;  // pieces
    const auto isFar = [&](const Place& x) {
      return std::max(std::abs(places[i][0] - x[0]), std::abs(places[i][1] - x[1])) > kFar;
    };
    if (isFar(kept.back()) && isFar(places.back()) && FindPole(places[i], 3 * kNear * pair_->resolution).parameter >= 0)
      return true;
    const size_t turn = limits_.GetMap().GetAround();
    return hasPoles && limits_.GetMap().GetWayToPole(points[i]) <= 3 * kNear * pair_->resolution &&
           std::abs(onCutter[i][turn] - onCutter[last][turn]) > kFar * limits_.GetMap().GetPeriod(turn);
  };
  const auto leavesSide = [&](size_t i) {  // between two places on that
    return GetLine({kept.back(), places[i + 1]}, 0) >= 0 && GetLine(places, i) < 0;
  };
  for (size_t i = 1; i + 1 < places.size(); ++i)
    if ((ways[i] - ways[last] >= least && ways.back() - ways[i] >= least) || turns(i) || turnsAroundPole(i) ||
        leavesSide(i))
      kept.push_back(places[i]), last = i;
  if (ways.back() > 0) kept.push_back(places.back());
  return kept;
}

// Whether a curved cutter misses a crossing, in which the line ends, by so little that it counts. The true section
// turns aside there, on a way that is much longer than the gap.
bool VekSectionCurves::MissesCrossing(const Place& end) const {
  constexpr double kFlat = 1e-3, kExact = 1e-7;  // a sine; in resolutions: that is rounding
  const double miss = std::abs(heights_.Eval(end));
  return heights_.GetCutter().GetKind() != VekCuttingSurface::Flat && miss > kExact * pair_->resolution &&
         miss <= heights_.GetCrossed() && GetSine(end) <= kFlat;
}

// Leaves out the places at the start of a line at which the section turns aside.
void VekSectionCurves::LeaveTurns(std::vector<Place>& places) const {
  constexpr double kMost = 0.05;  // of its own bend: so much more it may bend
  if (!MissesCrossing(places[0])) return;
  const auto turns = [&, miss = std::abs(heights_.Eval(places[0]))](const Place& next) {
    const double sine = GetSine(next);
    return miss > kMost * sine * sine * heights_.GetLength(places[0], next);
  };
  places.erase(places.begin() + 1, std::find_if_not(places.begin() + 1, places.end() - 1, turns));
}

// How many places at the start of a line lie beside a crossing with another one. Slopes tell little there, but soon the
// surface passes the cutter clearly.
size_t VekSectionCurves::CountBesideCrossing(const std::vector<Place>& places) const {
  constexpr double kLeastSine = 1e-4, kClear = 1e-3, kBeside = 0.005;  // the latter of the line
  if (places.size() < 3 || GetSine(places[0]) > kLeastSine) return 0;
  double length = 0, way = 0;
  for (size_t i = 1; i < places.size(); ++i) length += heights_.GetLength(places[i - 1], places[i]);
  size_t next = 1;
  while (next + 2 < places.size() && (way += heights_.GetLength(places[next - 1], places[next])) < kBeside * length)
    ++next;
  return GetSine(places[next]) < kClear ? 0 : next;
}

// Of the angle between the surfaces.
double VekSectionCurves::GetSine(const Place& at) const {
  const Place uv = heights_.GetParams(at);
  VekMathVector u, v;
  surface_.EvalFirstDeriv(surface_.CreateParam(uv[0], uv[1]), u, v);
  const VekMathVector across = u ^ v;
  const double area = across.Norm();
  return area > 0 ? (across ^ heights_.GetCutter().GetNormal(heights_.EvalPoint(at))).Norm() / area : 1;
}

// Turns the way of a line to the nearest one in which a branch leaves the place. False where none does.
bool VekSectionCurves::TurnToBranch(const double* x, double* way) const {
  constexpr double kLeastCosine = 0.99;
  int count = 0;
  double tangents[3 * 4], most = kLeastCosine;
  if (pair_->system->EvalTangents(x, count, tangents, 1) != VekMathOK ||
      pair_->system->GetLastSingularPointClassification() != VekFunctionIntersectionSurSur::TwoTangents)
    return false;  // on level ground, rounding would tell some
  double found[4];
  for (int i = 0; i < count; ++i) {
    const double* const tangent = tangents + 4 * i;
    const double cosine = pair_->ComputeCosine(tangent, way);
    if (std::abs(cosine) <= most) continue;
    most = std::abs(cosine);
    for (int k = 0; k < 4; ++k) found[k] = std::copysign(1, cosine) * tangent[k];
  }
  if (most > kLeastCosine) std::copy_n(found, 4, way);
  return most > kLeastCosine;
}

// Whether a line turns between two places by more than its chord shows, as over an edge that is rounded within less
// than the resolution.
bool VekSectionCurves::TurnsBetween(const double* from, const double* out, const double* to, const double* in) const {
  constexpr double kLeastCosine = 0.95;
  const double chord[4] = {to[0] - from[0], to[1] - from[1], to[2] - from[2], to[3] - from[3]};
  return std::min(pair_->ComputeCosine(chord, out), pair_->ComputeCosine(chord, in)) < kLeastCosine;
}

// The place in the middle between two others that are far enough apart. Where a line turns back beside itself, what is
// found there may lie elsewhere on it.
std::optional<Place> VekSectionCurves::FindBetween(const Place& from, const Place& to) const {
  const Place a = heights_.GetParams(from), b = heights_.GetParams(to);
  const double length = heights_.GetLength(from, to);
  const double level = heights_.GetLevelBetween(from, to, 0.5);
  Place x = heights_.FindPlace(VekLerp(a, b, 0.5));
  if (length <= pair_->resolution || !heights_.MoveToPlane(x, heights_.GetWay(from, to, x), 0.5 * length, level))
    return std::nullopt;
  const Place at = heights_.GetParams(x);
  const auto getWay = [&](const Place& end) { return std::hypot(end[0] - at[0], end[1] - at[1]); };
  constexpr double kMost = 0.9;  // of the chord: both parts are shorter
  return std::max(getWay(a), getWay(b)) < kMost * std::hypot(b[0] - a[0], b[1] - a[1]) ? std::optional(x)
                                                                                       : std::nullopt;
}

// Places are found by the shape that a cutting NURBS surface nearly is. Arcs keep much closer to both surfaces than
// that shape does, and pass over all places of a track: so these must lie on the surfaces themselves. An end stays on
// the line between patches that cuts the curve there; of two seams that are meant to be one, on the one that comes
// first.
void VekSectionCurves::BringToBoth(const double* way, bool isEnd, double* x) const {
  const auto bring = [&](const double* normal, double level) {
    double found[4], step[4];
    std::copy_n(x, 4, found);
    VekMathIntervalND domain = pair_->domain;
    for (int k = onCutter_; k < onCutter_ + 2; ++k) {
      const double room = pair_->resolution / pair_->speed[k];
      domain.SetMin(k, domain.GetMin(k) - room), domain.SetMax(k, domain.GetMax(k) + room);
    }
    if (pair_->system->SolveOnHyperPlane(domain, normal, -level, found) != VekMathOK) return false;
    for (int k = 0; k < 4; ++k) step[k] = found[k] - x[k];
    if (pair_->ComputeLength(step) > pair_->resolution) return false;
    std::copy_n(found, 4, x);
    return true;
  };
  // A line between patches, or else a border beside which the place lies: the curve may end there.
  const auto findLine = [&](int k) -> std::optional<double> {
    const std::vector<double>& lines = pair_->FindBreaks(k);
    const auto isNear = [&](double line, double length) { return std::abs(line - x[k]) * pair_->speed[k] <= length; };
    if (std::ranges::any_of(lines, [&](double line) { return isNear(line, pair_->exact); })) return x[k];
    for (const double border : {pair_->domain.GetMin(k), pair_->domain.GetMax(k)})
      if (isNear(border, pair_->resolution)) return border;
    return std::nullopt;
  };
  constexpr double kAcross = 0.1;  // of the way
  double normal[4], level = 0;
  for (int k = 0; k < 4 && isEnd; ++k) {
    if (std::abs(way[k]) * pair_->speed[k] < kAcross * pair_->ComputeLength(way)) continue;
    const std::optional<double> line = findLine(k);
    for (int i = 0; i < 4; ++i) normal[i] = i == k;
    if (line && bring(normal, *line)) return void(x[k] = *line);
  }
  for (int k = 0; k < 4; ++k) normal[k] = way[k] * pair_->speed[k] * pair_->speed[k], level += normal[k] * x[k];
  bring(normal, level);
}

// A track as a march leaves it; its arcs are made when somebody asks for them. Null where the surface passes so flatly
// that its slopes don't show the way.
std::unique_ptr<VekSurSurResultCurve> VekSectionCurves::MakeClear(std::vector<Place> places) const {
  constexpr double kLeastSine = 1e-4, kLeastBesideCrossing = 1e-7, kStill = 1e-9;
  // Beside ground that is not quite in the plane, arcs leave the places the farther the flatter it is.
  const double clear = 0.1 * std::abs(heights_.GetLift()) / pair_->resolution;
  const bool isFlat = heights_.GetCutter().GetKind() == VekCuttingSurface::Flat;
  // The arcs of a NURBS surface that cuts follow it, not the shape by which the places were found: beside a crease or a
  // border there may be none.
  bool isDoubtful = pair_->FindShape(cutter_) != nullptr;
  std::vector<int> edges;  // places behind those that are rounded within the resolution
  int behindTip = -1;      // the next place behind a tip, where arcs may run back
  double last[4] = {};     // the way from the place before
  // Whether a line turns on a way much shorter than there are between other places: at a tip or an edge.
  const auto turnsSharply = [&](size_t i) {
    constexpr double kShort = 0.2;
    double length = 0;
    for (size_t k = 1; k < places.size(); ++k) length += heights_.GetLength(places[k - 1], places[k]);
    return heights_.GetLength(places[i - 1], places[i]) * static_cast<double>(places.size() - 1) < kShort * length;
  };
  const auto isBesideCrossing = [&](size_t i) {
    return i < CountBesideCrossing(places) ||
           places.size() - i <= CountBesideCrossing({places.rbegin(), places.rend()});
  };
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  auto unknowns = GetUnknownsAlong(places);
  const auto goOn = [&](size_t i, double* way) {  // as between the places around
    const auto &before = unknowns[i > 0 ? i - 1 : 0], &after = unknowns[std::min(i + 1, places.size() - 1)];
    for (size_t k = 0; k < 4; ++k) way[k] = after[k] - before[k];
  };
  for (size_t i = 0; i < places.size(); ++i) {
    const Place uv = heights_.GetParams(places[i]);
    VekSurEvalLocal local;
    surface_.Eval(surface_.CreateParam(uv[0], uv[1]), VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv,
                  local);
    VekMathPoint at;
    VekMathVector d[2];
    local.GetPoint(at), local.GetFirstDeriv(d[0], d[1]);
    const VekCuttingSurface& cutter = heights_.GetCutter();
    const bool isInPole = limits_.IsInPole(at);
    const VekMathVector normal =
        isInPole ? cutter.GetNormalInPole(at, heights_.EvalPoint(places[i > 0 ? i - 1 : 1]) - at, d[0] ^ d[1])
                 : cutter.GetNormal(at);
    const double g[2] = {d[0] * normal, d[1] * normal};
    const VekMathVector along = d[1] * g[0] - d[0] * g[1];
    const double speed = std::max(d[0] * d[0], d[1] * d[1]);
    double length = along.Norm(), area = (d[0] ^ d[1]).Norm();
    double *const x = unknowns[i].data(), way[4], square = 0;
    const bool isStill = area <= kStill * speed || speed == 0,  // in a pole, or where control points lie in one place
        isCorner = isStill && FindPole(places[i], 0).parameter < 0;
    // Elsewhere than in a pole, a line stands still in space, but not in the parameters.
    if (isCorner) length = std::hypot(g[0], g[1]), area = std::sqrt(speed);
    goOn(i, way);
    const auto turnInPole = [&](const Place& params) {
      const size_t turn = limits_.GetMap().GetAround();
      double& angle = x[static_cast<size_t>(onCutter_) + turn];
      Place near{};
      near[turn] = angle, angle = limits_.Unroll(params, near)[turn];
    };
    if (isStill && !isCorner &&
        isInPole) {  // both poles lie in one place: it leaves that along a meridian of the surface
      const VekMathVector out = d[0] * way[onSurface_] + d[1] * way[onSurface_ + 1];
      turnInPole(limits_.GetMap().DeriveInPole({at, out, {}}, i == 0).at);
      goOn(i, way);
    }
    isDoubtful |= isCorner || (isInPole && cutter.GetKind() == VekCuttingSurface::Cone) ||
                  (!isFlat && isStill);  // there an angle is no length
    if (!isStill || (isCorner && length > kLeastSine * area)) {
      if (length < clear * area) return nullptr;
      const bool isClear = length > kLeastSine * area;
      if (!isClear && !isBesideCrossing(i)) return nullptr;
      if (!isClear && !(length > kLeastBesideCrossing * area)) {
        constexpr double kInside = 1e-6;  // of the way: where a contact ends, another patch may begin
        double beside[4];
        for (int k = 0; k < 4; ++k) beside[k] = x[k] + (i == 0 ? kInside : -kInside) * way[k];
        if (!TurnToBranch(x, way) && !TurnToBranch(beside, way)) return nullptr;
        track->AddPointWithVector(x, way);
        continue;
      }
      // Judged by lengths, as the units of the parameters may differ by far. Beside a fold, the way in space turns
      // back.
      const double squares[2] = {isCorner ? 1 : d[0] * d[0], isCorner ? 1 : d[1] * d[1]};
      const double forth = g[0] * way[onSurface_ + 1] * squares[1] - g[1] * way[onSurface_] * squares[0];
      const double sense = forth < 0 ? -1 : 1;
      way[onSurface_] = -sense * g[1] / length, way[onSurface_ + 1] = sense * g[0] / length;
      VekCutterMap::Motion motion{at, along * (sense / length), {}};
      if (isInPole) {                     // how fast the angle changes there depends on the way in which the line bends
        constexpr double kInside = 1e-6;  // of the way: the pole may lie where another patch begins
        const Place beside = heights_.GetParams(VekLerp(places[i], places[i > 0 ? i - 1 : 1], kInside));
        VekMathVector dd[3];
        surface_.EvalSecondDeriv(surface_.CreateParam(beside[0], beside[1]), dd[0], dd[1], dd[2]);
        const double a = way[onSurface_], b = way[onSurface_ + 1], radius = cutter.GetRadius();
        const VekMathVector own = (d[0] ^ d[1]) * (1 / area),
                            bend = dd[0] * (a * a) + dd[1] * (2 * a * b) + dd[2] * (b * b);
        motion.bend = ((normal ^ motion.way) * (bend * own) + (motion.way ^ own) * (radius > 0 ? -1 / radius : 0)) *
                      (1 / ((own ^ normal) * motion.way));
        const VekCutterMap::Jet jet = limits_.GetMap().DeriveInPole(motion, i == 0);
        turnInPole(jet.at);
        std::ranges::copy(jet.way, way + onCutter_);
      } else {
        std::ranges::copy(limits_.GetMap().Derive(motion, i > 0 && i + 1 == places.size()).way, way + onCutter_);
      }
    }
    for (const double c : way) square += c * c;
    for (double& c : way) c /= std::sqrt(square);
    if (i > 0 && TurnsBetween(unknowns[i - 1].data(), last, x, way)) {
      if (const std::optional<Place> between = FindBetween(places[i - 1], places[i])) {
        if (behindTip < 0 && turnsSharply(i)) behindTip = static_cast<int>(i);
        behindTip += behindTip >= 0;
        std::array<double, 4> next = unknowns[i - 1];
        const Place near{next[static_cast<size_t>(onCutter_)], next[static_cast<size_t>(onCutter_) + 1]};
        std::ranges::copy(limits_.GetParams(heights_.EvalPoint(*between), near), next.begin() + onCutter_);
        std::ranges::copy(heights_.GetParams(*between), next.begin() + onSurface_);
        places.insert(places.begin() + static_cast<long>(i), *between);
        unknowns.insert(unknowns.begin() + static_cast<long>(i--), next);
        continue;
      }
      edges.push_back(static_cast<int>(i)), behindTip = -1;
    }
    // Arcs are looked for within the limits only: those of a line that runs along a seam may lie a hair behind it.
    const bool isInner = i > 0 && i + 1 < places.size();
    isDoubtful |=
        behindTip == static_cast<int>(i) || (isInner && !pair_->IsInside(onCutter_ / 2, x, -heights_.GetHair()));
    std::copy_n(way, 4, last);
    if (pair_->FindShape(cutter_) && !isStill && !isInPole) BringToBoth(way, !isInner, x);
    track->AddPointWithVector(x, way);
  }
  VekTurnPoleEnds(*pair_, pair_->domain, *track);
  const auto make = [&](std::unique_ptr<VekMathSetOfPointsND> part) {
    auto curve = std::make_unique<VekSurSurResultCurve>(pair_, std::move(part), VekIntersectionSurSurGen::CurveMarched);
    if (!pair_->creases.empty()) {  // that inside which it runs: an end may lie in the next one, too
      const auto &before = unknowns[(places.size() - 1) / 2], &behind = unknowns[places.size() / 2];
      double middle[4];
      for (size_t k = 0; k < 4; ++k) middle[k] = std::midpoint(before[k], behind[k]);
      curve->SetSmoothPart(pair_->GetSmoothPart(middle));
    }
    return curve;
  };
  const auto isClose = [&](int at) {
    constexpr int kAround = 2;
    auto part = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
    for (int i = std::max(at - kAround, 0); i < std::min(at + kAround, track->GetNumberOfPoints()); ++i)
      track->GetVector(i, last), part->AddPointWithVector((*track)[i], last);
    return HasCloseArcs(*make(std::move(part)));
  };
  isDoubtful = isDoubtful || !std::ranges::all_of(edges, isClose);
  auto curve = make(std::move(track));
  return isDoubtful && !HasCloseArcs(*curve) ? nullptr : std::move(curve);
}

// Whether a curve has arcs, and they keep to both surfaces: where these hardly part, slopes may lead them astray.
bool VekSectionCurves::HasCloseArcs(VekSurSurResultCurve& curve, double most, bool mayTurnBack) const {
  if (!curve.ComputeConstructionData()) return false;
  const VekMathSetOfPointsND* const params = curve.GetConstructionParams();
  if (!params) return true;  // it is a line or a circle
  const VekMathSetOfPointsND &points = *curve.GetConstructionPoints(),
                             &first = *curve.GetConstructionFirstDerivatives(),
                             &second = *curve.GetConstructionSecondDerivatives();
  std::array<double, 4> x[3];  // the last places
  for (auto& place : x) std::copy_n(points[0], 4, place.begin());
  // Arcs may run back where the speed of the parameters changes. On flat ground, that tells nothing, and where the
  // surface folds, a curve turns back in space alone.
  const auto runsBack = [&] {
    constexpr double kBack = -0.9, kClear = 0.05;  // a cosine; a sine
    double ways[2][4];
    for (size_t k = 0; k < 4; ++k) ways[0][k] = x[1][k] - x[0][k], ways[1][k] = x[2][k] - x[1][k];
    if (!(pair_->ComputeCosine(ways[0], ways[1]) < 0)) return false;
    const VekMathPoint at = pair_->EvalPoint(x[1].data());
    const VekMathVector way = at - pair_->EvalPoint(x[0].data()), next = pair_->EvalPoint(x[2].data()) - at;
    return way * next < kBack * way.Norm() * next.Norm() && next.Norm() > pair_->resolution &&
           GetSine(heights_.FindPlace({x[2][onSurface_], x[2][onSurface_ + 1]})) > kClear;
  };
  for (int i = 1; i < params->GetNumberOfPoints(); ++i) {
    const double h = (*params)[i][0] - (*params)[i - 1][0];
    for (const double share : {0.2, 0.5, 0.8}) {
      x[0] = x[1], x[1] = x[2];
      for (int k = 0; k < 4; ++k)
        x[2][k] = VekMathEvalHermiteQuintic(points[i - 1][k], h * first[i - 1][k], h * h * second[i - 1][k],
                                            points[i][k], h * first[i][k], h * h * second[i][k], share);
      if (pair_->ComputeGap(x[2].data()) > most * pair_->resolution || (!mayTurnBack && runsBack())) return false;
    }
  }
  return true;
}

std::unique_ptr<VekSurSurResultCurve> VekSectionCurves::MakeArcs(const std::vector<VekCurveNode>& nodes,
                                                                 bool isContact) const {
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  std::unique_ptr<VekMathSetOfPointsND> sets[4];
  for (int i = 0; i < 4; ++i) sets[i] = std::make_unique<VekMathSetOfPointsND>(i == 0 ? 1 : 4);
  for (const VekCurveNode& node : nodes) {
    double square = 0, unit[4];
    for (const double c : node.first) square += c * c;
    for (int k = 0; k < 4; ++k) unit[k] = node.first[k] / std::sqrt(square);
    track->AddPointWithVector(node.x, unit);
    sets[0]->AddPoint(&node.param), sets[1]->AddPoint(node.x);
    sets[2]->AddPoint(node.first), sets[3]->AddPoint(node.second);
  }
  auto curve = std::make_unique<VekSurSurResultCurve>(pair_, std::move(track), VekIntersectionSurSurGen::CurveMarched);
  curve->SetFree();  // on flat ground much looks like a line or circle that is none
  curve->SetConstructionData(sets[0].release(), sets[1].release(), sets[2].release(), sets[3].release());
  if (isContact) curve->SetContactSystem(std::make_shared<VekFunctionContactSurSur>(*pair_, false));
  return curve;
}

// Where level ground begins, a line may go on along a side of a patch. It is one curve if it does so smoothly.
VekSectionCurves::Curves VekSectionCurves::MakeBent(const std::vector<Place>& given, bool isContact,
                                                    std::optional<Place>* corner) const {
  Curves curves;
  std::vector<Place> places = Thin(given);
  if (places.size() < 2) return curves;
  for (int end = 0; end < 2 && !isContact; ++end) LeaveTurns(places), std::reverse(places.begin(), places.end());
  // Arcs of a track follow the true section. That misses a crossing or a pole by a hair, in which the line ends; and
  // just beside a pole, the angle turns faster than a track tells.
  const bool isTyped = pair_->FindShape(0) || pair_->FindShape(1), isRounded = isTyped && heights_.MayMissCrossings();
  const auto isOff = [&](const Place& x) {
    constexpr double kFlat = 1e-3;  // a sine: where rounded surfaces cross so flatly, they may miss each other
    return std::abs(heights_.Eval(x)) > heights_.GetLeast() || MissesCrossing(x) || (isRounded && GetSine(x) <= kFlat);
  };
  const bool needsSpline =
      isContact || TouchesFold(places[0], places[1]) || TouchesFold(places.back(), places[places.size() - 2]) ||
      isOff(places.front()) || isOff(places.back()) || std::ranges::any_of(places, [&](const Place& x) {
        const Pole pole = FindPole(x, heights_.GetNarrow());
        if (pole.parameter >= 0 && (isTyped || isOff(pole.GetFoot(x)))) return true;
        if (!limits_.GetMap().HasPoles()) return false;
        const VekMathPoint at = heights_.EvalPoint(x);
        return (isTyped || !limits_.IsInPole(at)) && limits_.GetMap().GetWayToPole(at) <= heights_.GetNarrow();
      });
  if (!needsSpline)
    if (auto curve = MakeClear(places)) {
      curves.push_back(std::move(curve));
      return curves;
    }
  const std::vector<Place> onCutter = limits_.GetParams(places);
  std::vector<Spline> splines;
  std::vector<VekCurveNode> nodes;
  const auto finish = [&] {
    VekRefine(*pair_, pair_->resolution, nodes, [&](const VekCurveNode& guess, VekCurveNode& node) {
      const auto next = std::upper_bound(splines.begin() + 1, splines.end(), guess.param,
                                         [](double t, const Spline& spline) { return t < spline.start; });
      node = MakeNode(*(next - 1), guess.param);
      return true;
    });
    constexpr double kArc = 0.01;      // in resolutions
    VekLeaveOut(*pair_, nodes, kArc);  // each place has a node, also on a straight line
    if (nodes.size() > 1) {
      constexpr double kApart = 3;  // in resolutions: beside a seam that it hardly leaves, a line may be led astray
      curves.push_back(MakeArcs(nodes, isContact));
      isLost_ |= !HasCloseArcs(*curves.back(), kApart, true);  // around the tip of a slim loop
    }
    splines.clear(), nodes.clear();
  };
  for (size_t from = 0; from + 1 < places.size();) {
    const int line = GetLine(places, from);
    size_t to = from + 1;
    while (to + 1 < places.size() && GetLine(places, to) == line) ++to;
    std::vector<Place> part(places.begin() + static_cast<long>(from), places.begin() + static_cast<long>(to) + 1);
    if (line >= 0) {  // from patch to patch, as its speed changes there
      const size_t along = static_cast<size_t>(1 - line);
      const Place start = part.front(), end = part.back();
      const double sense = end[along] > start[along] ? 1 : -1;
      part = {start};
      for (double at = std::floor(sense * start[along]) + 1; at < sense * end[along]; ++at)
        part.push_back(start), part.back()[along] = sense * at;
      part.push_back(end);
    }
    Spline spline = Fit(part, isContact || line >= 0, onCutter[from]);
    from = to;
    if (spline.x.size() < 2) continue;
    VekCurveNode first = MakeNode(spline, 0);
    constexpr double kSmooth = 0.99;  // a cosine
    if (!nodes.empty() && pair_->ComputeCosine(nodes.back().first, first.first) < kSmooth) {
      if (corner) return *corner = part[0], Curves();
      finish();
    }
    spline.start = nodes.empty() ? 0 : nodes.back().param;
    if (!nodes.empty() && line >= 0) nodes.pop_back();  // its direction is known exactly
    for (const double t : spline.t)
      if (nodes.empty() || spline.start + t > nodes.back().param) nodes.push_back(MakeNode(spline, spline.start + t));
    splines.push_back(std::move(spline));
  }
  if (!nodes.empty()) finish();
  return curves;
}

std::unique_ptr<VekSurSurResultCurve> VekSectionCurves::MakeStraight(const Place& from, const Place& to,
                                                                     const std::optional<Place>& beside) const {
  const size_t k = from[0] == to[0] ? 0 : 1;
  const Place middle = VekLerp(from, to, 0.5), start = heights_.GetParams(from), end = heights_.GetParams(to);
  std::array<double, 4> x = GetUnknowns(middle);
  if (beside)
    std::ranges::copy(limits_.GetParams(heights_.EvalPoint(middle), limits_.GetParams({*beside})[0]),
                      x.begin() + onCutter_);
  const auto [low, high] = std::minmax(start[1 - k], end[1 - k]);
  constexpr double kApart = 3;  // in resolutions: an approximated border may leave the plane for a moment
  const bool isInner = !heights_.IsOnBorder(middle);
  auto curve = VekFollowLine(pair_, onSurface_ + static_cast<int>(k), x.data(), {low, high},
                             isInner ? VekIntersectionSurSurGen::CurveMarched : VekIntersectionSurSurGen::CurveOnBorder,
                             &pair_->domain, kApart);
  if (curve && isInner) curve->SetCrease();
  return curve;
}

// With places along the sides of patches: there a line has no others than corners, and the limits may cut it anywhere.
static std::vector<Place> DivideSides(const std::vector<Place>& places, int steps) {
  std::vector<Place> finer = {places[0]};
  for (size_t i = 1; i < places.size(); ++i) {
    for (int k = 1; k < steps && GetLine(places, i - 1) >= 0; ++k)
      finer.push_back(VekLerp(places[i - 1], places[i], static_cast<double>(k) / steps));
    finer.push_back(places[i]);
  }
  return finer;
}

VekSectionCurves::Curves VekSectionCurves::Make(const VekSectionBySigns::Line& line,
                                                std::vector<Place>& touches) const {
  Curves curves;
  const std::vector<Place>& places = line.places;
  const auto runsAlongSide = [](const std::vector<Place>& part) {
    const int k = GetLine(part, (part.size() - 1) / 2);  // it may have its end twice
    return k >= 0 &&
           std::ranges::all_of(part, [&, d = static_cast<size_t>(k)](const Place& x) { return x[d] == part[0][d]; });
  };
  const bool isContact = line.kind == VekSectionBySigns::Contact && !runsAlongSide(places),
             isBorder = line.kind != VekSectionBySigns::Crossing && !isContact;
  const auto course = isContact  ? VekCutterLimits::Contact
                      : isBorder ? VekCutterLimits::Straight
                                 : VekCutterLimits::Crossing;
  const auto clip = [&](const std::vector<Place>& whole) {
    constexpr int kFew = 4, kEnough = 16;
    const std::vector<Place> divided = DivideSides(whole, kEnough);
    if (limits_.AreFarInside(DivideSides(whole, kFew), course)) return Parts{divided};
    if (!isContact) return limits_.Clip(divided, course);
    // No side tells where a contact passes between its places, but it is smooth.
    Parts clipped = limits_.Clip(divided, VekCutterLimits::Contact);
    return clipped == Parts{divided} ? clipped : limits_.Clip(Refine(divided), VekCutterLimits::Contact);
  };
  Parts parts;
  for (const std::vector<Place>& whole : isBorder ? Parts{places} : CutAtPoles(places, isContact))
    for (const std::vector<Place>& clipped : clip(whole))
      for (const std::vector<Place>& even : limits_.CutAtLeaps(clipped, course))
        for (std::vector<Place>& part : isBorder ? Parts{even} : CutAtFolds(even, isContact))
          if (part.size() > 1)
            parts.push_back(std::move(part));
          else
            touches.push_back(part[0]);
  // A closed line begins anywhere, and what is left of it only where it was cut.
  if (line.isClosed && parts.size() > 1 && parts.front().front() == parts.back().back() &&
      limits_.GoesOn(parts.back(), parts.front())) {
    parts.back().insert(parts.back().end(), parts.front().begin() + 1, parts.front().end());
    parts.erase(parts.begin());
  }
  for (const std::vector<Place>& part : parts) {
    const bool isStraight = runsAlongSide(part);
    Curves made;
    if (isStraight) made.push_back(MakeStraight(part.front(), part.back()));
    constexpr double kWhole = 0.99;
    const bool isWhole = isStraight && made[0] &&
                         made[0]->GetApproximateLength() >= kWhole * heights_.GetLength(part.front(), part.back()),
               isBent = !isWhole && !isBorder;
    if (isBent) {
      std::optional<Place> corner;
      made = MakeBent(part, isContact, line.isClosed && part.front() == part.back() ? &corner : nullptr);
      if (corner) {  // it begins at one, not anywhere
        std::vector<Place> turned(part.begin(), part.end() - 1);
        std::rotate(turned.begin(), std::ranges::find(turned, *corner), turned.end());
        turned.push_back(turned[0]);
        made = MakeBent(turned, isContact);
      }
    }
    std::erase_if(made, [&](const auto& curve) {
      VekMathPoint ends[2];
      if (curve) curve->GetExtremityPoints3D(ends[0], ends[1]);
      return ends[0].DistanceTo(ends[1]) <= pair_->resolution &&
             (!curve || curve->GetApproximateLength() <= pair_->resolution);
    });
    if (isBent && made.empty()) touches.push_back(part[0]);
    for (auto& curve : made) {
      constexpr double kShort = 100;  // in resolutions: beside a limit, it may be too far off for a curve on both
      if (curve->GetApproximateLength() <= kShort * pair_->resolution && !curve->GetEdgeCurve(0)) {
        touches.push_back(part[0]);
        continue;
      }
      if (line.kind == VekSectionBySigns::Crossing && curve->GetSignatureOn(0) == VekIntersectionSignNegative)
        curve->Reverse();
      curves.push_back(std::move(curve));
    }
  }
  return curves;
}
