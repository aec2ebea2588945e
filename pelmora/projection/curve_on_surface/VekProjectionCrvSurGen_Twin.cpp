// Images on imported cylinders, cones, balls and rings: those on the exact shapes.

#include <algorithm>

#include "VekProjectionCrvSurResultCurve.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekMeantShape.h"
#include "pelmora/intersection/VekShapeTwin.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

namespace {

// The place on an imported surface of one on its twin. Rounding moves feet a little, except where they have no place of
// their own.
void Translate(const VekShapeTwin& twin, const VekProjectionPair& pair, const double* from, double* x) {
  twin.Translate(from, x);
  x[2] = from[2];
  double y[3] = {x[0], x[1], x[2]};
  const auto isNear = [&] { return pair.EvalFoot(x).DistanceTo(pair.EvalFoot(y)) <= pair.resolution; };
  if (pair.SolveAt(x[2], y) && isNear()) {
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
  for (int i = 0; i <= last; ++i) {
    double tangent[3];
    if (pair.GetTangent((*track)[i], (*track)[std::max(0, i - 1)], (*track)[std::min(last, i + 1)], tangent))
      track->ReplaceVector(i, tangent);
  }
  return last > 0 ? std::move(track) : nullptr;
}

// Whether the curve runs on the surface there, but for rounding.
bool IsOnSurface(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& track) {
  constexpr double kRounding = 3;  // resolutions
  for (int i = 0; i < track.GetNumberOfPoints(); ++i)
    if (pair.GetDistance(track[i]) > kRounding * pair.resolution) return false;
  return true;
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
  // Rounding turns the normals of the surface a little from patch to patch. Images of what is far away leap there.
  std::shared_ptr<VekProjectionPair> meant;
  const auto getMeant = [&] {
    if (!meant) {
      meant = CreatePair(onCurve_);
      meant->SetShape(VekMeantShape::Find(*surface_, onSurface_, *curve_, pair->resolution));
    }
    return meant;
  };
  for (const Curve& image : images.curves_) {
    const auto& own = IsOnSurface(image->GetPair(), image->GetTrack()) ? pair : getMeant();
    if (VekProjectionTrack track = Translate(*twin, *own, image->GetTrack()))
      curves_.push_back(std::make_unique<VekProjectionCrvSurResultCurve>(own, std::move(track)));
  }
  for (const Point& point : images.points_) {
    points_.push_back(point);
    twin->Translate(point.x, points_.back().x);
  }
  return true;
}
