#pragma once

#include <functional>
#include <map>
#include <utility>
#include <vector>

#include "VekAttempt.h"

// Finds, roughly, the sections that begin on the border of a surface. However close the planes are in which sections
// are searched, a blend may lie between two of them, as when it runs across its spine. But most blends reach a border.
class VekBorderSearch {
 public:
  using Unknowns = std::vector<double>;
  using Attempt = VekAttempt;
  using Attempts = VekAttempts;
  // `attempt`: all attempts from a place of the surface. On the border its unknown `held` is `end`, while `free`
  // varies. `least`: a miss that is as good as none.
  VekBorderSearch(const VekMathIntervalND& domain, int held, double end, int free, double least,
                  std::function<Attempts(const double* uv)> attempt)
      : leaps_{domain, held, held + 1},
        held_(held),
        end_(end),
        free_(free),
        least_(least),
        attempt_(std::move(attempt)) {}
  // `places`: of the unknown `free`. Between two of them attempts change but little, or leap.
  std::vector<Unknowns> Run(const std::vector<double>& places);

 private:
  const Attempts& AttemptFrom(double along);
  using Known = std::pair<double, Attempts>;
  void SearchBeside(const Known* places);
  void Compare(double low, double high, int halvings);

  const VekAttemptLeaps leaps_;
  const int held_;
  const double end_;
  const int free_;
  const double least_;
  const std::function<Attempts(const double* uv)> attempt_;
  std::map<double, Attempts> attempts_;  // by the place
  std::vector<Unknowns> sections_;
};
