#pragma once

#include <span>
#include <vector>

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
};

// The functions look at the quantities whose flags are in `requested`.
struct VekAnalysisRecord {
  static void Write(VekOzmStream& stream, const std::vector<VekAnalysisQuantity>& quantities, unsigned requested);
  // Replaces the numbers by the recorded ones.
  static void Read(VekOzmStream& stream, const std::vector<VekAnalysisQuantity>& quantities, unsigned requested);
  static void Tell(VekOzmOutput& out, const std::vector<VekAnalysisQuantity>& quantities, unsigned requested,
                   const char* prefix);
  // Whether recorded and present numbers agree; tells each quantity that does not.
  static bool Compare(VekOzmOutput& out, const std::vector<VekAnalysisQuantity>& recorded,
                      const std::vector<VekAnalysisQuantity>& present, unsigned requested);
};
