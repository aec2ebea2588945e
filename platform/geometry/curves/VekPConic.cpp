/*
 * Holds what circles, ellipses, hyperbolas and parabolas in a parameter plane have in common. The
 * shape supplies two coordinates with their derivatives, ranges and functions, and the frame
 * places them: each result is the first coordinate times the first direction plus the second times
 * the second, with the centre added to positions. The constructor checks the frame and the ends
 * before it stores limits, and GetMaxLimits derives the widest range from the natural ends,
 * whatever limits are set. Write and the Read template must keep the same order and number of
 * fields.
 */
#include "VekPConic.h"

#include <algorithm>
#include <cmath>

#include "VekCurveEquations.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathAxis2D.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathTransformation2D.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPHyperbola.h"
#include "VekPParabola.h"
#include "VekSurParam.h"
#include "VekSurface.h"
#include "VekTolerance.h"

VekPConicFrame::VekPConicFrame(const VekMathAxis2D& axis) {
  const VekMathPoint2D& origin = axis.GetOrigin();
  const VekMathVector2D a = axis.GetFirstDirection(), b = axis.GetSecondDirection();
  for (int c = 0; c < 2; ++c) center[c] = origin[c], first[c] = a[c], second[c] = b[c];
}

VekPConicFrame VekPConicFrame::Read(VekGeometryReader& in) {
  VekPConicFrame frame;
  for (double* pair : {frame.center, frame.first, frame.second}) in.Numbers(pair, 2);
  return frame;
}

VekPConic::VekPConic(VekGeoFactory* holder, VekSurface* surface, const VekPConicFrame& frame,
                     const VekConicShape& shape, double start, double end)
    : VekPCurve(holder, surface), frame_(frame), shape_(shape), start_(start), end_(end) {
  // One sum tests all these numbers together, since an infinity or a NaN in one of them keeps the
  // sum from being finite.
  double sum = start + end;
  for (int c = 0; c < 2; ++c) sum += frame.center[c] + frame.first[c] + frame.second[c];
  if (!std::isfinite(sum)) VekGeometricObjectsInputError::Raise("The data of a conic are not finite");
  if (!(start < end)) VekGeometricObjectsInputError::Raise("The ends of a conic are not in increasing order");
  // RangeToLimits reads start_ and shape_, so it can run only once the members are initialised.
  StoreLimits(RangeToLimits(end));
}

VekCrvLimits VekPConic::RangeToLimits(double end) const { return shape_.MakeLimits(start_, end, GetParamReference()); }

void VekPConic::GetCenter(VekSurParam& center) const {
  surface_->CreateParam(frame_.center[0], frame_.center[1], center);
}

void VekPConic::GetDirections(VekMathVector2D& first, VekMathVector2D& second) const {
  first = VekMathVector2D(frame_.first[0], frame_.first[1]);
  second = VekMathVector2D(frame_.second[0], frame_.second[1]);
}

double VekPConic::GetPeriod() const { return shape_.GetPeriod(); }

void VekPConic::GetMaxLimits(VekCrvLimits& limits) const {
  // A closed conic can be extended to a full turn from its start even if it was defined as a
  // shorter arc; an open one ends where its definition does. A circle that starts at angle 1 may
  // run to about 7.28.
  limits = RangeToLimits(shape_.IsPeriodic() ? start_ + Vek2PI : end_);
}

void VekPConic::SetLimits(const VekCrvLimits& limits) { VekCurve::SetLimits(shape_.TakeTurnsOff(*this, limits)); }

void VekPConic::EvalLocalUV(int, double local, int orders, double* rows) const {
  // The first index is the axis of the shape, the second the order of the derivative.
  double plane[2][6];
  shape_.Eval(local, plane);
  // Bit o of the mask asks for order o, and rows of other orders stay untouched: a mask of 5 fills
  // rows 0, 1, 4 and 5.
  for (int o = 0; o < 6; ++o)
    if (orders & 1 << o)
      for (int c = 0; c < 2; ++c)
        rows[2 * o + c] = (o ? 0 : frame_.center[c]) + (plane[0][o] * frame_.first[c] + plane[1][o] * frame_.second[c]);
}

void VekPConic::EvalIntervalUV(int, double low, double high, int orders, VekMathInterval* images) const {
  // Centre and both coefficients go into one call, so that the range is that of the whole
  // expression. Ranges of the two terms taken apart and added would be wider, as their extrema lie
  // at different parameters.
  for (int o = 0; o < 6; ++o)
    if (orders & 1 << o)
      for (int c = 0; c < 2; ++c)
        images[2 * o + c] = shape_.GetImage(frame_.center[c], frame_.first[c], frame_.second[c], o, low, high);
}

void VekPConic::ComputeRangeUV(int, double low, double high, double* lows, double* highs) const {
  VekMathInterval images[2];  // exact extrema
  EvalIntervalUV(1, low, high, 1, images);
  for (int c = 0; c < 2; ++c) lows[c] = images[c].GetMin(), highs[c] = images[c].GetMax();
}

std::unique_ptr<VekCurveEquations> VekPConic::CreateEquationsUV() const {
  auto result = std::make_unique<VekCurveEquations>(2, 1, 1);
  for (int c = 0; c < 2; ++c) {
    // A conic is a single arc, so one function, owned by the result, serves for the arc and for
    // the whole curve.
    const VekMathFunctionX* f =
        result->Own(shape_.CreateFunction(frame_.center[c], frame_.first[c], frame_.second[c], GetToleranceObject()));
    result->SetArc(1, c, f);
    result->SetWhole(c, f);
  }
  return result;
}

std::unique_ptr<VekCurveEquations> VekPConic::CreateLinearImage(const VekMathPoint& origin, const VekMathVector& a,
                                                                const VekMathVector& b) const {
  // A linear map changes only the coefficients, so the same shape functions describe the image at
  // the same parameter, even if the mapped directions are oblique or not of unit length.
  const VekMathPoint center = origin + (frame_.center[0] * a + frame_.center[1] * b);
  const VekMathVector first = frame_.first[0] * a + frame_.first[1] * b;
  const VekMathVector second = frame_.second[0] * a + frame_.second[1] * b;
  const double p[3] = {center.GetX(), center.GetY(), center.GetZ()};
  auto result = std::make_unique<VekCurveEquations>(3, 1, 1);
  for (int c = 0; c < 3; ++c) {
    const VekMathFunctionX* f = result->Own(shape_.CreateFunction(p[c], first[c], second[c], GetToleranceObject()));
    result->SetArc(1, c, f);
    result->SetWhole(c, f);
  }
  return result;
}

int VekPConic::InvertSurParam(const VekSurParam& p, VekCrvParam& param) const {
  const VekCrvLimits limits = GetMaxLimits();
  const double low = limits.GetLowParam(), high = limits.GetHighParam(), period = GetPeriod();
  const double d[2] = {p.GetParamU() - frame_.center[0], p.GetParamV() - frame_.center[1]};
  // The two dot products are the coordinates of the point in the frame, which holds because its
  // directions are orthogonal and of unit length.
  double t = shape_.Project(d[0] * frame_.first[0] + d[1] * frame_.first[1],
                            d[0] * frame_.second[0] + d[1] * frame_.second[1]);
  // Whole periods come off until the value lies in the range: with low 1 and period 6, a value of
  // -2 has floor(-0.5) = -1 and becomes 4.
  if (period > 0) t -= period * std::floor((t - low) / period);
  // On an open conic the foot may lie beyond an end. It is moved to that end, and the distance
  // below decides whether the point still counts as on the curve.
  t = std::clamp(t, low, high);
  double foot[8];
  EvalLocalUV(1, t, 1, foot);
  const VekTolerance& tolerance = GetToleranceObject();
  // Negated, so that a distance that is NaN counts as a miss.
  if (!(std::hypot(foot[0] - p.GetParamU(), foot[1] - p.GetParamV()) <= tolerance.Resolution())) return 0;
  // The two ends of the full turn are one point with two parameters. Close to either of them the
  // low one is given, and the result 2 tells the caller that there is a second.
  const bool isSeam = period > 0 && (t <= low + tolerance.Epsg() || t >= high - tolerance.Epsg());
  CreateParam(isSeam ? low : t, param);
  return isSeam ? 2 : 1;
}

void VekPConic::Transform(const VekMathTransformation2D& transformation, double sizeFirst, double sizeSecond,
                          VekPConicFrame& out) const {
  // Centre and directions go through as point and vectors, since a shift must move the centre but
  // leave the directions alone.
  const VekMathPoint2D center = transformation * VekMathPoint2D(frame_.center[0], frame_.center[1]);
  const VekMathVector2D first =
      transformation * VekMathVector2D(sizeFirst * frame_.first[0], sizeFirst * frame_.first[1]);
  const VekMathVector2D second =
      transformation * VekMathVector2D(sizeSecond * frame_.second[0], sizeSecond * frame_.second[1]);
  for (int c = 0; c < 2; ++c) out.center[c] = center[c], out.first[c] = first[c], out.second[c] = second[c];
}

void VekPConic::Write(VekGeometryWriter& out) const {
  out.Reference(surface_);
  out.Numbers(frame_.center, 2, VekGeometryWriter::kLength);
  out.Numbers(frame_.first, 2, VekGeometryWriter::kRatio);
  out.Numbers(frame_.second, 2, VekGeometryWriter::kRatio);
  out.Number(shape_.GetA(), VekGeometryWriter::kLength);
  // Must agree with `kSizes` in the table of readers below: an additional number for a circle or a
  // parabola would be read as the start of its range.
  if (shape_.GetKind() == VekConicShape::kEllipse || shape_.GetKind() == VekConicShape::kHyperbola)
    out.Number(shape_.GetB(), VekGeometryWriter::kLength);
  out.Range(start_, end_,
            shape_.GetKind() == VekConicShape::kParabola ? VekGeometryWriter::kLength : VekGeometryWriter::kRatio);
}

// `kSizes`: 2 for a conic with two radii, else 1.
template <class Conic, int kSizes>
static VekGeometry* Read(VekGeometryReader& in) {
  auto* surface = in.Reference<VekSurface>();
  const VekPConicFrame frame = VekPConicFrame::Read(in);
  double sizes[kSizes];
  in.Numbers(sizes, kSizes);
  const auto [start, end] = in.Range();
  // Chosen at compile time, because a conic with one size has no constructor for two and sizes[1]
  // would not exist.
  if constexpr (kSizes == 2)
    return in.Make<Conic>(surface, frame, sizes[0], sizes[1], start, end);
  else
    return in.Make<Conic>(surface, frame, sizes[0], start, end);
}
static const VekGeometryKind kinds[] = {{VekPCircle::kType, "VekPCircle", &Read<VekPCircle, 1>},
                                        {VekPEllipse::kType, "VekPEllipse", &Read<VekPEllipse, 2>},
                                        {VekPHyperbola::kType, "VekPHyperbola", &Read<VekPHyperbola, 2>},
                                        {VekPParabola::kType, "VekPParabola", &Read<VekPParabola, 1>}};
