#pragma once

class VekGeometry;

enum class VekCompareGeometryOutcome {
  Unknown,
  Same,
  Different,
  SecondExtrapolatesFirst,
  FirstExtrapolatesSecond,
  NotImplemented,
  Error
};

// The result of comparing two objects, with the first pair in which they differ.
struct VekCompareResult {
  VekCompareGeometryOutcome outcome = VekCompareGeometryOutcome::Unknown;
  const VekGeometry* first = nullptr;
  const VekGeometry* second = nullptr;
  double deviation = 0;
};
