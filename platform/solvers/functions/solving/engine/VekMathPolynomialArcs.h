#pragma once

#include "VekMathFunctionX.h"
#include "VekMathSmallArray.h"

// A curve as polynomial arcs in Bernstein form, and the tree of their halves: each half is made once, at first
// use.
class VekMathPolynomialArcs {
 public:
  static constexpr int kMaxCoordinates = 3;
  static constexpr int kMaxDegree = 12;  // a squared distance has twice as much

  struct Range {
    double low, high;
    double Size() const { return -low > high ? -low : high; }
  };
  struct Arc {
    double from, to;  // of the curve's parameter
    int degree;
    double b[kMaxCoordinates][kMaxDegree + 1];
    Range value[kMaxCoordinates], slope[kMaxCoordinates], curve[kMaxCoordinates];  // per unit of the arc's own variable
    int half;  // the first of two, or 0 when they are not made yet
    int depth;
  };

  // Coordinates are counted from `origin`, which should lie near the curve: far from zero they have few digits left.
  // False when one is undefined somewhere, or too wild.
  bool Make(int n, const VekMathFunctionX* const* coordinates, const double* origin, double low, double high);

  int GetNumberOfArcs() const { return number_; }  // the first ones of the tree
  const Arc& operator[](int i) const { return arcs_[i]; }
  int GetHalf(int i);                               // the first of two neighbours
  double GetError() const { return error_; }        // how far an arc may be from its curve
  double GetSize() const { return size_; }          // the largest coordinate
  double GetRounding() const { return rounding_; }  // of a coordinate
  int GetCoordinates() const { return n_; }

  // The point at s (0 to 1) of an arc, with first and second derivatives.
  void Eval(const Arc& arc, double s, double point[], double d1[], double d2[]) const;

 private:
  bool TakeForms(const VekMathFunctionX* const* coordinates, double low, double high);
  bool Sample(const VekMathFunctionX* const* coordinates, double low, double high, int depth);
  void Bound(Arc& arc) const;
  int n_ = 0, number_ = 0;
  int breaks_ = 0;  // places where no interpolation holds
  bool hasPieces_ = false;
  double origin_[kMaxCoordinates] = {};
  double error_ = 0.0, size_ = 0.0, rounding_ = 0.0;
  VekMathSmallArray<Arc, 12> arcs_;
};
