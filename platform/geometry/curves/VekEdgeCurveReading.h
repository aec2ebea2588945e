#pragma once

#include "VekEdgeCurve.h"
#include "VekGeometryReader.h"

// Reads an edge curve of kind T, whose constructor takes mappings and gap.
template <class T>
VekGeometry* VekEdgeCurve::ReadEdgeCurve(VekGeometryReader& in) {
  std::vector<std::unique_ptr<VekMapX>> maps(in.Count(1, 16));
  for (auto& map : maps) map = VekMapX::Read(in);
  T* curve = in.Make<T>(std::move(maps), 1.);  // any gap above 0, which would be measured: the recorded one follows
  curve->ReadMarks(in);
  return curve;
}
