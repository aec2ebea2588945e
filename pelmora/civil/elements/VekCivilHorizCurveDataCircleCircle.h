#pragma once

#include <memory>

#include "VekCivilHorizCurveDataCircle.h"

class VekBasis2DCurveEvaluator;

// A transition between two circles in place: one inside the other, which both turn to one side, or apart, for a curve
// that turns to one side and then to the other. The RADIUS is the smaller one.
//
// Clothoids of older configurations are parts of one that starts straight: their domain and LENGTH count from there,
// and the names of their classes end in "Clothoide".
class VekCivilHorizCurveDataCircleCircle : public VekCivilHorizCurveDataCircle {
 public:
  VekCivilHorizCurveDataCircleCircle(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                     VekCivilCurveType type, const Circle& first, const VekMathPoint2D& centre2,
                                     double radius2)
      : VekCivilHorizCurveDataCircleCircle(configuration, tolerance, type, first, centre2, radius2, -1) {}
  static VekCivilHorizCurveDataImp* Read(const Record& record);

  const char* IsA() const override;
  int IsAKindOf(const char* name) const override;
  VekCivilHorizCurveDataImp* Clone() const override { return new VekCivilHorizCurveDataCircleCircle(*this); }
  CheckParamValue Run() override;
  long CreateEvaluator(VekBasis2DCurveEvaluator*& evaluator) const override;
  bool GetInputData_Circle(bool first, VekMathPoint2D& centre, double& radius, int& orientation) const override;
  bool IsBetweenCircles() const override { return true; }
  bool IsRadiusAtStart() const override { return GetFirst().radius < radius2_; }
  bool CountsFromInflection() const override;
  bool AreInputsInStandardOrder() const { return GetFirst().radius > radius2_; }
  void Visualize(VekGeoFactory* factory, const VekSurface* plane) const override;

 protected:
  VekCivilHorizCurveDataCircleCircle(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                     VekCivilCurveType type, const Circle& first, const VekMathPoint2D& centre2,
                                     double radius2, int transition)
      : VekCivilHorizCurveDataCircle(configuration, tolerance, type, {}, first, transition),
        centre2_(centre2),
        radius2_(radius2) {}

  // The curve of a length in its own frame, where it is on the domain, and what it is at both ends.
  struct Curve {
    std::unique_ptr<VekBasis2DCurveEvaluator> evaluator;
    double start, end;
    bool turnsLeft;  // at the start
    VekMathPoint2D startPoint, startCentre, endCentre;
    VekMathVector2D startTangent;
  };
  Curve MakeCurve(double length) const;
  CheckParamValue StoreCurve(double length);
  double GetTransitionLength() const { return GetMaxDomain() - GetMinDomain(); }
  double GetRadius2() const { return radius2_; }
  struct Circles {
    Circle first;
    VekMathPoint2D centre2;
    double radius2;
  };
  static Circles ReadCircles(const Record& record);
  virtual VekMathPoint2D GetCentre2() const { return centre2_; }

  CheckParamValue CheckParamsInput() const override { return VekCivilCurveDef::IsOK; }
  CheckParamValue Solve() override;
  short GetNumberExpectedParams() const override { return 3; }
  bool GetPositionInt(Frame& frame) const override;
  void StreamInputs(VekOzmStream& stream) const override;
  void DumpData(VekOzmOutput& out) const override;

 private:
  double GetGap() const;  // by which the circles are too far from touching

  VekMathPoint2D centre2_;
  double radius2_;
};

// From a point of the first circle over a length; the centre of the second circle follows.
class VekCivilHorizCurveDataCircleCircleFixedLength : public VekCivilHorizCurveDataCircleCircle {
 public:
  VekCivilHorizCurveDataCircleCircleFixedLength(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                                VekCivilCurveType type, const Circle& first,
                                                const VekMathPoint2D& start, double radius2, int transition,
                                                double length)
      : VekCivilHorizCurveDataCircleCircle(configuration, tolerance, type, first, {}, radius2, transition),
        start_(start),
        length_(length) {}
  static VekCivilHorizCurveDataImp* Read(const Record& record);

  const char* IsA() const override;
  VekCivilHorizCurveDataImp* Clone() const override { return new VekCivilHorizCurveDataCircleCircleFixedLength(*this); }
  CheckParamValue Run() override;
  void Visualize(VekGeoFactory* factory, const VekSurface* plane) const override;

 protected:
  CheckParamValue Solve() override;
  bool GetPositionInt(Frame& frame) const override;
  VekMathPoint2D GetCentre2() const override;
  void StreamInputs(VekOzmStream& stream) const override;
  void DumpData(VekOzmOutput& out) const override;

 private:
  VekMathPoint2D start_;
  double length_;
};
