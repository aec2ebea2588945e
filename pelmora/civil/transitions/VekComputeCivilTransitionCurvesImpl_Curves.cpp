// The curves between two lines.

#include <cmath>

#include "Vek2DCircleEvaluator.h"
#include "Vek2DLineEvaluator.h"
#include "Vek2DParabolaDegree2Evaluator.h"
#include "VekCivilHorizCurveDataImp.h"
#include "VekCivilPlacement.h"
#include "VekComputeCivilTransitionCurvesImpl.h"
#include "VekLinearTransformed2DCurveEvaluator.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "VekTransitionShape.h"
#include "pelmora/civil/VekCivilPlainData.h"
#include "pelmora/civil/VekCivilVersioning.h"
#include "pelmora/factories/CivilFactories.h"

using Def = VekCivilCurveDef;
using Impl = VekComputeCivilTransitionCurvesImpl;

// A quarter turn counterclockwise that keeps the length: (1, 0) becomes (0, 1).
static VekMathVector2D TurnLeft(const VekMathVector2D& v) { return {-v[1], v[0]}; }

// Where the lines meet, and the way past it: in along the first line, out along the second.
struct Impl::Corner {
  VekMathPoint2D point;
  VekMathVector2D in, out;
  // For in = (1, 0) and out = (0, 1) the cross product is 1, a turn to the left, and the
  // deflection is a quarter turn.
  bool IsLeft() const { return (in ^ out) > 0; }
  double GetDeflection() const { return std::fabs(in.GetAngleTo(out)); }
};

// Goes along the first line by the s for which p1 + s * d1 lies on the second; crossing with d2
// removes the unknown place on that line. With p1 = (0, 0), d1 = (1, 0), p2 = (5, -3) and d2 = (0,
// 1), s is 5 / 1 and the lines meet at (5, 0).
bool Impl::FindMeeting(VekMathPoint2D& point) const {
  const auto& [p1, d1, n1] = lines_[0];
  const auto& [p2, d2, n2] = lines_[1];
  // Parallel lines would make the divisor below vanish, and a side that runs along its own line
  // doesn't tell which side is meant.
  if (d1.IsParallel(d2) || d1.IsParallel(n1) || d2.IsParallel(n2)) return false;
  point = p1 + d1 * (((p2 - p1) ^ d2) / (d1 ^ d2));
  // A NaN or an infinity carries through the sum, so one test covers them all. The sides enter by
  // their cross products, since they play no part in the point.
  return std::isfinite(point[0] + point[1] + (d1 ^ n1) + (d2 ^ n2));
}

// Straight to the side of a line: callers may pass any vector that points there, for example upwards for grades.
static VekMathVector2D GetAcross(const Impl::Line& line) {
  const VekMathVector2D left = TurnLeft(line.direction);
  // Direction (1, 0) with side (0.6, -0.8) has the left normal (0, 1), whose product with the side
  // is -0.8, so the result is (0, -1).
  return left * line.side < 0 ? -left : left;
}

bool Impl::FindCorner(Corner& corner, bool isOlder) const {
  const VekMathVector2D &d1 = lines_[0].direction, &d2 = lines_[1].direction;
  if (!FindMeeting(corner.point)) return false;
  // The curves lie on that side of each line on which the used part of the other one does.
  corner.in = d1 * GetAcross(lines_[1]) > 0 ? -d1 : d1;
  corner.out = d2 * GetAcross(lines_[0]) < 0 ? -d2 : d2;
  // Newer rules refuse a pair of sides of which just one leans beyond the other line.
  return isOlder || (corner.in * lines_[1].side > 0) == (corner.out * lines_[0].side < 0);
}

// The raw curve is handed over for good: callers pass a new one or release their own. The domain
// is set first, so that the piece covers just start to end.
void Impl::AddGeometry(VekBasis2DCurveEvaluator* curve, double start, double end, int position) {
  curve->SetDomain(start, end, false);
  auto piece = std::make_unique<VekCivilCurveEvaluatorImp>(
      curve, new VekCivilCanonicCurveData(configuration_.Get(), tolerance_));
  // Read before the move below, which leaves the owner empty.
  VekCivilCurveEvaluatorImp* const made = piece.get();
  geometries_.push_back({std::move(piece), made, position, true});
}

void Impl::AddLine(const VekMathPoint2D& point, const VekMathVector2D& direction, double start, double end,
                   int position) {
  AddGeometry(new Vek2DLineEvaluator(tolerance_, configuration_.Get(), point, direction), start, end, position);
}

// A transition from a line to the circle: the centre of the circle lies `along` the line from its start and `away` from
// it.
struct Impl::Spiral {
  double length, angle, along, away;
};

Impl::Spiral Impl::MakeSpiral(double length, double radius) const {
  // Without a transition the circle touches the line itself: its centre lies straight across from
  // the start, one radius away. The length of exactly 0 is what AddSpiral tests.
  if (length < tolerance_.Resolution()) return {0, 0, 0, radius};
  const VekTransitionShape::End end = VekTransitionShape(configuration_.Get(), type_).At(length / radius);
  // The shape is that of a transition of length 1, so its end is scaled by the length. From that
  // end the centre lies back along the line by radius * sin(angle), and the shift is what the
  // circle stands off the line beyond its radius.
  return {length, end.angle, end.x * length - radius * std::sin(end.angle), end.shifting * length + radius};
}

Def::VekCivilRunStatus Impl::AddSpiral(const Spiral& spiral, const VekMathPoint2D& start,
                                       const VekMathVector2D& direction, const VekMathVector2D& side, double radius,
                                       bool isForward) {
  if (spiral.length == 0) return Def::OK;
  VekCivilCurveEvaluator* curve = nullptr;
  const long status = VekCreateCivilCurveEvaluator(tolerance_, configuration_.Get(), start, direction, side,
                                                   spiral.length, radius, type_, curve);
  // Owned before the status is looked at, so that a curve that came with a failure is freed as
  // well.
  std::unique_ptr<VekCivilCurveEvaluatorImp> made(VekCivilCurveEvaluatorImp::GetImpl(curve));
  if (status != S_OK || !made) return Def::ComputationIssue;
  VekCivilCurveEvaluatorImp* const piece = made.get();
  curves_.push_back({std::move(made), piece, 0, isForward});
  return Def::OK;
}

Def::VekCivilRunStatus Impl::CreateLineCircleLineTransition() {
  // The static cast checks nothing: this method may only be called when the information is of the
  // line-circle-line sort.
  const auto* const wanted = static_cast<const VekCivilTransitionDataLineCircleLine*>(info_->GetTransitionData());
  if (!wanted || !wanted->GetL1().IsValueSet() || !wanted->GetL2().IsValueSet()) return Def::BadInput;
  const double l1 = wanted->GetL1().GetValue(), l2 = wanted->GetL2().GetValue(), least = tolerance_.Resolution();
  const bool isOlder = GetOzmLevel(configuration_.Get(),
                                   "VekComputeCivilTransitionCurvesImpl::CreateLineCircleLineTransitionAndAppend") <
                       VekOzmVersionLevel_Civil_TSCST_AlgorithmV2;
  Corner corner;
  // One transition may be missing, but not both.
  if (!FindCorner(corner, isOlder) || (l1 < least && l2 < least)) return Def::BadInput;
  if (isOlder && (l1 < least || l2 < least || wanted->IsRadiusFree())) return Def::BadInput;
  if (isOlder && type_ == VekCivilCurve_SineHalfWavelengthDiminishingTangent &&
      !VekCivilVersioning::IsActive_R48_SineHalfWaveDimTanTSCST())
    return Def::ComputationIssue;

  // On the reverse side the tangent turns by the rest of a whole turn.
  const double turn = isReverse_ ? Vek2PI - corner.GetDeflection() : corner.GetDeflection();
  double radius = wanted->GetR().GetValue();
  if (wanted->IsRadiusFree()) {  // the transitions turn by half their lengths over the radius
    if (!VekCivilHorizCurveDataImp::IsThetaSpiralType(configuration_.Get(), type_, true)) return Def::BadInput;
    // Lengths 100 and 50 over a turn of 90 degrees give 150 / 3.1416 = 47.7. The transitions then
    // turn by 60 and 30 degrees, which leaves nothing for an arc.
    radius = ((l1 < least ? 0 : l1) + (l2 < least ? 0 : l2)) / (2 * turn);
  }
  // Written as a negation so that a NaN is refused, too.
  if (!(radius >= least)) return Def::BadInput;

  const Spiral first = MakeSpiral(l1, radius), second = MakeSpiral(l2, radius);
  // The sign turns both normals towards the centre, which changes sides in reverse mode.
  const double left = corner.IsLeft() != isReverse_ ? 1 : -1;
  const VekMathVector2D &in = corner.in, &out = corner.out, sideIn = TurnLeft(in) * left,
                        sideOut = TurnLeft(out) * left;
  // The centre has to be first.away from the first line and second.away from the second; this
  // solves the second condition for the distance along in. The divisor isn't zero, as the lines
  // meet. For a left corner of 90 degrees and radius 10 without transitions, way is -10 and the
  // centre lies 10 back and 10 to the left.
  const double way = (second.away - first.away * (sideIn * sideOut)) / (in * sideOut);
  const VekMathVector2D toCentre = in * way + sideIn * first.away;
  const VekMathPoint2D centre = corner.point + toCentre;
  const VekMathPoint2D start = corner.point + in * (way - first.along);
  const VekMathPoint2D end = corner.point + out * (toCentre * out + second.along);
  if (const Status status = AddSpiral(first, start, in, sideIn, radius, true); status != Def::OK) return status;
  // Built from its far end against the travel, so that it too starts straight on a line and ends
  // on the circle.
  if (const Status status = AddSpiral(second, end, -out, sideOut, radius, false); status != Def::OK) return status;

  // What is left for the arc: a turn of 90 degrees less transitions of 20 and 30 leaves 40. Below
  // zero the transitions turn too far and the result crosses itself.
  const double rest = turn - first.angle - second.angle;
  // With a free radius the rest is zero but for rounding, and without this margin a tiny negative
  // rest would set the flag.
  const double rounding = VekCivilVersioning::IsActive_R48_TSCST_FreeRadiusSelfIntersection() || wanted->IsRadiusFree()
                              ? tolerance_.AngleEpsilon()
                              : 0;
  isSelfIntersecting_ = rest < -rounding;

  const double reach = isOlder ? tolerance_.ModelSize() : 2 * radius;
  AddLine(start, in, -(isOlder ? reach : l1 + reach), 0, 0);
  // The arc is counted from the place that is farthest from the corner, so that it starts anew on few curves.
  const VekMathVector2D far = VekMathDirection2D(toCentre);
  auto circle = std::make_unique<Vek2DCircleEvaluator>(tolerance_, configuration_.Get(), centre, far,
                                                       TurnLeft(far) * left, radius);
  // From the centre to the end of the first transition. At angle 0 this is straight back to the
  // line, and it swings towards the travel as the angle grows.
  const VekMathVector2D outward = in * (std::sin(first.angle)) - sideIn * std::cos(first.angle);
  double from = 0;
  circle->ParamOfPoint(centre + outward * radius, from);
  const double round = Vek2PI * radius;
  // A negative rest is brought up by a whole turn, so -10 degrees gives an arc of 350. A rest
  // within rounding gives no length instead of nearly a full circle.
  const double length =
      wanted->IsRadiusFree() || std::fabs(rest) <= rounding ? 0 : radius * (rest < 0 ? rest + Vek2PI : rest);
  // The arc may begin before 0 but not run past the whole round: with a round of 100, 90 to 110
  // becomes -10 to 10.
  if (from + length > round) from -= round;
  AddGeometry(circle.release(), from, from + length, -1);
  AddLine(end, out, 0, isOlder ? reach : l2 + reach, 1);
  return Def::OK;
}

Def::VekCivilRunStatus Impl::CreateLineLineTransition() {
  const auto* const wanted = static_cast<const VekCivilTransitionDataLineLine*>(info_->GetTransitionData());
  const VekMathVector2D &d1 = lines_[0].direction, &d2 = lines_[1].direction;
  VekMathPoint2D corner;
  if (!wanted || type_ != VekCivilCurve_Parabola_2 || !FindMeeting(corner)) return Def::BadInput;
  // The parabola lies across the bisector, between the rays that go up on its side.
  const VekMathVector2D ray1 = d1 * GetAcross(lines_[1]) < 0 ? -d1 : d1,
                        ray2 = d2 * GetAcross(lines_[0]) < 0 ? -d2 : d2;
  // The rays are of equal length, so their difference and their sum are at right angles and can
  // serve as axes. The slope of the second ray in them is also that of the parabola at the end of
  // its chord.
  const VekMathVector2D x = VekMathDirection2D(ray2 - ray1), y = VekMathDirection2D(ray1 + ray2);
  const double slope = (ray2 * y) / (ray2 * x);

  VekCivilTransitionInfoType kind = wanted->GetInfoType();
  double value = wanted->GetValue();
  if (kind == VekCivilK) {  // the length for each percent of the change in grade, with or without its sign
    const double change = 100 * (d2[1] / d2[0] - d1[1] / d1[0]);
    // Grades of 2% and then -1% change by -3, so a value of 50 gives a length of 150. So does -50,
    // while a negative value whose sign doesn't match the change stays negative and is refused
    // below.
    value *= value > 0 ? std::fabs(change) : change;
    kind = VekCivilHorizontalL;
  }
  if (kind == VekCivilHorizontalL) {
    if (!(std::fabs(x[0]) > tolerance_.AngleEpsilon())) return Def::BadInput;
    // The horizontal length is the chord's shadow on the horizontal, so a chord that stands
    // upright has none to divide by.
    value /= std::fabs(x[0]);
    kind = VekCivilChord;
  }
  if (!(value > 2 * tolerance_.Epsg() && value < VekMathInfinite)) return Def::BadInput;
  double half;  // of the chord
  if (kind == VekCivilChord) {
    half = value / 2;
  } else if (kind == VekCivilCurvatureRadius) {
    // In these axes the parabola is x * x / (2 * R), with slope x / R; slope 0.5 and R = 100 give
    // a half chord of 50.
    half = slope * value;
  } else if (kind == VekCivilL) {
    // The whole arc is R * (asinh(s) + s * hypot(1, s)) long and the half chord is R * s, so R
    // cancels. For slope 1 and length 100 the half chord is 100 / 2.2956 = 43.6.
    half = value * slope / (std::asinh(slope) + slope * std::hypot(1, slope));
  } else {
    return Def::BadInput;
  }
  if (!(half > tolerance_.Epsg()) || !(slope > tolerance_.RelativeEpsilon())) return Def::ComputationIssue;

  // The apex lies midway between the corner and the chord: with slope 0.5 and half 50 the chord is
  // 25 above the corner and the apex 12.5.
  const VekMathPoint2D apex = corner + y * (slope * half / 2);
  auto parabola = std::make_unique<Vek2DParabolaDegree2Evaluator>(tolerance_, configuration_.Get(),
                                                                  VekMathInterval(-half, half), half / slope);
  auto curve = std::make_unique<VekCivilCurveEvaluatorImp>(
      new VekLinearTransformed2DCurveEvaluator(tolerance_, configuration_.Get(), VekMakeCivilPlacement(apex, x, y),
                                               parabola.release()),
      new VekParabola2Data(configuration_.Get(), tolerance_));
  VekMathPoint2D start, end;
  curve->GetEvaluatorImp()->EvalPoint(-half, start);
  curve->GetEvaluatorImp()->EvalPoint(half, end);
  VekCivilCurveEvaluatorImp* const made = curve.get();
  curves_.push_back({std::move(curve), made, 0, true});
  // The first ray leads away from the corner, so it is turned round to make the line arrive at the
  // start of the parabola.
  AddLine(start, -ray1, -tolerance_.ModelSize(), 0, 0);
  AddLine(end, ray2, 0, tolerance_.ModelSize(), 1);
  return Def::OK;
}
