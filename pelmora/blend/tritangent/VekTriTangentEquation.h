#pragma once

#include <algorithm>
#include <cmath>

#include "VekBlendSides.h"
#include "VekFormulaEquation.h"
#include "VekMathNxNFullMatrix.h"

// The equation of fillets between three surfaces, the formula's `sides`.
template <class Formula>
class VekTriTangentEquation : public VekFormulaEquation<Formula> {
 public:
  using VekFormulaEquation<Formula>::VekFormulaEquation;
  // Where the normals of the outer supports differ along that of the middle one: any plane that holds this would do.
  int IsSingularPoint(const double* x) override {
    const VekBlendSides& sides = this->formula_.sides;
    VekMathVector normals[3];
    for (int i = 0; i < 3; ++i) normals[i] = sides[i].EvalNormalToBlend(x + 2 * i);
    return (normals[1] ^ (normals[0] - normals[2])).Norm() <= kVekParallelSine ||
           (VekFormulaEquation<Formula>::IsSingularPoint(x) && !AreIndependent(x));
  }
  // Where the outer supports touch each other, their contacts come together, and no section is left: blends end before.
  using VekConnectEquation::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override {
    constexpr double kResolutions = 10;
    const VekBlendSides& sides = this->formula_.sides;
    g = (sides.EvalPoint(0, x) - sides.EvalPoint(2, x)).Norm() - kResolutions * this->nullLength_;
  }
  // Nor does a step lead over such a place. Behind it the contacts stand the other way round.
  bool ValidateNextPoint(const double* x1, const double* x2, const double* t1, const double* t2) override {
    const VekBlendSides& sides = this->formula_.sides;
    const auto chord = [&](const double* x) { return sides.EvalPoint(2, x) - sides.EvalPoint(0, x); };
    return chord(x1) * chord(x2) > 0 && VekFormulaEquation<Formula>::ValidateNextPoint(x1, x2, t1, t2);
  }
  // Seen along the track the first support stands on the same side of the second, whatever the sense of the march.
  int GetTangentOrientation(int sense, const double* x, const double* t) const override {
    const VekBlendSides& sides = this->formula_.sides;
    VekBlendContact contacts[3];
    VekMathVector motion;
    for (int i = 0; i < 3; ++i) {
      sides[i].Eval(x + 2 * i, false, contacts[i]);
      motion += contacts[i].Pu * t[2 * i] + contacts[i].Pv * t[2 * i + 1];
    }
    return motion * (contacts[1].N ^ (contacts[0].N - contacts[2].N)) * sense > 0 ? -1 : 1;
  }

 private:
  // Whether the conditions determine a direction. The flatter a section is, the more its plane turns when an outer
  // contact moves, and the less its radius counts. Then independent conditions look dependent, unless all unknowns have
  // the same weight.
  bool AreIndependent(const double* x) {
    constexpr int kUnknowns = Formula::kUnknowns;
    constexpr double kLeast = 1e-5;  // of the volume that the conditions' slopes span
    VekMathNxNFullMatrix J(kUnknowns);
    this->EvalJacobian(x, &J);
    for (int k = 0; k < kUnknowns; ++k) {
      double most = 0;
      for (int i = 0; i + 1 < kUnknowns; ++i) most = std::max(most, std::fabs(J.GetCoef(i, k)));
      for (int i = 0; i + 1 < kUnknowns && most > 0; ++i) J.SetCoef(i, k, J.GetCoef(i, k) / most);
    }
    double across[kUnknowns], square = 0;
    this->VectorialProduct(J, kUnknowns, across);
    for (const double part : across) square += part * part;
    return std::sqrt(square) > kLeast * this->ComputeMatrixNorm(J, kUnknowns);
  }
};
