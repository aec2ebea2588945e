#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMGeoOperator.h"
#include "VekLists.h"

// The protected interface of VekIntersectionMultiSurface, whose header describes each operation.
class PELMORA_EXPORT VekIPGMIntersectionMultiSurface : public VekIPGMGeoOperator {
 public:
  virtual void SetPoints(const VekListPtrVekMathPoint* points) = 0;
  virtual void SetReservedOption(void* option) = 0;
  virtual void SetBoundMode(uchar on, int multiSurface) = 0;
  virtual void SetSingularPassingPoints(uchar first, uchar last) = 0;
  virtual void SetInitTolerance(const double& tolerance) = 0;
  virtual void SetExitTolerance(const double& tolerance) = 0;
  virtual void SetReservedFlag(uchar on) = 0;
  virtual void SetAllowExtrapolation(uchar nurbs, uchar offset) = 0;
  virtual void GetCurves(VekListPtrVekCurve* curves) = 0;
  virtual void GetEdgeCurves(VekListPtrVekEdgeCurve* curves) = 0;
};

inline constexpr GUID IID_VekIPGMIntersectionMultiSurface = VekMakeInterfaceId("VekIPGMIntersectionMultiSurface");
