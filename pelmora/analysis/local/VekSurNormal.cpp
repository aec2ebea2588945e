#include "pelmora/analysis/VekSurNormal.h"

#include <algorithm>
#include <cmath>

#include "VekFactoryTools.h"
#include "VekMathInputError.h"
#include "VekMathVector.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/factories/AnalysisFactories.h"

VekSurNormal::VekSurNormal(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface)
    : VekOzmOperator(factory), configuration_(configuration) {
  if (!factory) VekOzmnull();
  SetSurface(surface);
}

void VekSurNormal::SetSurface(const VekSurface* surface) {
  surface_ = VekGivenOrNull(surface);
  if (!surface_) VekOzmnull();
}

// The normal of a singular place is the limit towards the middle of the limits. At that middle there is none: two
// nappes may meet there.
static void RequireInwards(const VekSurface& surface, const VekSurParam& place) {
  double low[2], high[2];
  surface.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const double distance =
      std::hypot(0.5 * (low[0] + high[0]) - place.GetParamU(), 0.5 * (low[1] + high[1]) - place.GetParamV());
  if (distance >= surface.GetToleranceObject().Epsg()) return;
  constexpr double kSingular = 1e-8;  // of the squared longer tangent
  VekMathVector Su, Sv;
  surface.EvalFirstDeriv(place, Su, Sv);
  if ((Su ^ Sv).Norm() > kSingular * std::max(Su.SquareNorm(), Sv.SquareNorm())) return;
  auto* const error = new VekMathInputError(0x2000bu);
  error->SetParameters(2, "EvalNormal", " ");
  VekOzmThrowFunction(error, __FILE__, __LINE__);
}

// Near a pole the formulas divide ever smaller numbers. There the expansion about the pole itself serves: exact to the
// third order, and so close that this is enough. Returns how far (u, v) must move to reach it, along one parameter.
static bool FindPoleNear(const VekSurface& surface, const VekSurParam& place, double shift[2]) {
  constexpr double kNear = 1e-3;
  VekMathVector d[2];
  surface.EvalFirstDeriv(place, d[0], d[1]);
  const int running = d[0].SquareNorm() < d[1].SquareNorm() ? 0 : 1, across = 1 - running;  // of the line that shrinks
  if (d[running].SquareNorm() > kNear * kNear * d[across].SquareNorm()) return false;
  // The pole is a border of the definition or, when the definition continues behind it, of the current limits.
  double at[2], border = HUGE_VAL, range = 0;
  place.GetParams(at[0], at[1]);
  for (const VekSurLimits& limits : {surface.GetMaxLimits(), surface.GetLimits()}) {
    double low[2], high[2];
    limits.GetExtremities(low[0], low[1], high[0], high[1]);
    range = high[across] - low[across];
    for (const double each : {low[across], high[across]})
      if (std::fabs(each - at[across]) < std::fabs(border - at[across])) border = each;
  }
  if (!(std::fabs(border - at[across]) <= 10 * kNear * range)) return false;
  shift[running] = 0, shift[across] = border - at[across];
  VekSurParam pole = place;
  pole.SetParam(at[0] + shift[0], at[1] + shift[1]);
  surface.EvalFirstDeriv(pole, d[0], d[1]);
  if (!(d[running].SquareNorm() < 1e-16 * d[across].SquareNorm())) return false;
  // Where the surface ends like a thorn the expansion would need higher orders.
  VekMathVector Suu, Suv, Svv;
  surface.EvalSecondDeriv(pole, Suu, Suv, Svv);
  return Suv.Norm() * range > 1e-8 * d[across].Norm();
}

bool VekSurNormal::Evaluate(double u, double v, int order, double* const rows[]) {
  const int count = (order + 1) * (order + 2) / 2;
  if (VekReportIf(!surface_ || std::find(rows, rows + count, nullptr) != rows + count)) return false;
  const auto index = [](int i, int j) { return (i + j) * (i + j + 1) / 2 + j; };  // of the term du^i dv^j
  constexpr int kHighest = 3;
  double jet[3 * 10] = {}, shift[2] = {0, 0};
  const VekSurParam place = surface_->CreateParam(u, v);
  RequireInwards(*surface_, place);
  const bool isNearPole = order > 0 && FindPoleNear(*surface_, place, shift);
  if (!isNearPole) shift[0] = shift[1] = 0;
  const int known = isNearPole ? kHighest : order;
  lastResult_ = surface_->EvalNormalJet(place.GetPatchU(), place.GetPatchV(), u + shift[0], v + shift[1], known, jet);
  for (int a = 0; a <= order; ++a)
    for (int b = 0; a + b <= order; ++b)
      for (int k = 0; k < 3; ++k) {
        // The derivative of the expansion at the place, which lies back along the shift.
        double sum = 0;
        for (int i = a; i <= known; ++i)
          for (int j = b; i + j <= known; ++j) {
            double term = jet[3 * index(i, j) + k];
            for (int n = 0; n < a; ++n) term *= i - n;
            for (int n = 0; n < b; ++n) term *= j - n;
            for (int n = a; n < i; ++n) term *= -shift[0];
            for (int n = b; n < j; ++n) term *= -shift[1];
            sum += term;
          }
        rows[index(a, b)][k] = lastResult_ ? sum : 0;
      }
  return lastResult_ != 0;
}

bool VekSurNormal::EvalNormal(double normal[3], double u, double v, const double* Su, const double* Sv) {
  if (surface_ && Su && Sv) {
    const VekMathVector a(Su), b(Sv), cross = a ^ b;
    constexpr double kSafe = 1e-4;  // far from where rounding counts
    const double size = cross.Norm();
    if (size > kSafe * std::max(a.SquareNorm(), b.SquareNorm())) {
      (cross / size).GetCoord(normal);
      lastResult_ = 1;
      return true;
    }
  }
  double* const rows[] = {normal};
  return Evaluate(u, v, 0, rows);
}

bool VekSurNormal::EvalUpToFirstDeriv(double normal[3], double normalU[3], double normalV[3], double u, double v,
                                      const double*, const double*, const double*, const double*, const double*) {
  double* const rows[] = {normal, normalU, normalV};
  return Evaluate(u, v, 1, rows);
}

bool VekSurNormal::EvalUpToSecondDeriv(double normal[3], double normalU[3], double normalV[3], double normalUU[3],
                                       double normalUV[3], double normalVV[3], double u, double v, const double*,
                                       const double*, const double*, const double*, const double*, const double*,
                                       const double*, const double*, const double*) {
  double* const rows[] = {normal, normalU, normalV, normalUU, normalUV, normalVV};
  return Evaluate(u, v, 2, rows);
}

VekSurNormal* VekCreateVekSurNormal(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                    const VekSurface* surface) {
  return new VekSurNormal(factory, configuration, surface);
}
