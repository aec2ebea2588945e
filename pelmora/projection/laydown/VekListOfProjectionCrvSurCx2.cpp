/*
 * Lays a list of curves down on a grid of surfaces, to the nearest place or along a direction, and
 * gives one list of parameter curves for each input curve. RunOperator checks the input, builds
 * the grid and passes the curves in order to ProjectCurve, which remembers where the last one
 * ended so that the next can continue there. Projection stops at the first curve that does not
 * reach its end. The largest distance is gathered along the way. The operator owns its results
 * until GetResult hands them over, so that call must follow the run.
 */
#include "VekListOfProjectionCrvSurCx2.h"

#include <cmath>

#include "VekCurve.h"
#include "VekDebugTrace.h"
#include "VekGeoFactory.h"
#include "VekLayDownPath.h"
#include "VekNearestOnSurfaces.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekSurfaceDomainTools.h"
#include "VekToleranceOf.h"
#include "pelmora/distance/VekProjectionPtSurImp.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"

constexpr double kReach = 200;  // resolutions: beside the grid, and the usual distance above it

VekListOfProjectionCrvSurCx2::VekListOfProjectionCrvSurCx2(VekGeoFactory* factory,
                                                           VekSoftwareConfiguration* configuration,
                                                           const VekListPtrVekCurve* curves,
                                                           const VekListPtrVekSurface* surfaces, int nbU, int nbV,
                                                           const VekMathDirection* direction)
    : VekListOfProjectionCrvSur(factory),
      configuration_(configuration),
      curves_(curves),
      surfaces_(surfaces),
      nbU_(nbU),
      nbV_(nbV),
      maxDistance_(kReach * VekToleranceOf(factory).Resolution()) {
  SetOperatorId("VekListOfProjectionCrvSur");
  // A direction of length zero counts as none, and the nearest places are used instead.
  if (direction && direction->SquareNorm() > 0) direction_ = *direction;
}

VekListOfProjectionCrvSurCx2::~VekListOfProjectionCrvSurCx2() { ResetResults(); }

// Removes the curves still held in lists_. After GetResult that list is empty, so what the caller
// has taken stays untouched and only the pointer to it is forgotten.
void VekListOfProjectionCrvSurCx2::ResetResults() {
  for (const List& list : lists_)
    for (int i = 1; list && i <= list->Size(); ++i) GetFactory()->Remove((*list)[i]);
  lists_.clear();
  given_ = nullptr, count_ = 0;
}

int VekListOfProjectionCrvSurCx2::RunOperator() {
  ResetResults();
  // Without this a second run would try to continue from the last curve of the run before.
  farthest_ = {}, before_.reset();
  const auto areGiven = [](const auto& list) {
    for (int i = 1; i <= list.Size(); ++i)
      if (!VekIsGiven(list[i])) return false;
    return true;
  };
  // The order matters: both lists are known to exist before areGiven looks into them.
  if (VekReportIf(!GetFactory() || !curves_ || !surfaces_ || !areGiven(*curves_) || !areGiven(*surfaces_))) return 0;
  if (curves_->Size() == 0 || surfaces_->Size() == 0) return 0;
  // Dividing avoids an overflow of nbU_ * nbV_. For 3 by 2 cells, 5 surfaces give 2 and are
  // refused, while 7 give 3 and pass; the seventh is not used.
  if (nbU_ < 1 || nbV_ < 1 || surfaces_->Size() / nbV_ < nbU_)
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekSurface", "Run", GetOperatorId()->ConvertToChar());
  VekMultiSurface grid(nbU_, nbV_);
  // The surfaces run along v first. With nbV_ = 3, i = 4 is the fifth surface and lands in cell
  // (1, 1).
  for (int i = 0; i < nbU_ * nbV_; ++i) {
    VekSurface* const surface = (*surfaces_)[i + 1];
    VekRequireFinite(*this, "VekSurLimits", surface->GetLimits());
    grid.SetSurface(i / nbV_, i % nbV_, surface, surface->GetLimits());
  }
  if (HasFoldedCell(grid)) return 0;
  try {
    bool goesOn = true;
    VekNearestOnSurfaces nearest(GetFactory(), configuration_.Get(), &grid);
    for (int i = 1; i <= curves_->Size(); ++i) {
      // A list is added even for curves that are no longer projected, so that the position in
      // lists_ stays that of the curve.
      lists_.emplace_back();
      if (goesOn) goesOn = ProjectCurve(i, grid, nearest);
    }
  } catch (...) {
    ResetResults();
    farthest_ = {};
    throw;
  }
  // Only the list of the first curve is tested, but a gap in it discards the results of all
  // curves. The farthest distance is kept.
  if (const VekListPtrVekPCurve* const first = lists_[0].get(); first && HasGap(*first)) {
    VekGetDebugTrace() << "kzv" << first->Size() << "\n";
    ResetResults();
  }
  return 0;
}

// In a column of cells, a surface of revolution whose profile crosses the axis inside its cell has two parts, and it is
// not known on which of them curves continue.
bool VekListOfProjectionCrvSurCx2::HasFoldedCell(const VekMultiSurface& grid) const {
  if (nbV_ != 1 || nbU_ < 2) return false;
  VekSoftwareConfiguration* const configuration =
      GetOzmLevel(configuration_.Get(), "VekListOfProjectionCrvSurCx2::HasFoldedCell") >=
              VekOzmVersionLevel_GetSurfaceValidMaxBoxWithConfig_GEO
          ? configuration_.Get()
          : nullptr;
  const double resolution = GetModelTolerance().Resolution();
  const auto isThin = [&](const VekSurLimits& part) {
    return part.GetHigh().GetParamU() - part.GetLow().GetParamU() < resolution;
  };
  for (int i = 0; i < nbU_; ++i) {
    VekSurLimits limits, parts[2], common;
    const VekSurface* const surface = grid.GetSurface(i, 0, limits);
    if (!surface->IsATypeOf(VekRevolutionSurfaceType)) continue;
    // Grows a valid part from the low end and another from the high end, both cut to the limits of
    // the cell.
    for (const int k : {0, 1}) {
      GetSurfaceValidMaxBox(GetFactory(), surface, k ? limits.GetHigh() : limits.GetLow(), parts[k], nullptr, 0,
                            configuration);
      parts[k].SetToIntersection(limits);
    }
    // A cell that ends on the axis has one part only.
    if (parts[0].IsEmpty() || parts[1].IsEmpty() || isThin(parts[0]) || isThin(parts[1])) continue;
    // Parts that share no more than a thin strip in u meet at a crossing. For limits 0 to 10 and a
    // crossing at 4, they are 0 to 4 and 4 to 10. Without a crossing both cover the cell, and so
    // does their common part.
    common.SetToIntersection(parts[0], parts[1]);
    if (!common.IsEmpty() && isThin(common)) return true;
  }
  return false;
}

// Returns whether the way reached the end of the curve; on false, RunOperator projects no further
// curves.
bool VekListOfProjectionCrvSurCx2::ProjectCurve(int index, VekMultiSurface& grid, VekNearestOnSurfaces& nearest) {
  VekCurve* const curve = (*curves_)[index];
  const VekCrvLimits limits = curve->GetLimits();
  VekRequireFinite(*this, "VekCrvLimits", limits);
  // A curve too short to project is passed over. before_ and end_ stay as they were, so the next
  // curve can still continue from the one before it.
  if (limits.IsEmpty() || limits.GetHighParam() - limits.GetLowParam() <= GetModelTolerance().Epsg()) return true;
  CheckInterrupt(index - 1, curves_->Size());
  const double besideGrid = std::min(maxDistance_, kReach * GetModelTolerance().Resolution());
  VekLayDownPath path(GetFactory(), configuration_.Get(), &grid, nearest, curve, limits, {maxDistance_, besideGrid},
                      direction_ ? &*direction_ : nullptr);
  double reached = limits.GetLowParam();
  const VekMathPoint start = curve->EvalPoint(limits.GetLow());
  // Must be computed before end_ is overwritten with the end of this curve.
  const bool goesOn = before_ && end_.DistanceTo(start) <= GetModelTolerance().Resolution();
  end_ = curve->EvalPoint(limits.GetHigh());
  bool isWhole = true;
  // The parts are complete before the loop starts, so before_ may be replaced inside it.
  for (const VekLaidStretch& stretch : path.FindParts(before_.get(), goesOn, index < curves_->Size())) {
    Take(stretch.distance, index, stretch.iu, stretch.iv);
    // Compares the start of this stretch with the end of the previous one, hence before `reached`
    // moves on.
    isWhole = isWhole && path.GoesOn(reached, stretch.w[0]);
    reached = stretch.w[1], before_ = std::make_unique<VekLaidStretch>(stretch);
    before_->projection.reset(), before_->image.reset();  // they hold locks on the geometry, and curves nobody takes
    // A stretch that rests at one place has no curve of its own, but it has already counted for
    // the distance and for how far the way reached.
    if (stretch.isPlace) continue;
    VekSurLimits unused;
    VekPCurve* const image = stretch.CreateCurve(GetFactory(), grid.GetSurface(stretch.iu, stretch.iv, unused));
    if (!image) return false;
    List& list = lists_.back();
    if (!list) list = std::make_unique<VekListPtrVekPCurve>();
    list->Append(image);
    ++count_;
  }
  const bool isAtEnd = path.IsAtEnd(reached);
  // The stretches say nothing about the parts of the curve they leave out, so the distance is
  // measured over the curve itself.
  if (!isWhole || !isAtEnd) Measure(index, grid);
  return isAtEnd;
}

void VekListOfProjectionCrvSurCx2::Take(double distance, int curve, int iu, int iv) {
  // Surfaces are counted from 1 as in the input list: cell (1, 2) with nbV_ = 3 is number 6. Of
  // equal distances the first one stays.
  if (distance > farthest_.distance) farthest_ = {distance, curve, iu * nbV_ + iv + 1};
}

// How far a curve is that was not projected as a whole.
void VekListOfProjectionCrvSurCx2::Measure(int index, VekMultiSurface& grid) {
  const VekCurve* const curve = (*curves_)[index];
  if (!direction_) {
    const VekNearestPlace found =
        VekNearestOnSurfaces(GetFactory(), configuration_.Get(), &grid).FindFarthest(curve, curve->GetLimits());
    if (std::isfinite(found.distance)) Take(found.distance, index, found.iu, found.iv);
    return;
  }
  constexpr int kSamples = 32;
  const VekCrvLimits limits = curve->GetLimits();
  // Along a direction, the nearest hit over all cells counts at each sample. Samples whose line
  // meets no surface stay infinite and are skipped.
  for (const double w : VekSpreadOverArcs(curve, limits.GetLowParam(), limits.GetHighParam(), kSamples)) {
    double least = HUGE_VAL;
    int cell = 0;
    for (int k = 0; k < nbU_ * nbV_; ++k) {
      VekProjectionPtSurImp line(GetFactory(), configuration_.Get(), curve->EvalPoint(curve->CreateParam(w)),
                                 (*surfaces_)[k + 1], &*direction_);
      line.Run();
      while (line.NextPoint())
        if (const double distance = line.GetDistance(); distance < least) least = distance, cell = k;
    }
    if (std::isfinite(least)) Take(least, index, cell / nbV_, cell % nbV_);
  }
}

bool VekListOfProjectionCrvSurCx2::HasGap(const VekListPtrVekPCurve& list) const {
  // Compares the end of each curve in space with the start of the next, so a list of one curve has
  // no gap.
  for (int i = 2; i <= list.Size(); ++i)
    if (list[i - 1]->EvalPoint(list[i - 1]->GetEndLimit()).DistanceTo(list[i]->EvalPoint(list[i]->GetStartLimit())) >=
        GetModelTolerance().Scale())
      return true;
  return false;
}

int VekListOfProjectionCrvSurCx2::GetResult(VekListPtrVekPCurve**& lists) {
  // The first call moves the lists into a plain array with one entry per input curve, null where
  // nothing was laid down. Later calls give the same array. The count is that of the curves in all
  // lists, not of the lists.
  if (!given_ && count_ > 0) {
    given_ = new VekListPtrVekPCurve* [lists_.size()] {};
    for (size_t i = 0; i < lists_.size(); ++i) given_[i] = lists_[i].release();
    lists_.clear();
  }
  lists = given_;
  return count_;
}

double VekListOfProjectionCrvSurCx2::GetMaxDistance(int& curve, int& surface) {
  curve = farthest_.curve, surface = farthest_.surface;
  return farthest_.distance;
}

double VekListOfProjectionCrvSurCx2::GetMaxDistance(int& curve) {
  curve = farthest_.curve;
  return farthest_.distance;
}
