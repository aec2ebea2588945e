/*
 * Keeps positions apart from displacements: the difference of two points is a vector, and a point
 * moves only by adding or subtracting one. Distances come from that difference, so they do not
 * depend on where the origin is.
 */
#pragma once

#include "VekMathVector.h"

// A point in space; the origin by default. A plain value of three doubles.
class PELMORA_EXPORT VekMathPoint : public VekPooled {
 public:
  constexpr VekMathPoint() : c_{0, 0, 0} {}
  constexpr VekMathPoint(double x, double y, double z) : c_{x, y, z} {}
  // Reads three doubles; explicit, so that a pointer does not turn into a point unnoticed.
  explicit constexpr VekMathPoint(const double* xyz) : c_{xyz[0], xyz[1], xyz[2]} {}

  void GetCoord(double& x, double& y, double& z) const { x = c_[0], y = c_[1], z = c_[2]; }
  void GetCoord(double* xyz) const { xyz[0] = c_[0], xyz[1] = c_[1], xyz[2] = c_[2]; }
  void SetCoord(double x, double y, double z) { c_[0] = x, c_[1] = y, c_[2] = z; }
  void SetCoord(const double* xyz) { SetCoord(xyz[0], xyz[1], xyz[2]); }
  constexpr double GetX() const { return c_[0]; }
  constexpr double GetY() const { return c_[1]; }
  constexpr double GetZ() const { return c_[2]; }
  // The index must be 0, 1 or 2, as nothing checks it.
  constexpr double operator[](int i) const { return c_[i]; }
  constexpr double& operator[](int i) { return c_[i]; }

  constexpr VekMathVector operator-(const VekMathPoint& p) const {
    return {c_[0] - p.c_[0], c_[1] - p.c_[1], c_[2] - p.c_[2]};
  }
  constexpr VekMathPoint operator+(const VekMathVector& v) const { return {c_[0] + v[0], c_[1] + v[1], c_[2] + v[2]}; }
  constexpr VekMathPoint operator-(const VekMathVector& v) const { return {c_[0] - v[0], c_[1] - v[1], c_[2] - v[2]}; }
  VekMathPoint& operator+=(const VekMathVector& v) { return *this = *this + v; }
  VekMathPoint& operator-=(const VekMathVector& v) { return *this = *this - v; }

  double DistanceTo(const VekMathPoint& p) const { return (*this - p).Norm(); }
  // Without the square root; compare it with a squared tolerance, so 0.01 for a distance of 0.1.
  constexpr double SquareDistanceTo(const VekMathPoint& p) const { return (*this - p).SquareNorm(); }

 private:
  double c_[3];
};

// Defined here because it reads coordinates, for which VekMathPoint must be complete. The result
// leads from the first point to the second.
constexpr VekMathVector::VekMathVector(const VekMathPoint& from, const VekMathPoint& to)
    : c_{to[0] - from[0], to[1] - from[1], to[2] - from[2]} {}
