#pragma once

#include "VekOzmOperator.h"

class VekMathSetOfPoints;
class VekMathVector;
class VekSurLimits;

// Projects many points on one surface along one direction. Created by VekCreateProjectionInDirectionPtSur
// (pelmora/factories/DistanceFactories.h).
class PELMORA_EXPORT VekProjectionInDirectionPtSur : public VekOzmOperator {
 public:
  explicit VekProjectionInDirectionPtSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetDirection(const VekMathVector& direction) = 0;  // of any length; a zero vector stands for x
  virtual void SetPoints(const VekMathSetOfPoints& points) = 0;   // copied
  virtual void SetLimits(const VekSurLimits& limits) = 0;
  // Points and projections count from 0. The nearest projection of a point comes first.
  virtual int GetNumberOfPoints(int point) = 0;
  // `u`, `v`: the place on the surface; `w`: its distance from the point, negative against the direction.
  virtual void GetPointOnLocalAxis(double& u, double& v, double& w, int point, int projection) = 0;
};
