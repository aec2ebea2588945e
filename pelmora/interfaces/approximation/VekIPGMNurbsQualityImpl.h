/*
 * Exposes the NURBS quality operator, with its checks, corrections and result queries, through
 * VekIPGMNurbsQuality. Most methods pass straight through To, but two queries change the shape of
 * the call: the operator answers through a reference argument, while the interface returns the
 * answer by value.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMNurbsQuality.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/approximation/VekNurbsQuality.h"

class VekIPGMNurbsQualityImpl : public VekForwarding<VekIPGMNurbsQualityImpl, VekIPGMNurbsQuality,
                                                     IID_VekIPGMNurbsQuality, VekNurbsQuality, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void AddDiagnosticTypeToCheck(VekGeometricalNurbsDiagnosticType type, VekGeometricalNurbsDiagnosticSeverity severity,
                                double value, VekGeometricalNurbsDiagnosticCheckMode mode) override {
    To(&Op::AddDiagnosticTypeToCheck, type, severity, value, mode);
  }
  void SetSubdivisionDepth(int depth) override { To(&Op::SetSubdivisionDepth, depth); }
  int RunCheck() override { return To(&Op::RunCheck); }
  int GetNbErrors() const override { return To(&Op::GetNbErrors); }
  int GetNbWarnings() const override { return To(&Op::GetNbWarnings); }
  int GetError(int i, VekGeometricalNurbsDiagnosticType& type) const override { return To(&Op::GetError, i, type); }
  int GetWarning(int i, VekGeometricalNurbsDiagnosticType& type) const override { return To(&Op::GetWarning, i, type); }
  int AddTypeToCorrect(VekGeometricalNurbsDiagnosticType type) override { return To(&Op::AddTypeToCorrect, type); }
  /* The operator writes its answer into the local variable, which starts at -1. The caller
     therefore gets -1 whenever the call leaves it untouched, and anything To itself returns is
     dropped. */
  int GetCorrectionDiagnostic(VekGeometricalNurbsDiagnosticType type) const override {
    int diagnostic = -1;
    To(&Op::GetCorrectionDiagnostic, type, diagnostic);
    return diagnostic;
  }
  int RunCorrection() override { return To(&Op::RunCorrection); }
  VekFrFNurbsBipar* GetNewBipare() override { return To(&Op::GetNewBipare); }
  VekFrFNurbsMultiForm* GetNewMultiForm() override { return To(&Op::GetNewMultiForm); }
  const VekRawCollint* GetINumOfDegeneratedArcsOrPatchs(int direction) const override {
    return To(&Op::GetINumOfDegeneratedArcsOrPatchs, direction);
  }
  /* Turns an output argument into a return value in the same way, but with 0 as the answer when
     nothing is written. */
  int GetPointingInfo() const override {
    int borders = 0;
    To(&Op::GetPointingInfo, borders);
    return borders;
  }
};
