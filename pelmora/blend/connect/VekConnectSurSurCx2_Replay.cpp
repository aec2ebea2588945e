#include "VekConnectInput.h"
#include "VekConnectSurSurCx2.h"
#include "VekEdgeCurve.h"
#include "VekOzmStream.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

void VekConnectSurSurCx2::AddInputGeometry(VekGeometryPack& pack) const {
  if (commonEdge_) pack.AddCurve(commonEdge_);
}

void VekConnectSurSurCx2::WriteInputData(VekOzmStream& stream) const {
  stream.WriteBoolean(commonEdge_ != nullptr);
  if (commonEdge_) stream.WriteCrvParam(onCommonEdge_, commonEdge_);
  stream.WriteBoolean(relaxDomain_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectSurSur(VekOzmStream& stream, short, short) {
  VekConnectInput input;
  if (!input.Read(stream) || input.count != 2 || !input.supports[0].surface || !input.supports[1].surface)
    return nullptr;
  auto driver = std::make_unique<VekConnectSurSurCx2>(input.factory, input.configuration, input.supports[0].surface,
                                                      input.supports[0].orientation, input.supports[1].surface,
                                                      input.supports[1].orientation, input.tool);
  driver->TakeInput(input);
  uchar flag;
  stream.ReadBoolean(flag);
  if (flag) {
    VekCurve* const edge = input.pack.GetCurve();
    VekCrvParam middle;
    VekGeoQBRScaleManager::ReadCrvParam(input.scale, stream, edge, middle);
    driver->SetCommonCurve(edge, &middle, nullptr);
  }
  stream.ReadBoolean(flag);
  driver->SetRelaxDomainForInits(flag != 0);
  return driver.release();
}
static const VekReplayLoader loader("VekConnectSurSur", &VekLoadVekConnectSurSur);
