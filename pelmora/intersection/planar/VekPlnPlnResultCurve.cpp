/*
 * Makes the track of a segment from its two ends, with one common tangent scaled by the length
 * that the pair computes.
 */
#include "VekPlnPlnResultCurve.h"

#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSurSurPair.h"

VekPlnPlnResultCurve::VekPlnPlnResultCurve(std::shared_ptr<VekSurSurPair> pair, const double* start, const double* end,
                                           int creatorFlag)
    : VekSurSurResultCurve(std::move(pair), nullptr, creatorFlag) {
  double tangent[4];
  for (int k = 0; k < 4; ++k) tangent[k] = end[k] - start[k];
  // The ends must differ in this measure, as it divides the tangent; both points and both end
  // tangents then share the scaled vector.
  const double length = pair_->ComputeLength(tangent);
  for (double& value : tangent) value /= length;
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4, 2);
  track->AddPointWithVector(start, tangent), track->AddPointWithVector(end, tangent);
  track->SetFirstTangent(tangent), track->SetLastTangent(tangent);
  track_ = std::move(track);
}
