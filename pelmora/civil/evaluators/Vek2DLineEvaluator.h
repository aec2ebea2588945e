/*
 * Declares an unlimited straight line held as an origin and a direction, with a signed length as
 * its parameter. The domain sits in the base class and does not restrict Eval; it matters when
 * geometry is made from the line. Neither field changes after construction.
 */
#pragma once

#include "VekMathDirection2D.h"
#include "pelmora/civil/VekBasis2DCurveEvaluator.h"

// A straight line by the length from its origin. Without a domain until one is set.
class Vek2DLineEvaluator : public VekBasis2DCurveEvaluator {
 public:
  // Sets no domain, so CreateGeometry depends on one being set later to give a piece with proper
  // ends.
  Vek2DLineEvaluator(const Data& data, const VekMathPoint2D& origin, const VekMathDirection2D& direction);
  Vek2DLineEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                     const VekMathPoint2D& origin, const VekMathDirection2D& direction);
  static VekBasis2DCurveEvaluator* Read(VekOzmStream& stream, int version, const Data& data);
  const VekMathPoint2D& GetOrigin() const { return origin_; }
  const VekMathDirection2D& GetDirection() const { return direction_; }

  const char* IsA() const override { return "Vek2DLineEvaluator"; }
  long Eval(double t, double xy[2]) const override;
  long ComputeLength(double from, double to, double& length) const override;
  long EvalFirstDerivInt(double t, double xy[2]) const override;
  long EvalSecondDerivInt(double t, double xy[2]) const override;
  long EvalThirdDerivInt(double t, double xy[2]) const override;
  // Gives 0 for any range.
  long ComputeAngle(double from, double to, double& angle) const override;
  VekGeometry* CreateGeometry(const VekCivilCurveEvaluatorImp* civil, VekSoftwareConfiguration* configuration,
                              VekSurface* plane) const override;

 protected:
  bool CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D* place,
                   const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const override;
  void DumpData(VekOzmOutput& out) const override;
  void StreamData(VekOzmStream& stream) const override;

 private:
  // The place at parameter 0; moving it along the line shifts the parameter of each point.
  VekMathPoint2D origin_;
  VekMathDirection2D direction_;
};
