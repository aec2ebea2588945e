#pragma once

#include "pelmora/mass/VekCurveMeasure.h"

enum VekBodyFromLengthOnWireMeasureType { VekMeasureArcLength = 0, VekMeasureTangentTurning = 1 };

// Converts between the parameter of a curve and its length, or the angle by which its tangent turns.
class PELMORA_EXPORT VekCrvMeasures : public VekCurveMeasure {
 public:
  // Returns an operator that has not run. A null curve is reported (VekOzmnull), and the result is null.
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
