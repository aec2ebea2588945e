/*
 * Decides whether a given distance between two given points, one on each element, is a local
 * minimum, a local maximum or neither, and whether it stays constant nearby. It samples instead of
 * solving. Snap moves a point onto its element, SampleNeighbours evaluates the surface on a small
 * grid around it, and Classify compares the distances there with the one at the point. The Run
 * methods for surfaces handle a cylinder against a point, a line, a plane or another cylinder.
 * They return early when a test fails, so the types must be None before they start.
 */
#include "pelmora/distance/VekExtraDistanceRecognition.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPlane.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

VekExtraDistanceRecognition::VekExtraDistanceRecognition(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration,
                                                         const VekExtraDistanceElement& first,
                                                         const VekExtraDistanceElement& second, double distance,
                                                         const VekMathPoint& point1, const VekMathPoint& point2)
    : VekExtraDistanceImp(factory, configuration, RecognitionMode, first, second),
      distance_(distance),
      points_{point1, point2} {}

uchar VekExtraDistanceRecognition::Get(VekLocalDistanceType& type1, VekLocalDistanceType& type2, uchar& isConstant) {
  type1 = types_[0], type2 = types_[1];
  // The flag is both stored and returned, as the value of the assignment.
  return isConstant = isConstant_;
}

int VekExtraDistanceRecognition::RunOperator() {
  // The Run methods set just what they can confirm, so without this reset a second run would keep
  // results of the first.
  types_[0] = types_[1] = LocalDistanceNone;
  isConstant_ = false;
  if (!IsMissing()) return VekExtraDistanceImp::RunOperator();
  diag_ = kInvalidArgument;
  return 1;
}

// --- Samples around a point

bool VekExtraDistanceRecognition::Snap(int i) {
  // Moves points_[i] onto its element and returns true when that takes no more than the
  // resolution. Otherwise the point stays as given. Element i must be a surface or a curve,
  // because the curve is used unasked when there is no surface.
  const VekExtraDistanceElement& element = elements_[i];
  VekMathPoint place = points_[i];
  if (element.surface) {
    VekSurParam param;
    if (!element.surface->InvertPoint(place, param)) return false;
    place = element.surface->EvalPoint(param);
  } else {
    VekCrvParam param;
    if (!element.curve->InvertPoint(place, param)) return false;
    place = element.curve->EvalPoint(param);
  }
  if (place.DistanceTo(points_[i]) > tolerance_.Resolution()) return false;
  points_[i] = place;
  return true;
}

// On a grid about the point; at a border of the surface on its inner side.
std::vector<VekMathPoint> VekExtraDistanceRecognition::SampleNeighbours(int i, double radius) const {
  const VekSurface* const surface = elements_[i].surface;
  const double resolution = tolerance_.Resolution();
  VekSurParam param;
  if (!surface->InvertPoint(points_[i], param)) return {};
  double low[2], high[2];
  elements_[i].GetSurLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const double at[2] = {param.GetParamU(), param.GetParamV()};
  // Steps of the grid on either side of the point, by direction. At a limit the outer side drops
  // to 0, so that no sample leaves the surface there.
  int from[2] = {-1, -1}, to[2] = {1, 1};
  bool isBorder[2];
  for (int k = 0; k < 2; ++k) {
    const bool isLow = std::fabs(low[k] - at[k]) < resolution, isHigh = std::fabs(high[k] - at[k]) < resolution;
    isBorder[k] = isLow || isHigh;
    if (isLow)
      from[k] = 0;
    else if (isHigh)
      to[k] = 0;
  }
  // In a corner just one step inwards would remain in both directions, which gives 3 samples.
  // Doubling the inner side gives steps 0 to 2 and so 8 samples, as many as inside the surface.
  if (isBorder[0] && isBorder[1])
    for (int k = 0; k < 2; ++k) (from[k] == 0 ? to[k] : from[k]) *= 2;
  // Round a large cylinder the distance changes so little that a short step would not show it.
  const double step[2] = {std::max(14.14 * resolution, 1e-3 * radius), resolution};
  std::vector<VekMathPoint> places;
  // The middle of the grid is the point itself and is left out. That makes 8 samples inside the
  // surface and 5 at a single border.
  for (int u = from[0]; u <= to[0]; ++u)
    for (int v = from[1]; v <= to[1]; ++v)
      if (u != 0 || v != 0)
        places.push_back(surface->EvalPoint(surface->CreateParam(at[0] + u * step[0], at[1] + v * step[1])));
  return places;
}

// Judges point i by the distance function passed in, which measures from a place on surface i to
// something fixed. For 5 at the point, neighbours at 5.1 and 5 give Min, 4.9 and 5 give Max, and
// 4.9 and 5.1 give None. Differences within Epsg do not count, so a level neighbourhood comes out
// as Max.
template <class Distance>
VekLocalDistanceType VekExtraDistanceRecognition::Classify(int i, double radius, const Distance& distance) const {
  const double here = distance(points_[i]);
  bool isFarther = false, isCloser = false;
  for (const VekMathPoint& place : SampleNeighbours(i, radius)) {
    isFarther = isFarther || distance(place) > here + tolerance_.Epsg();
    isCloser = isCloser || distance(place) < here - tolerance_.Epsg();
  }
  return !isFarther ? LocalDistanceMax : isCloser ? LocalDistanceNone : LocalDistanceMin;
}

template <class Distance>
bool VekExtraDistanceRecognition::IsConstant(int i, double radius, const Distance& distance) const {
  const double here = distance(points_[i]);
  const std::vector<VekMathPoint> places = SampleNeighbours(i, radius);
  // all_of is true for an empty range, so a point without samples has to be ruled out separately.
  return !places.empty() && std::all_of(places.begin(), places.end(), [&](const VekMathPoint& place) {
    return std::fabs(distance(place) - here) <= tolerance_.Epsg();
  });
}

// --- Pairs

namespace {

const VekCylinder* GetCylinder(const VekSurface* surface) {
  // Looks at the surface underneath, so a cylinder is also found when the element's own surface is
  // of another type. Null means that it is no cylinder.
  const VekSurface* const basic = surface->GetBasicSurface();
  return basic->IsATypeOf(VekCylinder::kType) ? static_cast<const VekCylinder*>(basic) : nullptr;
}

VekMathLine GetAxis(const VekCylinder& cylinder) {
  const VekMathAxis axis = cylinder.GetAxis();
  return VekMathLine(axis.GetOrigin(), axis.GetThirdDirection());
}

}  // namespace

int VekExtraDistanceRecognition::RunSurPt() {
  const VekCylinder* const cylinder = GetCylinder(elements_[0].surface);
  if (!cylinder) return kNotImplemented;
  // The distance is checked on the points as given, before Snap can move them. A mismatch is not
  // an error. It returns 0 and leaves the type at None.
  if (std::fabs(points_[0].DistanceTo(points_[1]) - distance_) > tolerance_.Resolution() || !Snap(0)) return 0;
  const VekMathPoint& target = points_[1];
  types_[0] = Classify(0, cylinder->GetRadius(), [&](const VekMathPoint& p) { return p.DistanceTo(target); });
  // A target on the axis is equally far from the whole circle of the cylinder around it.
  isConstant_ = GetAxis(*cylinder).DistanceTo(target) < tolerance_.Epsg();
  return 0;
}

int VekExtraDistanceRecognition::RunSurCrv() {
  const VekCylinder* const cylinder = GetCylinder(elements_[0].surface);
  // The new curve is held here so that it is freed on each return. The line below refers into it
  // and must not outlive it.
  const std::unique_ptr<VekMathCurve> curve(elements_[1].curve->CreateMathCurve());
  if (!cylinder || !curve || !curve->IsATypeOf(VekMathCurve::kLine)) return kNotImplemented;
  if (std::fabs(points_[0].DistanceTo(points_[1]) - distance_) > tolerance_.Resolution()) return 0;
  if (!Snap(0) || !Snap(1)) return 0;
  const auto& line = static_cast<const VekMathLine&>(*curve);
  types_[0] = Classify(0, cylinder->GetRadius(), [&](const VekMathPoint& p) { return line.DistanceTo(p); });
  double a, b;
  int diagnostic;
  const double gap = GetAxis(*cylinder).DistanceTo(line, a, b, diagnostic);
  // The gap alone does not show that the line lies on the axis, since a line that crosses the axis
  // has no gap either. The diagnostic has to be 2 as well.
  isConstant_ = gap < tolerance_.Epsg() && diagnostic == 2;
  return 0;
}

// Takes the cases one after the other: cylinder and plane, axes at an angle, parallel axes apart,
// and one common axis. Each case returns, so the later ones rely on the earlier tests having
// failed.
int VekExtraDistanceRecognition::RunSurSur() {
  const VekCylinder* const cylinders[2] = {GetCylinder(elements_[0].surface), GetCylinder(elements_[1].surface)};
  const double resolution = tolerance_.Resolution(), angle = tolerance_.AngleEpsilon();
  const bool isRealised = std::fabs(points_[0].DistanceTo(points_[1]) - distance_) <= resolution;
  if (!cylinders[0] || !cylinders[1]) {
    // The index of the cylinder. When neither surface is one this gives 1, and the test on
    // cylinders[round] below turns the pair down.
    const int round = cylinders[0] ? 0 : 1;
    const VekSurface* const flat = elements_[1 - round].surface->GetBasicSurface();
    if (!cylinders[round] || !flat->IsATypeOf(VekPlane::kType)) return kNotImplemented;
    if (!isRealised || !Snap(0) || !Snap(1)) return 0;
    VekMathPlane plane;
    static_cast<const VekPlane*>(flat)->GetPlane(plane);
    const VekMathVector way = points_[1] - points_[0];
    const double length = way.Norm();
    // At an extremum the way between the points runs along the plane's normal. A way (0, 0, 4)
    // against the normal (0, 0, 1) gives 4 / 4 - 1 = 0 and passes, while (3, 0, 4) gives 4 / 5 - 1
    // = -0.2 and fails. A way shorter than the resolution has no usable direction and passes
    // without the division.
    const bool isSquare = length < resolution || std::fabs(std::fabs(plane.GetNormal() * way) / length - 1) <= angle;
    // The axis must also be parallel to the plane, as the distance along a slanted cylinder keeps
    // changing.
    if (isSquare && std::fabs(plane.GetNormal() * GetAxis(*cylinders[round]).GetDirection()) <= angle)
      types_[round] =
          Classify(round, cylinders[round]->GetRadius(), [&](const VekMathPoint& p) { return plane.DistanceTo(p); });
    return 0;
  }

  if (!isRealised || !Snap(0) || !Snap(1)) return 0;
  const VekMathLine axes[2] = {GetAxis(*cylinders[0]), GetAxis(*cylinders[1])};
  const VekMathVector directions[2] = {axes[0].GetDirection(), axes[1].GetDirection()};
  const double radii[2] = {cylinders[0]->GetRadius(), cylinders[1]->GetRadius()};
  // The index is captured by value because the parameter is gone by the time the inner function
  // runs. The axes are captured by reference.
  const auto fromAxis = [&](int i) { return [&, i](const VekMathPoint& p) { return axes[i].DistanceTo(p); }; };
  // The length of the cross product is the sine of the angle between the axes, so this is the case
  // of axes that are not parallel.
  if ((directions[0] ^ directions[1]).Norm() >= angle) {
    double a, b;
    int diagnostic;
    const VekMathVector way = points_[1] - points_[0];
    if (axes[0].DistanceTo(axes[1], b, a, diagnostic) <= resolution) return 0;
    // The way must be square to both axes. The products grow with its length and so does the
    // slack, while Epsg keeps the slack from vanishing for a short way.
    const double slack = std::max(angle * way.Norm(), tolerance_.Epsg());
    if (std::fabs(directions[0] * way) > slack || std::fabs(directions[1] * way) > slack) return 0;
    // Each point is then classified by its distance to the foot on the other axis, which stays
    // fixed while the samples move.
    const VekMathPoint feet[2] = {axes[0].Project(points_[0]), axes[1].Project(points_[1])};
    for (int i = 0; i < 2; ++i)
      types_[i] = Classify(i, radii[i], [&](const VekMathPoint& p) { return p.DistanceTo(feet[1 - i]); });
    return 0;
  }
  // The axes are parallel by now, so the distance of one origin is enough to tell whether they
  // coincide.
  if (axes[0].DistanceTo(axes[1].GetOrigin()) > resolution) {
    for (int i = 0; i < 2; ++i) types_[i] = Classify(i, radii[i], fromAxis(1 - i));
    return 0;
  }
  // About one axis: two distances exist, the same all around.
  if (!IsConstant(0, radii[0], fromAxis(1)) || !IsConstant(1, radii[1], fromAxis(0))) return 0;
  // With radii 2 and 5 the two distances are 3 and 7. A given 3 is the least one and 7 the
  // greatest, while 4 returns with both types at None.
  const bool isLeast = std::fabs(std::fabs(radii[1] - radii[0]) - distance_) < resolution;
  if (!isLeast && std::fabs(radii[0] + radii[1] - distance_) >= resolution) return 0;
  types_[0] = isLeast ? LocalDistanceMin : LocalDistanceMax, types_[1] = LocalDistanceMax;
  isConstant_ = true;
  return 0;
}

// --- Record, replay and dumps

void VekExtraDistanceRecognition::WriteInput(VekOzmStream& stream) {
  // The loader reads the distance and the points right after the common part, so they are written
  // in that order.
  VekExtraDistanceImp::WriteInput(stream);
  stream.WriteDouble(distance_);
  for (const VekMathPoint& point : points_) stream.WritePoint(point, "InputRecognition");
}

void VekExtraDistanceRecognition::DumpInputDetails(VekOzmOutput& out) {
  out << "Extremum to recognize :  \n  " << distance_ << "   between P1 (" << points_[0][0] << "; " << points_[0][1]
      << "; " << points_[0][2] << ") and P2 (" << points_[1][0] << "; " << points_[1][1] << "; " << points_[1][2]
      << ")";
  for (const VekMathPoint& point : points_) VekGeoOpDebug::DrawPoint(GetFactory(), point);
}

void VekExtraDistanceRecognition::WriteOutput(VekOzmStream& stream) {
  for (const VekLocalDistanceType type : types_) stream.WriteLong(type);
  stream.WriteBoolean(isConstant_);
}

static void Tell(VekOzmOutput& out, int type1, int type2, bool isConstant) {
  static const char* const names[] = {"Min", "Max", "None"};
  // The types may come straight from a stream, so a number outside the table is passed over
  // instead of used as an index.
  if (type1 >= 0 && type1 < 3) out << names[type1];
  if (type2 >= 0 && type2 < 3) out << " - " << names[type2];
  out << "\n";
  if (isConstant) out << " Warning : constant value ";
}

void VekExtraDistanceRecognition::DumpOutput(VekOzmOutput& out) { Tell(out, types_[0], types_[1], isConstant_); }

void VekExtraDistanceRecognition::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int types[2];
  uchar isConstant;
  stream.ReadLong(types[0]), stream.ReadLong(types[1]), stream.ReadBoolean(isConstant);
  Tell(out, types[0], types[1], isConstant);
}

uchar VekExtraDistanceRecognition::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  int types[2];
  uchar isConstant;
  stream.ReadLong(types[0]), stream.ReadLong(types[1]), stream.ReadBoolean(isConstant);
  // The types have to match exactly. The recorded flag is reduced to true or false first, so that
  // another nonzero value still agrees with true.
  return types[0] == types_[0] && types[1] == types_[1] && (isConstant != 0) == isConstant_;
}
