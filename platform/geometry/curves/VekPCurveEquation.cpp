/*
 * Represents a p-curve by two functions u(t) and v(t) on a support. The constructor copies the
 * functions and fixes two ranges: the definition [low_, high_] and, inside it, the current limits.
 * The curve has a single arc whose local value is the global parameter, so evaluation hands t
 * straight to the functions and adds finite differences for the orders they do not offer. Write
 * and Read have to keep the same sequence of items.
 */
#include "VekPCurveEquation.h"

#include <algorithm>
#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathTransfo2DFunctionX.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekSurface.h"
#include "VekTolerance.h"

VekPCurveEquation::VekPCurveEquation(VekGeoFactory* holder, VekSurface* surface, const VekMathFunctionX* u,
                                     const VekMathFunctionX* v, double start, double end, double low, double high)
    : VekPCurve(holder, surface), low_(std::min(low, start)), high_(std::max(high, end)) {
  if (!u || !v) VekGeometricObjectsInputError::Raise("A curve in a parameter plane needs its two functions");
  // The negated comparison turns away NaN as well as equal ends. Since low_ <= start and end <=
  // high_, finite low_ and high_ make start and end finite too.
  if (!(start < end) || !std::isfinite(low_) || !std::isfinite(high_))
    VekGeometricObjectsInputError::Raise("The ends of a curve in a parameter plane are not in increasing order");
  u_.reset(u->DeepDuplicate());  // the caller may delete what the functions are built on
  v_.reset(v->DeepDuplicate());
  VekCrvLimits limits;
  limits.SetExtremities(start, end, GetParamReference());
  StoreLimits(limits);
}

VekPCurveEquation::~VekPCurveEquation() = default;

void VekPCurveEquation::GetMaxLimits(VekCrvLimits& limits) const {
  limits.SetExtremities(low_, high_, GetParamReference());
}

void VekPCurveEquation::GetEquationUV(const VekMathFunctionX*& u, const VekMathFunctionX*& v) const {
  u = u_.get(), v = v_.get();
}
void VekPCurveEquation::GetArcEquationUV(int, const VekMathFunctionX*& u, const VekMathFunctionX*& v) const {
  u = u_.get(), v = v_.get();
}

void VekPCurveEquation::EvalLocalUV(int, double local, int orders, double* rows) const {
  const VekMathFunctionX* const f[2] = {u_.get(), v_.get()};
  for (int c = 0; c < 2; ++c) {
    // Rows go by order with u before v: the value in rows[0] and rows[1], the first derivative in
    // rows[2] and rows[3], up to the fifth in rows[10] and rows[11].
    f[c]->Eval(local, orders & VekEvalUpToSecond, rows + c, rows + 2 + c, rows + 4 + c);
    if (orders & VekEvalThird) rows[6 + c] = f[c]->EvalThirdDeriv(local);
    if (orders < 16) continue;
    // Functions end with the third derivative: central differences of it, exact for polynomials up to degree 7.
    const double step = 0.01 * std::min(high_ - low_, 100 * (std::fabs(local) + GetToleranceObject().Scale()));
    double third[5];
    for (int k = -2; k <= 2; ++k) third[k + 2] = f[c]->EvalThirdDeriv(local + k * step);
    // For t^4 at t = 0 the third derivative is 24t, so with step h the quotient is (8 * 48h - 96h)
    // / 12h = 24, the fourth derivative.
    if (orders & 16) rows[8 + c] = (8 * (third[3] - third[1]) - (third[4] - third[0])) / (12 * step);
    if (orders & 32)
      rows[10 + c] = (16 * (third[3] + third[1]) - (third[4] + third[0]) - 30 * third[2]) / (12 * step * step);
  }
}

void VekPCurveEquation::EvalIntervalUV(int, double low, double high, int orders, VekMathInterval* images) const {
  const VekMathFunctionX* const f[2] = {u_.get(), v_.get()};
  const VekMathInterval t(low, high);
  for (int c = 0; c < 2; ++c) {
    // The interval form of Eval takes its order bits four places higher: a request for the value,
    // 1, goes in as 16.
    f[c]->Eval(t, (orders & VekEvalUpToSecond) << 4, images + c, images + 2 + c, images + 4 + c);
    if (orders & VekEvalThird) images[6 + c] = f[c]->EvalThirdDeriv(t);
    // Differences of samples give no bound, so the fourth and fifth orders answer with the whole
    // axis, which encloses the derivative whatever it is.
    for (int o = 4; o < 6; ++o)  // not known
      if (orders & 1 << o) images[2 * o + c] = VekMathInterval(-VekMathInfinite, VekMathInfinite);
  }
}

VekPCurve* VekPCurveEquation::CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                                                const VekMathTransformation2D& transformation,
                                                VekMathTransformation1D& paramMap) const {
  // These two live on the stack and are built on u_ and v_; the new curve may outlast them because
  // its constructor makes deep duplicates.
  const VekMathTransfo2DFunctionX u(transformation, u_.get(), v_.get(), 0), v(transformation, u_.get(), v_.get(), 1);
  const VekCrvLimits limits = GetLimits();
  // Only u and v are transformed while t stays as it is, hence the identity.
  paramMap.SetCoef(1, 0);
  return VekMakeGeometry<VekPCurveEquation>(factory, target, &u, &v, limits.GetLowParam(), limits.GetHighParam(), low_,
                                            high_);
}

void VekPCurveEquation::Write(VekGeometryWriter& out) const {
  out.Reference(surface_);
  out.Function(u_.get(), VekGeometryWriter::kLength, low_, high_);
  out.Function(v_.get(), VekGeometryWriter::kLength, low_, high_);
  out.Range(low_, high_);
}

static VekGeometry* Read(VekGeometryReader& in) {
  auto* surface = in.Reference<VekSurface>();
  // The declarators are evaluated from left to right, so u is read before v, as Write puts them.
  const std::unique_ptr<VekMathFunctionX> u = in.Function(), v = in.Function();
  const auto [low, high] = in.Range();
  return in.Make<VekPCurveEquation>(surface, u.get(), v.get(), low, high, low, high);
}
static const VekGeometryKind kind(VekPCurveEquation::kType, "VekPCurveEquation", &Read);
