#pragma once

#include <memory>

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCurve;
class VekCurveToCanonic;
class VekPCurve;

// Recognises curves for callers who need only the result. VekCurveToCanonic does the work; see there. Created by
// VekCreateConvertCurveToCanonic (pelmora/factories/RecognitionFactories.h).
class PELMORA_EXPORT VekConvertCurveToCanonic : public VekGeoOperator {
 public:
  VekConvertCurveToCanonic(VekGeoFactory* factory, std::unique_ptr<VekCurveToCanonic> conversion);
  ~VekConvertCurveToCanonic() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  int Run() override;
  virtual VekCurve* GetResult(VekCrvLimits& limits);
  virtual VekPCurve* GetPResult(int& orientation, VekCrvLimits& limits);
  virtual void SetRecognitionMode(unsigned char mode);
  virtual void SetTolerance(double tolerance);

 private:
  std::unique_ptr<VekCurveToCanonic> conversion_;  // null: every call is a null fault
};
