#pragma once

#include "pelmora/mass/VekCurveMeasure.h"

// Computes the length of a curve as a function of its parameter, and the parameter as a function of the length. Created
// by VekCreateVekCrvLengths (pelmora/factories/MassFactories.h).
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
  // `order`: 0 returns the length (or parameter); 1 to 3 return its derivative with respect to the other.
  double GetLengthFromCurveParam(double param, int order) const { return GetMeasure(param, order); }
  double GetCurveParamFromLength(double length, int order) const { return GetParam(length, order); }
  void GetCurveParamFromLength(double length, int maxOrder, double* values) const {
    GetParams(length, maxOrder, values);
  }
  void Compress() {}  // no effect

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  static VekCrvLengths* Read(VekOzmStream& stream);
};
