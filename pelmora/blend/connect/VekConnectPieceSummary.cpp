/*
 * Writes the data of one blend piece to a stream, reads it back and compares it with that of
 * another piece. Stream and UnStream must keep the same order of fields: two orientations, then
 * the twist zones behind their count, then the bent places behind theirs. The comparisons allow
 * places an absolute tolerance, while orientations and kinds must match exactly.
 */
#include "VekConnectPieceSummary.h"

#include <algorithm>
#include <cmath>

#include "VekOzmOutput.h"
#include "VekOzmStream.h"

void VekConnectPieceSummary::Stream(VekOzmStream& stream) const {
  for (const int orientation : orientations) stream.WriteLong(orientation);
  stream.WriteLong(static_cast<int>(twists.size()));
  for (const VekBlendTwistZone& zone : twists)
    stream.WriteDouble(zone.start), stream.WriteDouble(zone.end), stream.WriteLong(zone.kind);
  stream.WriteLong(static_cast<int>(bentAt.size()));
  for (const double at : bentAt) stream.WriteDouble(at);
}

// Rescales what is a parameter along the piece: with scale 2, a zone from 1 to 3 comes back as 2
// to 6, while its kind and the orientations stay.
VekConnectPieceSummary VekConnectPieceSummary::UnStream(VekOzmStream& stream, double scale) {
  VekConnectPieceSummary read;
  for (int& orientation : read.orientations) stream.ReadLong(orientation);
  read.twists.resize(static_cast<size_t>(stream.ReadCount()));
  for (VekBlendTwistZone& zone : read.twists) {
    stream.ReadDouble(zone.start), stream.ReadDouble(zone.end), stream.ReadLong(zone.kind);
    zone.start *= scale, zone.end *= scale;
  }
  read.bentAt.resize(static_cast<size_t>(stream.ReadCount()));
  for (double& at : read.bentAt) stream.ReadDouble(at), at *= scale;
  return read;
}

bool VekConnectPieceSummary::HasSameTwistData(const VekConnectPieceSummary& other, double tolerance) const {
  // Both ranges are given with their ends, so lists of different length compare as unequal.
  return std::equal(twists.begin(), twists.end(), other.twists.begin(), other.twists.end(),
                    [=](const VekBlendTwistZone& a, const VekBlendTwistZone& b) {
                      return a.kind == b.kind && std::fabs(a.start - b.start) <= tolerance &&
                             std::fabs(a.end - b.end) <= tolerance;
                    });
}

bool VekConnectPieceSummary::HasSameContactOrientations(const VekConnectPieceSummary& other) const {
  return std::equal(orientations, orientations + 2, other.orientations);
}

bool VekConnectPieceSummary::HasSameSpecialPoints(const VekConnectPieceSummary& other, double tolerance) const {
  return std::equal(bentAt.begin(), bentAt.end(), other.bentAt.begin(), other.bentAt.end(),
                    [=](double a, double b) { return std::fabs(a - b) <= tolerance; });
}

void VekConnectPieceSummary::DumpGuideOrientation(VekOzmOutput& out) const {
  out << "GuideOrientation: " << orientations[0] << "/" << orientations[1] << "\n";
}
