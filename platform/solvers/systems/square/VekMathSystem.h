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

// A square system: n equations in n unknowns, n up to 8. A subclass supplies the values, and better the Jacobian too.
//
// Borrows its configuration and tolerance. One thread at a time uses an instance; any number of instances run side by
// side. Unknowns are never scaled, so the scaling services hand their input through.
class PELMORA_EXPORT VekMathSystem : public VekOzmVirtual {
 public:
  VekMathSystem(VekSoftwareConfiguration*, const VekTolerance&, int n, const VekMathAttrList* = nullptr);
  virtual const char* IsA() const;
  virtual bool IsAKindOf(const char* name) const;

  // Every root in the closed box, each once, ordered by the first unknown, then the next. `roots` is emptied first.
  // 0 also when there is none; 10 when the solutions form a curve or more: `roots` then holds a sample of them, at most
  // two a direction; 4 for a box that is inverted, holds no numbers, or does not fit. A search that ran out of its
  // budget returns what it found, says so on the trace, and lets IsEasySolverOn return 1. Borders count within Epsg,
  // and roots there are clamped into the box. Attributes: "EasySolver" (sampling and Newton only), "SamplingPoints"
  // (pointer to n ints), "NoSingularityTreatment", "LightSingularityTreatment", "GridGlobalOptimum" (the best root
  // only), "EpsilonRoot" (accuracy in the unknowns).
  virtual VekMathDiagnostic Solve(const VekMathIntervalND& box, VekMathSetOfPointsND& roots,
                                  const VekMathAttrList* = nullptr);

  // Damped Newton kept in the box. True only for a root inside it. x always receives the last accepted iterate, whose
  // residual is never larger than the start's; `solution`, `f` and `J` its copy, residual and Jacobian; `singular` 1
  // when the Jacobian is rank deficient there.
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

  // True when this box surely holds no root: it is then skipped. By default nothing is known.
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
  // Values (n a point) and Jacobians (n * n a point) on an even grid of counts[k] coordinates an unknown, the last one
  // running fastest. By default one by one.
  virtual void EvalGrid(const int* counts, const double* low, const double* high, double* f, double* J);
  const VekTolerance& GetTolerance() const { return *tolerance_; }

 protected:
  VekSoftwareConfiguration* configuration_;
  const VekTolerance* tolerance_;
  int dimension_;
  int isScaled_ = 0;  // always 0: unknowns are never scaled
  double epsSol_;     // residual below which a point is a root
  double flatness_ = -1;
  int interSol_ = 0;
  int easySolver_ = 0;
  bool gaveUp_ = false;  // the last solve ended without its proof
  double suspectCoeffs_[3] = {0, 0, 0};
  bool complete_ = true;  // false when a function is missing: every solve then says so

 private:
  const VekMathAttrList* attributes_;
};
