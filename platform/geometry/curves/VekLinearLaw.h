/*
 * Declares a law that stores the values at its two ends, while the parameters belonging to them
 * lie in the base's params_. Coefficients are derived from these on request, and the base gets the
 * function through CreateArcs.
 */
#pragma once

#include "VekLaw.h"

// a * t + b, through two points.
class PELMORA_EXPORT VekLinearLaw : public VekLaw {
 public:
  static constexpr unsigned kType = 0x13000002;
  int IsATypeOf(unsigned type) const override { return type == kType || VekLaw::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekLinearLaw"; }
  static VekGeometry* Read(VekGeometryReader& in);
  VekLinearLaw(VekGeoFactory* holder, double t0, double y0, double t1, double y1);
  void GetCoef(double& a, double& b) const;
  void GetEndPoints(double& t0, double& y0, double& t1, double& y1) const;
  VekLaw* CopyInto(VekGeoFactory* factory) const override;
  void ScaleValues(double f) override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  std::vector<std::unique_ptr<VekMathFunctionX>> CreateArcs() const override;

 private:
  // Values at params_[0] and params_[1], in that order.
  double y0_, y1_;
};
