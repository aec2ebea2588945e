/*
 * Sends sets of points through a stream and checks that the derived kind, the vectors and the end
 * tangents return exactly.
 */
#include <gtest/gtest.h>

#include <memory>

#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathStream.h"

namespace {

std::unique_ptr<VekMathSetOfPointsND> ThroughAStream(const VekMathSetOfPointsND& set) {
  VekMathStream out;
  set.Stream(out);
  std::vector<unsigned char> bytes(out.GetLength());
  out.GetMemoryCopy(bytes.data(), bytes.size());
  VekMathStream in(bytes.data(), bytes.size());
  // The static function of the base class recreates the kind that was written and hands over
  // ownership.
  return std::unique_ptr<VekMathSetOfPointsND>(VekMathSetOfPointsND::UnStream(in));
}

TEST(MathTrackStream, KindVectorsAndTangentsComeBack) {
  const double x[2] = {0.1, -1e300}, v[2] = {3, 1.0 / 3}, tangent[2] = {7, 8};
  VekMathSetOfPointsNDWithVectors track(2);
  track.AddPointWithVector(x, v);
  track.AddPointWithVector(v, x);
  track.SetLastTangent(tangent);
  const auto back = ThroughAStream(track);
  // The static_cast below is valid only if the kind is right, so the test must stop here
  // otherwise.
  ASSERT_STREQ(back->IsA(), track.IsA());
  const auto& read = static_cast<const VekMathSetOfPointsNDWithVectors&>(*back);
  double point[2], vector[2], first[2], last[2];
  read.GetPointWithVector(1, point, vector);
  read.GetFirstTangent(first);
  read.GetLastTangent(last);
  // No first tangent was set, so the vector of the first point takes its place and gives 3. The
  // last one was set and wins over the vector.
  EXPECT_TRUE(point[1] == v[1] && vector[1] == x[1] && first[0] == 3 && last[1] == 8);

  // A tangent must survive even without a point.
  VekMathSetOfPointsNDTwoTangents half(2);
  half.SetFirstTangent(tangent);
  const auto empty = ThroughAStream(half);
  EXPECT_EQ(empty->GetNumberOfPoints(), 0);
  static_cast<const VekMathSetOfPointsNDTwoTangents&>(*empty).GetFirstTangent(first);
  EXPECT_EQ(first[1], 8);
}

}  // namespace
