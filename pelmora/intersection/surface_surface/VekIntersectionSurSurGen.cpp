// The run, as a list of its steps; its options, and how the answer is stored.

#include "pelmora/intersection/VekIntersectionSurSurGen.h"

#include <algorithm>
#include <cmath>

#include "VekCanonicalSurface.h"
#include "VekCone.h"
#include "VekCuttingSurface.h"
#include "VekGeoFactory.h"
#include "VekMathInterruption.h"
#include "VekNoiseOfCoordinates.h"
#include "VekNurbsShape.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOzmIsUnderQBR.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPatchBlock.h"
#include "VekPlane.h"
#include "VekRestore.h"
#include "VekSearchedPart.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurSurSearch.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "VekSurfaceDomainTools.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"

VekIntersectionSurSurGen::VekIntersectionSurSurGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekSurface* first, VekSurface* second)
    : VekIntersectionSurSur(factory), state_(std::make_unique<VekSurSurState>()) {
  state_->configuration = VekConfigurationRef(configuration);
  VekSurface* const surfaces[2] = {first, second};
  for (int i = 0; i < 2; ++i) {
    // A surface that isn't given gets neither a slot nor limits here; CheckInputs refuses a run
    // while a slot is null.
    if (!VekIsGiven(surfaces[i])) {
      VekOzmnull();
      continue;
    }
    state_->surfaces[i] = surfaces[i], state_->locked[i] = surfaces[i];
    state_->limits[i] = surfaces[i]->GetLimits();
  }
}

VekIntersectionSurSurGen::~VekIntersectionSurSurGen() {
  state_.reset();                                   // curves remove the geometry that nobody kept
  VekGeoQBRScaleManager::DeleteScaleManager(this);  // closes the container of the surfaces
}

const VekOzmVirtualMetaClass& VekIntersectionSurSurGen::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekIntersectionSurSurGen", &VekIntersectionSurSur::StaticMetaClass());
  return record;
}
const VekOzmVirtualMetaClass& VekIntersectionSurSurGen::GetMetaClass() const { return StaticMetaClass(); }

// --- The run

// Leaves out parts of endless surfaces that are far from the model or, where all curves shall lie on both, from the
// other surface.
static void CutEndless(const VekSurface* const surfaces[2], VekSurLimits limits[2], bool areOnBoth) {
  // Both are cut before the loop below, because that one measures each surface by a box of the
  // other, and the box of an endless part would be of no use.
  for (int i = 0; i < 2; ++i) limits[i] = VekGetSearchedPart(*surfaces[i], limits[i]);
  // The second pass already sees the shortened limits of the first surface. When curves may leave
  // one of the surfaces, this loop is skipped, as the other surface then no longer bounds the
  // answer.
  for (int i = 0; i < 2 && areOnBoth; ++i) {
    const VekSurface* const shape = surfaces[i]->GetBasicSurface();  // an offset may be a cone, too
    VekMathBox other;
    if (shape->IsATypeOf(VekCone::kType)) {
      surfaces[1 - i]->GetBoundingBox(limits[1 - i], other);
      limits[i] = VekGetPartNearApex(static_cast<const VekCone&>(*shape), limits[i], other);
    } else if (!shape->IsATypeOf(VekPlane::kType) && !shape->IsATypeOf(VekCanonicalSurface::kType) &&
               !shape->IsATypeOf(VekNurbsSurface::kType)) {  // none of these is cut
      surfaces[1 - i]->GetRoughBox(limits[1 - i], other);
      limits[i] = VekGetFacingPart(*surfaces[i], limits[i], other);  // of a tall wall
    }
  }
}

// Starts afresh each time: drops the last answer, checks the inputs, shortens the limits for this
// run and hands over to Run2. The result is 0 on all paths that return, also after refused inputs,
// so the answer has to be read from what was stored.
int VekIntersectionSurSurGen::RunOperator() {
  Reset();
  if (!GetFactory()) {
    VekOzmnull();
    return 0;
  }
  if (!CheckInputs()) return 0;
  // Has to stand before CutEndless, which overwrites the limits in the state with shortened ones.
  const VekRestore onFirst(state_->limits[0]), onSecond(state_->limits[1]);  // another surface may follow
  CutEndless(state_->surfaces, state_->limits, !state_->reaches[0] && !state_->reaches[1] && !state_->isExtrapolated);
  try {
    Run2();
  } catch (...) {
    Reset();  // half an answer would look like a whole one
    throw;
  }
  return 0;
}

// Whether both are simple shapes, one of them imported, whose control points come near the other one. They meet in
// closed form, or are refused by that, sooner than their boxes could be measured.
static bool AreNearImports(VekSurface* const surfaces[2], const VekSurLimits limits[2], double resolution) {
  const auto isImported = [](const VekSurface* surface) {
    return surface->GetBasicSurface()->IsATypeOf(VekNurbsSurface::kType) != 0;
  };
  // Two shapes that are both not imported are left to the usual order in Run2, where the boxes are
  // tested first.
  if (!isImported(surfaces[0]) && !isImported(surfaces[1])) return false;
  VekMathBox boxes[2];
  for (const int i : {0, 1}) {
    const VekSurface& basic = *surfaces[i]->GetBasicSurface();
    if (isImported(surfaces[i])) {
      // An imported surface counts only if a simpler shape can be found for it; the hull of its
      // control points then stands in for a measured box.
      if (!VekNurbsShape::FindMeant(basic)) return false;
      boxes[i] = basic.GetPatchBlock().GetHull();
    } else {
      if (!basic.IsATypeOf(VekCanonicalSurface::kType) && !basic.IsATypeOf(VekPlane::kType)) return false;
      surfaces[i]->GetRoughBox(limits[i], boxes[i]);
    }
    // Rounding grows with the distance of the farthest corner: at a distance of 1000 the noise
    // factor may be at most a thousandth of the resolution. Written with a negation so that a
    // distance that is not a number fails, too.
    if (!(kVekNoiseOfCoordinates * std::sqrt(boxes[i].SquareDistanceToFarthest({})) <= resolution)) return false;
  }
  return boxes[0].IsIntersecting(boxes[1], resolution);
}

// Tries the cheap and exact ways first, and each that succeeds ends the run. Otherwise it gathers
// starting points, on borders, beside creases and from the search for loops, marches from them,
// and cleans up the curves. Regions where the surfaces coincide are found before the march, so
// that their insides can be left out of it.
void VekIntersectionSurSurGen::Run2() {
  // Closed forms give the whole answer at once, so they are tried only if no option narrows the
  // search or lets curves leave one of the surfaces.
  const bool findsAll = state_->searchesRegions && state_->searchesLoops && !state_->reaches[0] && !state_->reaches[1];
  // Stops at the first way that succeeds. It is called at one of two places below, before the box
  // test for near imports and after it for all others, and never at both.
  const auto hasClosedForm = [&] {
    return findsAll && state_->searchBox.IsEmpty() &&
           (ComputeSharedSheet() || ComputeSharedFaces() || ComputeCoaxialSections());
  };
  const bool areNear = findsAll && state_->searchBox.IsEmpty() &&
                       AreNearImports(state_->surfaces, state_->limits, GetFactory()->GetResolution());
  if (areNear && (hasClosedForm() || ComputeFoldedSheets())) return;
  if (!IsIntersecting()) return;
  if (!areNear && hasClosedForm()) return;
  // A search box rules out only the first of these two; folded sheets are tried with a box as
  // well.
  if (findsAll && ((state_->searchBox.IsEmpty() && ComputeMeantSection()) || ComputeFoldedSheets())) return;
  if (ComputeSectionBySigns()) return;
  if (state_->searchesRegions && (ComputeSharedCopy() || ComputeNearCopies())) return;
  // Unlike the ways above, this one doesn't end the run: what it finds is only a part of the
  // answer, and the search for points goes on.
  if (state_->searchesRegions && state_->searchBox.IsEmpty() && state_->regions.empty()) ComputeSharedFlatParts();
  ComputeBorderPoints();
  if (state_->searchesRegions) {
    ComputeInnerBorders();
    ComputeIndexes();
    ComputeConfusedFaces();
  }
  // The result tells whether anything is left to search outside the regions; if not, the search
  // beside creases and for loops is skipped.
  const bool goesOnOutside = LeaveRegionsOut();
  if (goesOnOutside) ComputePointsBesideCreases();
  if (state_->searchesLoops && goesOnOutside) {
    // Marks where the points of the loop search begin, so that they can be taken back below
    // without touching the earlier ones.
    const size_t given = state_->points.size();  // on borders and beside creases
    ComputeReturningPoints();
    // The search met a continuum of solutions instead of single places, so the steps that find
    // regions are repeated with what is known now.
    if (state_->searchesRegions && state_->search && state_->search->HasContinuum()) {
      const size_t known = state_->regions.size();
      ComputeInnerBorders();
      ComputeIndexes();
      ComputeConfusedFaces();
      // Places that the search found in new regions are invalid, and others outside them are missing.
      const bool hasNew = state_->regions.size() > known;
      if (hasNew) {
        // The list may have become shorter than it was before the search. With 5 given and 3 left,
        // the range starts at the end and nothing is erased.
        const auto first = state_->points.begin() + static_cast<std::ptrdiff_t>(std::min(given, state_->points.size()));
        // Only points of the loop search go; those that the repeated steps added on inner borders
        // have another init type and stay.
        state_->points.erase(
            std::remove_if(first, state_->points.end(), [](const auto& point) { return point->_InitType == InitLoop; }),
            state_->points.end());
      }
      if (hasNew && LeaveRegionsOut()) ComputeReturningPoints();
    }
  }
  ComputePolePolePoints();
  if (state_->searchesLoops) ComputePointsBesideRegions();
  state_->search.reset();
  MultiMarching();
  GoOnBeyondBorders();
  CleanSolutions();
  CleanCurveInSurface();
  FindMissedBorders();
  // Only contacts may turn out to have no geometry, marches that jumped from one side of a tip to the other, and scraps
  // of contacts beside a seam. These few curves are tried, and marked.
  constexpr double kShort = 100;  // in resolutions
  // The returned parameters are dropped: the call is made for the removal mark that
  // RemoveRedundantCurves reads next. With a resolution of 0.001, curves shorter than 0.1 are
  // tried even if they are no contacts.
  for (const VekSurSurCurveRef& curve : state_->curves)
    if (curve->IsContact() || curve->GetDefinitionPoints()->GetNumberOfPoints() == 2 ||
        curve->GetApproximateLength() < kShort * GetFactory()->GetResolution())
      curve->GetConstructionParams();
  RemoveRedundantCurves();
  if (state_->numbersEnds || state_->searchesRegions) ComputeIndexes();
  if (!state_->searchesRegions) return;
  // The finished curves may close further regions. Single points are cleaned again only if the
  // number of regions has grown, since otherwise nothing new could contain them.
  const size_t known = state_->regions.size();
  ComputeConfusedFaces();
  if (state_->regions.size() > known) CleanPointSolutions();
}

// Returns whether limits belong to the surface, or to the one of which it is an offset. Limits made without a reference
// belong to no surface.
static bool AreOwnLimits(const VekSurLimits& limits, const VekSurface* surface) {
  const VekSurParamReference* const reference = limits.GetReference();
  if (!reference) return true;
  // Follows a chain of offsets inwards: for an offset of an offset of a plane it asks the outer
  // offset, the inner one and then the plane, where the chain ends with null.
  while (surface) {
    if (reference == surface->GetParamReference() || reference == surface->GetBasicSurface()->GetParamReference())
      return true;
    surface = surface->IsATypeOf(VekOffsetSurface::kType)
                  ? static_cast<const VekOffsetSurface*>(surface)->GetReferenceSurface()
                  : nullptr;
  }
  return false;
}

// Returns 0 for a missing surface, limits in a bad state and limits without extent; RunOperator
// then leaves the answer empty.
uchar VekIntersectionSurSurGen::CheckInputs() {
  // Limits of a foreign surface are refused only from this level on, so configurations of a lower
  // level keep running with them.
  const bool checksOwner = GetOzmLevel(state_->configuration.Get(), "VekIntersectionSurSurGen::CheckInputs") >=
                           VekOzmVersionLevel_IntersectionSurSurGen_CheckInputs2;
  VekRequireFinite(*this, "VekMathBox", state_->searchBox);
  for (int i = 0; i < 2; ++i) {
    const VekSurLimits& limits = state_->limits[i];
    if (!state_->surfaces[i] || limits.GetState()) return 0;
    VekRequireFinite(*this, "VekSurLimits", limits);
    double u0, v0, u1, v1;
    limits.GetExtremities(u0, v0, u1, v1);
    // Both widths must be positive: limits from 2 to 2 are refused, like reversed ones. The
    // negation also refuses values that are not numbers.
    if (!(u0 < u1 && v0 < v1)) return 0;
    if (checksOwner && !AreOwnLimits(limits, state_->surfaces[i])) return 0;
  }
  return 1;
}

// Drops the answer and what was derived from the inputs, but keeps surfaces, limits and options.
// The pairs have to go along, as they were built from surfaces, limits and configuration that may
// change before the next run.
void VekIntersectionSurSurGen::Reset() {
  state_->points.clear(), state_->regions.clear(), state_->curves.clear(), state_->contacts.clear();
  state_->crossings.clear();
  state_->point = state_->curve = state_->region = -1;
  state_->numberOfIndexes = 0, state_->flatRegions = 0, state_->areApproximations = false;
  state_->search.reset(), state_->searchPair.reset(), state_->pair.reset(), state_->widePair.reset();
}

// Built at first use from the limits of that moment and kept until Reset. Within a run these are
// the shortened limits, because RunOperator resets before it cuts.
VekSurSurPair& VekIntersectionSurSurGen::RequirePair() const {
  if (!state_->pair)
    state_->pair =
        std::make_shared<VekSurSurPair>(GetFactory(), state_->configuration.Get(), state_->surfaces, state_->limits);
  return *state_->pair;
}

// Gives the pair on which curves may go on beyond the limits of one surface. If no boundary is to
// be reached, it is the ordinary pair itself.
const std::shared_ptr<VekSurSurPair>& VekIntersectionSurSurGen::RequireWidePair() const {
  RequirePair();
  if (!state_->widePair) state_->widePair = state_->pair;
  // Sharing the ordinary pair means that nothing was widened yet, so a pair asked for before
  // ReachBoundaryOf is still replaced here, and a widened one is not built twice.
  if (state_->widePair == state_->pair && (state_->reaches[0] || state_->reaches[1])) {
    VekSurLimits limits[2] = {state_->limits[0], state_->limits[1]};
    for (int i = 0; i < 2; ++i) {
      // Reaching the boundary of one surface means leaving the limits of the other: with only
      // reaches[0] set, limits[1] grow and limits[0] stay.
      if (!state_->reaches[1 - i]) continue;
      VekSurParam middle;
      middle.SetParam(0.5, 0.5, limits[i]);
      GetSurfaceValidMaxBox(GetFactory(), state_->surfaces[i], middle, limits[i], nullptr, 0,
                            state_->configuration.Get());
    }
    // Speeds are those where the curves are: far out on a cone, where it may end, angles count much more.
    state_->widePair = std::make_shared<VekSurSurPair>(*state_->pair, limits);
  }
  return state_->widePair;
}

// Compares rough boxes only, so 1 means that the surfaces may meet, while 0 ends the run with an
// empty answer.
int VekIntersectionSurSurGen::IsIntersecting() {
  VekMathBox boxes[2];
  for (int i = 0; i < 2; ++i) state_->surfaces[i]->GetRoughBox(state_->limits[i], boxes[i]);
  const double resolution = GetFactory()->GetResolution();
  // Comes before the test of the rounding, so surfaces far from each other are answered even where
  // their coordinates would be too coarse to intersect.
  if (!boxes[0].IsIntersecting(boxes[1], resolution)) return 0;
  // All places of a free form carry the rounding of its farthest ones; those of a long pipe don't.
  for (int i = 0; i < 2; ++i)
    if (!(kVekNoiseOfCoordinates * std::sqrt(boxes[i].SquareDistanceToFarthest({})) <= resolution) &&
        !VekCuttingSurface::Make(*state_->surfaces[i]))
      VekRaiseInput(VekGeoOpeInputError::InvalidImplementation, "VekSurface", GetOperatorId()->ConvertToChar());
  // Each surface has to come near the search box by itself; that they meet inside it is not tested
  // here.
  return state_->searchBox.IsEmpty() || (boxes[0].IsIntersecting(state_->searchBox, resolution) &&
                                         boxes[1].IsIntersecting(state_->searchBox, resolution));
}

// --- Before a run

void VekIntersectionSurSurGen::SetSurface(VekSurface* second) {
  if (!VekIsGiven(second)) {
    VekOzmnull();
    return;
  }
  // The answer and the pairs belong to the surface that is replaced. Options and the limits of the
  // first surface stay, while the second gets its full limits, so SetLimits for it has to follow
  // this call.
  Reset();
  state_->surfaces[1] = second, state_->locked[1] = second;
  state_->limits[1] = second->GetLimits();
}

// A null pointer leaves the limits of that side as they are. Nothing is tested here; CheckInputs
// does that at the next run.
void VekIntersectionSurSurGen::HoldDomain(VekSurLimits* first, VekSurLimits* second) {
  if (first) state_->limits[0] = *first;
  if (second) state_->limits[1] = *second;
}
void VekIntersectionSurSurGen::SetLimits(VekSurLimits* first, VekSurLimits* second) { HoldDomain(first, second); }
// An empty box means no restriction, and only then are the closed forms tried.
void VekIntersectionSurSurGen::SearchInBox(VekMathBox box) { state_->searchBox = box; }
void VekIntersectionSurSurGen::ReachBoundaryOf(int side) { state_->reaches[side != 0] = true; }
void VekIntersectionSurSurGen::ReachBoundaryOf(VekSurface* surface) {
  // Comes first because a surface that isn't the first one is taken for the second below.
  CheckOperand(surface, "ReachBoundaryOf");
  ReachBoundaryOf(surface == state_->surfaces[0] ? 0 : 1);
}
void VekIntersectionSurSurGen::SetExtrapol(uchar) { state_->isExtrapolated = true; }
void VekIntersectionSurSurGen::SetOptimizedAttribute() {
  const auto areAll = [&](unsigned type) {
    return std::all_of(state_->surfaces, state_->surfaces + 2, [&](const VekSurface* surface) {
      return surface && surface->GetBasicSurface()->IsATypeOf(type);
    });
  };
  // Borders are dropped only if both are planes or both are canonical; a plane with a canonical
  // surface keeps them, and so does a missing surface.
  state_->keepsBorders = !areAll(VekPlane::kType) && !areAll(VekCanonicalSurface::kType);
}
void VekIntersectionSurSurGen::SetStartingPoints(const VekSetOfSurParams&, const VekSetOfSurParams&,
                                                 const VekIntersectionSign*, const double*, uchar) {}
void VekIntersectionSurSurGen::SetUnstableWarning() {}
void VekIntersectionSurSurGen::SetConfusionSearch(uchar on) { state_->searchesRegions = on; }
void VekIntersectionSurSurGen::SetLoopSearch(uchar on) { state_->searchesLoops = on; }
void VekIntersectionSurSurGen::SetIndexSearch(uchar on) { state_->numbersEnds = on; }
void VekIntersectionSurSurGen::SetTangentSolutionComputation() { state_->findsContacts = true; }
uchar VekIntersectionSurSurGen::VisualizeGeometry() { return !VekOzmIsUnderQBR::IsUnderQBR(); }
void VekIntersectionSurSurGen::SetSoftwareConfiguration(VekSoftwareConfiguration* configuration) {
  // Setting the same configuration again keeps the answer; another one drops it, as the pairs were
  // built with the old one.
  if (configuration == state_->configuration.Get()) return;
  Reset();
  state_->configuration = VekConfigurationRef(configuration);
}

// --- Storing

void VekIntersectionSurSurGen::StorePointSolution(VekSurSurResultPoint* point) {
  // Takes ownership of the point, so the caller must not delete it; null is ignored.
  if (!point) return;
  ForgetRemovedPoints();
  state_->points.push_back(std::unique_ptr<VekSurSurResultPoint>(point));
}

// Asked before each point that is added: so the table of their places never has one that is gone.
void VekIntersectionSurSurGen::ForgetRemovedPoints() {
  if (state_->pointPlaces.GetSize() > state_->points.size()) state_->pointPlaces = {};
}

// Returns null if the place is already known, so callers must expect that; a new point belongs to
// the state, and the caller only borrows it.
VekSurSurResultPoint* VekIntersectionSurSurGen::StorePointSolution(const double* uvrs, VekSurSurResultPointType type,
                                                                   VekSurSurInitType initType) {
  // The two sides of a seam are two starts, so parameters decide, not the place in space.
  const VekSurSurPair& pair = RequirePair();
  VekMathInterruption::Check();  // there may be thousands
  const auto toLengths = [&](const double* x) {
    // The table has three coordinates, so the fourth parameter is left out. Neighbours found there
    // may still differ in it, which is why all four are compared below.
    return VekMathPoint(x[0] * pair.speed[0], x[1] * pair.speed[1], x[2] * pair.speed[2]);
  };
  ForgetRemovedPoints();
  VekPlacesInSpace& places = state_->pointPlaces;
  while (places.GetSize() < state_->points.size())
    places.Add(toLengths(state_->points[places.GetSize()]->GetUVRSPtr()));
  constexpr double kFar = 1e-3;  // in resolutions: surely another place
  bool isKnown = false;
  // The radius is at least twice the tolerance by which two points count as one, so the table
  // doesn't miss one at the edge. With a resolution of 0.001 and Epsg() of 1e-8 it is 1e-6; with
  // Epsg() of 1e-6 it is 2e-6.
  places.VisitNear(toLengths(uvrs), std::max(kFar * pair.resolution, 2 * pair.tolerance.Epsg()), [&](size_t i) {
    double step[4];
    for (int k = 0; k < 4; ++k) step[k] = uvrs[k] - state_->points[i]->GetUVRSPtr()[k];
    isKnown = isKnown || pair.ComputeLength(step) <= pair.tolerance.Epsg();
  });
  if (isKnown) return nullptr;
  auto* point = new VekSurSurResultPoint(GetFactory(), state_->configuration.Get(), state_->surfaces[0],
                                         state_->surfaces[1], uvrs, type);
  // Taken before the point is stored, so it equals the position that the point gets in the list.
  point->_Index = static_cast<int>(state_->points.size());
  point->SetInitType(initType);
  StorePointSolution(point);
  return point;
}

// The copy is stored without asking whether its place is known, since it would be found to be so.
// It keeps the index of its source, so an index may differ from the position in the list.
VekSurSurResultPoint* VekIntersectionSurSurGen::DuplicatePointSolution(const VekSurSurResultPoint* point) {
  if (!point) {
    VekOzmnull();
    return nullptr;
  }
  auto* copy = new VekSurSurResultPoint(GetFactory(), state_->configuration.Get(), state_->surfaces[0],
                                        state_->surfaces[1], point->GetUVRSPtr(), point->_Type);
  copy->_Index = point->_Index;
  copy->SetInitType(point->_InitType);
  copy->SetSingularPointType(point->GetSingularPointType());
  StorePointSolution(copy);
  return copy;
}

void VekIntersectionSurSurGen::StoreCurveSolution(VekSurSurResultCurve* curve) {
  if (curve) state_->curves.push_back(VekSurSurCurveRef(curve));
}
void VekIntersectionSurSurGen::StoreSurfaceSolution(VekSurSurResultLoop* region) {
  // The state becomes the sole owner of the region; curves above are held by counted references
  // instead, as others may use them.
  if (region) state_->regions.push_back(std::unique_ptr<VekSurSurResultLoop>(region));
}

void VekIntersectionSurSurGen::RemoveRedundantCurves() {
  // The predicate is asked once for each curve, so the release in it can't happen twice.
  std::erase_if(state_->curves, [](VekSurSurCurveRef& curve) {
    const int mark = curve->_RemovalMark;
    if (mark < 0 || mark > 3)
      VekRaiseInput(VekGeoOpeInputError::InvalidImplementation, "VekIntersectionSurSurGen",
                    "RemoveRedundantCurves curve type not in enum");
    // Has to happen before the entry is erased: dropping the last counted reference would
    // otherwise delete a curve that its other owner still uses.
    if (mark == 3 && curve->IsUsedOnce()) curve.Release();  // its other owner never counted
    // Marks 1 and 3 remove the curve from the answer, 0 and 2 keep it.
    return mark == 1 || mark == 3;
  });
}
