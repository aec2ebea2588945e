/*
 * Finds and places the transition between two circles, either with both in place, where the length
 * is searched for, or over a given length from a start point, where the second centre is a result.
 * The curve object itself is not kept: Solve stores its domain, and MakeCurve builds the same
 * curve again from the width of that domain whenever it has to be placed or evaluated. The side to
 * which the curve ends has to be settled before Solve, and domain and status before
 * GetPositionInt. StreamInputs and ReadCircles mirror each other, so a change to one layout needs
 * the same change in the other.
 */
#include "VekCivilHorizCurveDataCircleCircle.h"

#include <cmath>
#include <cstring>

#include "VekCivilElementVersion.h"
#include "VekCivilRoots.h"
#include "VekClothoideEvaluator.h"
#include "VekLinearTransformed2DCurveEvaluator.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekThetaSpiralEvaluator.h"
#include "VekTolerance.h"
#include "VekTransitionShape.h"
#include "pelmora/civil/VekCivilCurveEvaluatorImp.h"
#include "pelmora/framework/VekGeoOpDebug.h"

using Def = VekCivilCurveDef;
using Str = VekGeoOpDebug;

// The name is also what tells ReadCircles which layout the data has, so it has to follow the same
// condition as StreamInputs.
const char* VekCivilHorizCurveDataCircleCircle::IsA() const {
  return CountsFromInflection() ? "VekCivilHorizCurveDataCircleCircleClothoide" : "VekCivilHorizCurveDataCircleCircle";
}

int VekCivilHorizCurveDataCircleCircle::IsAKindOf(const char* name) const {
  // The qualified call asks for the name of this class even on an object of a derived one, whose
  // own IsA is compared further up the chain.
  return (name && (std::strcmp(name, "VekCivilHorizCurveDataCircleCircleBase") == 0 ||
                   std::strcmp(name, VekCivilHorizCurveDataCircleCircle::IsA()) == 0)) ||
         VekCivilHorizCurveDataCircle::IsAKindOf(name);
}

// True just for clothoids below the configuration level at which they became theta spirals. It
// decides the domain, the counted LENGTH, the class name and the stream layout together.
bool VekCivilHorizCurveDataCircleCircle::CountsFromInflection() const {
  return GetCivilCurveType() == VekCivilCurve_Clothoide && !IsThetaSpiralType(false);
}

// Positive when there is room for a curve, zero when the circles touch, negative when they cross.
// Radii 100 and 40 with centres 150 apart leave 150 - 140 = 10 for a reverse curve; with centres
// 50 apart they leave 60 - 50 = 10 for one to the same side.
double VekCivilHorizCurveDataCircleCircle::GetGap() const {
  const double distance = GetFirst().centre.DistanceTo(centre2_);
  return IsReverse() ? distance - (GetFirst().radius + radius2_) : std::fabs(GetFirst().radius - radius2_) - distance;
}

Def::CheckParamValue VekCivilHorizCurveDataCircleCircle::Run() {
  const double least = GetToleranceObject().Resolution();
  // The negated comparisons also turn away a radius that is NaN.
  if (!(GetFirst().radius > least) || !(radius2_ > least)) return Def::OutOfDomain;
  // GetGap depends on the transition, so each candidate is set before it is measured. Radii 100
  // and 40 at a distance of 50 give -90 for reverse and then 10 for the same side, which stays
  // set; at a distance of 100 both give -40.
  for (const int transition : {1, 0}) {
    SetTransition(transition);
    if (GetGap() > -least) return Def::IsOK;
  }
  SetTransition(-1);  // they cross
  return Def::Inconsistent;
}

// Needs a transition of 0 or 1 and a positive length. The evaluator has to exist before the ends
// are described, since points, tangents and centres are all read from it.
VekCivilHorizCurveDataCircleCircle::Curve VekCivilHorizCurveDataCircleCircle::MakeCurve(double length) const {
  const double first = 1 / GetFirst().radius, second = 1 / radius2_, signedSecond = IsReverse() ? -second : second;
  Curve curve;
  if (CountsFromInflection()) {
    // On a clothoid the curvature is the distance from the inflection divided by A2, so the change
    // of curvature over the length gives A2. Radii 100 and 50 to the same side over 30 give 30 /
    // 0.01 = 3000 and the domain 30 to 60. In reverse they give 30 / 0.03 = 1000 and, with side
    // -1, the domain -10 to 20. The factor side keeps start below end, with the length as their
    // difference.
    const double a2 = length / std::fabs(signedSecond - first), side = signedSecond > first ? 1 : -1;
    curve.start = side * a2 * first, curve.end = side * a2 * signedSecond;
    curve.turnsLeft = side > 0;
    curve.evaluator = std::make_unique<VekClothoideEvaluator>(GetToleranceObject(), GetSoftwareConfiguration(),
                                                              std::sqrt(a2), curve.start, curve.end);
  } else {
    curve.start = 0, curve.end = length;
    // Has to agree with the side to which the evaluator bends at its start, because the centres
    // are set off from the tangent to that side.
    curve.turnsLeft = !(first > second);
    curve.evaluator = VekNewThetaSpiralEvaluator(GetToleranceObject(), GetSoftwareConfiguration(), GetCivilCurveType(),
                                                 length, first, second, IsReverse());
  }
  // The centre lies one radius from the point, along the left normal of the tangent or against it.
  const auto describe = [&](double s, double radius, bool turnsLeft, VekMathPoint2D& point, VekMathVector2D& tangent) {
    curve.evaluator->EvalPoint(s, point);
    curve.evaluator->EvalTangent(s, tangent);
    return point + VekMathVector2D(-tangent[1], tangent[0]) * (turnsLeft ? radius : -radius);
  };
  VekMathPoint2D endPoint;
  VekMathVector2D endTangent;
  curve.startCentre = describe(curve.start, GetFirst().radius, curve.turnsLeft, curve.startPoint, curve.startTangent);
  // A reverse curve has its second centre on the other side of the tangent than its first.
  curve.endCentre = describe(curve.end, radius2_, curve.turnsLeft != IsReverse(), endPoint, endTangent);
  return curve;
}

// The domain must span exactly the given length, as GetTransitionLength takes it back from there.
Def::CheckParamValue VekCivilHorizCurveDataCircleCircle::StoreCurve(double length) {
  const double radius = std::min(GetFirst().radius, radius2_);
  const Curve curve = MakeCurve(length);
  // From the inflection to the tighter end, so that radius times length is A2 again: for the
  // domain 30 to 60 and radii 100 and 50 that is 50 * 60 = 3000, the value used in MakeCurve.
  const double counted = CountsFromInflection() ? std::max(std::fabs(curve.start), std::fabs(curve.end)) : length;
  Store(Def::RADIUS, radius);
  Store(Def::LENGTH, counted);
  Store(Def::A2, radius * counted);
  StoreDomain(curve.start, curve.end);
  return Def::IsOK;
}

// The length is the one at which the centres of the drawn curve are as far apart as the given
// ones.
Def::CheckParamValue VekCivilHorizCurveDataCircleCircle::Solve() {
  // Forced, so that clothoids of older configurations pass as well.
  if (!IsThetaSpiralType(true)) return Def::Inconsistent;
  if (IsReverse() && GetCivilCurveType() == VekCivilCurve_Cosinusoidal) return Def::Inconsistent;
  const double gap = GetGap(), first = GetFirst().radius;
  // Run lets gaps down to minus the resolution through, so slight overlaps end here too. So do
  // equal radii to the same side, whose gap is minus the distance; otherwise the change of
  // curvature below would be zero and divide the estimate.
  if (gap < GetToleranceObject().Resolution()) {  // they touch
    for (const Def::ParamType type : {Def::A2, Def::LENGTH}) Store(type, 0);
    Store(Def::RADIUS, radius2_);
    StoreDomain(0, 0);
    return Def::IsAPoint;
  }
  // The longer the curve, the farther the centres at its ends move from where they are when the circles touch.
  const double touching = IsReverse() ? first + radius2_ : std::fabs(first - radius2_);
  const double change = std::fabs(1 / first - (IsReverse() ? -1 : 1) / radius2_);
  const auto getGap = [&](double length) {
    // No curve can be built over no length, but its gap is known: the circles touch.
    if (length == 0) return 0.0;
    // NaN marks lengths beyond the range in which the shape is used, before an evaluator is made
    // for them.
    if (length > VekTransitionShape::kMostRatio * std::min(first, radius2_)) return double{NAN};
    const Curve curve = MakeCurve(length);
    const double distance = curve.startCentre.DistanceTo(curve.endCentre);
    return IsReverse() ? distance - touching : touching - distance;
  };
  // The estimate turns round the small-angle relation of a clothoid, gap = length² * change / 24.
  // For radii 100 and 50 to the same side and a gap of 0.5 it is sqrt(12 / 0.01), about 34.6.
  const double length = VekFindRise(getGap, gap, std::sqrt(24 * gap / change));
  return length > 0 ? StoreCurve(length) : Def::Inconsistent;  // it would turn too often
}

bool VekCivilHorizCurveDataCircleCircle::GetPositionInt(Frame& frame) const {
  const Circle& first = GetFirst();
  const VekMathVector2D way = centre2_ - first.centre;
  if (GetStatus() == Def::IsAPoint) {
    // The touching point lies towards the second centre when the circles are apart or the first is
    // the larger one. If the first lies inside the second, it is on the far side: radius 50 at (0,
    // 0) in radius 100 at (50, 0) touches at (-50, 0).
    const VekMathVector2D out = VekMathDirection2D(IsReverse() || first.radius > radius2_ ? way : -way);
    frame = GetFrameOnFirst(first.centre + out * first.radius, true);
    return true;
  }
  const Curve curve = MakeCurve(GetTransitionLength());
  // -1 mirrors the drawn curve when it turns the other way than the first circle is run through.
  const double side = curve.turnsLeft == (first.orientation == ANTI_CLOCKWISE) ? 1 : -1;
  const VekMathVector2D drawn = curve.endCentre - curve.startCentre;
  // Mirrored first, then turned, so that the line between the drawn centres falls on the line
  // between the given ones. With drawn (0, 10), side -1 and way (10, 0), the vector (0, -10) turns
  // by 90 degrees; direction becomes (0, 1), side (1, 0), and the drawn vector lands on (10, 0).
  const double angle = VekMathVector2D(drawn[0], side * drawn[1]).GetAngleTo(way);
  frame.direction.SetCoord(std::cos(angle), std::sin(angle));
  frame.side = VekMathVector2D(-frame.direction[1], frame.direction[0]) * side;
  // Solved for the origin of the frame, so that the drawn start centre comes to lie on the first
  // centre. The second then fits because Solve matched the distance.
  frame.point = first.centre - frame.direction * curve.startCentre[0] - frame.side * curve.startCentre[1];
  return true;
}

long VekCivilHorizCurveDataCircleCircle::CreateEvaluator(VekBasis2DCurveEvaluator*& evaluator) const {
  evaluator = nullptr;
  // A point succeeds without an evaluator, so callers have to check the pointer as well as the
  // result.
  if (GetStatus() == Def::IsAPoint) return S_OK;
  VekMathTransformation2D placement;
  if (GetStatus() != Def::IsOK || !GetTransformation(placement)) return E_FAIL;
  evaluator = new VekLinearTransformed2DCurveEvaluator(GetToleranceObject(), GetSoftwareConfiguration(), placement,
                                                       MakeCurve(GetTransitionLength()).evaluator.release());
  return S_OK;
}

bool VekCivilHorizCurveDataCircleCircle::GetInputData_Circle(bool first, VekMathPoint2D& centre, double& radius,
                                                             int& orientation) const {
  const Circle& start = GetFirst();
  centre = first ? start.centre : GetCentre2();
  radius = first ? start.radius : radius2_;
  const bool isTurned = !first && IsReverse();
  // The second circle is run through the other way only on a reverse curve; otherwise both share
  // the orientation of the first.
  orientation = isTurned == (start.orientation == CLOCKWISE) ? ANTI_CLOCKWISE : CLOCKWISE;
  return true;
}

void VekCivilHorizCurveDataCircleCircle::StreamInputs(VekOzmStream& stream) const {
  const VekMathPoint2D centre2 = GetCentre2();
  const auto writeSecond = [&] {
    stream.WriteVector2D({centre2[0], centre2[1]});
    stream.WriteDouble(radius2_);
  };
  // The two layouts differ in where the orientation stands: after both circles here, within the
  // first circle's data below.
  if (CountsFromInflection()) {
    stream.WriteVector2D({GetFirst().centre[0], GetFirst().centre[1]});
    stream.WriteDouble(GetFirst().radius);
    writeSecond();
    stream.WriteLong(GetFirst().orientation);
  } else {
    WriteCircle(stream, GetFirst());
    writeSecond();
  }
  stream.WriteBoolean(false);  // no other element follows that helps the search
}

VekCivilHorizCurveDataCircleCircle::Circles VekCivilHorizCurveDataCircleCircle::ReadCircles(const Record& record) {
  Circles circles;
  const auto readSecond = [&] { circles.centre2 = record.ReadPoint(), circles.radius2 = record.ReadLength(); };
  // In older versions all classes write the same data as those of clothoids.
  if (record.version < VekCivilElementVersion::kHasDataOfClass || std::strstr(record.name, "Clothoide")) {
    circles.first.centre = record.ReadPoint(), circles.first.radius = record.ReadLength();
    readSecond();
    circles.first.orientation = static_cast<VekCivilInput_ClockOrientation>(record.ReadInteger());
  } else {
    circles.first = ReadCircle(record);
    readSecond();
  }
  uchar hasHelper = 0;
  if (record.version >= VekCivilElementVersion::kHasHelper) record.stream.ReadBoolean(hasHelper);
  // The helper is not used, but it has to be read to bring the stream to the data that follows it.
  if (hasHelper)
    delete VekCivilCurveEvaluatorImp::UnStream(record.stream, record.context.configuration, *record.context.tolerance,
                                               record.context.scaleManager);
  return circles;
}

VekCivilHorizCurveDataImp* VekCivilHorizCurveDataCircleCircle::Read(const Record& record) {
  const Circles circles = ReadCircles(record);
  auto* const data =
      new VekCivilHorizCurveDataCircleCircle(record.context.configuration, *record.context.tolerance, record.type,
                                             circles.first, circles.centre2, circles.radius2);
  // The constructor leaves the transition unknown. The status of the object stays untouched, so
  // ComputeMainParams still does its full work later.
  data->Run();  // finds the transition
  return data;
}

void VekCivilHorizCurveDataCircleCircle::DumpData(VekOzmOutput& out) const {
  out << " ---- Inputs ----- \n";
  DumpCircle(out, " 1st Circle", GetFirst());
  out << " 2nd Circle center: " << Str::StringFromMathPoint2D(centre2_)
      << ", radius: " << Str::StringFromDouble(radius2_) << "\n";
  VekCivilHorizCurveDataImp::DumpData(out);
}

void VekCivilHorizCurveDataCircleCircle::Visualize(VekGeoFactory* factory, const VekSurface* plane) const {
  if (!DrawCircle(factory, plane, GetFirst().centre, GetFirst().radius)) return;
  DrawCircle(factory, plane, centre2_, radius2_);
  Str::DrawPLine(plane, GetFirst().centre, centre2_);
}

// --- Over a length

const char* VekCivilHorizCurveDataCircleCircleFixedLength::IsA() const {
  return CountsFromInflection() ? "VekCivilHorizCurveDataCircleCircleFixedLengthClothoide"
                                : "VekCivilHorizCurveDataCircleCircleFixedLength";
}

// The transition is an input here, since without a second centre there is no distance to derive it
// from.
Def::CheckParamValue VekCivilHorizCurveDataCircleCircleFixedLength::Run() {
  const double least = GetToleranceObject().Resolution();
  if (!(GetFirst().radius > least) || !(GetRadius2() > least) || !(length_ >= 0 && length_ < VekMathInfinite))
    return Def::OutOfDomain;
  if (GetTransition() != 0 && GetTransition() != 1) return Def::Inconsistent;
  // Older configurations have no clothoid that opens.
  return CountsFromInflection() && !IsReverse() && IsRadiusAtStart() ? Def::Inconsistent : Def::IsOK;
}

Def::CheckParamValue VekCivilHorizCurveDataCircleCircleFixedLength::Solve() {
  if (!IsThetaSpiralType(true)) return Def::Inconsistent;
  if (IsReverse() && GetCivilCurveType() == VekCivilCurve_Cosinusoidal) return Def::Inconsistent;
  if (length_ > GetToleranceObject().Resolution()) return StoreCurve(length_);
  for (const Def::ParamType type : {Def::A2, Def::LENGTH}) Store(type, 0);
  Store(Def::RADIUS, GetRadius2());
  StoreDomain(0, 0);
  return Def::IsAPoint;
}

// Fixes the curve by its start point and tangent instead of by the two centres.
bool VekCivilHorizCurveDataCircleCircleFixedLength::GetPositionInt(Frame& frame) const {
  frame = GetFrameOnFirst(start_, true);
  if (GetStatus() == Def::IsAPoint) return true;
  const Curve curve = MakeCurve(GetTransitionLength());
  const double side = curve.turnsLeft == (GetFirst().orientation == ANTI_CLOCKWISE) ? 1 : -1;
  const VekMathVector2D& drawn = curve.startTangent;
  // Turns the drawn start tangent, mirrored if needed, onto the tangent of the circle at the start
  // point.
  const double angle = VekMathVector2D(drawn[0], side * drawn[1]).GetAngleTo(frame.direction);
  frame.direction.SetCoord(std::cos(angle), std::sin(angle));
  frame.side = VekMathVector2D(-frame.direction[1], frame.direction[0]) * side;
  // The drawn start need not be the origin: a clothoid counted from its inflection begins further
  // along, so its offset is taken off.
  frame.point = start_ - frame.direction * curve.startPoint[0] - frame.side * curve.startPoint[1];
  return true;
}

// Known only once the curve is computed and placed; until then, and for a point, a default point
// is returned.
VekMathPoint2D VekCivilHorizCurveDataCircleCircleFixedLength::GetCentre2() const {
  VekMathTransformation2D placement;
  return GetStatus() == Def::IsOK && GetTransformation(placement)
             ? placement * MakeCurve(GetTransitionLength()).endCentre
             : VekMathPoint2D();
}

void VekCivilHorizCurveDataCircleCircleFixedLength::StreamInputs(VekOzmStream& stream) const {
  VekCivilHorizCurveDataCircleCircle::StreamInputs(stream);
  stream.WriteDouble(length_);
  stream.WriteLong(GetTransition());
  stream.WriteVector2D({start_[0], start_[1]});
}

VekCivilHorizCurveDataImp* VekCivilHorizCurveDataCircleCircleFixedLength::Read(const Record& record) {
  // The second centre in the stream is dropped, as it follows again from the computed curve.
  const Circles circles = ReadCircles(record);
  const double length = record.ReadLength();
  const int transition = record.ReadInteger();
  // Length and transition are read into locals first because the stream holds them before the
  // point, and arguments have no fixed order of evaluation. The point is the one read left among
  // them.
  return new VekCivilHorizCurveDataCircleCircleFixedLength(record.context.configuration, *record.context.tolerance,
                                                           record.type, circles.first, record.ReadPoint(),
                                                           circles.radius2, transition, length);
}

void VekCivilHorizCurveDataCircleCircleFixedLength::DumpData(VekOzmOutput& out) const {
  out << " ---- Inputs ----- \n";
  DumpCircle(out, " 1st Circle", GetFirst());
  out << " Start point on 1st circle: " << Str::StringFromMathPoint2D(start_)
      << "\n 2nd Circle radius: " << Str::StringFromDouble(GetRadius2())
      << "\n Transition Type:    " << (IsReverse() ? "REVERSE" : "OVE")
      << "\n Civil Curve Length (between circles):  " << Str::StringFromDouble(length_) << "\n";
}

void VekCivilHorizCurveDataCircleCircleFixedLength::Visualize(VekGeoFactory* factory, const VekSurface* plane) const {
  if (DrawCircle(factory, plane, GetFirst().centre, GetFirst().radius)) Str::DrawPointOnSurface(plane, start_);
}
