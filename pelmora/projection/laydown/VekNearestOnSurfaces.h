#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathPoint.h"
#include "pelmora/projection/VekDistanceMinPtMultiSurf.h"

class VekCrvLimits;
class VekCurve;

// A place of a grid of surfaces that is nearest to a point.
struct VekNearestPlace {
  double w = 0;  // where the point stands on its curve
  int iu = -1, iv = -1;
  double uv[2] = {0, 0};    // on the cell's surface
  int lines[2] = {-1, -1};  // border or crease on which it lies, of constant u and of constant v; -1: none
  VekMathPoint point;
  double distance = 0;  // infinite when there is none

  // The unknown that runs along a border or crease on which both lie; -1 when there is none.
  int GetRunningOnLineTo(const VekNearestPlace& other) const {
    if (iu != other.iu || iv != other.iv) return -1;
    for (const int k : {0, 1})
      if (lines[k] >= 0 && lines[k] == other.lines[k]) return 1 - k;
    return -1;
  }
};

// Finds such places for points of a curve, one after the other.
class VekNearestOnSurfaces {
 public:
  VekNearestOnSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMultiSurface* surfaces);
  // Where cells are equally near, that of the place before is taken. May be null.
  VekNearestPlace Find(const VekMathPoint& point, const VekNearestPlace* before);
  VekNearestPlace Find(const VekCurve* curve, double w, const VekNearestPlace* before);
  // For the point of a curve that is farthest from the surfaces.
  VekNearestPlace FindFarthest(const VekCurve* curve, const VekCrvLimits& limits);

 private:
  VekMultiSurface* const surfaces_;
  std::vector<std::vector<double>> lines_[2];  // values of u and of v for each cell, limits included
  VekDistanceMinPtMultiSurf nearest_;
};

// Where a function is greatest between two values, when it has one maximum there: by golden sections.
template <class Function>
double VekFindPeak(const Function& f, double low, double high, int steps = 40) {
  constexpr double kRatio = 0.6180339887498949;
  double a = high - kRatio * (high - low), b = low + kRatio * (high - low);
  double atA = f(a), atB = f(b);
  for (int i = 0; i < steps; ++i)
    if (atA > atB) {
      high = b, b = a, atB = atA;
      a = high - kRatio * (high - low), atA = f(a);
    } else {
      low = a, a = b, atA = atB;
      b = low + kRatio * (high - low), atB = f(b);
    }
  return atA > atB ? a : b;
}

// The greatest value of a function, and where it is, when the function is known at enough places that it has no more
// than one maximum between three neighbours. Maxima that can't rise above the greatest, or above `enough`, by `least`
// are not looked for.
struct VekKnownValue {
  double at, value;
};
template <class Function>
VekKnownValue VekFindGreatest(const Function& f, const std::vector<VekKnownValue>& known, double least,
                              double enough = -HUGE_VAL) {
  VekKnownValue best = *std::max_element(
      known.begin(), known.end(), [](const VekKnownValue& a, const VekKnownValue& b) { return a.value < b.value; });
  constexpr int kSteps = 30;
  for (size_t i = 0; i < known.size(); ++i) {
    const VekKnownValue &low = known[i ? i - 1 : 0], &high = known[std::min(i + 1, known.size() - 1)];
    const double own = known[i].value;
    if (own < low.value || own < high.value) continue;
    // Beside a sharp maximum the function falls no less than it rises to it.
    if (own + std::max(own - low.value, own - high.value) <= std::max(best.value, enough) + least) continue;
    const double at = VekFindPeak(f, low.at, high.at, kSteps);
    if (const double value = f(at); value > best.value) best = {at, value};
  }
  return best;
}
