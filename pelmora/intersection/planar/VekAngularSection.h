#pragma once

#include <array>
#include <cstddef>
#include <vector>

// The section of a plane with a cylinder or a cone, in closed form, by the angle about the axis.
//
// Every ruling meets the plane once, so the section is a graph over the angle, and its parameters on both surfaces are
// quotients of first-order waves with one denominator. Where these reach a bound, and where they are extreme, is known
// exactly. Parallels of other surfaces of revolution have the same form.
class VekAngularSection {
 public:
  struct Wave {  // a cos + b sin + c
    double a = 0, b = 0, c = 0;
    double Eval(double cosine, double sine) const { return a * cosine + b * sine + c; }
    friend Wave operator*(const Wave& w, double f) { return {w.a * f, w.b * f, w.c * f}; }
    friend Wave operator+(const Wave& v, const Wave& w) { return {v.a + w.a, v.b + w.b, v.c + w.c}; }
    friend Wave operator-(const Wave& v, const Wave& w) { return {v.a - w.a, v.b - w.b, v.c - w.c}; }
  };
  struct Stretch {
    double start, end;
  };
  struct Parts {
    std::vector<Stretch> stretches;
    std::vector<double> touches;  // single places inside, apart from the stretches
  };
  // Of v on the surface and of both parameters of the plane; with how far beyond still counts as inside.
  struct Bounds {
    double low[3], high[3], margin[3];
  };

  VekAngularSection(const Wave& v, const Wave& x, const Wave& y, const Wave& denominator)
      : numerators_{v, x, y}, denominator_(denominator) {}

  void Eval(double angle, double* values, double* slopes = nullptr) const;  // of v, x and y
  const Wave& GetNumerator(int k) const { return numerators_[static_cast<size_t>(k)]; }
  const Wave& GetDenominator() const { return denominator_; }
  Parts FindParts(double low, double high, const Bounds& bounds) const;

  // Appends the angles in [low, high] at which a wave vanishes.
  static void Solve(const Wave& wave, double low, double high, std::vector<double>& angles);

 private:
  bool IsInside(double angle, const Bounds& bounds) const;

  std::array<Wave, 3> numerators_;
  Wave denominator_;
};
