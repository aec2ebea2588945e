/*
 * Runs the solution of one horizontal element as an operator that owns the data it is given. A run
 * that yields a curve passes those data on to the evaluator, so GetData looks in one place or the
 * other. Callers run the operator first, then read the status and the data, and take the evaluator
 * last.
 */
#pragma once

#include <memory>

#include "VekCivilHorizCurveDataImp.h"
#include "pelmora/civil/VekCivilCurveEvaluatorImp.h"
#include "pelmora/framework/VekGeoOperator.h"

// Solves a horizontal element and makes its curve, so that it can be recorded and replayed.
class VekComputeCivilCurve : public VekGeoOperator {
 public:
  enum Kind { CircleCircle, CircleCircleFixedLength, CircleParams, LineCircle, LineParams };  // each has an id

  VekComputeCivilCurve(Kind kind, std::unique_ptr<VekCivilHorizCurveDataImp> data);
  static VekOzmOperator* Load(Kind kind, VekOzmStream& stream);

  // S_OK, also for a point; 1 for values that describe no element; E_FAIL.
  long GetRunStatus() const { return runStatus_; }
  std::unique_ptr<VekCivilCurveEvaluatorImp> TakeEvaluator() { return std::move(result_); }  // null without one
  // Once TakeEvaluator has handed out a curve, both pointers are null and there is nothing left to
  // refer to. Read or copy the values before that call.
  const VekCivilHorizCurveDataImp& GetData() const { return result_ ? GetResultData(*result_) : *data_; }

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  using CheckParamValue = VekCivilCurveDef::CheckParamValue;
  // Holds a recorded output apart from the members, so that reading one leaves this operator's own
  // result as it is.
  struct Output {
    int runStatus, computeStatus;
    std::unique_ptr<VekCivilCurveEvaluatorImp> evaluator;
    VekMathPoint2D position;
  };
  static const VekCivilHorizCurveDataImp& GetResultData(const VekCivilCurveEvaluatorImp& result) {
    // The cast relies on the constructor, which accepts horizontal data only.
    return static_cast<const VekCivilHorizCurveDataImp&>(*result.GetCivilDataImp());
  }
  bool HasPosition() const { return kind_ == CircleCircle || kind_ == CircleCircleFixedLength; }
  VekMathPoint2D GetPosition() const;
  Output ReadOutput(VekOzmStream& stream, int version) const;
  void MeasureRuns() const;

  Kind kind_;
  VekConfigurationRef configuration_;
  // Held by reference, so the tolerance must outlive the operator.
  const VekTolerance& tolerance_;
  std::unique_ptr<VekCivilHorizCurveDataImp> data_;  // null once the result has it
  std::unique_ptr<VekCivilCurveEvaluatorImp> result_;
  long runStatus_;
  // Issue until a run says otherwise, so that an operator that has not run does not pass for a
  // solved one.
  CheckParamValue computeStatus_ = VekCivilCurveDef::Issue;
};
