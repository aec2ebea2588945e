#pragma once

#include <cstddef>
#include <vector>

// A way along an edge, from corner to corner. An edge with faces on both sides has two, one for each of them.
struct VekWay {
  size_t from, to;           // numbers of corners
  double leaving, arriving;  // the directions in which the edge leaves both corners, as angles around them
};

// The loops around the faces that lie on the left of ways: the indexes of those that follow each other. Ways that don't
// lead back belong to none.
std::vector<std::vector<size_t>> VekFindFaceLoops(const std::vector<VekWay>& ways);
