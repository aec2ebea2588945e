#pragma once

#include <vector>

#include "VekBlendTwists.h"

class VekOzmOutput;
class VekOzmStream;

// The data of one piece in the record of a blend, besides its geometry.
struct VekConnectPieceSummary {
  int orientations[2] = {0, 0};           // of the contacts
  std::vector<VekBlendTwistZone> twists;  // by the parameter of the piece, as the next ones
  std::vector<double> bentAt;             // where contacts were bent to meet those of the next blend

  void Stream(VekOzmStream& stream) const;
  static VekConnectPieceSummary UnStream(VekOzmStream& stream, double scale);  // `scale`: of a replay to its record
  bool HasSameTwistData(const VekConnectPieceSummary& other, double tolerance) const;
  bool HasSameContactOrientations(const VekConnectPieceSummary& other) const;
  bool HasSameSpecialPoints(const VekConnectPieceSummary& other, double tolerance) const;
  void DumpGuideOrientation(VekOzmOutput& out) const;
};
