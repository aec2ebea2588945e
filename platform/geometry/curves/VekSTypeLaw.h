#pragma once

#include "VekLaw.h"

// A smooth step between two points. End kind 0 has slope 0 there, kind 1 slope and curvature 0: one cubic, quartic or
// quintic polynomial.
class PELMORA_EXPORT VekSTypeLaw : public VekLaw {
 public:
  static constexpr unsigned kType = 0x14000002;
  int IsATypeOf(unsigned type) const override { return type == kType || VekLaw::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSTypeLaw"; }
  static VekGeometry* Read(VekGeometryReader& in);
  VekSTypeLaw(VekGeoFactory* holder, double t0, double y0, int kind0, double t1, double y1, int kind1);
  void GetEndPoints(double& t0, double& y0, double& t1, double& y1) const;
  void GetEndKinds(int& kind0, int& kind1) const { kind0 = kind0_, kind1 = kind1_; }
  VekLaw* CopyInto(VekGeoFactory* factory) const override;
  void ScaleValues(double f) override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  std::vector<std::unique_ptr<VekMathFunctionX>> CreateArcs() const override;

 private:
  double y0_, y1_;
  int kind0_, kind1_;
};
