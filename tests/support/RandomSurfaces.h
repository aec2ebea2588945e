#pragma once

#include <string>
#include <vector>

#include "RandomCurves.h"
#include "VekSurLimits.h"

class VekSurface;

// Random surfaces of every kind and in every situation that models have: whole and partial, closed ones, ones of many
// patches, ones that run into a point, ones with a crease. All lie within about `size` of `centre`. The same seed gives
// the same surfaces.
class RandomSurfaces {
 public:
  RandomSurfaces(VekGeoFactory* factory, unsigned seed, double size = 100, const VekMathPoint& centre = VekMathPoint());

  static const std::vector<std::string>& Kinds();
  VekSurface* Make(const std::string& kind);  // never null
  VekSurLimits PartOf(const VekSurface* surface);
  // Where points give trouble: near, on the surface and its borders, at a centre of curvature, on an axis, far away.
  VekMathPoint HardPoint(const VekSurface* surface, const VekSurLimits& limits);

  double Number(double low, double high) { return random_.Number(low, high); }
  int Integer(int low, int high) { return random_.Integer(low, high); }
  VekMathPoint Point(double reach = 1) { return random_.Point(reach); }
  VekMathVector Direction() { return random_.Direction(); }

 private:
  VekSurface* TryMake(const std::string& kind);
  VekCurve* Profile(const std::string& kind, const VekMathAxis& axis, bool reachesAxis);
  VekSurface* MakeNurbs(const std::string& kind, const VekMathAxis& axis);
  VekSurface* MakeBlend(const std::string& kind, const VekMathAxis& axis);

  VekGeoFactory* factory_;
  RandomCurves random_;
  double size_;
};
