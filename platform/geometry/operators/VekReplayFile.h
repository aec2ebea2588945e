#pragma once

#include <string>
#include <vector>

// The file of one recorded run: the four bytes "VKR1", then a stream block with the fields below, in this order. The
// block and both sections carry their own length and checksum.
struct VekReplayFile {
  int buildLevel = 0;       // of the platform that recorded
  std::string id, library;  // of the operator; where its loader is
  short levelOfRuntime = 0, versionOfStream = 0;
  int scaleCategory = 0;
  double scale = 1;
  std::vector<unsigned char> input;   // what the operator wrote before the run
  bool failed = false;                // the run raised an error
  std::vector<unsigned char> output;  // what it wrote after the run; empty when it failed
  std::string errorClass, errorText;
  unsigned errorCode = 0;

  // The file appears whole or not at all. False when it can not be written.
  bool Save(const std::string& path) const;
  // Raises a VekGeometricObjectsInputError for a file that is missing, cut, damaged or newer than this code.
  static VekReplayFile Load(const char* path);
};
