/*
 * Abstract contract for an operator that takes two surfaces and curve limits and hands its results
 * out one by one. NextCurve steps through them, and no count or rewind is declared here, so a
 * caller reads GetPCurve, GetCurve and GetOrientation as it goes.
 */
#pragma once

#include "VekIPGMGeoOperator.h"

class VekCrvLimits;
class VekCurve;
class VekPCurve;
class VekSurface;

// The protected interface of VekCanonicalProjectionCrvSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMCanonicalProjectionCrvSur : public VekIPGMGeoOperator {
 public:
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetSupports(VekSurface* first, VekSurface* second) = 0;
  virtual bool NextCurve() = 0;
  virtual VekPCurve* GetPCurve() = 0;
  virtual VekCurve* GetCurve() = 0;
  virtual int GetOrientation() = 0;
};

inline constexpr GUID IID_VekIPGMCanonicalProjectionCrvSur = VekMakeInterfaceId("VekIPGMCanonicalProjectionCrvSur");
