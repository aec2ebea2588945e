#pragma once

#include "VekPGMSurfaceCurvatureFunction.h"

// Computes a curvature of the surface (x, y, z), positive when it bends towards its normal, and infinite where it has
// no normal. Borrows the functions. Created by CreateSurfaceCurvatureFunction (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekSurfaceCurvatureFunction : public VekPGMSurfaceCurvatureFunction {
 public:
  VekSurfaceCurvatureFunction(const VekMathFunctionXY* x, const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                              const VekTolerance& tolerance, VekCurvatureType type);
  void SetType(VekCurvatureType type) override { type_ = type; }
  VekCurvatureType GetType() const override { return type_; }
  const char* IsA() const override { return "VekSurfaceCurvatureFunction"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override { return (options & ~VekEvalValue) == 0; }
  using VekPGMSurfaceCurvatureFunction::Eval;
  double Eval(const double& u, const double& v) const override;
  VekMathFunctionXY* Duplicate() const override { return new VekSurfaceCurvatureFunction(*this); }

 private:
  const VekMathFunctionXY* xyz_[3];
  VekCurvatureType type_;
};

// The same function under another name; there is no faster evaluation.
class PELMORA_EXPORT VekSurfaceCurvatureFunctionFast : public VekSurfaceCurvatureFunction {
 public:
  using VekSurfaceCurvatureFunction::VekSurfaceCurvatureFunction;
  const char* IsA() const override { return "VekSurfaceCurvatureFunctionFast"; }
  VekMathFunctionXY* Duplicate() const override { return new VekSurfaceCurvatureFunctionFast(*this); }
};
