#include <cmath>
#include <utility>

#include "VekCanonicalSurface.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekReflectLine.h"
#include "VekReflectRegions.h"
#include "VekSurface.h"
#include "pelmora/characteristic/VekReflectCurveBaseCx2.h"
#include "pelmora/intersection/VekShapeTwin.h"

using Track = VekMathSetOfPointsNDWithVectors;

// Rounding also turns the axis by a hair. Light along it, or across it, was meant to be so.
static VekMathVector AlignWithAxis(const VekSurface& shape, const VekMathVector& direction, double resolution) {
  VekMathAxis frame;
  static_cast<const VekCanonicalSurface&>(shape).GetAxis(frame);
  const VekMathVector axis = frame.GetThirdDirection(), along = axis * (direction * axis), across = direction - along;
  VekMathBox box;
  shape.GetBoundingBox(box);
  VekMathPoint low, high;
  box.GetLow(low), box.GetHigh(high);
  constexpr double kHair = 4;  // in resolutions, from end to end
  const double least = kHair * resolution / low.DistanceTo(high);
  if (along.Norm() <= least) return across / across.Norm();
  return across.Norm() <= least ? along / along.Norm() : direction;
}

// The unknown that is constant all along; -1: none.
static int FindConstant(const VekReflectPlane& plane, const Track& track) {
  for (const int k : {0, 1}) {
    int i = 1;
    while (i < track.GetNumberOfPoints() &&
           std::fabs(track[i][k] - track[0][k]) * plane.speed[k] <= 1e-3 * plane.resolution)
      ++i;
    if (i == track.GetNumberOfPoints()) return k;
  }
  return -1;
}

// The same line on the surface, where it has a constant parameter, too.
static VekReflectTrack Translate(const VekShapeTwin& twin, const Track& track, int constant) {
  const int last = track.GetNumberOfPoints() - 1;
  double ends[2][2];
  for (const int end : {0, 1}) {
    double x[2] = {track[end * last][0], track[end * last][1]};
    x[constant] = track[last / 2][constant];
    twin.Translate(x, ends[end]);
  }
  const int own = std::fabs(ends[1][0] - ends[0][0]) < std::fabs(ends[1][1] - ends[0][1]) ? 0 : 1;
  const double tangent[2] = {own == 0 ? 0. : std::copysign(1, ends[1][0] - ends[0][0]),
                             own == 1 ? 0. : std::copysign(1, ends[1][1] - ends[0][1])};
  auto line = std::make_unique<Track>(2);
  constexpr int kSteps = 8;  // it may be closed in space
  for (int i = 0; i <= kSteps; ++i) {
    const double share = static_cast<double>(i) / kSteps;
    double x[2] = {std::lerp(ends[0][0], ends[1][0], share), std::lerp(ends[0][1], ends[1][1], share)};
    x[own] = ends[0][own];
    line->AddPointWithVector(x, tangent);
  }
  return line;
}

// Lines that run along the rows of control points of an import, and whether all of it has the angle, are decided by the
// rounding of these. The exact shape tells them. Other lines are clear on the import itself: returns false for these.
bool VekReflectCurveBaseCx2::FindOnTwin(const std::shared_ptr<const VekReflectPlane>& plane) {
  if (plane->light.turn || GetGivenStarts(*plane)) return false;  // such starts are places of the import
  const std::unique_ptr<const VekShapeTwin> twin = VekShapeTwin::Find(GetFactory(), *surface_, limits_);
  if (!twin) return false;
  VekReflectLight light = plane->light;
  if (twin->IsTurned(*surface_)) light.angle = VekPI - light.angle;
  if (!light.eye) light.direction = AlignWithAxis(*twin->Get(), light.direction, plane->resolution);
  const auto exact = std::make_shared<VekReflectPlane>(GetFactory(), configuration_.Get(), twin->Get(),
                                                       twin->Get()->GetLimits(), light);
  if (const std::optional<bool> isLit = exact->IsLitAsAWhole()) {
    surfaces_ = *isLit;
    return true;
  }
  FindLines(exact, false);
  if (std::exchange(regions_, nullptr)) return false;  // they would refer to the exact shape, which goes now
  const auto found = std::exchange(lines_, {});
  std::vector<VekReflectTrack> tracks;
  for (const auto& line : found) {
    const int constant = FindConstant(*exact, line->GetTrack());
    if (constant < 0) return false;
    tracks.push_back(Translate(*twin, line->GetTrack(), constant));
  }
  for (VekReflectTrack& track : tracks)
    lines_.push_back(std::make_unique<VekReflectLine>(plane, std::move(track), true));
  return true;
}
