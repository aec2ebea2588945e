#pragma once

#include <cmath>
#include <numbers>

#include "PelmoraExport.h"
#include "VekPooled.h"

class VekMathPoint2D;

// A vector in a plane; (0, 0) by default. Unlike in space, both angle operations return radians.
class PELMORA_EXPORT VekMathVector2D : public VekPooled {
 public:
  static constexpr double kParallelSine = 1e-6;

  constexpr VekMathVector2D() : c_{0, 0} {}
  constexpr VekMathVector2D(double x, double y) : c_{x, y} {}
  explicit constexpr VekMathVector2D(const double* xy) : c_{xy[0], xy[1]} {}
  constexpr VekMathVector2D(const VekMathPoint2D& from, const VekMathPoint2D& to);

  void GetCoord(double& x, double& y) const { x = c_[0], y = c_[1]; }
  void GetCoord(double* xy) const { xy[0] = c_[0], xy[1] = c_[1]; }
  void SetCoord(double x, double y) { c_[0] = x, c_[1] = y; }  // stored as given, never normalised
  void SetCoord(const double* xy) { SetCoord(xy[0], xy[1]); }
  constexpr double GetX() const { return c_[0]; }
  constexpr double GetY() const { return c_[1]; }
  constexpr double operator[](int i) const { return c_[i]; }
  constexpr double& operator[](int i) { return c_[i]; }

  constexpr VekMathVector2D operator+(const VekMathVector2D& v) const { return {c_[0] + v.c_[0], c_[1] + v.c_[1]}; }
  constexpr VekMathVector2D operator-(const VekMathVector2D& v) const { return {c_[0] - v.c_[0], c_[1] - v.c_[1]}; }
  constexpr VekMathVector2D operator-() const { return {-c_[0], -c_[1]}; }
  constexpr VekMathVector2D operator*(double f) const { return {c_[0] * f, c_[1] * f}; }
  constexpr VekMathVector2D operator/(double f) const { return {c_[0] / f, c_[1] / f}; }
  friend constexpr VekMathVector2D operator*(double f, const VekMathVector2D& v) { return v * f; }
  VekMathVector2D& operator+=(const VekMathVector2D& v) { return *this = *this + v; }
  VekMathVector2D& operator-=(const VekMathVector2D& v) { return *this = *this - v; }
  VekMathVector2D& operator*=(double f) { return *this = *this * f; }
  VekMathVector2D& operator/=(double f) { return *this = *this / f; }
  constexpr double operator*(const VekMathVector2D& v) const { return c_[0] * v.c_[0] + c_[1] * v.c_[1]; }  // dot
  // The third coordinate of the cross product: positive when the turn to v is counter-clockwise.
  constexpr double operator^(const VekMathVector2D& v) const { return c_[0] * v.c_[1] - c_[1] * v.c_[0]; }

  double Norm() const {  // as in space, safe from 1e-150 to 1e150
    const double square = SquareNorm();
    return square >= 1e-280 && square <= 1e300 ? std::sqrt(square) : std::hypot(c_[0], c_[1]);
  }
  constexpr double SquareNorm() const { return *this * *this; }
  void Normalize();  // squared norm exactly 1: unchanged; null: (1, 0)

  double GetAngleTo(const VekMathVector2D& to) const {  // signed, (-pi, pi]
    const double angle = std::atan2(*this ^ to, *this * to);
    return angle <= -std::numbers::pi ? std::numbers::pi : angle;  // opposite vectors, whatever the sign of their 0
  }
  double AngleTo(const VekMathVector2D& to) const { return GetAngleTo(to); }  // the same value

  // Whether the sine (cosine) of the angle between the vectors is at most `sine`. True when one is null.
  int IsParallel(const VekMathVector2D& v, double sine = kParallelSine) const {
    const double cross = *this ^ v;
    return cross * cross <= sine * sine * SquareNorm() * v.SquareNorm();
  }
  int IsOrthogonal(const VekMathVector2D& v, double cosine = kParallelSine) const {
    const double dot = *this * v;
    return dot * dot <= cosine * cosine * SquareNorm() * v.SquareNorm();
  }

 private:
  double c_[2];
};

#include "VekMathPoint2D.h"  // completes the constructor from two points
