/*
 * Evaluates origin + t * scale * direction, with closed formulas in place of any search. There is
 * one arc, whose local value is the global parameter; arc numbers passed in are therefore ignored,
 * and CreateEquations() gives the arc and the whole curve the same functions. ComputeBox() and
 * InvertPoint() are built on the evaluation. The setters check their input before they store it,
 * then call DefinitionChanged().
 */
#include "VekLine.h"

#include <algorithm>
#include <cmath>

#include "VekCurveEquations.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathBox.h"
#include "VekMathInterval.h"
#include "VekMathLine.h"
#include "VekMathLinearX.h"
#include "VekTolerance.h"

VekLine::VekLine(VekGeoFactory* holder, const VekMathPoint& origin, const VekMathVector& direction, double low,
                 double high, double scale)
    : VekCurve(holder), origin_(origin), direction_(direction), scale_(scale) {
  // One test for all data: an infinite or undefined summand makes the sum so, too, and opposite
  // infinities give an undefined one. A scale of 0 is refused because GetMaxLimits() and
  // InvertPoint() divide by it.
  const double sum = origin.GetX() + origin.GetY() + origin.GetZ() + low + high + scale + direction.SquareNorm();
  if (!std::isfinite(sum) || !(direction.SquareNorm() > 0) || scale == 0)
    VekGeometricObjectsInputError::Raise("The data of a line are not finite, or its direction is null");
  VekCrvLimits limits;
  limits.SetExtremities(low, high, GetParamReference());
  StoreLimits(limits);
}

void VekLine::SetOrigin(const VekMathPoint& origin) {
  if (!std::isfinite(origin.GetX() + origin.GetY() + origin.GetZ()))
    VekGeometricObjectsInputError::Raise("The origin of a line is not finite");
  origin_ = origin;
  DefinitionChanged();
}

void VekLine::SetDirection(const VekMathVector& direction) {
  if (!(direction.SquareNorm() > 0) || !std::isfinite(direction.SquareNorm()))
    VekGeometricObjectsInputError::Raise("The direction of a line is null or not finite");
  direction_ = direction;
  // The length of the argument has no effect: the scale alone sets how fast the parameter runs
  // along the line.
  direction_.Normalize();
  DefinitionChanged();
}

void VekLine::GetMaxLimits(VekCrvLimits& limits) const {
  // The model size as a parameter distance: size 1000 and scale -2 give 500, the sign being
  // dropped to keep low below high.
  const double reach = GetToleranceObject().ModelSize() / std::fabs(scale_);
  // Limits that creation gave beyond the model space count as well.
  limits.SetExtremities(std::min(-reach, limits_.GetLowParam()), std::max(reach, limits_.GetHighParam()),
                        GetParamReference());
}

void VekLine::EvalLocal(int, double local, int orders, double* rows) const {
  const double s = local * scale_;
  const double d[3] = {direction_.GetX(), direction_.GetY(), direction_.GetZ()};
  if (orders & VekEvalValue)
    rows[0] = origin_.GetX() + s * d[0], rows[1] = origin_.GetY() + s * d[1], rows[2] = origin_.GetZ() + s * d[2];
  // Row o starts at 3 * o, and only the rows asked for are written; the others keep what the
  // caller had in them.
  if (orders & VekEvalFirst)
    for (int c = 0; c < 3; ++c) rows[3 + c] = scale_ * d[c];
  for (int o = 2; o < 6; ++o)
    if (orders & 1 << o) std::fill(rows + 3 * o, rows + 3 * o + 3, 0.0);
}

void VekLine::EvalInterval(int, double low, double high, int orders, VekMathInterval* images) const {
  const VekMathInterval t(low, high);
  const double o[3] = {origin_.GetX(), origin_.GetY(), origin_.GetZ()};
  const double d[3] = {direction_.GetX(), direction_.GetY(), direction_.GetZ()};
  for (int c = 0; c < 3; ++c) {
    if (orders & VekEvalValue) images[c] = d[c] * (scale_ * t) + o[c];
    // Constant along the line, but widened outward to cover the rounding of the product.
    if (orders & VekEvalFirst) images[3 + c] = VekMathInterval::Outward(scale_ * d[c], scale_ * d[c]);
    // This `o` is an order of derivation and hides the origin array above.
    for (int o = 2; o < 6; ++o)
      if (orders & 1 << o) images[3 * o + c] = VekMathInterval();
  }
}

void VekLine::ComputeBox(int, double low, double high, VekMathBox& box) const {
  VekMathInterval images[3];
  // Each coordinate is linear in the parameter, so its image runs between its two end values and
  // the box is tight but for rounding.
  EvalInterval(1, low, high, VekEvalValue, images);
  box = VekMathBox(VekMathPoint(images[0].GetMin(), images[1].GetMin(), images[2].GetMin()),
                   VekMathPoint(images[0].GetMax(), images[1].GetMax(), images[2].GetMax()));
}

std::unique_ptr<VekCurveEquations> VekLine::CreateEquations() const {
  auto result = std::make_unique<VekCurveEquations>(3, 1, 1);
  const double o[3] = {origin_.GetX(), origin_.GetY(), origin_.GetZ()};
  const double d[3] = {direction_.GetX(), direction_.GetY(), direction_.GetZ()};
  for (int c = 0; c < 3; ++c) {
    // Owned once by the result and entered twice, for the arc and for the whole curve.
    const VekMathFunctionX* f = result->Own(std::make_unique<VekMathLinearX>(scale_ * d[c], o[c]));
    result->SetArc(1, c, f);
    result->SetWhole(c, f);
  }
  return result;
}

VekMathCurve* VekLine::CreateMathCurve() const {
  auto* line = new VekMathLine(origin_, direction_);
  // Without the scale, the same parameter would lead to another point on the mathematical line.
  line->SetScale(scale_);
  return line;
}

int VekLine::InvertPoint(const VekMathPoint& point, const VekCrvLimits& limits, VekCrvParam& param) const {
  if (limits.IsEmpty()) return 0;
  // Projects the point onto the line and turns the distance from the origin into a parameter: with
  // direction x, scale 2 and origin 0, the point (6, 0, 0) gives 3.
  const double t = ((point - origin_) * direction_) / scale_;
  const double inside = std::clamp(t, limits.GetLowParam(), limits.GetHighParam());
  // At a limit, the limit's own parameter object is returned instead of a new one with an equal
  // value.
  const VekCrvParam found = inside == limits.GetLowParam()    ? limits.GetLow()
                            : inside == limits.GetHighParam() ? limits.GetHigh()
                                                              : CreateParam(inside);
  // Tested after clamping, so a point on the line but beyond the limits is found only within the
  // resolution of the end. On failure `param` is left unchanged.
  if (!(EvalPoint(found).DistanceTo(point) <= GetToleranceObject().Resolution())) return 0;
  param = found;
  return 1;
}

void VekLine::Write(VekGeometryWriter& out) const {
  // The order must match ReadLine(). Limits are not in this record; ReadLine() creates the line
  // with the model size on both sides.
  out.Point(origin_);
  out.Vector(direction_);
  out.Number(scale_);
}

static VekGeometry* ReadLine(VekGeometryReader& in) {
  const VekMathPoint origin = in.Point();
  const VekMathVector direction = in.Vector();
  const double scale = in.Number(), reach = in.GetToleranceObject().ModelSize();
  return in.Make<VekLine>(origin, direction, -reach, reach, scale);
}
static const VekGeometryKind kind(VekLine::kType, "VekLine", &ReadLine);
