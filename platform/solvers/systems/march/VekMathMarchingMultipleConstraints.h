#pragma once

#include "VekMathImplicitSystem.h"

// An implicit system with several constraints. Every march watches each of them separately, whichever is active.
class PELMORA_EXPORT VekMathMarchingMultipleConstraints : public VekMathImplicitSystem {
 public:
  VekMathMarchingMultipleConstraints(VekSoftwareConfiguration*, int nbUnknowns, int nbConstraints, const VekTolerance&,
                                     const VekMathAttrList* = nullptr);

  virtual void EvalOneConstraint(int i, const double* x, double& g, double* gradient);
  virtual void EvalOneConstraint(int i, const double* x, double& g) = 0;
  virtual void EvalOneConstraintJacobian(int i, const double* x, double* gradient);  // by default central differences
  virtual int GetNumberOfConstraints() const;

  // The constraint that EvalConstraint and SolveOnConstraint mean; -1: all, whose value is then their product.
  virtual void ActivateConstraint(int i);

  // Indices of the constraints that vanish at an end, first the one that stopped the march; empty when the end has
  // another code than 8. `sol` is the track's index in the last solve.
  virtual void GetStopConstraintIndices(VekMathSetOfLongs&) const;  // of the last march
  virtual void GetStartListOfCstrns(int sol, VekMathSetOfLongs&) const;
  virtual void GetEndListOfCstrns(int sol, VekMathSetOfLongs&) const;
  void ScaleOneConstraint(int i, double in, double& out);  // hands the value through

  using VekMathImplicitSystem::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override;
  void EvalConstraintJacobian(const double* x, double* gradient) override;

 protected:
  int GetNumberOfWatchedConstraints() const override;
  void EvalWatchedConstraint(int i, const double* x, double& g) override;

  int nbConstraints_;
  int active_ = -1;
};
