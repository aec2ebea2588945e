#pragma once

#include "VekCivilHorizCurveDataImp.h"

// Transitions that start on a circle, with its curvature.
class VekCivilHorizCurveDataCircle : public VekCivilHorizCurveDataImp {
 public:
  struct Circle {
    VekMathPoint2D centre;
    double radius;
    VekCivilInput_ClockOrientation orientation;  // in which the curve runs on it
  };
  int IsAKindOf(const char* name) const override;
  bool StartsOnCircle() const override { return true; }
  // Whether the curve ends turning to the other side than it starts to.
  bool IsReverse() const { return transition_ == 1; }

 protected:
  VekCivilHorizCurveDataCircle(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                               VekCivilCurveType type, const VekCivilHorizParamSet& inputs, const Circle& first,
                               int transition)
      : VekCivilHorizCurveDataImp(configuration, tolerance, type, inputs), first_(first), transition_(transition) {}

  const Circle& GetFirst() const { return first_; }
  int GetTransition() const { return transition_; }  // 0 to the same side, 1 reverse, else not known
  void SetTransition(int transition) { transition_ = transition; }
  // The frame of a curve that starts at a point of the first circle; `turnsLeft` gives its side in its own frame.
  Frame GetFrameOnFirst(const VekMathPoint2D& start, bool turnsLeft) const;

  static Circle ReadCircle(const Record& record);
  static void WriteCircle(VekOzmStream& stream, const Circle& circle);
  static void DumpCircle(VekOzmOutput& out, const char* name, const Circle& circle);

 private:
  Circle first_;
  int transition_;
};

// From a point on the circle, by two of the values at the end. The shifting is no result.
class VekCivilHorizCurveDataCircleParams : public VekCivilHorizCurveDataCircle {
 public:
  VekCivilHorizCurveDataCircleParams(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                     VekCivilCurveType type, const VekCivilHorizParamSet& inputs, int transition,
                                     const Circle& circle, const VekMathPoint2D& start)
      : VekCivilHorizCurveDataCircle(configuration, tolerance, type, inputs, circle, transition), start_(start) {}
  static VekCivilHorizCurveDataImp* Read(const Record& record);

  const char* IsA() const override { return "VekCivilHorizCurveDataCircleParams"; }
  VekCivilHorizCurveDataImp* Clone() const override { return new VekCivilHorizCurveDataCircleParams(*this); }
  long CreateEvaluator(VekBasis2DCurveEvaluator*& evaluator) const override;
  bool GetInputData_Circle(bool first, VekMathPoint2D& centre, double& radius, int& orientation) const override;
  void Visualize(VekGeoFactory* factory, const VekSurface* plane) const override;

 protected:
  CheckParamValue Solve() override;
  bool GetPositionInt(Frame& frame) const override;
  bool AllowNegativeParameter_SHIFT() const override { return true; }
  short GetNumberExpectedParams() const override { return 3; }
  void StreamInputs(VekOzmStream& stream) const override;
  void DumpData(VekOzmOutput& out) const override;

 private:
  double ComputeShiftingOf(double length, double endCurvature) const;
  bool SolveLengthAndCurvature(double& length, double& curvature) const;  // signed: positive to the side of the start

  VekMathPoint2D start_;
};
