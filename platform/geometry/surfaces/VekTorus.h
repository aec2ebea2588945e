#pragma once

#include "VekCanonicalSurface.h"

// O + (R + r cos phi)(cos theta X + sin theta Y) + r sin phi Z. u = R theta, v = r phi. R <= r (a spindle) is legal.
class PELMORA_EXPORT VekTorus : public VekCanonicalSurface {
 public:
  VekTorus(VekGeoFactory* holder, const VekMathAxis& axis, double majorRadius, double a0, double a1, double minorRadius,
           double b0, double b1);
  VekTorus(VekGeoFactory* holder, const VekTorus& model,
           double minorRadius);  // same frame, maps and limits with another tube (> 0)
  static constexpr unsigned kType = VekTorusType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCanonicalSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekTorus"; }
  void Write(VekGeometryWriter& out) const override;

  double GetMajorRadius() const { return major_; }
  double GetMinorRadius() const { return minor_; }
  void GetTubeAngles(double& b0, double& b1) const { GetNaturalRange(2, b0, b1); }

  double GetPeriodV() const override;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 protected:
  bool Project(const VekMathPoint& point, double& theta, double& second) const override;
  bool GetParallel(double second, double& radius, double& height) const override;

 private:
  double major_, minor_;
};
