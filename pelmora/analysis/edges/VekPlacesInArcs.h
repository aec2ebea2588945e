#pragma once

#include <vector>

class VekCurve;

// Places inside each arc of a curve between two global values, and inside each patch of its surface that it crosses;
// none where one formula holds all along. Even samples may miss short arcs. Where arcs meet there may be a crease, with
// several normals: no place lies there.
std::vector<double> VekFindPlacesInArcs(const VekCurve* curve, double from, double to);
