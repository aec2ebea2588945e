#pragma once

#include "VekCivilCurveDef.h"
#include "VekCivilCurveType.h"
#include "VekMathPoint2D.h"

class VekCivilHorizParamSet;
class VekSoftwareConfiguration;
class VekTolerance;

// The functions that depend only on the kind of a horizontal transition.
struct VekCivilHorizCurveDefinition {
  VekSoftwareConfiguration* configuration;
  const VekTolerance& tolerance;
  VekCivilCurveType type;

  bool IsKnown() const;
  // Whether a transition of the kind can have these values: a spiral turns 8 times at most, and a shifting has a limit.
  VekCivilCurveDef::CheckParamValue CheckRadiusDomain(const VekCivilHorizParamSet& set) const;
  VekCivilCurveDef::CheckParamValue CheckShiftingDomain(const VekCivilHorizParamSet& set) const;
  // The start of the transition that leaves along the direction, turns to the side and ends on the circle.
  VekMathPoint2D ComputeCurvePosition(const VekMathVector2D& direction, const VekMathVector2D& side,
                                      const VekMathPoint2D& centre, double radius, double length) const;
};
