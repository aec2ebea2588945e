/*
 * Finds the intersection of two multi-surfaces along given points and returns it as a chain of
 * edge curves. A curve through the points is laid down on both grids, which gives two rows of
 * p-curve parts. Two cursors then walk the rows together and cut them where a part ends on either
 * side, and for each such piece the two surfaces are intersected from its start to its end. Each
 * step needs the result of the one before; one failure gives an empty result, and the curves made
 * so far are removed.
 */
#include "VekInterpolateMultiSurfaces.h"

#include <memory>
#include <utility>

#include "VekCloneManager.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathInterruption.h"
#include "VekMathSetOfPointsND.h"
#include "VekMultiSurfaceIntersectionFlags.h"
#include "VekOwnedCurves.h"
#include "VekPCurve.h"
#include "VekSetOfSurParams.h"
#include "VekSplineCurve.h"
#include "VekSurface.h"
#include "pelmora/comparison/VekEdgeCurveComputation.h"
#include "pelmora/distance/VekInclusionPtCrv.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"
#include "pelmora/intersection/VekQuinticInterpolation.h"
#include "pelmora/projection/VekLayDownCrvSur.h"

using Flags = VekMultiSurfaceIntersectionFlags;

namespace {

class Interpolation {
 public:
  Interpolation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
      : factory_(factory),
        configuration_(configuration),
        tolerance_(factory->GetResolution() * (Flags::IsActive(Flags::K2V_Interpol_EdgeCurveBackup) ? 10 : 1)) {}
  Interpolation(const Interpolation&) = delete;
  // After TakeResult the result is empty and only the helper curves go; after a failed run the
  // finished pieces go with them.
  ~Interpolation() {
    const VekOwnedCurves unfinished(factory_, std::move(result_));
    for (const Row& row : rows_)
      for (const Part& part : row) factory_->Remove(part.curve);
    factory_->Remove(curve_);
  }

  bool Run(VekMultiSurface* const grids[2], const std::vector<VekMathPoint>& points) {
    return CreateCurve(points) && LayDown(grids[0], rows_[0]) && LayDown(grids[1], rows_[1]) && CreatePieces();
  }
  std::vector<VekCurve*> TakeResult() { return std::exchange(result_, {}); }

 private:
  struct Part {
    VekPCurve* curve;
    VekCrvLimits limits;
  };
  using Row = std::vector<Part>;
  struct Cursor {  // a piece of the current part
    size_t part = 0;
    // Both count in the parameters of this side's own p-curve, so they cannot be compared between
    // the sides.
    VekCrvParam low, high;
    // Set by AlignPieces if the piece reaches the end of the part; the cursor then moves to the
    // next part instead of staying in this one.
    bool endsPart = false;
  };

  bool CreateCurve(const std::vector<VekMathPoint>& points) {
    VekMathSetOfPointsND set(3);
    for (const VekMathPoint& point : points) {
      const double x[3] = {point[0], point[1], point[2]};
      set.AddPoint(x);
    }
    const std::unique_ptr<VekQuinticInterpolation> quintic(
        VekPrivCreateCrvQuinticInterpolation(factory_, configuration_, &set, nullptr, nullptr, nullptr, nullptr, 1));
    curve_ = quintic ? quintic->GetCurve(factory_) : nullptr;
    // The cubic spline is tried only if the quintic gives no curve and its flag is active.
    if (!curve_ && Flags::IsActive(Flags::K2V_Interpol_CubicBackup)) curve_ = factory_->CreateSpline(set);
    return curve_ != nullptr;
  }

  bool LayDown(VekMultiSurface* grid, Row& row) {
    VekListPtrVekCurve curves;
    curves.Append(curve_);
    const std::unique_ptr<VekLayDownCrvSur> op(
        VekCreateLayDownCrvSur(factory_, configuration_, &curves, grid, VekSkillUnrun));
    if (op->Run() != 1) return false;
    for (op->BeginningCurve(); op->NextCurve();) {
      Part part{};
      VekSurface* support;
      part.curve = op->GetCurve(support, part.limits);
      if (!part.curve) return false;
      // Stored before the checks below, so that the destructor finds the part even if they fail.
      row.push_back(part);
    }
    // Each part must start where the one before it ended; a gap above the tolerance would leave a
    // hole in the chain.
    for (size_t i = 1; i < row.size(); ++i)
      if (Eval(row[i - 1], row[i - 1].limits.GetHigh()).DistanceTo(Eval(row[i], row[i].limits.GetLow())) > tolerance_)
        return false;
    // An empty row has to fail here, as CreatePieces reads the first part of both rows without
    // asking.
    return !row.empty();
  }

  static VekMathPoint Eval(const Part& part, const VekCrvParam& at) { return part.curve->EvalPoint(at); }

  // The cells of the grids do not end at the same places: a piece ends where the first of both does.
  bool CreatePieces() {
    Cursor cursors[2];
    // Opens the next piece: it starts at the low end of a new part, or else where the last piece
    // stopped, and reaches to the part's end until AlignPieces shortens it.
    const auto enter = [&](int side) {
      Cursor& cursor = cursors[side];
      const VekCrvLimits& limits = rows_[side][cursor.part].limits;
      if (cursor.endsPart || cursor.low.GetParam() < limits.GetLowParam()) cursor.low = limits.GetLow();
      cursor.high = limits.GetHigh(), cursor.endsPart = false;
    };
    for (const int side : {0, 1}) cursors[side].low = rows_[side][0].limits.GetLow(), enter(side);
    for (;;) {
      VekMathInterruption::Check();
      // If, measured along the curve, the parts of one row end at 4 and 9 and those of the other
      // at 6 and 9, the pieces are 0 to 4, 4 to 6 and 6 to 9.
      if (!AlignPieces(cursors) || !CreatePiece(cursors)) return false;
      // The walk stops once either row is used up, so a part that ends further down has a next one
      // to step to.
      for (const int side : {0, 1})
        if (cursors[side].endsPart && cursors[side].part + 1 == rows_[side].size()) return true;
      for (const int side : {0, 1}) {
        Cursor& cursor = cursors[side];
        if (cursor.endsPart)
          ++cursor.part;
        else
          cursor.low = cursor.high;
        enter(side);
      }
    }
  }

  bool AlignPieces(Cursor cursors[2]) {
    VekMathPoint ends[2];
    for (const int side : {0, 1}) ends[side] = Eval(rows_[side][cursors[side].part], cursors[side].high);
    // The ends are compared as points in space; if they coincide, both parts end together and no
    // cut is needed.
    if (ends[0].DistanceTo(ends[1]) < tolerance_) {
      cursors[0].endsPart = cursors[1].endsPart = true;
      return true;
    }
    // The side that reaches farther is cut where the other one ends. The end of side 1 is looked
    // for on side 0 first, then the other way round.
    for (const int side : {0, 1}) {
      const Part& part = rows_[side][cursors[side].part];
      const std::unique_ptr<VekInclusionPtCrv> inclusion(VekCreateInclusion(factory_, configuration_, ends[1 - side],
                                                                            static_cast<const VekCurve*>(part.curve),
                                                                            tolerance_, part.limits, VekSkillUnrun));
      inclusion->Run();
      inclusion->BeginningPoint();
      if (!inclusion->NextPoint()) continue;
      const VekCrvParam at = inclusion->GetParam();
      // The search covers the whole part, so a hit at or before the current start is refused: the
      // piece would be empty or run backwards, and the walk would not move on.
      if (at.GetParam() <= cursors[side].low.GetParam()) continue;
      cursors[side].high = at;
      cursors[1 - side].endsPart = true;
      return true;
    }
    return false;
  }

  bool CreatePiece(const Cursor cursors[2]) {
    VekPCurve* curves[2];
    VekCrvLimits limits[2];
    for (const int side : {0, 1}) {
      curves[side] = rows_[side][cursors[side].part].curve;
      limits[side] = VekCrvLimits(cursors[side].low, cursors[side].high, 1);
    }
    VekEdgeCurve* piece = nullptr;
    // The intersection is tried without the p-curves as guides, then with them; Merge comes last
    // and only if its flag is active.
    for (const bool isGuided : {false, true})
      if (!piece) piece = Intersect(curves, limits, isGuided);
    if (!piece && Flags::IsActive(Flags::K2V_Interpol_EdgeCurveBackup)) piece = Merge(curves, limits);
    if (piece) result_.push_back(piece);
    return piece != nullptr;
  }

  // The p-curves themselves as one curve. They go on into other pieces: this one gets copies.
  VekEdgeCurve* Merge(VekPCurve* const curves[2], const VekCrvLimits limits[2]) {
    VekCloneManager clones(factory_, VekCloneManagerDuplicate, configuration_);
    // Each surface is entered with itself as its image, so the copied p-curves stay on the
    // original surfaces.
    for (const int side : {0, 1})
      clones.Add(curves[side]->GetSurface(), curves[side]->GetSurface()), clones.Add(curves[side]);
    clones.Run();
    VekOwnedCurves copies(factory_, {});
    for (const int side : {0, 1}) copies.list.push_back(static_cast<VekCurve*>(clones.ReadImage(curves[side])));
    if (!copies.list[0] || !copies.list[1]) return nullptr;
    const std::unique_ptr<VekEdgeCurveComputation> merging(
        VekCreateEdgeCurveComputation(factory_, configuration_, copies.list[0], copies.list[1]));
    // The same parameters are bound to the copy, since the limits passed in refer to the original
    // p-curve.
    const auto onCopy = [&](size_t side) {
      return VekCrvLimits(limits[side].GetLowParam(), limits[side].GetHighParam(),
                          copies.list[side]->GetParamReference());
    };
    merging->SetLimits(onCopy(0), onCopy(1));
    merging->SetMaxGap(tolerance_);
    merging->Run();
    // With an edge curve made, the copies are let go, as it is built on them; without one they
    // stay owned here.
    if (merging->GetEdgeCurve()) copies.Release();
    return merging->GetEdgeCurve();
  }

  // The intersection from the start of the pieces to their end.
  VekEdgeCurve* Intersect(VekPCurve* const curves[2], const VekCrvLimits limits[2], bool isGuided) {
    VekSurLimits areas[2];
    VekSetOfSurParams ends[2];
    for (const int side : {0, 1}) {
      const VekSurface* const surface = curves[side]->GetSurface();
      curves[side]->GetBoxUV(curves[side]->GetLimits(), areas[side]);
      double u0, v0, u1, v1;
      areas[side].GetExtremities(u0, v0, u1, v1);
      constexpr double kWider = 0.05;
      const double u = kWider * (u1 - u0), v = kWider * (v1 - v0);
      // The box of the whole p-curve grows by 5 percent on each side, so u from 0 to 2 becomes
      // -0.1 to 2.1, and is then cut to the surface's own limits. This leaves room for an
      // intersection that strays a little from the p-curve.
      areas[side] = VekSurLimits(u0 - u, v0 - v, u1 + u, v1 + v, surface->GetParamReference());
      areas[side].SetToIntersection(surface->GetLimits());
      VekSurParam on;
      for (const int end : {0, 1}) {
        curves[side]->GetSurParam(end == 0 ? limits[side].GetLow() : limits[side].GetHigh(), on);
        // Index 0 is the start and 1 the end; the loop over the results asks for these numbers.
        ends[side].Set(end, on);
      }
    }
    const std::unique_ptr<VekIntersectionSurSurWithInits> op(VekCreateIntersectionSurSurWithInits(
        factory_, configuration_, curves[0]->GetSurface(), curves[1]->GetSurface()));
    op->SetLimits(&areas[0], &areas[1]);
    op->SetStartingPoints(ends[0], ends[1], nullptr, nullptr, 0);
    if (isGuided) {
      const double resolution = factory_->GetResolution(), quality = 100 * resolution;
      op->UseGuidePCurves(curves[0], curves[1], &limits[0], &limits[1], 1, resolution, 0, 1, &quality, -1);
    }
    op->SetOnlyBetweenInits(1);
    op->Run();
    for (op->BeginningCurve(); op->NextCurve();) {
      int from, to;
      op->GetStartingPointsIndex(from, to);
      // A curve between other points, or one that runs from the end to the start, does not count,
      // as the chain needs its pieces in walking order.
      if (from == 0 && to == 1) return op->GetEdgeCurve();
    }
    return nullptr;
  }

  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  // Ten resolutions if the edge curve backup is active, otherwise one. It bounds the gaps between
  // parts, the match of their ends and the gap allowed in a merge.
  const double tolerance_;
  VekCurve* curve_ = nullptr;
  // Indexed by side like the grids, with the parts in their order along the curve.
  Row rows_[2];
  std::vector<VekCurve*> result_;
};

}  // namespace

std::vector<VekCurve*> VekInterpolateMultiSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekMultiSurface* const grids[2],
                                                   const std::vector<VekMathPoint>& points) {
  Interpolation interpolation(factory, configuration);
  // On failure the local object still owns all its curves and removes them as it goes out of
  // scope.
  if (!interpolation.Run(grids, points)) return {};
  // The result is taken before the destructor runs, which then finds only the helper curves to
  // remove.
  return interpolation.TakeResult();
}
