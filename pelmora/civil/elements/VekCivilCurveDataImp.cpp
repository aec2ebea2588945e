/*
 * Compares, dumps, writes and reads the data of a civil curve through its base class. Stream puts
 * a version and the class name before the data, and UnStream chooses by that name which class to
 * create. The caller receives a new object.
 */
#include "pelmora/civil/VekCivilCurveDataImp.h"

#include <cstring>
#include <memory>

#include "VekCivilElementVersion.h"
#include "VekCivilHorizCurveDataImp.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "pelmora/civil/VekCivilPlainData.h"

int VekCivilCurveDataImp::IsAKindOf(const char* name) const {
  return (name && std::strcmp(name, "VekCivilCurveDataImp") == 0) || VekCivilCurveData::IsAKindOf(name);
}

bool VekCivilCurveDataImp::Compare(const VekCivilCurveDataImp* other, VekOzmOutput* out) const {
  // The class names are compared first, so CompareInt meets an object of the same class.
  return other && std::strcmp(IsA(), other->IsA()) == 0 && CompareInt(*other, out);
}

void VekCivilCurveDataImp::Dump(const VekCivilCurveDataImp* data, VekOzmOutput& out) {
  if (!data) {
    out << "Civil curve data is NULL\n";
    return;
  }
  out << "Civil curve data is: " << data->IsA() << "\n";
  data->DumpData(out);
}

void VekCivilCurveDataImp::Stream(const VekCivilCurveDataImp* data, VekOzmStream& stream) {
  // Null writes nothing, so UnStream may be called only where data was written.
  if (!data) return;
  stream.WriteLong(VekCivilElementVersion::kNewest);
  stream.WriteString(data->IsA());
  data->StreamProtected(stream);
}

VekCivilCurveDataImp* VekCivilCurveDataImp::UnStream(VekOzmStream& stream, VekSoftwareConfiguration* configuration,
                                                     const VekTolerance& tolerance,
                                                     VekGeoQBRScaleManager* scaleManager) {
  const int version = stream.Read<int>();
  const std::string name = stream.ReadText();
  if (name == "VekCivilCanonicCurveData") return new VekCivilCanonicCurveData(configuration, tolerance);
  if (name == "VekParabola2Data") return new VekParabola2Data(configuration, tolerance);
  if (name == "VekCatenaryData") return new VekCatenaryData(configuration, tolerance);
  // Other names are passed on with the version, which the three classes above do not need.
  return VekCivilHorizCurveDataImp::UnStream(stream, version, name.c_str(), {configuration, &tolerance, scaleManager});
}
