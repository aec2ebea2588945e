/*
 * Presents a formula as a square system: plain numbers give the values alone, gradient numbers
 * give values and Jacobian in one evaluation.
 */
#pragma once

#include "VekBlendConditions.h"
#include "VekEvalFormula.h"
#include "VekMathSystem.h"

// As many conditions as unknowns, from a formula as VekFormulaEquation has one.
template <class Formula>
class VekFormulaSystem : public VekMathSystem {
 public:
  static constexpr int kUnknowns = Formula::kUnknowns;
  VekFormulaSystem(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const Formula& formula)
      : VekMathSystem(configuration, tolerance, kUnknowns), formula_(formula) {}

  void Eval(const double* x, double* f) override { formula_(x, f); }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    VekEvalFormula<kUnknowns>(formula_, x, f, J);
  }
  // Null values are fine only beside a Jacobian: without one the formula writes straight into f.
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }

 private:
  const Formula formula_;
};
