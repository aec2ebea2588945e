#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekLists.h"

class VekMathPoint;

// The protected interface of the operator that draws a straight line across a grid of surfaces.
class PELMORA_EXPORT VekIPGMPLineOnMultiSurface : public VekIPGMGeoOperator {
 public:
  virtual void GetPCurves(VekListPtrVekPCurve* pcurves) = 0;
  virtual void SetCreationFlag(unsigned char flag) = 0;
  virtual void SetEndPoints3D(const VekMathPoint& start, const VekMathPoint& end) = 0;
};

inline constexpr GUID IID_VekIPGMPLineOnMultiSurface = VekMakeInterfaceId("VekIPGMPLineOnMultiSurface");
