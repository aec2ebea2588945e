#pragma once

#include "VekMathDiagnostic.h"
#include "VekOzmVirtual.h"

class VekMathAttrList;
class VekMathAttrScaleOption;
class VekMathIntervalND;
class VekMathNxNFullMatrix;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// A square system: n equations in n unknowns, n up to 8. A subclass supplies the values, and better also the Jacobian.
//
// Borrows its configuration and tolerance. Use an instance in one thread at a time; different instances may run in
// parallel. Unknowns are never scaled, so the scaling services hand their input through.
class PELMORA_EXPORT VekMathSystem : public VekOzmVirtual {
 public:
  VekMathSystem(VekSoftwareConfiguration*, const VekTolerance&, int n, const VekMathAttrList* = nullptr);
  virtual const char* IsA() const;
  virtual bool IsAKindOf(const char* name) const;

  // Finds every root in the closed box, each once, ordered by the first unknown, then the next. `roots` is emptied
  // first. Returns VekMathOK, also when there is no root; VekMathIllConditionnedSystem when the solutions form a curve
  // or more, and `roots` has a sample of them, at most two for each direction; VekMathInvalidDomain when the box is
  // inverted, is not finite, or has another dimension. When the search exceeds its budget, it returns the roots found
  // so far, reports that on the trace, and IsEasySolverOn returns 1. Borders count within Epsg, and roots there are
  // clamped into the box. Attributes: "EasySolver" (sampling and Newton only), "SamplingPoints" (pointer to n ints),
  // "NoSingularityTreatment", "LightSingularityTreatment", "GridGlobalOptimum" (the best root only), "EpsilonRoot"
  // (accuracy in the unknowns).
  virtual VekMathDiagnostic Solve(const VekMathIntervalND& box, VekMathSetOfPointsND& roots,
                                  const VekMathAttrList* = nullptr);

  // Runs a damped Newton method inside the box. Returns true only for a root inside it. x becomes the last accepted
  // iterate, whose residual is not larger than that of the start; `solution` becomes a copy of it, `f` its residual and
  // `J` its Jacobian. `singular` is 1 when the Jacobian is rank deficient there.
  virtual bool SolveSafeNewton(const VekMathIntervalND& box, double* x, double* solution = nullptr, double* f = nullptr,
                               VekMathNxNFullMatrix* J = nullptr, int* singular = nullptr);

  virtual void Eval(const double* x, double* f, VekMathNxNFullMatrix* J);  // by default the two following
  virtual void Eval(const double* x, double* f) = 0;
  virtual void EvalJacobian(const double* x, VekMathNxNFullMatrix* J);  // by default central differences

  // Polishing test: |f|^2 (written to norm) against 100 RelativeEpsilon^2 (1 + |J|^2).
  virtual bool IsRoot(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J);
  // Acceptance test, the only one by which the solver takes a root: |f|^2 against the squared solving epsilon, times
  // (1 + |J|^2) when J is given. A norm below SquareMinLength becomes 0.
  virtual bool IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J);

  virtual void SetInterSol(int on = 1);         // Newton may then leave the box, by up to its width
  virtual double InterSol_GetFlatness() const;  // smallest ratio of singular values at the last solution; -1 before any

  // Returns true when this box surely contains no root, so that it is skipped. By default false.
  virtual bool FindRootNearSingularity(const VekMathIntervalND& box);

  virtual void SetRelativeEpsSol(double);  // the solving epsilon as a part of the model scale
  virtual void SetEasySolver(int);
  virtual int IsEasySolverOn() const;  // also 1 after a solve that had to give up its proof
  void SetScaleOption(const VekMathAttrScaleOption&);
  void SetVerySuspectCoeffs(double, double, double);  // stored

  void UnScaleX(const double* x, double* model) const;
  void ScaleFx(const double* f, double* scaled) const;
  void ScaleJacobianFX(const VekMathNxNFullMatrix& J, VekMathNxNFullMatrix& scaled) const;

  int GetDimension() const { return dimension_; }
  // Computes values (n for each point) and Jacobians (n * n for each point) on an even grid with counts[k] coordinates
  // for unknown k. The last unknown runs fastest. By default evaluates point by point.
  virtual void EvalGrid(const int* counts, const double* low, const double* high, double* f, double* J);
  const VekTolerance& GetTolerance() const { return *tolerance_; }
  // Whether all equations are lengths, or all angles.
  bool AreOfOneKind() const { return areOfOneKind_; }

 protected:
  VekSoftwareConfiguration* configuration_;
  const VekTolerance* tolerance_;
  int dimension_;
  int isScaled_ = 0;  // always 0: unknowns are never scaled
  double epsSol_;     // residual below which a point is a root
  double flatness_ = -1;
  int interSol_ = 0;
  int easySolver_ = 0;
  bool areOfOneKind_ = false;
  bool gaveUp_ = false;  // the last solve ended without its proof
  double suspectCoeffs_[3] = {0, 0, 0};
  bool complete_ = true;  // false when a function is missing: every solve then says so

 private:
  const VekMathAttrList* attributes_;
};
