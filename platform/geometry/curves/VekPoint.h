#pragma once

#include "VekGeometry.h"
#include "VekMathPoint.h"

class VekSurface;
class VekSurParam;

// A point of a container. Points on curves and surfaces follow their carriers.
class PELMORA_EXPORT VekPoint : public VekGeometry {
 public:
  static constexpr unsigned kType = 0x4000002;
  int IsATypeOf(unsigned type) const override { return type == kType || VekGeometry::IsATypeOf(type); }

  virtual void GetCoord(VekMathPoint& point) const = 0;
  VekMathPoint GetMathPoint() const;
  // Its parameter on a surface; 0 when it does not lie there.
  virtual int GetSurParam(const VekSurface* surface, VekSurParam& param) const;
  void GetBoundingBox(VekMathBox& box) const override;

 protected:
  explicit VekPoint(VekGeoFactory* holder) : VekGeometry(holder) {}
};
