/*
 * Compares segments of a master's outline within tolerance, and writes, reads and dumps the
 * segmentation they belong to. Stream and UnStream must handle the same values in the same order;
 * the status comes first, and if it says not computed, nothing follows it.
 */
#include "VekClash2DSegmentationData.h"

#include <cmath>

#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

// Nearness does not carry over: with a resolution of 0.001, chords of 1 and 1.0008 match, as do
// 1.0008 and 1.0016, but 1 and 1.0016 do not.
bool VekClash2DSegment::IsSameSegment(const VekClash2DSegment& other, const VekTolerance& tolerance) const {
  const auto isNear = [&](double a, double b) { return std::fabs(a - b) <= tolerance.Resolution(); };
  return point.DistanceTo(other.point) <= tolerance.Resolution() &&
         std::fabs(direction.GetAngleTo(other.direction)) <= tolerance.AngularTolerance() &&
         isNear(chord, other.chord) && isNear(border, other.border) && isNear(slaveDistance, other.slaveDistance);
}

void VekClash2DSegmentationData::Stream(VekOzmStream& stream) const {
  stream.WriteLong(status);
  if (!IsComputed()) return;
  stream.WriteShort(master);
  for (const double length : {masterSegments, masterBorder, slaveBorder}) stream.WriteDouble(length);
  stream.WriteLong(static_cast<int>(segments.size()));
  for (const VekClash2DSegment& one : segments) {
    stream.WriteVector2D(VekMathVector2D(one.point[0], one.point[1]));
    stream.WriteVector2D(one.direction);
    for (const double length : {one.chord, one.border, one.slaveDistance}) stream.WriteDouble(length);
  }
}

// Everything is reset first, so an object used before keeps no old lengths or segments when the
// status read is not computed.
void VekClash2DSegmentationData::UnStream(VekOzmStream& stream, VekGeoQBRScaleManager* scale) {
  *this = {};
  stream.ReadLong(status);
  if (!IsComputed()) return;
  stream.ReadShort(master);
  for (double* length : {&masterSegments, &masterBorder, &slaveBorder})
    VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, *length);
  // Two doubles for the point, two for the direction and three lengths; this has to grow with any
  // field that Stream adds per segment.
  constexpr size_t kSegmentBytes = 7 * sizeof(double);
  segments.resize(static_cast<size_t>(stream.ReadCount(kSegmentBytes)));
  for (VekClash2DSegment& one : segments) {
    VekMathVector2D place, direction;
    VekGeoQBRScaleManager::ReadVector2D(scale, stream, place);
    VekGeoQBRScaleManager::ReadVector2D(scale, stream, direction);
    one.point.SetCoord(place[0], place[1]), one.direction = VekMathDirection2D(direction);
    for (double* length : {&one.chord, &one.border, &one.slaveDistance})
      VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, *length);
  }
}

void VekClash2DSegmentationData::Dump(VekOzmOutput& out) const {
  // A failed computation, status -1, counts as computed and is printed below.
  if (!IsComputed()) {
    out << "Master slave segmentation computation not performed\n";
    return;
  }
  out << "Master slave computation status:" << status << "\nMasterID: " << master
      << "\nMaster border segments length: " << masterSegments << "\nMaster border length: " << masterBorder
      << "\nSlave border length: " << slaveBorder << "\nNbSegments: " << segments.size() << "\n";
}
