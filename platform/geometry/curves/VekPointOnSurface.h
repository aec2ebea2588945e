/*
 * Defines a point held as a surface and a parameter on it, which stays as constructed because no
 * member here changes either.
 */
#pragma once

#include "VekGeometryUse.h"
#include "VekPoint.h"
#include "VekSurParam.h"

// A point on a surface, at a parameter.
class PELMORA_EXPORT VekPointOnSurface : public VekPoint {
 public:
  static constexpr unsigned kType = 0x4400003;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPoint::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPointOnSurface"; }
  VekPointOnSurface(VekGeoFactory* holder, VekSurface* surface, const VekSurParam& param);
  ~VekPointOnSurface() override;

  VekSurface* GetSurface() const { return surface_; }
  using VekPoint::GetSurParam;
  // Returns a reference into the point, so it must not outlive the point; the overload below
  // copies instead. The using declaration above keeps the base overloads visible beside these.
  const VekSurParam& GetSurParam() const { return param_; }
  void GetSurParam(VekSurParam& param) const { param = param_; }
  int GetSurParam(const VekSurface* surface, VekSurParam& param) const override;
  void GetCoord(VekMathPoint& point) const override;
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

 private:
  VekGeometryUse<VekSurface> surface_;
  VekSurParam param_;
};
