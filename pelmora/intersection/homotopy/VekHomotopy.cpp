#include "pelmora/intersection/VekHomotopy.h"

#include <cmath>

#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"

VekExtOzmReplay* VekHomotopy::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
}

void VekHomotopy::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetDiagnostic());
  stream.WriteDouble(GetReachedRatio());
  for (const double param : GetPlace()) stream.WriteDouble(param);
}

static void Tell(VekOzmOutput& out, int diagnostic, double ratio, const std::vector<double>& place) {
  out << (diagnostic ? "Followed to the end" : "Followed to the ratio ");
  if (!diagnostic) out << ratio;
  out << "; parameters :";
  for (const double param : place) out << " " << param;
  out << "\n";
}

void VekHomotopy::DumpOutput(VekOzmOutput& out) { Tell(out, GetDiagnostic(), GetReachedRatio(), GetPlace()); }

void VekHomotopy::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int diagnostic;
  double ratio;
  std::vector<double> place = GetPlace();
  stream.ReadLong(diagnostic), stream.ReadDouble(ratio);
  for (double& param : place)
    VekGeoQBRScaleManager::ReadDouble(VekGeoQBRScaleManager::GetScaleManager(this), stream, 1, param);
  Tell(out, diagnostic, ratio, place);
}

uchar VekHomotopy::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int diagnostic;
  double ratio;
  stream.ReadLong(diagnostic), stream.ReadDouble(ratio);
  bool agrees = diagnostic == GetDiagnostic() && std::fabs(ratio - GetReachedRatio()) <= 0.01;
  const double resolution = GetFactory() ? GetFactory()->GetResolution() : VekGetDefaultTolerance().Resolution();
  for (const double own : GetPlace()) {
    double param;
    VekGeoQBRScaleManager::ReadDouble(VekGeoQBRScaleManager::GetScaleManager(this), stream, 1, param);
    agrees = agrees && (!diagnostic || std::fabs(param - own) <= resolution);
  }
  if (!agrees) out << "The points reached are different.\n";
  return agrees;
}
