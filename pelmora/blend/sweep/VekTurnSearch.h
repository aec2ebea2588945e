#pragma once

#include <array>
#include <functional>
#include <vector>

#include "VekBorderSearch.h"
#include "VekSideSamples.h"

// Finds, roughly, the segments at which a blend between two surfaces turns back along its spine. There one of them is
// straight in the plane of the segment, between where it is hollow and where it bulges. What touches such a place
// misses the other surface by more or less along the line of these places, and turns are where that is nothing. A blend
// that reaches no border has two of them: so one is found however short it is, and whichever surface is the first.
class VekTurnSearch {
 public:
  using Unknowns = VekBorderSearch::Unknowns;
  using Attempt = VekBorderSearch::Attempt;
  using Attempts = VekBorderSearch::Attempts;
  // `from`: the first unknown of the surface. `least`: a miss that is as good as none. `planes`: those through a place.
  // `bend`: how the surface bends in one of them, at a place of its own. `attempt`: what touches the surface there and
  // is parallel to the other one.
  VekTurnSearch(const VekMathIntervalND& domain, int from, double least,
                std::function<std::vector<double>(const VekMathVector& place)> planes,
                std::function<double(const double* uv, double plane)> bend,
                std::function<Attempts(const double* uv, double plane)> attempt)
      : domain_(domain),
        from_(from),
        least_(least),
        planes_(std::move(planes)),
        bend_(std::move(bend)),
        attempt_(std::move(attempt)) {}
  std::vector<Unknowns> Run(const VekSideSamples& surface);

 private:
  struct Node {
    Attempt own;
    std::vector<size_t> beside;  // on the same line
  };
  struct Crossing {  // a place where the surface is straight
    double uv[2], plane;
    size_t first, end;  // its nodes
  };
  double MeasureLeap(const Attempt& a, const Attempt& b) const;
  const Attempt* FindNext(const Attempt& from, const Attempts& among) const;
  void AddBetween(const Attempt& a, const Attempt& b);
  void SearchTowards(Attempt last, const Crossing& towards);
  void SearchBeside(const Attempt& low, const Attempt& middle, const Attempt& high);

  const VekMathIntervalND& domain_;
  const int from_;
  const double least_;
  const std::function<std::vector<double>(const VekMathVector&)> planes_;
  const std::function<double(const double*, double)> bend_;
  const std::function<Attempts(const double*, double)> attempt_;
  std::vector<Unknowns> turns_;
};
