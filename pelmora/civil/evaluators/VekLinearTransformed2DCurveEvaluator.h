#pragma once

#include <memory>

#include "VekMathTransformation2D.h"
#include "pelmora/civil/VekBasis2DCurveEvaluator.h"

// Another curve, which it owns, moved by a transformation that keeps lengths. Elements are computed in a frame of their
// own and placed by this.
class VekLinearTransformed2DCurveEvaluator : public VekBasis2DCurveEvaluator {
 public:
  VekLinearTransformed2DCurveEvaluator(const Data& data, VekBasis2DCurveEvaluator* inner);
  VekLinearTransformed2DCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                       const VekMathTransformation2D& placement, VekBasis2DCurveEvaluator* inner);
  static VekBasis2DCurveEvaluator* Read(VekOzmStream& stream, int version, const Data& data);

  // In place of the present one, or applied after it.
  long SetTransformation(const VekMathTransformation2D& placement, bool replace);
  const VekMathTransformation2D& GetTransformation() const { return placement_; }
  VekBasis2DCurveEvaluator* GetInnerEvaluator() const { return inner_.get(); }
  // The curve below the placement, or the evaluator itself when it has none; null for null.
  static const VekBasis2DCurveEvaluator* GetBasis(const VekBasis2DCurveEvaluator* evaluator);

  // Without an inner curve all of these fail.
  const char* IsA() const override { return "VekLinearTransformed2DCurveEvaluator"; }
  int IsOption(int options) const override { return inner_ && inner_->IsOption(options); }
  long Eval(double t, double xy[2]) const override;
  long ComputeLength(double from, double to, double& length) const override;
  long EvalFirstDerivInt(double t, double xy[2]) const override;
  long EvalSecondDerivInt(double t, double xy[2]) const override;
  long EvalThirdDerivInt(double t, double xy[2]) const override;
  long EvalCurvatureInt(double t, VekMathVector2D& curvature) const override;
  long ComputeAngle(double from, double to, double& angle) const override;
  using VekBasis2DCurveEvaluator::ComputeShifting;
  double ComputeShifting() const override;
  void CreateMathFunctionUV(VekMathFunctionX*& u, VekMathFunctionX*& v) const override;  // those of the inner curve
  void ParameterScan(VekGeoFactory* factory, VekCivilCurveDef::ParamType a, VekCivilCurveDef::ParamType b,
                     VekCivilCurveDef::ParamType c) override;

 protected:
  bool CompareDomains() const override { return false; }
  bool CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D* place,
                   const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const override;
  void DumpData(VekOzmOutput& out) const override;
  void StreamData(VekOzmStream& stream) const override;

 private:
  using Derivative = long (VekBasis2DCurveEvaluator::*)(double, double*) const;
  long Turn(Derivative derivative, double t, double xy[2]) const;

  std::unique_ptr<VekBasis2DCurveEvaluator> inner_;
  VekMathTransformation2D placement_;
};
