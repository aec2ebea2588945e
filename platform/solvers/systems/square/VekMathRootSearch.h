#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "VekMathSquareProblem.h"

// Finds all roots of a square system in a box.
//
// The box is divided into cells. A cell is dropped when sampled values and derivatives leave no room for a root, solved
// by Newton's method when the Jacobian varies so little that it can hold one root at most, and halved otherwise. Near
// singular roots, where that never comes, the search stops at a small size: the partner of a root close to a fold is
// found by following the fold.
class VekMathRootSearch {
 public:
  static constexpr int kRoom = VekMathSquareProblem::kRoom;
  struct Root {
    double x[kRoom];
    double norm;      // of the values there, squared
    double flatness;  // as in VekMathBoxNewton
  };

  VekMathRootSearch(VekMathSquareProblem& problem, const double* low, const double* high,
                    const VekMathRootSearchOptions& options)
      : p_(problem), n_(problem.n), low_(low), high_(high), options_(options) {
    corners_ = n_ <= kMaxCornerDimension ? 1 << n_ : 2 * n_;
    sampleSize_ = n_ + n_ * n_;
    cellSize_ = 2 * n_ + 1 + (corners_ + 1) * sampleSize_;
  }

  VekMathDiagnostic Run();

  std::vector<Root> roots;
  bool proved = true;  // false: roots may be missing

 private:
  static constexpr int kFirstCells = 20000;      // at the beginning, and to treat before any root was found
  static constexpr int kMaxCornerDimension = 4;  // above, cells are sampled at the middles of their faces
  // A cell: low and high corner, the number of halvings, then the samples (values and Jacobian) of the corners or face
  // middles, and of the centre.
  double* Low(double* cell) const { return cell; }
  double* High(double* cell) const { return cell + n_; }
  double& Depth(double* cell) const { return cell[2 * n_]; }
  double* Sample(double* cell, int s) const { return cell + 2 * n_ + 1 + s * sampleSize_; }
  double* Centre(double* cell) const { return Sample(cell, corners_); }

  double Width(int k) const { return high_[k] > low_[k] ? high_[k] - low_[k] : 1.0; }

  void EvaluateAt(const double* x, double* sample) { p_.Eval(x, sample, sample + n_); }
  void EvaluateCentre(double* cell);
  void EvaluateFaces(double* cell);
  void FirstCells();
  bool IsEmptyBySamples(double* cell) const;
  void Surprise(double* cell, int s, double* surprise) const;
  bool IsResolved(double* cell) const;
  using Place = std::array<double, kRoom>;
  Place GetPlace(double* cell, int s) const;
  struct Front {
    int equation;
    double height;  // that it has on both sides
    Place ends[2];  // with a negative value, and with a positive one
  };
  std::vector<Front> FindFronts(double* cell, bool& isAside) const;
  bool FindTurn(const Front& front, Place ends[2], Place& turn);
  bool FollowFronts(double* cell, const std::vector<Front>& fronts, Place& x);
  bool SearchFronts(double* cell, bool isLast);
  void Treat(std::vector<double>& cell);
  void Halve(const std::vector<double>& cell, int k);
  int FindWidest(double* cell) const;  // measured by the whole box: halved cells must not become needles
  double Spread(double* cell, const VekMathSmallLu& lu, double* rows, int& widest) const;
  double AddHiddenSpread(double* cell, const VekMathSmallLu& lu, double* rows) const;
  bool Newton(double* x);  // whether it leads to a root
  void Spend(const VekMathBoxNewton& newton) { spent_ += newton.evaluations / 8; }
  void Take(const VekMathBoxNewton& newton, const double* x);
  bool Add(const VekMathBoxNewton& newton, const double* x, bool exact);
  struct Fold {
    double vertex, half;  // along the direction, in units of the box; half < 0: no zeros
    double direction[kRoom];
  };
  bool FindFold(const double* x, Fold& fold);
  bool IsExplained(double* cell) const;
  bool IsContinuum();
  double Distance(const double* a, const double* b) const {
    double largest = 0;
    for (int k = 0; k < n_; ++k) largest = std::max(largest, std::fabs(a[k] - b[k]) / Width(k));
    return largest;
  }

  VekMathSquareProblem& p_;
  const int n_;
  const double *low_, *high_;
  const VekMathRootSearchOptions& options_;
  int corners_, sampleSize_, cellSize_;
  std::vector<double> stack_;  // cells one after the other, the last is treated next
  int apart_ = 0;              // the roots found, those beside others left out
  size_t checkedSingular_ = 2;
  bool continuum_ = false;
  int spent_ = 0;  // cells, and Newton's iterations in their measure
};
