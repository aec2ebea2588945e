#pragma once

#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;

// Decides how two curves lie to each other along a stretch on which they stay close: whether they coincide, or only
// touch or cross so flatly that they need the whole stretch to part.
//
// That follows from the gap between the curves along the first one: about a contact it bends one way, or one way before
// and the other way after a crossing. Curves that run together keep their distance, or waver.
class VekContactProfile {
 public:
  // From the pair of parameters `start` to `end`; the first value is that on the first curve.
  VekContactProfile(const VekCurve& first, const VekCurve& second, const double start[2], const double end[2]);

  bool IsContact() const { return isContact_; }
  // Where the curves touch or cross, or between two crossings in one go: where they run side by side. False when that
  // is not inside the stretch.
  bool FindContact(double& onFirst, double& onSecond) const;
  bool HasTwoCrossings() const;
  bool IsCrossing() const;  // at an angle, if a small one: the gap changes evenly, from nothing or through it
  bool FindCrossing(double& onFirst, double& onSecond) const;   // false when it is not inside the stretch
  bool FindNearerEnd(double& onFirst, double& onSecond) const;  // false: the curves are apart there

  // Whether the curves run together about a stretch, or a single pair of values, where they are within the tolerance:
  // side by side, then parting as they could not from a contact. Moves ends beyond which they stay together.
  static bool FindSharedPart(const VekCurve* const curves[2], const VekCrvLimits limits[2], double tolerance,
                             double start[2], double end[2]);
  // Moves them as far as the curves stay within the tolerance of each other, whatever the reason. The first curve rises
  // from start to end, or both are one place.
  static void FindReach(const VekCurve* const curves[2], const VekCrvLimits limits[2], double tolerance,
                        double start[2], double end[2]);

 private:
  struct Place {
    double on[2];
    VekMathVector gap;    // from the second curve to the first
    VekMathVector slope;  // how the gap changes with the way
  };
  static constexpr int kSamples = 17;
  Place Look(double onFirst, double guess) const;
  template <class Value>
  void FindChange(Place from, Place to, const Value& value, double& onFirst, double& onSecond) const;
  bool HasCrossedBefore(int i) const { return i > 0 && places_[i].gap * places_[i - 1].gap < 0; }
  void Judge();
  bool HasSharedPart(int widest) const;
  bool FindEvenPart(double low, double high, Place& start, Place& end) const;
  Place FindParting(Place near, const Place& apart, double most) const;

  const VekCurve* curve_[2];
  double low_, high_;  // on the second curve
  Place places_[kSamples];
  VekMathVector across_;  // the direction in which the curves part
  double noise_ = 0;      // what rounding does to a gap
  bool isContact_ = false;
};

// Where two curves touch, or cross at a hardly visible angle, the distance gives the place only roughly, because it is
// below rounding all around. Finds it from their directions, or from the side on which one lies of the other, on the
// same arcs within the limits. Leaves `on` as it is where the curves run together or where the place is clear.
void VekSharpenContact(const VekCurve* const curves[2], const VekCrvLimits limits[2], double tolerance,
                       VekCrvParam* const on[2]);
