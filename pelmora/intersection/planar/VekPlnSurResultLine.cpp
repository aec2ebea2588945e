/*
 * Makes the track of a straight segment from two ends in the four parameters, with one common unit
 * tangent.
 */
#include "VekPlnSurResultLine.h"

#include <cmath>

#include "VekMathSetOfPointsNDWithVectors.h"

VekPlnSurResultLine::VekPlnSurResultLine(std::shared_ptr<VekSurSurPair> pair, const double* start, const double* end,
                                         int creatorFlag)
    : VekSurSurResultCurve(std::move(pair), nullptr, creatorFlag) {
  double tangent[4], square = 0;
  for (int k = 0; k < 4; ++k) tangent[k] = end[k] - start[k], square += tangent[k] * tangent[k];
  // Unit length is meant in parameters, not in space: a difference of (3, 0, 4, 0) gives (0.6, 0,
  // 0.8, 0). The ends must differ.
  for (double& value : tangent) value /= std::sqrt(square);
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4, 2);
  track->AddPointWithVector(start, tangent), track->AddPointWithVector(end, tangent);
  track->SetFirstTangent(tangent), track->SetLastTangent(tangent);
  track_ = std::move(track);
}
