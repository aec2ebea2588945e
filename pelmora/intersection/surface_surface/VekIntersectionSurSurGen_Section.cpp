// The section of a surface with a plane, read from signs instead of marched.

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>

#include "VekEndNumbers.h"
#include "VekMathPlane.h"
#include "VekOzmVersionLevels.h"
#include "VekPlane.h"
#include "VekProcOffsetSurface.h"
#include "VekSearchedPart.h"
#include "VekSectionBySigns.h"
#include "VekSectionCurves.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurSurPair.h"
#include "VekSurSurState.h"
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
bool ComeInto(const VekMathBox& box, const VekSurSurPair& pair, const std::vector<VekSectionCurves::Face>& faces) {
  return std::ranges::any_of(faces, [&](const VekSectionCurves::Face& face) {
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

// Whether one curve goes on where another one ends: behind a seam or a pole, or where others cross them.
bool GoesOn(VekSurSurResultCurve& curve, VekSurSurResultCurve& next, int plane) {
  const VekSurSurPair& pair = curve.GetPair();
  const auto isInPole = [&](const double* x) {
    return std::ranges::any_of(std::array{0, 1, 2, 3}, [&](int k) { return pair.IsPole(k, x[k]); });
  };
  double ends[2][4], others[2][4];
  curve.GetExtremities(ends[0], ends[1]), next.GetExtremities(others[0], others[1]);
  for (const int i : {0, 1})
    for (const int j : {0, 1}) {
      if (!pair.IsSamePoint(ends[i], others[j])) continue;
      if (!pair.IsSamePlace(ends[i], others[j]) || isInPole(ends[i])) return true;
      constexpr double kStraightOn = 0.99;  // a cosine
      double out[4], in[4], dot = 0, squares[2] = {};
      curve.GetTangentAtExtremity(i == 0, out, true), next.GetTangentAtExtremity(j == 0, in, true);
      for (int k = 2 * plane; k < 2 * plane + 2; ++k) {
        const double a = out[k] * pair.speed[k], b = in[k] * pair.speed[k];
        dot += a * b, squares[0] += a * a, squares[1] += b * b;
      }
      if ((i == j ? -dot : dot) > kStraightOn * std::sqrt(squares[0] * squares[1])) return true;
    }
  return false;
}

// Of curves that go on beyond the limits, those that hold the given ones, and what follows them.
Curves Reach(Curves all, const Curves& given, int plane) {
  std::vector<char> isHeld(all.size());
  std::vector<size_t> held;
  const auto hold = [&](size_t i) {
    if (!isHeld[i]) isHeld[i] = 1, held.push_back(i);
  };
  Curves reaching;
  for (const auto& curve : given) {
    double x[4], foot[4];
    curve->GetMiddlePoint(x);
    size_t nearest = all.size();
    double distance = HUGE_VAL;
    for (size_t i = 0; i < all.size(); ++i) {
      const double own =
          all[i]->IsContaining(x) ? 0 : all[i]->GetPair().FindFoot(*all[i]->GetDefinitionPoints(), x, foot);
      if (own < distance) distance = own, nearest = i;
    }
    if (nearest < all.size()) hold(nearest);
  }
  for (size_t k = 0; k < held.size(); ++k)
    for (size_t i = 0; i < all.size(); ++i)
      if (!isHeld[i] && GoesOn(*all[held[k]], *all[i], plane)) hold(i);
  for (size_t i = 0; i < all.size(); ++i)
    if (isHeld[i]) reaching.push_back(std::move(all[i]));
  return reaching;
}

// Whether curves have no reason to end or turn inside a surface that the lines of a section don't know.
bool IsSmooth(const VekSurSurPair& pair, int side) {
  if (std::ranges::any_of(pair.creases, [&](const VekCrease& crease) { return crease.k / 2 == side; })) return false;
  const VekSurface& basic = *pair.surface[side]->GetBasicSurface();
  if (!basic.IsATypeOf(VekProcOffsetSurface::kType)) return true;
  // In the poles of a free form, which are never quite smooth, its offset folds.
  const VekSurfaceFeatures base(*static_cast<const VekProcOffsetSurface&>(basic).GetReferenceSurface(),
                                pair.limits[side]);
  return !base.IsPole(0, false) && !base.IsPole(0, true) && !base.IsPole(1, false) && !base.IsPole(1, true);
}

// The part of an endless surface that a plane reaches.
VekSurLimits GetReachedPart(const VekSurSurPair& pair, int plane) {
  const VekSurface& surface = *pair.surface[1 - plane];
  VekMathBox reached;
  pair.surface[plane]->GetRoughBox(VekGetSearchedPart(*pair.surface[plane], pair.limits[plane]), reached);
  return VekGetFacingPart(surface, VekGetSearchedPart(surface, pair.limits[1 - plane]), reached);
}

// Whether the lines are what the surface has there. Which sides of patches are level is known of exact distances only:
// contacts and borders of other surfaces are marched.
bool IsSure(const VekSectionBySigns& section) {
  const auto isCrossing = [](const auto& line) { return line.kind == VekSectionBySigns::Crossing; };
  return section.GetHeights().IsExact() ||
         (!section.GetLines().empty() && std::ranges::all_of(section.GetLines(), isCrossing));
}

// All but ground in the plane. Single places are added to `touches`, and lines that the limits or a pole have left as
// such to `stretches`.
Curves MakeCurves(const VekSectionBySigns& section, const VekSectionCurves& curves,
                  std::vector<VekSectionCurves::Place>& touches, std::vector<VekSectionCurves::Place>& stretches) {
  Curves all;
  for (const auto& line : section.GetLines())
    if (line.kind == VekSectionBySigns::Touch)
      touches.push_back(line.places[0]);
    else if (line.kind != VekSectionBySigns::RegionBorder)
      std::ranges::move(curves.Make(line, stretches), std::back_inserter(all));
  return all;
}

}  // namespace

bool VekIntersectionSurSurGen::ComputeSectionBySigns() {
  const int plane = state_->surfaces[0]->IsATypeOf(VekPlane::kType) ? 0 : 1, other = 1 - plane;
  if (!state_->surfaces[plane]->IsATypeOf(VekPlane::kType)) return false;
  const VekSurSurPair& pair = RequirePair();
  VekMathPlane frame;
  static_cast<const VekPlane*>(state_->surfaces[plane])->GetPlane(frame);
  // The older rule kept borders whole.
  const bool cutsBorders = GetOzmLevel(state_->configuration.Get(), "VekIntersectionSurSurGen::CleanSolutions") >=
                           VekOzmVersionLevel_IntersectionSurSur_SplitAdmissibleCurve;
  const auto read = [&](const VekSurSurPair& part, const VekSurLimits& limits) {
    std::unique_ptr<VekSectionBySigns> section;
    if (IsSmooth(part, other))
      section =
          std::make_unique<VekSectionBySigns>(*state_->surfaces[other], limits, frame, part.resolution, cutsBorders);
    if (section && (!section->GetHeights().IsKnown() || section->TouchesAlongCrest() || !IsSure(*section)))
      section.reset();
    return section;
  };
  const std::unique_ptr<VekSectionBySigns> section = read(pair, pair.limits[other]);
  if (!section) return false;
  const VekSectionCurves curves(state_->pair, plane, *section);
  // All borders of shared ground must be inside both surfaces.
  std::vector<VekSectionCurves::Face> faces;
  for (const auto& line : section->GetLines())
    if (line.kind == VekSectionBySigns::RegionBorder && !curves.MakeFace(line, faces.emplace_back())) return false;
  std::vector<VekSectionCurves::Place> touches, stretches;
  Curves found = MakeCurves(*section, curves, touches, stretches);
  if ((state_->reaches[0] || state_->reaches[1]) && !found.empty()) {
    const std::shared_ptr<VekSurSurPair>& widePair = RequireWidePair();
    const std::unique_ptr<VekSectionBySigns> whole = read(*widePair, GetReachedPart(*widePair, plane));
    if (!whole) return false;
    std::vector<VekSectionCurves::Place> beyond;
    found = Reach(MakeCurves(*whole, VekSectionCurves(widePair, plane, *whole), beyond, beyond), found, plane);
  }
  const VekMathBox& box = state_->searchBox;
  if (!box.IsEmpty() && !ComeInto(box, pair, faces)) faces.clear();
  VekEndNumbers numbers(*state_, pair);
  for (VekSectionCurves::Face& face : faces) {
    std::vector<VekSurSurResultCurve*> edges;
    for (auto& edge : face.edges) edges.push_back(edge.get()), StoreCurveSolution(edge.release());
    if (face.isHole) continue;
    numbers.Renew();
    StoreRegion(edges, face.senses, face.isLeftInside);
  }
  for (auto& curve : found)
    if ((box.IsEmpty() || ComesInto(box, *curve)) && (state_->searchesLoops || EndsOnBorder(pair, *curve)))
      StoreCurveSolution(curve.release());
  // A line may lie in a pole as a whole: then it is a point, unless others end there.
  const auto isEnd = [&](const VekMathPoint& place) {
    return std::ranges::any_of(state_->curves, [&](const VekSurSurCurveRef& curve) {
      VekMathPoint ends[2];
      curve->GetExtremityPoints3D(ends[0], ends[1]);
      return std::min(place.DistanceTo(ends[0]), place.DistanceTo(ends[1])) <= 3 * pair.resolution;
    });
  };
  const auto store = [&](const VekSectionCurves::Place& touch) {
    double x[4];
    curves.GetUnknowns(touch, x);
    const bool isOnBorder =
        std::ranges::any_of(std::array{0, 1, 2, 3}, [&](int k) { return pair.IsOnBorder(k, x[k]); });
    if (curves.IsWithin(touch, pair.resolution) && (state_->searchesLoops || isOnBorder) &&
        (box.IsEmpty() || box.IsContaining(pair.EvalPoint(x), pair.resolution)))
      StorePointSolution(x, PtPlain, isOnBorder ? InitBorderSurface : InitLoop);
  };
  std::erase_if(stretches, [&](const auto& place) { return isEnd(section->GetHeights().EvalPoint(place)); });
  std::ranges::for_each(touches, store), std::ranges::for_each(stretches, store);
  TurnCurvesToCircles();
  if (state_->numbersEnds || state_->searchesRegions) ComputeIndexes();
  return true;
}
