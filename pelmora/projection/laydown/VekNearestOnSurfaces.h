#pragma once

#include <cmath>
#include <memory>
#include <vector>

#include "VekBoxTree.h"
#include "VekFindGreatest.h"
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
  void Forget();  // where it searched last: for another curve
  // For the point of a curve that is farthest from the surfaces.
  VekNearestPlace FindFarthest(const VekCurve* curve, const VekCrvLimits& limits);
  const VekBoxTree& GetBoxes();  // of the cells, v running fastest

 private:
  double GetMostBetween(const VekCurve* curve, const VekNearestPlace& a, const VekNearestPlace& b, double least,
                        double enough) const;

  struct Lines {
    std::vector<double> of[2];  // values of u and of v, limits included
  };
  const Lines& GetLines(int iu, int iv);

  VekMultiSurface* const surfaces_;
  std::vector<Lines> lines_;  // of each cell; empty until one of its places is found
  VekDistanceMinPtMultiSurf nearest_;
  std::unique_ptr<VekBoxTree> boxes_;
};
