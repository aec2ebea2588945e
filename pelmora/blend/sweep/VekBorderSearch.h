#pragma once

#include <functional>
#include <map>
#include <utility>
#include <vector>

#include "VekMathIntervalND.h"

// Finds, roughly, the sections that begin on the border of a surface. However close the planes are in which sections
// are searched, a blend may lie between two of them, as when it runs across its spine. But most blends reach a border.
class VekBorderSearch {
 public:
  using Unknowns = std::vector<double>;
  // What leaves the border and might be a section, and by how much it misses its other end, to one side or the other.
  struct Attempt {
    Unknowns x;
    double miss;
  };
  using Attempts = std::vector<Attempt>;
  static constexpr double kMostLeap = 0.1;  // of an unknown's range, between attempts that go on with each other
  // `attempt`: all attempts from a place of the surface. On the border its unknown `held` is `end`, while `free`
  // varies. `least`: a miss that is as good as none.
  VekBorderSearch(const VekMathIntervalND& domain, int held, double end, int free, double least,
                  std::function<Attempts(const double* uv)> attempt)
      : domain_(domain), held_(held), end_(end), free_(free), least_(least), attempt_(std::move(attempt)) {}
  // `places`: of the unknown `free`. Between two of them attempts change but little, or leap.
  std::vector<Unknowns> Run(const std::vector<double>& places);

 private:
  const Attempts& AttemptFrom(double along);
  double MeasureLeap(const Attempt& a, const Attempt& b) const;
  const Attempt* FindNext(const Attempt& from, const Attempts& among) const;
  using Known = std::pair<double, Attempts>;
  void SearchBeside(const Known* places);
  void Compare(double low, double high, int halvings);

  const VekMathIntervalND& domain_;
  const int held_;
  const double end_;
  const int free_;
  const double least_;
  const std::function<Attempts(const double* uv)> attempt_;
  std::map<double, Attempts> attempts_;  // by the place
  std::vector<Unknowns> sections_;
};
