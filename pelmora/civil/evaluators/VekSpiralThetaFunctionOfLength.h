#pragma once

#include <memory>

#include "VekCivilCurveType.h"
#include "VekMathBasisFunctionX.h"

// The angle of the tangent along a transition, by its length: the curvature goes from one value to another by a law
// that depends on the kind of transition.
//
// The angle is 0 at the start. Curvatures are given as magnitudes; `reverse` puts the end on the other side. The curve
// turns to the left at its larger end: one that starts at the larger curvature is drawn turning to the right, and
// placed with the side in view.
class VekSpiralThetaFunctionOfLength : public VekMathBasisFunctionX {
 public:
  VekSpiralThetaFunctionOfLength(const VekTolerance& tolerance, VekCivilCurveType type, double length,
                                 double startCurvature, double endCurvature, bool reverse);

  static bool IsKnown(VekCivilCurveType type);  // Clothoide, Bloss, Cosinusoidal, Sinusoidal, Helmert

  const char* IsA() const override;  // by the kind
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override { return (options & VekEvalUpToThird) == 15; }
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  using VekMathFunctionX::EvalSecondDeriv;
  using VekMathFunctionX::EvalThirdDeriv;
  // All are 0 for a length that is none.
  double Eval(const double& s) const override;
  double EvalFirstDeriv(const double& s) const override;  // the curvature
  double EvalSecondDeriv(const double& s) const override;
  double EvalThirdDeriv(const double& s) const override;
  VekSpiralThetaFunctionOfLength* Duplicate() const override { return new VekSpiralThetaFunctionOfLength(*this); }

  VekCivilCurveType GetCurveType() const { return type_; }
  double GetLength() const { return length_; }
  double GetStartCurvature() const { return start_; }
  double GetEndCurvature() const { return end_; }
  bool IsReverse() const { return reverse_; }
  bool IsDecreasing() const { return start_ > end_; }
  void SetLength(double length) { length_ = length; }
  void SetStartCurvature(double curvature) { start_ = curvature; }
  void SetEndCurvature(double curvature) { end_ = curvature; }

  // The first `count` coefficients of the curvature as a series of (t - s) / unit.
  void ExpandCurvature(double s, double unit, int count, double* coefficients) const;

 private:
  struct Change {
    double from, by;
  };
  bool IsNone() const;
  Change GetChange() const;  // the signed curvature at the start, and what it gains up to the end

  VekCivilCurveType type_;
  double length_, start_, end_;
  bool reverse_;
};

// Null for a type without such a function.
std::unique_ptr<VekSpiralThetaFunctionOfLength> VekCreateThetaFunctionOfLength(const VekTolerance& tolerance,
                                                                               VekCivilCurveType type, double length,
                                                                               double startCurvature,
                                                                               double endCurvature, bool reverse);
std::unique_ptr<VekSpiralThetaFunctionOfLength> VekCreateThetaFunctionOfLength(const VekTolerance& tolerance,
                                                                               VekCivilCurveType type, double length,
                                                                               double endCurvature);  // from a line
