// Images on imported cylinders, cones, balls and rings: those on the exact shapes.

#include <algorithm>

#include "VekProjectionCrvSurResultCurve.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekShapeTwin.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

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
  // Rounding moves feet a little, except where they have no place of their own.
  const auto translate = [&](const double* from, double* x) {
    twin->Translate(from, x);
    x[2] = from[2];
    double y[3] = {x[0], x[1], x[2]};
    if (pair->SolveAt(x[2], y) && pair->EvalFoot(x).DistanceTo(pair->EvalFoot(y)) <= pair->resolution)
      x[0] = y[0], x[1] = y[1];
  };
  for (const Curve& image : images.curves_) {
    const VekMathSetOfPointsNDWithVectors& found = image->GetTrack();
    auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(3);
    const int last = found.GetNumberOfPoints() - 1;
    for (int i = 0; i <= last; ++i) {
      double x[3], none[3] = {};
      translate(found[i], x);
      track->AddPointWithVector(x, none);
    }
    for (int i = 0; i <= last; ++i) {
      double tangent[3];
      if (pair->GetTangent((*track)[i], (*track)[std::max(0, i - 1)], (*track)[std::min(last, i + 1)], tangent))
        track->ReplaceVector(i, tangent);
    }
    curves_.push_back(std::make_unique<VekProjectionCrvSurResultCurve>(pair, std::move(track)));
  }
  for (const Point& point : images.points_) {
    points_.push_back(point);
    twin->Translate(point.x, points_.back().x);
  }
  return true;
}
