/*
 * Compares two centres: that of a ball touching the first support at (u, v), and that of a ball
 * touching the second one at the place w of a curve. EvalF gives the first and EvalG the second,
 * and a solution is where they agree. The curve must be set before anything is evaluated at w.
 * SetLine also chooses the directions of comparison, which both sides share through GetEquations.
 */
#include "VekConstantFilletInitSystem.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekConnectInit.h"
#include "VekMathFunctionX.h"
#include "VekSurface.h"

// The equations compare the coordinates of the centres. Where the contact runs along the line in a plane of these, one
// equation would consist of rounding alone, and seem to select single places: then directions askew of the axes are
// compared.
void VekConstantFilletInitSystem::GetEquations(const VekMathVector& vector, double* f) const {
  // Three unit vectors at right angles to each other, so the coordinates are merely turned and the
  // centres agree at the same places as before. The vector (3, 0, 0) becomes (2, 2, -1), again of
  // length 3.
  static const VekMathVector kDirections[3] = {
      {2. / 3, -1. / 3, 2. / 3}, {2. / 3, 2. / 3, -1. / 3}, {-1. / 3, 2. / 3, 2. / 3}};
  if (!isAskew_) return vector.GetCoord(f);
  for (int i = 0; i < 3; ++i) f[i] = vector * kDirections[i];
}

// Samples the speeds of both centres, at four places along the line and four by four on the first
// support, and keeps the fastest for each coordinate. The curve is set first because EvalMotion
// reads it.
void VekConstantFilletInitSystem::SetLine(const VekSupportLine& line) {
  constexpr int kSteps = 3;
  constexpr double kRounding = 1e-12;  // of the fastest
  SetCurve(line.u, line.v);
  isAskew_ = false;
  double low[2], high[2], fastest[3] = {0, 0, 0};
  sides_[0].GetSurface()->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const auto add = [&](const VekMathVector& speed) {
    for (int c = 0; c < 3; ++c) fastest[c] = std::max(fastest[c], std::fabs(speed[c]));
  };
  for (int i = 0; i <= kSteps; ++i) {
    VekMathVector along, centre;
    EvalMotion(std::lerp(line.low, line.high, double(i) / kSteps), along, centre);
    add(centre);
    for (int k = 0; k <= kSteps; ++k) {
      const double uv[2] = {std::lerp(low[0], high[0], double(i) / kSteps),
                            std::lerp(low[1], high[1], double(k) / kSteps)};
      VekBlendContact contact;
      EvalContact(0, uv, true, contact);
      add(contact.Pu + contact.Nu * distances_[0]), add(contact.Pv + contact.Nv * distances_[0]);
    }
  }
  // Speeds of (1, 0.5, 0) give 0 <= 1e-12 and so the askew directions; (1, 0.5, 0.01) keep the
  // axes.
  isAskew_ = *std::min_element(fastest, fastest + 3) <= kRounding * *std::max_element(fastest, fastest + 3);
}

VekConstantFilletInitSystem::VekConstantFilletInitSystem(VekSoftwareConfiguration* configuration,
                                                         const VekBlendSide& first, const VekBlendSide& second,
                                                         double radius1, double radius2, const VekTolerance& tolerance)
    : VekMathSystem3x3s(configuration, tolerance),
      sides_{first, second},
      distances_{first.GetSide() * radius1, second.GetSide() * radius2} {
  // Looks for bounds at which the contact is not regular, as at a pole. Their parameters are kept
  // for EvalContact to clamp to; the other bounds become infinite and so have no effect there.
  for (int i = 0; i < 2; ++i) {
    double bounds[2][2];
    sides_[i].GetSurface()->GetLimits().GetExtremities(bounds[0][0], bounds[0][1], bounds[1][0], bounds[1][1]);
    for (int k = 0; k < 2; ++k)
      for (int end = 0; end < 2; ++end) {
        double uv[2];
        uv[k] = bounds[end][k], uv[1 - k] = 0.4 * bounds[0][1 - k] + 0.6 * bounds[1][1 - k];
        const VekBlendContact contact = sides_[i].Eval(uv, false);
        (end == 0 ? low_ : high_)[i][k] = !contact.isRegular ? uv[k] : end == 0 ? -HUGE_VAL : HUGE_VAL;
      }
  }
}

// Past a bound that is not regular the contact stays on that bound, so a step of the solver does
// not carry it over a pole. Elsewhere uv is used as it is, even outside the limits of the surface.
void VekConstantFilletInitSystem::EvalContact(int support, const double* uv, bool withNormalDerivs,
                                              VekBlendContact& contact) const {
  double inside[2];
  for (int k = 0; k < 2; ++k) inside[k] = std::clamp(uv[k], low_[support][k], high_[support][k]);
  sides_[support].Eval(inside, withNormalDerivs, contact);
}

VekMathVector VekConstantFilletInitSystem::EvalCentre(double w, VekMathVector* derivative) const {
  double uv[2], d[2];
  for (int k = 0; k < 2; ++k) curve_[k]->Eval(w, VekEvalUpToFirst, &uv[k], &d[k], nullptr);
  VekBlendContact contact;
  EvalContact(1, uv, derivative != nullptr, contact);
  // Chain rule: the centre's derivatives by u and v, each times the speed of the curve in that
  // parameter.
  if (derivative)
    *derivative = (contact.Pu + contact.Nu * distances_[1]) * d[0] + (contact.Pv + contact.Nv * distances_[1]) * d[1];
  return contact.P + contact.N * distances_[1];
}

// Gives the speed of the contact beside that of the centre, so that a caller can tell a ball that
// stands still while its contact moves.
void VekConstantFilletInitSystem::EvalMotion(double w, VekMathVector& along, VekMathVector& centre) const {
  double uv[2], d[2];
  for (int k = 0; k < 2; ++k) curve_[k]->Eval(w, VekEvalUpToFirst, &uv[k], &d[k], nullptr);
  VekBlendContact contact;
  EvalContact(1, uv, true, contact);
  along = contact.GetWay(d);
  centre = along + (contact.Nu * d[0] + contact.Nv * d[1]) * distances_[1];
}

void VekConstantFilletInitSystem::EvalF(double u, double v, int option, double* F, double* Fu, double* Fv, double* Fuu,
                                        double* Fuv, double* Fvv) const {
  const double uv[2] = {u, v};
  VekBlendContact contact;
  EvalContact(0, uv, (option & VekEvalFirst) != 0, contact);
  if (option & VekEvalValue && F) GetEquations(contact.P + contact.N * distances_[0], F);
  if (option & VekEvalFirst && Fu) GetEquations(contact.Pu + contact.Nu * distances_[0], Fu);
  if (option & VekEvalFirst && Fv) GetEquations(contact.Pv + contact.Nv * distances_[0], Fv);
  // Second derivatives are left to the base class. The equations are linear in the vector, so the
  // first ones above pass through GetEquations just as the values do.
  if (option & VekEvalSecond) VekMathSystem3x3s::EvalF(u, v, VekEvalSecond, nullptr, nullptr, nullptr, Fuu, Fuv, Fvv);
}

void VekConstantFilletInitSystem::EvalG(double w, int option, double* G, double* dG, double* d2G) const {
  VekMathVector derivative;
  const VekMathVector centre = EvalCentre(w, option & VekEvalFirst ? &derivative : nullptr);
  if (option & VekEvalValue && G) GetEquations(centre, G);
  if (option & VekEvalFirst && dG) GetEquations(derivative, dG);
  if (option & VekEvalSecond) VekMathSystem3x3s::EvalG(w, VekEvalSecond, nullptr, nullptr, d2G);
}

// Each surface is evaluated once for each place, for all three equations.
void VekConstantFilletInitSystem::EvalGrid(const int* counts, const double* low, const double* high, double* f,
                                           double* J) {
  const auto at = [&](int k, int i) {
    // The last index returns high itself, without rounding, and a count of 1 gives low without a
    // division by 0. With 5 places on 0 to 2, index 1 is 0.5.
    return i + 1 == counts[k] && i > 0 ? high[k]
                                       : low[k] + i * (high[k] - low[k]) / (counts[k] > 1 ? counts[k] - 1 : 1);
  };
  // Six numbers for each w: the three of G, then their derivatives. A grid of 5 by 5 by 5 takes 25
  // + 5 evaluations for its 125 places.
  std::vector<double> G(6 * static_cast<size_t>(counts[2]));
  for (int c = 0; c < counts[2]; ++c)
    EvalG(at(2, c), VekEvalUpToFirst, &G[6 * size_t(c)], &G[6 * size_t(c) + 3], nullptr);
  for (int a = 0; a < counts[0]; ++a)
    for (int b = 0; b < counts[1]; ++b) {
      double F[3], Fu[3], Fv[3];
      EvalF(at(0, a), at(1, b), VekEvalUpToFirst, F, Fu, Fv);
      // In the output w runs fastest, then v, then u. A place takes three values F - G and nine of
      // J, row by row with the derivatives by u, v and w; the last is negative because G is
      // subtracted.
      for (const double* g = G.data(); g != G.data() + G.size(); g += 6, f += 3, J += 9)
        for (int i = 0; i < 3; ++i)
          f[i] = F[i] - g[i], J[3 * i] = Fu[i], J[3 * i + 1] = Fv[i], J[3 * i + 2] = -g[3 + i];
    }
}
