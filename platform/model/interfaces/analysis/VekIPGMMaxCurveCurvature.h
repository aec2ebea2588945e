#pragma once

#include "VekIPGMGeoOperator.h"

class VekCrvParam;

// The protected interface of VekMaxCurveCurvature, whose header describes each operation.
class PELMORA_EXPORT VekIPGMMaxCurveCurvature : public VekIPGMGeoOperator {
 public:
  virtual double GetMaxCurvature() const = 0;
  virtual void GetMaxCurvatureParam(VekCrvParam& param) const = 0;
};

inline constexpr GUID IID_VekIPGMMaxCurveCurvature = VekMakeInterfaceId("VekIPGMMaxCurveCurvature");
