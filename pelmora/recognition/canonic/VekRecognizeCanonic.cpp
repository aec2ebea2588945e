// Planes, spheres, cylinders, cones and tori, whatever their surfaces are made of.

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekPlane.h"
#include "VekRecognition.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"

using Recognizer = VekSurfaceRecognizer;

// The kinds, the simplest first. A surface that fits two is of the simpler one, also when the caller wants only the
// other.
static constexpr VekCanonicShape::Kind kKinds[] = {VekCanonicShape::kPlane, VekCanonicShape::kSphere,
                                                   VekCanonicShape::kCylinder, VekCanonicShape::kCone,
                                                   VekCanonicShape::kTorus};

// Reads the numbers of a surface that is canonical already.
static bool ReadCanonic(const VekSurface& surface, VekCanonicShape& shape, VekMathAxis& axis) {
  if (surface.IsATypeOf(VekPlaneType)) {
    VekMathPlane plane;
    static_cast<const VekPlane&>(surface).GetPlane(plane);
    shape.kind = VekCanonicShape::kPlane;
    axis.Set(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(), plane.GetNormal());
  } else if (surface.IsATypeOf(VekCanonicalSurfaceType)) {
    static_cast<const VekCanonicalSurface&>(surface).GetAxis(axis);
  } else {
    return false;
  }
  shape.origin = axis.GetOrigin(), shape.axis = axis.GetThirdDirection();
  if (surface.IsATypeOf(VekSphereType)) {
    shape.kind = VekCanonicShape::kSphere;
    shape.radius = static_cast<const VekSphere&>(surface).GetRadius();
  } else if (surface.IsATypeOf(VekCylinderType)) {
    shape.kind = VekCanonicShape::kCylinder;
    shape.radius = static_cast<const VekCylinder&>(surface).GetRadius();
  } else if (surface.IsATypeOf(VekConeType)) {
    const VekCone& cone = static_cast<const VekCone&>(surface);
    shape.kind = VekCanonicShape::kCone;
    cone.GetApex(shape.origin);
    shape.opening = VekPIBY2 - std::fabs(cone.GetAngle());
    VekMathVector first, second, third;
    axis.GetDirections(first, second, third);
    axis.Set(shape.origin, first, second, third);
  } else if (surface.IsATypeOf(VekTorusType)) {
    shape.kind = VekCanonicShape::kTorus;
    shape.radius = static_cast<const VekTorus&>(surface).GetMajorRadius();
    shape.tube = static_cast<const VekTorus&>(surface).GetMinorRadius();
  }
  return true;
}

// A curve swept along a line: rulings in one direction, all parallel.
static bool RecognizeTabulatedCylinder(const VekRecognizedFace& face, VekRecognizedShape& shape) {
  const VekSurface& basic = *face.surface->GetBasicSurface();
  if (basic.IsATypeOf(VekTabulatedCylinderType)) {
    const VekTabulatedCylinder& cylinder = static_cast<const VekTabulatedCylinder&>(basic);
    cylinder.GetDirection(shape.ruling);
    shape.profile = cylinder.GetProfile();
    shape.nature = Recognizer::TabulatedCylinder;
    return true;
  }
  for (const int direction : {0, 1}) {
    bool isRuled = true;
    VekMathVector ruling;
    for (int k = 0; k <= face.marching && isRuled; ++k) {
      const std::vector<VekShapePoint> section = face.GetSection(direction, face.GetPosition(direction, k));
      const VekMathVector chord = section.back().place - section[0].place;
      if (chord.Norm() <= face.tolerance) return false;
      if (k == 0) ruling = chord / chord.Norm();
      for (const VekShapePoint& point : section) {
        const VekMathVector offset = point.place - section[0].place;
        isRuled = isRuled && (offset - (offset * ruling) * ruling).Norm() <= face.tolerance;
      }
    }
    if (!isRuled) continue;
    shape.ruling = ruling;
    shape.direction = direction + 1;
    shape.profile = face.surface->CreateIsoParametricCurve(
        2 - direction, face.GetPlace(direction, face.GetLow(direction), 0), face.factory);
    if (shape.profile) shape.nature = Recognizer::TabulatedCylinder;
    return shape.profile != nullptr;
  }
  return false;
}

bool VekRecognizeCanonic(const VekRecognizedFace& face, int only, VekRecognizedShape& shape) {
  VekCanonicShape found;
  VekMathAxis axis;
  const bool isKnown = ReadCanonic(*face.surface->GetBasicSurface(), found, axis);
  if (only == Recognizer::TabulatedCylinder) {
    if (!isKnown) return RecognizeTabulatedCylinder(face, shape);
  }
  if (!isKnown) {
    // Most surfaces are rejected by a few lines. These are not all borders, because those of a closed surface are one
    // line, and the two seams of a torus lie on many other surfaces.
    constexpr double kInside = 0.6;
    std::vector<VekShapePoint> lines, all;
    for (const int direction : {0, 1})
      for (const double ratio : {0.0, kInside})
        for (const VekShapePoint& point :
             face.GetSection(direction, std::lerp(face.GetLow(direction), face.GetHigh(direction), ratio)))
          lines.push_back(point);
    double size = 0;
    for (const VekShapePoint& point : lines) size = std::max(size, point.place.DistanceTo(lines[0].place));
    const double worstGuess = std::max(50 * face.tolerance, 0.2 * size);
    for (const VekCanonicShape::Kind kind : kKinds) {
      if (only != 0 && static_cast<int>(kind) > only) break;
      if (VekCanonicShape::Fit(kind, lines, worstGuess, 10 * face.tolerance).deviation > 2 * face.tolerance) continue;
      if (all.empty())
        for (int k = 0; k <= face.marching; ++k)
          for (const VekShapePoint& point : face.GetSection(0, face.GetPosition(0, k))) all.push_back(point);
      const VekCanonicShape fitted = VekCanonicShape::Fit(kind, all);
      if (fitted.kind == VekCanonicShape::kNone || fitted.deviation > face.tolerance ||
          fitted.IsByAccident(all, face.tolerance))
        continue;
      found = fitted;
      break;
    }
    if (found.kind == VekCanonicShape::kNone) return false;
    VekMathVector first, second;
    VekMathFrameOf(found.axis, first, second);
    axis.Set(found.origin, first, second, found.axis);
    if (found.kind == VekCanonicShape::kPlane)
      for (const VekShapePoint& point : all)
        shape.angle = std::max(shape.angle, std::asin(std::min(1.0, (point.normal ^ found.axis).Norm())));
  }
  // A surface that is canonical already is reported as such, whatever kind the caller wants.
  if (found.kind == VekCanonicShape::kNone || (!isKnown && only != 0 && only != static_cast<int>(found.kind)))
    return false;
  if (found.kind == VekCanonicShape::kCone) shape.angle = VekPIBY2 - found.opening;
  shape.canonic = found, shape.axis = axis;
  shape.nature = found.kind;
  return true;
}
