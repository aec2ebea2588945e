// Images on imported cylinders, cones, balls and rings: those on the exact shapes.

#include <algorithm>
#include <numeric>
#include <utility>

#include "VekNurbsShape.h"
#include "VekProjectionCrvSurResultCurve.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekMeantShape.h"
#include "pelmora/intersection/VekShapeTwin.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

namespace {

constexpr double kBesidePole = 2;  // resolutions

// The place on an imported surface of one on its twin. Rounding moves feet a little, except where they have no place of
// their own.
void Translate(const VekShapeTwin& twin, const VekProjectionPair& pair, const double* from, double* x) {
  twin.Translate(from, x);
  x[2] = from[2];
  double y[3] = {x[0], x[1], x[2]};
  const auto isNear = [&] { return pair.EvalFoot(x).DistanceTo(pair.EvalFoot(y)) <= pair.resolution; };
  if (pair.SolveAt(x[2], y) && isNear()) {
    for (const VekProjectionPair::Pole& pole : pair.poles)  // beside it, rounding chooses any way around
      if (pair.EvalFoot(y).DistanceTo(pole.point) <= kBesidePole * pair.resolution) y[1 - pole.k] = x[1 - pole.k];
    x[0] = y[0], x[1] = y[1];
    return;
  }
  // Where the domain ends beside a pole, the curve gets there a little sooner or later.
  for (const VekProjectionPair::Pole& pole : pair.poles) {
    std::copy_n(x, 3, y);
    y[pole.k] = pole.inside;
    if (isNear() && pair.SolveWith(pair.domain, pole.k, y) && isNear()) std::copy_n(y, 3, x);
  }
}

// Null where nothing is left of it.
VekProjectionTrack Translate(const VekShapeTwin& twin, const VekProjectionPair& pair,
                             const VekMathSetOfPointsNDWithVectors& found) {
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(3);
  int last = -1;
  for (int i = 0; i < found.GetNumberOfPoints(); ++i) {
    double x[3], none[3] = {};
    Translate(twin, pair, found[i], x);
    if (last < 0 || x[2] > (*track)[last][2]) track->AddPointWithVector(x, none), ++last;
  }
  // Beside a pole, a curve that misses it turns aside. The way to there tells where it was meant to end.
  for (const int sense : {1, -1})
    for (const VekProjectionPair::Pole& pole : pair.poles) {
      constexpr double kClear = 50;  // resolutions
      const int end = sense > 0 ? 0 : last;
      const auto getAway = [&](int i) { return pair.EvalFoot((*track)[i]).DistanceTo(pole.point) / pair.resolution; };
      if (last < 1 || getAway(end) > kBesidePole) continue;
      int clear = end + sense;
      while (clear > 0 && clear < last && getAway(clear) <= kClear) clear += sense;
      const double away = getAway(clear), before = getAway(clear - sense);
      if (away <= kClear) continue;
      double x[3];
      const double share = (kClear - before) / (away - before);
      for (int k = 0; k < 3; ++k) x[k] = std::lerp((*track)[clear - sense][k], (*track)[clear][k], share);
      x[1 - pole.k] = (*track)[clear][1 - pole.k];
      if (!pair.SolveAt(x[2], x) || !pair.IsFoot(x)) continue;
      const double meant = x[1 - pole.k];
      for (int i = end; i != clear; i += sense) {
        track->GetPoint(i, x), x[1 - pole.k] = meant;
        track->ReplacePoint(i, x);
      }
    }
  for (int i = 0; i <= last; ++i) {
    double tangent[3];
    if (pair.GetTangent((*track)[i], (*track)[std::max(0, i - 1)], (*track)[std::min(last, i + 1)], tangent))
      track->ReplaceVector(i, tangent);
  }
  return last > 0 ? std::move(track) : nullptr;
}

// Whether normals turn at a line between patches.
bool HasKinks(const VekSurface& surface, const VekSurLimits& limits) {
  constexpr double kLeast = 1e-12;  // sine
  const auto getNormal = [&](int i, int j, const double* at) {
    double jet[9];
    surface.EvalJet(i, j, at[0], at[1], 1, jet);
    return VekMathVector(jet + 3) ^ VekMathVector(jet + 6);
  };
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (const VekSmoothCell& cell : VekFindSmoothCells(surface, limits))
    for (const int k : {0, 1})
      for (const double share : {0.1, 0.6}) {  // the kink may be twisted
        if (cell.high[k] >= high[k]) continue;
        double at[2];
        at[k] = cell.high[k], at[1 - k] = std::lerp(cell.low[1 - k], cell.high[1 - k], share);
        const VekMathVector before = getNormal(cell.i, cell.j, at),
                            behind = getNormal(cell.i + (k == 0), cell.j + (k == 1), at);
        if ((before ^ behind).Norm() > kLeast * before.Norm() * behind.Norm()) return true;
      }
  return false;
}

}  // namespace

// False for all other surfaces.
bool VekProjectionCrvSurGen::ProjectOnTwin(const std::shared_ptr<VekProjectionPair>& pair) {
  if (start_) return false;
  const std::unique_ptr<VekShapeTwin> twin = VekShapeTwin::Find(GetFactory(), *surface_, onSurface_, *curve_);
  if (!twin) return false;
  VekSurface* const exact = twin->Get();
  VekProjectionCrvSurGen images(GetFactory(), configuration_.Get(), exact, exact->GetLimits(), curve_, onCurve_,
                                nullptr);
  images.direction_ = direction_, images.options_ = options_, images.sameWithin_ = sameWithin_;
  images.isAxisRounded_ = true;
  images.Project();
  // Rounding turns the normals of the surface a little from patch to patch, and moves its poles: images leap there.
  pair->SetShape(VekMeantShape::Find(*surface_, onSurface_, *curve_, pair->resolution));
  for (const Curve& image : images.curves_)
    if (VekProjectionTrack track = Translate(*twin, *pair, image->GetTrack()))
      curves_.push_back(std::make_unique<VekProjectionCrvSurResultCurve>(pair, std::move(track)));
  for (const Point& point : images.points_) {
    points_.push_back(point);
    twin->Translate(point.x, points_.back().x);
  }
  return true;
}

// Rounding leaves kinks between the patches of a flat face. The curve may run between the normals of two patches, where
// it has no feet.
void VekProjectionCrvSurGen::IgnoreKinks(VekProjectionPair& pair) const {
  constexpr double kExact = 1e-9;  // in resolutions: patches that keep so close to one shape have no kinks
  if (direction_) return;
  const auto own = VekNurbsShape::Find(*surface_->GetBasicSurface(), pair.resolution);
  if (own && own->off <= kExact * pair.resolution) return;
  const auto shape = VekMeantShape::Find(*surface_, onSurface_, *curve_, pair.resolution);
  if (shape && HasKinks(*surface_, onSurface_)) pair.SetShape(shape);
}
