/*
 * Evaluates a cylindrical or conical helix from a frame, a radius, a pitch and a taper. Both
 * constructors end in Define, which checks the data, stores them and sets the limits. Parameters
 * are angles times the start radius, so methods convert by radius_ on the way in and out.
 * EvalLocal gives points and derivatives at one parameter, EvalInterval gives ranges of the same
 * quantities over an interval, and both rest on the same product rule. Write and Read must keep
 * one order of fields.
 */
#include "VekHelix.h"

#include <cmath>

#include "VekCosineImage.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"

VekHelix::VekHelix(VekGeoFactory* holder, const VekMathAxis& axis, const VekMathPoint& start, double pitch,
                   double startAngle, double endAngle, double taper)
    : VekCurve(holder), dir_(axis.GetThirdDirection()) {
  VekMathPoint origin;
  axis.GetOrigin(origin);
  dir_.Normalize();
  // The projection onto the axis holds only for a unit dir_, hence the normalising before it.
  const VekMathPoint foot = origin + ((start - origin) * dir_) * dir_;
  VekMathVector first = start - foot;
  const double radius = first.Norm();
  if (!(radius > 0)) VekGeometricObjectsInputError::Raise("The start point of a helix lies on its axis");
  first = first / radius;
  // Left-handed axis systems turn the other way round.
  const VekMathVector turn = axis.GetFirstDirection() ^ axis.GetSecondDirection();
  // dir_ ^ first is a quarter turn on in the right-handed sense. Only the sign of the triple
  // product is used, so the lengths of the axis system's directions do not matter.
  Define(foot, first, (turn * dir_ < 0 ? -1. : 1.) * (dir_ ^ first), dir_, radius, pitch, taper, startAngle, endAngle);
}

VekHelix::VekHelix(VekGeoFactory* holder, const VekMathPoint& origin, const VekMathVector& first,
                   const VekMathVector& second, const VekMathVector& axis, double radius, double pitch, double taper,
                   double startAngle, double endAngle)
    : VekCurve(holder) {
  Define(origin, first, second, axis, radius, pitch, taper, startAngle, endAngle);
}

void VekHelix::Define(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second,
                      const VekMathVector& axis, double radius, double pitch, double taper, double startAngle,
                      double endAngle) {
  // One infinite or undefined number makes the whole sum so, which lets a single test cover all
  // the data. The negated comparisons refuse such values as well.
  if (!std::isfinite(origin.GetX() + origin.GetY() + origin.GetZ() + first.SquareNorm() + second.SquareNorm() +
                     axis.SquareNorm() + radius + pitch + taper + startAngle + endAngle) ||
      !(radius > 0) || !(startAngle < endAngle))
    VekGeometricObjectsInputError::Raise("The data of a helix are not sound");
  origin_ = origin, first_ = first, second_ = second, dir_ = axis;
  radius_ = radius, pitch_ = pitch, taper_ = taper, startAngle_ = startAngle, endAngle_ = endAngle;
  // Must come last, since GetMaxLimits computes with the radius and angles just stored.
  StoreLimits(GetMaxLimits());
}

void VekHelix::GetAxis(VekMathLine& axis) const { axis = VekMathLine(origin_, dir_); }

double VekHelix::GetAngle(const VekCrvParam& param) const { return param.GetParam() / radius_; }

void VekHelix::GetAngles(double& start, double& end) const {
  GetLimits().GetExtremities(start, end);
  start /= radius_, end /= radius_;
}

// One pitch of advance is one turn. With radius 2 and pitch 4, an axis parameter of 2 is half a
// turn and gives 2 * 2pi * 2 / 4 = 2pi, that is angle pi.
void VekHelix::GetParamOnAxis(double axisParam, VekCrvParam& param) const {
  if (pitch_ == 0)
    param = GetStartLimit();
  else
    CreateParam(radius_ * Vek2PI * axisParam / pitch_, param);
}

void VekHelix::GetMaxLimits(VekCrvLimits& limits) const {
  limits.SetExtremities(radius_ * startAngle_, radius_ * endAngle_, GetParamReference());
}

void VekHelix::EvalLocal(int, double local, int orders, double* rows) const {
  // Angle, axial position and radius all run linearly in the parameter.
  const double w = 1 / radius_, advance = pitch_ / Vek2PI * w, growth = std::tan(taper_) * advance;
  const double angle = local / radius_, r = radius_ + growth * local, c = std::cos(angle), s = std::sin(angle);
  // As the radius is linear, the product rule leaves two terms for order n: n * growth times the
  // wave's derivative of order n - 1, and r times that of order n. Without taper the first
  // derivative at 0 is second_ plus advance * dir_.
  const double x[6] = {r * c,
                       growth * c - r * w * s,
                       -w * (2 * growth * s + r * w * c),
                       -w * w * (3 * growth * c - r * w * s),
                       w * w * w * (4 * growth * s + r * w * c),
                       w * w * w * w * (5 * growth * c - r * w * s)};
  const double y[6] = {r * s,
                       growth * s + r * w * c,
                       w * (2 * growth * c - r * w * s),
                       -w * w * (3 * growth * s + r * w * c),
                       -w * w * w * (4 * growth * c - r * w * s),
                       w * w * w * w * (5 * growth * s + r * w * c)};
  // The remaining entries are zero: the axial part has no derivative beyond the first.
  const double z[6] = {advance * local, advance};
  for (int o = 0; o < 6; ++o) {
    if (!(orders & 1 << o)) continue;
    const VekMathVector v = x[o] * first_ + y[o] * second_ + z[o] * dir_;
    double* row = rows + 3 * o;
    row[0] = v.GetX(), row[1] = v.GetY(), row[2] = v.GetZ();
    if (o == 0) row[0] += origin_.GetX(), row[1] += origin_.GetY(), row[2] += origin_.GetZ();
  }
}

void VekHelix::EvalInterval(int, double low, double high, int orders, VekMathInterval* images) const {
  const double w = 1 / radius_, advance = pitch_ / Vek2PI * w, growth = std::tan(taper_) * advance;
  const VekMathInterval t(low, high), r = growth * t + radius_;
  const double o[3] = {origin_.GetX(), origin_.GetY(), origin_.GetZ()}, d[3] = {dir_.GetX(), dir_.GetY(), dir_.GetZ()};
  const double a[3] = {first_.GetX(), first_.GetY(), first_.GetZ()};
  const double b[3] = {second_.GetX(), second_.GetY(), second_.GetZ()};
  for (int c = 0; c < 3; ++c) {
    // Each coordinate is o + r(t) u(t) + axial part, u a cosine wave; its derivatives are quarter turns on.
    const double size = std::hypot(a[c], b[c]), phase = std::atan2(b[c], a[c]);
    // A derivative of a cosine is the same wave a quarter turn on and scaled by w, so one image
    // function serves each order.
    const auto wave = [&](int order) {
      const double turn = phase - order * VekPIBY2;
      return VekCosineImage(size * std::pow(w, order), low * w - turn, high * w - turn);
    };
    // Interval arithmetic lets r and the wave vary independently, so the result may be wider than
    // the coordinate's true range.
    if (orders & VekEvalValue) images[c] = r * wave(0) + (d[c] * advance) * t + o[c];
    if (orders & VekEvalFirst) images[3 + c] = growth * wave(0) + r * wave(1) + d[c] * advance;
    for (int o = 2; o < 6; ++o)
      if (orders & 1 << o) images[3 * o + c] = (o * growth) * wave(o - 1) + r * wave(o);
  }
}

void VekHelix::Write(VekGeometryWriter& out) const {
  out.Point(origin_);
  out.Vector(first_);
  out.Vector(second_);
  out.Vector(dir_);
  out.Number(radius_, VekGeometryWriter::kLength);
  out.Number(pitch_, VekGeometryWriter::kLength);
  out.Number(taper_);
  out.Range(startAngle_, endAngle_, VekGeometryWriter::kRatio);
}

static VekGeometry* Read(VekGeometryReader& in) {
  const VekMathPoint origin = in.Point();
  const VekMathVector first = in.Vector(), second = in.Vector(), axis = in.Vector();
  // The constructor takes the frame as it is, so right angles are demanded here.
  in.RequireRightAngle(first, second), in.RequireRightAngle(second, axis), in.RequireRightAngle(axis, first);
  const double radius = in.Number(), pitch = in.Number(), taper = in.Number();
  const auto [start, end] = in.Range();
  return in.Make<VekHelix>(origin, first, second, axis, radius, pitch, taper, start, end);
}
static const VekGeometryKind kind(VekHelix::kType, "VekHelix", &Read);
