#pragma once

// Whether two geometries cross at a common point, or only touch.
enum VekIntersectionCrossing {
  VekIntersectionCrossingTrue = 1,
  VekIntersectionCrossingFalsePositive,
  VekIntersectionCrossingFalseNegative,
  VekIntersectionCrossingFalse,
  VekIntersectionCrossingUnknown,
  VekIntersectionCrossingUnset
};

// In which sense a solution passes. The numbers are written to records.
enum VekIntersectionSign {
  VekIntersectionSignNegativeSingular = -2,
  VekIntersectionSignNegative = -1,
  VekIntersectionSignUnset = 0,
  VekIntersectionSignPositive = 1,
  VekIntersectionSignPositiveSingular,
  VekIntersectionSignSameDirection,
  VekIntersectionSignOppositeDirection,
  VekIntersectionSignUnknown,
  VekIntersectionSignNegativeDeformation,
  VekIntersectionSignNegativeDeformationSingular,
  VekIntersectionSignPositiveDeformation,
  VekIntersectionSignPositiveDeformationSingular,
  VekIntersectionSignUnknownDeformation,
  VekIntersectionSignUnknownDeformationSingular,
  VekIntersectionSignBoth,
  VekIntersectionSignExit,
  VekIntersectionSignTangent,
  VekIntersectionSignTangentBoth
};
