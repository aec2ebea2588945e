#pragma once

#include "VekMathBasisFunctionX.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekPCurve;
class VekSetOfPointsMapX;

// Measures how sharply two surfaces meet along two curves, one on each: the sine of the angle between their normals,
// minus a threshold. It is negative where the surfaces are tangent and positive where they cross.
//
// The variable runs from 0 to 1 along both curves at once: linearly between their bounds, or on the second curve as a
// mapping says. Only rotations about the direction of the curves are measured.
class PELMORA_EXPORT VekBiPCrvSmoothSharpFuncX : public VekMathBasisFunctionX {
 public:
  // `bounds`: the start and end on the first curve, then on the second. An end may be smaller than its start.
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
