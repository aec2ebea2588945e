#pragma once

#include <random>
#include <string>
#include <vector>

#include "VekMathAxis.h"
#include "VekMathPoint.h"

class VekCurve;
class VekGeoFactory;
class VekSurface;

// Random curves of every kind and in every situation that models have: closed ones, ones of many arcs, ones on each
// kind of surface. All lie within about `size` of `centre`. The same seed gives the same curves.
class RandomCurves {
 public:
  RandomCurves(VekGeoFactory* factory, unsigned seed, double size = 100, const VekMathPoint& centre = VekMathPoint());

  static const std::vector<std::string>& Kinds();
  VekCurve* Make(const std::string& kind);  // never null

  double Number(double low, double high) { return std::uniform_real_distribution<double>(low, high)(random_); }
  int Integer(int low, int high) { return std::uniform_int_distribution<int>(low, high)(random_); }
  VekMathPoint Point(double reach = 1);  // within reach * size of the centre
  VekMathVector Direction();

 private:
  VekMathAxis Axis();
  VekSurface* Surface(const std::string& kind);
  VekCurve* MakeOnSurface(const std::string& kind, VekSurface* surface);
  VekCurve* TryMake(const std::string& kind);

  VekGeoFactory* factory_;
  std::mt19937 random_;
  double size_;
  VekMathPoint centre_;
};
