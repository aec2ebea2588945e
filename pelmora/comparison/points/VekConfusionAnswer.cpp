/*
 * Writes, reads and compares the small record that tests of two places share. The terms are the
 * tolerance followed by the configuration, and the answer is a single boolean. The functions keep
 * no state, so the caller must read in the order of writing.
 */
#include "VekConfusionAnswer.h"

#include "VekExtOzmReplay.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

void VekConfusionAnswer::WriteTerms(VekOzmStream& stream, double tolerance, VekSoftwareConfiguration* configuration) {
  stream.WriteDouble(tolerance, "_Tolerance");
  VekExtOzmReplay::StreamConfig(configuration, stream);
}

void VekConfusionAnswer::ReadTerms(VekGeoQBRScaleManager* scale, VekOzmStream& stream, double& tolerance,
                                   VekSoftwareConfiguration*& configuration) {
  // The tolerance goes through the scale manager, so a replay at another scale can adapt it.
  VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, tolerance, "_Tolerance");
  VekExtOzmReplay::UnStreamConfig(stream, configuration);
}

void VekConfusionAnswer::Write(VekOzmStream& stream, bool isConfused) { stream.WriteBoolean(isConfused, "Confusion"); }

bool VekConfusionAnswer::Read(VekOzmStream& stream) { return stream.Read<bool>(); }

uchar VekConfusionAnswer::Validate(VekOzmStream& stream, VekOzmOutput& out, bool isConfused) {
  // The recorded answer is taken from the stream whether or not it agrees.
  const bool agrees = Read(stream) == isConfused;
  if (agrees)
    out << "Quick tests completed successfully. Confusion values matching -- it is " << isConfused << " --> OK !!!\n";
  else
    out << "Quick tests NOT completed successfully. Confusion values not matching -- KO !!!\n";
  return agrees;
}

void VekConfusionAnswer::Tell(VekOzmOutput& out, bool isConfused, const char* place) {
  out << "Two points are at " << (isConfused ? "the same location" : "different locations") << " on the " << place
      << "\n";
}
