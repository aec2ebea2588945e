// What the walk adds to the record, the replay and the dumps.

#include "VekIntersectionMultiSurfaceSW.h"
#include "VekMultiSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short {
  // Read compares these with the version of the record. The items stand in the record in the order
  // of these numbers, so a new one goes to its end with a higher number.
  kHasBound = 6,
  kHasSingularities = 7,
  kHasClosures = 8,
  kHasTolerances = 9,
  kHasExtrapolation = 10,
  kHasSecondExtrapolation = 11,
  kGridsHaveClosures = 13,
  kHasBackup = 16,
  kHasValues = 17,
  kHasKeptInit = 18,
};

}  // namespace

using SW = VekIntersectionMultiSurfaceSW;

// Writes the items in their newest form and in the order in which Read takes them, so the two have
// to be changed together, with a new version. The closures of the grids are left out, as Read
// expects none from version 13 on.
void SW::WriteSpecificInput(VekOzmStream& stream) {
  stream.WriteBoolean(isBound_);
  stream.WriteLong(bound_);
  stream.WriteLong(hasSingularities_);
  for (const bool flag : arePointsSingular_) stream.WriteBoolean(flag);
  for (const Value& tolerance : tolerances_) stream.WriteBoolean(tolerance.isGiven);
  // Both flags come before both values here, while values_ below alternates flag and value. Read
  // follows the same two patterns.
  for (const Value& tolerance : tolerances_) stream.WriteDouble(tolerance.value);
  for (const bool flag : allowsExtrapolation_) stream.WriteBoolean(flag);
  stream.WriteBoolean(allowsBackup_);
  for (const Value& value : values_) stream.WriteBoolean(value.isGiven), stream.WriteDouble(value.value);
  stream.WriteBoolean(keepsInit_);
}

// Data that older records lack keeps its defaults.
VekOzmOperator* SW::Read(VekOzmStream& stream, int version) {
  double scale;
  // The common part is read first and also yields the scale for lengths. The cast is unchecked, so
  // the object made there has to be of this class.
  auto* const op = static_cast<SW*>(VekReadIntersectionMultiSurface(stream, version, 0, 0, scale));
  if (!op) return nullptr;
  const auto readFlag = [&] { return stream.Read<bool>(); };
  if (version >= kHasBound) {
    const bool isBound = readFlag();
    const int bound = stream.Read<int>();
    op->SetBoundMode(isBound, bound);
  }
  if (version >= kHasSingularities) {
    const int hasSingularities = stream.Read<int>();
    // Both flags are in the record even when the number before them is 0, so they are read in
    // either case to keep the stream in step.
    const bool first = readFlag(), last = readFlag();
    if (hasSingularities) op->SetSingularPassingPoints(first, last);
  }
  for (VekMultiSurface* grid : op->grids_) {  // since version 13 the grids contain it themselves
    if (version < kHasClosures || version >= kGridsHaveClosures) break;
    // Only versions 8 to 12 get here. The three items are consumed for each grid whatever the
    // first one holds, but the closures are used only when it is -1.
    const int given = stream.Read<int>();
    const bool isClosedU = readFlag(), isClosedV = readFlag();
    if (given == -1) grid->SetClosedU(isClosedU), grid->SetClosedV(isClosedV);
  }
  if (version >= kHasTolerances) {
    for (Value& tolerance : op->tolerances_) tolerance.isGiven = readFlag();
    // Tolerances are lengths and take the scale of the record: 0.01 with a scale of 10 becomes
    // 0.1. The numbers in values_ further down are taken unscaled.
    for (Value& tolerance : op->tolerances_) stream.ReadDouble(tolerance.value), tolerance.value *= scale;
  }
  if (version >= kHasExtrapolation) op->allowsExtrapolation_[0] = readFlag();
  // In version 10 the test fails before readFlag is called, so nothing is consumed and the second
  // flag becomes false.
  if (version >= kHasExtrapolation) op->allowsExtrapolation_[1] = version >= kHasSecondExtrapolation && readFlag();
  if (version >= kHasBackup) op->allowsBackup_ = readFlag();
  if (version >= kHasValues)
    for (Value& value : op->values_) value.isGiven = readFlag(), stream.ReadDouble(value.value);
  if (version >= kHasKeptInit) op->keepsInit_ = readFlag();
  return op;
}

// The first short goes unused; the last argument alone decides how the record is read.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionMultiSurface(VekOzmStream& stream, short,
                                                                             short version) {
  return SW::Read(stream, version);
}
static const VekReplayLoader loader("VekIntersectionMultiSurface", &VekLoadVekIntersectionMultiSurface);

void SW::Dump(VekOzmOutput& out) {
  const auto tell = [&](const char* what, bool flag) { out << what << (flag ? "TRUE" : "FALSE") << "\n"; };
  VekIntersectionMultiSurfaceCx1::Dump(out);
  if (isBound_)
    out << " Bound Mod ON with the " << (bound_ == 0 ? "first " : "second ") << "Multisurface\n";
  else
    out << " Bound Mod is OFF\n";
  tell(" Allow extrapolation (NURBS) : ", allowsExtrapolation_[0]);
  tell(" Allow extrapolation (Offset): ", allowsExtrapolation_[1]);
  tell(" Allow interpolation backup  : ", allowsBackup_);
}

void SW::DumpOutput(VekOzmOutput& out) {
  VekIntersectionMultiSurfaceCx1::DumpOutput(out);
  // The singular flags mean something only once they have been set, so they are told only then.
  // The tolerances follow in both cases.
  if (hasSingularities_) {
    out << "Singularity has been set.\n";
    const std::pair<const char*, bool> ends[] = {{"First Passing Point is ", arePointsSingular_[0]},
                                                 {"Last Passing Point is ", arePointsSingular_[1]},
                                                 {"Init is ", areEndsSingular_[0]},
                                                 {"Exit is ", areEndsSingular_[1]}};
    for (const auto& [what, isSingular] : ends) out << what << (isSingular ? "" : "not ") << "singular.\n";
  } else {
    out << "Singularity has not been filled.\n";
  }
  for (const int end : {0, 1}) {
    const char* const name = end == 0 ? "init" : "exit";
    if (tolerances_[end].isGiven)
      out << "Tolerance of " << tolerances_[end].value << " given on the " << name << "\n";
    else
      out << "No tolerance given on the " << name << "\n";
  }
}
