// Record, replay and dumps of places moved together on two curves of a surface.

#include <memory>

#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekSpecialPCrvPCrvInitReconvOp.h"

using ScaleManager = VekGeoQBRScaleManager;

namespace {

// The record versions from which each flag is present. A new field needs the next number, a place
// at the end of WriteInput, and a matching version in the loader below.
constexpr short kWithSingular = 2, kWithRestriction = 3;

struct Record {
  int result = 0;
  VekCrvParam on[2];  // when the result is 0
};

// Reads in the order in which WriteOutput writes: the result first, and the two parameters only
// when it is 0. Each parameter is read together with its curve.
Record Read(VekOzmStream& stream, VekPCurve* const curves[2], ScaleManager* scale) {
  Record record;
  stream.ReadLong(record.result);
  for (int i = 0; i < 2 && record.result == 0; ++i) ScaleManager::ReadCrvParam(scale, stream, curves[i], record.on[i]);
  return record;
}

void Tell(VekOzmOutput& out, int result, const VekCrvParam on[2]) {
  out << "Operator result: " << result << "\n";
  for (int i = 0; i < 2 && result == 0; ++i)
    out << "Reconverged param on PCurve " << i << ": " << on[i].GetParam() << "\n";
}

}  // namespace

const VekString* VekSpecialPCrvPCrvInitReconvOp::GetOperatorId() { return VekIdOf<"VekSpecialPCrvPCrvInitReconvOp">(); }

// The order is a contract with the loading function below: count, curves, configuration, limits,
// places, flags. The flags stand last, so that older records simply end sooner.
void VekSpecialPCrvPCrvInitReconvOp::WriteInput(VekOzmStream& stream) {
  VekGeometry* curves[2] = {curves_[0], curves_[1]};
  stream.WriteLong(2);
  stream.WriteGeometryZ9(curves, 2);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  for (int i = 0; i < 2; ++i) stream.WriteCrvLimits(limits_[i], curves_[i]);
  for (int i = 0; i < 2; ++i) stream.WriteCrvParam(places_[i], curves_[i]);
  stream.WriteBoolean(isSingular_);
  stream.WriteBoolean(isRestricted_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekSpecialPCrvPCrvInitReconvOp(VekOzmStream& stream, short,
                                                                                short version) {
  // This is the count that WriteInput puts in front of the curves.
  const int count = stream.Read<int>();
  VekScaledInput input(stream, "", "VekSpecialPCrvPCrvInitReconvOp", count);
  if (!input.geometry) return nullptr;
  VekPCurve* curves[2] = {};
  // An entry of another type, or a list that is too short, leaves a null here, and the check that
  // follows then gives up the loading.
  for (size_t i = 0; i < 2 && i < input.all.size(); ++i)
    if (input.all[i]->IsATypeOf(VekPCurve::kType)) curves[i] = VekReadAs<VekPCurve>(input.all[i]);
  if (VekReportIf(!curves[0] || !curves[1])) return nullptr;
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekCrvLimits limits[2];
  VekCrvParam places[2];
  // Limits and places are read with reference to their curve, so the curves must have been
  // restored before.
  for (int i = 0; i < 2; ++i) ScaleManager::ReadCrvLimits(input.scale.get(), stream, curves[i], limits[i]);
  for (int i = 0; i < 2; ++i) ScaleManager::ReadCrvParam(input.scale.get(), stream, curves[i], places[i]);
  // Flags that a record is too old to contain stay 0. Version 2 brings isSingular but leaves
  // isRestricted off, and version 1 has neither.
  uchar isSingular = 0, isRestricted = 0;
  if (version >= kWithSingular) stream.ReadBoolean(isSingular);
  if (version >= kWithRestriction) stream.ReadBoolean(isRestricted);
  auto op = std::make_unique<VekSpecialPCrvPCrvInitReconvOp>(input.factory, configuration, curves[0], curves[1],
                                                             limits[0], limits[1], places[0], places[1]);
  // ForceSingular can only switch on, so it is called just when the flag is set; the other setter
  // takes the value itself.
  if (isSingular) op->ForceSingular();
  op->SetUseRestrictedProjectionDomain(isRestricted);
  return input.HandOver(std::move(op));
}
// As a static object it registers the loading function when the library is loaded. The last
// argument is the newest version, the one that WriteInput produces.
static const VekReplayLoader loader("VekSpecialPCrvPCrvInitReconvOp", &VekLoadVekSpecialPCrvPCrvInitReconvOp,
                                    kWithRestriction);

void VekSpecialPCrvPCrvInitReconvOp::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(result_);
  for (int i = 0; i < 2 && result_ == kFound; ++i) stream.WriteCrvParam(found_[i], curves_[i]);
}

// Returns 1 when the recorded and the new outcome agree. A different result fails at once;
// otherwise the points are compared and not the parameters, since a parameter may shift noticeably
// on a slow stretch of a curve while the point hardly moves.
uchar VekSpecialPCrvPCrvInitReconvOp::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  const Record record = Read(stream, curves_, ScaleManager::GetScaleManager(this));
  if (record.result != result_) return 0;
  const VekTolerance& tolerance = GetModelTolerance();
  // The distance is squared, so it is held against a product of two tolerances.
  for (int i = 0; i < 2 && result_ == kFound; ++i)
    if (curves_[i]->EvalPoint(record.on[i]).SquareDistanceTo(curves_[i]->EvalPoint(found_[i])) >
        tolerance.Epsg() * tolerance.Resolution())
      return 0;
  return 1;
}

// This only informs: it prints the gap before and, if there is a result, the gap after, and
// reports VekCheckOK whatever the numbers are.
VekOzmOperator::VekCheckDiagnostic VekSpecialPCrvPCrvInitReconvOp::CheckOutput(VekOzmOutput& out) {
  out << "Distance between the inits: " << EvalPlace(0).DistanceTo(EvalPlace(1)) << "\n";
  if (result_ == kFound)
    out << "Distance after reconvergence: "
        << curves_[0]->EvalPoint(found_[0]).DistanceTo(curves_[1]->EvalPoint(found_[1])) << "\n";
  return VekCheckOK;
}

void VekSpecialPCrvPCrvInitReconvOp::Dump(VekOzmOutput& out) {
  // The lines below read the surface from the first curve, so nothing is printed unless both
  // curves are there.
  if (!curves_[0] || !curves_[1]) return VekOzmnull();
  for (int i = 0; i < 2; ++i)
    out << "PCurve " << i << ": " << VekGeoOpDebug::StringForID(curves_[i]) << " with limits ( "
        << limits_[i].GetLowParam() << " , " << limits_[i].GetHighParam() << " )\n and init: " << places_[i].GetParam()
        << "\n";
  out << "Surface: " << VekGeoOpDebug::StringForID(curves_[0]->GetSurface())
      << "\nForceSingular: " << (isSingular_ ? "true" : "false")
      << "\nUseRestrictedProjectionDomain: " << (isRestricted_ ? "true" : "false") << "\nConfig: ";
  // The comma joins the line break and the dump into one statement, so that both belong to this
  // branch.
  if (configuration_.Get())
    out << "\n", VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
  else
    out << " NULL\n";
}

void VekSpecialPCrvPCrvInitReconvOp::DumpOutput(VekOzmOutput& out) { Tell(out, result_, found_); }

// Prints the outcome stored in the stream, while the overload above prints that of the current
// run. Both share Tell, so the two texts can be compared line by line.
void VekSpecialPCrvPCrvInitReconvOp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const Record record = Read(stream, curves_, ScaleManager::GetScaleManager(this));
  Tell(out, record.result, record.on);
}
