#include "pelmora/blend/VekSurTo2DGlobalPlanarMapping.h"

#include "VekOzmStream.h"
#include "VekSurTo2DPlanarMapping.h"
#include "pelmora/factories/BlendFactories.h"

VekSurTo2DMapping* VekSurTo2DGlobalPlanarMapping::CreateLocalMapping(VekSurface* surface, const double&,
                                                                     const VekSurLimits& limits) const {
  return new VekSurTo2DPlanarMapping(GetFactory(), surface, &limits, axis_);
}

void VekSurTo2DGlobalPlanarMapping::Write(VekOzmStream& stream) const {
  const VekMathVector directions[3] = {axis_.GetFirstDirection(), axis_.GetSecondDirection(),
                                       axis_.GetThirdDirection()};
  stream.WritePoint(axis_.GetOrigin(), "Axis");
  stream.WriteVector(directions, 3);
  stream.WriteConfig(GetSoftwareConfiguration());
}

VekSurTo2DGlobalPlanarMapping* VekSurTo2DGlobalPlanarMapping::Read(VekOzmStream& stream, VekGeoFactory* factory) {
  VekMathPoint origin;
  VekMathVector directions[3];
  stream.ReadPoint(origin, "Axis");
  stream.ReadVector(directions, 3);
  VekSoftwareConfiguration* const configuration = VekCreateSoftwareConfiguration();
  stream.ReadConfig(configuration);
  auto* const mapping = new VekSurTo2DGlobalPlanarMapping(
      factory, configuration, VekMathAxis(origin, directions[0], directions[1], directions[2]));
  VekSoftwareConfigurationRelease(configuration, nullptr);
  return mapping;
}

VekSurTo2DGlobalPlanarMapping* VekCreatePlanarMapping(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekMathAxis& axis) {
  return new VekSurTo2DGlobalPlanarMapping(factory, configuration, axis);
}
VekSurTo2DGlobalPlanarMapping* CreatePlanarMapping(VekGeoFactory* factory, const VekMathAxis& axis) {
  return VekCreatePlanarMapping(factory, nullptr, axis);
}
void RemoveMapping(VekSurTo2DGlobalPlanarMapping*& mapping) { delete mapping, mapping = nullptr; }
