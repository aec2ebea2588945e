/*
 * Abstract contract for replacing a surface by a canonical one. The Search calls select or start
 * the individual searches, GetSurface hands out the surface with its limits, and CheckResult
 * reports on it.
 */
#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekIsoParameter.h"
#include "VekLists.h"

class VekMathTransformation2D;
class VekSurLimits;
class VekSurface;

// The protected interface of VekSurfaceToCanonic, whose header describes each operation.
class PELMORA_EXPORT VekIPGMSurfaceToCanonic : public VekIPGMGeoOperator {
 public:
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  virtual void SetListOfLimits(const VekListPtrVekSurLimits& limits) = 0;
  virtual void SetBilinearMapping() = 0;
  virtual void SetCylinderRecognition() = 0;
  virtual void SearchIsoCylinder() = 0;
  virtual void SearchIsoCone() = 0;
  virtual void SearchIsoPlane() = 0;
  virtual void SearchIsoSphere() = 0;
  virtual void SearchPlane() = 0;
  virtual void SearchNoIsoCylinder() = 0;
  virtual void SearchNoIsoTore() = 0;
  virtual void SearchCylinder() = 0;
  virtual void SearchTorus() = 0;
  virtual VekSurface* GetSurface(VekSurLimits& limits) = 0;
  // The bool tells whether a mapping exists; the transformation is worth reading just when it is
  // true.
  virtual bool GetBilinearMappingToCanonic(VekMathTransformation2D& map) const = 0;
  virtual VekIsoParameter GetRuleDirection() const = 0;
  // Takes a request and returns an int, and may change the operator; GetRuleDirection is the const
  // query.
  virtual int SearchRuleDirection(int request) = 0;
  virtual int CheckResult() = 0;
  // Also delivers the largest gap, for callers that need the measure and not just the status.
  virtual int CheckResult(double& maxGap) = 0;
};

inline constexpr GUID IID_VekIPGMSurfaceToCanonic = VekMakeInterfaceId("VekIPGMSurfaceToCanonic");
