#pragma once

#include "PelmoraExport.h"

class VekMathCurveGData;
class VekMathSurfaceGData;
class VekMathVector;
class VekTolerance;
struct VekMathConnectArc;

// How smoothly two curves, a curve and a surface, or two surfaces meet at one point.
//
// Each operation returns 1 when it could measure, 0 when the data don't reach that order or the measure is undefined.
// Angles are radians. Between surfaces the curvature is the one of the section across the edge, along N x t.
// Deviations are in percent: 100 |k1 - k2| over the mean of |k1| and |k2|, and 0 when both vanish.
class PELMORA_EXPORT VekMathLocalConnectChecker {
 public:
  using Crv = const VekMathCurveGData&;
  using Sur = const VekMathSurfaceGData&;

  explicit VekMathLocalConnectChecker(const VekTolerance&, int scaleAware = 0);
  // Curvatures below `low` count as 0, above `high` as undefined. By default 1e-7 and 1e7 over the model scale.
  void SetCurvatureTolerances(double low, double high);

  int G0Continuity(Crv, Crv, double& gap);  // gap: distance of the points
  int G0Continuity(Crv, Sur, double& gap);
  int G0Continuity(Sur, Sur, double& gap);

  int G1Continuity(Crv, Crv, double& angle);  // between the oriented tangents, [0, pi]
  int G1Continuity(Crv, Sur, double& angle);  // between tangent and tangent plane, [0, pi/2]
  int G1Continuity(Sur, Sur, double& angle);  // between the given normals, [0, pi]

  // angle: between the curvature vectors K1 and K2, 0 when one vanishes; error: |K1 - K2|; delta: error over the
  // larger.
  int G2Continuity(Crv, Crv, double& deviation, double& angle, double& delta, double& error);
  int G2Continuity(Crv, Sur, double& deviation, int& sameConvexity);
  int G2Continuity(Sur, Sur, double& deviation, int& sameConvexity);

  // combAngle: between the curvature combs, the curves P + k N, at equal scale.
  int G3Continuity(Crv, Crv, double& combAngle);
  int G3Continuity(Crv, Sur, double& combAngle);
  int G3Continuity(Sur, Sur, double& combAngle);
  int G3Continuity(Sur, Sur, double& combAngle, double& deviation, int& sameConvexity);

 private:
  bool Read(Crv, int order, VekMathConnectArc&) const;
  bool ReadAcross(Sur, int order, double& curvature, VekMathConnectArc&) const;
  bool ReadAlong(Sur, const VekMathVector& tangent, int order, double& curvature, VekMathConnectArc&) const;
  bool Settle(double& curvature) const;
  double CombAngle(const VekMathConnectArc&, const VekMathConnectArc&) const;
  double low_, high_;
  double scale_;
};
