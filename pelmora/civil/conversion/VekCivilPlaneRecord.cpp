#include "VekCivilCurveMaker.h"
#include "pelmora/framework/VekRaiseInput.h"

VekCivilPlaneRecord::VekCivilPlaneRecord(VekOzmStream& stream, const char* operatorId) {
  VekExtOzmReplay::UnStreamConfig(stream, configuration);
  VekGeometryPack pack(configuration, nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleInput);
  if (pack.GetNumberOfSurfaces() != 1) VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, operatorId, "Surface");
  factory = pack.GetFactory();
  plane = pack.GetSurface();
  scale.reset(VekGeoQBRScaleManager::KeepForReplay(pack.GetScaleManager(1), factory));
}
