// Record, replay and dumps of the limits under which two surfaces reach each other.

#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReadAs.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekExtrapolSurfaces.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

const VekString* VekExtrapolSurfaces::GetOperatorId() { return VekIdOf<"VekExtrapolSurfaces">(); }
VekGeoOpTimer* VekExtrapolSurfaces::GetTimer() { return VekTimerOf<"VekExtrapolSurfaces">(); }

// Without both surfaces nothing is recorded, since WriteInput writes each of the limits together
// with its surface.
VekExtOzmReplay* VekExtrapolSurfaces::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return surfaces_[0] && surfaces_[1] ? VekMakeRecordable(levelOfRuntime, versionOfStream, 1) : nullptr;
}

// Writes the input limits, not the results. The order is surfaces, limits of the first, limits of
// the second, then configuration; VekLoadVekExtrapolSurfaces reads in this order, so both must
// change together.
void VekExtrapolSurfaces::WriteInput(VekOzmStream& stream) {
  VekOzmOperator::WriteInput(stream);
  VekGeometry* const surfaces[] = {surfaces_[0], surfaces_[1]};
  stream.WriteGeometryZ9(surfaces, 2, "");
  for (int i = 0; i < 2; ++i) stream.WriteSurLimits(limits_[i], surfaces_[i], "");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

// Rebuilds the operator from a record without running it. It gives null when the geometry is
// missing or is not a surface.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekExtrapolSurfaces(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "", "VekExtrapolSurfaces", 2);
  if (!input.geometry) return nullptr;
  VekSurface* surfaces[2];
  VekSurLimits limits[2];
  for (int i = 0; i < 2; ++i) {
    VekGeometry* const geometry = input.all[size_t(i)];
    // The type is tested before VekReadAs treats the geometry as a surface.
    if (!geometry || !geometry->IsATypeOf(VekSurface::kType)) return VekOzmnull(), nullptr;
    surfaces[i] = VekReadAs<VekSurface>(geometry);
    // The scale of the input is passed along so that the limits are read to match the geometry.
    VekGeoQBRScaleManager::ReadSurLimits(input.scale.get(), stream, surfaces[i], limits[i]);
  }
  // Can be read only now, after the limits of both surfaces, because it was written last.
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  return input.HandOver(std::unique_ptr<VekExtrapolSurfaces>(
      VekCreateExtrapolSurfaces(input.factory, configuration, surfaces[0], &limits[0], surfaces[1], &limits[1])));
}
// Its construction at load time registers the function under the operator's name.
static const VekReplayLoader loader("VekExtrapolSurfaces", &VekLoadVekExtrapolSurfaces);

// The first surface comes before the second; ValidateOutput and the DumpOutput that takes a stream
// rely on this order.
void VekExtrapolSurfaces::WriteOutput(VekOzmStream& stream) {
  VekOzmOperator::WriteOutput(stream);
  for (int i = 0; i < 2; ++i) stream.WriteSurLimits(results_[i], surfaces_[i], "");
}

// Returns 1 when the recorded limits agree with the results, and 0 when they differ, a surface is
// missing or the base class refuses. The loop goes on after a difference, so both limits are
// always taken from the stream.
uchar VekExtrapolSurfaces::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  if (!VekOzmOperator::ValidateOutput(stream, out, version)) return 0;
  if (!surfaces_[0] || !surfaces_[1]) return VekOzmnull(), 0;
  bool isSame = true;
  for (int i = 0; i < 2; ++i) {
    const VekSurLimits recorded =
        VekGeoQBRScaleManager::ReadSurLimits(VekGeoQBRScaleManager::GetScaleManager(this), stream, surfaces_[i]);
    const double epsilon = GetModelTolerance().Epsg();
    // Limits agree when both are empty or when each contains the other within epsilon. One test is
    // not enough: 0 to 12 contains 0 to 10, but not the reverse.
    isSame &= recorded.IsEmpty() == results_[i].IsEmpty() &&
              (recorded.IsEmpty() ||
               (recorded.IsContaining(results_[i], epsilon) && results_[i].IsContaining(recorded, epsilon)));
  }
  return isSame;
}

static void TellLimits(VekOzmOutput& out, const char* label, const VekSurLimits& limits) {
  double u0, v0, u1, v1;
  // The extremities come as low u, low v, high u, high v, not in pairs per direction.
  limits.GetExtremities(u0, v0, u1, v1);
  out << label << "UMin = " << u0 << " ; VMin = " << v0 << " ; UMax = " << u1 << " ; VMax = " << v1 << "\n";
}

// Shows the input limits; the results are left to DumpOutput.
void VekExtrapolSurfaces::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  const char* const names[] = {"first", "second"};
  const char* const labels[] = {"Limits of First Surface :", "Limits of Second Surface :"};
  for (int i = 0; i < 2; ++i) {
    out << "Geometric Representation of " << names[i] << " surface : " << VekGeoOpDebug::StringForID(surfaces_[i])
        << "\n";
    TellLimits(out, labels[i], limits_[i]);
  }
}

// Shared by both forms of DumpOutput, so that present and recorded results print alike and can be
// compared as text.
constexpr const char* kResultLabels[] = {"Result limits of First Surface : ", "Result limits of Second Surface : "};
void VekExtrapolSurfaces::DumpOutput(VekOzmOutput& out) {
  for (int i = 0; i < 2; ++i) TellLimits(out, kResultLabels[i], results_[i]);
}
// Prints the limits found in the record and leaves results_ untouched.
void VekExtrapolSurfaces::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  for (int i = 0; i < 2; ++i) {
    const VekSurLimits recorded =
        VekGeoQBRScaleManager::ReadSurLimits(VekGeoQBRScaleManager::GetScaleManager(this), stream, surfaces_[i]);
    TellLimits(out, kResultLabels[i], recorded);
  }
}
VekOzmOperator::VekCheckDiagnostic VekExtrapolSurfaces::CheckOutput(VekOzmOutput& out) {
  return VekCheckNotImplemented(out);
}
