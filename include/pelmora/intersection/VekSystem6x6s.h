/*
 * Keeps one offset evaluator for each of the three surfaces, so that surfaces and radii can be
 * exchanged between evaluations without building a new system.
 */
#pragma once

#include "pelmora/extension/VekOffsetNormalSystem.h"
#include "pelmora/intersection/VekOffsetMeetingSystem.h"

// The equations for the common point of three offset surfaces. Unknowns: u1, v1, u2, v2, u3, v3.
class PELMORA_EXPORT VekSystem6x6s : public VekOffsetMeetingSystem {
 public:
  VekSystem6x6s(VekSoftwareConfiguration* configuration, VekSurface* surface1, VekSurface* surface2,
                VekSurface* surface3, const double& radius1, const double& radius2, const double& radius3,
                short correctsNormal, const VekTolerance& tolerance);
  void Set(VekSurface* surface1, VekSurface* surface2, VekSurface* surface3);
  void SetRadius(double radius1, double radius2, double radius3);
  // The names count from 1 and the array from 0; the other two radii stay as they are.
  void SetRadius1(double radius) { surfaces_[0].SetRadius(radius); }
  void SetRadius2(double radius) { surfaces_[1].SetRadius(radius); }
  void SetRadius3(double radius) { surfaces_[2].SetRadius(radius); }

  // A null J requests the values alone, so both forms share one implementation.
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;

 protected:
  double Measure(const double* f) const override;

 private:
  // Const, so neither Set nor SetRadius can change it after construction, and objects of this
  // class cannot be assigned.
  const bool isSymmetric_;
  VekOffsetNormalSystem surfaces_[3];
};
