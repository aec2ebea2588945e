#pragma once

#include "pelmora/mass/VekCurveMeasure.h"

// The length of a curve as a function of its parameter, and back.
class PELMORA_EXPORT VekCrvLengths : public VekCurveMeasure {
 public:
  explicit VekCrvLengths(const VekCurve* curve) : VekCrvLengths(nullptr, curve) {}
  VekCrvLengths(VekSoftwareConfiguration* configuration, const VekCurve* curve);
  ~VekCrvLengths() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetTolerance(double tolerance) { tolerance_ = 0.5 * tolerance; }
  void SetOtherCurve(const VekCurve* curve) { SetMeasuredCurve(curve); }

  double GetCurveLength() const { return GetTotal(); }
  // `order`: 0 for the length or the parameter, up to 3 for its derivative by the other one.
  double GetLengthFromCurveParam(double param, int order) const { return GetMeasure(param, order); }
  double GetCurveParamFromLength(double length, int order) const { return GetParam(length, order); }
  void GetCurveParamFromLength(double length, int maxOrder, double* values) const {
    GetParams(length, maxOrder, values);
  }
  void Compress() {}  // nothing is kept in reserve

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  static VekCrvLengths* Read(VekOzmStream& stream);
};
