/*
 * Sets up a blend with the point as support 0 and the surface, with its side, as support 1, and
 * rebuilds the same operator from a record; the blending itself is left to the base class.
 */
#include "VekConnectPtSurCx2.h"

#include "VekBlendKind.h"
#include "VekConnectInput.h"
#include "VekIdOf.h"
#include "pelmora/framework/VekReplayLoader.h"

VekConnectPtSurCx2::VekConnectPtSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPoint* point,
                                       VekSurface* surface, int side, VekIPGMConnectTool* tool)
    : VekConnectCx2(factory, configuration, tool, VekBlendSupports::PointSurface) {
  supports_[0].point = point;
  supports_[1].SetSurface(surface, side);
  LockSupports();
}

VekConnectPtSurCx2::~VekConnectPtSurCx2() { ForgetResults(); }

const VekString* VekConnectPtSurCx2::GetOperatorId() { return VekIdOf<"VekConnectPtSur">(); }

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectPtSur(VekOzmStream& stream, short, short version) {
  VekConnectInput input;
  // The order of the supports must be the one the constructor uses, point before surface. Any
  // other record gives null before a driver is made.
  if (!input.Read(stream) || input.count != 2 || !input.supports[0].point || !input.supports[1].surface) return nullptr;
  auto driver =
      std::make_unique<VekConnectPtSurCx2>(input.factory, input.configuration, input.supports[0].point,
                                           input.supports[1].surface, input.supports[1].orientation, input.tool);
  // The indices lie behind the input in the stream, so they are read last.
  driver->TakeInput(input);
  driver->ReadSupportIndices(stream, version);
  return driver.release();
}
static const VekReplayLoader loader("VekConnectPtSur", &VekLoadVekConnectPtSur);
