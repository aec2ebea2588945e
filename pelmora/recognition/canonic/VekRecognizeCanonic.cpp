// Planes, spheres, cylinders, cones and tori, whatever their surfaces are made of.

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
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

// A curve swept along a line, as it was made.
static bool ReadTabulatedCylinder(const VekSurface& surface, VekRecognizedShape& shape) {
  if (!surface.IsATypeOf(VekTabulatedCylinderType)) return false;
  const VekTabulatedCylinder& cylinder = static_cast<const VekTabulatedCylinder&>(surface);
  cylinder.GetDirection(shape.ruling);
  shape.profile = cylinder.GetProfile();
  shape.nature = Recognizer::TabulatedCylinder;
  return true;
}

// Whether all sections of a direction are straight and parallel.
static bool HasParallelLines(const VekRecognizedFace& face, int direction, VekMathVector& ruling) {
  ruling = {};
  for (const double position : face.GetAllPositions(direction)) {
    const std::vector<VekShapePoint> section = face.GetWholeSection(direction, position);
    const VekMathVector chord = section.back().place - section[0].place;
    if (chord.Norm() <= face.tolerance) return false;
    if (ruling.SquareNorm() == 0) ruling = chord / chord.Norm();
    for (const VekShapePoint& point : section) {
      const VekMathVector offset = point.place - section[0].place;
      if ((offset - (offset * ruling) * ruling).Norm() > face.tolerance) return false;
    }
  }
  return true;
}

// Whether parallel lines run slantwise across the parameters: all normals are orthogonal to them.
static bool HasSlantingLines(const VekRecognizedFace& face, VekMathVector& ruling) {
  std::vector<VekMathVector> normals;
  for (const double position : face.GetAllPositions(0))
    for (const VekShapePoint& point : face.GetWholeSection(0, position)) normals.push_back(point.normal);
  double flatness;
  ruling = VekFindFlatDirection(normals, flatness);
  return std::all_of(normals.begin(), normals.end(),
                     [&](const VekMathVector& normal) { return std::fabs(normal * ruling) <= face.angularTolerance; });
}

// Whether the shape holds on every patch, too: it was fitted to fewer places.
static bool IsNearEverywhere(const VekRecognizedFace& face, const VekCanonicShape& shape) {
  // From a ball as large as the model and larger, distances are mere rounding.
  if (shape.radius > face.surface->GetToleranceObject().ModelSize()) return false;
  if (shape.kind == VekCanonicShape::kPlane && face.surface->GetBasicSurface()->IsATypeOf(VekNurbsSurfaceType)) {
    // Where the control points lie in the plane, so does the surface.
    const VekSurParam &from = face.limits.GetLow(), &to = face.limits.GetHigh();
    VekMathInterval heights;
    face.surface->GetHullExtents(from.GetPatchU(), from.GetPatchV(), to.GetPatchU(), to.GetPatchV(), 1, &shape.axis,
                                 &heights);
    const double own = shape.axis * VekMathVector(VekMathPoint(), shape.origin);
    if (std::max(heights.GetMax() - own, own - heights.GetMin()) <= face.kSlack * face.tolerance) return true;
  }
  const std::vector<double> positions = face.GetAllPositions(0);
  return std::all_of(positions.begin(), positions.end(), [&](double position) {
    const std::vector<VekShapePoint> section = face.GetWholeSection(0, position);
    return std::all_of(section.begin(), section.end(), [&](const VekShapePoint& point) {
      return std::fabs(shape.DistanceTo(point.place)) <= face.kSlack * face.tolerance;
    });
  });
}

// A curve swept along a line.
static bool RecognizeTabulatedCylinder(const VekRecognizedFace& face, VekRecognizedShape& shape) {
  for (const int direction : {0, 1})
    if (shape.direction == 0 && HasParallelLines(face, direction, shape.ruling)) shape.direction = direction + 1;
  // Any line of the surface that crosses the straight ones is a profile.
  VekSurParam place;
  bool isAlongU = shape.direction == 1;
  if (shape.direction != 0) {
    place = face.GetPlace(shape.direction - 1, face.GetLow(shape.direction - 1), 0);
  } else {
    if (!HasSlantingLines(face, shape.ruling)) return false;
    place = face.GetPlace(0, 0.5 * (face.GetLow(0) + face.GetHigh(0)), 0.5);
    VekMathVector u, v;
    face.surface->EvalFirstDeriv(place, u, v);
    isAlongU = (u ^ shape.ruling).Norm() * v.Norm() > (v ^ shape.ruling).Norm() * u.Norm();
  }
  shape.profile = face.surface->CreateIsoParametricCurve(isAlongU ? 2 : 1, place, face.factory);
  if (shape.profile) shape.nature = Recognizer::TabulatedCylinder;
  return shape.profile != nullptr;
}

// A fit leaves open which way an axis points; rounding would decide. So a plane gets the normal of the face, and round
// the axis of a cylinder or torus the face turns as its parameters grow.
static void OrientAxis(const VekRecognizedFace& face, VekCanonicShape& shape) {
  const bool isPlane = shape.kind == VekCanonicShape::kPlane;
  if (!isPlane && shape.kind != VekCanonicShape::kCylinder && shape.kind != VekCanonicShape::kTorus) return;
  VekMathVector sense;
  for (const int direction : {0, 1}) {
    const std::vector<VekShapePoint> section = face.GetSection(direction, face.GetLow(direction));
    for (size_t i = 1; i < section.size(); ++i)
      sense += isPlane
                   ? section[i].normal
                   : VekMathVector(shape.origin, section[i - 1].place) ^ VekMathVector(shape.origin, section[i].place);
  }
  if (sense * shape.axis < 0) shape.axis = -shape.axis;
}

bool VekRecognizeCanonic(const VekRecognizedFace& face, int only, VekRecognizedShape& shape) {
  VekCanonicShape found;
  VekMathAxis axis;
  const bool isKnown = ReadCanonic(*face.surface->GetBasicSurface(), found, axis);
  const bool wantsTabulated = only == Recognizer::TabulatedCylinder;
  if (wantsTabulated && ReadTabulatedCylinder(*face.surface->GetBasicSurface(), shape)) return true;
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
    const VekCanonicShape known = VekCanonicShape::Read(*face.surface->GetBasicSurface(), face.tolerance);
    for (const VekCanonicShape::Kind kind : kKinds) {
      if (only != 0 && static_cast<int>(kind) > only) break;
      const bool isKnown = known.kind != VekCanonicShape::kNone && kind != VekCanonicShape::kPlane;
      if (isKnown ? kind != known.kind
                  : VekCanonicShape::Fit(kind, lines, worstGuess, 10 * face.tolerance).deviation > 2 * face.tolerance)
        continue;
      if (all.empty())
        for (int k = 0; k <= face.marching; ++k)
          for (const VekShapePoint& point : face.GetSection(0, face.GetPosition(0, k))) all.push_back(point);
      VekCanonicShape fitted = isKnown ? known : VekCanonicShape::Fit(kind, all);
      if (fitted.kind == VekCanonicShape::kNone || fitted.Measure(all) > face.tolerance ||
          (!isKnown && fitted.IsByAccident(all, face.tolerance)) || !IsNearEverywhere(face, fitted))
        continue;
      found = fitted;
      break;
    }
    if (found.kind == VekCanonicShape::kNone) return wantsTabulated && RecognizeTabulatedCylinder(face, shape);
    OrientAxis(face, found);
    VekMathVector first, second;
    VekMathFrameOf(found.axis, first, second);
    axis.Set(found.origin, first, second, found.axis);
    if (found.kind == VekCanonicShape::kPlane)
      for (const VekShapePoint& point : all)
        shape.angle = std::max(shape.angle, std::asin(std::min(1.0, (point.normal ^ found.axis).Norm())));
  }
  // A surface that is canonical already is reported as such, whatever kind the caller wants. Cylinders are extruded.
  const int wanted = wantsTabulated ? Recognizer::Cylinder : only;
  if (found.kind == VekCanonicShape::kNone || (!isKnown && only != 0 && wanted != static_cast<int>(found.kind)))
    return false;
  if (found.kind == VekCanonicShape::kCone) shape.angle = VekPIBY2 - found.opening;
  shape.canonic = found, shape.axis = axis;
  shape.nature = found.kind;
  return true;
}
