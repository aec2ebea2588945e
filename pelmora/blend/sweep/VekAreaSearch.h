#pragma once

#include <deque>

#include "VekBorderSearch.h"
#include "VekSideSamples.h"

// Finds, roughly, the sections that begin inside a surface. What leaves it and might be a section misses its other end
// by more or less from place to place, and blends run where that is nothing. Each cell between samples is cut up until
// the miss bends too little there to hide another blend: so one is found however short it is, and wherever the planes
// lie in which sections are searched.
class VekAreaSearch {
 public:
  using Attempt = VekBorderSearch::Attempt;
  using Attempts = VekBorderSearch::Attempts;
  struct Guess {
    VekBorderSearch::Unknowns x;
    int held;  // the unknown of the surface that stays as it is while the others are solved for
  };
  using Line = std::vector<Guess>;  // of sections that follow each other
  using GoesOn = std::function<bool(const VekBorderSearch::Unknowns& from, const VekBorderSearch::Unknowns& to)>;
  // `attempt`: all attempts from a place of the surface, whose parameters are the first unknowns. `goesOn`: whether two
  // sections beside each other belong to one blend. `least`: a miss that is as good as none.
  VekAreaSearch(const VekMathIntervalND& domain, double least, std::function<Attempts(const double* uv)> attempt,
                GoesOn goesOn)
      : domain_(domain),
        leaps_{domain, 0, 2},
        least_(least),
        attempt_(std::move(attempt)),
        goesOn_(std::move(goesOn)) {}
  // Returns at least one line for each blend.
  std::vector<Line> Run(const VekSideSamples& surface);

 private:
  struct Cell {
    const Attempt* at[2][2];  // its corners, by the steps along both unknowns
    double bend;              // of the miss in the cell that it was cut from
  };
  bool IsBetween(const Attempt& a, const Attempt& b) const;
  bool IsOnBorder(const Cell& cell, int k) const;
  bool MayHide(const Cell& cell, const double* bends) const;
  void Search(const Cell& cell);

  const VekMathIntervalND& domain_;
  const VekAttemptLeaps leaps_;
  const double least_;
  const std::function<Attempts(const double* uv)> attempt_;
  const GoesOn goesOn_;
  std::vector<Line> lines_;
  std::deque<Cell> open_;
  std::deque<Attempt> made_;  // behind the samples
};
