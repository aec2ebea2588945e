/*
 * Holds the input, the tolerances and the latest result of one curve recognition. Set the
 * accuracy, run the operator, then ask for the type and the evaluator. Before the first run the
 * status is already OK, so only the unknown type tells that nothing was found yet.
 */
#pragma once

#include <memory>

#include "VekCivilCurveDef.h"
#include "VekMathInterval.h"
#include "VekNamedOperator.h"
#include "pelmora/civil/VekCivilCurveEvaluatorImp.h"
#include "pelmora/civil/VekCivilCurveRecognizer.h"

class VekPCurve;

class VekCivilCurveRecognizerImpl : public VekNamedOperator<VekCivilCurveRecognizer, "VekCivilCurveRecognizerImpl"> {
 public:
  VekCivilCurveRecognizerImpl(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve);

  // Zero or a negative distance switches the accuracy check off.
  void SetTolerance(double distance) override { accuracy_ = distance; }
  long GetRunResult() const override { return status_ == VekCivilCurveDef::OK ? S_OK : E_FAIL; }
  long GetRecognizedType(VekCivilCurveType& type) const override;
  long GetEvaluator(Vek2DCurveEvaluator*& evaluator) const override;
  void VisualiseResult() override;

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0

 private:
  using Status = VekCivilCurveDef::VekCivilRunStatus;
  // A point of the curve with its first two derivatives by the parameter.
  struct Place {
    VekMathPoint2D point;
    VekMathVector2D d1, d2;
  };
  Place Eval(double t) const;
  Status Recognize();
  bool TryElement(VekCivilCurveType type, const Place& start, const VekMathVector2D& side, double length,
                  double radius);
  VekMathInterval GetRange() const;
  double GetDeviation(const VekMathInterval& range, int samples) const;  // of the curve from its element

  // Only a reference, so the tolerance object must outlive this operator.
  const VekTolerance& tolerance_;
  const VekPCurve* curve_;
  double accuracy_ = 0;  // 0: not checked

  Status status_ = VekCivilCurveDef::OK;
  VekCivilCurveType type_ = VekCivilCurve_Unknown;
  // Can be set while type_ is unknown, when the element missed the accuracy; test type_ too before
  // handing it out.
  std::unique_ptr<VekCivilCurveEvaluatorImp> result_;
};
