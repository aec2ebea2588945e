/*
 * Exposes a surface approximation operator through the VekIPGMFrFApproxSurface interface. The
 * methods here hold no numerical work: they pass their arguments in the same order to the
 * like-named member of the operator class Op through the inherited To, and hand back whatever it
 * returns. The class declares no fields, so settings and results live behind To.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMFrFApproxSurface.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"

class VekIPGMFrFApproxSurfaceImpl
    : public VekForwarding<VekIPGMFrFApproxSurfaceImpl, VekIPGMFrFApproxSurface, IID_VekIPGMFrFApproxSurface,
                           VekFrFApproxSurface, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetMaxDegree(int u, int v, bool minimizeArcs) override { To(&Op::SetMaxDegree, u, v, minimizeArcs); }
  void SetMaxNbPatches(int u, int v) override { To(&Op::SetMaxNbPatches, u, v); }
  void SetInternalMinLength(double length) override { To(&Op::SetInternalMinLength, length); }
  VekNurbsSurface* GetResult() override { return To(&Op::GetResult); }
  double GetDeviation() override { return To(&Op::GetDeviation); }
  /* The two arrays travel by reference in u, v order. Both have the same type, so swapping them
     would still compile. */
  void SetPreferenceCuts(const VekRawColldouble& u, const VekRawColldouble& v) override {
    To(&Op::SetPreferenceCuts, u, v);
  }
  void SetMandatoryCuts(const VekRawColldouble& u, const VekRawColldouble& v) override {
    To(&Op::SetMandatoryCuts, u, v);
  }
  void SetIsoParamOfSecondApprox(int which) override { To(&Op::SetIsoParamOfSecondApprox, which); }
  void SetMinDegree(int u, int v) override { To(&Op::SetMinDegree, u, v); }
  void SetOrderIfOneArc(int u, int v) override { To(&Op::SetOrderIfOneArc, u, v); }
  void SetInternalContinuity(int u, int v) override { To(&Op::SetInternalContinuity, u, v); }
  void SetDoubleInsertion() override { To(&Op::SetDoubleInsertion); }
  void SetC0Knots() override { To(&Op::SetC0Knots); }
  /* Both counts come back through the references, so To must pass them on as references and not as
     copies. */
  void GetNumberOfDoubleInsertions(int& u, int& v) override { To(&Op::GetNumberOfDoubleInsertions, u, v); }
  void SetMaxUsefulDeviation(double deviation) override { To(&Op::SetMaxUsefulDeviation, deviation); }
  int GetToleranceDiagnostic() override { return To(&Op::GetToleranceDiagnostic); }
};
