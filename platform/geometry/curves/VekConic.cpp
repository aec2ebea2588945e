/*
 * Places a plane conic in space by a center and two directions. shape_ does the mathematics of the
 * particular kind in plane coordinates, and the methods here combine its results with center_,
 * first_ and second_. The range start_ to end_ is the shape's own and becomes curve limits through
 * RangeToLimits. InvertPoint goes the other way, projecting in the plane and then checking the
 * distance in space.
 */
#include "VekConic.h"

#include <algorithm>
#include <cmath>

#include "VekCircle.h"
#include "VekCurveEquations.h"
#include "VekEllipse.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekHyperbola.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekParabola.h"
#include "VekTolerance.h"

VekConic::VekConic(VekGeoFactory* holder, const VekMathPoint& center, const VekMathVector& first,
                   const VekMathVector& second, const VekConicShape& shape, double start, double end)
    : VekCurve(holder), center_(center), first_(first), second_(second), shape_(shape), start_(start), end_(end) {
  if (!std::isfinite(center.GetX() + center.GetY() + center.GetZ() + first.SquareNorm() + second.SquareNorm()) ||
      !std::isfinite(start) || !std::isfinite(end))
    VekGeometricObjectsInputError::Raise("The data of a conic are not finite");
  // Equal ends are refused as well, so the range is never empty.
  if (!(start < end)) VekGeometricObjectsInputError::Raise("The ends of a conic are not in increasing order");
  StoreLimits(RangeToLimits(end));
}

// The low end is always start_; callers choose only the high one. The constructor may call this
// only once shape_ and start_ are set.
VekCrvLimits VekConic::RangeToLimits(double end) const { return shape_.MakeLimits(start_, end, GetParamReference()); }

void VekConic::GetPlane(VekMathPlane& plane) const { plane = VekMathPlane(center_, first_, second_); }

double VekConic::GetPeriod() const { return shape_.GetPeriod(); }

void VekConic::GetMaxLimits(VekCrvLimits& limits) const {
  // A periodic conic may grow to a full turn from its start, whatever its present end: from 1 to 2
  // it can reach 1 + 2 pi. Others stop at end_.
  limits = RangeToLimits(shape_.IsPeriodic() ? start_ + Vek2PI : end_);
}

void VekConic::SetLimits(const VekCrvLimits& limits) { VekCurve::SetLimits(shape_.TakeTurnsOff(*this, limits)); }

void VekConic::EvalLocal(int, double local, int orders, double* rows) const {
  double plane[2][6];
  shape_.Eval(local, plane);
  const double c[3] = {center_.GetX(), center_.GetY(), center_.GetZ()};
  const double a[3] = {first_.GetX(), first_.GetY(), first_.GetZ()},
               b[3] = {second_.GetX(), second_.GetY(), second_.GetZ()};
  // Bit o of `orders` asks for row o, at rows[3 * o]; rows not asked for stay untouched. A mask of
  // 5 fills numbers 0 to 2 and 6 to 8. The center enters the value only, since it drops out of
  // derivatives.
  for (int o = 0; o < 6; ++o)
    if (orders & 1 << o)
      for (int k = 0; k < 3; ++k) rows[3 * o + k] = (o ? 0 : c[k]) + (plane[0][o] * a[k] + plane[1][o] * b[k]);
}

void VekConic::EvalInterval(int, double low, double high, int orders, VekMathInterval* images) const {
  const double c[3] = {center_.GetX(), center_.GetY(), center_.GetZ()};
  const double a[3] = {first_.GetX(), first_.GetY(), first_.GetZ()},
               b[3] = {second_.GetX(), second_.GetY(), second_.GetZ()};
  shape_.GetImages(c, a, b, orders, low, high, images);
}

void VekConic::ComputeBox(int, double low, double high, VekMathBox& box) const {
  VekMathInterval images[3];  // exact extrema
  EvalInterval(1, low, high, VekEvalValue, images);
  box = VekMathBox(VekMathPoint(images[0].GetMin(), images[1].GetMin(), images[2].GetMin()),
                   VekMathPoint(images[0].GetMax(), images[1].GetMax(), images[2].GetMax()));
}

std::unique_ptr<VekCurveEquations> VekConic::CreateEquations() const {
  auto result = std::make_unique<VekCurveEquations>(3, 1, 1);
  const double c[3] = {center_.GetX(), center_.GetY(), center_.GetZ()};
  const double a[3] = {first_.GetX(), first_.GetY(), first_.GetZ()},
               b[3] = {second_.GetX(), second_.GetY(), second_.GetZ()};
  for (int k = 0; k < 3; ++k) {
    // There is a single arc, so one function for each coordinate serves both as that arc and as
    // the whole. The result owns it.
    const VekMathFunctionX* f = result->Own(shape_.CreateFunction(c[k], a[k], b[k], GetToleranceObject()));
    result->SetArc(1, k, f);
    result->SetWhole(k, f);
  }
  return result;
}

// Returns 0 when the point is not on the curve within the limits, leaving `param` as it was, 1 for
// one solution, and 2 where a full turn closes and both ends fit.
int VekConic::InvertPoint(const VekMathPoint& point, const VekCrvLimits& limits, VekCrvParam& param) const {
  if (limits.IsEmpty()) return 0;
  const VekMathVector d = point - center_;
  const double low = limits.GetLowParam(), high = limits.GetHighParam(), period = GetPeriod();
  const double resolution = GetToleranceObject().Resolution(), epsilon = GetToleranceObject().Epsg();
  double t = shape_.Project(d * first_, d * second_);
  if (period > 0) {
    // Brings t into the turn that begins at low. With period 10 and limits 2 to 7, 14 becomes 4. A
    // t of 11.5 stays, but is 4.5 past high and only 0.5 before the next low, so low is taken.
    t -= period * std::floor((t - low) / period);
    // Between the ends, going round: the nearer one.
    if (t > high && t - high > low + period - t) t = low;
  }
  t = std::clamp(t, low, high);
  // clamp returns the ends exactly, so the comparisons hold and the limit's own parameter is given
  // back instead of a new one.
  const VekCrvParam found = t == low ? limits.GetLow() : t == high ? limits.GetHigh() : CreateParam(t);
  // The projection ignores height above the plane, and clamping may have moved t, so only this
  // distance decides. The negated form also refuses NaN.
  if (!(EvalPoint(found).DistanceTo(point) <= resolution)) return 0;
  param = found;
  if (period > 0 && high - low >= period - epsilon && (t <= low + epsilon || t >= high - epsilon)) {
    param = limits.GetLow();
    return 2;
  }
  return 1;
}

void VekConic::Write(VekGeometryWriter& out) const {
  out.Point(center_);
  out.Vector(first_);
  out.Vector(second_);
  out.Number(shape_.GetA(), VekGeometryWriter::kLength);
  // Only these two kinds store a second size. This must agree with the kSizes given in `kinds`, or
  // Read would take the range for a size.
  if (shape_.GetKind() == VekConicShape::kEllipse || shape_.GetKind() == VekConicShape::kHyperbola)
    out.Number(shape_.GetB(), VekGeometryWriter::kLength);
  out.Range(start_, end_,
            shape_.GetKind() == VekConicShape::kParabola ? VekGeometryWriter::kLength : VekGeometryWriter::kRatio);
}

// `kSizes`: 2 for a conic with two radii, else 1.
template <class Conic, int kSizes>
static VekGeometry* Read(VekGeometryReader& in) {
  // Takes the data in the order in which Write puts them out.
  const VekMathPoint center = in.Point();
  const VekMathVector first = in.Vector(), second = in.Vector();
  in.RequireRightAngle(first, second);
  double sizes[kSizes];
  in.Numbers(sizes, kSizes);
  const auto [start, end] = in.Range();
  if constexpr (kSizes == 2)
    return in.Make<Conic>(center, first, second, sizes[0], sizes[1], start, end);
  else
    return in.Make<Conic>(center, first, second, sizes[0], start, end);
}
static const VekGeometryKind kinds[] = {{VekCircle::kType, "VekCircle", &Read<VekCircle, 1>},
                                        {VekEllipse::kType, "VekEllipse", &Read<VekEllipse, 2>},
                                        {VekHyperbola::kType, "VekHyperbola", &Read<VekHyperbola, 2>},
                                        {VekParabola::kType, "VekParabola", &Read<VekParabola, 1>}};
