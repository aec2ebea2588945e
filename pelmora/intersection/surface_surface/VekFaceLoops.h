#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

// The number of the corner at a place, which is added unless a known one is that near.
template <class Place>
size_t VekFindCorner(const Place& place, double near, std::vector<Place>& corners) {
  const auto known =
      std::ranges::find_if(corners, [&](const Place& corner) { return corner.DistanceTo(place) <= near; });
  const size_t number = static_cast<size_t>(known - corners.begin());
  if (number == corners.size()) corners.push_back(place);
  return number;
}

// A way along an edge, from corner to corner. An edge with faces on both sides has two, one for each of them.
struct VekWay {
  size_t from, to;           // numbers of corners
  double leaving, arriving;  // the directions in which the edge leaves both corners, as angles around them
};

// The loops around the faces that lie on the left of ways: the indexes of those that follow each other. Ways that don't
// lead back belong to none.
std::vector<std::vector<size_t>> VekFindFaceLoops(const std::vector<VekWay>& ways);
