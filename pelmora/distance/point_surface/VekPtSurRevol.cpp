#include "pelmora/distance/VekPtSurRevol.h"

#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekMathAxis.h"
#include "VekOzmStream.h"
#include "VekPtSurRecord.h"
#include "VekRevolutionSurface.h"
#include "VekTimerOf.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

VekPtSurRevol::VekPtSurRevol(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                             const VekSurface* surface)
    : VekPtSurSwept(factory, configuration, point, surface) {}

void VekPtSurRevol::ReadProfile() {
  if (!basicSurface_ || !basicSurface_->IsATypeOf(VekRevolutionSurface::kType)) return;
  const auto* revolution = static_cast<const VekRevolutionSurface*>(basicSurface_);
  const VekMathAxis axis = revolution->GetAxis();
  SetProfile(revolution->GetProfile(), axis, true);
}

const VekString* VekPtSurRevol::GetOperatorId() { return VekIdOf<"VekPtSurRevol">(); }
VekGeoOpTimer* VekPtSurRevol::GetTimer() { return VekTimerOf<"VekPtSurRevol">(); }

// --- Record

VekExtOzmReplay* VekPtSurRevol::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, kPtSurRecordVersion);
}

void VekPtSurRevol::WriteInput(VekOzmStream& stream) {
  short level, version;
  GetStreamVersions(level, version);
  stream.WriteShort(level);
  stream.WriteShort(version);
  VekPtSur::WriteInput(stream);
}

void VekPtSurRevol::WriteOutput(VekOzmStream& stream) {
  short level, version;
  GetStreamVersions(level, version);
  stream.WriteShort(version);
  VekPtSur::WriteOutput(stream);
}

void VekPtSurRevol::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  VekPtSur::DumpOutput(stream, out, VekReadPtSurVersion(stream, version), nullptr);
}

bool VekPtSurRevol::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version, VekGeoQBRScaleManager* scale) {
  return VekPtSur::ValidateOutput(stream, out, VekReadPtSurVersion(stream, version), scale);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekPtSurRevol(VekOzmStream& stream, short, short version) {
  return VekLoadPtSurSolver(stream, version, [](const VekPtSur::CommonInput& input) {
    return new VekPtSurRevol(input.Factory, input.Configuration, input.Point, input.Surface);
  });
}
static const VekReplayLoader loader("VekPtSurRevol", &VekLoadVekPtSurRevol);
