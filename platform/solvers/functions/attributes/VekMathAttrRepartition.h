#pragma once

#include "VekMathAttribute.h"

// How samples spread along a curve: the chord error allowed and the bounds of the steps. A value of 0 keeps the default
// of whoever reads it.
class PELMORA_EXPORT VekMathAttrRepartition : public VekMathAttribute {
 public:
  explicit VekMathAttrRepartition(double sag) : VekMathAttrRepartition(sag, 0.0, 0.0) {}
  VekMathAttrRepartition(double sag, double minStep, double maxStep, int direction = 1)
      : VekMathAttrRepartition(sag, minStep, maxStep, 0.0, direction) {}
  VekMathAttrRepartition(double sag, double minStep, double maxStep, double firstStep, int direction)
      : VekMathAttribute("Repartition"),
        sag_(sag),
        minStep_(minStep),
        maxStep_(maxStep),
        firstStep_(firstStep),
        direction_(direction) {}
  double GetSag() const { return sag_; }
  double GetMinStep() const { return minStep_; }
  double GetMaxStep() const { return maxStep_; }
  double GetFirstStep() const { return firstStep_; }
  int GetDirection() const { return direction_; }  // -1: from the high end to the low end

 private:
  double sag_, minStep_, maxStep_, firstStep_;
  int direction_;
};
