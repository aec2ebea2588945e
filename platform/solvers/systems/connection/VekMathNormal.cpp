/*
 * Evaluates the unit normal of a surface and its first and second derivatives from three
 * coordinate functions. The cross product m = Su x Sv is brought to unit length by Unit, and the
 * derivatives of m are turned into those of the normal. Where Unit refuses m, Limit takes the
 * normal from higher derivatives, and DifferencesInside replaces the derivative formulas by
 * differences of EvalNormal at nearby points. These fallbacks work from the equations and the
 * domain centre, even when the caller supplies derivatives. The VekMathVector overloads convert
 * and forward.
 */
#include "VekMathNormal.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "VekMathFunctionXY.h"
#include "VekMathSurfaceJet.h"
#include "VekMathVector.h"
#include "VekOzmnull.h"

namespace {

// Below this part of the squared speed the cross product has lost half its digits.
constexpr double kDegenerate = 1e-8;
// Length of one-sided differences at a degenerate point, as a part of the way to the domain's centre.
constexpr double kInside = 1e-4;

struct Derivatives {  // of the surface: first, second and third
  double u[3], v[3], uu[3], uv[3], vv[3], uuu[3], uuv[3], uvv[3], vvv[3];
};

double SquareNorm(const double* a) { return VekMathDot3(a, a); }

// m / |m|; false when m is too short for the given speed.
bool Unit(const double* m, double squareSpeed, double* N) {
  // squareSpeed is the square of the longer factor, so units don't matter: factors of length 1 and
  // 1e-9 give at most 1e-9, below 1e-8, and are refused. The negated tests refuse NaN too. N is
  // untouched on failure.
  const double length = std::sqrt(SquareNorm(m));
  if (!(length > kDegenerate * squareSpeed) || !(length > DBL_MIN) || !(length <= DBL_MAX)) return false;
  for (int i = 0; i < 3; ++i) N[i] = m[i] / length;
  return true;
}

void Clear(double* a) {
  if (a) a[0] = a[1] = a[2] = 0;
}

// Accumulates, so sum must start at zero or hold earlier terms.
void AddCross(const double* a, const double* b, double factor, double* sum) {
  double c[3];
  VekMathCross3(a, b, c);
  for (int i = 0; i < 3; ++i) sum[i] += factor * c[i];
}

}  // namespace

VekMathNormal::VekMathNormal() = default;
VekMathNormal::VekMathNormal(const VekTolerance&, VekSoftwareConfiguration*) {}
VekMathNormal::VekMathNormal(const VekMathFunctionXY* X, const VekMathFunctionXY* Y, const VekMathFunctionXY* Z,
                             const VekTolerance&, VekSoftwareConfiguration*)
    : xyz_{X, Y, Z} {}
VekMathNormal::VekMathNormal(const VekMathFunctionXY* X, const VekMathFunctionXY* Y, const VekMathFunctionXY* Z,
                             double uc, double vc, const VekTolerance*, VekSoftwareConfiguration*)
    : xyz_{X, Y, Z}, centre_{uc, vc} {}

void VekMathNormal::SetEquations(const VekMathFunctionXY* X, const VekMathFunctionXY* Y, const VekMathFunctionXY* Z) {
  xyz_[0] = X;
  xyz_[1] = Y;
  xyz_[2] = Z;
}
// A null array unsets all three functions.
void VekMathNormal::SetEquations(const VekMathFunctionXY* const* xyz) {
  for (int i = 0; i < 3; ++i) xyz_[i] = xyz ? xyz[i] : nullptr;
}
void VekMathNormal::SetDomainCenter(double uc, double vc) {
  centre_[0] = uc;
  centre_[1] = vc;
}
void VekMathNormal::SetTolerance(const VekTolerance&) {}  // every test is relative to the surface's own speed
void VekMathNormal::SetSoftwareConfiguration(VekSoftwareConfiguration*) {}

// Guards each evaluation of xyz_. A caller who gives all derivatives gets here only at a
// degenerate point.
bool VekMathNormal::HasEquations() const {
  if (xyz_[0] && xyz_[1] && xyz_[2]) return true;
  VekOzmnull();
  return false;
}

bool VekMathNormal::EvalNormal(double* N, double u, double v, const double* Su, const double* Sv, const double*,
                               bool) const {
  double own[2][3], m[3];
  if (!Su || !Sv) {
    if (!HasEquations()) {
      Clear(N);
      return false;
    }
    // Evaluates both even if one is given; the given one still takes precedence.
    for (int i = 0; i < 3; ++i)
      xyz_[i]->Eval(u, v, VekEvalFirst, nullptr, &own[0][i], &own[1][i], nullptr, nullptr, nullptr);
    if (!Su) Su = own[0];
    if (!Sv) Sv = own[1];
  }
  VekMathCross3(Su, Sv, m);
  // Limit ignores the given Su and Sv, and leaves N null when it fails.
  return Unit(m, std::max(SquareNorm(Su), SquareNorm(Sv)), N) || Limit(N, u, v);
}

// The direction in which the cross product grows from the point towards the centre: its first derivative that does not
// vanish, of the first and second order.
bool VekMathNormal::Limit(double* N, double u, double v) const {
  Clear(N);
  if (!HasEquations()) return false;
  double w[2] = {centre_[0] - u, centre_[1] - v};
  double length = std::hypot(w[0], w[1]);
  // At the centre there is no direction, so (1, 1) serves. It is not a unit vector, but m and the
  // bounds passed to Unit grow with it alike.
  if (!(length > 0)) w[0] = w[1] = length = 1;
  w[0] /= length;
  w[1] /= length;
  Derivatives d;
  double skip;
  for (int i = 0; i < 3; ++i)
    xyz_[i]->EvalUpToThirdDeriv(u, v, &skip, &d.u[i], &d.v[i], &d.uu[i], &d.uv[i], &d.vv[i], &d.uuu[i], &d.uuv[i],
                                &d.uvv[i], &d.vvv[i]);
  double a1[3], b1[3], a2[3], b2[3];  // derivatives of Su and Sv along w
  for (int i = 0; i < 3; ++i) {
    a1[i] = d.uu[i] * w[0] + d.uv[i] * w[1];
    b1[i] = d.uv[i] * w[0] + d.vv[i] * w[1];
    // Second derivatives along w; the mixed terms count twice.
    a2[i] = (d.uuu[i] * w[0] + 2 * d.uuv[i] * w[1]) * w[0] + d.uvv[i] * w[1] * w[1];
    b2[i] = (d.uuv[i] * w[0] + 2 * d.uvv[i] * w[1]) * w[0] + d.vvv[i] * w[1] * w[1];
  }
  // sqrt(speed * bend) is at least as long as each cross product summed into m below, which keeps
  // Unit's test relative.
  const double speed = std::max(SquareNorm(d.u), SquareNorm(d.v));
  const double bend = std::max(SquareNorm(a1), SquareNorm(b1));
  double m[3] = {0, 0, 0};
  // Product rule along w. A small step t towards the centre turns the null product into t m, so m
  // has the sign of the normal just inside. For the sphere (sin v cos u, sin v sin u, cos v) at u
  // = v = 0 with centre (0, 1): Su = 0, Sv = (1, 0, 0), a1 = (0, 1, 0), hence m = (0, 0, -1).
  AddCross(a1, d.v, 1, m);
  AddCross(d.u, b1, 1, m);
  if (Unit(m, std::sqrt(speed * bend), N)) return true;
  // The first derivative vanishes as well. The product now grows as t^2 / 2 times the second one,
  // again a positive factor, so the sign holds.
  Clear(m);
  AddCross(a2, d.v, 1, m);
  AddCross(a1, b1, 2, m);
  AddCross(d.u, b2, 1, m);
  if (Unit(m, std::max(bend, std::sqrt(speed * std::max(SquareNorm(a2), SquareNorm(b2)))), N)) return true;
  Clear(N);
  return false;
}

// At a degenerate point the derivatives are differences towards the centre of the domain.
bool VekMathNormal::DifferencesInside(const double* N, double u, double v, double* Nu, double* Nv) const {
  const double way = std::max(std::fabs(centre_[0] - u), std::fabs(centre_[1] - v));
  for (int k = 0; k < 2; ++k) {
    double* out = k == 0 ? Nu : Nv;
    // Signed, so that the samples lie towards the centre. If the point already shares this
    // coordinate with the centre, the longer of the two ways sets the step. At the centre itself h
    // stays 0 and the function fails.
    double h = kInside * (centre_[k] - (k == 0 ? u : v));
    if (std::fabs(h) < 1e-3 * kInside * way) h = kInside * way;
    double near[3], far[3];
    if (h == 0 || !EvalNormal(near, k == 0 ? u + h : u, k == 0 ? v : v + h) ||
        !EvalNormal(far, k == 0 ? u + 2 * h : u, k == 0 ? v : v + 2 * h))
      return false;
    // One-sided formula of second order through N, near and far: for the values 0, h^2 and 4 h^2
    // it gives (4 h^2 - 4 h^2) / 2h = 0, the exact slope.
    for (int i = 0; i < 3; ++i) out[i] = (4 * near[i] - far[i] - 3 * N[i]) / (2 * h);
  }
  return true;
}

// The outputs must not overlap the given arrays: N is written before Su and Sv are read for the
// last time.
bool VekMathNormal::EvalNormalAndDeriv(double* N, double* Nu, double* Nv, double u, double v, const double* Su,
                                       const double* Sv, const double* Suu, const double* Suv,
                                       const double* Svv) const {
  double own[5][3];
  if (!Su || !Sv || !Suu || !Suv || !Svv) {
    if (!HasEquations()) {
      Clear(N), Clear(Nu), Clear(Nv);
      return false;
    }
    // Asks only for an order with a missing member; the entries of `own` for the other order are
    // not read.
    const int options = (Su && Sv ? 0 : 2) | (Suu && Suv && Svv ? 0 : 4);
    for (int i = 0; i < 3; ++i)
      xyz_[i]->Eval(u, v, options, nullptr, &own[0][i], &own[1][i], &own[2][i], &own[3][i], &own[4][i]);
    if (!Su) Su = own[0];
    if (!Sv) Sv = own[1];
    if (!Suu) Suu = own[2];
    if (!Suv) Suv = own[3];
    if (!Svv) Svv = own[4];
  }
  double m[3];
  VekMathCross3(Su, Sv, m);
  if (!Unit(m, std::max(SquareNorm(Su), SquareNorm(Sv)), N)) {
    // All or nothing: at a degenerate point that is also the centre, EvalNormal may succeed while
    // this fails for lack of a step.
    if (Limit(N, u, v) && DifferencesInside(N, u, v, Nu, Nv)) return true;
    Clear(N), Clear(Nu), Clear(Nv);
    return false;
  }
  // N is m at unit length, so this is |m|.
  const double length = VekMathDot3(m, N);
  double mu[3] = {0, 0, 0}, mv[3] = {0, 0, 0};
  AddCross(Suu, Sv, 1, mu);
  AddCross(Su, Suv, 1, mu);
  AddCross(Suv, Sv, 1, mv);
  AddCross(Su, Svv, 1, mv);
  // The growth of |m|. Without it Nu and Nv are perpendicular to N, as derivatives of a unit
  // vector must be.
  const double alongU = VekMathDot3(mu, N), alongV = VekMathDot3(mv, N);
  for (int i = 0; i < 3; ++i) {
    Nu[i] = (mu[i] - alongU * N[i]) / length;
    Nv[i] = (mv[i] - alongV * N[i]) / length;
  }
  return true;
}

bool VekMathNormal::EvalNormalDerivAndSecondDeriv(double* N, double* Nu, double* Nv, double* Nuu, double* Nuv,
                                                  double* Nvv, double u, double v) const {
  double* const outputs[6] = {N, Nu, Nv, Nuu, Nuv, Nvv};
  Derivatives d;
  double m[3], skip;
  const bool usable = HasEquations();
  if (usable) {
    for (int i = 0; i < 3; ++i)
      xyz_[i]->EvalUpToThirdDeriv(u, v, &skip, &d.u[i], &d.v[i], &d.uu[i], &d.uv[i], &d.vv[i], &d.uuu[i], &d.uuv[i],
                                  &d.uvv[i], &d.vvv[i]);
    VekMathCross3(d.u, d.v, m);
  }
  // `usable` has to be tested first, as without equations m and d are unset.
  if (!usable || !Unit(m, std::max(SquareNorm(d.u), SquareNorm(d.v)), N)) {
    if (usable && Limit(N, u, v) && DifferencesInside(N, u, v, Nu, Nv)) {
      // Second derivatives: the same differences, of the first ones.
      const double way = std::max(std::fabs(centre_[0] - u), std::fabs(centre_[1] - v));
      double step[2], at[2][3], skipped[3];
      for (int k = 0; k < 2; ++k) {
        // Ten times the step of DifferencesInside, so the errors already in Nu and Nv are
        // amplified less. It can't be 0 here: at the centre DifferencesInside has failed.
        step[k] = 10 * kInside * (centre_[k] - (k == 0 ? u : v));
        if (std::fabs(step[k]) < 1e-3 * kInside * way) step[k] = 10 * kInside * way;
      }
      // A failure here or below nulls only the second derivatives concerned; the result is still
      // true.
      if (EvalNormalAndDeriv(skipped, at[0], at[1], u + step[0], v))
        for (int i = 0; i < 3; ++i) Nuu[i] = (at[0][i] - Nu[i]) / step[0], Nuv[i] = (at[1][i] - Nv[i]) / step[0];
      else
        Clear(Nuu), Clear(Nuv);
      if (EvalNormalAndDeriv(skipped, at[0], at[1], u, v + step[1]))
        for (int i = 0; i < 3; ++i) Nvv[i] = (at[1][i] - Nv[i]) / step[1];
      else
        Clear(Nvv);
      return true;
    }
    for (double* output : outputs) Clear(output);
    return false;
  }
  const double length = VekMathDot3(m, N);
  double first[2][3] = {}, second[3][3] = {};  // of the cross product: u, v, uu, uv, vv
  AddCross(d.uu, d.v, 1, first[0]);
  AddCross(d.u, d.uv, 1, first[0]);
  AddCross(d.uv, d.v, 1, first[1]);
  AddCross(d.u, d.vv, 1, first[1]);
  AddCross(d.uuu, d.v, 1, second[0]);
  // Two equal terms of the product rule merge into the factor 2.
  AddCross(d.uu, d.uv, 2, second[0]);
  AddCross(d.u, d.uuv, 1, second[0]);
  // The mixed derivative has no such term, because uv x uv is zero.
  AddCross(d.uuv, d.v, 1, second[1]);
  AddCross(d.uu, d.vv, 1, second[1]);
  AddCross(d.u, d.uvv, 1, second[1]);
  AddCross(d.uvv, d.v, 1, second[2]);
  AddCross(d.uv, d.vv, 2, second[2]);
  AddCross(d.u, d.vvv, 1, second[2]);
  double* const firstOut[2] = {Nu, Nv};
  double growth[2];
  for (int a = 0; a < 2; ++a) {
    // Both growths and both first derivatives must be ready before the next loop, whose mixed case
    // uses them all.
    growth[a] = VekMathDot3(first[a], N);
    for (int i = 0; i < 3; ++i) firstOut[a][i] = (first[a][i] - growth[a] * N[i]) / length;
  }
  const int pairs[3][2] = {{0, 0}, {0, 1}, {1, 1}};
  for (int p = 0; p < 3; ++p) {
    const int a = pairs[p][0], b = pairs[p][1];
    // With L = |m|, differentiating m = L N twice gives m_ab = L_ab N + L_a N_b + L_b N_a + L
    // N_ab. `along` is L_ab, the derivative of m_a * N, and the line below solves for N_ab.
    const double along = VekMathDot3(firstOut[b], first[a]) + VekMathDot3(N, second[p]);
    for (int i = 0; i < 3; ++i)
      outputs[3 + p][i] =
          (second[p][i] - along * N[i] - growth[a] * firstOut[b][i] - growth[b] * firstOut[a][i]) / length;
  }
  return true;
}

bool VekMathNormal::EvalNormal(VekMathVector& N, double u, double v, const VekMathVector* Su, const VekMathVector* Sv,
                               const VekMathVector*, bool flag) const {
  double n[3], in[2][3];
  if (Su) Su->GetCoord(in[0]);
  if (Sv) Sv->GetCoord(in[1]);
  // Writes n on failure too, as a null vector, so SetCoord never reads unset values.
  const bool defined = EvalNormal(n, u, v, Su ? in[0] : nullptr, Sv ? in[1] : nullptr, nullptr, flag);
  N.SetCoord(n[0], n[1], n[2]);
  return defined;
}

bool VekMathNormal::EvalNormalAndDeriv(VekMathVector& N, VekMathVector& Nu, VekMathVector& Nv, double u, double v,
                                       const VekMathVector* Su, const VekMathVector* Sv, const VekMathVector* Suu,
                                       const VekMathVector* Suv, const VekMathVector* Svv) const {
  const VekMathVector* const given[5] = {Su, Sv, Suu, Suv, Svv};
  double in[5][3], out[3][3];
  const double* read[5];
  // Coordinates are copied before any output is written, so an input vector may also receive a
  // result. Missing ones stay null and are evaluated by the array version.
  for (int i = 0; i < 5; ++i) {
    if (given[i]) given[i]->GetCoord(in[i]);
    read[i] = given[i] ? in[i] : nullptr;
  }
  const bool defined = EvalNormalAndDeriv(out[0], out[1], out[2], u, v, read[0], read[1], read[2], read[3], read[4]);
  N.SetCoord(out[0][0], out[0][1], out[0][2]);
  Nu.SetCoord(out[1][0], out[1][1], out[1][2]);
  Nv.SetCoord(out[2][0], out[2][1], out[2][2]);
  return defined;
}

bool VekMathNormal::EvalNormalDerivAndSecondDeriv(VekMathVector& N, VekMathVector& Nu, VekMathVector& Nv,
                                                  VekMathVector& Nuu, VekMathVector& Nuv, VekMathVector& Nvv, double u,
                                                  double v) const {
  double out[6][3];
  // Fills all six arrays on every path, with zeros where a derivative is undefined.
  const bool defined = EvalNormalDerivAndSecondDeriv(out[0], out[1], out[2], out[3], out[4], out[5], u, v);
  VekMathVector* const vectors[6] = {&N, &Nu, &Nv, &Nuu, &Nuv, &Nvv};
  for (int i = 0; i < 6; ++i) vectors[i]->SetCoord(out[i][0], out[i][1], out[i][2]);
  return defined;
}
