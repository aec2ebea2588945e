/*
 * Handles straight lines in a parameter plane, run through by length: the parameter of a point is
 * its projection on the unit direction, du_ * u + dv_ * v. Define derives the direction, the
 * origin, the range and the two linear functions from the end points, and both the constructor and
 * Set go through it. The given ends are kept beside the derived values so that evaluation there
 * returns them without rounding. On planes, and along iso curves of canonical surfaces, the image
 * may have an exact form as a line or circle, from which Create3DCurve works.
 */
#include "VekPLine.h"

#include <algorithm>
#include <cmath>

#include "VekCircle.h"
#include "VekCurveEquations.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekLine.h"
#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathLine.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekSurfaceTypes.h"
#include "VekTolerance.h"

// The coefficients of u_ and v_ are placeholders until Define sets them.
VekPLine::VekPLine(VekGeoFactory* holder, const VekSurParam& start, const VekSurParam& end, VekSurface* surface)
    : VekPCurve(holder, surface), u_(0., 0.), v_(0., 0.) {
  if (!Define(start, end)) VekGeometricObjectsInputError::Raise("The ends of a line in a parameter plane are equal");
}

// Returns 0 for coinciding ends and raises for ends that are not finite. Both happen before the
// first member is written, so the former line survives.
int VekPLine::Define(const VekSurParam& start, const VekSurParam& end) {
  const double u0 = start.GetParamU(), v0 = start.GetParamV(), u1 = end.GetParamU(), v1 = end.GetParamV();
  const double square = (u1 - u0) * (u1 - u0) + (v1 - v0) * (v1 - v0);
  // The square of an ordinary length loses nothing, and search loops come here by the million.
  const double length = square > 1e-200 && square < 1e200 ? std::sqrt(square) : std::hypot(u1 - u0, v1 - v0);
  // Testing the length is enough: a NaN or infinite coordinate shows up in it, and so does a
  // difference that overflows.
  if (!std::isfinite(length))
    VekGeometricObjectsInputError::Raise("The ends of a line in a parameter plane are not finite");
  if (!(length > 0)) return 0;
  start_ = start, end_ = end;
  // Along an axis the direction, the coordinate that stays and the one that runs are all exact.
  du_ = v0 == v1 ? std::copysign(1., u1 - u0) : u0 == u1 ? 0 : (u1 - u0) / length;
  dv_ = u0 == u1 ? std::copysign(1., v1 - v0) : v0 == v1 ? 0 : (v1 - v0) / length;
  low_ = du_ * u0 + dv_ * v0, high_ = du_ * u1 + dv_ * v1;
  // From (1, 1) to (4, 5) the direction is (0.6, 0.8) and the range [1.4, 6.4]. The offset is 0.6
  // - 0.8 = -0.2, which puts the origin at (0.16, -0.12); at t = 1.4 this gives (1, 1) again.
  const double offset =
      du_ * v0 - dv_ * u0;  // signed distance from the origin: the point at t = 0 stands that far beside it
  u0_ = du_ == 0 ? u0 : -dv_ * offset;
  v0_ = dv_ == 0 ? v0 : du_ * offset;
  u_.SetCoefficients(du_, u0_);
  v_.SetCoefficients(dv_, v0_);
  limits_.SetExtremities(low_, high_, GetParamReference());
  return 1;
}

// Checks come first: neither a missing surface nor equal ends change the curve. A result of 0
// means that the old line and the old support are still in place.
int VekPLine::Set(const VekSurParam& start, const VekSurParam& end, VekSurface* surface) {
  if (!surface) VekGeometricObjectsInputError::Raise("A curve on a surface needs its surface");
  if (surface_.Get() != surface) RequireBasis(surface);
  if (!Define(start, end)) return 0;
  if (surface_.Get() != surface) {
    // The curve's change counter includes that of its support, so the old support's count is taken
    // over before that support is let go.
    TakeOverChanges(surface_->GetChangeCounter());
    surface_ = VekGeometryUse<VekSurface>(surface);
  }
  // Comes last, when the new ends and the new support are both in place.
  DefinitionChanged();
  return 1;
}

// No tolerance is needed, as Define stores an exact 0 for a coordinate that stays. A line from (2,
// 0) to (2, 5) keeps u and gives VekIsoU.
VekIsoParameter VekPLine::GetIsoParameter() const { return du_ == 0 ? VekIsoU : dv_ == 0 ? VekIsoV : VekIsoNone; }

// Clips the endless line against the box of the support, first in u, then in v. With a box from 0
// to 10 both ways, the line from (1, 1) to (4, 5) gets [-0.27, 16.4] from u and [0.15, 12.65] from
// v, so [0.15, 12.65] in all.
void VekPLine::GetMaxLimits(VekCrvLimits& limits) const {
  double low = -HUGE_VAL, high = HUGE_VAL, box[4];
  surface_->GetMaxLimits().GetExtremities(box[0], box[1], box[2], box[3]);
  const double origin[2] = {u0_, v0_}, direction[2] = {du_, dv_};
  for (int c = 0; c < 2; ++c) {
    // There is no division for a coordinate that stays. It either sets no bound or, outside the
    // box, empties the range.
    if (direction[c] == 0) {
      if (origin[c] < box[c] || origin[c] > box[c + 2]) low = HUGE_VAL;  // beside the surface
      continue;
    }
    double a = (box[c] - origin[c]) / direction[c], b = (box[c + 2] - origin[c]) / direction[c];
    // A negative direction meets the upper border first.
    if (a > b) std::swap(a, b);
    low = std::max(low, a), high = std::min(high, b);
  }
  // An empty range falls back on the definition, and the line below it widens the result so that
  // it holds [low_, high_] in any case. InvertSurParam relies on this order when it clamps.
  if (!(low < high)) low = low_, high = high_;
  limits.SetExtremities(std::min(low, low_), std::max(high, high_), GetParamReference());
}

void VekPLine::EvalLocalUV(int, double local, int orders, double* rows) const {
  if (orders & VekEvalValue) {
    if (local == low_)
      rows[0] = start_.GetParamU(), rows[1] = start_.GetParamV();
    else if (local == high_)
      rows[0] = end_.GetParamU(), rows[1] = end_.GetParamV();
    else
      rows[0] = u0_ + local * du_, rows[1] = v0_ + local * dv_;
  }
  if (orders & VekEvalFirst) rows[2] = du_, rows[3] = dv_;
  for (int o = 2; o < 6; ++o)
    if (orders & 1 << o) rows[2 * o] = rows[2 * o + 1] = 0;
}

void VekPLine::EvalIntervalUV(int, double low, double high, int orders, VekMathInterval* images) const {
  const double origin[2] = {u0_, v0_}, direction[2] = {du_, dv_};
  for (int c = 0; c < 2; ++c) {
    if (orders & VekEvalValue)
      images[c] = direction[c] == 0 ? VekMathInterval(origin[c], origin[c])
                                    : direction[c] * VekMathInterval(low, high) + origin[c];
    if (orders & VekEvalFirst) images[2 + c] = VekMathInterval(direction[c], direction[c]);
    for (int o = 2; o < 6; ++o)
      if (orders & 1 << o) images[2 * o + c] = VekMathInterval();
  }
}

void VekPLine::ComputeRangeUV(int, double low, double high, double* lows, double* highs) const {
  double a[8], b[8];  // exact at the ends of the definition: callers compare extents with 0
  EvalLocalUV(1, low, 1, a);
  EvalLocalUV(1, high, 1, b);
  // Each coordinate is linear in the parameter, so its extremes stand at the two ends.
  for (int c = 0; c < 2; ++c) lows[c] = std::min(a[c], b[c]), highs[c] = std::max(a[c], b[c]);
}

void VekPLine::GetEquationUV(const VekMathFunctionX*& u, const VekMathFunctionX*& v) const { u = &u_, v = &v_; }
void VekPLine::GetArcEquationUV(int, const VekMathFunctionX*& u, const VekMathFunctionX*& v) const { u = &u_, v = &v_; }

std::unique_ptr<VekCurveEquations> VekPLine::CreateLinearImage(const VekMathPoint& origin, const VekMathVector& a,
                                                               const VekMathVector& b) const {
  // Putting u = u0_ + t * du_ and v = v0_ + t * dv_ into origin + u * a + v * b leaves a constant
  // point and a constant direction.
  const VekMathPoint start = origin + (u0_ * a + v0_ * b);
  const VekMathVector direction = du_ * a + dv_ * b;
  auto result = std::make_unique<VekCurveEquations>(3, 1, 1);
  const double p[3] = {start.GetX(), start.GetY(), start.GetZ()};
  for (int c = 0; c < 3; ++c) {
    // Own keeps the function in result and hands back a plain pointer. The same function serves
    // the arc and the whole curve, since local and global parameter agree.
    const VekMathFunctionX* f = result->Own(std::make_unique<VekMathLinearX>(direction[c], p[c]));
    result->SetArc(1, c, f);
    result->SetWhole(c, f);
  }
  return result;
}

int VekPLine::InvertSurParam(const VekSurParam& p, VekCrvParam& param) const {
  const VekCrvLimits limits = GetMaxLimits();
  // The projection is the parameter of the nearest point. Clamping to the maximal limits, not the
  // current ones, also finds points on the extension of a shortened line.
  const double t = std::clamp(du_ * p.GetParamU() + dv_ * p.GetParamV(), limits.GetLowParam(), limits.GetHighParam());
  double foot[8];
  EvalLocalUV(1, t, 1, foot);
  // The distance in the parameter plane decides; written as a negated comparison, it turns NaN
  // away too.
  if (!(std::hypot(foot[0] - p.GetParamU(), foot[1] - p.GetParamV()) <= GetToleranceObject().Resolution())) return 0;
  CreateParam(t, param);
  return 1;
}

VekMathCurve* VekPLine::CreateMathCurve() const {
  const VekSurface* basic = surface_->GetBasicSurface();
  if (!basic) return nullptr;
  if (basic->IsATypeOf(VekPlaneType)) return CreateMathLineOrCircle(true);
  const VekIsoParameter kind = GetIsoParameter();
  if (kind == VekIsoNone || !basic->IsATypeOf(VekCanonicalSurfaceType)) return nullptr;
  // An iso curve whose bit is set in the mask is straight; otherwise it is taken as a circle.
  return CreateMathLineOrCircle((basic->GetStraightIso() & kind) != 0);
}

VekCurve* VekPLine::Create3DCurve(VekGeoFactory* factory) const {
  const std::unique_ptr<VekMathCurve> form(CreateMathCurve());
  const VekCrvLimits limits = GetLimits();
  // When there is no math form, both casts give null and the function ends with null. The form
  // itself is deleted on return.
  if (const auto* line = dynamic_cast<const VekMathLine*>(form.get()))
    return VekMakeGeometry<VekLine>(factory, line->GetOrigin(), line->GetDirection(), limits.GetLowParam(),
                                    limits.GetHighParam(), line->GetScale());
  if (const auto* circle = dynamic_cast<const VekMathCircle*>(form.get())) {
    VekMathVector first, second;
    circle->GetDirections(first, second);
    const double start = circle->ConvertParamToAngle(limits.GetLowParam());
    const double end = circle->ConvertParamToAngle(limits.GetHighParam());
    // The cap keeps rounding in the two conversions from taking the end past a full turn.
    return VekMakeGeometry<VekCircle>(factory, circle->GetCenter(), first, second, circle->GetRadius(), start,
                                      std::min(end, start + Vek2PI));
  }
  return nullptr;
}

VekPCurve* VekPLine::CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                                       const VekMathTransformation2D& transformation,
                                       VekMathTransformation1D& paramMap) const {
  const VekMathPoint2D a = transformation * VekMathPoint2D(start_.GetParamU(), start_.GetParamV());
  const VekMathPoint2D b = transformation * VekMathPoint2D(end_.GetParamU(), end_.GetParamV());
  auto* line = VekMakeGeometry<VekPLine>(factory, target->CreateParam(a.GetX(), a.GetY()),
                                         target->CreateParam(b.GetX(), b.GetY()), target);
  // Both parameters run linearly between the ends, so two pairs fix the map. Moving the line from
  // (1, 1) to (4, 5) by 1 in u changes [1.4, 6.4] to [2, 7]: stretch 1, offset 0.6.
  const double stretch = (line->high_ - line->low_) / (high_ - low_);
  paramMap.SetCoef(stretch, line->low_ - stretch * low_);
  return line;
}

void VekPLine::Write(VekGeometryWriter& out) const {
  // The surface goes first because Read needs it to make the two surface parameters.
  out.Reference(surface_);
  out.Param(start_);
  out.Param(end_);
}

static VekGeometry* Read(VekGeometryReader& in) {
  auto* surface = in.Reference<VekSurface>();
  const VekSurParam start = in.Param(surface), end = in.Param(surface);
  return in.Make<VekPLine>(start, end, surface);
}
static const VekGeometryKind kind(VekPLine::kType, "VekPLine", &Read);
