#pragma once

// Which distances between two geometries are wanted.
enum VekDistanceType { VekAbsoluteMinDist = 0, VekAbsoluteMaxDist, VekLocalMinDist, VekLocalMaxDist };
