#pragma once

#include <cmath>
#include <vector>

class VekMathPlane;
class VekSurface;
class VekSurLimits;

// How a surface of any kind is divided into parts over which polynomials follow its distance from a plane.
//
// Between the lines at which its formula changes a surface is analytic, and a polynomial of a high degree follows it to
// a tiny fraction of the resolution as soon as the part is small enough: a quarter turn, or a patch of an offset. Parts
// are halved until the polynomials agree with places between those through which they were drawn.
struct VekHeightFit {
  VekHeightFit(const VekSurface& surface, const VekSurLimits& limits, const VekMathPlane& plane, double resolution);

  bool isDone = false;            // false for surfaces that no polynomials follow: the rest is then unspecified
  int degree[2];                  // for all parts
  std::vector<double> breaks[2];  // between the parts, with both limits
  std::vector<char> isFar;        // parts that surely keep off the plane, by u and then by v; not followed so well
  double noise;                   // smaller distances say nothing about the side

  // The Bernstein coefficients for a part, by u and then by v. `getHeight(u, v)` is the distance.
  template <class GetHeight>
  static void Interpolate(const double low[2], const double high[2], const int degree[2], const GetHeight& getHeight,
                          double* b) {
    double values[kNodes * kNodes];
    for (int i = 0; i <= degree[0]; ++i)
      for (int j = 0; j <= degree[1]; ++j)
        values[i * (degree[1] + 1) + j] = getHeight(std::lerp(low[0], high[0], GetNode(degree[0], i)),
                                                    std::lerp(low[1], high[1], GetNode(degree[1], j)));
    Interpolate(values, degree, b);
  }

 private:
  static constexpr int kNodes = 10;  // the most in each direction
  static double GetNode(int degree, int i);
  static void Interpolate(const double* values, const int degree[2], double* b);
};
