#pragma once

#include <cmath>

#include "VekEvalOptions.h"
#include "VekMathBernstein.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathConstants.h"
#include "VekMathDiagnostic.h"
#include "VekMathSmallArray.h"

class VekMathAttrList;
class VekMathAttrScaleOption;
class VekMathFunctionX;
class VekMathInterval;
class VekMathSetOfPointsND;
class VekTolerance;

// The one engine behind roots, extrema and images of functions of one variable.
//
// It works on a target: the function itself for roots, its derivative for extrema.
//   1. Decompose: the interval is covered by polynomials that stand for the target (the function's own Bernstein form,
//      else interpolations of few samples, halved until they hold) and cut where these are monotone. The cuts are
//      nodes; between two of them the target has one zero or none.
//   2. Settle: nodes whose value is too small to trust the polynomial are moved to the true extremum of the function,
//      and evaluated there. This decides between two close roots, one touching root and none.
//   3. Read off: each change of sign between nodes is polished on the function itself.
// Where no polynomial holds (kinks, jumps, poles), the samples themselves are the nodes.
class VekEngineX {
 public:
  // The work of SolveFunctionX, and of MinimizeFunctionX (sign 1) and MaximizeFunctionX (sign -1).
  static VekMathDiagnostic Solve(const VekMathFunctionX&, const VekMathInterval&, VekMathSetOfPointsND& roots,
                                 const VekMathAttrList*);
  static VekMathDiagnostic Minimize(const VekMathFunctionX&, const VekMathInterval&, VekMathSetOfPointsND& minima,
                                    const VekMathAttrList*, double sign);
  static VekMathInterval Image(const VekMathFunctionX&, const VekMathInterval&, const VekTolerance&,
                               const VekMathAttrScaleOption*);

  // The ends in order; false when one is infinite or not a number.
  static bool GetDomain(const VekMathInterval&, double& low, double& high);

  // What counts as zero, from the attributes, the model scale and the size of the function.
  class Accuracy {
   public:
    Accuracy(const VekMathFunctionX&, double low, double high, const VekMathAttrList*);
    Accuracy(double low, double high, double valueUnit, double variableUnit);
    double Root() const { return root_; }  // accuracy of results in the variable
    double Zero(double size) const {       // |f| below this is null
      return absolute_ > 0.0 ? absolute_ : std::max(1e-10 * valueUnit_, 1e-12 * size);
    }
    double Spread(double size) const {  // a function that varies less is constant
      return std::max(absolute_ > 0.0 ? absolute_ : 1e-12 * valueUnit_, 1e-12 * size);
    }
    static double Noise(double size) { return 64.0 * 0x1p-53 * size; }  // rounding of an evaluation
    double ValueUnit() const { return valueUnit_; }
    double VariableUnit() const { return variableUnit_; }

   private:
    double root_, absolute_ = 0.0, valueUnit_ = 1.0, variableUnit_ = 1.0;
  };

 private:
  struct Extremum {
    double x;
    bool isMinimum;
    bool isSmooth;  // the derivative vanishes there; for an end, ask IsStationaryEnd
  };
  struct Sample {
    double x, value, slope;  // slope: not a number when the function does not offer it
  };
  // A node of the target. `error` is the error of the value, `doubt` that of the polynomials beside it. `guess` is the
  // polynomial's zero before the next node, `slope` the target's there.
  struct Node {
    double x, value, error, doubt, guess, slope;
    bool isExtremum;  // of the target
    bool isFlat;      // an inflection: the best place of a multiple root
    bool isRough;     // no polynomial holds between this node and the next
  };

  VekEngineX(const VekMathFunctionX&, double low, double high, const VekMathAttrList*, bool extrema);

  // --- decomposition
  void FindForm();  // the function's own form over the whole interval
  bool IsUsable(const VekMathBernstein&) const;
  void Decompose();
  void DecomposeCells(double cells);
  int FindSmoothCells() const;
  void DecomposePart(double low, double high, int cells);
  void AddForm(const VekMathBernstein&, double low, double high);
  void Cut(const double* b, int n, double error, const VekMathBernstein* divisor, VekBernstein::Nodes& nodes);
  void AddPolynomial(const double* b, int n, double low, double high, double error, const VekMathBernstein* divisor,
                     const VekBernstein::Nodes& nodes, double zero = NAN, double zeroSlope = NAN);
  bool AddClear(const double* b, int n, double low, double high, double error, double slopeError,
                const VekMathBernstein* divisor);
  double GetBand(double error, const VekMathBernstein* divisor) const;
  void AddCut(const double* b, int n, double low, double high, double error, const VekMathBernstein* divisor);
  void AddNode(const Node&);
  Sample Evaluate(double x);
  void Resolve(const Sample& first, const Sample& middle, const Sample& last, int depth);
  void AddRough(const Sample* samples, int n);

  // --- the target at a point: value and slope (not a number when the function does not offer it)
  void EvalTarget(double x, double& value, double& slope) const;
  bool MayPolish() const { return polishBudget_ > 0 || (isComplete_ = false); }
  bool HasTarget() const { return !extrema_ || native_ & VekEvalFirst; }

  // --- settling
  void SettleNodes();
  // Moves node i to the maximum (1) or minimum (-1) near it, and returns its new place among the nodes.
  int PolishExtremum(int i, double direction);
  void SearchKink(int i);

  // --- roots
  bool IsNull() const;
  void ForgetPoles();
  VekMathDiagnostic ReadRoots(VekMathSetOfPointsND& roots) const;
  void AddRoot(double x, VekMathSetOfPointsND& roots) const;
  void AddEndRoots(VekMathSetOfPointsND& roots) const;
  bool IsSteep(int i) const;
  double PolishRoot(int i, int j, double guess) const;  // between the nodes i and j
  bool IsCrossing(double x, int i) const;               // whether the target really vanishes there
  bool FindNullStretch(int first, int last, double& from, double& to) const;
  double FindLevel(double inside, double outside, double level) const;
  void ProveNoMore(VekMathSetOfPointsND& roots) const;

  // --- extrema
  // wanted: 1 minima, -1 maxima, 0 both; the other kind is only as exact as the polynomials.
  void ReadExtrema(VekMathSmallArray<Extremum, 32>& extrema, int wanted) const;
  double PolishByValues(double from, double guess, double to, double sign) const;
  bool IsStationaryEnd(double x) const;
  bool IsConstant(const VekMathSmallArray<Extremum, 32>& extrema) const;

  int Sign(int i) const {  // 2: undefined there
    const double value = nodes_[i].value;
    return value > noise_ ? 1 : value < -noise_ ? -1 : value == value ? 0 : 2;
  }

  const VekMathFunctionX& f_;
  const double low_, high_;
  const VekMathAttrList* const attributes_;
  const bool extrema_;
  const Accuracy accuracy_;
  int native_ = 0;  // VekEvalOptions that the function offers; read only when samples are needed
  int samples_ = 15;
  double size_ = 0.0;                           // the largest |f| met
  double least_ = HUGE_VAL, most_ = -HUGE_VAL;  // the range of f met
  double noise_ = 0.0;                          // of the target
  double targetSize_ = 0.0;
  // Evaluations for the decomposition, and for all polishing: far beyond what any sound function needs.
  int budget_ = 20000;
  mutable int polishBudget_ = 40000;
  mutable bool isComplete_ = true;
  int kinks_ = 0;  // cells that no halving made smooth
  bool hasForm_ = false;
  VekMathBernstein form_;
  VekMathSmallArray<Node, 64> nodes_;
};
