#pragma once

#include <array>
#include <cstddef>

#include "VekPlaneSection.h"

// The section of a plane with a cylinder or a cone, in closed form, by the angle about the axis.
//
// Every ruling meets the plane once, so the section is a graph over the angle, and its parameters on both surfaces are
// quotients of first-order waves with one denominator. Where these reach a bound, and where they are extreme, is known
// exactly. Parallels of other surfaces of revolution have the same form.
class VekAngularSection : public VekPlaneSection {
 public:
  struct Wave {  // a cos + b sin + c
    double a = 0, b = 0, c = 0;
    double Eval(double cosine, double sine) const { return a * cosine + b * sine + c; }
    friend Wave operator*(const Wave& w, double f) { return {w.a * f, w.b * f, w.c * f}; }
    friend Wave operator+(const Wave& v, const Wave& w) { return {v.a + w.a, v.b + w.b, v.c + w.c}; }
    friend Wave operator-(const Wave& v, const Wave& w) { return {v.a - w.a, v.b - w.b, v.c - w.c}; }
  };

  VekAngularSection(const Wave& v, const Wave& x, const Wave& y, const Wave& denominator)
      : numerators_{v, x, y}, denominator_(denominator) {}

  void Eval(double angle, double* values, double* slopes) const override;
  const Wave& GetNumerator(int k) const { return numerators_[static_cast<size_t>(k)]; }
  const Wave& GetDenominator() const { return denominator_; }

  // Appends the angles in [low, high] at which a wave vanishes.
  static void Solve(const Wave& wave, double low, double high, std::vector<double>& angles);

 protected:
  void FindCuts(double low, double high, const Bounds& bounds, std::vector<double>& cuts) const override;

 private:
  std::array<Wave, 3> numerators_;
  Wave denominator_;
};
