/*
 * Passes the calls declared here on to the wrapped VekBendOperator through Call and hands its
 * answers back unchanged. The class adds no fields, so the position among the curves and the
 * results are the operator's.
 */
#pragma once

#include "VekIPGMBendOperator.h"
#include "VekOperatorItfImplementation.h"
#include "pelmora/curve_tools/VekBendOperator.h"

class VekIPGMBendOperatorImpl
    : public VekIPGMOperatorImplementation<VekIPGMBendOperatorImpl, VekIPGMBendOperator, VekBendOperator> {
 public:
  using VekIPGMOperatorImplementation::VekIPGMOperatorImplementation;
  static const VekOzmItfMetaClass& VekIPGMBendOperator_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIPGMBendOperator_MetaClass(); }

  VekGeoOpTimer* GetTimer() override {
    return Call([](VekBendOperator& op) { return op.GetTimer(); });
  }
  /* Call hands the lambda a non-const operator even in a const method, so the operator's own
     method need not be const. */
  int GetStatus() const override {
    return Call([](VekBendOperator& op) { return op.GetStatus(); });
  }
  int GetFailureIndex(int* diagnostic) const override {
    return Call([&](VekBendOperator& op) { return op.GetFailureIndex(diagnostic); });
  }
  int GetNumberOfCurves() const override {
    return Call([](VekBendOperator& op) { return op.GetNumberOfCurves(); });
  }
  void BeginningCurve() override {
    Call([](VekBendOperator& op) { op.BeginningCurve(); });
  }
  bool NextCurve() override {
    return Call([](VekBendOperator& op) { return op.NextCurve(); });
  }
  /* Takes no index: which curve comes back depends on the operator's state, and BeginningCurve and
     NextCurve go to that same operator. */
  VekCurve* GetCurve() override {
    return Call([](VekBendOperator& op) { return op.GetCurve(); });
  }
  void GetCurveLimits(VekCrvLimits& limits) const override {
    Call([&](VekBendOperator& op) { op.GetCurveLimits(limits); });
  }
};
