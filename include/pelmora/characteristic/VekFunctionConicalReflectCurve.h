#pragma once

#include "VekMathImplicitSystem.h"
#include "VekMathNormal.h"

class VekMathFunctionXY;

// The equation N * (E - S) = |E - S| cos(angle) for a march: the unit normal N of a surface S(u, v) makes an angle with
// the line of sight to an eye E.
//
// With an offset, S is the surface at that distance from the given one, and N the normal of the given one: so a march
// goes on where the offset has folds.
//
// Borrows the coordinate functions.
class PELMORA_EXPORT VekFunctionConicalReflectCurve : public VekMathImplicitSystem {
 public:
  // The domain is uMin, uMax, vMin, vMax.
  VekFunctionConicalReflectCurve(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* const xyz[3],
                                 const double eye[3], double angle, const double domain[4],
                                 const VekTolerance& tolerance, double offset = 0);

  using VekMathImplicitSystem::Eval;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }
  // As in VekFunctionReflectCurve.
  int GetSideSign(const double* x, const double* along);

 private:
  const VekMathFunctionXY* xyz_[3];
  VekMathNormal normal_;
  double eye_[3];
  const double cosine_, offset_;
};
