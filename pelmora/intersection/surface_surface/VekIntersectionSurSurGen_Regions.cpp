// Regions over which the surfaces lie on each other: closed chains of curves with something in common inside.

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <numeric>
#include <optional>
#include <set>

#include "VekCommonNormal.h"
#include "VekCurveNode.h"
#include "VekCurvesByPlace.h"
#include "VekEdgeCurve.h"
#include "VekEndNumbers.h"
#include "VekFlatCell.h"
#include "VekFlatParts.h"
#include "VekFoldedSheets.h"
#include "VekFollowLine.h"
#include "VekGeoFactory.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMeantFaces.h"
#include "VekNearCopies.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRegionPolygon.h"
#include "VekSharedArea.h"
#include "VekSharedFaces.h"
#include "VekSharedSheet.h"
#include "VekSurSurSearch.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekEdgeCurveQuality.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// Whether a loop goes around something on both surfaces, and in the same sense.
bool AreAlike(const VekSurSurPair& pair, const VekRegionPolygon polygons[2]) {
  constexpr double kRounding = 1e-3;  // in resolutions: the way along a seam and back goes around nothing
  const double least = kRounding * pair.resolution;
  double places[2][2];
  // Lengths become steps of an unknown by division by its speed, so the margin around the inside
  // place is the same length on both surfaces. A loop without such a place on either surface is
  // refused.
  for (const int side : {0, 1})
    if (!polygons[side].FindInside(least / pair.speed[2 * side], least / pair.speed[2 * side + 1], places[side][0],
                                   places[side][1]))
      return false;
  VekMathVector normals[2];
  VekSurParam there;
  // Without a partner or a normal the senses can't be compared. The loop then passes, and the
  // further tests in FindConfusedFaces decide.
  if (!pair.surface[1]->InvertPoint(pair.EvalPoint(0, places[0]), pair.limits[1], there)) return true;
  if (!pair.surface[0]->EvalNormal(pair.surface[0]->CreateParam(places[0][0], places[0][1]), normals[0]) ||
      !pair.surface[1]->EvalNormal(there, normals[1]))
    return true;
  // The sign of an area tells which way the loop turns in the unknowns of that surface. Areas 3
  // and 2 pass whatever the normals are; 3 and -2 pass only when the normals point against each
  // other, since the same loop then looks mirrored from one surface to the other.
  return (polygons[0].GetArea() > 0) == (polygons[1].GetArea() > 0) || normals[0] * normals[1] < 0;
}

// `isOfArea`: on the border of one.
std::unique_ptr<VekSurSurResultCurve> MakeFoldedCurve(const std::shared_ptr<VekSurSurPair>& pair,
                                                      VekFoldedSheets::Curve nodes, bool isOfArea) {
  // Only nodes with a gap above the resolution are touched. They try the next lower number in one
  // unknown after the other, keep the first that closes the gap, and get the old value back where
  // it did not help. `nodes` is a copy, so the caller's nodes stay as they were.
  for (VekCurveNode& node : nodes)
    for (int k = 0; k < 4 && pair->ComputeGap(node.x) > pair->resolution; ++k) {
      const double at = node.x[k];
      node.x[k] = std::nextafter(at, -HUGE_VAL);  // a sheet may be torn where the line ends it
      if (pair->ComputeGap(node.x) > pair->resolution) node.x[k] = at;
    }
  // FindBorder gives the unknown that stays on a border from end to end, 0 to 3, or 4 when there
  // is none. `nodes` must not be empty.
  const bool isOnBorder = isOfArea || pair->FindBorder(nodes.front().x, nodes.back().x) < 4;
  const int flag = isOnBorder ? VekIntersectionSurSurGen::CurveOnBorder : VekIntersectionSurSurGen::CurveMarched;
  return nodes.size() == 2 ? VekMakeLine(pair, nodes[0].x, nodes[1].x, flag) : VekMakeCurve(pair, nodes, flag);
}

// Whether a curve ends inside one of the surfaces, not on a border for good.
bool EndsInside(const VekSurSurPair& pair, VekSurSurResultCurve& curve) {
  if (VekIsInnerBorder(curve)) return true;  // on a side of the search box, beyond which the surfaces go on
  double ends[2][4], way[4];
  curve.GetExtremities(ends[0], ends[1]);
  // The change of each unknown from end to end tells which borders the curve runs towards and
  // which it runs along.
  for (int k = 0; k < 4; ++k) way[k] = ends[1][k] - ends[0][k];
  constexpr double kAlong = 0.05;  // the sine of an angle at which it may run along a border
  // On a curve with 10 between its ends, an unknown must change by more than 0.5 in length to
  // count. If u changes by only 0.3, the curve runs along a border of u, and lying on that border
  // is no reason for it to end.
  const double least = std::max(pair.resolution, kAlong * pair.ComputeLength(way));
  // One end that stops on no such border is enough.
  return std::any_of(ends, ends + 2, [&](const double* x) {
    for (int k = 0; k < 4; ++k)  // an end on another border ends there for good
      if (std::fabs(way[k]) * pair.speed[k] > least && pair.IsOnBorder(k, x[k])) return false;
    return true;
  });
}

// Follows a border from corner to corner of areas, where the surfaces touch along it without sharing one. `edges`: of
// the areas.
std::vector<std::unique_ptr<VekSurSurResultCurve>> FollowContacts(const std::shared_ptr<VekSurSurPair>& pair,
                                                                  VekSurSurResultCurve& border,
                                                                  const std::vector<VekSurSurResultCurve*>& edges) {
  const VekMathSetOfPointsND& track = *border.GetDefinitionPoints();
  const int last = track.GetNumberOfPoints() - 1;
  // Positions are counted in points of the track: 0 is its first point, `last` its last one, and
  // an edge may end at a fraction between two points. The ends of the border itself are corners
  // too, so the outermost stretches are looked at as well.
  std::vector<double> corners = {0, static_cast<double>(last)};
  double ends[2][4], middle[4], position;
  for (VekSurSurResultCurve* const edge : edges) {
    edge->GetExtremities(ends[0], ends[1]);
    for (const double* const end : ends)
      if (pair->IsOnTrack(track, end, &position)) corners.push_back(position);
  }
  // Neighbours in this order bound one stretch. Edges that meet in a corner give it twice, and the
  // empty stretch between the two is skipped below by IsSamePlace.
  std::ranges::sort(corners);
  // It must have one value at both ends, and that value must be a border. Otherwise k becomes 4,
  // the loop below does not run and no contacts are returned.
  int k = 0;  // the unknown that is constant on it
  while (k < 4 && (track[0][k] != track[last][k] || !pair->IsOnBorder(k, track[0][k]))) ++k;
  std::vector<std::unique_ptr<VekSurSurResultCurve>> contacts;
  for (size_t i = 1; i < corners.size() && k < 4; ++i) {
    for (const size_t end : {0, 1}) pair->EvalOnTrack(track, corners[i - 1 + end], ends[end]);
    pair->EvalOnTrack(track, std::midpoint(corners[i - 1], corners[i]), middle);
    // The constant unknown is put exactly on the border again before the other surface is
    // projected to, as evaluation between points may leave it slightly off.
    middle[k] = track[0][k];
    // A stretch is passed over when it has no length, when its middle has no partner or a gap
    // above `exact`, or when an edge of an area already holds that middle. The resolution is not
    // the measure here, because surfaces may stay within it without touching.
    if (pair->IsSamePlace(ends[0], ends[1]) || !pair->Project(k / 2, middle) ||
        pair->ComputeGap(middle) > pair->exact ||
        std::ranges::any_of(edges, [&](VekSurSurResultCurve* edge) { return edge->IsContaining(middle) == 2; }))
      continue;
    // `low` and `high` refer into `ends`, so that must not change before VekFollowLine has read
    // them.
    const auto [low, high] = std::minmax(ends[0][k ^ 1], ends[1][k ^ 1]);
    if (auto contact = VekFollowLine(pair, k, middle, {low, high}, border.GetCreatorFlag()))
      contacts.push_back(std::move(contact));
  }
  return contacts;
}

// Finds the areas over which the surfaces lie on each other, and returns those of their borders that no region has yet.
std::vector<std::unique_ptr<VekSurSurResultCurve>> ExploreAreas(VekSurSurState& state) {
  const VekSurSurPair& pair = *state.pair;
  VekSharedArea area(state.pair);
  // True as long as there are no regions but those of flat parts. In later rounds only places from
  // the search can lead to new areas.
  const bool isFirst = state.regions.size() == state.flatRegions;
  if (isFirst && !pair.creases.empty()) area.ExploreAll();
  double place[4];
  // The middle is taken because the ends of a border curve may be shared with curves that leave
  // the area.
  for (VekSurSurCurveRef& curve : state.curves) {
    if (!isFirst) break;  // they were explored
    if (curve->GetCreatorFlag() != VekIntersectionSurSurGen::CurveOnBorder) continue;
    curve->GetMiddlePoint(place);
    area.Explore(place);
  }
  // An area that reaches no border shows itself by places of contact everywhere.
  bool isInside = false;
  // There may be no search yet, and only one that met a continuum has places to offer.
  if (state.search && state.search->HasContinuum()) {
    const std::vector<std::array<VekRegionPolygon, 2>> regions = VekMakePolygons(state);
    const VekRegionsByPlace byPlace(regions);
    for (const auto& start : state.points) {
      if (start->_InitType != VekIntersectionSurSurGen::InitLoop) continue;
      start->GetUVRS(place);
      // A start within a known region would only lead to that region again. One outside sets
      // `isInside`, which lets ExploreAll run below in later rounds too.
      if (!byPlace.Hold(pair, place, regions)) area.Explore(place), isInside = true;
    }
  }
  // Borders and the search show places of some areas only, and there may be thousands.
  if ((isFirst || isInside) && area.HasBorders()) area.ExploreAll();
  for (auto& contact : area.MakeContacts()) state.contacts.emplace_back(contact.release());
  std::ranges::copy(area.GetCrossings(), std::back_inserter(state.crossings));
  std::vector<std::unique_ptr<VekSurSurResultCurve>> borders = area.MakeBorders();
  state.areApproximations |= !borders.empty();  // as nearly all smooth surfaces that share an area
  // A place just beside a region leads to the same area again.
  std::vector<VekSurSurCurveRef> edges;
  for (const auto& region : state.regions)
    for (int i = 0; i < region->GetNumberOfEdges(); ++i) edges.push_back(VekSurSurCurveRef::Share(region->GetEdge(i)));
  VekCurvesByPlace edgesByPlace(edges);
  std::vector<std::array<VekRegionPolygon, 2>> flats;  // in which poles may look like borders
  if (state.flatRegions > 0) flats = VekMakePolygons(state);
  const VekRegionsByPlace flatsByPlace(flats);
  // The index by place only narrows the choice; IsContaining decides, and only its answer 2 counts
  // as lying on the edge. The middle of a border stands for the whole border.
  std::erase_if(borders, [&](const auto& border) {
    border->GetMiddlePoint(place);
    return flatsByPlace.Hold(pair, place, flats) ||
           std::ranges::any_of(edgesByPlace.Find([&](const auto& reach) { return reach.Holds(place); }),
                               [&](size_t i) { return edges[i]->IsContaining(place) == 2; });
  });
  return borders;
}

}  // namespace

// New borders of areas take the place of the known border curves they run along. Curves to be
// replaced are first marked and their remaining contacts stored, then the marked ones are removed,
// and only then are the borders added that no remaining curve holds.
void VekIntersectionSurSurGen::ComputeInnerBorders() {
  const VekSurSurPair& pair = RequirePair();
  std::vector<std::unique_ptr<VekSurSurResultCurve>> borders = ExploreAreas(*state_);
  if (borders.empty()) return;
  double place[4];
  // These pointers outlive the move of ownership from `borders` to `found`, so that `replace` can
  // use them in both passes below.
  std::vector<VekSurSurResultCurve*> edges;
  for (const auto& border : borders) edges.push_back(border.get());
  // They replace the stretches that go on until the surfaces are a resolution apart. Elsewhere a border may only touch.
  const auto replace = [&](VekSurSurResultCurve& curve) {
    // The mark also keeps a curve from being replaced twice, which would store its contacts twice.
    // A curve that ends on other borders at both ends stays.
    if (curve._RemovalMark || curve.GetCreatorFlag() != CurveOnBorder || !EndsInside(pair, curve)) return;
    curve._RemovalMark = 1;
    for (auto& contact : FollowContacts(state_->pair, curve, edges)) state_->contacts.emplace_back(contact.release());
  };
  // Along a seam, the middle of a curve has a copy on the other side. True when the visit ended there.
  const auto visitCopies = [&](VekSurSurResultCurve& curve, const auto& visit) {
    // `place` is shared: visitCopies writes it and the visits read it. A visit must therefore take
    // its place from there and leave it unchanged.
    curve.GetMiddlePoint(place);
    if (visit()) return true;
    for (int k = 0; k < 4; ++k) {
      const double here = place[k];
      // CrossSeam moves the unknown to the other side of the seam. The old value is put back
      // afterwards, so that each copy differs from the middle in one unknown only.
      if (!pair.CrossSeam(k, place)) continue;
      if (visit()) return true;
      place[k] = here;
    }
    return false;
  };
  // The index gives ranks in `state_->curves`. They hold until RemoveRedundantCurves, as `replace`
  // only marks curves and stores contacts elsewhere.
  VekCurvesByPlace byPlace(state_->curves);
  for (const auto& border : borders)
    visitCopies(*border, [&] {
      // The visit returns false even after a match, so that curves on the other side of a seam are
      // replaced as well.
      for (const size_t i : byPlace.Find([&](const auto& reach) { return reach.Holds(place); }))
        if (state_->curves[i]->IsContaining(place) == 2) replace(*state_->curves[i].Get());
      return false;
    });
  std::vector<VekSurSurCurveRef> found;
  for (auto& border : borders) found.emplace_back(border.release());
  // From here on `borders` holds null pointers only; the curves are in `found`.
  VekCurvesByPlace foundByPlace(found);
  const auto isOnBorder = [&] {
    return std::ranges::any_of(foundByPlace.Find([&](const auto& reach) { return reach.Holds(place); }),
                               [&](size_t i) { return found[i]->IsContaining(place) == 2; });
  };
  // The first pass asked whether the middle of a border lies on a curve, this one asks the
  // reverse. With a border from 0 to 10 and a curve from 0 to 2, the middle 5 misses the curve,
  // but the curve's middle 1 lies on the border.
  for (VekSurSurCurveRef& curve : state_->curves)
    if (!curve->_RemovalMark && (VekIsInnerBorder(*curve.Get()) || visitCopies(*curve.Get(), isOnBorder)))
      replace(*curve.Get());
  // This must come before the next index: marked curves would still seem to hold the new borders,
  // and their removal shifts the ranks.
  RemoveRedundantCurves();
  VekCurvesByPlace knownByPlace(state_->curves);
  // The missing ones are collected first and stored after the loop, so that the list and the index
  // over it agree while they are asked.
  std::vector<size_t> missing;
  for (size_t i = 0; i < found.size(); ++i) {
    found[i]->GetMiddlePoint(place);
    const auto holds = [&](size_t known) {
      VekSurSurResultCurve& curve = *state_->curves[known].Get();
      // A curve that was marched doesn't count, even if it runs through the same place.
      return curve.GetCreatorFlag() == CurveOnBorder && curve.IsContaining(place) == 2;
    };
    if (std::ranges::none_of(knownByPlace.Find([&](const auto& reach) { return reach.Holds(place); }), holds))
      missing.push_back(i);
  }
  for (const size_t i : missing) state_->curves.push_back(std::move(found[i]));
  CutAtCrossings(false);  // along a border, surfaces may touch beyond the area
}

// Each round looks for chains among the curves that the last one left, and the rounds end with the
// first that adds no region.
void VekIntersectionSurSurGen::ComputeConfusedFaces() {
  // Regions on both sides of a seam have each a curve along it, and so all are found before any curve goes.
  while (FindConfusedFaces()) {
  }
  CleanCurveInSurface();
}

// Tells the search which cells the regions cover. The result is whether anything is left to
// search: false as soon as the regions fill the domain of one of the surfaces.
bool VekIntersectionSurSurGen::LeaveRegionsOut() {
  if (state_->regions.empty()) return true;
  const VekSurSurPair& pair = RequirePair();
  using Regions = std::vector<std::array<VekRegionPolygon, 2>>;
  // The search keeps the function given to it beyond this call, so the polygons are shared with it
  // and the rest is captured by value.
  const auto regions = std::make_shared<const Regions>(VekMakePolygons(*state_));
  const VekRegionsByPlace byPlace(*regions);
  std::array<double, 4> near, margin;
  // With a resolution of 0.001 and a speed of 2, `near` is 0.0005 in that unknown.
  for (size_t k = 0; k < 4; ++k) near[k] = pair.resolution / pair.speed[k], margin[k] = kBesideRegion * near[k];
  // The answer is 1 for a cell that one region holds, and stays -1 for a cell that no region near
  // it reaches. `c` is the middle of the cell and `h` its reach to each side.
  RequireSearch().SetSharedAreas([regions, byPlace, near, margin](int side, const double* c, const double* h) {
    const size_t i = static_cast<size_t>(side);
    const double wide[2] = {h[0] + margin[2 * i], h[1] + margin[2 * i + 1]};
    int answer = -1;
    constexpr double kPoint[2] = {0, 0};
    byPlace.VisitNear(side, c, kPoint, [&](size_t rank) {  // no other region can hold all of it
      const VekRegionPolygon& region = (*regions)[rank][i];
      // The cell widened by the margin may lie clearly inside, or Holds may accept the cell itself
      // with its finer measures. Returning false ends the visit at the first region that holds it.
      if (region.Compare(c, wide) == 1 || region.Holds(c, h, &near[2 * i], &margin[2 * i])) answer = 1;
      return answer < 1;
    });
    if (answer == 1) return answer;
    // No region holds the cell as a whole, so now those that reach the widened cell are asked,
    // until one answers other than negatively.
    byPlace.VisitNear(side, c, wide, [&](size_t rank) {
      answer = (*regions)[rank][i].Compare(c, wide);
      return answer < 0;
    });
    return answer;
  });
  return std::ranges::none_of(std::array{0, 1}, [&](int side) {
    constexpr double kAll = 1 - 1e-6;
    double area = 0;
    for (const auto& region : *regions) {
      const VekRegionPolygon& polygon = region[static_cast<size_t>(side)];
      // A polygon with more than one closed line may have holes, so its area can't prove that the
      // side is covered. The search then goes on.
      if (polygon.ends.size() > 1) return false;
      // The sign only tells the sense of the border, and regions of opposite sense would cancel
      // each other out.
      area += std::fabs(polygon.GetArea());
    }
    // The share leaves room for rounding: of a domain of 10 by 5, the regions must fill 49.99995.
    return area >= kAll * pair.domain.GetInterval(2 * side).Length() * pair.domain.GetInterval(2 * side + 1).Length();
  });
}

// Reads the first two unknowns and writes the last two, which may be unset on entry and stay
// untouched when the point has no partner on the second surface.
bool VekIntersectionSurSurGen::FindPartner(const VekSurSurResultCurve&, double* uvrs) const {
  const VekSurSurPair& pair = RequirePair();
  VekSurParam there;
  if (!pair.surface[1]->InvertPoint(pair.EvalPoint(0, uvrs), pair.limits[1], there)) return false;
  there.GetParams(uvrs[2], uvrs[3]);
  return true;
}

// Turns closed chains of curves into regions where a place inside has a partner on the other
// surface, and so have samples around it. The result is whether a region was added.
bool VekIntersectionSurSurGen::FindConfusedFaces() {
  const VekSurSurPair& pair = RequirePair();
  const size_t known = state_->regions.size();
  const auto hasNew = [&] { return state_->regions.size() > known; };
  VekClosedChainFinder finder(pair, state_->curves);
  std::optional<VekRegionHoles> holes;
  bool isLeft = true;  // whether the area must lie on the left
  // NextAround gives chains until it has no more; then `isLeft` becomes false for good, and Next
  // gives the rest. Both refill the same `chain`.
  for (std::vector<VekChainLink> chain; (isLeft && (isLeft = finder.NextAround(chain))) || finder.Next(chain);) {
    const VekRegionPolygon polygons[2] = {VekMakePolygon(state_->curves, chain, 0),
                                          VekMakePolygon(state_->curves, chain, 1)};
    if (chain.size() == 2 && !AreAlike(pair, polygons)) continue;  // along a seam and back
    // These chains must run with the area on their left on the first surface, where a negative
    // area means the other sense.
    if (isLeft && polygons[0].GetArea() < 0) continue;
    VekRegionPolygon inner = VekMakePolygon(state_->curves, chain, 0, true);
    double x[4];
    // Made once, and only if a chain gets this far. The holes refer to the curve list, which
    // doesn't shrink while chains are sought.
    if (!holes) holes.emplace(pair, state_->curves, 0);
    // The chain's own curves are named so that they aren't taken for holes in their own area.
    std::set<const VekSurSurResultCurve*> own;
    for (const VekChainLink& link : chain) own.insert(state_->curves[link.curve].Get());
    holes->AddTo(inner, own);
    // Two curves of one contact are no region.
    constexpr double kLeastSize = 50;  // in resolutions
    // At a resolution of 0.001 and a speed of 2, a place must be 0.025 away from the border in
    // that unknown.
    const double beside[2] = {kLeastSize * pair.resolution / pair.speed[0],
                              kLeastSize * pair.resolution / pair.speed[1]};
    // Walks from the inside place `x` towards 25 corners spread around the border. With 100
    // corners these are 0, 4, 8 and so on; from u = 0 towards u = 10 the samples lie at 6.2 and
    // 3.1 in turn. Samples too near to the border are not judged, since partners may be missing
    // there by rounding.
    const auto havePartedInside = [&] {  // between the place found there and the border
      constexpr size_t kPlaces = 25;
      for (size_t i = 0; i < kPlaces; ++i) {
        const size_t corner = i * inner.u.size() / kPlaces;
        const double share = i % 2 ? 0.31 : 0.62;  // surfaces may cross at even distances
        double at[4] = {std::lerp(x[0], inner.u[corner], share), std::lerp(x[1], inner.v[corner], share)};
        if (inner.Compare(at, beside) == 1 && !FindPartner(*state_->curves[chain[0].curve].Get(), at)) return true;
      }
      return false;
    };
    // The order matters: FindInside sets the place that FindPartner and havePartedInside read.
    if (!inner.FindInside(beside[0], beside[1], x[0], x[1]) || !FindPartner(*state_->curves[chain[0].curve].Get(), x) ||
        havePartedInside())
      continue;
    std::vector<VekSurSurResultCurve*> edges;
    std::vector<short> senses;
    for (const VekChainLink& link : chain)
      edges.push_back(state_->curves[link.curve].Get()), senses.push_back(link.isForward ? 1 : -1);
    // AddRegion only marks the edges. Removing them here, as StoreRegion does, would shift the
    // ranks that the finder and its chains use.
    AddRegion(edges, senses, {polygons[0].GetArea() > 0, polygons[1].GetArea() > 0});
    if (isLeft) finder.Take(chain);
  }
  // Now that no chain is needed any more, the marked curves can leave the list.
  if (hasNew()) RemoveBordersOfRegions(known);
  return hasNew();
}

// For edges that are already in the curve list: it makes one region of them and takes them out of
// the list. The region just added is the last one, so the cleaning starts there.
void VekIntersectionSurSurGen::StoreRegion(const std::vector<VekSurSurResultCurve*>& edges,
                                           const std::vector<short>& senses, const std::array<bool, 2>& isLeftInside) {
  AddRegion(edges, senses, isLeftInside);
  RemoveBordersOfRegions(state_->regions.size() - 1);
}

// `edges` and `senses` go together by rank, so there must be a sense for each edge. The caller has
// to call RemoveBordersOfRegions afterwards, or the edges stay marked.
void VekIntersectionSurSurGen::AddRegion(const std::vector<VekSurSurResultCurve*>& edges,
                                         const std::vector<short>& senses, const std::array<bool, 2>& isLeftInside) {
  auto region = std::make_unique<VekSurSurResultLoop>(state_->surfaces[0], state_->surfaces[1], edges.data(),
                                                      static_cast<int>(edges.size()));
  region->SetOrientations(isLeftInside[0] ? 1 : -1, isLeftInside[1] ? 1 : -1);
  for (size_t i = 0; i < edges.size(); ++i) {
    // One curve carries the unknowns of both surfaces, so its sense in the loop is the same on
    // both.
    region->SetEdgeSides(static_cast<int>(i), senses[i], senses[i]);
    edges[i]->_RemovalMark = 3;  // it belongs to the region now
  }
  StoreSurfaceSolution(region.release());
}

// First the marked curves leave the list, then the marks are cleared on the edges, which live on
// in their regions. Cleared earlier, the edges would stay in the list as curves too.
void VekIntersectionSurSurGen::RemoveBordersOfRegions(size_t first) {
  RemoveRedundantCurves();
  for (; first < state_->regions.size(); ++first)
    for (int i = 0; i < state_->regions[first]->GetNumberOfEdges(); ++i)
      state_->regions[first]->GetEdge(i)->_RemovalMark = 0;
}

// The pointer returned is that of the last curve in the list, where StoreCurveSolution has just
// put it.
VekSurSurResultCurve* VekIntersectionSurSurGen::StoreLine(const double* from, const double* to,
                                                          VekSurSurResultCurveType type) {
  StoreCurveSolution(VekMakeLine(state_->pair, from, to, type).release());
  return state_->curves.back().Get();
}

bool VekIntersectionSurSurGen::ComputeSharedSheet() {
  const std::optional<VekSharedSheet> sheet = VekSharedSheet::Find(RequirePair());
  if (sheet) StoreSheet(*sheet);
  return sheet.has_value();
}

// True means that nothing is left to search. False doesn't mean that nothing was stored: a sheet
// that covers only part of the domain is stored too, and the search goes on around it.
bool VekIntersectionSurSurGen::ComputeSharedCopy() {
  const VekSurSurPair& pair = RequirePair();
  const std::optional<VekSharedSheet> sheet = VekSharedSheet::FindCopy(pair);
  if (!sheet) return false;
  bool isAll = true;
  for (int k = 0; k < 4; ++k) {
    // The rank k % 2 chooses between the two directions of the sheet, and k / 2 the surface: for k
    // = 3 these are the ends in the second direction on the second surface.
    const double(&ends)[2] = sheet->GetStretches(k % 2)[0].ends[k / 2];
    const VekMathInterval searched = RequireSearchPair().domain.GetInterval(k), whole = pair.domain.GetInterval(k);
    if (ends[1] < searched.GetMin() || ends[0] > searched.GetMax()) return false;  // beside the search box
    // A stretch may fall short by a resolution: with a speed of 1 and a resolution of 0.001,
    // 9.9995 covers a length of 10, and 9.99 doesn't.
    isAll &= whole.Length() <= ends[1] - ends[0] + pair.resolution / pair.speed[k];
  }
  // Near copies get the first try where the sheet is only partial, before anything of it is
  // stored.
  if (!isAll && ComputeNearCopies()) return true;
  StoreSheet(*sheet);
  LeaveRegionsOut();
  state_->areApproximations = true;
  return isAll;
}

// Sheets that lie beside each other everywhere are one, or cross where their heights say so.
bool VekIntersectionSurSurGen::ComputeNearCopies() {
  // The comparison is of whole surfaces, so it is left out when a search box, a reach or earlier
  // regions limit the task.
  if (!state_->searchesLoops || !state_->searchBox.IsEmpty() || state_->reaches[0] || state_->reaches[1] ||
      !state_->regions.empty())
    return false;
  // Called so that `state_->pair` is there for the next line.
  RequirePair();
  const std::optional<VekNearCopies> copies = VekNearCopies::Find(state_->pair);
  if (!copies) return false;
  if (copies->AreOne()) {
    std::vector<VekSurSurResultCurve*> edges;
    // The pointer is noted before ownership goes to the curve list. AddRegion reads one sense for
    // each edge, and the four given below allow for four sides at most.
    for (auto& side : copies->FollowSides()) edges.push_back(side.get()), StoreCurveSolution(side.release());
    if (edges.empty()) return false;
    VekEndNumbers(*state_, *state_->pair).Renew();
    StoreRegion(edges, {1, 1, -1, -1}, {true, true});
    ComputeIndexes();
    return true;
  }
  std::optional<VekNearCopies::Curves> crossings = copies->FindCrossings();
  // Nothing has been stored so far, so the caller may still try another way. An empty list is an
  // answer only if PartClearly doesn't hold.
  if (!crossings || (crossings->empty() && copies->PartClearly())) return false;
  for (auto& curve : *crossings) StoreCurveSolution(curve.release());
  ComputeIndexes();
  return true;
}

// False only when no folded sheets are found. After that the result is complete, even if nothing
// of it lies in the search box.
bool VekIntersectionSurSurGen::ComputeFoldedSheets() {
  const std::optional<VekFoldedSheets> sheets = VekFoldedSheets::Find(RequirePair());
  if (!sheets) return false;
  const auto store = [&](const VekFoldedSheets::Curve& nodes, bool isOfArea) {
    StoreCurveSolution(MakeFoldedCurve(state_->pair, nodes, isOfArea).release());
    return state_->curves.back().Get();
  };
  // What lies in the search box only in part is found as a whole.
  const VekMathBox& box = state_->searchBox;
  const auto isInBox = [&](const VekFoldedSheets::Curve& nodes) {
    VekMathBox own;
    for (const VekCurveNode& node : nodes) own.AddInside(state_->pair->EvalPoint(node.x));
    return box.IsEmpty() || own.IsIntersecting(box, state_->pair->resolution);
  };
  VekEndNumbers numbers(*state_, RequirePair());
  for (const VekFoldedSheets::Border& border : sheets->borders) {
    // The whole border is tested at once, so that a region never lacks an edge that lies outside
    // the box by itself.
    VekFoldedSheets::Curve all;
    for (const VekFoldedSheets::Curve& curve : border.curves) all.insert(all.end(), curve.begin(), curve.end());
    if (!isInBox(all)) continue;
    std::vector<VekSurSurResultCurve*> edges;
    for (const VekFoldedSheets::Curve& curve : border.curves) edges.push_back(store(curve, true));
    // The numbers are renewed while the new edges are still in the curve list, from which
    // StoreRegion takes them.
    numbers.Renew();
    // A border without an area on the first surface leaves its curves as they are, and no region.
    if (border.areas[0] > 0) StoreRegion(edges, std::vector<short>(edges.size(), 1), {true, border.areas[1] > 0});
  }
  // They run as other curves do: along a border, or with the first surface on the positive side.
  for (const VekFoldedSheets::Curve& line : sheets->lines) {
    if (!isInBox(line)) continue;
    VekSurSurResultCurve& curve = *store(line, false);
    // On a border with constant u, `along` is v: a line on which v falls from 8 to 2 is reversed,
    // so that v grows. Away from borders the signature on the first surface decides.
    const int k = state_->pair->FindBorder(line.front().x, line.back().x), along = k ^ 1;
    if (k < 4 ? line.front().x[along] > line.back().x[along] : curve.GetSignatureOn(0) == VekIntersectionSignNegative)
      curve.Reverse();
  }
  for (const VekFoldedSheets::Place& place : sheets->points)
    if (isInBox({{0, place.data()}})) StorePointSolution(place.data(), PtPlain, InitBorderBorder);
  ComputeIndexes();
  return true;
}

// Each stretch in the first direction is combined with each in the second. Depending on their
// widths, a pair gives a region, a line or a single point.
void VekIntersectionSurSurGen::StoreSheet(const VekSharedSheet& sheet) {
  const VekSurSurPair& pair = RequirePair();
  using Stretch = VekSharedSheet::Stretch;
  // `i` picks the end in the first direction, `j` that in the second. With u from 0 to 4 and 10 to
  // 14, and v from 0 to 2 and 5 to 7, ends 1 and 0 give 4, 0, 14, 5.
  const auto getCorner = [](const Stretch& u, const Stretch& v, int i, int j) {
    return std::array<double, 4>{u.ends[0][i], v.ends[0][j], u.ends[1][i], v.ends[1][j]};
  };
  // A side is no curve when its ends agree, or when the unknown that is constant on it lies at a
  // pole of the first surface, where the whole side is one point.
  const auto isPoint = [&](const std::array<double, 4>& from, const std::array<double, 4>& to) {
    const int along = from[0] == to[0] ? 1 : 0;
    return from == to || pair.IsPole(along ^ 1, from[along ^ 1]);
  };
  VekEndNumbers numbers(*state_, pair);
  for (const Stretch& u : sheet.GetStretches(0))
    for (const Stretch& v : sheet.GetStretches(1)) {
      // Around the common part; of a line without width only one way.
      const std::array<double, 4> corners[5] = {getCorner(u, v, 0, 0), getCorner(u, v, 1, 0), getCorner(u, v, 1, 1),
                                                getCorner(u, v, 0, 1), getCorner(u, v, 0, 0)};
      const bool isRegion = u.hasWidth && v.hasWidth;
      std::vector<VekSurSurResultCurve*> edges;
      // Without width in one direction, the first two sides hold the line once, and the other side
      // has equal ends and is dropped. Without any width no edge is left, and the corner is stored
      // as a point.
      for (int i = 0; i < (isRegion ? 4 : 2); ++i)
        if (!isPoint(corners[i], corners[i + 1]))
          edges.push_back(StoreLine(corners[i].data(), corners[i + 1].data(), CurveOnBorder));
      if (edges.empty()) StorePointSolution(corners[0].data(), PtPlain, InitBorderBorder);
      if (!isRegion) continue;
      numbers.Renew();
      std::array<bool, 2> isLeftInside;
      // The corners go along u first, then along v, which has the area on the left if both grow or
      // both fall. With u from 14 to 10 and v from 5 to 7 it lies on the right.
      for (size_t side = 0; side < 2; ++side)
        isLeftInside[side] = (u.ends[side][1] > u.ends[side][0]) == (v.ends[side][1] > v.ends[side][0]);
      StoreRegion(edges, std::vector<short>(edges.size(), 1), isLeftInside);
    }
  ComputeIndexes();
}

namespace {

using FlatCurves = std::vector<std::unique_ptr<VekSurSurResultCurve>>;

// Nothing when one of the lines can't be followed.
std::optional<FlatCurves> FollowFlatLines(const std::shared_ptr<VekSurSurPair>& pair, const VekMathIntervalND& part,
                                          const std::vector<VekSharedFaces::Line>& lines) {
  FlatCurves curves;
  for (const VekSharedFaces::Line& line : lines) {
    curves.push_back(VekFollowLine(pair, line.k, line.place.data(), {line.low, line.high},
                                   VekIntersectionSurSurGen::CurveOnBorder, &part, line.meant ? kOneCorner : 1,
                                   line.meant ? &*line.meant : nullptr));
    if (!curves.back()) return std::nullopt;
    curves.back()->TurnToCircle();
    // Measured last, on the curve as TurnToCircle has left it.
    VekMeasureGapOfArcs(*curves.back(), line.meant && line.meant->isCommon);
  }
  return curves;
}

// Whether surfaces that share a flat part up to a line are together beyond a place on it.
bool AreTogetherBeyond(const VekSurSurPair& pair, const VekMathIntervalND& part, int side, std::array<double, 4> x) {
  constexpr double kBeyond = 0.1;  // of the next cell
  bool isBeyond[2] = {false, false};
  for (int k = 0; k < 4; ++k) {
    double& value = x[static_cast<size_t>(k)];
    // `at` keeps the value from before the move, so that the second end is compared with the place
    // itself.
    const double near = kOneCorner * pair.resolution / pair.speed[k], at = value;
    for (const bool isHigh : {false, true}) {
      const double end = isHigh ? part.GetMax(k) : part.GetMin(k);
      // Beyond a border there is nothing to look at, so only ends inside the surface count.
      if (std::fabs(at - end) > near || pair.IsOnBorder(k, end)) continue;
      const std::vector<double> breaks = pair.FindBreaks(k);
      // With breaks at 0, 2, 5 and 9 and an end at 5, the next one is 9 upwards and 2 downwards,
      // and the value becomes 5.4 or 4.7.
      const auto next = isHigh ? std::upper_bound(breaks.begin(), breaks.end(), end)
                               : std::lower_bound(breaks.begin(), breaks.end(), end) - 1;
      value = std::lerp(end, *next, kBeyond), isBeyond[k / 2] = true;
    }
  }
  // The place must have been moved beyond the part on both surfaces. If only one goes on there,
  // they can't go on together.
  return isBeyond[0] && isBeyond[1] && pair.Project(side, x.data());
}

// Whether they go on together, as bent sheets do. Walls that only touch are together in the middle at most.
bool GoOnTogether(const VekSurSurPair& pair, const VekMathIntervalND& part, const VekSharedFaces::Line& line) {
  // `other` is the rank of the other surface's first unknown: 2 for side 0, and 0 for side 1.
  const int side = line.k / 2, other = 2 - 2 * side;
  if (!AreTogetherBeyond(pair, part, side, line.place)) return false;
  constexpr double kAside = 0.31;  // of the line
  double x[4];
  std::copy_n(line.place.data(), 4, x);
  // A second place away from the middle: on a line from 2 to 12 it is at 5.1.
  x[line.k ^ 1] = std::lerp(line.low, line.high, kAside);
  VekSurParam there;
  // Without a partner the second place can't be judged, and the first one decides alone.
  if (!pair.surface[1 - side]->InvertPoint(pair.EvalPoint(side, x), pair.GetLimits(1 - side, part), there)) return true;
  there.GetParams(x[other], x[other + 1]);
  return AreTogetherBeyond(pair, part, side, {x[0], x[1], x[2], x[3]});
}

}  // namespace

// The lines of all faces are followed before any is stored, so false leaves the solution
// unchanged.
bool VekIntersectionSurSurGen::StoreFaces(const VekSharedFaces& shared, const VekMathIntervalND& part,
                                          VekEndNumbers& numbers) {
  std::vector<FlatCurves> all;
  for (const std::vector<VekSharedFaces::Line>& face : shared.faces) {
    std::optional<FlatCurves> curves = FollowFlatLines(state_->pair, part, face);
    if (!curves) return false;
    all.push_back(std::move(*curves));
  }
  for (size_t i = 0; i < all.size(); ++i) {
    std::vector<VekSurSurResultCurve*> edges;
    std::vector<short> senses;
    for (size_t j = 0; j < all[i].size(); ++j) {
      const VekSharedFaces::Line& line = shared.faces[i][j];
      double start[4], end[4];
      all[i][j]->GetExtremities(start, end);
      // The followed curve may run either way. If it falls and the line isn't forward either, the
      // two agree and the sense is 1.
      const bool isUp = start[line.k ^ 1] < end[line.k ^ 1];
      edges.push_back(all[i][j].get()), senses.push_back(isUp == line.isForward ? 1 : -1);
      StoreCurveSolution(all[i][j].release());
    }
    numbers.Renew();
    StoreRegion(edges, senses, shared.isLeftInside);
  }
  return true;
}

// Faces found by VekFindMeantFaces have precedence over those that VekSharedFaces finds on the
// whole domain.
bool VekIntersectionSurSurGen::ComputeSharedFaces() {
  const VekMathIntervalND& whole = RequirePair().domain;
  std::optional<VekSharedFaces> shared = VekFindMeantFaces(RequirePair());
  if (!shared) shared = VekSharedFaces::Find(RequirePair(), whole);
  if (!shared) return false;
  std::optional<FlatCurves> lines = FollowFlatLines(state_->pair, whole, shared->lines);
  VekEndNumbers numbers(*state_, RequirePair());
  // The single lines are followed before StoreFaces runs, so that a failure of either leaves
  // nothing half stored.
  if (!lines || !StoreFaces(*shared, whole, numbers)) return false;
  for (auto& line : *lines) StoreCurveSolution(line.release());
  for (const std::array<double, 4>& place : shared->points) StorePointSolution(place.data(), PtPlain, InitBorderBorder);
  ComputeIndexes();
  return true;
}

// First gathers the faces of the flat parts, then stores them, and at last keeps the search out of
// the regions.
void VekIntersectionSurSurGen::ComputeSharedFlatParts() {
  const VekSurSurPair& pair = RequirePair();
  std::vector<std::pair<VekSharedFaces, VekMathIntervalND>> all;
  for (const VekMathIntervalND& part : VekFindFlatParts(pair)) {
    const std::optional<VekSharedFaces> shared = VekSharedFaces::Find(pair, part);
    if (!shared || shared->faces.empty()) continue;
    // A single line beyond which the surfaces go on together calls off the flat parts altogether.
    // Nothing has been stored by then, and the areas are left to be found as wholes.
    for (const std::vector<VekSharedFaces::Line>& face : shared->faces)
      if (std::ranges::any_of(face, [&](const auto& line) { return GoOnTogether(pair, part, line); })) return;
    all.emplace_back(*shared, part);
  }
  VekEndNumbers numbers(*state_, pair);
  // Parts whose lines can't be followed are passed over, and the others are still stored.
  for (const auto& [shared, part] : all) StoreFaces(shared, part, numbers);
  // ExploreAreas compares this number with that of the regions to know whether it runs for the
  // first time.
  state_->flatRegions = state_->regions.size();
  if (state_->flatRegions == 0) return;
  ComputeIndexes();
  LeaveRegionsOut();
}

bool VekIntersectionSurSurGen::IsPointInLoop(const double* uvrs, const VekSurSurResultLoop& region) const {
  const VekSurSurPair& pair = RequirePair();
  VekMathInterruption::Check();  // regions may have thousands of borders
  std::array<VekRegionPolygon, 2> polygons{VekMakePolygon(region, 0), VekMakePolygon(region, 1)};
  // Most of the work is in the holes, so they are only added for a place that lies within the
  // outer borders on both surfaces.
  if (!VekIsInRegion(pair, uvrs, polygons)) return false;
  for (const int side : {0, 1}) VekRegionHoles(pair, state_->curves, side).AddTo(polygons[static_cast<size_t>(side)]);
  return VekIsInRegion(pair, uvrs, polygons);
}

// Drops curves inside a region or on its border, where a seam of either surface may give them twice.
void VekIntersectionSurSurGen::CleanCurveInSurface() {
  if (state_->regions.empty()) return RemoveRedundantCurves();
  const std::vector<std::array<VekRegionPolygon, 2>> regions = VekMakePolygons(*state_);
  const VekRegionsByPlace byPlace(regions);
  for (VekSurSurCurveRef& curve : state_->curves) {
    double x[3][4];
    if (VekIsInnerBorder(*curve.Get())) continue;  // of a hole, or of another region
    // Start, middle and end, in this order.
    curve->GetExtremities(x[0], x[2]), curve->GetMiddlePoint(x[1]);
    const auto holds = [&](size_t region) {
      // The same region must hold the three places. Ends alone would not do: a curve across a bay
      // of the border has both ends on the region and its middle outside.
      return std::all_of(x, x + 3,
                         [&](const double* place) { return VekIsInRegion(RequirePair(), place, regions[region]); });
    };
    if (std::ranges::any_of(byPlace.FindAround(RequirePair(), x[1]), holds)) curve->_RemovalMark = 1;
  }
  RemoveRedundantCurves();
}

// Gives two separate answers over the edges of the regions: the result is 1 if an angle is
// inaccurate, and `gap` tells about the widths. Without `gap` nothing is measured, and the result
// is 0.
int VekIntersectionSurSurGen::GetTangentDiagnostic(int* gap) {
  if (!gap) return VekOzmnull(), 0;
  *gap = 0;
  int isInaccurate = 0;
  const VekTolerance& tolerance = GetModelTolerance();
  const VekSurface* const* const surfaces = state_->surfaces;
  if (surfaces[0]->IsATypeOf(VekPlane::kType) && surfaces[1]->IsATypeOf(VekPlane::kType)) return 0;
  for (const auto& region : state_->regions)
    for (int i = 0; i < region->GetNumberOfEdges(); ++i) {
      VekEdgeCurve* const edge = region->GetEdge(i)->GetEdgeCurve(0);
      if (!edge) continue;
      VekEdgeCurveQuality quality(GetFactory(), state_->configuration.Get(), edge, nullptr, nullptr,
                                  edge->GetCurveOn(surfaces[0]), edge->GetCurveOn(surfaces[1]));
      constexpr int kSamples = 50;
      quality.SetNumberOfPoints(kSamples);
      const VekMathInterval angles = quality.ComputeMinMaxAngle();
      // The angles may have a sign: from -0.3 to 0.1, the largest is 0.3.
      const double angle = std::max(std::fabs(angles.GetMin()), std::fabs(angles.GetMax()));
      // Angles from UpperAngle on are not counted as inaccurate.
      if (angle > tolerance.AngularTolerance() && angle < tolerance.UpperAngle()) isInaccurate = 1;
      const double width = quality.ComputeMaxGap(nullptr, nullptr, 0);
      // With a resolution of 0.001, a width of 0.002 gives 1, 0.0005 gives 2 and 0.00005 leaves 0.
      // A 1 from an earlier edge is not replaced by a 2.
      if (width > tolerance.Resolution())
        *gap = 1;
      else if (width > 0.1 * tolerance.Resolution() && *gap == 0)
        *gap = 2;
    }
  return isInaccurate;
}
