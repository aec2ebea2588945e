#include "pelmora/comparison/VekEndsOnCurves.h"

#include <cmath>

#include "VekCurve.h"
#include "VekMathPoint.h"
#include "VekNumberedValues.h"
#include "pelmora/distance/VekInclusionPtCrvImp.h"
#include "pelmora/framework/VekGeoTools.h"

std::vector<VekEndOnCurve> VekFindEndsOnCurves(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekCurve* const curves[2], const VekCrvLimits limits[2],
                                               double tolerance, VekEndsOnCurvesOptions options) {
  std::vector<VekEndOnCurve> found;
  VekCrvParam ends[2][2];
  VekMathPoint points[2][2];
  for (int i = 0; i < 2; ++i) {
    limits[i].GetExtremities(ends[i][0], ends[i][1]);
    for (int k = 0; k < 2; ++k) points[i][k] = curves[i]->EvalPoint(ends[i][k]);
  }
  VekNumberedValues numbers[2];  // of the places, by their values on each curve
  const auto add = [&](const VekEndOnCurve& place) {
    for (int i = 0; i < 2; ++i) numbers[i].Add(place.on[i].GetParam(), found.size());
    found.push_back(place);
  };
  // A curve may pass an end thousands of times. Where it stays at a place from one value to another, it does so between
  // them, too: only the neighbours of the new place are asked.
  const auto isKnown = [&](const VekEndOnCurve& place, int searched) {
    bool isFound = false;
    numbers[searched].VisitAround(place.on[searched].GetParam(), [&](size_t i) {
      const auto isSame = [&](int side) {
        return VekGeoTools::VekGetConfusion(factory, configuration, found[i].on[side], place.on[side], curves[side],
                                            tolerance, 0) != 0;
      };
      if (isFound || !isSame(searched)) return false;
      isFound = isSame(1 - searched);
      return !isFound;
    });
    return isFound;
  };
  const auto search = [&](int side, int end) {
    const int other = 1 - side;
    VekInclusionPtCrvImp inclusion(factory, configuration, points[side][end], curves[other], tolerance, limits[other]);
    inclusion.Run();
    while (inclusion.NextPoint()) {
      VekEndOnCurve place;
      place.on[side] = ends[side][end];
      inclusion.GetParam(place.on[other]);
      place.distance = inclusion.GetDistance();
      if (!options.findsAll || !isKnown(place, other)) add(place);
      if (!options.findsAll) return;
    }
  };
  const int isOpposed = curves[0]->EvalFirstDeriv(ends[0][0]) * curves[1]->EvalFirstDeriv(ends[1][0]) < 0;
  bool isUsed[2] = {false, false};
  for (int k = 0; k < 2; ++k) {
    double square[2];
    bool isMatched[2];
    // Both ends of a closed curve: first the one on the same side of the place.
    for (const int m : {k ^ isOpposed, 1 - (k ^ isOpposed)}) {
      square[m] = points[0][k].SquareDistanceTo(points[1][m]);
      isMatched[m] = options.matchesEnds && square[m] < tolerance * tolerance;
      if (isMatched[m]) add({{ends[0][k], ends[1][m]}, std::sqrt(square[m])});
    }
    if (options.findsAll || (!isMatched[0] && !isMatched[1])) search(0, k);
    // Both ends of a curve that is no longer than the tolerance: the farther one gets a place of its own.
    if (options.keepsNearer && isMatched[0] && isMatched[1]) isMatched[square[1] < square[0] ? 0 : 1] = false;
    for (int m = 0; m < 2; ++m) isUsed[m] = isUsed[m] || isMatched[m];
  }
  for (int m = 0; m < 2; ++m)
    if (options.findsAll || !isUsed[m]) search(1, m);
  return found;
}
