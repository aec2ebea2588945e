#pragma once

// Says whether a piece of a blend has reached the point at which it must end, and how good its deformed end is.
struct VekPointingDeformationInfo {
  bool isRequested = false;
  short location = -1;  // of the bent end: 0 the start, 1 the end; -1: none
  int status = -1;      // the method that bent it: 2, or the older 1; 10: none did
  // 1 the blend reaches the point by itself, 2 bent, 3 to 7 not: 4 the start is too near, 5 no contacts head for the
  // point, 6 the end would not be tangent enough, 7 it would fold.
  int diagnostic = -1;
  double length = 0;                    // from the last section that stayed as it was to the point
  double maxGap = 0, maxSharpness = 0;  // of the bent end against the supports; radians
};
