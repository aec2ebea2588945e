#pragma once

#include "VekMathAxis.h"
#include "VekMathCombinedFunctionRN.h"

// E(x, y, z) = 0 on a cylinder, sphere, cone or torus; without unit, a polynomial of degree 2, for the torus 4. With x,
// y, z in the axis system and rho^2 = x^2 + y^2:
//   quadrics  A rho^2 + B (z + z0)^2 + C
//   torus     ((rho^2 + z^2 + R^2 - r^2)^2 - 4 R^2 rho^2) / (4 R^2 r^2)
// The image over a box is a true enclosure.
class VekCanonicalImplicitEquation : public VekMathCombinedFunctionRN {
 public:
  static VekCanonicalImplicitEquation* CreateCylinder(const VekMathAxis& axis, double radius);
  static VekCanonicalImplicitEquation* CreateSphere(const VekMathAxis& axis, double radius);
  // Both nappes: callers check by inversion. `unit` is the length that takes the unit away.
  static VekCanonicalImplicitEquation* CreateCone(const VekMathAxis& axis, double radius, double slope, double unit);
  static VekCanonicalImplicitEquation* CreateTorus(const VekMathAxis& axis, double major, double minor);

  const char* IsA() const override { return name_; }
  bool IsAKindOf(const char* name) const override {
    return SameName(name, name_) || VekMathCombinedFunctionRN::IsAKindOf(name);
  }
  bool IsOption(int options) const override { return (options & ~0x17) == 0; }
  using VekMathCombinedFunctionRN::Eval;
  void Eval(const double* x, int options, double* f, double* gradient, double* hessian) const override;
  VekMathInterval Eval(const VekMathIntervalND& box) const override;
  VekMathFunctionRN* Duplicate() const override { return new VekCanonicalImplicitEquation(*this); }
  bool Compose(const VekMathBernstein* inner, VekMathBernstein& out) const override { return ComposeForms(inner, out); }
  bool Compose(const VekMathBernsteinXY* inner, VekMathBernsteinXY& out) const override {
    return ComposeForms(inner, out);
  }

 private:
  VekCanonicalImplicitEquation(const char* name, const VekMathAxis& axis);
  void ToLocal(const double* x, double local[3]) const;
  template <class Form>
  bool ComposeForms(const Form* inner, Form& out) const;

  const char* name_;
  double origin_[3], directions_[3][3];
  double a_ = 0, b_ = 0, c_ = 0, z0_ = 0;  // of a quadric
  double major_ = 0, minor_ = 0;           // of a torus; 0 for quadrics
};
