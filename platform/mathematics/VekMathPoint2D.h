/*
 * The counterpart in the plane of the point in space, with the same split: two points differ by a
 * vector, and a point is moved by a vector. Distances are the norms of such differences, and the
 * compound operators go through the plain ones.
 */
#pragma once

#include "VekMathVector2D.h"

// A point in a plane, usually a pair of surface parameters; the origin by default.
class PELMORA_EXPORT VekMathPoint2D : public VekPooled {
 public:
  constexpr VekMathPoint2D() : c_{0, 0} {}
  constexpr VekMathPoint2D(double x, double y) : c_{x, y} {}
  // Reads two doubles; explicit, so that no pointer converts silently.
  explicit constexpr VekMathPoint2D(const double* xy) : c_{xy[0], xy[1]} {}

  void GetCoord(double& x, double& y) const { x = c_[0], y = c_[1]; }
  void GetCoord(double* xy) const { xy[0] = c_[0], xy[1] = c_[1]; }
  void SetCoord(double x, double y) { c_[0] = x, c_[1] = y; }
  void SetCoord(const double* xy) { SetCoord(xy[0], xy[1]); }
  constexpr double GetX() const { return c_[0]; }
  constexpr double GetY() const { return c_[1]; }
  // Only 0 and 1 are valid, and nothing checks the index.
  constexpr double operator[](int i) const { return c_[i]; }
  constexpr double& operator[](int i) { return c_[i]; }

  constexpr VekMathVector2D operator-(const VekMathPoint2D& p) const { return {c_[0] - p.c_[0], c_[1] - p.c_[1]}; }
  constexpr VekMathPoint2D operator+(const VekMathVector2D& v) const { return {c_[0] + v[0], c_[1] + v[1]}; }
  constexpr VekMathPoint2D operator-(const VekMathVector2D& v) const { return {c_[0] - v[0], c_[1] - v[1]}; }
  VekMathPoint2D& operator+=(const VekMathVector2D& v) { return *this = *this + v; }
  VekMathPoint2D& operator-=(const VekMathVector2D& v) { return *this = *this - v; }

  double DistanceTo(const VekMathPoint2D& p) const { return (*this - p).Norm(); }
  // Saves the square root when distances are only compared; (0, 0) and (3, 4) give 25, not 5.
  constexpr double SquareDistanceTo(const VekMathPoint2D& p) const { return (*this - p).SquareNorm(); }

 private:
  double c_[2];
};

// Has to wait until VekMathPoint2D is complete, since it reads both points. From (1, 2) to (4, 6)
// it gives (3, 4).
constexpr VekMathVector2D::VekMathVector2D(const VekMathPoint2D& from, const VekMathPoint2D& to)
    : c_{to[0] - from[0], to[1] - from[1]} {}
