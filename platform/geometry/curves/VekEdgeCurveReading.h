#pragma once

#include <cmath>

#include "VekEdgeCurve.h"
#include "VekGeometryReader.h"

// The gap that tells the constructor of an edge curve that it was accepted before: nothing is measured, and its curves
// may have been put elsewhere since.
constexpr double VekRecordedGap = HUGE_VAL;

// Reads an edge curve of kind T, whose constructor takes mappings and gap.
template <class T>
VekGeometry* VekEdgeCurve::ReadEdgeCurve(VekGeometryReader& in) {
  std::vector<std::unique_ptr<VekMapX>> maps(in.Count(1, 16));
  for (auto& map : maps) map = VekMapX::Read(in);
  T* curve = in.Make<T>(std::move(maps), VekRecordedGap);  // the gap follows with the marks
  curve->ReadMarks(in);
  return curve;
}
