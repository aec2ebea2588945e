#include "VekBendRecord.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "pelmora/curve_tools/VekBendSolver.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

const VekString* VekBendSolver::GetOperatorId() {
  static const VekString id("VekBendSolver");
  return &id;
}
VekExtOzmReplay* VekBendSolver::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
}

void VekBendSolver::Dump(VekOzmOutput& out) {
  VekBendRecord{GetFactory(), configuration_.Get(), nullptr, {start_, end_}, {startDirection_, endDirection_}, radius_}
      .Tell(out);
}
void VekBendSolver::WriteInput(VekOzmStream& stream) {
  VekBendRecord{GetFactory(), configuration_.Get(), nullptr, {start_, end_}, {startDirection_, endDirection_}, radius_}
      .Write(stream);
}

void VekBendSolver::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(diagnostic_);
  stream.WriteLong(explicitCase_);
  stream.WriteLong(GetResultSize());
  VekBendRecord::WriteCurves(stream, configuration_.Get(), GetFactory(), results_);
}

uchar VekBendSolver::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  for (const int own : {diagnostic_, explicitCase_, GetResultSize()}) {
    int recorded = 0;
    stream.ReadLong(recorded);
    if (recorded != own) return 0;
  }
  return VekBendRecord::AreCurvesValid(stream, out, this, results_);
}

static void TellOutcome(VekOzmOutput& out, int diagnostic, int explicitCase, int count) {
  if (diagnostic == 0 && count) out << " - Bend succeeded - \n   -  Number of sub-elements: " << count << "\n";
  if (diagnostic > 0) out << "*** Bend failure with diagnostic : " << VekBendRecord::NameOf(diagnostic) << " *** \n";
  if (explicitCase >= 1) out << " - An explicit solution of type " << explicitCase << " has been found. \n";
}

void VekBendSolver::DumpOutput(VekOzmOutput& out) { TellOutcome(out, diagnostic_, explicitCase_, GetResultSize()); }

void VekBendSolver::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int diagnostic = 0, explicitCase = 0, count = 0;
  stream.ReadLong(diagnostic), stream.ReadLong(explicitCase), stream.ReadLong(count);
  TellOutcome(out, diagnostic, explicitCase, count);
  if (count) VekBendRecord::TellCurves(stream, out, count, "   Sub-element[ ");
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekBendSolver(VekOzmStream& stream, short, short) {
  VekBendRecord input;
  if (!input.Read(stream)) return nullptr;
  double values[4][3];
  for (int i = 0; i < 2; ++i)
    input.points[size_t(i)].GetCoord(values[2 * i]), input.directions[size_t(i)].GetCoord(values[2 * i + 1]);
  auto op = std::make_unique<VekBendSolver>(input.factory, input.configuration, values[0], values[1], values[2],
                                            values[3], input.radius);
  VekGeoQBRScaleManager::SetScaleManager(op.get(), input.scale);
  return op.release();
}
static const VekReplayLoader loader("VekBendSolver", &VekLoadVekBendSolver);
