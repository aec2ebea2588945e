/*
 * Solves transitions that start on a line, places them and creates their evaluators. The central
 * quantity is the ratio of length to radius: it fixes the shape, which VekTransitionShape
 * describes for a curve of length 1, and the length then scales it. Elements given by points or by
 * a circle first reduce their geometry in Run to two of the five values, so Run has to come before
 * the common Solve. GetPositionInt then finds the start point, the tangent there and the side to
 * which the curve bends. CreateEvaluator works from the stored results and that placement.
 */
#include "VekCivilHorizCurveDataLine.h"

#include <cmath>
#include <cstring>

#include "VekCivilHorizCurveDefinition.h"
#include "VekCubicParabolaEvaluator.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekSineHalfWaveDimTanEvaluator.h"
#include "VekThetaSpiralEvaluator.h"
#include "VekTolerance.h"
#include "VekTransitionShape.h"
#include "pelmora/framework/VekGeoOpDebug.h"

using Def = VekCivilCurveDef;

namespace {

// A quarter turn anticlockwise: (1,0) becomes (0,1). The length is kept.
VekMathVector2D TurnLeft(const VekMathVector2D& v) { return {-v[1], v[0]}; }

// Turns anticlockwise for a positive angle in radians, by mixing the vector with its left normal.
VekMathVector2D Turn(const VekMathVector2D& v, double angle) {
  return v * std::cos(angle) + TurnLeft(v) * std::sin(angle);
}

constexpr const char* kInputPosition = " ---- Input Position ----- \n";
// Takes the first two coordinates of a point, vector or direction, so that one operator prints
// them all.
struct Pair {
  double x, y;
  template <class V>
  explicit Pair(const V& v) : x(v[0]), y(v[1]) {}
};
VekOzmOutput& operator<<(VekOzmOutput& out, const Pair& pair) { return out << "(" << pair.x << "," << pair.y << ")"; }

void WriteCoordinates(VekOzmStream& stream, double x, double y) { stream.WriteVector2D(VekMathVector2D(x, y)); }
template <class V>
void Write(VekOzmStream& stream, const V& v) {
  WriteCoordinates(stream, v[0], v[1]);
}

}  // namespace

int VekCivilHorizCurveDataLine::IsAKindOf(const char* name) const {
  return (name && std::strcmp(name, "VekCivilHorizCurveDataLine") == 0) || VekCivilHorizCurveDataImp::IsAKindOf(name);
}

// Finds length and radius from whichever two values were given. Without A2, LENGTH and RADIUS,
// both ANGLE and SHIFTING are needed.
Def::CheckParamValue VekCivilHorizCurveDataLine::SolveLengthAndRadius(double& length, double& radius) const {
  const VekCivilHorizParamSet& in = GetInputs();
  const auto has = [&](ParamType type) { return in[type].IsValueSet(); };
  const double a2 = in[Def::A2].GetValue(), angle = in[Def::ANGLE].GetValue(), shifting = in[Def::SHIFTING].GetValue();
  length = in[Def::LENGTH].GetValue(), radius = in[Def::RADIUS].GetValue();
  // A2 is radius times length, so two of the three give the other: A2 20000 and length 100 give
  // radius 200. With length and radius given there is nothing to do. If all three are given, the
  // radius is replaced by that from A2 and length.
  if (has(Def::A2) && has(Def::LENGTH))
    radius = a2 / length;
  else if (has(Def::A2) && has(Def::RADIUS))
    length = a2 / radius;
  if ((has(Def::A2) || has(Def::LENGTH) || has(Def::RADIUS)) && has(Def::A2) + has(Def::LENGTH) + has(Def::RADIUS) >= 2)
    return Def::IsOK;

  // The angle or the shifting determines the shape, another value its size.
  const VekTransitionShape shape(GetSoftwareConfiguration(), GetCivilCurveType());
  double ratio;
  // The ratio is length over radius, so A2 times the ratio is the square of the length. For A2
  // 20000 and ratio 0.5 the length is 100 and the radius 200. The angle goes first; the shifting
  // is used beside it only when no other value gives the size.
  if (has(Def::ANGLE)) {
    ratio = shape.FromAngle(angle);
    if (has(Def::A2))
      length = std::sqrt(a2 * ratio);
    else if (has(Def::RADIUS))
      length = radius * ratio;
    else if (!has(Def::LENGTH))
      length = shifting / shape.At(ratio).shifting;
  } else if (has(Def::A2)) {
    // The shifting is divided by the one known size, and the first argument is the power of the
    // ratio which that brings in. With length 100, radius 200 and shifting 2, the quotients are
    // 0.02 by length, 0.01 by radius (0.02 times 0.5) and 0.0141 by the root of A2 (0.02 times the
    // root of 0.5).
    ratio = shape.FromShifting(0.5, shifting / std::sqrt(a2));
    length = std::sqrt(a2 * ratio);
  } else if (has(Def::RADIUS)) {
    ratio = shape.FromShifting(1, shifting / radius);
    if (std::isnan(ratio)) return Def::Inconsistent;  // it would turn too often
    length = radius * ratio;
  } else {
    ratio = shape.FromShifting(0, shifting / length);
  }
  // A ratio of 0 is a straight curve, for which a division would have no meaning; the radius then
  // stays as it was read.
  if (ratio > 0) radius = length / ratio;
  // Comparisons with NaN are false, so a ratio that could not be found ends as Issue here.
  return ratio >= 0 && length >= 0 ? Def::IsOK : Def::Issue;
}

// Results are stored before the last check, so they count only when the status is IsOK.
Def::CheckParamValue VekCivilHorizCurveDataLine::Solve() {
  // The kind may be one that is switched off.
  if (!IsThetaSpiralType(true) && !IsCartesianType(GetCivilCurveType())) return Def::NotComputed;
  double length, radius;
  if (const CheckParamValue status = SolveLengthAndRadius(length, radius); status != Def::IsOK) return status;
  // Written as a product, so that a radius of 0 needs no division and is refused for a positive
  // length. Kinds given as y(x) are not limited here.
  if (IsThetaSpiralType(true) && length > VekTransitionShape::kMostRatio * radius) return Def::Inconsistent;
  // An infinite radius or A2 means ratio 0. Both are then stored as exactly VekMathInfinite,
  // because later code compares the radius with that value before dividing by it.
  const bool isStraight = GetInputs()[Def::RADIUS].IsInfinite() || GetInputs()[Def::A2].IsInfinite();
  const VekTransitionShape::End end =
      VekTransitionShape(GetSoftwareConfiguration(), GetCivilCurveType()).At(isStraight ? 0 : length / radius);
  Store(Def::A2, isStraight ? VekMathInfinite : radius * length);
  Store(Def::LENGTH, length);
  Store(Def::RADIUS, isStraight ? VekMathInfinite : radius);
  Store(Def::ANGLE, end.angle);
  // The shape counts in units of the length: a shifting of 0.02 for length 100 is stored as 2. The
  // domain is scaled likewise, and its end need not equal the length.
  Store(Def::SHIFTING, end.shifting * length);
  StoreDomain(0, end.extent * length);
  return end.extent > 0 ? Def::IsOK : Def::Issue;
}

// S_OK can come with a null evaluator, for a point or when there is no placement, so callers have
// to test the pointer too. The accurate flag matters only to the cubic parabola.
long VekCivilHorizCurveDataLine::CreateEvaluator(VekBasis2DCurveEvaluator*& evaluator, bool accurate) const {
  evaluator = nullptr;
  if (GetStatus() == Def::IsAPoint) return S_OK;
  if (GetStatus() != Def::IsOK) return E_FAIL;
  VekMathTransformation2D placement;
  if (!GetTransformation(placement)) return S_OK;
  const VekTolerance& tolerance = GetToleranceObject();
  VekSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const double radius = Computed(Def::RADIUS), length = Computed(Def::LENGTH), end = GetMaxDomain();
  if (GetCivilCurveType() == VekCivilCurve_Parabola_3)
    return VekCreateCubicParabolaEvaluator(tolerance, configuration, placement, Computed(Def::A2), 0, end, accurate,
                                           evaluator);
  if (GetCivilCurveType() == VekCivilCurve_SineHalfWavelengthDiminishingTangent)
    return VekCreateSineHalfWaveEvaluator(tolerance, configuration, placement, end, radius, evaluator);
  // The remaining kinds are described by their length and end curvature, which is 0 for a straight
  // curve.
  return VekCreateThetaSpiralEvaluator(tolerance, configuration, GetCivilCurveType(), placement, length,
                                       radius < VekMathInfinite ? 1 / radius : 0, evaluator);
}

// --- By parameters

bool VekCivilHorizCurveDataLineParams::GetInputData_Line(VekMathPoint2D& point, VekMathDirection2D& direction) const {
  point = frame_.point, direction = VekMathDirection2D(frame_.direction);
  return true;
}

void VekCivilHorizCurveDataLineParams::StreamInputs(VekOzmStream& stream) const {
  Write(stream, frame_.point), Write(stream, frame_.direction), Write(stream, frame_.side);
}

void VekCivilHorizCurveDataLineParams::DumpData(VekOzmOutput& out) const {
  // The element given by its end inherits this dump, and only the labels differ.
  const bool isEnd = IsAKindOf("VekCivilHorizCurveDataPtDirEnd");
  out << kInputPosition << (isEnd ? " PointEnd: " : " Point: ") << frame_.point[0] << ", " << frame_.point[1]
      << (isEnd ? "\n DirEnd: " : "\n Dir: ") << frame_.direction[0] << ", " << frame_.direction[1]
      << (isEnd ? "\n DirOrthoEnd:" : "\n DirOrtho:") << frame_.side[0] << ", " << frame_.side[1] << "\n\n";
  VekCivilHorizCurveDataImp::DumpData(out);
}

void VekCivilHorizCurveDataLineParams::Visualize(VekGeoFactory* factory, const VekSurface* plane) const {
  // The scale of the tolerance is the least size, so that the lines stay visible when the length
  // is tiny or zero.
  const double size = std::max(Computed(Def::LENGTH), GetToleranceObject().Scale());
  DrawLine(factory, plane, frame_.point, frame_.direction, frame_.point, size);
  DrawLine(factory, plane, frame_.point, frame_.side, frame_.point, size);
}

// --- By the end

bool VekCivilHorizCurveDataPtDirEnd::GetPositionInt(Frame& frame) const {
  // The frame first holds the end and is then carried back to the start. For a point the two
  // coincide, so it is returned as it is.
  VekCivilHorizCurveDataLineParams::GetPositionInt(frame);  // that of the end
  if (GetStatus() == Def::IsAPoint) return true;
  const double radius = Computed(Def::RADIUS), length = Computed(Def::LENGTH);
  const VekTransitionShape::End end = VekTransitionShape(GetSoftwareConfiguration(), GetCivilCurveType())
                                          .At(radius < VekMathInfinite ? length / radius : 0);
  // The sign is -1 when the curve bends to the right of the tangent. Turning back by the angle
  // gives the start tangent, and the side is rebuilt on the same hand.
  const double side = (frame.direction ^ frame.side) < 0 ? -1 : 1;
  frame.direction = Turn(VekMathDirection2D(frame.direction), -side * end.angle);
  frame.side = TurnLeft(frame.direction) * side;
  // The end offsets are measured in the start frame, so direction and side must already be those
  // of the start. If the end is (0,0) with tangent (0,1), bending left by a right angle, and the
  // offsets are 80 and 40, the start is (-80,-40) with tangent (1,0).
  frame.point = frame.point - frame.direction * (end.x * length) - frame.side * (end.y * length);
  return true;
}

// --- Through a point

Def::CheckParamValue VekCivilHorizCurveDataPtPtDir::Run() {
  const VekMathVector2D chord = end_ - start_;
  const double size = tangent_.Norm(), distance = chord.Norm();
  // A tangent this short has no usable direction. The negated comparison also catches NaN.
  if (!(size * size > GetToleranceObject().SquareEpsg() / GetToleranceObject().SquareScale())) return Def::Issue;
  if (!(distance > GetToleranceObject().Resolution())) return Def::IsAPoint;
  const VekTransitionShape shape(GetSoftwareConfiguration(), GetCivilCurveType());
  // Both absolute values keep the angle between 0 and a right angle, whichever way the tangent
  // points. Tangent (1,0) and chord (-100,10) give about 0.1, and GetPositionInt reverses the
  // tangent to match. The tangent need not have unit length.
  const double angle = std::atan2(std::fabs(tangent_ ^ chord), std::fabs(tangent_ * chord));
  if (!(angle > GetToleranceObject().RelativeEpsilon())) return Def::Issue;  // no curve is that straight
  const double ratio = shape.FromChord(angle);
  // True only for NaN, when no ratio gives this angle.
  if (ratio != ratio) return Def::Inconsistent;
  const VekTransitionShape::End end = shape.At(ratio);
  // The chord of the curve of length 1 is scaled to the actual distance. A2 follows as length
  // squared over ratio: 100 and 0.5 give 20000. With A2 and LENGTH as inputs, Solve gets the
  // radius by a plain division.
  const double length = distance / std::hypot(end.x, end.y);
  SetInputs({length * length / ratio, Def::A2}, {length, Def::LENGTH});
  return Def::IsOK;
}

bool VekCivilHorizCurveDataPtPtDir::GetPositionInt(Frame& frame) const {
  const VekMathVector2D chord = end_ - start_;
  frame.point = start_;
  frame.direction = tangent_ * chord < 0 ? -tangent_ : tangent_;
  // The side is the one on which the end point lies. With a chord along the tangent or of no
  // length it is the left.
  frame.side = TurnLeft(frame.direction) * ((frame.direction ^ chord) < 0 ? -1 : 1);
  return true;
}

void VekCivilHorizCurveDataPtPtDir::StreamInputs(VekOzmStream& stream) const {
  Write(stream, start_), Write(stream, tangent_), Write(stream, end_);
}

VekCivilHorizCurveDataImp* VekCivilHorizCurveDataPtPtDir::Read(const Record& record) {
  // Read into locals because the order in which arguments are evaluated is not fixed, while the
  // stream must be read in the order of StreamInputs.
  const VekMathPoint2D start = record.ReadPoint();
  const VekMathVector2D tangent = record.ReadVector();
  const VekMathPoint2D end = record.ReadPoint();
  return new VekCivilHorizCurveDataPtPtDir(record.context.configuration, *record.context.tolerance, record.type, start,
                                           tangent, end);
}

void VekCivilHorizCurveDataPtPtDir::DumpData(VekOzmOutput& out) const {
  out << kInputPosition << " Start point   : " << Pair(start_) << ".\n Start tangent : " << Pair(tangent_)
      << ".\n End   point   : " << Pair(end_) << ".\n\n";
  VekCivilHorizCurveDataImp::DumpData(out);
}

void VekCivilHorizCurveDataPtPtDir::Visualize(VekGeoFactory* factory, const VekSurface* plane) const {
  VekGeoOpDebug::DrawPointOnSurface(plane, end_);
  // DrawLine extends five sizes each way, so a fifth of the distance makes the line reach as far
  // from the start as the end point is.
  DrawLine(factory, plane, start_, tangent_, start_, start_.DistanceTo(end_) / 5);
}

// --- From a line to a circle

Def::CheckParamValue VekCivilHorizCurveDataLineCircle::Run() {
  // The cross product is the distance of the centre from the line, provided that the direction has
  // unit length. A centre 205 away and radius 200 give a shifting of 5. An overlap within
  // tolerance becomes a small positive gap; a larger one is passed on as negative.
  double gap = std::fabs(direction_ ^ (centre_ - origin_)) - radius_;
  if (gap < 0 && gap >= -GetToleranceObject().Epsg()) gap = -gap;  // they touch
  SetInputs({radius_, Def::RADIUS}, {gap, Def::SHIFTING});
  return Def::IsOK;
}

bool VekCivilHorizCurveDataLineCircle::GetPositionInt(Frame& frame) const {
  const VekMathVector2D away = centre_ - origin_;
  const double distance = direction_ ^ away;
  // There is no position when the circle crosses the line by more than the tolerance.
  if (radius_ - GetToleranceObject().Epsg() > std::fabs(distance)) return false;
  frame.direction = direction_;
  frame.side = TurnLeft(direction_) * (distance < 0 ? -1 : 1);
  const VekCivilHorizCurveDefinition definition{GetSoftwareConfiguration(), GetToleranceObject(), GetCivilCurveType()};
  // On the line, whatever the error of the shifting is.
  const VekMathPoint2D start =
      GetStatus() == Def::IsAPoint
          ? centre_
          : definition.ComputeCurvePosition(direction_, frame.side, centre_, radius_, Computed(Def::LENGTH));
  // Projects the start onto the line: from origin (0,0) along (1,0), a start of (30,0.001) becomes
  // (30,0). For a point this gives the foot of the centre.
  frame.point = origin_ + direction_ * ((start - origin_) * direction_);
  return true;
}

bool VekCivilHorizCurveDataLineCircle::GetInputData_Line(VekMathPoint2D& point, VekMathDirection2D& direction) const {
  point = origin_, direction = direction_;
  return true;
}

bool VekCivilHorizCurveDataLineCircle::GetInputData_Circle(bool, VekMathPoint2D& centre, double& radius,
                                                           int& orientation) const {
  centre = centre_, radius = radius_;
  // A centre to the right of the line means a clockwise curve. The flag for the first circle is
  // ignored, as there is one circle only.
  orientation = (direction_ ^ (centre_ - origin_)) < 0 ? CLOCKWISE : ANTI_CLOCKWISE;
  return true;
}

void VekCivilHorizCurveDataLineCircle::StreamInputs(VekOzmStream& stream) const {
  Write(stream, origin_), Write(stream, direction_), Write(stream, centre_);
  stream.WriteDouble(radius_);
}

VekCivilHorizCurveDataImp* VekCivilHorizCurveDataLineCircle::Read(const Record& record) {
  const VekMathPoint2D origin = record.ReadPoint();
  const VekMathVector2D direction = record.ReadVector();
  const VekMathPoint2D centre = record.ReadPoint();
  // The radius was written last and is the only read among the arguments, so their order of
  // evaluation does not matter.
  return new VekCivilHorizCurveDataLineCircle(record.context.configuration, *record.context.tolerance, record.type,
                                              origin, direction, centre, record.ReadLength());
}

void VekCivilHorizCurveDataLineCircle::DumpData(VekOzmOutput& out) const {
  out << kInputPosition << " Line origin  : " << Pair(origin_) << ", Line direction: " << Pair(direction_)
      << ".\n Circle center: " << Pair(centre_) << ", Circle radius: " << radius_ << ".\n\n";
  VekCivilHorizCurveDataImp::DumpData(out);
}

void VekCivilHorizCurveDataLineCircle::Visualize(VekGeoFactory* factory, const VekSurface* plane) const {
  DrawCircle(factory, plane, centre_, radius_);
  // With the centre as the near point, the line is drawn around the foot of the centre, five radii
  // each way, and so passes beside the circle however far off the origin is.
  DrawLine(factory, plane, origin_, direction_, centre_, radius_);
}
