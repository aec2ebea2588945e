#pragma once

#include <cmath>
#include <vector>

#include "VekCrvLimits.h"
#include "VekMathPoint2D.h"

class VekGeoFactory;
class VekPCurve;
class VekSoftwareConfiguration;

// What a circle of a parameter plane must touch: a curve between limits, or a point, there also a direction. A given
// radius counts as a third condition, and has no contact.
struct VekCircleContact {
  const VekPCurve* curve = nullptr;  // null: the point
  VekCrvLimits limits;
  VekMathPoint2D point;
  VekMathVector2D tangent{0, 0};  // null: any direction
  int side = 0;                   // of the centre, seen along curve or direction: 1 left, -1 right, 0 either
  double radius = 0;              // 0: none

  bool HasDirection() const { return !curve && tangent.SquareNorm() > 0; }
};

struct VekTangentCircle {
  struct Contact {
    VekMathPoint2D point;
    VekCrvParam param;  // on a curve
    int side = 0;       // 0 at a point without direction
  };
  VekMathPoint2D centre;
  double radius = 0;
  Contact contacts[3];  // in the order of what was given
};

struct VekTangentCircles {
  std::vector<VekTangentCircle> circles;  // each once, by the parameter on the first curve, then the next
  bool hasContinuum = false;              // there are whole families, which are not among the circles
  bool gaveUp = false;                    // circles may be missing
};

// All circles that touch three things; a point with its direction counts for two. When a radius is given, circles that
// fit within the resolution are taken, and families of circles within it are reported as such. The curves are borrowed
// and must be locked; they and the points lie on one surface. A curve that passes through a point, within the
// resolution, and two curves that touch each other, are touched there by circles, too. Circles as large as the largest
// model count as lines and are left out, as are those on which two places of contact are one otherwise. Circles beyond
// a largest radius may be among them or not: without them the search is much shorter.
VekTangentCircles VekFindTangentCircles(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        const std::vector<VekCircleContact>& contacts, double largestRadius = HUGE_VAL);
