#pragma once

#include "VekMathBasisFunctionX.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekPCurve;
class VekSetOfPointsMapX;

// How sharply two surfaces meet along two curves, one on each: the sine of the angle between their normals, less a
// threshold. Negative where the surfaces are tangent, positive where they cross; the zeros are the frontiers between.
//
// The variable runs from 0 to 1 over both curves at once, either evenly over their bounds or, on the second one, as a
// mapping says. Only the turn about the direction of the curves counts.
class PELMORA_EXPORT VekBiPCrvSmoothSharpFuncX : public VekMathBasisFunctionX {
 public:
  // `bounds`: from and to on the first curve, then on the second. A range may run downwards.
  VekBiPCrvSmoothSharpFuncX(VekSoftwareConfiguration* configuration, const VekPCurve* const curves[2],
                            const double bounds[4], double threshold, const VekTolerance& tolerance);
  void SetBounds(const double bounds[4]);
  void SetParameter(double threshold) { threshold_ = threshold; }
  void SetExtraData(const VekSetOfPointsMapX* mapping) { mapping_ = mapping; }  // borrowed; null: none

  const char* IsA() const override { return "VekBiPCrvSmoothSharpFuncX"; }
  bool IsAKindOf(const char* name) const override;
  using VekMathFunctionX::Eval;
  double Eval(const double& t) const override;
  VekMathFunctionX* Duplicate() const override { return new VekBiPCrvSmoothSharpFuncX(*this); }

 private:
  VekConfigurationRef configuration_;
  const VekPCurve* curves_[2];
  double bounds_[2][2];
  double threshold_;
  const VekSetOfPointsMapX* mapping_ = nullptr;
};
