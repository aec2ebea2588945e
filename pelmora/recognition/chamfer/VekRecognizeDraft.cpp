// Drafts: straight lines on a surface whose normals make one angle with the direction in which a mould opens.

#include <algorithm>
#include <cmath>

#include "VekMathConstants.h"
#include "VekOzmVersionLevels.h"
#include "VekRecognition.h"
#include "VekSurface.h"

using Recognizer = VekSurfaceRecognizer;

bool VekIsRuled(const VekRecognizedFace& face, int direction) {
  for (int k = 0; k <= face.marching; ++k) {
    const std::vector<VekShapePoint> section = face.GetSection(direction, face.GetPosition(direction, k));
    const VekMathVector chord = section.back().place - section[0].place;
    const double length = chord.Norm();
    if (length <= face.tolerance) return false;
    for (const VekShapePoint& point : section)
      if (((point.place - section[0].place) ^ chord).Norm() > face.tolerance * length) return false;
  }
  return true;
}

bool VekRecognizeDraft(const VekRecognizedFace& face, const VekRecognitionRequest& request, VekRecognizedShape& shape) {
  const VekSurface& basic = *face.surface->GetBasicSurface();
  if (basic.IsATypeOf(VekSphereType) || basic.IsATypeOf(VekCylinderType) || basic.IsATypeOf(VekTorusType)) return false;
  if (basic.IsATypeOf(VekTabulatedCylinderType) &&
      request.level >= VekOzmVersionLevel_SurfaceRecognizer_DraftAngleCorrection)
    return false;
  std::vector<VekShapePoint> points;
  for (int k = 0; k <= face.marching; ++k)
    for (const VekShapePoint& point : face.GetSection(0, face.GetPosition(0, k))) points.push_back(point);
  VekMathVector mean;
  for (const VekShapePoint& point : points) mean += point.normal / static_cast<double>(points.size());
  std::vector<VekMathVector> turns;
  double largest = 0;
  for (const VekShapePoint& point : points) {
    turns.push_back(point.normal - mean);
    largest = std::max(largest, turns.back().Norm());
  }
  // The normals of a draft lie on a circle about the pulling direction. The normals of a plane determine no direction.
  VekMathVector pulling = request.pulling;
  if (!request.hasPulling) {
    if (largest < face.angularTolerance) return false;
    double flatness;
    pulling = VekFindFlatDirection(turns, flatness);
  }
  pulling.Normalize();
  const double sine = mean * pulling;
  for (const VekShapePoint& point : points)
    if (std::fabs(std::asin(std::clamp(point.normal * pulling, -1.0, 1.0)) - std::asin(std::clamp(sine, -1.0, 1.0))) >
        face.angularTolerance)
      return false;

  int direction = -1;
  for (const int each : {0, 1}) {
    if (!VekIsRuled(face, each)) continue;
    // When a surface has straight lines in both directions, the draft runs across the direction in which the normals
    // turn.
    const std::vector<VekShapePoint> ruling = face.GetSection(each, face.GetPosition(each, face.marching / 2));
    if (direction < 0 || (ruling[0].normal - ruling.back().normal).Norm() < face.angularTolerance) direction = each;
    if ((ruling[0].normal - ruling.back().normal).Norm() < face.angularTolerance) break;
  }
  if (direction < 0) return false;

  // The pulling direction is opposite to the rulings. The angle shows on which side of it the normals lie.
  const std::vector<VekShapePoint> first = face.GetSection(direction, face.GetLow(direction));
  double angle = std::asin(std::clamp(sine, -1.0, 1.0));
  if ((first.back().place - first[0].place) * pulling > 0) pulling = -pulling, angle = -angle;
  if (!request.hasPulling && direction == 0) angle = -angle;
  double least = request.hasPulling ? request.draft[0] : std::max(request.draft[0], face.angularTolerance);
  if (request.level < VekOzmVersionLevel_CanonicGeoRec_LowDraftAngleParam) least -= face.angularTolerance;
  if (std::fabs(angle) < least || std::fabs(angle) > request.draft[1] + face.angularTolerance) return false;
  VekMathVector x, y;
  VekMathFrameOf(pulling, x, y);
  shape.axis.Set(first[0].place, x, y, pulling);
  shape.angle = angle;
  shape.direction = direction + 1;
  shape.nature = Recognizer::Draft;
  return true;
}
