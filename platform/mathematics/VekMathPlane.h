#pragma once

#include "VekMathPoint.h"

class VekMathLine;

// A plane with a frame: an origin and two orthonormal directions whose cross product is the normal; the plane z = 0 by
// default. Parameters are lengths along the two directions.
class PELMORA_EXPORT VekMathPlane : public VekPooled {
 public:
  constexpr VekMathPlane() : first_(1, 0, 0), second_(0, 1, 0), normal_(0, 0, 1) {}
  // The two directions follow from the normal by VekMathFrameOf.
  VekMathPlane(const VekMathPoint& origin, const VekMathVector& normal);
  // Same as Set. But when the directions are parallel, only the first is kept, and completed by VekMathFrameOf.
  VekMathPlane(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second);
  // Origin at the first point, first direction towards the second.
  VekMathPlane(const VekMathPoint&, const VekMathPoint&, const VekMathPoint&);

  // Makes the directions orthonormal, keeping the first. Not 0, without a change, when they are null or parallel.
  int Set(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second);

  VekMathPoint GetOrigin() const { return origin_; }
  void GetOrigin(VekMathPoint& origin) const { origin = origin_; }
  void GetDirections(VekMathVector& first, VekMathVector& second) const { first = first_, second = second_; }
  VekMathVector GetFirstDirection() const { return first_; }
  VekMathVector GetSecondDirection() const { return second_; }
  VekMathVector GetNormal() const { return normal_; }
  void GetNormal(VekMathVector& normal) const { normal = normal_; }

  VekMathPoint EvalPoint(double u, double v) const { return origin_ + (first_ * u + second_ * v); }
  void Project(const VekMathPoint& p, double& u, double& v) const {
    const VekMathVector offset = p - origin_;
    u = offset * first_;
    v = offset * second_;
  }
  double DistanceTo(const VekMathPoint& p) const { return std::fabs((p - origin_) * normal_); }
  // Returns 0 when the planes are parallel, 1 for a line, 2 when they are the same. The line's origin is its point
  // nearest to this plane's origin, its direction the cross product of the normals.
  int Intersect(const VekMathPlane& other, VekMathLine& line) const;

 private:
  VekMathPoint origin_;
  VekMathVector first_, second_, normal_;
};

PELMORA_EXPORT int Intersect(const VekMathPlane&, const VekMathPlane&, VekMathLine&);  // as the member
// Returns 1 for one point, 0 when parallel (up to the sine `tolerance`), 2 when the line lies in the plane.
PELMORA_EXPORT int Intersect(const VekMathPlane& plane, const VekMathLine& line, double tolerance, double& u, double& v,
                             double& t);
inline void Projection(const VekMathPoint& p, const VekMathPlane& plane, double& u, double& v) {
  plane.Project(p, u, v);
}
PELMORA_EXPORT VekMathPoint Projection(const VekMathPoint&, const VekMathPlane&);
inline double Distance(const VekMathPoint& p, const VekMathPlane& plane) { return plane.DistanceTo(p); }
