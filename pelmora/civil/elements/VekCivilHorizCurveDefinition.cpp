/*
 * Holds the checks and the placing that need only the kind of a transition, with no state of their
 * own beyond configuration, tolerance and type. The two domain checks look at values in a set and
 * answer Inconsistent when no such curve can exist. ComputeCurvePosition works back from the end
 * circle to the start point.
 */
#include "VekCivilHorizCurveDefinition.h"

#include <cmath>

#include "VekCivilHorizParamSet.h"
#include "VekMathConstants.h"
#include "VekSpiralThetaFunctionOfLength.h"
#include "VekTolerance.h"
#include "VekTransitionShape.h"
#include "pelmora/civil/VekCivilVersioning.h"

using Def = VekCivilCurveDef;

// The two extra kinds are accepted even where the theta function does not know them;
// CheckRadiusDomain then sets no limit for them.
bool VekCivilHorizCurveDefinition::IsKnown() const {
  return VekSpiralThetaFunctionOfLength::IsKnown(type) || type == VekCivilCurve_Parabola_3 ||
         type == VekCivilCurve_SineHalfWavelengthDiminishingTangent;
}

// A clothoid turns by L / (2 R), so 8 turns give R >= L / (32 pi), or R >= sqrt(A2 / (32 pi)). For
// a length of 100 the least radius is about 0.995 with the newer check and 1.99 with the former
// one. The radius must be set, as it is read without asking.
Def::CheckParamValue VekCivilHorizCurveDefinition::CheckRadiusDomain(const VekCivilHorizParamSet& set) const {
  constexpr double kMostTurn = 16 * VekPI;
  const bool isNewer = VekCivilVersioning::IsActive_R48_ThetaSpiralCheckInputsCSC();
  if (!VekSpiralThetaFunctionOfLength::IsKnown(type) || (type != VekCivilCurve_Clothoide && !isNewer)) return Def::IsOK;
  double least = tolerance.Epsg();
  if (set[Def::A2].IsValueSet())
    least = std::sqrt(set[Def::A2].GetValue() / (2 * kMostTurn)) - tolerance.Epsg();
  else if (set[Def::LENGTH].IsValueSet())
    least = set[Def::LENGTH].GetValue() / (isNewer ? 2 * kMostTurn : kMostTurn) - tolerance.Epsg();
  return set[Def::RADIUS].GetValue() < least ? Def::Inconsistent : Def::IsOK;
}

Def::CheckParamValue VekCivilHorizCurveDefinition::CheckShiftingDomain(const VekCivilHorizParamSet& set) const {
  // Of a clothoid: the largest shifting over the length; over A it grows towards the eye of the spiral.
  constexpr double kMostOfLength = 0.195734006180138, kMostOfA = 0.88622692545275801;
  const VekCivilHorizParam &shifting = set[Def::SHIFTING], &a2 = set[Def::A2], &length = set[Def::LENGTH];
  if (type != VekCivilCurve_Clothoide || !shifting.IsValueSet()) return Def::IsOK;
  // Leaves a little room for rounding. With a length of 100 the shifting may reach about 19.57,
  // and with an A2 of 10000 about 88.62; where both are set, both limits apply.
  const double most = 1 + tolerance.AngleEpsilon();
  if (a2.IsValueSet() && shifting.GetValue() > std::sqrt(a2.GetValue()) * kMostOfA * most) return Def::Inconsistent;
  if (length.IsValueSet() && shifting.GetValue() > length.GetValue() * kMostOfLength * most) return Def::Inconsistent;
  return Def::IsOK;
}

VekMathPoint2D VekCivilHorizCurveDefinition::ComputeCurvePosition(const VekMathVector2D& direction,
                                                                  const VekMathVector2D& side,
                                                                  const VekMathPoint2D& centre, double radius,
                                                                  double length) const {
  // The shape is computed for length 1 and scaled afterwards. Direction and side must be
  // perpendicular unit vectors, and the radius not 0. A clothoid of length 100 and radius 200
  // turns by 0.25, so its start lies about 49.9 back along the direction and 202.1 from the centre
  // against the side.
  const VekTransitionShape::End end = VekTransitionShape(configuration, type).At(length / radius);
  return centre - direction * (end.x * length - radius * std::sin(end.angle)) - side * (end.shifting * length + radius);
}
