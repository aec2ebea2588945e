/*
 * Describes a transition curve that starts on a given circle. Solve gets the length and the end
 * curvature from the pair of inputs that is set, then stores all the derived values and the
 * domain. GetPositionInt and CreateEvaluator work from those stored values, so Solve has to
 * succeed first. StreamInputs and Read must keep the same order of items.
 */
#include "VekCivilHorizCurveDataCircle.h"

#include <cmath>
#include <cstring>

#include "VekCivilRoots.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekThetaSpiralEvaluator.h"
#include "VekTolerance.h"
#include "VekTransitionShape.h"
#include "pelmora/framework/VekGeoOpDebug.h"

using Def = VekCivilCurveDef;
using Str = VekGeoOpDebug;

int VekCivilHorizCurveDataCircle::IsAKindOf(const char* name) const {
  return (name && std::strcmp(name, "VekCivilHorizCurveDataCircle") == 0) || VekCivilHorizCurveDataImp::IsAKindOf(name);
}

// Builds the frame from the direction of travel on the circle: clockwise about (0, 0), a start at
// (10, 0) goes along (0, -10). The last vector is reversed for a curve that turns right in its own
// frame, so that it still bends towards the centre.
VekCivilHorizCurveDataImp::Frame VekCivilHorizCurveDataCircle::GetFrameOnFirst(const VekMathPoint2D& start,
                                                                               bool turnsLeft) const {
  const VekMathVector2D in = first_.centre - start;
  const VekMathVector2D along =
      first_.orientation == CLOCKWISE ? VekMathVector2D(-in[1], in[0]) : VekMathVector2D(in[1], -in[0]);
  return {start, along, turnsLeft ? in : -in};
}

VekCivilHorizCurveDataCircle::Circle VekCivilHorizCurveDataCircle::ReadCircle(const Record& record) {
  Circle circle;
  circle.centre = record.ReadPoint();
  circle.radius = record.ReadLength();
  circle.orientation = static_cast<VekCivilInput_ClockOrientation>(record.ReadInteger());
  return circle;
}

void VekCivilHorizCurveDataCircle::WriteCircle(VekOzmStream& stream, const Circle& circle) {
  stream.WriteVector2D({circle.centre[0], circle.centre[1]});
  stream.WriteDouble(circle.radius);
  stream.WriteLong(circle.orientation);
}

void VekCivilHorizCurveDataCircle::DumpCircle(VekOzmOutput& out, const char* name, const Circle& circle) {
  out << name << " center: " << Str::StringFromMathPoint2D(circle.centre)
      << ", radius: " << Str::StringFromDouble(circle.radius)
      << ", orientation: " << (circle.orientation == CLOCKWISE ? "CLOCKWISE" : "ANTI-CLOCKWISE") << "\n";
}

// Not a number where length times the greater curvature exceeds the allowed ratio, which the
// searches below may meet. The sign of the curvature is dropped, as IsReverse tells the side.
double VekCivilHorizCurveDataCircleParams::ComputeShiftingOf(double length, double endCurvature) const {
  if (!(length * std::max(1 / GetFirst().radius, std::fabs(endCurvature)) <= VekTransitionShape::kMostRatio))
    return NAN;
  const auto spiral = VekNewThetaSpiralEvaluator(GetToleranceObject(), GetSoftwareConfiguration(), GetCivilCurveType(),
                                                 length, 1 / GetFirst().radius, std::fabs(endCurvature), IsReverse());
  return spiral->ComputeShifting();
}

// The tangent turns by the mean of both curvatures times the length.
bool VekCivilHorizCurveDataCircleParams::SolveLengthAndCurvature(double& length, double& curvature) const {
  const VekCivilHorizParamSet& in = GetInputs();
  const auto has = [&](ParamType type) { return in[type].IsValueSet(); };
  const double a2 = in[Def::A2].GetValue(), angle = in[Def::ANGLE].GetValue(), shifting = in[Def::SHIFTING].GetValue();
  const double first = 1 / GetFirst().radius, side = IsReverse() ? -1 : 1;
  length = in[Def::LENGTH].GetValue();
  // A curvature below 0 bends away from the first circle's side. An infinite or missing radius
  // counts as 0.
  curvature = has(Def::RADIUS) && !in[Def::RADIUS].IsInfinite() ? side / in[Def::RADIUS].GetValue() : 0;
  if (has(Def::LENGTH) && has(Def::RADIUS)) return true;
  if (has(Def::A2) && has(Def::LENGTH)) {
    // A2 is radius times length: 2500 and a length of 50 give a curvature of 0.02, so a radius of
    // 50.
    curvature = side * length / a2;
  } else if (has(Def::A2) && has(Def::RADIUS)) {
    length = a2 * std::fabs(curvature);
  } else if (has(Def::A2) && has(Def::ANGLE)) {
    // Of the two lengths with that angle, takes the shorter one. Only a curve that turns back can turn to the other
    // side in total.
    const double root = std::sqrt(first * first + 8 * side * angle / a2);
    // Solves angle = l / 2 (first + side l / a2) without subtracting numbers that are nearly
    // equal. With no reversal, first = 0.01, a2 = 2500 and angle = 0.75, the root is 0.05 and the
    // length 3 / 0.06 = 50.
    length = angle >= 0 ? 4 * angle / (first + root) : a2 / 2 * (first + root);
    curvature = side * length / a2;
  } else if (has(Def::RADIUS) && has(Def::ANGLE)) {
    length = 2 * angle / (first + curvature);
  } else if (has(Def::LENGTH) && has(Def::ANGLE)) {
    curvature = 2 * angle / length - first;
  } else if (has(Def::A2) && has(Def::SHIFTING)) {
    // The longer the curve, the more the shifting first falls below 0 and then rises. For a flat one up to the
    // curvature k it is a2^2 k (k^2 + 2 k first - 3 first^2) / 24.
    const auto getShifting = [&](double l) { return l > 0 ? ComputeShiftingOf(l, l / a2) : 0; };
    // The end curvature at which the flat formula is lowest; times a2 it is a length. A shifting
    // from 0 up is searched from at least twice that length: for first = 0.01, a2 = 2500, shifting
    // 0.45 and no reversal, the candidates are 26.8 and cbrt(27000) = 30, so the search starts at
    // 30.
    const double lowest = first * (std::sqrt(13.0) - 2 * side) / 3;
    length = shifting < 0 ? VekFindRise([&](double l) { return -getShifting(l); }, -shifting, a2 * lowest / 4)
                          : VekFindRootNear([&](double l) { return getShifting(l) - shifting; },
                                            std::max(2 * a2 * lowest, std::cbrt(24 * a2 * shifting)));
    curvature = side * length / a2;
  } else if (has(Def::LENGTH) && has(Def::SHIFTING)) {
    // Of a flat transition: length^2 (k - first) (k + 3 first) / 24 k.
    const double half = 12 * shifting / (length * length) - side * first;
    // The positive root of the quadratic equation behind that formula. Shifting 0 with first =
    // 0.01 and no reversal gives -0.01 + 0.02 = 0.01, the first circle's own curvature.
    const double guess = half + std::sqrt(half * half + 3 * first * first);
    curvature = side * VekFindRootNear([&](double k) { return ComputeShiftingOf(length, k) - shifting; }, guess);
  }
  // Refuses solutions that are not a number, and an end that bends to another side than IsReverse
  // tells.
  return length > 0 && length < VekMathInfinite && curvature * side >= 0;
}

Def::CheckParamValue VekCivilHorizCurveDataCircleParams::Solve() {
  const VekCivilHorizParamSet& in = GetInputs();
  // Shifting can be solved only together with A2 or the length; no case pairs it with a radius or
  // an angle.
  const bool hasSize = in[Def::A2].IsValueSet() || in[Def::LENGTH].IsValueSet();
  if (!IsThetaSpiralType(true) || (in[Def::SHIFTING].IsValueSet() && !hasSize)) return Def::NotComputed;
  if (GetTransition() != 0 && GetTransition() != 1) return Def::Inconsistent;
  if (!(GetFirst().radius > GetToleranceObject().Epsg())) return Def::OutOfDomain;
  double length, curvature;
  if (!SolveLengthAndCurvature(length, curvature)) return Def::Issue;
  // A curvature near 0 becomes the infinite radius, which CreateEvaluator turns back into 0. The
  // radius is stored without a sign.
  const double radius = std::fabs(curvature) * VekMathInfinite > 1 ? 1 / std::fabs(curvature) : VekMathInfinite;
  Store(Def::RADIUS, radius);
  Store(Def::LENGTH, length);
  Store(Def::A2, radius < VekMathInfinite ? radius * length : VekMathInfinite);
  Store(Def::ANGLE, length / 2 * (1 / GetFirst().radius + curvature));
  StoreDomain(0, length);
  return Def::IsOK;
}

bool VekCivilHorizCurveDataCircleParams::GetPositionInt(Frame& frame) const {
  // A curve that starts at its tighter end turns to the right in its own frame.
  frame = GetFrameOnFirst(start_, !(1 / GetFirst().radius > 1 / Computed(Def::RADIUS)));
  return true;
}

long VekCivilHorizCurveDataCircleParams::CreateEvaluator(VekBasis2DCurveEvaluator*& evaluator) const {
  evaluator = nullptr;
  // A point counts as success but leaves the evaluator null, so callers must test the pointer too.
  if (GetStatus() == Def::IsAPoint) return S_OK;
  VekMathTransformation2D placement;
  if (GetStatus() != Def::IsOK || !GetTransformation(placement)) return E_FAIL;
  const double radius = Computed(Def::RADIUS);
  return VekCreateThetaSpiralEvaluator(GetToleranceObject(), GetSoftwareConfiguration(), GetCivilCurveType(), placement,
                                       Computed(Def::LENGTH), 1 / GetFirst().radius,
                                       radius < VekMathInfinite ? 1 / radius : 0, IsReverse(), evaluator);
}

bool VekCivilHorizCurveDataCircleParams::GetInputData_Circle(bool first, VekMathPoint2D& centre, double& radius,
                                                             int& orientation) const {
  // Only the start lies on a given circle; for the end the arguments stay as they were.
  if (first) centre = GetFirst().centre, radius = GetFirst().radius, orientation = GetFirst().orientation;
  return first;
}

void VekCivilHorizCurveDataCircleParams::StreamInputs(VekOzmStream& stream) const {
  WriteCircle(stream, GetFirst());
  stream.WriteVector2D({start_[0], start_[1]});
  stream.WriteLong(GetTransition());
}

VekCivilHorizCurveDataImp* VekCivilHorizCurveDataCircleParams::Read(const Record& record) {
  const Circle circle = ReadCircle(record);
  const VekMathPoint2D start = record.ReadPoint();
  // The integer comes last in the record. Circle and start are read into locals before the call,
  // since the order in which arguments are evaluated is not fixed.
  return new VekCivilHorizCurveDataCircleParams(record.context.configuration, *record.context.tolerance, record.type,
                                                record.inputs, record.ReadInteger(), circle, start);
}

void VekCivilHorizCurveDataCircleParams::DumpData(VekOzmOutput& out) const {
  out << " ---- Inputs ----- \n";
  DumpCircle(out, " Circle", GetFirst());
  VekCivilHorizCurveDataImp::DumpData(out);
}

void VekCivilHorizCurveDataCircleParams::Visualize(VekGeoFactory* factory, const VekSurface* plane) const {
  if (DrawCircle(factory, plane, GetFirst().centre, GetFirst().radius)) Str::DrawPointOnSurface(plane, start_);
}
