#pragma once

#include <vector>

#include "VekDraftRulings.h"

class VekTolerance;

// Finds the limits of a draft along its profile.
class VekDraftZones {
 public:
  struct Stretch {
    double low, high;
  };
  // `longest`: the largest length that callers will need. It only affects the accuracy.
  VekDraftZones(const VekDraftRulings& rulings, const VekTolerance& tolerance, double longest);

  std::vector<Stretch> FindRuled(Stretch on) const;  // where there are rulings that leave the profile
  // The lengths nearest to 0 on both sides at which rulings of the stretch meet; infinite for none.
  Stretch FindReach(Stretch on) const;
  // Where rulings between two lengths, the first not positive, the second not negative, do not meet.
  std::vector<Stretch> FindSound(Stretch on, Stretch lengths) const;
  // Cuts where the tangent planes turn through the pulling direction.
  std::vector<Stretch> CutAtTurns(Stretch on) const;

 private:
  // The parts in which the rulings turn smoothly, without the places where they do not.
  std::vector<Stretch> GetSmoothParts(Stretch on) const;
  template <class Value>
  std::vector<Stretch> Cut(Stretch on, Value value) const;
  const VekDraftRulings& rulings_;
  const VekTolerance& tolerance_;
  const double unit_;
  const std::vector<double> jumps_;
  double beside_;  // so close to a jump the rulings answer for that side
};
