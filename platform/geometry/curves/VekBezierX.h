#pragma once

#include <vector>

#include "VekMathAnalyticFunctionX.h"
#include "VekPublished.h"

class VekTolerance;
struct VekFunctionCells;

// One coordinate of a polynomial or rational arc in its local value, kept by its Bezier points: for degrees, weights
// and distances from the origin at which power coefficients lose the digits that matter.
class VekBezierX : public VekMathAnalyticFunctionX {
 public:
  // The sum of the points' Bernstein polynomials over [low, low + span]. With weights the points are multiplied by them
  // and the sum is divided by theirs; `offset` is added at the end.
  VekBezierX(int degree, double low, double span, std::vector<double> points, std::vector<double> weights,
             double offset, const VekTolerance& tolerance);
  ~VekBezierX() override;

  const char* IsA() const override { return "VekBezierX"; }
  int IsATypeOf(int kind) const override;
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  VekMathFunctionX* Duplicate() const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  const VekTolerance& GetTolerance() const override { return *tolerance_; }

 private:
  static constexpr int kOrders = 4;
  // A polygon and those of its derivatives by the unit interval, row after row of `degree + 1` numbers.
  std::vector<double> Derive(std::vector<double> points) const;

  int degree_;
  double low_, span_, offset_;
  std::vector<double> points_, weights_;  // no weights: polynomial
  const VekTolerance* tolerance_;
  VekPublished<VekFunctionCells> cells_;  // above the degrees that equations can square
};
