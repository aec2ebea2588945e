#pragma once

#include <memory>
#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekSurface;

// How a parameter runs along an angle or a length: quintics between places, and straight on beyond its ends. An angle
// begins again after a turn.
class VekParameterLaw {
 public:
  struct Jet {  // derivatives by the angle or length
    double x, first, second;
  };
  struct Node {
    double at;
    Jet param;
  };

  // The places of each patch. False where it turns back, or its speed leaps.
  bool Set(const std::vector<std::vector<Node>>& patches, double turn, double closed);
  Jet Eval(double at) const;
  double GetPeriod() const { return period_; }  // of the parameter; 0: none

 private:
  struct Span {
    double from, to, c[6];
  };
  std::vector<Span> spans_;
  double turn_ = 0, period_ = 0;
};

// The plane, cylinder, cone, ball or ring that a NURBS surface is, as most of those are that were imported. Its control
// points may have been rounded: it keeps within a tenth of the resolution of the shape, and its parameters run along
// the angles and lengths of that.
struct VekNurbsShape {
  enum Kind { Flat, Cylinder, Cone, Ball, Ring } kind = Flat;
  VekMathPoint origin;  // of a cone: its tip
  // The last one along the axis, into a cone, or the normal. The others of a plane tell heights along its sides, which
  // may meet at any angle.
  VekMathVector directions[3];
  double radius = 0, majorRadius = 0, sine = 0, cosine = 1;
  int around = 0;  // the parameter that runs around the axis
  VekParameterLaw laws[2];

  // Null for all others.
  static std::shared_ptr<const VekNurbsShape> Find(const VekSurface& basic, double resolution);
  double GetDistance(const VekMathPoint& place) const;
};
