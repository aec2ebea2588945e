// Where marches start: on borders, beside creases, and where a loop turns back.

#include <algorithm>
#include <array>
#include <cmath>
#include <compare>
#include <memory>
#include <optional>
#include <set>

#include "VekBordersInSpace.h"
#include "VekCommonNormal.h"
#include "VekFoldTest.h"
#include "VekFormulaBreaks.h"
#include "VekGeoFactory.h"
#include "VekRegionPolygon.h"
#include "VekSurSurSearch.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// Cuts strips off that lie beside the box.
VekSurLimits CutToBox(const VekSurface& surface, const VekSurLimits& limits, const VekMathBox& box) {
  constexpr double kLeastGain = 1. / 64;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const auto isBeside = [&](const double* from, const double* to) {
    VekMathBox strip;
    surface.GetBoundingBox(VekSurLimits(from[0], from[1], to[0], to[1], surface.GetParamReference()), strip);
    return !strip.IsIntersecting(box);
  };
  for (int d = 0; d < 2; ++d)
    for (const bool isLow : {true, false}) {
      // Tries the largest strip first, then smaller ones.
      const double least = kLeastGain * (high[d] - low[d]);
      for (double width = 0.5 * (high[d] - low[d]); width >= least; width *= 0.5) {
        double from[2] = {low[0], low[1]}, to[2] = {high[0], high[1]};
        (isLow ? to : from)[d] = isLow ? low[d] + width : high[d] - width;
        if (width < high[d] - low[d] && isBeside(from, to)) (isLow ? low : high)[d] = (isLow ? to : from)[d];
      }
    }
  return VekSurLimits(low[0], low[1], high[0], high[1], surface.GetParamReference());
}

}  // namespace

VekSurSurPair& VekIntersectionSurSurGen::RequireSearchPair() {
  RequirePair();
  if (!state_->searchPair) state_->searchPair = state_->pair;
  if (state_->searchPair == state_->pair && !state_->searchBox.IsEmpty()) {
    VekMathBox box = state_->searchBox;
    box.Inflate(state_->pair->resolution);
    VekSurLimits limits[2];
    for (int i = 0; i < 2; ++i) limits[i] = CutToBox(*state_->surfaces[i], state_->limits[i], box);
    state_->searchPair =
        std::make_shared<VekSurSurPair>(GetFactory(), state_->configuration.Get(), state_->surfaces, limits);
  }
  return *state_->searchPair;
}

VekSurSurSearch& VekIntersectionSurSurGen::RequireSearch() {
  if (!state_->search) {
    const VekSurSurPair& pair = RequireSearchPair();
    state_->search = std::make_shared<VekSurSurSearch>(pair);
    if (VekFoldTest::AreOffsets(pair)) state_->search->SetFoldTest(std::make_shared<VekFoldTest>(pair));
  }
  return *state_->search;
}

// Whether a border of a known region runs along a line, on either side of a seam.
static bool BoundsRegion(const VekSurSurState& state, int k, double line) {
  const VekSurSurPair& pair = *state.pair;
  const double near = pair.resolution / pair.speed[k];
  std::vector<double> sides = {line};
  if (pair.features[k / 2].IsClosed(k % 2) && pair.IsOnBorder(k, line))
    sides = {pair.domain.GetMin(k), pair.domain.GetMax(k)};
  return std::ranges::any_of(state.regions, [&](const auto& region) {
    for (int i = 0; i < region->GetNumberOfEdges(); ++i) {
      double ends[2][4];
      region->GetEdge(i)->GetExtremities(ends[0], ends[1]);
      for (const double side : sides)
        if (std::fabs(ends[0][k] - side) <= near && std::fabs(ends[1][k] - side) <= near) return true;
    }
    return false;
  });
}

void VekIntersectionSurSurGen::ComputeBorderPoints() {
  const VekSurSurPair& pair = RequireSearchPair();
  VekSurSurSearch& search = RequireSearch();
  std::vector<VekSurSurSearch::Find> touches;
  const std::vector<std::array<VekRegionPolygon, 2>> regions = VekMakePolygons(*state_);
  const VekRegionsByPlace byPlace(regions);
  for (int k = 0; k < 4; ++k)
    for (const bool isLow : {true, false}) {
      double line = isLow ? pair.domain.GetMin(k) : pair.domain.GetMax(k);
      // A border that has shrunk to a point meets the other surface nowhere or everywhere. Curves that leave it cross
      // the line beside it.
      const bool isPole = pair.IsPole(k, line);
      if (isPole) {
        // The point itself may be all that the surfaces share.
        double x[4] = {};
        const int side = k / 2, other = 1 - side;
        x[k] = line, x[k ^ 1] = pair.domain.GetMin(k ^ 1);
        VekSurParam there;
        if (pair.surface[other]->InvertPoint(pair.EvalPoint(side, x), pair.limits[other], there)) {
          there.GetParams(x[2 * other], x[2 * other + 1]);
          StorePointSolution(x, PtPlain, InitPole);
        }
        line = pair.GetLineBesidePole(k, line);
      }
      const std::vector<VekSurSurSearch::Find> finds = search.FindOnLine(k, line);
      const bool isKnown = BoundsRegion(*state_, k, line), runsAlong = !isPole && !isKnown && search.RunsAlong(k, line);
      if (runsAlong) IntersectFrontierSurface(k, line);
      if (!search.HasContinuum() || isPole || isKnown) {
        // A line that runs along the other surface may cross it at a small angle, too. Where it lies on it, rounding
        // makes crossings.
        const auto isShared = [&](const double* x) {
          return byPlace.Hold(*state_->pair, x, regions) ||
                 (runsAlong && pair.system->IsSingularPoint(x) &&
                  std::ranges::any_of(state_->curves, [&](const auto& curve) { return curve->IsContaining(x) == 2; }));
        };
        for (const VekSurSurSearch::Find& find : finds)
          if (!isShared(find.x)) StorePointSolution(find.x, PtBothWays, isPole ? InitPole : InitBorderSurface);
        if (!isPole && !runsAlong)
          touches.insert(touches.end(), search.GetTouches().begin(), search.GetTouches().end());
      } else if (!runsAlong) {
        IntersectFrontierSurface(k, line);
      }
    }
  for (const VekSurSurSearch::Find& touch : touches) StorePointSolution(touch.x, PtPlain, InitBorderSurface);
  // A march along a crease has no room on either side of it, but for rounding.
  constexpr double kLeastContact = 100;  // in resolutions
  std::vector<std::array<double, 4>> places;
  for (const VekCrease& crease : pair.creases) {
    const auto isCurve = [&](const auto& place) { return VekMeetOnCrease(pair, crease, place.data()); };
    if (search.RunsAlong(crease.k, crease.value, &places, kLeastContact) && std::ranges::any_of(places, isCurve))
      IntersectCrease(crease, RequireWidePair()->domain.GetInterval(crease.k ^ 1));
  }
  CleanCurveSolutions(false);  // a border that both surfaces share was found from either side
  TurnCurvesToCircles();
}

void VekIntersectionSurSurGen::ComputePointsBesideCreases() {
  const VekSurSurPair& pair = RequireSearchPair();
  VekSurSurSearch& search = RequireSearch();
  // Marches end at creases, so that each side has its own starts. Beside the crease the surface is smooth.
  constexpr double kBesideCrease = 10;  // in resolutions
  for (const VekCrease& crease : pair.creases)
    for (const double side : {-kBesideCrease, kBesideCrease})
      for (const VekSurSurSearch::Find& find :
           search.FindOnLine(crease.k, pair.GetLineBeside(crease.k, crease.value, side * pair.resolution)))
        StorePointSolution(find.x, PtBothWays, InitLoop);
}

void VekIntersectionSurSurGen::ComputeReturningPoints() {
  VekSurSurSearch& search = RequireSearch();
  for (const VekSurSurSearch::Find& find : search.FindTurns()) StorePointSolution(find.x, PtBothWays, InitLoop);
  for (const VekSurSurSearch::Find& find : search.GetApproaches()) StorePointSolution(find.x, PtBothWays, InitLoop);
}

namespace {

// How far from a pole, where unknown k of a common place has its bound, the surfaces have parted all around, to one
// side. Nothing where a crossing or a line of contact leads away.
std::optional<double> FindPartingAround(const VekSurSurPair& pair, int k, const double* x) {
  const int side = k / 2, other = 1 - side;
  const VekMathInterval across = pair.domain.GetInterval(k), around = pair.domain.GetInterval(k ^ 1);
  const double opposite = x[k] - across.GetMin() < across.GetMax() - x[k] ? across.GetMax() : across.GetMin();
  const VekMathPoint pole = pair.EvalPoint(side, x);
  VekMathVector up;
  if (!pair.surface[side]->EvalNormal(pair.CreateParam(side, x), up)) return std::nullopt;
  constexpr int kDirections = 16, kHalvings = 10;
  std::array<VekMathPoint, kDirections + 1> ring;
  VekSurParam there;
  for (int halvings = kHalvings; halvings > 0; --halvings) {
    for (size_t i = 0; i < ring.size(); ++i) {
      double y[4];
      y[k] = std::lerp(x[k], opposite, std::exp2(-halvings));
      y[k ^ 1] = std::lerp(around.GetMin(), around.GetMax(), static_cast<double>(i) / kDirections);
      ring[i] = pair.EvalPoint(side, y);
    }
    const auto meets = [&](const VekMathPoint& place) {
      return pair.surface[other]->InvertPoint(place, pair.limits[other], there) != 0;
    };
    if (std::ranges::any_of(ring, meets)) continue;
    const auto isAbove = [&](const VekMathPoint& place) {
      const std::unique_ptr<VekDistanceMinPtSur> nearest(VekCreateDistanceMinLim(
          pair.factory, pair.configuration.Get(), place, pair.surface[other], &pair.limits[other], 1, VekSkillRunNow));
      return (place - pair.surface[other]->EvalPoint(nearest->GetSurParam())) * up > 0;
    };
    const auto above = std::ranges::count_if(ring, isAbove);
    if (above != 0 && above != static_cast<std::ptrdiff_t>(ring.size())) return std::nullopt;
    return pole.DistanceTo(ring[0]);
  }
  return std::nullopt;
}

}  // namespace

// Surfaces that touch in a pole of theirs, and bend alike there, part so slowly that the search finds places of contact
// all around. Rounding would make curves of them.
void VekIntersectionSurSurGen::ComputePolePolePoints() {
  const VekSurSurPair& pair = RequirePair();
  std::vector<VekMathPoint> asked;
  for (size_t i = 0; i < state_->points.size(); ++i) {
    VekSurSurResultPoint* const pole = state_->points[i].get();
    const double* const x = pole->GetUVRSPtr();
    int k = 0;
    while (k < 4 && !pair.IsPole(k, x[k])) ++k;
    const VekMathPoint place = pair.EvalPoint(x);
    const auto isNear = [&](const VekMathPoint& known) { return known.DistanceTo(place) <= pair.resolution; };
    constexpr double kExact = 1e-3;  // in resolutions: elsewhere the surfaces may come nearer
    if (k == 4 || std::ranges::any_of(asked, isNear) || pair.ComputeGap(x) > kExact * pair.resolution) continue;
    asked.push_back(place);
    const std::optional<double> reach = FindPartingAround(pair, k, x);
    if (!reach) continue;
    pole->_Type = PtPlain, pole->SetInitType(InitBorderSurface);  // a border that only touches: no curve begins there
    std::erase_if(state_->points, [&](const auto& start) {
      const double* const y = start->GetUVRSPtr();
      return start.get() != pole && pair.EvalPoint(y).DistanceTo(place) <= *reach &&
             pair.system->IsInSingularNeighbourhood(y) && (pair.IsSamePoint(x, y) || pair.AreOneContact(x, y));
    });
    i = static_cast<size_t>(
        std::ranges::find_if(state_->points, [pole](const auto& point) { return point.get() == pole; }) -
        state_->points.begin());
  }
}

namespace {

struct Line {  // of a surface
  int k;       // the unknown that is constant there
  double value;
  auto operator<=>(const Line&) const = default;
};

// Returns the outer borders of all regions.
std::vector<VekSurSurResultCurve*> GetOuterBorders(const VekSurSurState& state) {
  std::vector<VekSurSurResultCurve*> borders;
  for (const auto& region : state.regions)
    for (int i = 0; i < region->GetNumberOfEdges(); ++i) borders.push_back(region->GetEdge(i));
  return borders;
}

// Returns those of their holes, too.
std::vector<VekSurSurResultCurve*> GetBorders(const VekSurSurState& state) {
  std::vector<VekSurSurResultCurve*> borders = GetOuterBorders(state);
  for (const VekSurSurCurveRef& curve : state.curves)
    if (curve->GetCreatorFlag() == VekIntersectionSurSurGen::CurveOnBorder) borders.push_back(curve.Get());
  return borders;
}

// How far the next line between patches is from a given one, towards higher values (sense 1) or lower ones (-1).
// Infinite where there is none. Lines nearer than `near` are the given one.
double GetWayToNextLine(const std::vector<double>& lines, double from, int sense, double near) {
  double next = HUGE_VAL;
  for (const double line : lines)
    if (const double way = (line - from) * sense; way > near) next = std::min(next, way);
  return next;
}

// Whether the surfaces lie on each other on a line, beside a border with the given ends.
bool IsShared(const VekSurSurPair& pair, const Line& line, const double ends[2][4]) {
  return std::ranges::all_of(std::array{0.31, 0.69}, [&](double share) {
    double x[4];
    for (int d = 0; d < 4; ++d) x[d] = std::lerp(ends[0][d], ends[1][d], share);
    x[line.k] = line.value;
    return pair.Project(line.k / 2, x);
  });
}

// Finds lines beside the borders of regions on which the surfaces have parted.
std::set<Line> FindLinesBesideRegions(const VekSurSurState& state) {
  constexpr double kBeside = 0.5;  // of the way to the next line between patches
  const VekSurSurPair& pair = *state.pair;
  const std::vector<VekSurSurResultCurve*> borders = GetBorders(state);
  std::set<Line> lines;
  for (int k = 0; k < 4; ++k) {
    const std::vector<double> known = VekFindFormulaBreaks(*pair.surface[k / 2], k % 2, -HUGE_VAL, HUGE_VAL);
    for (VekSurSurResultCurve* const border : borders) {
      double ends[2][4];
      border->GetExtremities(ends[0], ends[1]);
      const double at = ends[0][k], near = pair.resolution / pair.speed[k];
      if (std::fabs(at - ends[1][k]) > near) continue;
      for (const int sense : {1, -1}) {
        const Line beside{k, at + sense * kBeside * GetWayToNextLine(known, at, sense, near)};
        if (beside.value > pair.domain.GetMin(k) && beside.value < pair.domain.GetMax(k) &&
            !IsShared(pair, beside, ends))
          lines.insert(beside);
      }
    }
  }
  return lines;
}

// Whether one of these curves passes through a place or close to it, and the surfaces touch all the way between.
bool IsOnKnownContact(const VekSurSurPair& pair, const std::vector<VekSurSurResultCurve*>& curves,
                      const VekBordersInSpace& byPlace, const double* x) {
  if (!pair.system->IsInSingularNeighbourhood(x)) return false;
  bool isOn = false;
  const auto isOff = [&](double away, const double* foot, size_t rank) {
    double ends[2][4];
    curves[rank]->GetExtremities(ends[0], ends[1]);
    // A line of contact may go on beyond the end that is known.
    const bool isBeyond = curves[rank]->GetCreatorFlag() == VekIntersectionSurSurGen::CurveMarched &&
                          away > kBesideRegion * pair.resolution &&
                          (pair.IsSamePlace(foot, ends[0]) || pair.IsSamePlace(foot, ends[1]));
    return !(isOn = !isBeyond && VekIsBesideBorder(pair, x, away, foot));
  };
  for (const double reach : {kBesideRegion * pair.resolution, HUGE_VAL})  // mostly the nearest one tells
    if (!isOn) byPlace.VisitNear(x, reach, isOff);
  return isOn;
}

// Whether a place lies in the strip beside a border of a region where the surfaces have hardly parted: they
// keep within the resolution to the border, and as far to both sides. Along a curve on which they cross they only do
// the former.
bool IsInStrip(const VekSurSurPair& pair, const VekBordersInSpace& borders, const double* x) {
  constexpr double kBeside = 10;  // times as far as the nearest one: the others at a corner
  double nearest = HUGE_VAL;
  borders.VisitNear(x, nearest,
                    [&](double away, const double*, size_t) { return nearest = std::min(nearest, away), true; });
  bool isIn = false;
  borders.VisitNear(x, kBeside * nearest, [&](double away, const double* foot, size_t) {
    return !(isIn = away <= kBeside * nearest && pair.KeepsTouching(x, foot) && VekIsWideContact(pair, x, foot));
  });
  return isIn;
}

}  // namespace

// A curve from one region to another may have no turn, but it crosses a line beside each.
void VekIntersectionSurSurGen::ComputePointsBesideRegions() {
  if (state_->regions.empty()) return;
  const VekSurSurPair& pair = RequirePair();
  for (const std::array<double, 4>& x : state_->crossings) StorePointSolution(x.data(), PtBothWays, InitLoop);
  state_->crossings.clear();
  // Where the surfaces have hardly parted, the search finds contacts without number.
  const VekBordersInSpace outerBorders(pair, GetOuterBorders(*state_));
  std::erase_if(state_->points, [&](const auto& start) {
    const double* const x = start->GetUVRSPtr();
    return start->_Type == PtBothWays && start->_InitType == InitLoop && pair.system->IsInSingularNeighbourhood(x) &&
           outerBorders.AreBeside(x);
  });
  for (const Line& line : FindLinesBesideRegions(*state_))
    for (const VekSurSurSearch::Find& find : RequireSearch().FindOnLine(line.k, line.value))
      StorePointSolution(find.x, PtBothWays, InitLoop);
  // No march follows such a line well, and the search finds thousands of starts on it.
  for (VekSurSurCurveRef& contact : state_->contacts) {
    double middle[4];
    contact->GetMiddlePoint(middle);
    if (std::ranges::none_of(state_->curves, [&](const auto& curve) { return curve->IsContaining(middle) == 2; }))
      state_->curves.push_back(std::move(contact));
  }
  state_->contacts.clear();
  // Beside regions the search looks closely, and finds many places along a line on which the surfaces touch. Inside, a
  // march would creep through places of contact, and all of it would be dropped.
  // A curve may leave a region in a strip along its border.
  const std::vector<std::array<VekRegionPolygon, 2>> regions = VekMakePolygons(*state_);
  double strip[4];
  for (int k = 0; k < 4; ++k) strip[k] = kBesideContact * state_->pair->resolution / state_->pair->speed[k];
  const VekRegionsByPlace byPlace(regions);
  const auto isInside = [&](const double* x) {
    bool isIn = false;
    byPlace.VisitNear(0, x, strip, [&](size_t i) {
      isIn = regions[i][0].Compare(x, strip) == 1 && regions[i][1].Compare(x + 2, strip + 2) == 1;
      return !isIn;
    });
    return isIn;
  };
  std::vector<VekSurSurResultCurve*> known;
  for (const VekSurSurCurveRef& curve : state_->curves) known.push_back(curve.Get());
  const VekBordersInSpace knownByPlace(*state_->pair, known);
  std::erase_if(state_->points, [&](const auto& start) {
    const double* const x = start->GetUVRSPtr();
    return start->_Type == PtBothWays && (isInside(x) || IsOnKnownContact(*state_->pair, known, knownByPlace, x));
  });
  // Approximations cross again and again where they have hardly parted.
  if (!state_->areApproximations) return;
  const VekBordersInSpace borders(*state_->pair, GetBorders(*state_));
  std::erase_if(state_->points, [&](const auto& start) {
    return start->_Type == PtBothWays && IsInStrip(*state_->pair, borders, start->GetUVRSPtr());
  });
}
