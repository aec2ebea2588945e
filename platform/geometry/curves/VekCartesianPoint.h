#pragma once

#include "VekPoint.h"

// A point given by its coordinates.
class PELMORA_EXPORT VekCartesianPoint : public VekPoint {
 public:
  static constexpr unsigned kType = 0x4100003;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPoint::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekCartesianPoint"; }
  VekCartesianPoint(VekGeoFactory* holder, const VekMathPoint& point);

  void GetCoord(VekMathPoint& point) const override { point = point_; }
  void SetCoord(const VekMathPoint& point);  // numbers that are not finite raise VekGeometricObjectsInputError
  void Set(const VekPoint* other);           // takes its coordinates
  void Write(VekGeometryWriter& out) const override;

 private:
  VekMathPoint point_;
};
