// Record, replay and dumps of the edge-curve computation.

#include <cmath>
#include <cstring>
#include <memory>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMapX.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "pelmora/comparison/VekEdgeCurveComputationCx2.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasMappingOptions = 2, kNewest = 2 };

using ScaleManager = VekGeoQBRScaleManager;

const char* GetText(bool value) { return value ? "TRUE" : "FALSE"; }

void DumpGeometry(VekOzmOutput& out, const char* label, const VekGeometry* geometry) {
  out << label;
  if (geometry) out << VekGeoOpDebug::StringForID(geometry);
  out << "\n";
}

// Output of an earlier run as read back from a record, shared by ValidateOutput and DumpOutput.
// gap means something only when isComputed is true.
struct Recorded {
  VekGeometry* result = nullptr;
  bool hasMapping = false, isComputed = false;
  double gap = 0;
};

// Follows the order of WriteOutput. The flags decide whether a geometry and a gap come next, so
// reading either without its flag would shift what follows.
Recorded ReadResults(VekOzmStream& stream, ScaleManager* scale) {
  Recorded recorded;
  if (stream.Read<bool>()) stream.ReadGeometryZ9(&recorded.result, 1);
  recorded.hasMapping = stream.Read<bool>();
  recorded.isComputed = stream.Read<bool>();
  // The 1 is the power of length: the gap scales as a length does.
  if (recorded.isComputed) ScaleManager::ReadDouble(scale, stream, 1, recorded.gap);
  return recorded;
}

}  // namespace

const VekString* VekEdgeCurveComputationCx2::GetOperatorId() { return VekIdOf<"VekEdgeCurveComputation">(); }

// --- Inputs

void VekEdgeCurveComputationCx2::WriteInput(VekOzmStream& stream) {
  VekEdgeCurveComputation::WriteInput(stream);
  // The edge curves come last, so that indices 0 and 1 are the curves in both forms of the record.
  VekGeometry* const geometry[4] = {stretches_[0].curve, stretches_[1].curve, stretches_[0].edgeCurve,
                                    stretches_[1].edgeCurve};
  const int count = mergesEdgeCurves_ ? 4 : 2;
  // The geometries are tested before the flag and the list are written, so a null one does not get
  // into the record.
  for (int i = 0; i < count; ++i)
    if (!geometry[i]) return VekOzmnull();
  // Tells the loader whether two or four geometries follow, so it has to come before them.
  stream.WriteBoolean(mergesEdgeCurves_);
  stream.WriteGeometryZ9(geometry, count);
  // The ends go out as start and end of curve 1, then of curve 2, each with its curve, because the
  // loader needs that curve to read them.
  for (const Stretch& stretch : stretches_)
    for (const VekCrvParam* end : {&stretch.start, &stretch.end}) stream.WriteCrvParam(*end, stretch.curve);
  stream.WriteBoolean(isOrientationKnown_);
  stream.WriteBoolean(isMaxGapUsed_);
  // Without a given gap the value is left out, and the loader skips it on the same flag.
  if (isMaxGapUsed_) stream.WriteDouble(maxGap_);
  for (const bool option : {detectsInvalid_, onlyMeasures_, extremityTest_}) stream.WriteBoolean(option);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // Kept at the end of the record, so that version 1 records have the same layout up to here.
  for (const bool option : {isDegenerated_, reducedStep_, invertsMapping_}) stream.WriteBoolean(option);  // version 2
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekEdgeCurveComputation(VekOzmStream& stream, short /*level*/,
                                                                         short version) {
  const bool mergesEdgeCurves = stream.Read<bool>();
  const int count = mergesEdgeCurves ? 4 : 2;
  // Takes the geometries from this point of the stream; count must agree with the number that
  // WriteInput wrote.
  VekScaledInput input(stream, "", "VekEdgeCurveComputationCx2", count);
  if (!input.geometry) return nullptr;
  const std::vector<VekGeometry*>& geometry = input.all;
  // The first two have to be curves and the others edge curves, which the casts below rely on.
  for (size_t i = 0; i < geometry.size(); ++i)
    if (VekReportIf(!geometry[i]->IsATypeOf(i < 2 ? VekCurve::kType : VekEdgeCurve::kType))) return nullptr;
  VekCurve* const curves[2] = {VekReadAs<VekCurve>(geometry[0]), VekReadAs<VekCurve>(geometry[1])};
  ScaleManager* const scale = input.scale.get();

  VekCrvParam ends[4];
  // i / 2 gives 0, 0, 1, 1: two ends for the first curve, then two for the second.
  for (int i = 0; i < 4; ++i) ScaleManager::ReadCrvParam(scale, stream, curves[i / 2], ends[i]);
  uchar detectsInvalid = 0, onlyMeasures = 0, extremityTest = 0;
  double maxGap = 0;
  const bool isOrientationKnown = stream.Read<bool>();
  const bool isMaxGapUsed = stream.Read<bool>();
  if (isMaxGapUsed) ScaleManager::ReadDouble(scale, stream, 1, maxGap);
  for (uchar* option : {&detectsInvalid, &onlyMeasures, &extremityTest}) stream.ReadBoolean(*option);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  uchar isDegenerated = 0, reducesStep = 0, invertsMapping = 0;
  // A version 1 record ends before these options, which then stay off.
  if (version >= kHasMappingOptions)
    for (uchar* option : {&isDegenerated, &reducesStep, &invertsMapping}) stream.ReadBoolean(*option);

  std::unique_ptr<VekEdgeCurveComputation> op(
      VekCreateEdgeCurveComputation(input.factory, configuration, curves[0], curves[1]));
  if (!op) return nullptr;
  // The setter restores isOrientationKnown_ along with the ends: SetParams sets it, SetLimits
  // clears it so that the run tries both senses.
  if (isOrientationKnown)
    op->SetParams(ends[0], ends[1], ends[2], ends[3]);
  else
    op->SetLimits(VekCrvLimits(ends[0], ends[1], 1), VekCrvLimits(ends[2], ends[3], 1));
  // Calling this with the default 0 would fix the gap at the resolution and stop the run from
  // trying larger ones.
  if (isMaxGapUsed) op->SetMaxGap(maxGap);
  if (mergesEdgeCurves) op->SetEdgeCurve(VekReadAs<VekEdgeCurve>(geometry[2]), VekReadAs<VekEdgeCurve>(geometry[3]));
  if (detectsInvalid) op->SetDetectInvalidMergedCurve();
  if (onlyMeasures) op->SetNoCreateMergedCurve();
  // The record holds the test as it is, while the setter switches it off, hence the negation.
  if (!extremityTest) op->SetNonExtremityTest();
  if (isDegenerated) op->SetDegenerated(1);
  if (reducesStep) op->SetReducedStep();
  op->UpdateMapping(invertsMapping);
  return input.HandOver(std::move(op));
}
// The name equals the operator id, and kNewest is the version that WriteInput writes; a further
// item there needs a higher number and a version test in the loader.
static const VekReplayLoader loader("VekEdgeCurveComputation", &VekLoadVekEdgeCurveComputation, kNewest);

void VekEdgeCurveComputationCx2::Dump(VekOzmOutput& out) {
  VekEdgeCurveComputation::Dump(out);
  for (int i = 0; i < 2; ++i) DumpGeometry(out, i ? "Input Curve 2 : " : "Input Curve 1 : ", stretches_[i].curve);
  for (int i = 0; i < 2; ++i)
    out << "Parameters for Curve " << i + 1 << " : START PARAM  " << stretches_[i].start.GetParam() << "   END PARAM  "
        << stretches_[i].end.GetParam() << "\n";
  out << "_IsOrientationKnown : " << GetText(isOrientationKnown_) << "\n_IsMaxGapUsed : " << GetText(isMaxGapUsed_)
      << "\n";
  if (isMaxGapUsed_) out << "Value of MAX GAP : " << maxGap_ << "\n";
  out << "_GapToCompute : " << GetText(mergesEdgeCurves_) << "\n";
  if (mergesEdgeCurves_)
    for (int i = 0; i < 2; ++i)
      DumpGeometry(out, i ? "Input Edge Curve 2 : " : "Input Edge Curve 1 : ", stretches_[i].edgeCurve);
  out << "_DetectInvalidMergedCurve : " << GetText(detectsInvalid_)
      << "\n_NoCreateMergedCurve : " << GetText(onlyMeasures_) << "\n_NonExtremityTest : " << GetText(extremityTest_)
      << "\n";
}

// --- Results

// Returns whether there is a correspondence for callers.
bool VekEdgeCurveComputationCx2::HasMapping() const { return onlyMeasures_ && isComputed_; }

void VekEdgeCurveComputationCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteBoolean(result_ != nullptr);
  // WriteGeometryZ9 takes the address of a VekGeometry pointer, which result_, of a derived type,
  // cannot supply itself.
  VekGeometry* const result = result_;
  if (result) stream.WriteGeometryZ9(&result, 1);
  stream.WriteBoolean(HasMapping());
  stream.WriteBoolean(isComputed_);
  if (isComputed_) stream.WriteDouble(gap_);
}

uchar VekEdgeCurveComputationCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int /*version*/) {
  if (VekReportIf(!GetFactory())) return 0;
  // Reads the recorded results in full before the first comparison, so the stream is past them
  // whatever the comparisons find.
  const Recorded recorded = ReadResults(stream, ScaleManager::GetScaleManager(this));
  bool agrees = true;
  // Prints its line for each comparison and remembers a failure; later checks still run, so the
  // report covers more than the first difference.
  const auto check = [&](bool isEqual, const char* yes, const char* no) {
    out << (isEqual ? yes : no) << "\n";
    agrees = agrees && isEqual;
  };
  // Two results match when their class names are equal; their geometry is not compared.
  if (recorded.result && result_)
    check(std::strcmp(recorded.result->IsA(), result_->IsA()) == 0, "Result curves are matching OK !!!",
          "Result curves are not matching KO !!!");
  else
    check(!recorded.result && !result_, "Result solution does not exist, NO SOLUTION --> OK !!!",
          "Result solution ERROR --> KO !!");
  check(recorded.hasMapping == HasMapping(), "GetMapX Function success does match --> OK !!!",
        "GetMapX Function success does not match --> KO !!!");
  if (recorded.hasMapping != HasMapping())
    out << "Reference IsSuccessful : " << GetText(recorded.hasMapping) << " IsSuccessful : " << GetText(HasMapping())
        << "\n";
  // Both gaps exist only here. At a resolution of 0.001, gaps of 0.0100 and 0.0106 match, while
  // 0.0100 and 0.0120 do not.
  if (recorded.isComputed && isComputed_)
    check(std::fabs(recorded.gap - gap_) <= GetFactory()->GetResolution(),
          "Gap Value of created merged curve matching --> OK !!!",
          "Gap Value of created merged curve not matching --> KO !!!");
  else
    check(recorded.isComputed == isComputed_, "Merged Curve is not computed.",
          "Merged Curve computation. Stream ERROR --> KO !!!");
  return agrees;
}

VekOzmOperator::VekCheckDiagnostic VekEdgeCurveComputationCx2::CheckOutput(VekOzmOutput& out) {
  return VekCheckNotImplemented(out);
}

// Prints what the record holds, while the overload without a stream prints the results of this
// run.
void VekEdgeCurveComputationCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int /*version*/) {
  const Recorded recorded = ReadResults(stream, ScaleManager::GetScaleManager(this));
  if (recorded.result)
    DumpGeometry(out, "Result Edge Curve : ", recorded.result);
  else
    out << "Result Edge Curve --> NO SOLUTION\n";
  out << (recorded.hasMapping ? "GetMapX function Successful\n" : "GetMapX function Unsuccessful\n");
  if (recorded.isComputed)
    out << "Merged Curve is computed. GAP VALUE : " << recorded.gap << "\n";
  else
    out << "Merged Curve is not computed.\n";
}

void VekEdgeCurveComputationCx2::DumpOutput(VekOzmOutput& out) {
  if (result_)
    DumpGeometry(out, "Result Edge Curve : ", result_);
  else
    out << "Result Edge Curve --> NO SOLUTION \n";
  out << (HasMapping() ? "GetMapX function Successful\n" : "GetMapX function Unsuccessful\n");
  if (isComputed_)
    out << "Merged Curve is computed. GAP VALUE : " << gap_ << "\n";
  else
    out << "Merged Curve is not computed\n";
}
