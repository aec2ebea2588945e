// Record, replay and dumps of the test for identical surfaces.

#include <memory>

#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "pelmora/comparison/VekIdenticalSurSurCx2.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasFlagOfEach = 2, kNewest = 2 };

}  // namespace

const VekString* VekIdenticalSurSurCx2::GetOperatorId() { return VekIdOf<"VekIdenticalSurSur">(); }
VekGeoOpTimer* VekIdenticalSurSurCx2::GetTimer() { return VekTimerOf<"VekIdenticalSurSur">(); }

// VekLoadVekIdenticalSurSur reads these items in the same order, so a change here needs one there
// and a higher kNewest.
void VekIdenticalSurSurCx2::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // The joint flag stays first because the loader reads it from records of every version; the
  // flags of each side follow.
  stream.WriteBoolean(!limits_[0].IsEmpty() && !limits_[1].IsEmpty());
  for (const VekSurLimits& limits : limits_) stream.WriteBoolean(!limits.IsEmpty());
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  for (int i = 0; i < 2; ++i) pack.AddSurface(surfaces_[i], limits_[i]);
  pack.Stream(stream);
}

// Rebuilds the operator from a record, taking both surfaces and their limits from the pack.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIdenticalSurSur(VekOzmStream& stream, short, short version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  uchar areBothGiven = 0, isGiven[2];
  stream.ReadBoolean(areBothGiven);
  for (uchar& given : isGiven) {
    // Records below kHasFlagOfEach hold the joint flag alone, which then stands for both sides.
    // With limits on the first surface only, a newer record reads 0, 1, 0 and keeps them, while an
    // older one reads 0 and drops them.
    given = areBothGiven;
    if (version >= kHasFlagOfEach) stream.ReadBoolean(given);
  }
  VekPackedInput input(stream, configuration);
  if (VekReportIf(input.pack.GetNumberOfSurfaces() != 2)) return nullptr;
  VekSurLimits limits[2];
  VekSurface* surfaces[2];
  for (int i = 0; i < 2; ++i) surfaces[i] = input.pack.GetSurface(limits[i]);
  auto op = std::make_unique<VekIdenticalSurSurCx2>(input.factory, configuration, surfaces[0], surfaces[1]);
  // The pack is asked for limits of both surfaces, but only those flagged as set are passed on;
  // the others stay empty and go unchecked.
  op->SetLimits(isGiven[0] ? &limits[0] : nullptr, isGiven[1] ? &limits[1] : nullptr);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekIdenticalSurSur", &VekLoadVekIdenticalSurSur, kNewest);

// The orientation alone is recorded and compared; map_ is not part of the output.
void VekIdenticalSurSurCx2::WriteOutput(VekOzmStream& stream) { stream.WriteLong(orientation_); }

uchar VekIdenticalSurSurCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  return stream.Read<int>() == orientation_;
}

void VekIdenticalSurSurCx2::Dump(VekOzmOutput& out) {
  out << "OzmLevel\t\t: " << level_ << "\nTag des surfaces\t\t: " << VekGeoOpDebug::StringForID(surfaces_[0]) << " - "
      << VekGeoOpDebug::StringForID(surfaces_[1]) << "\n";
}

// Any nonzero orientation means identical, and its sign tells whether the normals agree.
void VekIdenticalSurSurCx2::DumpOutput(VekOzmOutput& out) {
  out << (orientation_ ? "les deux surfaces sont identiques\n" : "les deux surfaces ne sont pas identiques\n");
  if (orientation_)
    out << (orientation_ > 0 ? "les normales sont dans le meme sens\n" : "les normales sont inversées\n");
}
