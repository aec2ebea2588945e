// Where clothoids join two lines, and two circles.

#include <cmath>

#include "VekCivilHorizCurveDefinition.h"
#include "VekMathConstants.h"
#include "VekMathDirection2D.h"
#include "VekTolerance.h"
#include "VekTransitionShape.h"
#include "pelmora/civil/VekApproxClothoide.h"

namespace {

// Four full turns; at a radius of 200 this limits a clothoid to a length of about 10053.
constexpr double kMostTurn = 8 * VekPI;

VekMathVector2D TurnLeft(const VekMathVector2D& v) { return {-v[1], v[0]}; }

// A clothoid of a length up to a radius: by how much it turns, and how far from its tangent the circle's centre lies.
struct Clothoid {
  // Curvature grows evenly from 0 to 1 / radius, so the turn is half of length / radius: 0.25 for
  // a length of 100 and a radius of 200.
  double turn, away;
  Clothoid(VekSoftwareConfiguration* configuration, double length, double radius)
      : turn(length / (2 * radius)),
        away(radius +
             length * VekTransitionShape(configuration, VekCivilCurve_Clothoide).At(length / radius).shifting) {}
  // Must hold before a Clothoid is made, since the constructor divides by the radius. A NaN length
  // or radius fails it.
  static bool IsPossible(const VekTolerance& tolerance, double length, double radius) {
    return length >= 0 && radius > tolerance.Resolution() && radius < VekMathInfinite &&
           length / (2 * radius) <= kMostTurn;
  }
};

}  // namespace

// Finds the circle of the given radius whose clothoids touch both lines. A refusal returns 1
// before any output is written; clothoids that overlap are not refused but reported in overlaps.
long VekComputeParamClothoide(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                              const VekMathPoint2D& point1, const VekMathVector2D& direction1,
                              const VekMathVector2D& side1, const VekMathPoint2D& point2,
                              const VekMathVector2D& direction2, const VekMathVector2D& side2, double length1,
                              double length2, double radius, VekMathPoint2D& start1, VekMathPoint2D& centre,
                              VekMathPoint2D& start2, uchar& overlaps, uchar& hasNoArc) {
  if (!Clothoid::IsPossible(tolerance, length1, radius) || !Clothoid::IsPossible(tolerance, length2, radius) ||
      direction1.IsParallel(direction2) || side1.IsParallel(direction1) || side2.IsParallel(direction2))
    return 1;
  const Clothoid first(configuration, length1, radius), second(configuration, length2, radius);
  const VekMathVector2D d1 = VekMathDirection2D(direction1), d2 = VekMathDirection2D(direction2);
  const VekMathVector2D n1 = TurnLeft(d1) * ((d1 ^ side1) > 0 ? 1 : -1),
                        n2 = TurnLeft(d2) * ((d2 ^ side2) > 0 ? 1 : -1);
  const VekMathPoint2D corner = point1 + d1 * (((point2 - point1) ^ d2) / (d1 ^ d2));
  // The sides are in the sum because they otherwise enter only by sign, where a NaN would quietly
  // choose the right-hand side.
  if (!std::isfinite(corner[0] + corner[1] + (d1 ^ side1) + (d2 ^ side2))) return 1;
  // Solves toCentre * n1 = first.away and toCentre * n2 = second.away. With d1 = (1, 0), n1 = (0,
  // 1), n2 = (1, 0) and both distances 201 it is (201, 201).
  const VekMathVector2D toCentre = n1 * first.away + d1 * ((second.away - first.away * (n1 * n2)) / (d1 * n2));
  centre = corner + toCentre;
  // The curves leave each line towards the corner.
  const VekCivilHorizCurveDefinition definition{configuration, tolerance, VekCivilCurve_Clothoide};
  const auto getStart = [&](const VekMathVector2D& d, const VekMathVector2D& n, double length) {
    // With the centre on the corner neither direction leads towards the corner, so the foot of the
    // centre on the line is taken.
    return toCentre.SquareNorm() < tolerance.SquareEpsg()
               ? centre - n * (toCentre * n)
               : definition.ComputeCurvePosition(toCentre * d > 0 ? -d : d, n, centre, radius, length);
  };
  start1 = getStart(d1, n1, length1);
  start2 = getStart(d2, n2, length2);
  // The arc gets what the two clothoids leave of the whole turn: a turn of 1 with 0.25 each leaves
  // 0.5. Times the radius this is the arc's length, so hasNoArc means an arc shorter than the
  // resolution.
  const double turn = std::fabs(n1.GetAngleTo(n2)), rest = turn - first.turn - second.turn;
  hasNoArc = std::fabs(rest) < tolerance.Resolution() / radius;
  overlaps = rest < -tolerance.AngleEpsilon();
  return S_OK;
}

long VekComputeParamClothoide(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                              const VekMathPoint2D& centre1, double radius1, uchar orientation1,
                              const VekMathPoint2D& centre2, double radius2, uchar orientation2, double length1,
                              double length2, VekMathPoint2D& start1, VekMathPoint2D& start2, VekMathVector2D& tangent1,
                              VekMathVector2D& tangent2) {
  if (!Clothoid::IsPossible(tolerance, length1, radius1) || !Clothoid::IsPossible(tolerance, length2, radius2))
    return 1;
  const Clothoid first(configuration, length1, radius1), second(configuration, length2, radius2);
  const VekMathVector2D way = centre2 - centre1;
  const double distance = way.Norm(), side1 = orientation1 ? -1 : 1, side2 = orientation2 ? -1 : 1;
  // The tangent has the centres at these signed distances on its left.
  const double change = side2 * second.away - side1 * first.away;
  // Without this no line has the centres at the wanted distances. With both 201, circles on
  // opposite sides need centres more than 402 apart.
  if (!(distance > std::fabs(change)) || !std::isfinite(distance)) return 1;
  // Turns the way between the centres until they differ by change across it: for a distance of 500
  // and a change of 300, sine is 0.6 and cosine 0.8.
  const double sine = change / distance, cosine = std::sqrt((1 - sine) * (1 + sine));
  const VekMathVector2D u = way / distance, along = u * cosine - TurnLeft(u) * sine;
  const VekCivilHorizCurveDefinition definition{configuration, tolerance, VekCivilCurve_Clothoide};
  // Each clothoid leaves the straight stretch towards its circle.
  tangent1 = -along, tangent2 = along;
  // Both sides are told along one direction of travel, so this normal is built from along and not
  // from the reversed tangent1.
  start1 = definition.ComputeCurvePosition(tangent1, TurnLeft(along) * side1, centre1, radius1, length1);
  start2 = definition.ComputeCurvePosition(tangent2, TurnLeft(along) * side2, centre2, radius2, length2);
  return S_OK;
}
