#pragma once

#include <cmath>

#include "PelmoraExport.h"
#include "VekPooled.h"

class VekMathPoint;

// A vector in space; (0, 0, 0) by default. A plain value of three doubles.
class PELMORA_EXPORT VekMathVector : public VekPooled {
 public:
  // The sine under which two vectors count as parallel: the angle epsilon of the default tolerance.
  static constexpr double kParallelSine = 1e-6;

  constexpr VekMathVector() : c_{0, 0, 0} {}
  constexpr VekMathVector(double x, double y, double z) : c_{x, y, z} {}
  explicit constexpr VekMathVector(const double* xyz) : c_{xyz[0], xyz[1], xyz[2]} {}
  constexpr VekMathVector(const VekMathPoint& from, const VekMathPoint& to);

  void GetCoord(double& x, double& y, double& z) const { x = c_[0], y = c_[1], z = c_[2]; }
  void GetCoord(double* xyz) const { xyz[0] = c_[0], xyz[1] = c_[1], xyz[2] = c_[2]; }
  void SetCoord(double x, double y, double z) { c_[0] = x, c_[1] = y, c_[2] = z; }  // stored as given, never normalised
  void SetCoord(const double* xyz) { SetCoord(xyz[0], xyz[1], xyz[2]); }
  constexpr double GetX() const { return c_[0]; }
  constexpr double GetY() const { return c_[1]; }
  constexpr double GetZ() const { return c_[2]; }
  constexpr double operator[](int i) const { return c_[i]; }
  constexpr double& operator[](int i) { return c_[i]; }

  constexpr VekMathVector operator+(const VekMathVector& v) const {
    return {c_[0] + v.c_[0], c_[1] + v.c_[1], c_[2] + v.c_[2]};
  }
  constexpr VekMathVector operator-(const VekMathVector& v) const {
    return {c_[0] - v.c_[0], c_[1] - v.c_[1], c_[2] - v.c_[2]};
  }
  constexpr VekMathVector operator-() const { return {-c_[0], -c_[1], -c_[2]}; }
  constexpr VekMathVector operator*(double f) const { return {c_[0] * f, c_[1] * f, c_[2] * f}; }
  constexpr VekMathVector operator/(double f) const { return {c_[0] / f, c_[1] / f, c_[2] / f}; }
  friend constexpr VekMathVector operator*(double f, const VekMathVector& v) { return v * f; }
  VekMathVector& operator+=(const VekMathVector& v) { return *this = *this + v; }
  VekMathVector& operator-=(const VekMathVector& v) { return *this = *this - v; }
  VekMathVector& operator*=(double f) { return *this = *this * f; }
  VekMathVector& operator/=(double f) { return *this = *this / f; }
  // Dot product.
  constexpr double operator*(const VekMathVector& v) const {
    return c_[0] * v.c_[0] + c_[1] * v.c_[1] + c_[2] * v.c_[2];
  }
  // Cross product.
  constexpr VekMathVector operator^(const VekMathVector& v) const {
    return {c_[1] * v.c_[2] - c_[2] * v.c_[1], c_[2] * v.c_[0] - c_[0] * v.c_[2], c_[0] * v.c_[1] - c_[1] * v.c_[0]};
  }

  // Right for lengths from 1e-150 to 1e150: the plain sum of squares is only left when it under- or overflows.
  double Norm() const {
    const double square = SquareNorm();
    return square >= 1e-280 && square <= 1e300 ? std::sqrt(square) : ExtremeNorm();
  }
  constexpr double SquareNorm() const { return *this * *this; }
  // Divides by the norm. A vector whose squared norm is exactly 1 stays as it is, a null one becomes (1, 0, 0).
  void Normalize();

  double GetAngleTo(const VekMathVector& to) const;  // radians, [0, pi]
  // Radians, [0, 2 pi), counted right-handed about the given vector; 0, never a full turn, for parallel vectors.
  double GetAngleTo(const VekMathVector& to, const VekMathVector& about) const;
  double AngleTo(const VekMathVector& to) const;  // DEGREES, [0, 180]

  // Whether the sine (cosine) of the angle between the vectors is at most `sine`. True when one is null.
  int IsParallel(const VekMathVector& v, double sine = kParallelSine) const {
    return (*this ^ v).SquareNorm() <= sine * sine * SquareNorm() * v.SquareNorm();
  }
  int IsOrthogonal(const VekMathVector& v, double cosine = kParallelSine) const {
    const double dot = *this * v;
    return dot * dot <= cosine * cosine * SquareNorm() * v.SquareNorm();
  }

 private:
  double ExtremeNorm() const;
  double c_[3];
};

#include "VekMathPoint.h"  // completes the constructor from two points
