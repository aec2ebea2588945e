#pragma once

// How another curve passes: from the right to the left is positive.
enum VekIntersectionPCrvPCrvSign {
  VekIntersectionPCrvPCrvSignNegative = -1,
  VekIntersectionPCrvPCrvSignUnset = 0,
  VekIntersectionPCrvPCrvSignPositive = 1,
  VekIntersectionPCrvPCrvSignSameDirection = 3,      // tangents are parallel
  VekIntersectionPCrvPCrvSignOppositeDirection = 4,  // parallel, against each other
  VekIntersectionPCrvPCrvSignUnknown = 5             // a tangent vanishes
};

// Whether another curve changes side.
enum VekIntersectionPCrvPCrvCrossing {
  VekIntersectionPCrvPCrvCrossingTrue = 1,
  VekIntersectionPCrvPCrvCrossingFalsePositive,  // touches from the left
  VekIntersectionPCrvPCrvCrossingFalseNegative,  // touches from the right
  VekIntersectionPCrvPCrvCrossingFalse,
  VekIntersectionPCrvPCrvCrossingUnknown,  // at an end of either curve
  VekIntersectionPCrvPCrvCrossingUnset
};
