#include "VekBendRecord.h"

#include <bit>

#include "VekCartesianPoint.h"
#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "pelmora/curve_tools/VekBendResult.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"

void VekBendRecord::Write(VekOzmStream& stream) const {
  VekExtOzmReplay::StreamConfig(configuration, stream);
  VekGeometryPack pack(configuration, factory);
  std::vector<VekCartesianPoint*> made;
  for (const VekMathPoint& point : points)
    made.push_back(factory->CreateCartesianPoint(point)), pack.AddPoint(made.back());
  pack.Stream(stream);
  for (VekCartesianPoint* point : made) factory->Remove(point);
  for (const VekMathVector& direction : directions)
    for (int i = 0; i < 3; ++i) stream.WriteDouble(direction[i]);
  stream.WriteDouble(radius);
}

bool VekBendRecord::Read(VekOzmStream& stream) {
  VekExtOzmReplay::UnStreamConfig(stream, configuration);
  VekGeometryPack pack(configuration, nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleInput);
  const int count = pack.GetNumberOfPoints();
  if (count < 2) {
    VekOzmnull();
    return false;
  }
  factory = pack.GetFactory();
  scale = VekGeoQBRScaleManager::KeepForReplay(pack.GetScaleManager(1), factory);
  for (int i = 0; i < count; ++i) {
    VekMathPoint point;
    pack.GetPoint()->GetCoord(point);
    points.push_back(point);
  }
  for (int i = 0; i < count; ++i) {
    VekMathVector direction;
    for (int k = 0; k < 3; ++k) stream.ReadDouble(direction[k]);
    directions.push_back(direction);
  }
  VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, radius);
  return true;
}

void VekBendRecord::Tell(VekOzmOutput& out) const {
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration, " ") << "\n";
  for (size_t i = 0; i < points.size(); ++i) {
    const VekMathPoint& p = points[i];
    const VekMathVector& d = directions[i];
    const int index = static_cast<int>(i);
    out << "\n Passing point: O[ " << index << " ] = (  x = " << p.GetX() << " ,  y = " << p.GetY()
        << " ,  z = " << p.GetZ() << " ). \n Direction    : V[ " << index << " ] = ( dx = " << d[0]
        << " , dy = " << d[1] << " , dz = " << d[2] << " ). \n\n";
  }
  out << " Minimum Bend Radius: Radius = " << radius << "\n\n";
}

const char* VekBendRecord::NameOf(int diagnostic) {
  static const char* const names[] = {" VekBendUndefined ",   " VekBendInvalidInput ", " VekBendSolverFailure ",
                                      " VekBendNoSolution1 ", " VekBendNoSolution2 ",  " VekBendNoSolution3 "};
  const int rank = diagnostic > 0 ? std::bit_width(static_cast<unsigned>(diagnostic)) : 0;
  return names[rank <= 5 ? rank : 0];
}

static void AddCurves(VekGeometryPack& pack, const std::vector<VekBendResult*>& results) {
  for (VekBendResult* result : results)
    if (VekCurve* curve = result->GetCurve()) pack.AddCurve(curve, curve->GetLimits());
}

void VekBendRecord::WriteCurves(VekOzmStream& stream, VekSoftwareConfiguration* configuration, VekGeoFactory* factory,
                                const std::vector<VekBendResult*>& results) {
  if (results.empty()) return;
  VekGeometryPack pack(configuration, factory);
  AddCurves(pack, results);
  pack.Stream(stream);
}

bool VekBendRecord::AreCurvesValid(VekOzmStream& stream, VekOzmOutput& out, const VekOzmOperator* op,
                                   const std::vector<VekBendResult*>& results) {
  if (results.empty()) return true;
  VekSoftwareConfiguration* const configuration = op->GetSoftwareConfiguration();
  VekGeometryPack recorded(configuration, nullptr), current(configuration, op->GetFactory());
  recorded.UnStream(stream, static_cast<VekBoolean>(VekGeoQBRScaleManager::GetScaleManager(op) != nullptr));
  AddCurves(current, results);
  return current.Compare(&recorded, &out) == VekOzmOperator::VekCheckOK;
}

void VekBendRecord::TellCurves(VekOzmStream& stream, VekOzmOutput& out, int count, const char* what) {
  VekGeometryPack pack(nullptr, nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleNone);
  if (pack.GetNumberOfCurves() != count) return;
  for (int i = 0; i < count; ++i) out << what << i << " ] is of type " << pack.GetCurve()->IsA() << "\n";
}
