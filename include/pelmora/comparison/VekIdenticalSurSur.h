#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekMathTransformation2D;
class VekSurface;
class VekSurLimits;

// Reports whether two surfaces are one geometric surface, and how their parameters correspond.
class PELMORA_EXPORT VekIdenticalSurSur : public VekGeoOperator {
 public:
  explicit VekIdenticalSurSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetSurfaces(const VekSurface* first, const VekSurface* second) = 0;  // forgets limits and result
  // A part of each surface that must lie on the other one, too; null keeps the former. The next run uses them.
  virtual void SetLimits(const VekSurLimits* onFirst, const VekSurLimits* onSecond) = 0;
  virtual bool IsIdentical() = 0;
  virtual int GetOrientation() = 0;  // 1: the normals agree, -1: they are opposed, 0: not identical
  // From the parameters of the first surface to those of the second, and back. The operator owns both; they are valid
  // only for identical surfaces. The way back is null when there is none.
  virtual VekMathTransformation2D* GetTransformation2D(VekMathTransformation2D*& map) = 0;
  virtual VekMathTransformation2D* GetInverseTransformation2D(VekMathTransformation2D*& map) = 0;

  // Returns true when the kinds of the surfaces already show that the test can be left out.
  static uchar FilterSurfacesToTestTested(const VekSurface* first, const VekSurface* second);
};
