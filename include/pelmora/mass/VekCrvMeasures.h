#pragma once

#include "pelmora/mass/VekCurveMeasure.h"

enum VekBodyFromLengthOnWireMeasureType { VekMeasureArcLength = 0, VekMeasureTangentTurning = 1 };

// The length of a curve, or the angle that its tangent runs through, as a function of its parameter, and back.
class PELMORA_EXPORT VekCrvMeasures : public VekCurveMeasure {
 public:
  // Returns an operator that has not run; without a curve, reports a null fault and returns null.
  static VekCrvMeasures* Create(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                VekBodyFromLengthOnWireMeasureType type);
  ~VekCrvMeasures() override;

  void SetRelativeTolerance(double factor);  // tolerance: `factor` times half the resolution
  void SetCurve(const VekCurve* curve) { SetMeasuredCurve(curve); }
  int GetMeasureType() const { return type_; }

  double GetTotalCurveMeasure() const { return GetTotal(); }
  double GetMeasureFromCurveParam(double param, int order) const { return GetMeasure(param, order); }
  double GetCurveParamFromMeasure(double measure, int order) const { return GetParam(measure, order); }
  void GetCurveParamFromMeasure(double measure, int maxOrder, double* values) const {
    GetParams(measure, maxOrder, values);
  }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  static VekCrvMeasures* Read(VekOzmStream& stream);

 private:
  VekCrvMeasures(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                 VekBodyFromLengthOnWireMeasureType type);
  bool HasMeasureType() const override { return true; }
  const VekBodyFromLengthOnWireMeasureType type_;
};
