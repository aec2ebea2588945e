#pragma once

#include "VekMathSetOfPointsND.h"

class VekGeodesicChart;
class VekGeoFactory;
class VekMathVectorialFunctionX;
class VekPCurve;
class VekSoftwareConfiguration;
class VekSurface;

// One connected curve on a surface, interpolated by quintics in the parameter plane.
class VekGeodesicResultCx8 {
 public:
  enum Diagnostic { Created = 0, TooFar = 1, TooShort = 2 };

  // The curve is given in the chart. It is followed within the tolerance, a length, from the places given on;
  // `byLength` makes the length in the chart its parameter.
  VekGeodesicResultCx8(const VekGeodesicChart& chart, VekMathVectorialFunctionX& curve,
                       const VekMathSetOfPointsND& places, double tolerance, bool byLength,
                       const VekTolerance& modelTolerance, VekSoftwareConfiguration* configuration);
  bool IsFollowed() const { return isFollowed_; }
  // New geometry: a p-line when the curve is straight in the parameter plane. Null when it is shorter than the
  // resolution, or could not be followed.
  VekPCurve* CreatePCurve(VekGeoFactory* factory, Diagnostic& diagnostic) const;

 private:
  static bool IsStraight(const VekMathVectorialFunctionX& curve, const VekMathSetOfPointsND& places,
                         const VekTolerance& tolerance);

  const VekSurface* surface_;
  // In surface parameters.
  VekMathSetOfPointsND params_{1}, points_{2}, first_{2}, second_{2};
  double length_ = 0;
  bool isFollowed_, isStraight_;
};
