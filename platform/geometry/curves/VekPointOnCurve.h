/*
 * Defines a point held as a curve and a parameter on it, with type queries that accept its own
 * number before asking the base class.
 */
#pragma once

#include "VekCrvParam.h"
#include "VekGeometryUse.h"
#include "VekPoint.h"

class VekCurve;

// A point on a curve, at a parameter.
class PELMORA_EXPORT VekPointOnCurve : public VekPoint {
 public:
  static constexpr unsigned kType = 0x4300003;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPoint::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPointOnCurve"; }
  VekPointOnCurve(VekGeoFactory* holder, VekCurve* curve, const VekCrvParam& param);
  ~VekPointOnCurve() override;

  VekCurve* GetCurve() const { return curve_; }
  virtual void GetParam(VekCrvParam& param) const { param = param_; }
  void GetCoord(VekMathPoint& point) const override;
  int GetSurParam(const VekSurface* surface, VekSurParam& param) const override;
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

 protected:
  VekGeometryUse<VekCurve> curve_;
  // Protected because VekPointOnEdgeCurve passes a default value to this constructor and assigns
  // the real one in its own body and in SetParam.
  VekCrvParam param_;
};
