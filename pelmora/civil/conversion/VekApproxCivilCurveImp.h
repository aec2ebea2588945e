/*
 * Declares the operator that converts one civil curve element to a curve on a plane. It reads the
 * element through a plain pointer, whether the element is borrowed or owned, and keeps its outcome
 * in the base class, from which the getters and checks take it.
 */
#pragma once

#include "VekCivilCurveMaker.h"
#include "VekMathInterval.h"
#include "pelmora/civil/VekApproxCivilCurve.h"
#include "pelmora/civil/VekCivilCurveEvaluatorImp.h"

class VekApproxCivilCurveImp : public VekCivilCurveMaker<VekApproxCivilCurve, "VekApproxCivilCurveImp"> {
 public:
  // Over the interval. The element is borrowed, or with `owned` the operator's.
  VekApproxCivilCurveImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                         const VekCivilCurveEvaluatorImp* element, const VekMathInterval& interval, VekSurface* plane,
                         std::unique_ptr<const VekCivilCurveEvaluatorImp> owned = nullptr)
      : VekCivilCurveMaker(factory, configuration, plane),
        owned_(std::move(owned)),
        element_(element),
        interval_(interval) {}

  long GetRunStatus() const override { return GetStatusCode(); }
  long IsAPoint(bool& isPoint) const override;
  long GetPoint(VekMathPoint2D& point) const override;
  long GetCurve(VekCurve*& curve) override;

  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0

 private:
  // The evaluator gives the shape and the data gives the type; Compute needs both and returns
  // BadInput without them.
  bool HasElement() const { return element_ && element_->GetEvaluatorImp() && element_->GetCivilDataImp(); }
  Status Compute();

  // Keeps an owned element alive and is not read otherwise. When it is empty, the caller must keep
  // the element alive as long as the operator uses it.
  std::unique_ptr<const VekCivilCurveEvaluatorImp> owned_;
  const VekCivilCurveEvaluatorImp* element_;
  VekMathInterval interval_;
};
