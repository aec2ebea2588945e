#pragma once

#include <vector>

#include "VekMathDirection2D.h"
#include "VekMathPoint2D.h"

class VekGeoQBRScaleManager;
class VekOzmOutput;
class VekOzmStream;
class VekTolerance;

// A straight piece that replaces a part of the master's outline.
struct VekClash2DSegment {
  VekMathPoint2D point;          // its middle
  VekMathDirection2D direction;  // square to it
  double chord = 0, border = 0;  // lengths, its own and that of the part
  double slaveDistance = -1;     // along the direction; -1: nothing there
  bool IsSameSegment(const VekClash2DSegment& other, const VekTolerance& tolerance) const;
};

// The master's outline in a region, measured against the slave's.
struct VekClash2DSegmentationData {
  int status = -2;  // not computed; -1 failed, 0 done, 2 done without segments
  short master = 0;
  double masterSegments = 0, masterBorder = 0, slaveBorder = 0;  // lengths
  std::vector<VekClash2DSegment> segments;

  bool IsComputed() const { return status != -2; }
  void Stream(VekOzmStream& stream) const;
  void UnStream(VekOzmStream& stream, VekGeoQBRScaleManager* scale);
  void Dump(VekOzmOutput& out) const;
};
