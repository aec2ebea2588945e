#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "VekBlendSide.h"
#include "VekBoundTree.h"

// Cuts a surface into parts in which its normal turns little, however many patches it has and however often one bends.
class VekSurfaceCutter {
 public:
  // What drafts may touch: no place whose normal is closer to the direction.
  struct Slopes {
    VekMathVector direction;
    double leastSine;
  };
  struct Part {
    double low[2], high[2];
    int steps[2];  // equal ones, between which the normal turns by no more than allowed: powers of 2, so that those of
                   // parts side by side meet
  };
  // `low`, `high`: the ends of all that will be cut. `slopes`: null where every place counts. Borrowed, as the surface.
  VekSurfaceCutter(const VekBlendSide& surface, const double* low, const double* high, double mostTurn,
                   const Slopes* slopes);
  // Appends the parts of a rectangle, which may be a single one. Several patches stay together where they are flat, or
  // where no draft touches them.
  void Cut(const double* low, const double* high, std::vector<Part>& parts) const;

 private:
  bool MustBeCut(const std::vector<double>* places) const;
  void CountSteps(Part& part) const;

  const VekBlendSide& surface_;
  const double mostTurn_;
  const Slopes* const slopes_;
  std::vector<double> borders_[2];  // of patches, along u and v
  int places_;                      // that tell how a patch bends, along each
};

// Such parts with places and normals at their steps, and a tree above them: what vanishes somewhere on the surface is
// found without asking all of it.
class VekSurfaceParts {
 public:
  struct Place {
    VekMathVector P, N;  // the normal on the blend's side
  };
  struct Part : VekSurfaceCutter::Part {
    size_t first;  // its places, those with the same u together
  };
  struct Bound {
    double low[6], high[6];  // of points and normals
    void Join(const Bound& other);
  };
  // `lines`: along u and v, where it is cut at least.
  VekSurfaceParts(const VekBlendSide& surface, const std::array<std::vector<double>, 2>& lines, double mostTurn,
                  const VekSurfaceCutter::Slopes* slopes);

  // The cells of a wider grid in which the normal turns by more than that: lines along u and v that show it, or every
  // second one where `spacing` is 2.
  using Lines = std::array<std::vector<double>, 2>;
  std::vector<Lines> FindBends(const Lines& grid, double mostTurn, size_t spacing) const;

  double GetLow(int k) const { return low_[k]; }
  double GetHigh(int k) const { return high_[k]; }
  const Place* GetPlaces(const Part& part) const { return &places_[part.first]; }
  // Calls visit(part) for those whose bounds pass, by u and then v.
  template <class Test, class Visit>
  void VisitWhere(const Test& passes, const Visit& visit) const {
    std::vector<const Part*> found;
    tree_.VisitWhere(passes, [&](size_t i) { found.push_back(&parts_[i]); });
    std::sort(found.begin(), found.end(), [](const Part* a, const Part* b) { return a->first < b->first; });
    for (const Part* const part : found) visit(*part);
  }

 private:
  void SortForTree(size_t from, size_t count);

  double low_[2], high_[2];
  std::vector<Part> parts_;  // neighbours both ways stand together
  std::vector<Place> places_;
  VekBoundTree<Bound> tree_;
};
