#pragma once

#include <array>
#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekSurLimits.h"

class VekSurface;

// The intersection of two rectangles in space, in closed form.
//
// The intersection line of the planes is cut exactly by the limits. Where it passes beside them, rectangles that come
// within the resolution of each other still meet: in the places of their borders that do.
class VekLimitedPlanes {
 public:
  using Place = std::array<double, 4>;  // (u1, v1, u2, v2)

  VekLimitedPlanes(VekSurface* const surfaces[2], const VekSurLimits limits[2], double resolution);

  // Whether one rectangle lies wholly on one side of the other one's plane.
  bool AreApart() const;
  // Nothing, one place, the two ends of a segment, or the corners, in order, of a region in which the planes coincide.
  // Segments of planes that cross run along the product of the normals, first x second.
  std::vector<Place> FindCommonPart() const;
  // Moves the ends of a segment along its line, to the outermost places where the line leaves these limits.
  void Reach(const VekSurLimits limits[2], std::vector<Place>& ends) const;

  VekMathPoint EvalPoint(int side, const Place& place) const;
  double ComputeGap(const Place& place) const { return (EvalPoint(0, place) - EvalPoint(1, place)).Norm(); }
  VekMathVector GetAcross() const { return sides_[0].normal ^ sides_[1].normal; }

 private:
  struct Side {
    VekMathPoint corner;       // at the low limits
    VekMathVector unit[2];     // derivatives by u and v
    VekMathVector inverse[2];  // a step in space times these is the step in u and v
    VekMathVector normal;
    double low[2], high[2];

    VekMathPoint Eval(double u, double v) const { return corner + unit[0] * (u - low[0]) + unit[1] * (v - low[1]); }
    VekMathPoint GetCorner(int i) const { return Eval(i == 1 || i == 2 ? high[0] : low[0], i > 1 ? high[1] : low[1]); }
    double GetHeight(const VekMathPoint& p) const { return (p - corner) * normal; }
    double Locate(const VekMathPoint& p, int k) const { return low[k] + (p - corner) * inverse[k]; }
  };
  struct Stretch {
    double start, end;
  };
  Place LocateInside(const VekMathPoint& p) const;  // the nearest parameters within both limits
  Stretch Cut(const Side& side, const VekMathPoint& origin, const VekMathVector& along) const;
  std::vector<Place> FindOverlap() const;
  bool IsRegion(const std::vector<Place>& polygon) const;
  std::vector<Place> FindSegment() const;
  std::vector<Place> FindContact(std::vector<Place> places) const;

  Side sides_[2];
  const double resolution_;
  double sine_;  // of the angle between the planes
};
