#pragma once

#include <memory>

#include "VekCivilCurveType.h"
#include "VekMathTransformation2D.h"
#include "VekSpiralPath.h"
#include "VekSpiralThetaFunctionOfLength.h"
#include "pelmora/civil/VekBasis2DCurveEvaluator.h"

// A transition whose curvature follows a law of its length: it starts at the origin along x and is parametrised by
// length. Points are exact to rounding, and cost about as much as a sine and a cosine.
class VekThetaSpiralEvaluator : public VekBasis2DCurveEvaluator {
 public:
  using ParamType = VekCivilCurveDef::ParamType;

  VekThetaSpiralEvaluator(const Data& data, std::unique_ptr<VekSpiralThetaFunctionOfLength> theta);
  VekThetaSpiralEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                          std::unique_ptr<VekSpiralThetaFunctionOfLength> theta);
  static VekBasis2DCurveEvaluator* Read(VekOzmStream& stream, int version, const Data& data);

  const char* IsA() const override { return "VekThetaSpiralEvaluator"; }
  int IsAKindOf(const char* name) const override;
  long Eval(double s, double xy[2]) const override;
  long ComputeLength(double from, double to, double& length) const override;
  long EvalFirstDerivInt(double s, double xy[2]) const override;
  long EvalSecondDerivInt(double s, double xy[2]) const override;
  long EvalThirdDerivInt(double s, double xy[2]) const override;
  long ComputeAngle(double from, double to, double& angle) const override;
  using VekBasis2DCurveEvaluator::ComputeShifting;
  double ComputeShifting() const override;  // 0 for a straight end
  void ParameterScan(VekGeoFactory* factory, ParamType a, ParamType b, ParamType c) override;

  VekCivilCurveType GetCurveType() const { return theta_->GetCurveType(); }
  double GetLength() const { return theta_->GetLength(); }
  double GetStartCurvature() const { return theta_->GetStartCurvature(); }
  double GetEndCurvature() const { return theta_->GetEndCurvature(); }
  bool IsReverse() const { return theta_->IsReverse(); }
  bool IsDecreasing() const { return theta_->IsDecreasing(); }
  double ComputeTotalAngle() const;

  // The curve changes in place.
  void SetLength(double length);
  void SetStartCurvature(double curvature);
  void SetEndCurvature(double curvature);
  // By the names of the values of an element. RADIUS reads the end curvature, but is set as a radius.
  void SetParam(ParamType type, double value);
  double GetParam(ParamType type) const;
  void GetParamRange(ParamType type, double& low, double& high) const;

 protected:
  bool CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D* place,
                   const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const override;
  void DumpData(VekOzmOutput& out) const override;
  void StreamData(VekOzmStream& stream) const override;

 private:
  std::unique_ptr<VekSpiralThetaFunctionOfLength> theta_;  // never null
  VekSpiralPath path_;
};

// An unplaced transition between two curvatures; null for a type without a law.
std::unique_ptr<VekThetaSpiralEvaluator> VekNewThetaSpiralEvaluator(const VekTolerance& tolerance,
                                                                    VekSoftwareConfiguration* configuration,
                                                                    VekCivilCurveType type, double length,
                                                                    double startCurvature, double endCurvature,
                                                                    bool reverse);
// A placed one. From a line: a clothoid is then of its own kind where the configuration is old.
long VekCreateThetaSpiralEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                   VekCivilCurveType type, const VekMathTransformation2D& placement, double length,
                                   double endCurvature, VekBasis2DCurveEvaluator*& evaluator);
long VekCreateThetaSpiralEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                   VekCivilCurveType type, const VekMathTransformation2D& placement, double length,
                                   double startCurvature, double endCurvature, bool reverse,
                                   VekBasis2DCurveEvaluator*& evaluator);
