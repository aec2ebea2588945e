/*
 * Evaluates one scalar equation that is zero on a cylinder, sphere, cone or torus: at a point with
 * derivatives, over a box, and composed with Bernstein forms. The creators only fill in
 * coefficients; each evaluation moves to the axis system and then takes the quadric or the torus
 * branch, depending on whether major_ is 0. The three evaluations write the same equation in
 * different algebraic forms, so a change of scale or sign has to be made in all of them.
 */
#include "VekCanonicalImplicitEquation.h"

#include <cmath>

#include "VekMathBernstein.h"
#include "VekMathBernsteinXY.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"

VekCanonicalImplicitEquation::VekCanonicalImplicitEquation(const char* name, const VekMathAxis& axis)
    : VekMathCombinedFunctionRN(3), name_(name) {
  axis.GetOrigin().GetCoord(origin_);
  VekMathVector directions[3];
  axis.GetDirections(directions[0], directions[1], directions[2]);
  // Row k holds direction k, so the rows take a point to local coordinates and the columns take
  // derivatives back.
  for (int k = 0; k < 3; ++k) directions[k].GetCoord(directions_[k]);
}

VekCanonicalImplicitEquation* VekCanonicalImplicitEquation::CreateCylinder(const VekMathAxis& axis, double radius) {
  auto* const equation = new VekCanonicalImplicitEquation("VekCylinderImplicitEquation", axis);
  // With radius 2, a point at distance 4 from the axis gives 16 / 4 - 1 = 3. b_ stays 0, so the
  // height has no effect.
  equation->a_ = 1 / (radius * radius), equation->c_ = -1;
  return equation;
}

VekCanonicalImplicitEquation* VekCanonicalImplicitEquation::CreateSphere(const VekMathAxis& axis, double radius) {
  auto* const equation = new VekCanonicalImplicitEquation("VekSphereImplicitEquation", axis);
  equation->a_ = equation->b_ = 1 / (radius * radius), equation->c_ = -1;
  return equation;
}

VekCanonicalImplicitEquation* VekCanonicalImplicitEquation::CreateCone(const VekMathAxis& axis, double radius,
                                                                       double slope, double unit) {
  auto* const equation = new VekCanonicalImplicitEquation("VekConeImplicitEquation", axis);
  // slope is the angle between the generator and the plane z = 0. With radius 2 and a slope of 45
  // degrees z0_ is 2: the radius is 2 at z = 0 and the apex lies at z = -2.
  const double sine = std::sin(slope) / unit, cosine = std::cos(slope) / unit;
  equation->a_ = sine * sine, equation->b_ = -cosine * cosine, equation->z0_ = radius * std::tan(slope);
  return equation;
}

VekCanonicalImplicitEquation* VekCanonicalImplicitEquation::CreateTorus(const VekMathAxis& axis, double major,
                                                                        double minor) {
  auto* const equation = new VekCanonicalImplicitEquation("VekTorusImplicitEquation", axis);
  // major must not be 0, since that value marks a quadric in every evaluation.
  equation->major_ = major, equation->minor_ = minor;
  return equation;
}

void VekCanonicalImplicitEquation::ToLocal(const double* x, double local[3]) const {
  for (int k = 0; k < 3; ++k)
    local[k] = (x[0] - origin_[0]) * directions_[k][0] + (x[1] - origin_[1]) * directions_[k][1] +
               (x[2] - origin_[2]) * directions_[k][2];
}

// An output is written only if its option bit is set and its pointer is not null.
void VekCanonicalImplicitEquation::Eval(const double* x, int options, double* f, double* gradient,
                                        double* hessian) const {
  double p[3], g[3], h[3][3] = {};
  ToLocal(x, p);
  if (major_ == 0) {
    const double height = p[2] + z0_;
    if (options & VekEvalValue && f) *f = a_ * (p[0] * p[0] + p[1] * p[1]) + b_ * height * height + c_;
    g[0] = 2 * a_ * p[0], g[1] = 2 * a_ * p[1], g[2] = 2 * b_ * height;
    h[0][0] = h[1][1] = 2 * a_, h[2][2] = 2 * b_;
  } else {
    const double scale = 1 / (4 * major_ * major_ * minor_ * minor_), square = 4 * major_ * major_;
    const double ring = p[0] * p[0] + p[1] * p[1], rho = std::sqrt(ring);
    const double q = ring + p[2] * p[2] + (major_ - minor_) * (major_ + minor_);
    // As a product of the two circles' equations: exact near the surface, where the polynomial form cancels.
    const double near = (rho - major_ - minor_) * (rho - major_ + minor_) + p[2] * p[2];
    // near * far equals q^2 - 4 R^2 rho^2. With radii 3 and 1 and a point at rho = 4, z = 0, near
    // is 0 * 2 = 0, where the polynomial would subtract 576 from 576.
    const double far = (rho + major_ - minor_) * (rho + major_ + minor_) + p[2] * p[2];
    if (options & VekEvalValue && f) *f = near * far * scale;
    // Derived from the polynomial in q and ring, which has no root in it, so nothing is divided by
    // rho on the axis.
    for (int k = 0; k < 3; ++k) g[k] = scale * p[k] * (4 * q - (k < 2 ? 2 * square : 0));
    for (int k = 0; k < 3; ++k)
      for (int l = 0; l < 3; ++l) h[k][l] = scale * (8 * p[k] * p[l] + (k == l ? 4 * q - (k < 2 ? 2 * square : 0) : 0));
  }
  if (options & VekEvalFirst && gradient)
    for (int k = 0; k < 3; ++k)
      gradient[k] = g[0] * directions_[0][k] + g[1] * directions_[1][k] + g[2] * directions_[2][k];
  if (options & VekEvalSecond && hessian)
    for (int k = 0; k < 3; ++k)
      for (int l = 0; l < 3; ++l) {
        // The chain rule for a linear change of coordinates: the local second derivatives are
        // multiplied by the directions on both sides.
        double sum = 0;
        for (int m = 0; m < 3; ++m)
          for (int n = 0; n < 3; ++n) sum += h[m][n] * directions_[m][k] * directions_[n][l];
        hessian[3 * k + l] = sum;
      }
}

VekMathInterval VekCanonicalImplicitEquation::Eval(const VekMathIntervalND& box) const {
  VekMathInterval p[3];
  for (int k = 0; k < 3; ++k) {
    p[k] = (box.GetInterval(0) - origin_[0]) * directions_[k][0] +
           (box.GetInterval(1) - origin_[1]) * directions_[k][1] +
           (box.GetInterval(2) - origin_[2]) * directions_[k][2];
  }
  const VekMathInterval ring = square(p[0]) + square(p[1]);
  if (major_ == 0) return a_ * ring + b_ * square(p[2] + z0_) + c_;
  // The factors are those of the point evaluation, but rho stands only once in each, which keeps
  // the interval from widening more than needed.
  const VekMathInterval rho = sqrt(ring), height = square(p[2]) - minor_ * minor_;
  const double scale = 1 / (4 * major_ * major_ * minor_ * minor_);
  return scale * ((square(rho - major_) + height) * (square(rho + major_) + height));
}

// Returns false as soon as a form refuses a sum or a square; out may then hold a partial result.
template <class Form>
bool VekCanonicalImplicitEquation::ComposeForms(const Form* inner, Form& out) const {
  Form ring, height;
  for (int k = 0; k < 3; ++k) {
    Form local;
    local.SetConstant(0);
    for (int i = 0; i < 3; ++i) {
      Form coordinate = inner[i];
      coordinate.AddConstant(-origin_[i]);
      if (!local.Add(coordinate, directions_[k][i])) return false;
    }
    if (k == 2) local.AddConstant(z0_);
    if (!local.Square()) return false;
    if (k == 0)
      ring = local;
    else if (k == 1 && !ring.Add(local))
      return false;
    else if (k == 2)
      height = local;
  }
  out = ring;
  if (major_ == 0) {
    out.Scale(a_);
    if (b_ != 0 && !out.Add(height, b_)) return false;
    out.AddConstant(c_);
    return true;
  }
  // rho is a root and has no polynomial form, so the torus is built here from its expanded
  // equation: q, squared, less 4 R^2 times ring.
  if (!out.Add(height)) return false;
  out.AddConstant((major_ - minor_) * (major_ + minor_));
  if (!out.Square() || !out.Add(ring, -4 * major_ * major_)) return false;
  out.Scale(1 / (4 * major_ * major_ * minor_ * minor_));
  return true;
}

// The template's body is in this file, so another kind of form needs its own line here.
template bool VekCanonicalImplicitEquation::ComposeForms(const VekMathBernstein*, VekMathBernstein&) const;
template bool VekCanonicalImplicitEquation::ComposeForms(const VekMathBernsteinXY*, VekMathBernsteinXY&) const;
