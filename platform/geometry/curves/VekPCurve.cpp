/*
 * Evaluates curves given as u(t), v(t) on a surface, in the parameter plane and in space, where
 * the chain rule joins the derivatives of curve and surface. Derived classes supply EvalLocalUV
 * for points and EvalIntervalUV for ranges over a stretch; boxes, inversion, patch crossings and
 * the image in space rest on these two. EvalLocal gives the image of a point, EvalInterval an
 * enclosure for a stretch, which it tightens with EvalLocal. Patch borders matter throughout: they
 * decide from which side a point is evaluated, split enclosures and limit continuity.
 */
#include "VekPCurve.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "VekCurveEquations.h"
#include "VekCurveSearch.h"
#include "VekFindArcsNearUV.h"
#include "VekFindLinesNear.h"
#include "VekGeometricObjectsInputError.h"
#include "VekKnotVector.h"
#include "VekLeavesStart.h"
#include "VekMathCircle.h"
#include "VekMathInterval.h"
#include "VekMathLine.h"
#include "VekMathVector2D.h"
#include "VekReferenceVisitor.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"
#include "VekSurfaceTypes.h"
#include "VekTolerance.h"

namespace {
constexpr int kOrders = 6;  // 0 to 5
// The highest bit set: a mask of 5, orders 0 and 2, has a bit width of 3 and gives 2. A mask
// without any of the six bits gives -1.
int HighestOrder(int orders) { return std::bit_width(static_cast<unsigned>(orders) & 63) - 1; }

// The derivatives of orders 3 to `last` of S(u(t), v(t)), from the surface's Taylor coefficients and the derivatives of
// u and v.
template <class T>
void Compose(const T* surface, const T* uv, int last, T* rows) {
  // Powers of u(t + h) - u(t) and of v(t + h) - v(t), as polynomials in h.
  T powers[2][kOrders][kOrders] = {};
  // The k-th coefficient of the first power is the k-th derivative divided by k!. Coefficient 0
  // stays zero, since the value at t is subtracted.
  double factorial = 1;
  for (int k = 1; k <= last; ++k) {
    factorial *= k;
    for (int c = 0; c < 2; ++c) powers[c][1][k] = (1 / factorial) * uv[2 * k + c];
  }
  // Power n is the first power times power n - 1. It has no term below h^n, so k starts at n and i
  // stops where the other factor would run out of terms. For n = 2 and k = 3 the sum is p1 * p2 +
  // p2 * p1.
  for (auto& power : powers)
    for (int n = 2; n <= last; ++n)
      for (int k = n; k <= last; ++k)
        for (int i = 1; i <= k - n + 1; ++i) power[n][k] = power[n][k] + power[1][i] * power[n - 1][k - i];
  // Starts at 2!, so that the first row gets 3! = 6, the factor that turns the coefficient of h^3
  // into the third derivative.
  factorial = 2;
  for (int order = 3; order <= last; ++order) {
    factorial *= order;
    T* const row = rows + 3 * order;
    std::fill(row, row + 3, T());
    // n is the total degree i + j in u and v. Degrees above `order` are left out because their
    // lowest power of h is already too high.
    for (int n = 1; n <= order; ++n)
      for (int j = 0; j <= n; ++j) {
        const int i = n - j;
        T weight = T();
        // A term in u or v alone reads its coefficient directly, with index 1, that of v, when i
        // is 0. A mixed term needs the coefficient of h^order in a product, where the bounds of k
        // skip the zeros below h^i and h^j.
        if (i == 0 || j == 0)
          weight = powers[i == 0][n][order];
        else
          for (int k = i; k <= order - j; ++k) weight = weight + powers[0][i][k] * powers[1][j][order - k];
        // The surface coefficients are already divided by i! and j!, so no binomial factors appear
        // here.
        for (int c = 0; c < 3; ++c) row[c] = row[c] + factorial * (weight * surface[3 * VekJetIndex(i, j) + c]);
      }
  }
}

VekMathInterval Hull(const VekMathInterval& a, const VekMathInterval& b) {
  return VekMathInterval(std::min(a.GetMin(), b.GetMin()), std::max(a.GetMax(), b.GetMax()));
}

// Two enclosures of one thing; should rounding set them apart, the first holds.
VekMathInterval Meet(const VekMathInterval& a, const VekMathInterval& b) {
  const double low = std::max(a.GetMin(), b.GetMin()), high = std::min(a.GetMax(), b.GetMax());
  return low <= high ? VekMathInterval(low, high) : a;
}
}  // namespace

VekPCurve::VekPCurve(VekGeoFactory* holder, VekSurface* surface) : VekCurve(holder), surface_(surface) {
  if (!surface) VekGeometricObjectsInputError::Raise("A curve on a surface needs its surface");
}

VekPCurve::VekPCurve(VekSurface* former) : VekCurve(nullptr), surface_(VekGeometryUse<VekSurface>::Name(former)) {}

VekPCurve::~VekPCurve() = default;

// The surface counts as well: when it changes, the curve moves in space although u(t) and v(t)
// stay the same.
unsigned VekPCurve::GetChangeCounter() const { return VekCurve::GetChangeCounter() + surface_->GetChangeCounter(); }

void VekPCurve::DefinitionChanged() {
  VekCurve::DefinitionChanged();
  // Emptying the cache makes the next request for an equation build the functions anew. Functions
  // handed out before belong to the old set.
  Retire(equationsUV_.Take());
}

void VekPCurve::VisitReferences(VekReferenceVisitor& visitor) const { visitor.Basis(surface_); }

VekPCurve* VekPCurve::GetPCurve(const VekSurface* support) const {
  // No support given means that any will do. The cast is needed because a const method hands out a
  // curve that may be changed.
  return !support || support == surface_.Get() ? const_cast<VekPCurve*>(this) : nullptr;
}

// --- In the parameter plane

void VekPCurve::EvalUV(const VekCrvParam& param, VekCrvEvalCommand command, VekSurParam* p, VekMathVector2D* d1,
                       VekMathVector2D* d2, VekMathVector2D* d3) const {
  int arc;
  double local, rows[8];
  GetPlace(param, arc, local);
  // Bit o stands for the derivative of order o, with two numbers in rows for each. An output is
  // set only if the command asks for it and its pointer is not null; otherwise the caller's value
  // stays.
  const int mask = command.Mask();
  EvalLocalUV(arc, local, mask, rows);
  if (p && mask & 1) surface_->CreateParam(rows[0], rows[1], *p);
  if (d1 && mask & 2) *d1 = VekMathVector2D(rows[2], rows[3]);
  if (d2 && mask & 4) *d2 = VekMathVector2D(rows[4], rows[5]);
  if (d3 && mask & 8) *d3 = VekMathVector2D(rows[6], rows[7]);
}

void VekPCurve::GetSurParam(const VekCrvParam& param, VekSurParam& p) const {
  EvalUV(param, VekCrvEvalCommand::EvalPoint, &p);
}

VekSurParam VekPCurve::GetSurParam(const VekCrvParam& param) const {
  VekSurParam p;
  GetSurParam(param, p);
  return p;
}

std::unique_ptr<VekCurveEquations> VekPCurve::CreateEquationsUV() const { return nullptr; }

void VekPCurve::GetEquationUV(const VekMathFunctionX*& u, const VekMathFunctionX*& v) const {
  const VekMathFunctionX* const* f = equationsUV_.Get([this] { return CreateEquationsUV(); }).GetWhole();
  u = f[0], v = f[1];
}

void VekPCurve::GetArcEquationUV(int arc, const VekMathFunctionX*& u, const VekMathFunctionX*& v) const {
  const VekMathFunctionX* const* f = equationsUV_.Get([this] { return CreateEquationsUV(); }).GetArc(arc);
  u = f[0], v = f[1];
}

void VekPCurve::ComputeRangeUV(int arc, double low, double high, double* lows, double* highs) const {
  // Serves any curve through its two evaluators. A class that knows its extrema in closed form, as
  // VekPConic does, overrides this.
  VekEncloseArc<2>(
      low, high, [&](double t, int orders, double* rows) { EvalLocalUV(arc, t, orders, rows); },
      [&](double a, double b, int orders, VekMathInterval* images) { EvalIntervalUV(arc, a, b, orders, images); }, lows,
      highs);
}

VekSurLimits VekPCurve::GetBoxUV(const VekCrvLimits& limits) const {
  VekSurLimits box;
  GetBoxUV(limits, box);
  return box;
}

void VekPCurve::GetBoxUV(const VekCrvLimits& limits, VekSurLimits& box) const {
  box.SetEmpty();
  if (limits.IsEmpty()) return;
  // The reversed infinite bounds let the first arc set both ends without a special case.
  double low, high, lows[2] = {HUGE_VAL, HUGE_VAL}, highs[2] = {-HUGE_VAL, -HUGE_VAL};
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits span;
    // Local parameters start at 0 in each arc. From local 0.5 in arc 1 to 0.2 in arc 3, the loop
    // takes arc 1 from 0.5 to its end, arc 2 whole and arc 3 from 0 to 0.2; the last arc needs no
    // span, as its end comes from the limits.
    if (arc != last) GetInternalArcLimits(arc, span);
    double a[2], b[2];
    ComputeRangeUV(arc, arc == first ? low : 0, arc == last ? high : span.GetHigh().GetLocalParam(), a, b);
    for (int c = 0; c < 2; ++c) lows[c] = std::min(lows[c], a[c]), highs[c] = std::max(highs[c], b[c]);
  }
  box = VekSurLimits(lows[0], lows[1], highs[0], highs[1], surface_->GetParamReference());
}

void VekPCurve::GetArcBoxUV(int arc, VekSurLimits& box) const {
  const VekCrvLimits limits = GetArcLimits(arc);
  GetBoxUV(limits, box);
}

int VekPCurve::InvertSurParam(const VekSurParam& p, VekCrvParam& param) const {
  // The search covers the widest limits, so a point outside the current ones is found too.
  const VekCrvLimits limits = GetMaxLimits();
  const VekTolerance& tolerance = GetToleranceObject();
  const double point[2] = {p.GetParamU(), p.GetParamV()}, reach = tolerance.Resolution();
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  VekCurveFoot best(limits.GetHighParam() - limits.GetLowParam(), tolerance.Epsg());
  for (const int arc : VekFindArcsNearUV(*this, p, first, last, reach + tolerance.Epsg())) {
    VekCrvLimits span;
    if (arc != last) GetInternalArcLimits(arc, span);
    // Feet from different arcs are compared by their global parameter, since local values start
    // again in each arc.
    VekFindFeet<2>(
        point, arc == first ? low : 0, arc == last ? high : span.GetHigh().GetLocalParam(), reach,
        [&](double t, int orders, double* rows) { EvalLocalUV(arc, t, orders, rows); },
        [&](double a, double b, int orders, VekMathInterval* images) { EvalIntervalUV(arc, a, b, orders, images); },
        [&](double t, double distance) { best.Take(t, arc, GetParamReference()->GetGlobalParam(t, arc), distance); });
  }
  if (best.distance > reach) return 0;
  const bool atLow = best.global <= limits.GetLowParam() + tolerance.Epsg();
  const bool atHigh = best.global >= limits.GetHighParam() - tolerance.Epsg();
  if (atLow || atHigh) {
    // `share` runs from 0 at the low end to 1 at the high end of the widest limits.
    const auto eval = [&](double share) {
      const VekSurParam at = GetSurParam(CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), share)));
      return at;
    };
    // Ends that coincide make a seam only if the curve goes somewhere in between, as a curve
    // shrunk to a point has them too. On a seam the low end is returned with 2, even when the foot
    // was found at the high end.
    if (eval(0).DistanceTo(eval(1)) <= reach && VekLeavesStart(reach, eval)) {
      param = limits.GetLow();
      return 2;
    }
  }
  // The comparison is exact: on an end, the limit's own parameter is handed out instead of one
  // rebuilt from arc and local value.
  param = best.global == limits.GetLowParam()    ? limits.GetLow()
          : best.global == limits.GetHighParam() ? limits.GetHigh()
                                                 : CreateParam(best.local, best.arc);
  return 1;
}

// --- The image in space

void VekPCurve::StayInPatch(int arc, double local, double du, double dv, VekSurParam& place) const {
  // On a border the patch that starts there is evaluated. A curve that ends there comes from the other side.
  const VekSurParamReference* reference = place.GetReference();
  // An axis that is null has no inner borders. Otherwise local value 0 in a patch after the first
  // means that the point lies on the border to the patch before.
  const VekSurPatchAxis *const u = reference->GetAxisU(), *const v = reference->GetAxisV();
  const bool isOnU = u && place.GetPatchU() > u->first && place.GetLocalU() == 0;
  const bool isOnV = v && place.GetPatchV() > v->first && place.GetLocalV() == 0;
  // Only a curve with growing u or v arrives from the patch before; a falling one comes out of the
  // patch already chosen, and nothing needs to change.
  if (!(isOnU && du > 0) && !(isOnV && dv > 0)) return;
  // Without a knot vector, the stored high limit is the end of the only arc.
  double low = 0, end = GetStoredLimits().GetHighParam();
  if (const VekKnotVector* knots = GetKnotVector()) knots->GetInternalExtremities(arc, low, end);
  // Before its end the arc goes on into the patch that was chosen, so the correction is for the
  // end alone.
  if (local < end) return;
  const int patchU = place.GetPatchU() - (isOnU && du > 0), patchV = place.GetPatchV() - (isOnV && dv > 0);
  // The global position stays, expressed from the start of the other patch: if patch 1 starts at 0
  // and patch 2 at 2, the value 2 changes from local 0 in patch 2 to local 2 in patch 1.
  place = VekSurParam(place.GetParamU() - reference->GetLowU(patchU), patchU,
                      place.GetParamV() - reference->GetLowV(patchV), patchV, reference);
}

void VekPCurve::EvalLocal(int arc, double local, int orders, double* rows) const {
  const int order = HighestOrder(orders);
  double p[2 * kOrders];
  // The mask sets all bits up to `order`, 7 for order 2, because the chain rule needs the lower
  // derivatives of u and v even if only the highest one is asked for.
  EvalLocalUV(arc, local, (2 << order) - 1, p);
  constexpr int kCommands[4] = {VekSurEvalCommand::EvalPoint, VekSurEvalCommand::EvalFirstDeriv,
                                VekSurEvalCommand::EvalSecondDeriv, VekSurEvalCommand::EvalThirdDeriv};
  int command = 0;
  for (int o = 0; o <= std::min(order, 3); ++o) command |= kCommands[o];
  VekSurParam place;
  surface_->CreateParam(p[0], p[1], place);
  // Must come before the surface is evaluated, whose derivatives may differ on the two sides of a
  // border. It needs the first derivatives, so it is left out when only the point is wanted.
  if (order > 0) StayInPatch(arc, local, p[2], p[3], place);
  VekSurEvalLocal s;
  double jet[3 * VekJetSize(5)];
  if (order <= 3) {
    surface_->Eval(place, command, s);
  } else {  // one evaluation for all orders: supports may be built on curves themselves
    surface_->EvalJet(place.GetPatchU(), place.GetPatchV(), place.GetParamU(), place.GetParamV(), order, jet);
    // The jet holds Taylor coefficients; the factors turn them into the plain derivatives that the
    // formulas below expect. The 30 numbers are ten vectors: the point, two first, three second
    // and four third derivatives.
    for (int k = 0; k < 30; ++k) s.values[k] = kVekJetFactor[k / 3] * jet[k];
  }
  const double u1 = p[2], v1 = p[3];
  const double *x = s.values, *xu = x + 3, *xv = x + 6, *xuu = x + 9, *xuv = x + 12, *xvv = x + 15, *xuuu = x + 18,
               *xuuv = x + 21, *xuvv = x + 24, *xvvv = x + 27;
  if (orders & VekEvalValue) std::copy(x, x + 3, rows);
  if (orders & VekEvalFirst)
    for (int c = 0; c < 3; ++c) rows[3 + c] = xu[c] * u1 + xv[c] * v1;
  // These early returns also guard the reading of p, which is filled only up to `order`.
  if (order < 2) return;
  const double u2 = p[4], v2 = p[5];
  if (orders & VekEvalSecond)
    for (int c = 0; c < 3; ++c)
      rows[6 + c] = (xuu[c] * u1 + 2 * xuv[c] * v1) * u1 + xvv[c] * v1 * v1 + xu[c] * u2 + xv[c] * v2;
  if (order < 3) return;
  const double u3 = p[6], v3 = p[7];
  for (int c = 0; c < 3; ++c)
    rows[9 + c] = ((xuuu[c] * u1 + 3 * xuuv[c] * v1) * u1 + 3 * xuvv[c] * v1 * v1) * u1 + xvvv[c] * v1 * v1 * v1 +
                  3 * (xuu[c] * u1 * u2 + xuv[c] * (u1 * v2 + v1 * u2) + xvv[c] * v1 * v2) + xu[c] * u3 + xv[c] * v3;
  // Fills the rows from 3 to `order`, so row 3 is written again here. `rows` needs room for each
  // order up to the highest asked for, even for orders that the mask leaves out.
  if (order > 3) Compose(jet, p, order, rows);
}

void VekPCurve::EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const {
  // One derivative more than asked for, where there is one, tightens an image by the mean value theorem.
  const int asked = HighestOrder(orders), order = std::max(asked, std::min(asked + 1, 2));
  // Asked for order 0 this computes up to 1, for 1 and 2 up to 2, and from 3 on just what was
  // asked for.
  VekMathInterval p[2 * kOrders];
  EvalIntervalUV(arc, low, high, (2 << order) - 1, p);
  int firstU, firstV, lastU, lastV;
  const VekSurParamReference* reference = surface_->GetParamReference();
  // The lowest and the highest corner of the box in the parameter plane give the first and last
  // patch in each direction.
  reference->Locate(p[0].GetMin(), p[1].GetMin(), firstU, firstV);
  reference->Locate(p[0].GetMax(), p[1].GetMax(), lastU, lastV);
  // A stretch that ends on a border by its meaning reaches over it by rounding.
  const auto leaveOut = [](const VekSurPatchAxis* axis, const VekMathInterval& range, int& first, int& last) {
    const double margin = 1e-12 * range.Length();
    // A patch goes when the range only touches its border, be it the last or the first one. The
    // test `last > first` keeps at least one patch.
    if (last > first && range.GetMax() <= axis->GetLow(last) + margin) --last;
    if (last > first && range.GetMin() >= axis->GetLow(first + 1) - margin) ++first;
  };
  leaveOut(reference->GetAxisU(), p[0], firstU, lastU);
  leaveOut(reference->GetAxisV(), p[1], firstV, lastV);
  // A long stretch passes many patches, but far fewer than its box covers: halves then.
  constexpr int kMostPatches = 4;
  // On a damaged curve, which may run off that far, rounding alone can span patches: halving leads nowhere there.
  const auto isRounding = [&](int c) {
    constexpr double kWide = 10;  // times the way that the speed allows
    // By the mean value theorem a coordinate moves at most its highest speed times the length of
    // the stretch. With speed 1 over a length of 0.01, a range of 0.5 is wider than 10 * 0.01 and
    // counts as rounding. Negated, so that NaN does too.
    const double speed = std::max(std::fabs(p[2 + c].GetMin()), std::fabs(p[2 + c].GetMax()));
    return !(p[c].Length() <= kWide * speed * (high - low));
  };
  const double middle = 0.5 * (low + high);
  // Three by two patches are 6 and cause a split. The recursion ends at four patches or fewer,
  // when both coordinates are wide by rounding alone, or when the stretch is tiny against its
  // parameters.
  if ((lastU - firstU + 1) * (lastV - firstV + 1) > kMostPatches && !(isRounding(0) && isRounding(1)) &&
      high - low > 1e-6 * (std::fabs(low) + std::fabs(high))) {
    VekMathInterval first[3 * kOrders], second[3 * kOrders];
    EvalInterval(arc, low, middle, orders, first);
    EvalInterval(arc, middle, high, orders, second);
    // The halves hold only the orders asked for, so only those may be joined.
    for (int o = 0; o <= asked; ++o)
      for (int c = 3 * o; orders & 1 << o && c < 3 * o + 3; ++c) images[c] = Hull(first[c], second[c]);
    return;
  }
  VekMathInterval found[3 * kOrders];
  bool isFirst = true;
  for (int i = firstU; i <= lastU; ++i) {
    // Each patch gets only its own part of the range: u from 1 to 5 with a border at 3 is
    // evaluated as 1 to 3 and as 3 to 5.
    const VekMathInterval u(i == firstU ? p[0].GetMin() : reference->GetLowU(i),
                            i == lastU ? p[0].GetMax() : reference->GetLowU(i + 1));
    for (int j = firstV; j <= lastV; ++j) {
      const VekMathInterval v(j == firstV ? p[1].GetMin() : reference->GetLowV(j),
                              j == lastV ? p[1].GetMax() : reference->GetLowV(j + 1));
      VekMathInterval s[3 * VekJetSize(5)];  // Taylor coefficients: point, Su, Sv, Suu/2, Suv, Svv/2 ...
      VekMathInterval higher[3 * kOrders];
      surface_->EvalJet(i, j, u, v, order, s);
      // The same composition as for points, carried out with intervals.
      if (order > 2) Compose(s, p, order, higher);
      for (int c = 0; c < 3; ++c) {
        VekMathInterval value[kOrders] = {s[c], s[3 + c] * p[2] + s[6 + c] * p[3]};
        for (int o = 3; o <= order; ++o) value[o] = higher[3 * o + c];
        // `square` treats both factors as one value: [-1, 2] squared is [0, 4], while the product
        // of two such intervals would reach down to -2. The factors 2 undo the halves in the
        // Taylor coefficients of Suu and Svv.
        if (order >= 2)
          value[2] = 2 * (s[9 + c] * square(p[2]) + s[15 + c] * square(p[3])) + 2 * (s[12 + c] * (p[2] * p[3])) +
                     s[3 + c] * p[4] + s[6 + c] * p[5];
        for (int o = 0; o <= order; ++o) found[3 * o + c] = isFirst ? value[o] : Hull(found[3 * o + c], value[o]);
      }
      isFirst = false;
    }
  }
  // The larger half is taken because the middle is rounded, so that the step covers both ends.
  const double reach = std::max(middle - low, high - middle);
  if (reach > 0 && firstU == lastU && firstV == lastV) {  // derivatives may jump between patches
    double point[3 * kOrders];
    EvalLocal(arc, middle, (1 << order) - 1, point);
    const VekMathInterval step(-reach, reach);
    const int continuity = surface_->GetContinuityInPatch(firstU, firstV);
    // Goes down from the highest order, so that each one profits from the derivative just
    // tightened above it. Orders beyond the continuity inside the patch are left out, since a jump
    // breaks the mean value theorem.
    for (int o = continuity < 3 ? std::min(order - 1, continuity) : order - 1; o >= 0; --o)
      for (int c = 0; c < 3; ++c) {
        const double x = point[3 * o + c], noise = 1e-14 * std::max(std::fabs(x), std::fabs(found[3 * o + c].Length()));
        // With 5 in the middle, a derivative in [1, 2] and a reach of 0.1, the value lies in [4.8,
        // 5.2]. The noise allows for the rounding of the point itself.
        found[3 * o + c] = Meet(found[3 * o + c], VekMathInterval(x - noise, x + noise) + found[3 * o + 3 + c] * step);
      }
  }
  for (int o = 0; o <= asked; ++o)
    if (orders & 1 << o) std::copy(found + 3 * o, found + 3 * o + 3, images + 3 * o);
}

int VekPCurve::GetPlaneFrame(VekMathPoint& origin, VekMathVector& a, VekMathVector& b) const {
  const VekSurface* basic = surface_->GetBasicSurface();
  if (!basic || !basic->IsATypeOf(VekPlaneType)) return 0;
  // A plane is linear in u and v, so the point and the two first derivatives at (0, 0) describe
  // all of it. On other supports the method returns 0 and leaves the outputs as they were.
  const VekSurParam zero(0, 0, basic->GetParamReference());
  basic->EvalPoint(zero, origin);
  basic->EvalFirstDeriv(zero, a, b);
  return 1;
}

std::unique_ptr<VekCurveEquations> VekPCurve::CreateLinearImage(const VekMathPoint&, const VekMathVector&,
                                                                const VekMathVector&) const {
  return nullptr;
}

std::unique_ptr<VekCurveEquations> VekPCurve::CreateEquations() const {
  VekMathPoint origin;
  VekMathVector a, b;
  // The closed form needs both a plane as support and a class that overrides CreateLinearImage; if
  // either is missing, the general equations of VekCurve serve.
  if (GetPlaneFrame(origin, a, b))
    if (std::unique_ptr<VekCurveEquations> closedForm = CreateLinearImage(origin, a, b)) return closedForm;
  return VekCurve::CreateEquations();
}

int VekPCurve::HasMathCurve() const {
  // Builds the form and drops it again, so a caller that wants the curve itself does better to
  // call CreateMathCurve and test for null.
  const std::unique_ptr<VekMathCurve> form(CreateMathCurve());
  return form != nullptr;
}

VekMathCurve* VekPCurve::CreateMathLineOrCircle(bool isLine) const {
  VekMathPoint point;
  VekMathVector d1, d2;
  // Position, speed and curvature at parameter 0 stand for the whole curve, so the caller must
  // already know that its image is a line or a circle run through at constant speed.
  Eval(CreateParam(0.), VekCrvEvalCommand::EvalUpToSecondDerivative, &point, &d1, &d2);
  const double speed = d1.Norm(), turn = d2.Norm();
  if (!(speed > GetToleranceObject().RelativeEpsilon())) return nullptr;  // shrunk to a point
  if (isLine) {
    auto* line = new VekMathLine(point, d1);
    line->SetScale(speed);
    return line;
  }
  if (!(turn > 0)) return nullptr;
  // At constant speed the second derivative points to the centre and has length speed² / radius.
  // Speed 2 and length 4 give radius 1 and 2 radians per unit of the parameter; the reversed
  // direction leads from the centre to the point at parameter 0.
  const double radius = speed * speed / turn;
  const VekMathVector first = (-1 / turn) * d2;
  return new VekMathCircle(point - radius * first, first, d1 / speed, radius, speed / radius);
}

VekCurve* VekPCurve::Create3DCurve(VekGeoFactory*) const { return nullptr; }

VekPCurve* VekPCurve::CreateTransformed(VekGeoFactory*, VekSurface*, const VekMathTransformation2D&,
                                        VekMathTransformation1D&) const {
  return nullptr;
}

int VekPCurve::GetContinuityInArcs() const {
  int continuity = surface_->GetContinuityAcrossPatches();
  // Inner lines listed under an order leave at most one order less: a line under 2 limits the
  // continuity to 1.
  for (int order = 3; order > 0; --order)
    if (!surface_->GetInnerLines(order).empty()) continuity = std::min(continuity, order - 1);
  return continuity;
}

int VekPCurve::GetContinuityAcrossArcs() const {
  const int own = VekCurve::GetContinuityAcrossArcs();  // the border of an arc may lie on that of a patch
  return own == kSmooth ? own : std::min(own, GetContinuityInArcs());
}

void VekPCurve::FindKinks(int arc, int order, double low, double high, std::vector<double>& kinks) const {
  if (GetContinuityInArcs() >= order) return;
  // The crossings are searched in global parameters but wanted in local ones. For an arc that
  // starts at 10, local 1 to 3 is searched as 11 to 13, and a crossing at 12 is reported as 2.
  // Crossings on the two ends are left out.
  const double shift = GetParamReference()->GetGlobalParam(low, arc) - low;
  std::vector<double> found;
  FindPatchCrossings(low + shift, high + shift, found);
  for (const double kink : found)
    if (kink - shift > low && kink - shift < high) kinks.push_back(kink - shift);
}

int VekPCurve::FindPatchCrossings(double low, double high, std::vector<double>& params) const {
  // The caller's vector may already hold values; only those added here are sorted, thinned out and
  // counted.
  const size_t before = params.size();
  int firstArc, lastArc;
  double start, end;
  VekCrvLimits(low, high, GetParamReference()).GetLocalExtremities(start, end, firstArc, lastArc);
  std::vector<VekSurLine> lines;
  for (int arc = firstArc; arc <= lastArc; ++arc) {
    VekCrvLimits span;
    if (arc != lastArc) GetInternalArcLimits(arc, span);
    const double from = arc == firstArc ? start : 0, to = arc == lastArc ? end : span.GetHigh().GetLocalParam();
    double lows[2], highs[2];
    ComputeRangeUV(arc, from, to, lows, highs);
    lines.clear();
    VekFindLinesNear(*surface_, lows, highs, lines);
    const double size[2] = {highs[0] - lows[0], highs[1] - lows[1]};
    for (const VekSurLine& line : lines) {
      // The smallest value of a * u + b * v over the box takes the high end where a coefficient is
      // negative. With a = 1, b = -1, u in 0 to 2 and v in 1 to 4 it is -4, and the spread of 5
      // leads up to 1, so a line with c = 3 is skipped.
      const double least = line.a * (line.a < 0 ? highs : lows)[0] + line.b * (line.b < 0 ? highs : lows)[1];
      const double spread = std::fabs(line.a) * size[0] + std::fabs(line.b) * size[1];
      // If the value hardly changes over the whole box, the arc has no distinct crossing with the
      // line.
      const bool runsAlong = spread <= GetToleranceObject().Epsg();
      if (line.c < least || line.c > least + spread || runsAlong) continue;  // or it lies beside the line
      // Far from the origin, rounding hides where an arc leaves a line slowly.
      const double rounding = GetToleranceObject().RelativeEpsilon() * std::fabs(line.c);
      std::vector<double> roots;
      // Crossings are the roots of f, the value of a * u + b * v less c. The first function gives
      // f and its derivative at a point, the second encloses both over a stretch.
      VekFindCrossings(
          from, to, std::max(GetToleranceObject().MinLength(), rounding),
          [&](double t, double& f, double& df) {
            double rows[8];
            EvalLocalUV(arc, t, 3, rows);
            f = line.a * rows[0] + line.b * rows[1] - line.c, df = line.a * rows[2] + line.b * rows[3];
          },
          [&](double a, double b, VekMathInterval& f, VekMathInterval& df) {
            VekMathInterval images[6];
            EvalIntervalUV(arc, a, b, 3, images);
            f = line.a * images[0] + line.b * images[1] - line.c, df = line.a * images[2] + line.b * images[3];
          },
          roots);
      for (double t : roots) params.push_back(GetParamReference()->GetGlobalParam(t, arc));
    }
  }
  // A crossing on the border of two arcs, or at a corner where two lines meet, can be found twice.
  // After sorting, values closer than 1e-10 of the searched length become one: 1e-8 for a search
  // from 0 to 100.
  std::sort(params.begin() + before, params.end());
  const double same = 1e-10 * (high - low);
  params.erase(std::unique(params.begin() + before, params.end(), [&](double a, double b) { return b - a <= same; }),
               params.end());
  return static_cast<int>(params.size() - before);
}
