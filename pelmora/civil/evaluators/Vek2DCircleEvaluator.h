/*
 * Declares a circle held as a centre, two directions and a radius, with the arc length as its
 * parameter. The evaluation methods work on these four values, which no method changes after
 * construction. Projection goes through GetMathCircle, which measures by angle, and is scaled back
 * to a length.
 */
#pragma once

#include "VekMathDirection2D.h"
#include "pelmora/civil/VekBasis2DCurveEvaluator.h"

// Enough for the declaration of GetMathCircle; code that calls it needs the full type.
class VekMathCircle;

// A circle by the length from the end of its first direction; it turns towards the second one. Without a domain until
// one is set.
class Vek2DCircleEvaluator : public VekBasis2DCurveEvaluator {
 public:
  // The directions have to be perpendicular, or s is no longer the true length along the curve.
  Vek2DCircleEvaluator(const Data& data, const VekMathPoint2D& centre, const VekMathDirection2D& first,
                       const VekMathDirection2D& second, double radius);
  Vek2DCircleEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                       const VekMathPoint2D& centre, const VekMathDirection2D& first, const VekMathDirection2D& second,
                       double radius);
  static VekBasis2DCurveEvaluator* Read(VekOzmStream& stream, int version, const Data& data);
  const VekMathPoint2D& GetCenter() const { return centre_; }
  double GetRadius() const { return radius_; }

  const char* IsA() const override { return "Vek2DCircleEvaluator"; }
  long Eval(double s, double xy[2]) const override;
  long ComputeLength(double from, double to, double& length) const override;
  long EvalFirstDerivInt(double s, double xy[2]) const override;
  long EvalSecondDerivInt(double s, double xy[2]) const override;
  long EvalThirdDerivInt(double s, double xy[2]) const override;
  long ComputeAngle(double from, double to, double& angle) const override;
  VekGeometry* CreateGeometry(const VekCivilCurveEvaluatorImp* civil, VekSoftwareConfiguration* configuration,
                              VekSurface* plane) const override;
  virtual void ParamOfPoint(const VekMathPoint2D& point, double& s) const;  // of the nearest point, in one turn from 0
  // ParamOfPoint projects on what this returns, so an override changes both.
  virtual VekMathCircle GetMathCircle() const;                              // in the plane z = 0, by the angle

 protected:
  bool CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D* place,
                   const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const override;
  void DumpData(VekOzmOutput& out) const override;
  void StreamData(VekOzmStream& stream) const override;

 private:
  void Combine(double alongFirst, double alongSecond, double xy[2]) const;

  VekMathPoint2D centre_;
  // Their order sets the start and the sense: with (1, 0) and (0, 1) the curve runs
  // counterclockwise, with (1, 0) and (0, -1) clockwise.
  VekMathDirection2D first_, second_;
  // Divides the parameter in Eval and in the derivatives, so it must not be 0.
  double radius_;
};
