#include "VekCurveAndSurfaceRecord.h"

#include "VekExtOzmReplay.h"
#include "VekReportIf.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"

bool VekCurveAndSurfaceRecord::Read(VekOzmStream& stream, bool hasConfiguration) {
  VekGeometryPack pack(nullptr, nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleInput);
  if (VekReportIf(pack.GetNumberOfCurves() != 1 || pack.GetNumberOfSurfaces() != 1)) return false;
  factory = pack.GetFactory();
  scale = VekGeoQBRScaleManager::KeepForReplay(pack.GetScaleManager(1), factory);
  curve = pack.GetCurve(onCurve);
  surface = pack.GetSurface(onSurface);
  if (hasConfiguration) VekExtOzmReplay::UnStreamConfig(stream, configuration);
  return true;
}
