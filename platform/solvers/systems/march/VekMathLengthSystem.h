#pragma once

#include "VekMathIntervalND.h"
#include "VekMathMarcher.h"

// A system seen through unknowns that count as lengths: each is the system's own times about what a unit of it is worth
// in space. One march goes through it, so that turns, steps and distances say the same whatever the parameters.
//
// The factors are powers of two: places come back bit by bit as they went in.
class VekMathMarcher::LengthSystem : public VekMathImplicitSystem {
 public:
  // The lengths come from the settings of the system's solve.
  static bool IsNeeded(const VekMathMarchSettings&, int nbUnknowns);
  LengthSystem(VekMathImplicitSystem& system, const VekMathIntervalND& domain);
  ~LengthSystem() override;

  // As the system's own.
  VekMathDiagnostic March(const double* start, const double* direction, VekMathSetOfPointsND& track);

  using VekMathImplicitSystem::Eval;
  using VekMathImplicitSystem::EvalConstraint;
  using VekMathImplicitSystem::FindConstraintChangeOfSign;
  using VekMathImplicitSystem::IsNull;
  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalHessian(const double* x, double* H) override;
  void EvalConstraint(const double* x, double& g) override;
  bool IsNull(const double* x, double& norm) override;
  bool IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J) override;
  double GetRounding() const override { return own_.GetRounding(); }
  double GetCrossingResidual() const override { return own_.GetCrossingResidual(); }
  bool EqualPoints(const double* p, const double* q) override;
  int IsSingularPoint(const double* x) override;
  VekMathDiagnostic EvalSingularTangents(const double* x, double* tangents, int& n) override;
  int MaxNumTangents() const override { return own_.MaxNumTangents(); }

 protected:
  double EvalStep(double minStep, double maxStep, const double* x, const double* tangent) override;
  bool ValidateNextPoint(const double* x1, const double* x2, const double* t1, const double* t2) override;
  void AdvancedPrediction(const double* x, const double* tangent, double h, double* predicted) override;
  int ManageSingularity(const VekMathIntervalND&, double* x, double* tangent, int i, double d1, int& stop, double d2,
                        VekMathSetOfPointsND& track) override;
  int FindConstraintChangeOfSign(const VekMathIntervalND&, const double* xa, double ga, const double* xb, double gb,
                                 const double* xc, double gc, double* x, double& g) override;
  bool IsConstraintPointOK(const double* x) override;
  void EvalTangentField(const double* x, double* t, double& weight) override;
  void ComputePseudoNorm(double& productNorm, double& matrixNorm) override;
  int GetNumberOfWatchedConstraints() const override { return own_.GetNumberOfWatchedConstraints(); }
  void EvalWatchedConstraint(int i, const double* x, double& g) override;

 private:
  // A place, or a unit direction, in the system's own unknowns.
  struct Own {
    double x[kVekRoom];
    operator const double*() const { return x; }
  };
  Own Place(const double* x) const;
  Own Way(const double* t, double* length = nullptr) const;
  void ToLengths(double* x) const;      // a place
  void TurnToLengths(double* t) const;  // a direction, which becomes unit
  void Share();                         // hands the state of the march to the own system
  void HandOut(const VekMathSetOfPointsND& marched, VekMathSetOfPointsND& track) const;

  VekMathImplicitSystem& own_;
  const VekMathIntervalND& ownDomain_;
  VekMathIntervalND domain_;
};
