/*
 * Forwards the settings and results of a curve approximation to the wrapped VekFrFApproxCurve.
 * Setters go straight to the operator and nothing is stored or checked here. As To takes the
 * address of a method, the names used here must have no overloads in the operator.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMFrFApproxCurve.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/approximation/VekFrFApproxCurve.h"

class VekIPGMFrFApproxCurveImpl
    : public VekForwarding<VekIPGMFrFApproxCurveImpl, VekIPGMFrFApproxCurve, IID_VekIPGMFrFApproxCurve,
                           VekFrFApproxCurve, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  /* To compares int with int and bool with bool; if the operator took the degree as a double, this
     line would not compile. */
  void SetMaximumDegree(int degree, bool minimizeArcs) override { To(&Op::SetMaximumDegree, degree, minimizeArcs); }
  void SetMaximumNumberOfSegments(int arcs) override { To(&Op::SetMaximumNumberOfSegments, arcs); }
  void SetInternalMinLength(double length) override { To(&Op::SetInternalMinLength, length); }
  VekCurve* GetCurve() override { return To(&Op::GetCurve); }
  double GetDeviation() override { return To(&Op::GetDeviation); }
  void SetPreferenceCuts(const VekRawColldouble& parameters) override { To(&Op::SetPreferenceCuts, parameters); }
  void SetFirstRankPreferenceCuts(const VekRawColldouble& parameters) override {
    To(&Op::SetFirstRankPreferenceCuts, parameters);
  }
  void SetSideContinuities(int left, int right) override { To(&Op::SetSideContinuities, left, right); }
  /* A call of its own on the operator, not SetSideContinuities with the value given twice. */
  void SetSideContinuity(int both) override { To(&Op::SetSideContinuity, both); }
  void SetInternalContinuity(int order) override { To(&Op::SetInternalContinuity, order); }
  /* The const before the star counts: To strips const from the pointer, not from what it points
     to, so the operator must take a pointer to const as well. */
  void SetKnotVector(const VekKnotVector* knots, int keepMultiplicities) override {
    To(&Op::SetKnotVector, knots, keepMultiplicities);
  }
  void SetMinDegree(int degree) override { To(&Op::SetMinDegree, degree); }
  void SetToleranceIn3D() override { To(&Op::SetToleranceIn3D); }
  void SetDoubleInsertion() override { To(&Op::SetDoubleInsertion); }
  void SetC0Knots() override { To(&Op::SetC0Knots); }
};
