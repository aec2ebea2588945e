/*
 * Passes calls on to the wrapped VekCombiViewPCrv, which offers two sequences, curves and points,
 * each with a count, a Beginning and a Next call of its own. The class adds no fields, so the
 * positions in both are the operator's.
 */
#pragma once

#include "VekIPGMCombiViewPCrv.h"
#include "VekOperatorItfImplementation.h"
#include "pelmora/curve_tools/VekCombiViewPCrv.h"

class VekIPGMCombiViewPCrvImpl
    : public VekIPGMOperatorImplementation<VekIPGMCombiViewPCrvImpl, VekIPGMCombiViewPCrv, VekCombiViewPCrv> {
 public:
  using VekIPGMOperatorImplementation::VekIPGMOperatorImplementation;
  static const VekOzmItfMetaClass& VekIPGMCombiViewPCrv_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIPGMCombiViewPCrv_MetaClass(); }

  void SetLimits(const VekPCurve* pcurve, const VekCrvLimits& limits) override {
    Call([&](VekCombiViewPCrv& op) { op.SetLimits(pcurve, limits); });
  }
  int GetNumberOfCurves() const override {
    return Call([](VekCombiViewPCrv& op) { return op.GetNumberOfCurves(); });
  }
  void BeginningCurve() override {
    Call([](VekCombiViewPCrv& op) { op.BeginningCurve(); });
  }
  bool NextCurve() override {
    return Call([](VekCombiViewPCrv& op) { return op.NextCurve(); });
  }
  /* Answers in two ways: the curve as the return value and the limits through the reference, which
     the lambda captures so that the operator works on the caller's object. */
  VekPCurve* GetPCurve(VekCrvLimits& limits) const override {
    return Call([&](VekCombiViewPCrv& op) { return op.GetPCurve(limits); });
  }
  int GetNumberOfPoints() const override {
    return Call([](VekCombiViewPCrv& op) { return op.GetNumberOfPoints(); });
  }
  void BeginningPoint() override {
    Call([](VekCombiViewPCrv& op) { op.BeginningPoint(); });
  }
  bool NextPoint() override {
    return Call([](VekCombiViewPCrv& op) { return op.NextPoint(); });
  }
  /* Not const, unlike GetPCurve, though both reach the operator in the same way. */
  VekPointOnSurface* GetPoint() override {
    return Call([](VekCombiViewPCrv& op) { return op.GetPoint(); });
  }
};
