#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekMathTransformation2D;
class VekSurface;
class VekSurLimits;

// Finds out whether two surfaces are parts of the same geometric surface, and how their parameters correspond. Created
// by VekCreateIdentical (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekIdenticalSurSur : public VekGeoOperator {
 public:
  explicit VekIdenticalSurSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetSurfaces(const VekSurface* first, const VekSurface* second) = 0;  // deletes the limits and the result
  // Sets a part of each surface that must also lie on the other one, for the next run; null keeps the former.
  virtual void SetLimits(const VekSurLimits* onFirst, const VekSurLimits* onSecond) = 0;
  virtual bool IsIdentical() = 0;
  virtual int GetOrientation() = 0;  // 1: the normals point the same way, -1: opposite ways, 0: not identical
  // Return the map from the parameters of the first surface to those of the second, and its inverse, which may be null.
  // The operator owns both; they are valid only for identical surfaces.
  virtual VekMathTransformation2D* GetTransformation2D(VekMathTransformation2D*& map) = 0;
  virtual VekMathTransformation2D* GetInverseTransformation2D(VekMathTransformation2D*& map) = 0;

  // Returns true when the test is unnecessary because surfaces of these kinds cannot be identical.
  static uchar FilterSurfacesToTestTested(const VekSurface* first, const VekSurface* second);
};
