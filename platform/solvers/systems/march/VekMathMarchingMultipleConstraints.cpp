/*
 * Turns the single constraint of the inherited system into several numbered ones, whose values a
 * subclass supplies; gradients fall back on central differences of those values. active_ decides
 * whether the inherited constraint calls mean one of them or all together, while the watched ones
 * go by their own index and ignore it. The queries about ends pass on to inherited functions, with
 * a flag for start or end.
 */
#include "VekMathMarchingMultipleConstraints.h"

#include <algorithm>

#include "VekMathDifferenceJacobian.h"
#include "VekMathSetOfLongs.h"
#include "VekTolerance.h"

VekMathMarchingMultipleConstraints::VekMathMarchingMultipleConstraints(VekSoftwareConfiguration* configuration,
                                                                       int nbUnknowns, int nbConstraints,
                                                                       const VekTolerance& tolerance,
                                                                       const VekMathAttrList* attributes)
    : VekMathImplicitSystem(configuration, nbUnknowns, tolerance, attributes),
      nbConstraints_(std::max(nbConstraints, 0)) {}

void VekMathMarchingMultipleConstraints::EvalOneConstraint(int i, const double* x, double& g, double* gradient) {
  EvalOneConstraint(i, x, g);
  if (gradient) EvalOneConstraintJacobian(i, x, gradient);
}

void VekMathMarchingMultipleConstraints::EvalOneConstraintJacobian(int i, const double* x, double* gradient) {
  double at[kMaxUnknowns];
  std::copy_n(x, dimension_, at);
  for (int k = 0; k < dimension_; ++k) {
    const double h = VekMathDifferenceStep(x[k], tolerance_->Scale());
    double plus = 0, minus = 0;
    // For g = x^2 at x = 3 with h = 0.01, the values 9.0601 and 8.9401 give 0.12 / 0.02 = 6.
    at[k] = x[k] + h;
    EvalOneConstraint(i, at, plus);
    at[k] = x[k] - h;
    EvalOneConstraint(i, at, minus);
    // Put back exactly, or the slopes for later unknowns would be taken at a shifted point.
    at[k] = x[k];
    gradient[k] = (plus - minus) / (2 * h);
  }
}

int VekMathMarchingMultipleConstraints::GetNumberOfConstraints() const { return nbConstraints_; }
// With 3 constraints, 2 is kept and 3 becomes -1; any negative index stays and means all.
void VekMathMarchingMultipleConstraints::ActivateConstraint(int i) { active_ = i < nbConstraints_ ? i : -1; }

void VekMathMarchingMultipleConstraints::GetStopConstraintIndices(VekMathSetOfLongs& indices) const {
  GetConstraintsOfLastMarch(indices);
}
void VekMathMarchingMultipleConstraints::GetStartListOfCstrns(int sol, VekMathSetOfLongs& indices) const {
  GetConstraintsOfSol(sol, false, indices);
}
void VekMathMarchingMultipleConstraints::GetEndListOfCstrns(int sol, VekMathSetOfLongs& indices) const {
  GetConstraintsOfSol(sol, true, indices);
}
void VekMathMarchingMultipleConstraints::ScaleOneConstraint(int, double in, double& out) { out = in; }

void VekMathMarchingMultipleConstraints::EvalConstraint(const double* x, double& g) {
  if (active_ >= 0) return EvalOneConstraint(active_, x, g);
  // Without constraints the product stays 1, so it never vanishes. Two that change sign at the
  // same place leave its sign as it was.
  g = 1;
  for (int i = 0; i < nbConstraints_; ++i) {
    double one = 0;
    EvalOneConstraint(i, x, one);
    g *= one;
  }
}

void VekMathMarchingMultipleConstraints::EvalConstraintJacobian(const double* x, double* gradient) {
  if (active_ >= 0) return EvalOneConstraintJacobian(active_, x, gradient);
  VekMathImplicitSystem::EvalConstraintJacobian(x, gradient);
}

int VekMathMarchingMultipleConstraints::GetNumberOfWatchedConstraints() const { return GetNumberOfConstraints(); }
void VekMathMarchingMultipleConstraints::EvalWatchedConstraint(int i, const double* x, double& g) {
  EvalOneConstraint(i, x, g);
}
