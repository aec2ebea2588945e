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

  bool IsInside() const { return lines[0] < 0 && lines[1] < 0; }  // of smooth surface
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
  double GetMostBetween(const VekCurve* curve, const VekNearestPlace& a, const VekNearestPlace& b, double least,
                        double enough) const;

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

// The greatest value of a function that is known at some places in order, to `least`, and where it is. Parts where the
// function bends too little to rise above the greatest known value, or above `enough`, are skipped.
struct VekKnownValue {
  double at, value;
};
template <class Function>
VekKnownValue VekFindGreatest(const Function& f, const std::vector<VekKnownValue>& known, double least,
                              double enough = -HUGE_VAL) {
  VekKnownValue best = *std::max_element(
      known.begin(), known.end(), [](const VekKnownValue& a, const VekKnownValue& b) { return a.value < b.value; });
  const auto eval = [&](const VekKnownValue& a, const VekKnownValue& b) {
    const double at = 0.5 * (a.at + b.at);
    const VekKnownValue found = {at, f(at)};
    if (found.value > best.value) best = found;
    return found;
  };
  const auto refine = [&](const auto& self, const VekKnownValue& low, const VekKnownValue& middle,
                          const VekKnownValue& high, int depth) -> void {
    const double bend = std::fabs(low.value - 2 * middle.value + high.value);
    if (depth == 0 || std::max({low.value, middle.value, high.value}) + bend <= std::max(best.value, enough) + least)
      return;
    self(self, low, eval(low, middle), middle, depth - 1);
    self(self, middle, eval(middle, high), high, depth - 1);
  };
  constexpr int kHalvings = 16;
  if (known.size() == 2) refine(refine, known[0], eval(known[0], known[1]), known[1], kHalvings);
  for (size_t i = 2; i < known.size(); i += i + 2 == known.size() ? 1 : 2)
    refine(refine, known[i - 2], known[i - 1], known[i], kHalvings);
  return best;
}
