// Drafts: straight lines on a surface whose normals make one angle with the direction in which a mould opens.

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekOzmVersionLevels.h"
#include "VekRecognition.h"
#include "VekSurface.h"

using Recognizer = VekSurfaceRecognizer;

bool VekIsStraight(const std::vector<VekShapePoint>& section, double tolerance) {
  const VekMathVector chord = section.back().place - section[0].place;
  const double length = chord.Norm();
  return length > tolerance && std::all_of(section.begin(), section.end(), [&](const VekShapePoint& point) {
           return ((point.place - section[0].place) ^ chord).Norm() <= tolerance * length;
         });
}

bool VekIsRuled(const VekRecognizedFace& face, int direction) {
  const std::vector<double> positions = face.GetAllPositions(direction);
  return std::all_of(positions.begin(), positions.end(), [&](double position) {
    return VekIsStraight(face.GetWholeSection(direction, position), face.tolerance);
  });
}

// The direction in which the surface is straight; -1 when there is none.
static int FindRulings(const VekRecognizedFace& face) {
  int direction = -1;
  for (const int each : {0, 1}) {
    if (!VekIsRuled(face, each)) continue;
    // When a surface has straight lines in both directions, the draft runs across the direction in which the normals
    // turn.
    const std::vector<VekShapePoint> ruling = face.GetSection(each, face.GetPosition(each, face.marching / 2));
    if (direction < 0 || (ruling[0].normal - ruling.back().normal).Norm() < face.angularTolerance) direction = each;
    if ((ruling[0].normal - ruling.back().normal).Norm() < face.angularTolerance) break;
  }
  return direction;
}

// Whether the sign of the angle tells on which side of the pulling direction the normals lie. Otherwise it depends on
// how the parameters run: without a direction that the caller has chosen, on cones, and on bent surfaces that were
// made as drafts.
static bool KeepsSide(const VekRecognizedFace& face, const VekRecognitionRequest& request) {
  const VekSurface& basic = *face.surface->GetBasicSurface();
  if (!request.hasPulling || basic.IsATypeOf(VekConeType)) return false;
  if (face.surface->IsATypeOf(VekDraftSurfaceType) && basic.IsATypeOf(VekGenericRuledSurfaceType)) return false;
  VekRecognizedShape shape;
  return request.level < VekOzmVersionLevel_CanonicGeoRec_DraftFromCone_AxisStabilization ||
         !VekRecognizeCanonic(face, Recognizer::Cone, shape) || shape.nature != Recognizer::Cone;
}

bool VekRecognizeDraft(const VekRecognizedFace& face, const VekRecognitionRequest& request, VekRecognizedShape& shape) {
  const VekSurface& basic = *face.surface->GetBasicSurface();
  if (basic.IsATypeOf(VekSphereType) || basic.IsATypeOf(VekCylinderType) || basic.IsATypeOf(VekTorusType)) return false;
  if (basic.IsATypeOf(VekTabulatedCylinderType) &&
      request.level >= VekOzmVersionLevel_SurfaceRecognizer_DraftAngleCorrection)
    return false;
  std::vector<VekShapePoint> points;
  for (const double position : face.GetAllPositions(0))
    for (const VekShapePoint& point : face.GetWholeSection(0, position)) points.push_back(point);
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

  const int direction = FindRulings(face);
  if (direction < 0) return false;

  // The pulling direction is opposite to the rulings. Level ones leave it as it is.
  const std::vector<VekShapePoint> first = face.GetSection(direction, face.GetLow(direction));
  double angle = std::asin(std::clamp(sine, -1.0, 1.0));
  if ((first.back().place - first[0].place) * pulling > face.tolerance) pulling = -pulling, angle = -angle;
  const bool keepsSide = KeepsSide(face, request);
  if (!keepsSide && direction == 0) angle = -angle;
  if (keepsSide && request.level < VekOzmVersionLevel_SurfaceRecognizer_DraftAngleCorrection) angle = std::fabs(angle);

  const bool isCone = basic.IsATypeOf(VekConeType);
  const bool isOld = request.level < VekOzmVersionLevel_CanonicGeoRec_LowDraftAngleParam;
  double least = request.hasPulling ? request.draft[0] : std::max(request.draft[0], face.angularTolerance);
  if (isOld) least -= face.angularTolerance;
  const bool isWanted = std::fabs(angle) >= least && std::fabs(angle) <= request.draft[1] + face.angularTolerance;
  if (!isWanted && !(isCone && isOld)) return false;  // older levels take cones of any angle
  VekMathVector x, y;
  VekMathFrameOf(pulling, x, y);
  VekMathPoint origin = first[0].place;
  if (isCone) static_cast<const VekCone&>(basic).GetApex(origin);
  shape.axis.Set(origin, x, y, pulling);
  shape.angle = angle;
  shape.direction = direction + 1;
  shape.nature = Recognizer::Draft;
  return true;
}
