#pragma once

#include <vector>

#include "VekBlendSides.h"
#include "VekMathIntervalND.h"
#include "VekSideSamples.h"

// Finds, roughly, where segments between two surfaces, in planes across a spine, begin on the border of one of them. A
// blend that runs across the spine may lie between any two planes, however close they are, but it begins on a border.
class VekBorderTangents {
 public:
  using Unknowns = std::vector<double>;  // of a segment
  // The border is where the unknown `held`, one of a surface, has the value `end`.
  VekBorderTangents(const VekBlendSides& sides, const std::vector<VekSideSamples>& samples,
                    const VekMathIntervalND& domain, int held, double end);
  std::vector<Unknowns> FindSegments();

 private:
  // The tangent that leaves the border in the plane across the spine, and a place where the other surface is parallel
  // to it. Where that has no height above the tangent, both are joined by a segment.
  struct Tangent {
    Unknowns x;
    double height;
  };
  using Tangents = std::vector<Tangent>;
  Tangents FindTangents(double part) const;  // from a place of the border, from 0 to 1
  double MeasureLeap(const Tangent& a, const Tangent& b) const;
  void Compare(double low, const Tangents& before, double high, const Tangents& behind, int halvings);

  const VekBlendSides& sides_;
  const std::vector<VekSideSamples>& samples_;
  const VekMathIntervalND& domain_;
  const int held_;
  const double end_;
  const int own_;   // the side that has the border
  const int free_;  // the unknown along it
  std::vector<Unknowns> segments_;
};
