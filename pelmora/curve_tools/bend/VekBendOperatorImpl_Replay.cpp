#include "VekBendOperatorImpl.h"
#include "VekExtOzmReplay.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

const VekString* VekBendOperatorImpl::GetOperatorId() {
  static const VekString id("VekBendOperatorImpl");
  return &id;
}
VekExtOzmReplay* VekBendOperatorImpl::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
}

VekBendRecord VekBendOperatorImpl::GetInput() const {
  VekBendRecord input{GetFactory(), configuration_.Get(), nullptr, {}, {}, radius_};
  if (!HasPoints()) {
    VekOzmnull();
    return input;
  }
  for (int i = 0; i < points_->GetNumberOfPoints(); ++i) {
    double point[3], direction[3];
    points_->GetPointWithVector(i, point, direction);
    input.points.emplace_back(point), input.directions.emplace_back(direction);
  }
  return input;
}
std::vector<VekBendResult*> VekBendOperatorImpl::GetPieces() const {
  std::vector<VekBendResult*> pieces;
  for (const auto& result : results_) pieces.push_back(result.get());
  return pieces;
}

void VekBendOperatorImpl::Dump(VekOzmOutput& out) { GetInput().Tell(out); }
void VekBendOperatorImpl::WriteInput(VekOzmStream& stream) { GetInput().Write(stream); }

void VekBendOperatorImpl::WriteOutput(VekOzmStream& stream) {
  for (const int value : {status_, failure_, diagnostic_, GetNumberOfCurves()}) stream.WriteLong(value);
  VekBendRecord::WriteCurves(stream, configuration_.Get(), GetFactory(), GetPieces());
}
uchar VekBendOperatorImpl::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  for (const int own : {status_, failure_, diagnostic_, GetNumberOfCurves()}) {
    int recorded = 0;
    stream.ReadLong(recorded);
    if (recorded != own) return 0;
  }
  return VekBendRecord::AreCurvesValid(stream, out, this, GetPieces());
}

static void TellOutcome(VekOzmOutput& out, int status, int failure, int diagnostic, int count) {
  if (status == 1 && count) out << " - Bend operator succeeded - \n   -  Number of curves computed: " << count << "\n";
  if (status == 0 && failure >= 0)
    out << "*** Bend operator failed at (point,vector) of index " << failure
        << " , with diagnostic : " << VekBendRecord::NameOf(diagnostic) << " *** \n";
}
void VekBendOperatorImpl::DumpOutput(VekOzmOutput& out) {
  TellOutcome(out, status_, failure_, diagnostic_, GetNumberOfCurves());
}
void VekBendOperatorImpl::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int status = 0, failure = 0, diagnostic = 0, count = 0;
  stream.ReadLong(status), stream.ReadLong(failure), stream.ReadLong(diagnostic), stream.ReadLong(count);
  TellOutcome(out, status, failure, diagnostic, count);
  if (count) VekBendRecord::TellCurves(stream, out, count, "   Sub-curve[ ");
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekBendOperatorImpl(VekOzmStream& stream, short, short) {
  VekBendRecord input;
  if (!input.Read(stream)) return nullptr;
  auto* points = new VekMathSetOfPointsNDWithVectors(3, static_cast<int>(input.points.size()));
  stream.GetReplayContext()->AddToolsToDelete(points);
  for (size_t i = 0; i < input.points.size(); ++i) {
    double point[3], direction[3];
    input.points[i].GetCoord(point), input.directions[i].GetCoord(direction);
    points->AddPointWithVector(point, direction);
  }
  VekBendOperator* op = VekCreateBendOperator(input.factory, input.configuration, points, input.radius);
  VekGeoQBRScaleManager::SetScaleManager(op, input.scale);
  return op;
}
static const VekReplayLoader loader("VekBendOperatorImpl", &VekLoadVekBendOperatorImpl);
