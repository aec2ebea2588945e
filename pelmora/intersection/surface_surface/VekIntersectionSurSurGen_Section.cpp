// The section of a surface with a simpler one, read from signs instead of marched.

#include <algorithm>
#include <array>
#include <functional>
#include <iterator>

#include "VekCone.h"
#include "VekCurvesByPlace.h"
#include "VekCuttingSurface.h"
#include "VekEndNumbers.h"
#include "VekFlatWalls.h"
#include "VekMathInterruption.h"
#include "VekNurbsShape.h"
#include "VekPlacesInSpace.h"
#include "VekPlane.h"
#include "VekReachBorder.h"
#include "VekSearchedPart.h"
#include "VekSectionBySigns.h"
#include "VekSectionCurves.h"
#include "VekSectionFaces.h"
#include "VekSmoothParts.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurSurPair.h"
#include "VekSurSurState.h"
#include "VekSurfaceFeatures.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

using Curves = VekSectionCurves::Curves;

// Whether a curve comes into a box, or near it.
bool ComesInto(const VekMathBox& box, VekSurSurResultCurve& curve) {
  constexpr double kSag = 0.1;  // of a chord
  const VekSurSurPair& pair = curve.GetPair();
  const VekMathSetOfPointsND& track = *curve.GetDefinitionPoints();
  VekMathPoint last = pair.EvalPoint(track[0]);
  for (int i = 1; i < track.GetNumberOfPoints(); ++i) {
    const VekMathPoint next = pair.EvalPoint(track[i]);
    if (VekMathBox(last, next).IsIntersecting(box, pair.resolution + kSag * last.DistanceTo(next))) return true;
    last = next;
  }
  return false;
}

// Whether one of the faces may do so: then all are told.
bool ComeInto(const VekMathBox& box, const VekSurSurPair& pair, const std::vector<VekSectionFaces::Face>& faces) {
  return std::ranges::any_of(faces, [&](const VekSectionFaces::Face& face) {
    VekMathBox own;
    for (const auto& edge : face.edges)
      for (int i = 0; i < edge->GetDefinitionPoints()->GetNumberOfPoints(); ++i)
        own.AddInside(pair.EvalPoint((*edge->GetDefinitionPoints())[i]));
    return own.IsIntersecting(box, pair.resolution);
  });
}

bool EndsOnBorder(const VekSurSurPair& pair, VekSurSurResultCurve& curve) {
  double ends[2][4];
  curve.GetExtremities(ends[0], ends[1]);
  return std::ranges::any_of(std::array{0, 1, 2, 3},
                             [&](int k) { return pair.IsOnBorder(k, ends[0][k]) || pair.IsOnBorder(k, ends[1][k]); });
}

// The part of a long surface that the one that cuts reaches.
VekSurLimits GetReachedPart(const VekSurSurPair& pair, int cutter) {
  const VekSurface& surface = *pair.surface[1 - cutter];
  VekMathBox reached;
  pair.surface[cutter]->GetRoughBox(VekGetSearchedPart(*pair.surface[cutter], pair.limits[cutter]), reached);
  return VekGetFacingPart(surface, VekGetSearchedPart(surface, pair.limits[1 - cutter]), reached);
}

constexpr double kBeside = 3;  // in resolutions: what is left of a line may be as long as one

bool HasEndNear(const Curves& curves, const VekMathPoint& place, double distance) {
  return std::ranges::any_of(curves, [&](const auto& curve) {
    VekMathPoint ends[2];
    curve->GetExtremityPoints3D(ends[0], ends[1]);
    return std::min(place.DistanceTo(ends[0]), place.DistanceTo(ends[1])) <= distance;
  });
}

// All but ground in the plane. Single places are added to `places`, also those that the limits or a pole have left of
// lines.
Curves MakeCurves(const std::vector<VekSectionBySigns::Line>& lines, const VekHeightPatches& heights, double beside,
                  const VekSectionCurves& curves, std::vector<VekSectionCurves::Place>& places) {
  Curves all;
  std::vector<VekSectionCurves::Place> leftovers;
  std::vector<VekSectionBySigns::Line> borders;
  for (const auto& line : lines)
    if (line.kind == VekSectionBySigns::Touch)
      places.push_back(line.places[0]);
    else if (line.kind == VekSectionBySigns::Border)
      borders.push_back(line);
    else if (line.kind != VekSectionBySigns::RegionBorder)
      std::ranges::move(curves.Make(line, leftovers), std::back_inserter(all));
  // Borders are divided where other lines end on them. If the limits have left none of these there, they go on.
  for (size_t i = 1; i < borders.size();) {
    std::vector<VekSectionCurves::Place>&last = borders[i - 1].places, &next = borders[i].places;
    const bool isStraight = (last[0][0] == next[1][0]) != (last[0][1] == next[1][1]);
    if (isStraight && last[1] == next[0] && !HasEndNear(all, heights.EvalPoint(next[0]), beside))
      last[1] = next[1], borders.erase(borders.begin() + static_cast<long>(i));
    else
      ++i;
  }
  std::erase_if(leftovers, [&](const VekSectionCurves::Place& x) {  // they lie on a border as a whole
    return std::ranges::any_of(borders, [&](const auto& border) {
      VekSectionCurves::Place foot;
      for (const size_t d : {0, 1}) {
        const auto [low, high] = std::minmax(border.places.front()[d], border.places.back()[d]);
        foot[d] = std::clamp(x[d], low, high);
      }
      return heights.GetLength(x, foot) <= beside;
    });
  });
  for (const auto& line : borders) std::ranges::move(curves.Make(line, leftovers), std::back_inserter(all));
  places.insert(places.end(), leftovers.begin(), leftovers.end());
  return all;
}

// The parameter of the tip of a cone, if a surface is one that reaches behind it.
std::optional<double> FindTipInside(const VekSurSurPair& pair, int side) {
  const VekSurface& basic = *pair.surface[side]->GetBasicSurface();
  if (!basic.IsATypeOf(VekCone::kType)) return std::nullopt;
  const double tip = static_cast<const VekCone&>(basic).GetApexParam();
  return pair.domain.GetMin(2 * side + 1) < tip - pair.resolution ? std::optional(tip) : std::nullopt;
}

std::optional<VekCuttingSurface> MakeCutter(const VekSurSurPair& pair, int side) {
  const VekNurbsShape* const shape = pair.FindShape(side);
  return shape ? VekCuttingSurface(*shape) : VekCuttingSurface::Make(*pair.surface[side]);
}

bool IsPlane(const VekSurface& basic) { return basic.IsATypeOf(VekPlane::kType); }

// Whether one of the surfaces keeps to such a shape but for rounding. Planes don't need to know.
bool IsRounded(const VekSurSurPair& pair) {
  return std::ranges::none_of(pair.surface, [](const auto* side) { return IsPlane(*side->GetBasicSurface()); }) &&
         (pair.FindShape(0) || pair.FindShape(1));
}

// Which surface cuts the other one; -1: none. The distance from the simplest kind is the simplest, too: that decides,
// and not which one is exact. Of two equal kinds the larger part cuts: lines then end at the limits of the smaller one,
// and none are followed beyond.
int FindCutter(const VekSurSurPair& pair) {
  for (const int side : {0, 1})
    if (IsPlane(*pair.surface[side]->GetBasicSurface())) return side;
  const std::optional<VekCuttingSurface> cutters[2] = {MakeCutter(pair, 0), MakeCutter(pair, 1)};
  if (!cutters[0] || !cutters[1]) return cutters[0] ? 0 : cutters[1] ? 1 : -1;
  if (cutters[0]->GetKind() != cutters[1]->GetKind() || cutters[0]->GetKind() == VekCuttingSurface::Cone)
    return cutters[0]->GetKind() <= cutters[1]->GetKind() ? 0 : 1;
  const auto getLength = [&](int k) { return (pair.domain.GetMax(k) - pair.domain.GetMin(k)) * pair.speed[k]; };
  return getLength(0) * getLength(1) >= getLength(2) * getLength(3) ? 0 : 1;
}

using Pair = std::shared_ptr<VekSurSurPair>;

// The same surfaces over parts of them: where the one that is cut isn't torn, and a cone that cuts has one half.
std::vector<Pair> Divide(const Pair& pair, int cutter) {
  std::vector<VekSurLimits> parts[2];
  parts[1 - cutter] = VekFindSmoothParts(*pair, 1 - cutter);
  double low[2], high[2];
  pair->limits[cutter].GetExtremities(low[0], low[1], high[0], high[1]);
  if (const std::optional<double> tip = FindTipInside(*pair, cutter); tip && high[1] > *tip + pair->resolution)
    for (const auto& [from, to] : {std::pair(low[1], *tip), std::pair(*tip, high[1])})
      parts[cutter].emplace_back(low[0], from, high[0], to, pair->limits[cutter].GetReference());
  if (parts[0].empty() && parts[1].empty()) return {pair};
  for (const int side : {0, 1})
    if (parts[side].empty()) parts[side] = {pair->limits[side]};
  const VekCuttingSurface shape = *MakeCutter(*pair, cutter);
  if (shape.GetKind() == VekCuttingSurface::Flat)  // a sheet that is torn along each patch has thousands of parts
    std::erase_if(parts[1 - cutter], [&](const VekSurLimits& part) {
      VekMathBox box;
      pair->surface[1 - cutter]->GetRoughBox(part, box);
      VekMathPoint corner;
      box.GetLow(corner);
      const VekMathPoint middle = box.GetBoxCenter();
      return std::abs(shape.GetDistance(middle)) > middle.DistanceTo(corner) + pair->resolution;
    });
  std::vector<Pair> pairs;
  for (const VekSurLimits& first : parts[0])
    for (const VekSurLimits& second : parts[1]) {
      const VekSurLimits limits[2] = {first, second};
      pairs.push_back(std::make_shared<VekSurSurPair>(*pair, limits));
    }
  return pairs;
}

// A sheet folded from flat walls touches others along lines that only a plane tells clearly. So each wall that comes
// near a curved shape cuts that for itself. Nothing for other surfaces, nor where a wall is no plane.
std::vector<Pair> DivideIntoWalls(const Pair& pair, int sheet) {
  const bool cutsBorders = VekCutsAtFolds(pair->configuration.Get());
  const std::optional<VekCuttingSurface> other = MakeCutter(*pair, 1 - sheet);
  if (!other || other->GetKind() == VekCuttingSurface::Flat || pair->FindShape(sheet)) return {};
  std::optional<VekCuttingSurface> otherHalf;
  if (FindTipInside(*pair, 1 - sheet)) otherHalf = other, otherHalf->TakeOtherHalf();
  const auto isNear = [&](const VekMathPoint& middle, double reach) {
    return std::abs(other->GetDistance(middle)) <= reach ||
           (otherHalf && std::abs(otherHalf->GetDistance(middle)) <= reach);
  };
  std::vector<Pair> walls;
  for (const VekFlatWall& wall :
       VekFindFlatWalls(*pair->surface[sheet], pair->limits[sheet], pair->resolution, isNear)) {
    VekSurLimits limits[2] = {pair->limits[0], pair->limits[1]};
    limits[sheet] = wall.limits;
    walls.push_back(std::make_shared<VekSurSurPair>(*pair, limits));
    walls.back()->SetWall(sheet, wall.shape, cutsBorders);
  }
  return walls;
}

struct Section {
  using Unknowns = std::array<double, 4>;
  std::vector<VekSectionFaces::Face> faces;
  Curves curves;
  std::vector<Unknowns> places;  // at which the surfaces touch, or that the limits or a pole have left of lines
};

class Reader {
 public:
  Reader(int cutter, VekSoftwareConfiguration* configuration)
      : cutter_(cutter), cutsBorders_(VekCutsAtFolds(configuration)) {}

  // Adds what both share in a part. False where a march tells more.
  bool Add(const Pair& pair, Section& found) const {
    const VekSectionBySigns section = Read(*pair);
    const VekHeightPatches& heights = section.GetHeights();
    if (!heights.IsKnown()) return false;
    const VekSectionCurves curves(pair, cutter_, section);
    std::vector<VekSectionCurves::Place> places;
    std::vector<VekSectionBySigns::Line> lines = section.GetLines();
    if (!VekSectionFaces(pair, cutter_, section, curves).Make(found.faces, lines, places)) return false;
    Curves made = MakeCurves(lines, heights, kBeside * pair->resolution, curves, places);
    const bool areSound = !pair->FindShape(cutter_) || std::ranges::all_of(made, [&](const auto& curve) {
      return curves.HasCloseArcs(*curve, 1, true) && curve->GetEdgeCurve(0);
    });
    std::ranges::move(made, std::back_inserter(found.curves));
    for (const VekSectionCurves::Place& place : places) found.places.push_back(curves.GetUnknowns(place));
    return !curves.IsLost() && areSound;
  }

  // Adds all curves, also those beyond the limits of an endless surface.
  bool AddWide(const Pair& pair, Curves& found) const {
    const VekSectionBySigns section = Read(*pair);
    std::vector<VekSectionCurves::Place> places;
    if (!section.GetHeights().IsKnown()) return false;
    std::ranges::move(MakeCurves(section.GetLines(), section.GetHeights(), kBeside * pair->resolution,
                                 VekSectionCurves(pair, cutter_, section), places),
                      std::back_inserter(found));
    return true;
  }

 private:
  VekSectionBySigns Read(const VekSurSurPair& pair) const {
    const VekSurface& cutter = *pair.surface[cutter_];
    VekCuttingSurface shape = *MakeCutter(pair, cutter_);
    if (FindTipInside(pair, cutter_)) shape.TakeOtherHalf();
    if (shape.GetKind() != VekCuttingSurface::Flat || cutter.GetLimits() != cutter.GetMaxLimits())
      shape.KeepTo(cutter, pair.limits[cutter_]);  // an endless plane reaches everywhere
    std::vector<VekCrease> creases;
    for (const VekCrease& crease : pair.creases)
      if (crease.k / 2 != cutter_) creases.push_back({crease.k % 2, crease.value});
    return VekSectionBySigns(*pair.surface[1 - cutter_], GetReachedPart(pair, cutter_), shape, pair.resolution,
                             cutsBorders_, creases);
  }

  const int cutter_;
  const bool cutsBorders_;
};

// A place on all sides of the seams on which it lies.
std::vector<Section::Unknowns> FindTwins(const VekSurSurPair& pair, const double* x) {
  std::vector<Section::Unknowns> twins;
  for (int seams = 0; seams < 16; ++seams) {
    Section::Unknowns twin;
    std::copy_n(x, 4, twin.begin());
    bool exists = true;
    for (int k = 0; k < 4 && exists; ++k) exists = !(seams >> k & 1) || pair.CrossSeam(k, twin.data());
    if (exists) twins.push_back(twin);
  }
  return twins;
}

// A rounded surface lies a little beside its shape: where surfaces touch, a part may be told by both. So may the common
// side of two walls.
void LeaveOutDoubles(const VekSurSurPair& pair, Section& section) {
  std::vector<VekSurSurCurveRef> told;
  VekCurvesByPlace byPlace(told);
  // Whether a curve leads through a place, and passes.
  const auto isTold = [&](const double* x, const auto& passes) {
    return std::ranges::any_of(FindTwins(pair, x), [&](const Section::Unknowns& twin) {
      return std::ranges::any_of(byPlace.FindThrough(twin.data(), pair.EvalPoint(twin.data())), [&](size_t i) {
        return told[i]->IsContaining(twin.data()) && passes(*told[i].Get());
      });
    });
  };
  std::ranges::stable_sort(section.curves, std::greater(),
                           [](const auto& curve) { return curve->GetApproximateLength(); });
  for (auto& curve : section.curves) {
    const VekMathSetOfPointsND& track = *curve->GetDefinitionPoints();
    double middle[4];
    curve->GetMiddlePoint(middle);
    const auto holdsAll = [&](VekSurSurResultCurve& other) {
      for (int k = 0; k < track.GetNumberOfPoints(); ++k)
        if (std::ranges::none_of(FindTwins(pair, track[k]),
                                 [&](const Section::Unknowns& twin) { return other.IsContaining(twin.data()); }))
          return false;
      return true;
    };
    if (!isTold(middle, holdsAll)) told.emplace_back(curve.release());
  }
  std::erase_if(section.places, [&](const Section::Unknowns& place) {
    return isTold(place.data(), [](const VekSurSurResultCurve&) { return true; });
  });
  section.curves.clear();
  for (VekSurSurCurveRef& curve : told) section.curves.emplace_back(curve.Release());
}

}  // namespace

bool VekIntersectionSurSurGen::ComputeSectionBySigns() {
  const VekSurSurPair& pair = RequirePair();
  int cutter = FindCutter(pair);
  if (cutter < 0) return false;
  const bool mayReach = state_->reaches[0] || state_->reaches[1];
  std::vector<Pair> walls = DivideIntoWalls(state_->pair, 1 - cutter), wideWalls;
  if (mayReach && !walls.empty()) {
    wideWalls = DivideIntoWalls(RequireWidePair(), 1 - cutter);
    if (wideWalls.empty()) walls.clear();  // beyond the limits, a wall is no plane
  }
  if (!walls.empty()) cutter = 1 - cutter;
  Section section;
  const auto read = [&] {
    section = {};
    const Reader reader(cutter, state_->configuration.Get());
    return std::ranges::all_of(walls.empty() ? Divide(state_->pair, cutter) : walls,
                               [&](const Pair& part) { return reader.Add(part, section); });
  };
  if (!read()) {  // where one is rounded, the other one may tell more, and so may a sheet as a whole
    if (walls.empty() && (!IsRounded(pair) || !MakeCutter(pair, 1 - cutter))) return false;
    walls.clear(), cutter = 1 - cutter;
    if (!read()) return false;
  }
  const Reader reader(cutter, state_->configuration.Get());
  if (mayReach && !section.curves.empty()) {
    Curves all;
    for (const Pair& part : walls.empty() ? Divide(RequireWidePair(), cutter) : wideWalls)
      if (!reader.AddWide(part, all)) return false;
    section.curves = VekReachBorder(std::move(all), section.curves, cutter);
  }
  if (!walls.empty() || IsRounded(pair)) LeaveOutDoubles(pair, section);
  const VekMathBox& box = state_->searchBox;
  if (!box.IsEmpty() && !ComeInto(box, pair, section.faces)) section.faces.clear();
  // A place is told once, and not where a curve ends: parts may meet there, or a line lies in a pole as a whole.
  const double beside = kBeside * pair.resolution;
  VekPlacesInSpace told;
  std::vector<VekMathPoint> toldPoints;
  const auto tell = [&](const VekMathPoint& at) { told.Add(at), toldPoints.push_back(at); };
  const auto store = [&](std::unique_ptr<VekSurSurResultCurve>& curve) {
    VekMathPoint ends[2];
    curve->GetExtremityPoints3D(ends[0], ends[1]);
    tell(ends[0]), tell(ends[1]);
    StoreCurveSolution(curve.release());
  };
  VekEndNumbers numbers(*state_, pair);
  for (VekSectionFaces::Face& face : section.faces) {
    std::vector<VekSurSurResultCurve*> edges;
    for (auto& edge : face.edges) edges.push_back(edge.get()), store(edge);
    if (face.isHole) continue;
    numbers.Renew();
    StoreRegion(edges, face.senses, face.isLeftInside);
  }
  for (auto& curve : section.curves)
    if ((box.IsEmpty() || ComesInto(box, *curve)) && (state_->searchesLoops || EndsOnBorder(pair, *curve)))
      store(curve);
  for (Section::Unknowns& place : section.places) {
    // The limits may leave a part of a flat spot, or another longitude of a pole.
    double *const x = place.data(), inside[4];
    pair.domain.MinSquareDistance(x, inside);
    if (pair.ComputeGap(inside) <= pair.resolution)
      std::copy_n(inside, 4, x);
    else if (!pair.IsInside(cutter, x, pair.resolution) && !pair.Move(cutter, inside + 2 * cutter, x))
      continue;
    if (pair.ComputeGap(x) > beside) continue;  // beyond a limit the surface comes nearer
    const VekMathPoint at = pair.EvalPoint(x);
    bool isTold = false;
    told.VisitNear(at, beside, [&](size_t i) { isTold = isTold || toldPoints[i].DistanceTo(at) <= beside; });
    const bool isOnBorder =
        std::ranges::any_of(std::array{0, 1, 2, 3}, [&](int k) { return pair.IsOnBorder(k, x[k]); });
    if (isTold || !(state_->searchesLoops || isOnBorder) || !(box.IsEmpty() || box.IsContaining(at, pair.resolution)))
      continue;
    tell(at), StorePointSolution(x, PtPlain, isOnBorder ? InitBorderSurface : InitLoop);
  }
  TurnCurvesToCircles();
  if (state_->numbersEnds || state_->searchesRegions) ComputeIndexes();
  return true;
}
