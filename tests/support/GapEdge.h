#pragma once

#include <random>

#include "VekMathAxis.h"

class VekEdgeCurve;
class VekGeoFactory;
class VekPCurve;
class VekSurface;

// An edge of a model: where two random surfaces meet that are planes, cylinders or free forms with knots from 0 to 1,
// and the second one was moved by a gap afterwards. Everywhere the two curves of the edge are exactly so far apart.
struct GapEdge {
  GapEdge(VekGeoFactory* factory, unsigned seed, double gap, double size = 100);
  double Number(double low, double high) { return std::uniform_real_distribution<double>(low, high)(random); }
  // A surface of a random kind through a point, whose normal there is about the direction.
  VekSurface* MakeSurface(const VekMathPoint& through, const VekMathVector& normal);

  VekGeoFactory* const factory;
  const double gap, size;
  std::mt19937 random;
  VekSurface* surfaces[2];
  VekPCurve* curves[2];
  VekEdgeCurve* edge;  // of these two curves
};
