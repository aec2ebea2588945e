#pragma once

#include <cmath>

#include "VekEdgeCurve.h"
#include "VekGeometryReader.h"

// Given to the constructor of an edge curve that was accepted before, as its gap: nothing is measured, because its
// curves may have been moved since.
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
