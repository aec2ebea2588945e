#pragma once

#include "VekMathPoint2D.h"

class VekOzmOutput;
class VekOzmStream;
class VekSoftwareConfiguration;
class VekTolerance;

// A transition given as y(x): from the origin along x to a circle of a radius. It borrows what it is made with.
class VekCivilCurveFunction {
 public:
  VekCivilCurveFunction(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance)
      : configuration_(configuration), tolerance_(&tolerance) {}
  virtual ~VekCivilCurveFunction() = default;

  virtual VekMathPoint2D EvalPoint(double x) const = 0;
  virtual VekMathVector2D EvalFirstDeriv(double x) const = 0;
  virtual VekMathVector2D EvalSecondDeriv(double x) const = 0;
  virtual VekMathVector2D EvalThirdDeriv(double x) const = 0;
  double GetRadiusOfCurvature(double x) const;  // VekMathInfinite where it is straight
  double GetLength(double from, double to) const;
  double GetSpeed(double x) const { return EvalFirstDeriv(x).Norm(); }
  double GetTangentAngle(double from, double to) const;  // in [0, 2 pi)
  // The distance between the x axis and the circle of the radius that touches on the left at x.
  double GetShifting(double x, double radius) const;

  // The transition to that radius: over a length for the cubic parabola, over an abscissa for the sine half-wave.
  virtual void SetParameters(double radius, double extent) = 0;

  virtual bool Compare(const VekCivilCurveFunction& other, VekOzmOutput* out) const = 0;
  virtual void Dump(VekOzmOutput& out) const = 0;
  virtual void Stream(VekOzmStream& stream) const = 0;

  const VekTolerance& GetTolerance() const { return *tolerance_; }

 private:
  VekSoftwareConfiguration* configuration_;
  const VekTolerance* tolerance_;
};
