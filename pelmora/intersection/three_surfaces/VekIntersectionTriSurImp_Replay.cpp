// Record, replay and dumps of the points common to three surfaces.

#include "VekCartesianPoint.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIntersectionTriSurImp.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

VekOzmOperator::VekCheckDiagnostic VekIntersectionTriSurImp::CheckOutput(VekOzmOutput& out) {
  return VekCheckNotImplemented(out);
}

void VekIntersectionTriSurImp::Dump(VekOzmOutput& out) {
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
  for (int i = 0; i < 3; ++i)
    out << "Surface- " << i << ": " << VekGeoOpDebug::StringForID(surfaces_[i])
        << "\n  limits: " << VekGeoOpDebug::StringFromSurLimits(limits_[i]) << "\n";
}

// The order is a contract with VekLoadVekIntersectionTriSur: the three surfaces, their limits,
// then the configuration.
void VekIntersectionTriSurImp::WriteInput(VekOzmStream& stream) {
  VekGeometry* geometry[3] = {surfaces_[0], surfaces_[1], surfaces_[2]};
  stream.WriteGeometryZ9(geometry, 3);
  for (int i = 0; i < 3; ++i) stream.WriteSurLimits(limits_[i], surfaces_[i]);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

// Rebuilds an operator from what WriteInput wrote, reading in the same order. Missing geometry, or
// an object that is not a surface, gives a null result before any limits are read.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionTriSur(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "", "VekIntersectionTriSur", 3);
  if (!input.geometry) return nullptr;
  VekSurface* surfaces[3];
  for (int i = 0; i < 3; ++i) {
    if (VekReportIf(!input.all[i]->IsATypeOf(VekSurface::kType))) return nullptr;
    surfaces[i] = VekReadAs<VekSurface>(input.all[i]);
  }
  VekSurLimits limits[3];
  for (int i = 0; i < 3; ++i) {
    ScaleManager::ReadSurLimits(input.scale.get(), stream, surfaces[i], limits[i]);
    // Done before the operator is made, because its constructor takes its first limits from the
    // surfaces.
    if (!limits[i].IsEmpty()) surfaces[i]->SetLimits(limits[i]);
  }
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // Unrun, since the recorded limits are still to be set below.
  std::unique_ptr<VekIntersectionTriSur> op(
      VekCreateIntersectionTriSur(input.factory, configuration, surfaces[0], surfaces[1], surfaces[2], VekSkillUnrun));
  if (!op) return nullptr;
  op->SetLimits(&limits[0], &limits[1], &limits[2]);
  // Ownership of the operator passes to the input helper here.
  return input.HandOver(std::move(op));
}
// The constructor of this static object receives the loader under the operator's name during
// static initialization.
static const VekReplayLoader loader("VekIntersectionTriSur", &VekLoadVekIntersectionTriSur, 1);

// Writes the number of points, then three surface parameters for each, then all the points as one
// block. Read depends on this order. The walk uses the operator's own cursor, so a caller's
// position in the results is lost.
void VekIntersectionTriSurImp::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfPoints());
  std::vector<VekGeometry*> points;
  for (BeginningPoint(); NextPoint();) {
    // These points are made in the factory for the stream alone and are removed at the end, after
    // the block has been written.
    points.push_back(GetCartesianPoint());
    if (!points.back()) VekOzmnull();
    const Solution& solution = GetCurrent("WriteOutput");
    for (size_t i = 0; i < 3; ++i) stream.WriteSurParam(solution[i], surfaces_[i]);
  }
  stream.WriteGeometryZ9(points.data(), static_cast<int>(points.size()));
  // Puts the cursor back before the first point, so the results can be walked again.
  BeginningPoint();
  for (VekGeometry* point : points) GetFactory()->Remove(point);
}

namespace {

// Holds one set of results, recorded or current, in a form that Tell can print. Equal indices in
// params and points belong to the same solution.
struct Record {
  std::vector<std::array<VekSurParam, 3>> params;
  std::vector<VekMathPoint> points;
  bool isWhole = true;  // every point is there
};

// Reads back what WriteOutput wrote. For two points that is the number 2, six surface parameters
// and a block of two geometries. A count of zero gives an empty record that is still whole.
Record Read(VekOzmStream& stream, VekSurface* const surfaces[3], ScaleManager* scale) {
  Record record;
  const int n = stream.Read<int>();
  for (int k = 0; k < n; ++k) {
    record.params.emplace_back();
    for (size_t i = 0; i < 3; ++i) ScaleManager::ReadSurParam(scale, stream, surfaces[i], record.params.back()[i]);
  }
  std::vector<VekGeometry*> points(record.params.size());
  stream.ReadGeometryZ9(points.data(), static_cast<int>(points.size()));
  for (const VekGeometry* point : points) {
    const bool isPoint = point && point->IsATypeOf(VekCartesianPoint::kType);
    if (!isPoint) VekOzmnull(), record.isWhole = false;
    // A default point takes the place of one that is missing or of another type, so that points
    // keeps the length and order of params.
    record.points.push_back(isPoint ? static_cast<const VekCartesianPoint*>(point)->GetMathPoint() : VekMathPoint());
    // Without a scale manager the coordinates stay as read.
    if (scale) scale->ScalePoint(record.points.back());
  }
  return record;
}

void Tell(VekOzmOutput& out, const Record& record) {
  out << "Number of Solution Points : " << static_cast<int>(record.params.size()) << "\n";
  for (size_t k = 0; k < record.params.size(); ++k) {
    // Needs as many points as parameter sets, which both callers provide. Solutions are numbered
    // from 0 in the text, surfaces from 1.
    const VekMathPoint& p = record.points[k];
    out << "Cartesian Point Solution : " << static_cast<int>(k) << "--> X = " << p[0] << " Y = " << p[1]
        << " Z = " << p[2] << "\nSurface Parameters : \n";
    for (size_t i = 0; i < 3; ++i)
      out << "Surface " << static_cast<int>(i + 1) << " : U = " << record.params[k][i].GetParamU()
          << " V = " << record.params[k][i].GetParamV() << "\n";
  }
}

}  // namespace

// Evaluates the points on the first surface directly, so neither the factory nor the cursor is
// touched.
void VekIntersectionTriSurImp::DumpOutput(VekOzmOutput& out) {
  Record record;
  for (const Solution& solution : solutions_)
    record.params.push_back(solution), record.points.push_back(surfaces_[0]->EvalPoint(solution[0]));
  Tell(out, record);
}

// Prints the results recorded in the stream, not those the operator holds; its surfaces serve to
// read the parameters.
void VekIntersectionTriSurImp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  Tell(out, Read(stream, surfaces_, ScaleManager::GetScaleManager(this)));
}

// Compares the recorded results with the current ones, index by index, so the same points in
// another order do not match. Different counts end the comparison at once, because the loop below
// needs a partner for each solution.
uchar VekIntersectionTriSurImp::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const Record record = Read(stream, surfaces_, ScaleManager::GetScaleManager(this));
  if (record.params.size() != solutions_.size()) {
    out << "Solution Number of Points not matching --> KO !!!\n";
    return 0;
  }
  out << "Solution Number of Points are matching --> OK !!!\n";
  // An incomplete record contains default points, which say nothing about the recorded result.
  if (!record.isWhole) return 0;
  const double epsilon = GetModelTolerance().Epsg();  // other machines round otherwise
  bool pointsMatch = true, paramsMatch = true;
  for (size_t k = 0; k < solutions_.size(); ++k) {
    const VekMathPoint point = surfaces_[0]->EvalPoint(solutions_[k][0]);
    // Points are compared by their distance in space against the resolution, parameters by their
    // own distance against epsilon.
    pointsMatch = pointsMatch && (point - record.points[k]).Norm() < resolution_;
    for (size_t i = 0; i < 3; ++i)
      paramsMatch = paramsMatch && solutions_[k][i].DistanceTo(record.params[k][i]) <= epsilon;
  }
  out << (pointsMatch ? "Solution Points are matching --> OK !!!\n" : "Solution Points are not matching --> KO !!!\n")
      << (paramsMatch ? "Solution Surface Parameters are matching --> OK !!!\n"
                      : "Solution Surface Parameters are not matching --> KO !!!\n");
  return paramsMatch;
}
