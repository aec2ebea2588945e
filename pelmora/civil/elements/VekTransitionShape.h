#pragma once

#include "VekCivilCurveType.h"

class VekSoftwareConfiguration;

// The transitions of one kind that start straight, up to their size: those of length 1, numbered by the length over the
// radius of the end. All other transitions are found among these by scaling.
class VekTransitionShape {
 public:
  // The end of the transition, which starts at the origin along x and turns to the left.
  struct End {
    double angle, shifting, x, y;
    double extent;  // of the parameter: the length, or the abscissa
  };
  VekTransitionShape(VekSoftwareConfiguration* configuration, VekCivilCurveType type)
      : configuration_(configuration), type_(type) {}

  // Of spirals: well above that of 8 turns, the most that an element may have. Searches end there.
  static constexpr double kMostRatio = 150;

  // All return not a number when there is none.
  End At(double ratio) const;
  double FromAngle(double angle) const;
  // That with shifting * ratio^power equal to the value; the flattest when there are several.
  double FromShifting(double power, double value) const;
  double FromChord(double angle) const;  // by the angle between the start tangent and the end point

 private:
  bool IsCartesian() const;
  template <class F>
  double Find(const F& value, double wanted, double guess) const;

  VekSoftwareConfiguration* configuration_;
  VekCivilCurveType type_;
};
