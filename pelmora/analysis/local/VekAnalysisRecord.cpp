/*
 * Writes, reads, prints and compares the numbers of an analysis by walking a table that points to
 * where they stand. The record holds neither flags nor counts, so Read needs the same table layout
 * and the same requested flags that Write had.
 */
#include "VekAnalysisRecord.h"

#include <algorithm>
#include <cmath>

#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

void VekAnalysisRecord::Write(VekOzmStream& stream, const std::vector<VekAnalysisQuantity>& quantities,
                              unsigned requested) {
  for (const VekAnalysisQuantity& quantity : quantities)
    if (quantity.flag & requested)
      for (const auto& part : quantity.parts) stream.WriteDouble(part.numbers, part.count, part.name);
}

void VekAnalysisRecord::Read(VekOzmStream& stream, const std::vector<VekAnalysisQuantity>& quantities,
                             unsigned requested, const VekGeoQBRScaleManager* scale) {
  for (const VekAnalysisQuantity& quantity : quantities)
    if (quantity.flag & requested)
      for (const auto& part : quantity.parts) {
        stream.ReadDouble(part.numbers, part.count, part.name);
        // Each number is scaled in place by the exponent of its quantity; a null scale ends the
        // loop at once.
        for (int i = 0; scale && i < part.count; ++i) scale->ScaleDouble(part.numbers[i], quantity.exponent);
      }
}

void VekAnalysisRecord::Tell(VekOzmOutput& out, const std::vector<VekAnalysisQuantity>& quantities, unsigned requested,
                             const char* prefix) {
  for (const VekAnalysisQuantity& quantity : quantities) {
    if (!(quantity.flag & requested)) continue;
    for (const auto& part : quantity.parts) {
      // A single number prints bare, several print as "(1, 2, 3)".
      out << prefix << part.name << "  = " << (part.count > 1 ? "(" : "");
      for (int i = 0; i < part.count; ++i) out << (i > 0 ? ", " : "") << part.numbers[i];
      out << (part.count > 1 ? ")\n" : "\n");
    }
  }
}

bool VekAnalysisRecord::Compare(VekOzmOutput& out, const std::vector<VekAnalysisQuantity>& recorded,
                                const std::vector<VekAnalysisQuantity>& present, unsigned requested) {
  const double epsilon = VekGetDefaultTolerance().RelativeEpsilon();
  bool agrees = true;
  // Both tables are walked by the same indexes and must have the same layout.
  for (size_t q = 0; q < recorded.size(); ++q) {
    if (!(recorded[q].flag & requested)) continue;
    bool isSame = true;
    for (size_t p = 0; p < recorded[q].parts.size(); ++p)
      for (int i = 0; i < recorded[q].parts[p].count; ++i) {
        const double a = recorded[q].parts[p].numbers[i], b = present[q].parts[p].numbers[i];
        // The added 1 keeps the margin near epsilon for numbers around 0, while at 1000 it grows
        // to 1001 epsilon.
        isSame &= std::fabs(a - b) <= (std::max(std::fabs(a), std::fabs(b)) + 1) * epsilon;
      }
    // A quantity is reported once, however many of its numbers differ, and the rest are still
    // compared.
    if (!isSame) out << recorded[q].difference << "\n";
    agrees &= isSame;
  }
  return agrees;
}
