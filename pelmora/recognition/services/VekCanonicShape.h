#pragma once

#include <array>
#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekSurface;

// A point with the unit normal of the surface or curve there; null when the normal is unknown.
struct VekShapePoint {
  VekMathPoint place;
  VekMathVector normal;
};

// A plane, sphere, cylinder, cone or torus fitted to points, and how well it fits.
//
// The first guess follows from the normals: those of a cylinder are orthogonal to its axis, those of a cone make one
// angle with it, those of a torus meet it. Least squares of the distances then improve it, so that normals only have to
// be roughly right.
struct VekCanonicShape {
  enum Kind { kNone, kPlane, kSphere, kCylinder, kCone, kTorus };

  Kind kind = kNone;
  VekMathPoint origin;          // on the plane, on the axis of a cylinder, the apex of a cone, else the centre
  VekMathVector axis{0, 0, 1};  // the normal of a plane; of a cone, from the apex into the side where the points are
  double radius = 0;            // of a torus: from its centre to that of the tube
  double tube = 0;
  double opening = 0;    // of a cone: the angle between axis and ruling, below a right angle
  double deviation = 0;  // the largest distance of a point

  double DistanceTo(const VekMathPoint& point) const;        // signed
  double Measure(const std::vector<VekShapePoint>& points);  // sets the deviation and returns it
  // Whether points near this shape are a small piece of another one in truth: a narrow band of a cylinder or cone lies
  // near a sphere, and a small piece of a cone near a cylinder.
  bool IsByAccident(const std::vector<VekShapePoint>& points, double tolerance) const;
  // Of a cylinder, a cone, a torus and a plane: the distance from the axis and the height along it.
  void Locate(const VekMathPoint& point, double& distance, double& height) const;

  // The sphere, cylinder, cone or torus that a NURBS surface is but for the rounding of its control points, which must
  // keep about within the tolerance; kNone for all others. It is no other kind then, but perhaps flat as well.
  static VekCanonicShape Read(const VekSurface& basic, double tolerance);
  // The best shape of the kind; kNone when the points do not determine one. With good normals a first guess that is off
  // by more than `worstGuess` is returned as it is, without improvement.
  static VekCanonicShape Fit(Kind kind, const std::vector<VekShapePoint>& points, double worstGuess = 1e300,
                             double tooFar = 1e300);
  // The best cylinder near an axis of that direction.
  static VekCanonicShape FitCylinderAlong(const VekMathVector& axis, const std::vector<VekShapePoint>& points);
  // Moves the shape, which is near the points already, to where the squares of their distances are least. Gives up when
  // a step hardly helps while the distances are still `tooFar`.
  void Improve(const std::vector<VekShapePoint>& points, double tooFar = 1e300);
};

// The direction in which vectors have the least part, and how small that is: the ratio of the mean squares there and
// where they have the most.
VekMathVector VekFindFlatDirection(const std::vector<VekMathVector>& vectors, double& flatness);

// Gives points without normals those of the surface of second degree that fits them best: exact for spheres, cylinders
// and cones, without use for anything else. Returns how many independent surfaces of second degree pass the points
// within the distance; none when all points are one.
int VekGuessNormals(std::vector<VekShapePoint>& points, double distance);

// The directions of least, middle and largest extent of points.
std::array<VekMathVector, 3> VekFindExtentAxes(const std::vector<VekShapePoint>& points);
