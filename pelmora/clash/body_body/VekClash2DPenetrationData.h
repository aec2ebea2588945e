#pragma once

#include <vector>

#include "VekCrvParam.h"
#include "VekMathDirection2D.h"
#include "VekMathPoint2D.h"

class VekEdge;
class VekGeoQBRScaleManager;
class VekOzmOutput;
class VekOzmStream;
class VekTolerance;

// How deep one body is in another: the point on the first one's outline, and the way from there to the second's.
struct VekClash2DPenetration {
  VekEdge* edge;
  VekCrvParam param;
  VekMathPoint2D point;
  VekMathDirection2D direction;
  double depth;
  VekMathPoint2D GetEnd() const { return point + depth * direction; }
};

using VekClash2DPenetrationData = std::vector<VekClash2DPenetration>;

// Each record is the number, and the coordinates of both ends. With the switch "OzmClash2D_DoNotCaptureClashPenData"
// the number is -1, and any result agrees with it.
void VekWritePenetrationData(const VekClash2DPenetrationData& data, VekOzmStream& stream);
void VekDumpSavedPenetrationData(VekOzmStream& stream, VekOzmOutput& out, VekGeoQBRScaleManager* scale,
                                 double resolution);
void VekDumpPenetrationData(const VekClash2DPenetrationData& data, VekOzmOutput& out);
bool VekComparePenetrationData(const VekClash2DPenetrationData& data, VekOzmStream& stream, VekOzmOutput& out,
                               int version, const VekTolerance& tolerance, VekGeoQBRScaleManager* scale);
