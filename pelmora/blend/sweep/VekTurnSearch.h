#pragma once

#include <functional>
#include <vector>

#include "VekLineSearch.h"
#include "VekSideSamples.h"

// Finds, roughly, the segments at which a blend between two surfaces turns back along its spine. There one of them is
// straight in the plane of the segment: on lines between where it is hollow and where it bulges. A blend that reaches
// no border has two such places: so one is found however short it is, and whichever surface is the first.
class VekTurnSearch {
 public:
  // `planes`: those through a place. `bend`: how the surface bends in one of them, at a place of its own.
  VekTurnSearch(std::function<std::vector<double>(const VekMathVector& place)> planes,
                std::function<double(const double* uv, double plane)> bend)
      : planes_(std::move(planes)), bend_(std::move(bend)) {}
  std::vector<VekLineSearch::Unknowns> Run(const VekSideSamples& surface, VekLineSearch& lines) const;

 private:
  const std::function<std::vector<double>(const VekMathVector&)> planes_;
  const std::function<double(const double*, double)> bend_;
};
