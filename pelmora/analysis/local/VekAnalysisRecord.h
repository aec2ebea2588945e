#pragma once

#include <vector>

class VekGeoQBRScaleManager;
class VekOzmOutput;
class VekOzmStream;

// One quantity of a local analysis in records and dumps: where its numbers stand, how they are called, and what is said
// when they differ from the recorded ones.
struct VekAnalysisQuantity {
  struct Part {
    const char* name;
    double* numbers;
    int count;  // more than one: a vector
  };
  unsigned flag;
  const char* difference;
  std::vector<Part> parts;
  int exponent = 0;  // of the length in its unit: -1 for a curvature
};

// The functions look at the quantities whose flags are in `requested`.
struct VekAnalysisRecord {
  static void Write(VekOzmStream& stream, const std::vector<VekAnalysisQuantity>& quantities, unsigned requested);
  // Replaces the numbers by the recorded ones, at the scale of the replay (null: as recorded).
  static void Read(VekOzmStream& stream, const std::vector<VekAnalysisQuantity>& quantities, unsigned requested,
                   const VekGeoQBRScaleManager* scale);
  static void Tell(VekOzmOutput& out, const std::vector<VekAnalysisQuantity>& quantities, unsigned requested,
                   const char* prefix);
  // Whether recorded and present numbers agree; prints each quantity that does not.
  static bool Compare(VekOzmOutput& out, const std::vector<VekAnalysisQuantity>& recorded,
                      const std::vector<VekAnalysisQuantity>& present, unsigned requested);
};
