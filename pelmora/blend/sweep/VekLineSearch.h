#pragma once

#include <functional>
#include <vector>

#include "VekBorderSearch.h"

// Finds, roughly, the segments between two surfaces that begin on lines of one of them. What touches the surface there
// and is parallel to the other one misses that by more or less along a line, and segments are where that is nothing.
class VekLineSearch {
 public:
  using Unknowns = VekBorderSearch::Unknowns;
  using Attempt = VekBorderSearch::Attempt;
  using Attempts = VekBorderSearch::Attempts;
  // `from`: the first unknown of the surface; the last one is the place of the plane. `least`: a miss that is as good
  // as none. `attempt`: all attempts from a place of the surface, in a plane through it.
  VekLineSearch(const VekMathIntervalND& domain, int from, double least,
                std::function<Attempts(const double* uv, double plane)> attempt)
      : leaps_{domain, from, from + 2}, from_(from), least_(least), attempt_(std::move(attempt)) {}
  // The lines: places, and which of them follow each other.
  void AddPlace(const double* uv, double plane);
  size_t GetNumberOfPlaces() const { return places_.size(); }
  void Join(size_t a, size_t b);
  bool AreNear(double plane, double other) const;  // so that both may belong to places that follow each other
  std::vector<Unknowns> Run();

 private:
  struct Place {
    double uv[2], plane;
    size_t first, end;  // of its attempts
  };
  struct Node {
    Attempt own;
    std::vector<size_t> beside;  // that go on with it
  };
  size_t FindNext(size_t node, const Place& among) const;
  void SearchBeside(const Attempt& low, const Attempt& middle, const Attempt& high);

  const VekAttemptLeaps leaps_;
  const int from_;
  const double least_;
  const std::function<Attempts(const double*, double)> attempt_;
  std::vector<Place> places_;
  std::vector<Node> nodes_;
  std::vector<Unknowns> found_;
};
