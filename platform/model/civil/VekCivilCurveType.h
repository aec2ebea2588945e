/*
 * Names the kinds of transition curves and the choices that go with them as fixed numbers.
 */
#pragma once

// Kinds of transition curves of roads and rails. The numbers are written to records: they never change.
enum VekCivilCurveType {
  VekCivilCurve_Unknown = -1,
  // Counting goes on from -1, so this is 0 and VekCivilCurve_Helmert is 14. A new kind belongs at
  // the end, as one in between would shift all that follow.
  VekCivilCurve_Parabola_2,
  VekCivilCurve_Parabola_3,
  VekCivilCurve_Clothoide,
  VekCivilCurve_Bloss,
  VekCivilCurve_Cosinusoidal,
  VekCivilCurve_Sinusoidal,
  VekCivilCurve_Catenary,
  VekCivilCurve_SineHalfWavelengthDiminishingTangent,
  VekCivilCurve_ParabolaJP_3,
  VekCivilCurve_ParabolsNSW_3,
  VekCivilCurve_Quadratic,
  VekCivilCurve_BiQuadratic,
  VekCivilCurve_Lemniscate,
  VekCivilCurve_Viennesebend,
  VekCivilCurve_Helmert
};
enum VekCivilInput_ClockOrientation { CLOCKWISE, ANTI_CLOCKWISE };
// The fixed underlying type lets a cast store a number although none is named.
enum VekCivilCurve_CircleCircleTransition : int {};  // 0, 1
enum VekCivilTransitionType { VekCivilTransitionLineLine = 1, VekCivilTransitionLineCircleLine };
enum VekCivilTransitionInfoType {
  VekCivilCurvatureRadius = 1,
  VekCivilL = 4,
  // Is 5, and the two below are 6 and 7.
  VekCivilChord,
  VekCivilHorizontalL,
  VekCivilK
};
