/*
 * Names the numbers with which recognizers of surfaces tell what kind of surface, fillet, border
 * and law they found.
 */
#pragma once

#include "VekIsoParameter.h"
#include "VekLists.h"

// The results that an advanced service of a recognizer can give.
enum VekSurfReco_AdvToolId {
  VekSurfRecoNone = 0,
  VekSurfRecoExtractFromRadiusAndPCurve = 1,
  VekSurfRecoExtractForOffset = 2,
  VekSurfRecoPredictAnOffsetPoint = 3,
  VekSurfRecoPredictOffsetPoints = 4,
  VekSurfRecoExtractFromRadius = 5,
  VekSurfRecoRadiusLawAnchors = 6
};

// What a recognizer of surfaces returns.
struct VekSurfaceRecognizerTypes {
  enum SurfaceType {
    Undefined = 0,
    Plane = 1,
    Sphere = 2,
    Cylinder = 3,
    Cone = 4,
    Torus = 5,
    Fillet = 6,
    CircleFillet = 7,
    PointedFillet = 8,
    Chamfer = 9,
    // 10 is left out, so the values have a gap: a table indexed by them needs 15 places, not 14.
    G2Fillet = 11,
    Draft = 12,
    CircularSweep = 13,
    TabulatedCylinder = 14
  };
  // Starts at 1, without a value for an unknown type: a variable set to 0 matches none of these.
  enum FilletType { ConstantRadius = 1, VariableRadius = 2, ConstantChord = 3, VariableG2 = 4, VariableG1 = 5 };
  enum FilletBorderType { UnknownBorder = 0, StartCircle = 1, EndCircle = 2, LowContact = 3, HighContact = 4 };
  enum LawCanonicity { NoCanonicity = 0, ConstantLaw = 1, LinearLaw = 2, SShapeLaw = 3, CubicLaw = 4 };
  using Dir = VekIsoParameter;
  using Ints = VekRawCollint;
  using Reals = VekRawColldouble;
};
