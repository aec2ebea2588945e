/*
 * Abstract contract for fitting a canonical surface to a set of points, optionally from a starting
 * cylinder or cone.
 */
#pragma once

#include "VekIPGMOperator.h"

class VekMathPoint;
class VekMathVector;
class VekSurLimits;
class VekSurface;

// The protected interface of VekSetOfPointsToCanonic, whose header describes each operation.
class PELMORA_EXPORT VekIPGMSetOfPointsToCanonic : public VekIPGMOperator {
 public:
  virtual VekSurface* GetSurface(VekSurLimits& limits) const = 0;
  virtual unsigned IsCanonic() const = 0;
  virtual void SetFormToRecognize(unsigned form) = 0;
  virtual void SetInitialCylinder(const VekMathPoint& onAxis, const VekMathVector& direction, double radius) = 0;
  // Has the same parameter types as SetInitialCylinder, but the last number is an angle here and a
  // length there; the compiler cannot catch a mix-up.
  virtual void SetInitialCone(const VekMathPoint& apex, const VekMathVector& direction, double halfAngle) = 0;
};

inline constexpr GUID IID_VekIPGMSetOfPointsToCanonic = VekMakeInterfaceId("VekIPGMSetOfPointsToCanonic");
