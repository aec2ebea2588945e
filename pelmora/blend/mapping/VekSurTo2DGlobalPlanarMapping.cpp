/*
 * Keeps an axis system, creates planar mappings from it for given surfaces, and saves and restores
 * it. Write nests a header of its own inside the one that the base class's Stream has opened. The
 * reader must take the fields in the order in which Write puts them: version, origin, three
 * directions and, if the version says so, a configuration.
 */
#include "pelmora/blend/VekSurTo2DGlobalPlanarMapping.h"

#include "VekFactoryTools.h"
#include "VekOzmStream.h"
#include "VekSurTo2DPlanarMapping.h"
#include "pelmora/factories/BlendFactories.h"

VEK_CLASS_RECORD(VekSurTo2DGlobalPlanarMapping, VekSurTo2DGlobalMapping)

VekSurTo2DMapping* VekSurTo2DGlobalPlanarMapping::CreateLocalMapping(VekSurface* surface, const double&,
                                                                     const VekSurLimits& limits) const {
  return new VekSurTo2DPlanarMapping(GetFactory(), VekGivenOrNull(surface), &limits, axis_);
}

// Since the second version a configuration follows the axis system.
enum Version : short { kAxisAlone = 1, kWithConfiguration = 2 };

void VekSurTo2DGlobalPlanarMapping::Write(VekOzmStream& stream) const {
  VekSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const VekMathVector directions[3] = {axis_.GetFirstDirection(), axis_.GetSecondDirection(),
                                       axis_.GetThirdDirection()};
  stream.OpenWriteStreamHeader(1, "");
  // The version doubles as a flag: without a configuration it is 1 and nothing follows the
  // directions, with one it is 2. The number given to the header stays 1 either way.
  stream.WriteShort(configuration ? kWithConfiguration : kAxisAlone, "iVersion");
  stream.WritePoint(axis_.GetOrigin(), "Axis");
  stream.WriteVector(directions, 3);
  if (configuration) stream.WriteConfig(configuration);
  stream.CloseWriteStreamHeader();
}

void VekReadSurTo2DGlobalPlannarMapping(VekOzmStream& stream, VekGeoFactory* factory,
                                        VekSurTo2DGlobalMapping*& result) {
  result = nullptr;
  stream.OpenReadStreamHeader(1, "");
  const short version = stream.Read<short>();
  // Any other version leaves the result null, and the header is still closed below.
  if (version == kAxisAlone || version == kWithConfiguration) {
    VekMathPoint origin;
    VekMathVector directions[3];
    stream.ReadPoint(origin, "Axis");
    stream.ReadVector(directions, 3);
    VekSoftwareConfiguration* configuration = nullptr;
    // The assignment inside the argument lets one pointer serve both ReadConfig, which fills the
    // new object, and the constructor below. For version 1 it stays null.
    if (version == kWithConfiguration) stream.ReadConfig(configuration = VekCreateSoftwareConfiguration());
    result = new VekSurTo2DGlobalPlanarMapping(factory, configuration,
                                               VekMathAxis(origin, directions[0], directions[1], directions[2]));
    // The reader gives up its own hold only after the mapping has been constructed with the
    // configuration.
    if (configuration) VekSoftwareConfigurationRelease(configuration, nullptr);
  }
  stream.CloseReadStreamHeader();
}

VekSurTo2DGlobalPlanarMapping* VekCreatePlanarMapping(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekMathAxis& axis) {
  return new VekSurTo2DGlobalPlanarMapping(factory, configuration, axis);
}
VekSurTo2DGlobalPlanarMapping* CreatePlanarMapping(VekGeoFactory* factory, const VekMathAxis& axis) {
  return VekCreatePlanarMapping(factory, nullptr, axis);
}
void RemoveMapping(VekSurTo2DGlobalPlanarMapping*& mapping) { delete mapping, mapping = nullptr; }
