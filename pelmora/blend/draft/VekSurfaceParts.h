#pragma once

#include <algorithm>
#include <array>
#include <span>
#include <vector>

#include "VekBlendConditions.h"
#include "VekBlendSide.h"
#include "VekBoundTree.h"
#include "VekRange.h"

// Cuts a surface into parts in which its normal turns little, however many patches it has and however often one bends.
class VekSurfaceCutter {
 public:
  // What drafts may touch: no place whose normal is closer to the direction, which is the last of three axes.
  struct Slopes {
    VekMathVector axes[3];
    double leastSine;
    VekMathVector Turn(const VekMathVector& v) const { return {v * axes[0], v * axes[1], v * axes[2]}; }
  };
  struct Place {
    VekMathVector P, N;  // the normal on the blend's side. Both along the axes where slopes count
  };
  struct Part {
    double low[2], high[2];
    int steps[2];           // equal ones, between which the normal turns by no more than allowed: powers of 2, so that
                            // those of parts side by side meet
    bool isTouched;         // false where no draft touches it
    size_t first, columns;  // where its places at these steps stand, and how many are from one u to the next one
  };
  // `low`, `high`: the ends of all that will be cut. `slopes`: null where every place counts. Borrowed, as the surface.
  VekSurfaceCutter(const VekBlendSide& surface, const double* low, const double* high, double mostTurn,
                   const Slopes* slopes);
  // Appends the parts of the cells between lines along u and v, at least one of each, and their places. Several patches
  // stay together where they are flat, or where no draft touches them.
  void Cut(std::array<std::vector<double>, 2> lines, std::vector<Part>& parts, std::vector<Place>& places) const;

 private:
  // What a few places show of a part.
  struct Bend {
    VekMathVector first;
    double turn = 0, steepest = 0;
  };
  VekMathVector Turn(const VekMathVector& v) const { return slopes_ ? slopes_->Turn(v) : v; }
  void Add(const VekMathVector& normal, Bend& bend) const;
  bool IsTouched(const Bend& bend) const { return !slopes_ || bend.steepest + bend.turn > slopes_->leastSine; }
  bool MustBeCut(const Part& part, const std::span<const double>* inside, Bend& bend) const;
  void Cut(Part part, std::vector<Part>& parts, std::vector<Place>& places) const;  // without places: columns = 0
  void CountSteps(Part& part, std::vector<Place>& places, Bend& bend) const;
  void AddPlaces(Part& part, std::vector<Place>& places) const;
  Place Eval(double u, double v) const;

  const VekBlendSide& surface_;
  const double mostTurn_;
  const Slopes* const slopes_;
  std::vector<double> borders_[2];  // of patches, along u and v
  std::vector<double> edges_[2];    // those beyond which the normal may be another one
  int places_;                      // that tell how a patch bends, along each
};

// Such parts with places and normals at their steps, and a tree above them: what vanishes somewhere on the surface is
// found without asking all of it.
class VekSurfaceParts {
 public:
  using Place = VekSurfaceCutter::Place;
  using Part = VekSurfaceCutter::Part;
  struct Bound {
    VekTriple<VekRange> P, N;
    // Of the places along their own normals, from the middle of P. On gentle slopes it hardly changes, while P and N
    // do.
    VekRange height;
    void Join(Bound other) {
      VekTriple<VekRange> joined = P;
      for (int c = 0; c < 3; ++c) joined.x[c].Join(other.P.x[c]);
      for (Bound* const own : {this, &other}) {
        for (int c = 0; c < 3; ++c)
          own->height = own->height + own->N.x[c] * VekRange(own->P.x[c].m - joined.x[c].m);
      }
      P = joined, height.Join(other.height);
      for (int c = 0; c < 3; ++c) N.x[c].Join(other.N.x[c]);
    }
  };
  // `lines`: along u and v, where it is cut at least.
  VekSurfaceParts(const VekBlendSide& surface, const std::array<std::vector<double>, 2>& lines, double mostTurn,
                  const VekSurfaceCutter::Slopes* slopes);

  // The cells of a wider grid in which the normal turns by more than that: lines along u and v that show it, or every
  // second one where `spacing` is 2.
  using Lines = std::array<std::vector<double>, 2>;
  std::vector<Lines> FindBends(const Lines& grid, double mostTurn, size_t spacing) const;

  // The same place along the axes that those of the parts have.
  template <class Real>
  VekPlace<Real> Turn(const VekPlace<Real>& place) const {
    if (!slopes_) return place;
    VekPlace<Real> turned;
    for (size_t i = 0; i < 3; ++i) {
      const VekTriple<Real> axis = VekMakeTriple<Real>(slopes_->axes[i]);
      turned.P.x[i] = place.P * axis, turned.N.x[i] = place.N * axis;
    }
    return turned;
  }

  double GetLow(int k) const { return low_[k]; }
  double GetHigh(int k) const { return high_[k]; }
  const Place& GetPlace(const Part& part, int i, int j) const {
    return places_[part.first + size_t(i) * part.columns + size_t(j)];
  }
  // Calls visit(part) for those whose bounds pass, by u and then v.
  template <class Test, class Visit>
  void VisitWhere(const Test& passes, const Visit& visit) const {
    std::vector<const Part*> found;
    tree_.VisitWhere(passes, [&](size_t i) { found.push_back(&parts_[i]); });
    std::sort(found.begin(), found.end(), [](const Part* a, const Part* b) {
      return a->low[0] != b->low[0] ? a->low[0] < b->low[0] : a->low[1] < b->low[1];
    });
    for (const Part* const part : found) visit(*part);
  }

 private:
  void SortForTree(size_t from, size_t count);
  Bound GetBound(const Part& part) const;

  const VekSurfaceCutter::Slopes* const slopes_;
  double low_[2], high_[2];
  std::vector<Part> parts_;  // first those that drafts touch: neighbours both ways stand together
  std::vector<Place> places_;
  VekBoundTree<Bound> tree_;  // of these
};
