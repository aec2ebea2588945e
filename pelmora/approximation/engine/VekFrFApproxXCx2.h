#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "VekPooled.h"

class VekFrFApproxCutting;
class VekFrFApproxFunctionX;
class VekFrFJacobiPolynomial;
class VekKnotVector;
class VekMathFunctionX;
class VekTolerance;

// Approximates a function of one parameter by polynomial arcs that join with the wanted continuity.
//
// Each arc takes the values and derivatives of the function at its ends and comes as near to it as its degree allows
// between them. The worst arc is cut until all hold the tolerance. Where the function is less smooth than the result
// must be, a short arc leads across: both its ends lie where the function is smooth, and it is as long as the tolerance
// lets it be.
class VekFrFApproxXCx2 : public VekPooled {
 public:
  static constexpr int kMostContinuity = 2;  // more takes a fit

  // All three are borrowed.
  VekFrFApproxXCx2(const VekTolerance& tolerance, VekFrFApproxFunctionX& function, const VekFrFApproxCutting& cutting,
                   double low, double high);
  ~VekFrFApproxXCx2();

  void SetTolerance(double tolerance);  // without one, 0 or less, the arcs come as near as rounding allows
  // False, and the former number, for less than one arc.
  bool SetDegreeAndSegments(int maxDegree, int maxSegments);
  void SetMoreSegments() { mayGrow_ = true; }  // than that, for as long as they help
  void SetMinDegree(int degree) { minDegree_ = degree; }
  // Orders of the derivatives that are continuous between arcs, at most kMostContinuity, and that are kept at the ends.
  void SetContinuities(int inner, int left, int right);
  // A break of the function becomes a knot of as low a continuity, without an arc across.
  void SetKeepBreaks() { keepsBreaks_ = true; }
  // Breaks that no short arc can lead across within the tolerance are kept.
  void SetSingleInsertionFallback() { mayKeepBreaks_ = true; }
  void SetKnots(std::vector<double> knots) { fixedKnots_ = std::move(knots); }  // these and no others

  enum Diagnostic { kTooManySegments = 4, kUncutSegment = 2 };
  // False when the interval has no length. When the limits leave arcs outside the tolerance, the deviation and the
  // diagnostic show it.
  bool Run();

  int GetDiagnostic() const { return diagnostic_; }
  double GetDeviation() const { return deviation_; }  // the largest distance found in any component
  double GetMaxError(int component) const;            // the same for one of them, from 0
  double GetMaxSecondRatio() const;                   // -1: no second demand
  int GetDoubleInsertionCount() const { return bridges_; }

  struct Segment {
    double low, high;
    int degree = 0;
    std::vector<double> coefficients;                   // row after row, of the powers of t from -1 to 1
    std::vector<double> ends[2];                        // value and derivatives by the parameter, row after row
    double ratio = 0, secondRatio = -1, deviation = 0;  // ratio: deviation over tolerance
    std::vector<double> errors;                         // the largest distance of each component
    bool isFinal = false;
  };
  // One coordinate as a function of the parameter; the caller's.
  VekMathFunctionX* GetPiecewisePolynomial(int coordinate) const;
  // The same as one spline: poles row after row. The knots are those of the arcs.
  VekKnotVector GetKnotVectorAndPoles(std::vector<double>& poles) const;

 private:
  struct Break;
  void Fit(Segment& segment, const VekFrFJacobiPolynomial& basis);
  double Measure(Segment& segment, double t, const double* value);  // returns the distance
  void MeasureBetween(Segment& segment, const VekFrFJacobiPolynomial& basis, const std::vector<double>& errors);
  std::vector<double> EvalEnd(double t, int side);
  Break FindBreak(double t, double reach);
  struct Choice;
  std::optional<Choice> ChooseCut(const Segment& segment);
  bool MustBeCut(const Segment& segment);
  bool Cut(size_t index);
  double GetSpeed(double place) const;
  bool Bridge(size_t index, const Break& found);
  void Halve(double middle);
  bool MayCutMore(double worst);
  void Split(size_t index, double t, std::vector<double> before, std::vector<double> after);
  double MapFromUnit(const Segment& segment, double t) const;

  const VekTolerance& lengths_;
  VekFrFApproxFunctionX& function_;
  const VekFrFApproxCutting& cutting_;
  double low_, high_;
  double tolerance_;
  int maxDegree_ = 5, minDegree_ = 1, maxSegments_ = 64;
  int inner_ = 2, left_ = 1, right_ = 1;
  bool keepsBreaks_ = false, mayKeepBreaks_ = false, mayGrow_ = false;
  std::vector<double> fixedKnots_;

  int diagnostic_ = 0, bridges_ = 0;
  double deviation_ = -1;
  std::vector<double> worst_;                       // ratios when there were 1, 2, 4 ... arcs
  std::vector<Segment> segments_;                   // during a run in any order, then by parameter
  std::vector<std::pair<double, int>> keptBreaks_;  // places with the continuity there
  std::vector<int> continuities_;
};
