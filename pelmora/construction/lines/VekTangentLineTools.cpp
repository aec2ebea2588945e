/*
 * Holds the geometry shared by both tangent operators: tangents through a point, common tangents
 * of two circles, the places where two curves touch, and the cutting of curves around these. Most
 * work is done in the surface's parameter plane, while the resolution is a length in space, so
 * helpers convert it by dividing by a speed. For two general curves, VekFindTouches comes first
 * and VekCutAtTouches then uses its result to split the search. The last functions turn a contact
 * into a line on the surface or in space.
 */
#include "VekTangentLineTools.h"

#include <algorithm>
#include <cmath>

#include "SolveFunctionX.h"
#include "VekArcStretches.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmComputeAngleScaleSafe.h"
#include "VekOzmOperator.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekReportIf.h"
#include "VekSearchAttributes.h"
#include "VekSurface.h"
#include "VekTangentLinePtPCrvEquation.h"
#include "VekToleranceOf.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

// Tangents at one place by more than this sine apart belong to two branches of the curve.
static constexpr double kOtherBranch = 0.1;

VekMathVector2D VekGetTangentUV(const VekPCurve* curve, const VekCrvParam& param) {
  VekSurParam unused;
  VekMathVector2D tangent;
  curve->EvalUV(param, VekCrvEvalCommand::EvalUpToFirstDerivative, &unused, &tangent);
  return tangent;
}

double VekGetResolutionUV(const VekSurface* surface, const VekSurParam& place) {
  VekMathVector Su, Sv;
  surface->EvalFirstDeriv(place, Su, Sv);
  // The larger speed gives the stricter result: a resolution of 0.001 with derivatives of length
  // 10 and 2 becomes 0.0001. Where both derivatives vanish, the resolution is returned
  // unconverted.
  const double resolution = surface->GetToleranceObject().Resolution(), speed = std::max(Su.Norm(), Sv.Norm());
  return speed > 0 ? resolution / speed : resolution;
}

double VekGetResolutionUV(const VekPCurve* curve) {
  VekCrvParam middle;
  // One value, taken at the middle of the curve, stands for its full length, so it is an estimate
  // where the surface's speed varies.
  middle.SetParam(0.5, curve->GetLimits());
  VekSurParam at = curve->GetSurParam(middle);
  return VekGetResolutionUV(curve->GetSurface(), at);
}

double VekGetSlack(const VekPCurve* curve, const VekCrvLimits& limits, int end) {
  constexpr double kLargest = 1e-3;  // of the curve
  const double resolution = curve->GetToleranceObject().Resolution();
  const VekCrvParam ends[] = {limits.GetLow(), limits.GetHigh()};
  const double speed = curve->EvalFirstDeriv(ends[end]).Norm();
  // No slack at an end where the curve stands still, since the division would fail, nor on a
  // closed curve, where going past one end only meets the other again.
  if (!(speed > 0) || curve->EvalPoint(ends[0]).DistanceTo(curve->EvalPoint(ends[1])) <= 2 * resolution) return 0;
  // The slack is the resolution as a parameter step, capped at a thousandth of the range. With
  // resolution 0.001, speed 2 and limits 0 to 0.1, the step of 0.0005 is cut to 0.0001.
  return std::min(resolution / speed, kLargest * (ends[1].GetParam() - ends[0].GetParam()));
}

bool VekFindTangentsThrough(const VekOzmOperator& op, const VekSurParam& place, const VekPCurve* curve,
                            const VekCrvLimits& limits, std::vector<VekCrvParam>& contacts) {
  const VekTolerance& tolerance = VekToleranceOf(op.GetFactory());
  const VekSearchAttributes attributes(tolerance, 1);
  struct Root {
    VekMathPoint point;
    VekMathVector2D tangent;
  };
  std::vector<Root> roots;
  std::vector<VekCrvParam> found;
  const auto add = [&](const VekCrvParam& param) {
    const Root root{curve->EvalPoint(param), VekGetTangentUV(curve, param)};
    // A contact where two arcs join is found on both but counts once. Where the curve crosses
    // itself the tangents differ, and both contacts stay.
    const bool isKnown = std::any_of(roots.begin(), roots.end(), [&](const Root& other) {
      return other.point.DistanceTo(root.point) <= tolerance.Resolution() &&
             other.tangent.IsParallel(root.tangent, kOtherBranch);
    });
    // Known roots are remembered too, so a row of them is reduced to its first even if the last is
    // farther from that than the resolution.
    roots.push_back(root);
    if (!isKnown) found.push_back(param);
  };
  const std::vector<VekArcStretch> stretches = VekGetArcStretchesUV(curve, limits);
  const double slack[] = {VekGetSlack(curve, limits, 0), VekGetSlack(curve, limits, 1)};
  size_t lines = 0;  // stretches that are straight and pass through the place: their ends count
  for (const VekArcStretch& stretch : stretches) {
    VekMathInterruption::Check();
    const VekMathFunctionX *x = nullptr, *y = nullptr;
    curve->GetArcEquationUV(stretch.arc, x, y);
    const VekTangentLinePtPCrvEquation equation(tolerance, x, y, {place.GetParamU(), place.GetParamV()});
    VekMathSetOfPointsND set(1, 10);
    // Rounding can put a contact where two arcs meet just beyond the end of either.
    const double noise = std::min(tolerance.Epsg(), 1e-3 * (stretch.high - stretch.low));
    // Only the outer ends of the first and last stretch get the slack; inner ends get just the
    // noise.
    const VekMathInterval reach(stretch.low - std::max(noise, &stretch == &stretches.front() ? slack[0] : 0),
                                stretch.high + std::max(noise, &stretch == &stretches.back() ? slack[1] : 0));
    const VekMathDiagnostic result =
        SolveFunctionX(equation, reach, set, &attributes.list, 1, op.GetSoftwareConfiguration());
    // The function is null throughout when the stretch is straight and in line with the place.
    // Each of its points would be a contact, so its two ends stand for them.
    if (result == VekMathNullFunction) {
      ++lines;
      for (const double end : {stretch.low, stretch.high}) add(curve->CreateParam(end, stretch.arc));
    } else if (result != VekMathOK) {
      // contacts is written only on success, so a failing solver leaves the caller's list
      // untouched.
      return false;
    }
    // Roots from the widened interval are brought back onto the stretch. On a stretch from 2 to 3,
    // a root just above 3 becomes 3, and add drops the same contact when the next stretch finds it
    // at its start.
    for (int i = 0; result == VekMathOK && i < set.GetNumberOfPoints(); ++i)
      add(curve->CreateParam(std::clamp(set[i][0], stretch.low, stretch.high), stretch.arc));
  }
  // If all stretches are straight and in line with the place, the curve has no separate contacts
  // and the caller treats it as singular.
  if (lines > 0 && lines == stretches.size()) return false;
  contacts = std::move(found);
  return true;
}

namespace {

// A circle with the limits to search, used for the closed form. It refers to the caller's limits
// without copying them, so it must not outlive them.
struct Ring {
  Ring(const VekPCurve* curve, const VekCrvLimits& on)
      : circle(static_cast<const VekPCircle*>(curve)), limits(on), radius(circle->GetRadius()) {
    VekSurParam at;
    circle->GetCenter(at);
    centre.SetCoord(at.GetParamU(), at.GetParamV());
  }
  // The place in a direction from the centre; false outside the limits.
  bool FindPlace(const VekMathVector2D& direction, VekCrvParam& param) const {
    VekMathVector2D first, second;
    circle->GetDirections(first, second);
    const double low = limits.GetLowParam(), high = limits.GetHighParam();
    const double slack[] = {VekGetSlack(circle, limits, 0), VekGetSlack(circle, limits, 1)};
    // The parameter of a circle is radius times angle: a quarter turn at radius 2 is 3.14 in a
    // period of 12.57. The range begins at the low limit less its slack, so that a place just
    // before the start is not taken for one almost a full turn later.
    const double t = VekOzmComputeAngleScaleSafe(circle->GetToleranceObject(),
                                                 radius * std::atan2(second * direction, first * direction),
                                                 low - slack[0], Vek2PI * radius);
    // Beyond the high limit by more than the slack, the place is off the arc; a smaller excess is
    // clamped to the end.
    if (t > high + std::max(slack[1], circle->GetToleranceObject().Epsg())) return false;
    param = circle->CreateParam(std::clamp(t, low, high));
    return true;
  }
  // circle must stay declared before radius, because members are initialized in this order and
  // radius is read through circle.
  const VekPCircle* circle;
  const VekCrvLimits& limits;
  double radius;
  VekMathPoint2D centre;
};

}  // namespace

std::optional<std::vector<std::array<VekCrvParam, 2>>> VekFindTangentsOfCircles(const VekPCurve* const curves[2],
                                                                                const VekCrvLimits limits[2]) {
  // The empty optional means "not answered here", which the caller must keep apart from an empty
  // list.
  if (!curves[0]->IsATypeOf(VekPCircle::kType) || !curves[1]->IsATypeOf(VekPCircle::kType)) return std::nullopt;
  const Ring rings[] = {{curves[0], limits[0]}, {curves[1], limits[1]}};
  const double resolution = VekGetResolutionUV(curves[0]);
  VekMathVector2D along = rings[1].centre - rings[0].centre;
  const double distance = along.Norm();
  // Two circles that coincide have endlessly many common tangents, so they are left to the
  // caller's general method.
  if (distance <= resolution && std::fabs(rings[0].radius - rings[1].radius) <= resolution) return std::nullopt;
  // For a distance of zero this is not finite, but then the radii differ and spare is below the
  // limit on both sides, so along is not used.
  along = along * (1 / distance);
  std::vector<std::array<VekCrvParam, 2>> contacts;
  for (const int side : {1, -1}) {  // of the line on which the second circle lies, seen from the first
    // The normal of a line, from the first centre: its part along the centres, and across them.
    const double way = rings[0].radius - side * rings[1].radius, spare = distance - std::fabs(way);
    // No such line exists: for side 1 one circle lies inside the other, for side -1 the circles
    // overlap.
    if (spare < -resolution) continue;
    const bool isOne = spare <= resolution;
    const double part = isOne ? std::copysign(1, way) : way / distance;
    // This is the square root of distance squared minus way squared, in factors, which loses less
    // to rounding when the two are nearly equal.
    const double across = isOne ? 0 : std::sqrt(spare * (distance + std::fabs(way))) / distance;
    // The two turns are mirror images in the line of centres; when there is one line only, they
    // would give it twice.
    for (const int turn : {1, -1}) {
      if (isOne && turn < 0) break;
      const VekMathVector2D normal(part * along[0] - turn * across * along[1],
                                   part * along[1] + turn * across * along[0]);
      std::array<VekCrvParam, 2> line;
      // For side -1 the second contact lies on the opposite side of its centre. The line counts
      // only if both contacts are within their limits.
      if (rings[0].FindPlace(normal, line[0]) && rings[1].FindPlace(normal * side, line[1])) contacts.push_back(line);
    }
  }
  return contacts;
}

// Looks near a pair of places for one where the curves run side by side, by Newton's method. The
// result is empty if the curves cross too steeply, the steps leave the limits, or the curves end
// up farther apart than the resolution.
std::optional<VekTouch> VekFindTouchBeside(const VekPCurve* const curves[2], const VekCrvLimits limits[2],
                                           const std::array<VekCrvParam, 2>& start) {
  constexpr int kSteps = 12;
  constexpr double kAcross = 0.3;  // sine between the tangents at the start
  const double resolution = curves[0]->GetToleranceObject().Resolution();
  VekTouch touch{start};
  VekSurParam at[2];
  VekMathVector2D tangent[2], bend[2], between;
  for (int step = 0;; ++step) {
    for (int i = 0; i < 2; ++i)
      curves[i]->EvalUV(touch.place[i], VekCrvEvalCommand::EvalUpToSecondDerivative, &at[i], &tangent[i], &bend[i]);
    between.SetCoord(at[1].GetParamU() - at[0].GetParamU(), at[1].GetParamV() - at[0].GetParamV());
    const double sizes = tangent[0].Norm() * tangent[1].Norm(), turn = tangent[0] ^ tangent[1];
    // A sine of 0.3 is about 17 degrees; a steeper meeting at the start is a crossing and not a
    // touch. Later steps are not held to this.
    if (!(sizes > 0) || (step == 0 && std::fabs(turn) > kAcross * sizes)) return std::nullopt;
    // All steps are made without stopping early, and only then is the result judged: tangents
    // parallel to 1e-8 and the gap within the resolution.
    if (step == kSteps) {
      if (std::fabs(turn) > 1e-8 * sizes || between.Norm() > VekGetResolutionUV(curves[0])) return std::nullopt;
      break;
    }
    // Newton's method for parallel tangents, the second place beside the first.
    const double a = bend[0] ^ tangent[1], b = tangent[0] ^ bend[1], f = -turn;
    const double c = bend[0] * between - tangent[0].SquareNorm(), d = tangent[0] * tangent[1],
                 g = -(tangent[0] * between);
    // Solves the two linear equations for both changes by Cramer's rule. At a touch the
    // determinant vanishes when the curvatures are equal; VekFindTouches then falls back on the
    // place it had.
    const double determinant = a * d - b * c;
    if (determinant == 0) return std::nullopt;
    const double change[] = {(f * d - b * g) / determinant, (a * g - f * c) / determinant};
    for (int i = 0; i < 2; ++i) {
      const double low = limits[i].GetLowParam(), high = limits[i].GetHighParam(), length = high - low;
      const bool isClosed =
          curves[i]->EvalPoint(limits[i].GetLow()).DistanceTo(curves[i]->EvalPoint(limits[i].GetHigh())) <= resolution;
      double t = touch.place[i].GetParam() + change[i];
      // A step of half the range or more is no longer local. Written as a negation, the test also
      // refuses a change that is not a number.
      if (!(std::fabs(change[i]) < 0.5 * length)) return std::nullopt;
      // On a closed curve a step across the closing point continues from the other end: with
      // limits 0 to 10, 10.2 becomes 0.2.
      if (isClosed && (t < low || t > high)) t += t < low ? length : -length;
      if (t < low - VekGetSlack(curves[i], limits[i], 0) || t > high + VekGetSlack(curves[i], limits[i], 1))
        return std::nullopt;
      touch.place[i] = curves[i]->CreateParam(std::clamp(t, low, high));
    }
  }
  const VekMathVector2D normal = VekMathVector2D(-tangent[0][1], tangent[0][0]) * (1 / tangent[0].Norm());
  // The gap is kept above zero, so that curves touching exactly still have a reach for rounding.
  touch.gap = std::max(std::fabs(normal * between), curves[0]->GetToleranceObject().Epsg());
  // Both curvatures are measured against the normal of the first curve, so their signs can be
  // compared. Curves bending to opposite sides have opposite signs.
  for (int i = 0; i < 2; ++i) touch.curvature[i] = normal * bend[i] / tangent[i].SquareNorm();
  return touch;
}

double VekTouch::GetReach(int curve, double ofCircle) const {
  const double own = curvature[curve] - ofCircle, other = curvature[1 - curve] - ofCircle;
  // Estimates how far from the touch a gap can shift the contact of a common tangent. With gap
  // 0.0001 and curvatures 1 and -1, the root of 0.0001 gives 0.01. Equal curvatures or a straight
  // curve would divide by zero or have no such contact, and give 0.
  return own == other || own == 0 || other == 0 ? 0 : std::sqrt(std::fabs(2 * gap * other / (own * (own - other))));
}

bool VekFindTouches(VekGeoFactory* factory, const VekPCurve* const curves[2], const VekCrvLimits limits[2],
                    std::vector<VekTouch>& touches) {
  const VekTolerance& tolerance = VekToleranceOf(factory);
  const double resolution = tolerance.Resolution(), nothing = tolerance.Epsg(), same = VekGetResolutionUV(curves[0]);
  // Older rules take a touch that rounding widens for a stretch.
  VekSoftwareConfiguration* const made = VekCreateSoftwareConfiguration();
  // The reference takes hold of the configuration before the creator's own hold is released. It is
  // declared before meeting, so it also outlives it.
  const VekConfigurationRef newest(made);
  VekSoftwareConfigurationRelease(made, nullptr);
  VekIntersectionPCrvPCrv meeting(factory, made, curves[0], limits[0], curves[1], limits[1]);
  meeting.SetStabilizeConfusions(1);
  // First exactly, then also where rounding parts the curves, or lets them cross twice beside the place.
  for (const double accuracy : {nothing, resolution}) {
    meeting.SetConfusionTol(accuracy);
    meeting.SetTangentialTolerance(accuracy);
    meeting.Run();
    // Only a stretch common at the finest accuracy makes the curves singular. At the coarser one a
    // stretch may be a touch widened by the tolerance, and its start is tried as a touch below.
    if (accuracy == nothing && meeting.GetNumberOfConfusions() > 0) return false;
    const auto add = [&](const std::array<VekCrvParam, 2>& place, bool isTangent) {
      std::optional<VekTouch> touch = VekFindTouchBeside(curves, limits, place);
      // The refinement can fail although the intersection reports a tangent meeting, so the place
      // is then kept as it was found.
      if (!touch && isTangent) touch = VekTouch{place};  // curves of one curvature
      const auto isKnown = [&](const VekTouch& other) {
        return VekIsNear(curves[0], other.place[0], touch->place[0], same) &&
               VekIsNear(curves[1], other.place[1], touch->place[1], same);
      };
      // The test for touch stands first, because isKnown reads through it. The coarse pass finds
      // the places of the exact one again, and they are dropped here.
      if (touch && std::none_of(touches.begin(), touches.end(), isKnown)) touches.push_back(*touch);
    };
    std::array<VekCrvParam, 2> place;
    for (meeting.BeginningPoint(); meeting.NextPoint();) {
      for (int i = 0; i < 2; ++i) meeting.GetCurveParam(curves[i], place[i], i + 1);
      const VekIntersectionPCrvPCrvSign sign = meeting.GetPointSignature(curves[0]);
      // The direction sign is relied on in the exact pass alone; in the coarse one, the refinement
      // must confirm the touch.
      add(place, accuracy == nothing && (sign == VekIntersectionPCrvPCrvSignSameDirection ||
                                         sign == VekIntersectionPCrvPCrvSignOppositeDirection));
    }
    // Beside the closing point of a curve, a contact may look like a stretch that ends there.
    for (meeting.BeginningConfusion(); meeting.NextConfusion();) {
      for (int i = 0; i < 2; ++i) meeting.GetStartConfusionParam(curves[i], place[i], i + 1);
      add(place, false);
    }
  }
  return true;
}

// The parts of a curve around places on it, closer to them than the resolution, or the parts between these.
static std::vector<VekCrvLimits> Cut(const VekPCurve* curve, const VekCrvLimits& limits, std::vector<double> places,
                                     double resolution, bool isAround) {
  std::vector<VekCrvLimits> parts;
  const auto add = [&](double low, double high) {
    if (low < high) parts.emplace_back(low, high, limits.GetReference());
  };
  std::sort(places.begin(), places.end());
  // from is the end of what has been covered so far, which keeps neighbouring parts from
  // overlapping.
  double from = limits.GetLowParam();
  for (const double place : places) {
    // Half the resolution to either side, as a parameter: with resolution 0.001 and speed 2 this
    // is 0.00025. At speed zero it is infinite, and the next test skips the place before it is
    // used.
    const double speed = curve->EvalFirstDeriv(curve->CreateParam(place)).Norm(), reach = 0.5 * resolution / speed;
    if (!(speed > resolution / curve->GetToleranceObject().Scale())) continue;
    if (place + reach <= limits.GetLowParam() || place - reach >= limits.GetHighParam()) continue;
    const double low = std::max(from, place - reach), high = std::min(limits.GetHighParam(), place + reach);
    // For limits 0 to 10, a place at 4 and a reach of 0.5, the part around is 3.5 to 4.5 and the
    // parts between are 0 to 3.5 and 4.5 to 10. Empty parts are not added.
    isAround ? add(low, high) : add(from, low);
    from = std::max(from, high);
  }
  if (!isAround) add(from, limits.GetHighParam());
  return parts;
}

std::vector<VekCrvLimits> VekGetPartsAround(const VekPCurve* curve, const VekCrvLimits& limits,
                                            const std::vector<double>& places) {
  const std::vector<VekCrvLimits> single = Cut(curve, limits, places, curve->GetToleranceObject().Resolution(), true);
  std::vector<VekCrvLimits> parts;
  for (const VekCrvLimits& part : single) {
    double low = part.GetLowParam(), high = part.GetHighParam();
    const double length = high - low, before = parts.empty() ? limits.GetLowParam() : parts.back().GetHighParam();
    // A part closer to the one before, or to the low limit, than its own length is joined to it,
    // so no tiny piece is left between. With low limit 0, the part 0.5 to 1.5 becomes 0 to 1.5,
    // and a following 2 to 3 turns this into 0 to 3.
    if (low - before <= length) {
      low = parts.empty() ? before : parts.back().GetLowParam();
      if (!parts.empty()) parts.pop_back();
    }
    // Only the last part can be drawn out to the high limit, by the same rule.
    if (&part == &single.back() && limits.GetHighParam() - high <= length) high = limits.GetHighParam();
    parts.emplace_back(low, high, limits.GetReference());
  }
  return parts;
}

std::vector<double> VekGetParametersOf(const VekPCurve* curve, const VekCrvLimits& limits, const VekCrvParam& place) {
  std::vector<double> params{place.GetParam()};
  const double same = VekGetResolutionUV(curve);
  // On a closed curve a place at the closing point has two parameters, one at each end, and both
  // must be cut. A value listed twice does no harm, as Cut adds no empty part.
  for (const VekCrvParam& end : {limits.GetLow(), limits.GetHigh()})
    if (VekIsNear(curve, place, end, same)) params.push_back(end.GetParam());
  return params;
}

// Splits the search into pairs of parts that leave out the surroundings of each touch on both
// curves at once. One touch in the middle of both gives four pairs: two parts of the first curve
// with the whole second, and the part around the touch with two parts of the second.
std::vector<std::array<VekCrvLimits, 2>> VekCutAtTouches(const VekPCurve* const curves[2], const VekCrvLimits limits[2],
                                                         const std::vector<VekTouch>& touches) {
  const double resolution = curves[0]->GetToleranceObject().Resolution(), same = VekGetResolutionUV(curves[0]);
  const auto addPlaces = [&](int i, const VekTouch& touch, std::vector<double>& places) {
    const std::vector<double> params = VekGetParametersOf(curves[i], limits[i], touch.place[i]);
    places.insert(places.end(), params.begin(), params.end());
  };
  std::vector<std::array<VekCrvLimits, 2>> parts;
  std::vector<double> places;
  for (const VekTouch& touch : touches) addPlaces(0, touch, places);
  for (const VekCrvLimits& part : Cut(curves[0], limits[0], places, resolution, false))
    parts.push_back({part, limits[1]});
  for (const VekCrvLimits& part : Cut(curves[0], limits[0], places, resolution, true)) {
    std::vector<double> others;
    // Collects the touches belonging to this part of the first curve. Its start is about half the
    // resolution from the place, which is near enough for this test.
    for (const VekTouch& touch : touches)
      if (VekIsNear(curves[0], touch.place[0], part.GetLow(), same)) addPlaces(1, touch, others);
    for (const VekCrvLimits& other : Cut(curves[1], limits[1], others, resolution, false))
      parts.push_back({part, other});
  }
  return parts;
}

bool VekIsNear(const VekPCurve* curve, const VekCrvParam& a, const VekCrvParam& b, double length) {
  VekSurParam here, there;
  curve->GetSurParam(a, here), curve->GetSurParam(b, there);
  // Measured in the parameter plane, unlike VekIsAtContact, which measures in space. The
  // comparison is strict, so a length of zero is never met.
  return here.DistanceTo(there) < length;
}

bool VekIsAtContact(const VekGeoFactory* factory, const VekPCurve* curve, const VekCrvParam& contact,
                    const VekSurParam& place) {
  return curve->GetSurface()->EvalPoint(place).DistanceTo(curve->EvalPoint(contact)) <
         VekToleranceOf(factory).Resolution();
}

VekPLine* VekCreateTangentPLine(VekGeoFactory* factory, const VekPCurve* curve, const VekCrvParam& contact,
                                const VekSurParam& place, bool startsAtContact) {
  VekSurface* const surface = curve->GetSurface();
  const VekSurParam at = curve->GetSurParam(contact);
  // If contact and place coincide, the chord between them has no direction. The line is then laid
  // along the curve's tangent, reaching the model scale times the tangent to both sides of the
  // contact.
  if (VekIsAtContact(factory, curve, contact, place)) {
    const VekMathVector2D t = VekToleranceOf(factory).Scale() * VekGetTangentUV(curve, contact);
    const double u = at.GetParamU(), v = at.GetParamV();
    return factory->CreatePLine(surface->CreateParam(u - t[0], v - t[1]), surface->CreateParam(u + t[0], v + t[1]),
                                surface);
  }
  return startsAtContact ? factory->CreatePLine(at, place, surface) : factory->CreatePLine(place, at, surface);
}

VekLine* VekCreateLineBetweenEnds(VekGeoFactory* factory, const VekPLine* line) {
  // A missing line is reported and gives null, so callers must expect a null result.
  if (VekReportIf(!line)) return nullptr;
  VekSurParam start, end;
  line->GetStartPoint(start), line->GetEndPoint(end);
  return factory->CreateLine(line->GetSurface()->EvalPoint(start), line->GetSurface()->EvalPoint(end));
}
